import { type ActivePatient, activePatientOf } from '#areas/patients/services/activePatient';
import {
  type AnalyticsPeriod,
  dashboardAnalyticsService,
} from '#areas/reports/services/dashboardAnalyticsService';
import { vocabulary } from '#ui/badges/vocabulary';

export const WORKLIST_TABS = [
  { value: 'all', label: 'All' },
  { value: 'ipd', label: 'IPD' },
  { value: 'opd', label: 'OPD' },
  { value: 'ed', label: 'ED' },
  { value: 'discharge', label: 'Discharge' },
  { value: 'labs', label: 'Labs' },
  { value: 'deceased', label: 'Deceased' },
] as const;

export type WorklistTab = (typeof WORKLIST_TABS)[number]['value'];
export type WorklistScope = 'action' | 'all';

export const WORKLIST_PAGE = 20;

export const encounterType = vocabulary({ IPD: ['IPD'], OPD: ['OPD'], ED: ['ED'] });

export interface WorklistChoice {
  period: AnalyticsPeriod;
  tab: WorklistTab;
  scope: WorklistScope;
  page: number;
}

const TAB_QUERIES: Record<WorklistTab, object> = {
  all: {},
  ipd: { type: 'IPD' },
  opd: { type: 'OPD' },
  ed: { type: 'ED' },
  discharge: { dischargeReady: 'true' },
  labs: { pendingLabs: 'true' },
  deceased: { type: 'DECEASED' },
};

export const worklistQuery = ({ period, tab, scope, page }: WorklistChoice) => ({
  period,
  limit: WORKLIST_PAGE,
  page,
  ...TAB_QUERIES[tab],
  ...(scope === 'action' && tab !== 'deceased' && { needsAction: 'true' }),
});

export interface WorklistPage {
  rows: ActivePatient[];
  total: number;
}

export async function loadWorklist(choice: WorklistChoice, signal?: AbortSignal): Promise<WorklistPage> {
  const { rows, total } = await dashboardAnalyticsService.getActivePatients(worklistQuery(choice), signal);
  return { rows: rows.map(activePatientOf), total: total ?? (choice.page - 1) * WORKLIST_PAGE + rows.length };
}
