import { apiClient } from '#core/http/apiClient';
import { asText, expectRecord, type Fields, idOf, listOf } from '#core/kit/answers';
import { getFacilityScope } from '#core/session/requestScope';
import { nurseOverviewRoutes } from './nurseOverviewRoutes';
import type { NurseScopeLevel } from './nurseScopeRules';
import type { Shift } from './shifts';

export interface OverviewCounts {
  patients?: number;
  ipd?: number;
  opd?: number;
  ed?: number;
  noVisit?: number;
  newToday?: number;
  needsAttention?: number;
  medsDue?: { due?: number; overdue?: number };
  tasksOpen?: { open?: number; overdue?: number };
  dischargeReady?: number;
  pendingResults?: { imaging?: number; labs?: number | null };
  beds?: { occupied?: number; total?: number };
}

export interface OverviewScope {
  level?: NurseScopeLevel;
  label?: string;
  view?: NurseScopeLevel;
  grantedLevels?: NurseScopeLevel[];
  views?: { id: NurseScopeLevel; available?: boolean; reason?: string }[];
  wards?: { id: string; name: string; source?: string }[];
  departments?: { id: string; name: string }[];
  departmentId?: string;
}

/** What the server could not count, and why. */
export interface OverviewDegraded extends Fields {
  labs?: string;
  medsDue?: unknown;
  tasksOpen?: unknown;
}

export interface OverviewPage {
  rows: Fields[];
  total?: number;
  counts?: OverviewCounts;
  degraded?: OverviewDegraded;
  scope?: OverviewScope;
  basis?: string;
  window?: Fields;
}

export interface OverviewQuery extends Partial<Shift> {
  view?: NurseScopeLevel;
  departmentId?: string;
  wardId?: string;
  basis?: string;
  page?: number;
  limit?: number;
}

/** Somebody found in the whole hospital. */
export interface FoundAnywhere {
  patientId: string;
  firstName?: string;
  lastName?: string;
  /** Of a newborn without a first name the only one that tells who it is. */
  name?: string;
  mrn?: string;
  dateOfBirth?: string;
  isDeceased?: boolean;
  deceasedDate?: string;
  wardName?: string;
  bedNumber?: string;
  attendingName?: string;
  attendingCount?: number;
  /** Is in the nurse's care already. */
  alreadyMine?: boolean;
}

export interface AnywhereAnswer {
  query: string;
  truncated: boolean;
  results: FoundAnywhere[];
}

/** Only the server may say who got a patient's record opened, and nobody may believe it of a queue. */
const atOnce = { noOffline: true } as const;

/** Which patients a nurse's lists show, and the ways to everybody else. */
export const nurseOverviewService = {
  /** One page; the counts are of the whole list. */
  getPatients: async (query: OverviewQuery, signal?: AbortSignal): Promise<OverviewPage> => {
    const answer = await apiClient.get(
      nurseOverviewRoutes.patients,
      { ...getFacilityScope(), ...query },
      { _noMerge: true, signal },
    );
    const page = expectRecord<OverviewPage & Fields>(answer);
    return { ...page, rows: listOf(page.rows) };
  },
  /** Needs the server: this device knows only those whom its lists have shown. */
  findAnywhere: async (search: string, signal?: AbortSignal): Promise<AnywhereAnswer> => {
    const query = { ...getFacilityScope(), search };
    const answer = expectRecord(
      await apiClient.get(nurseOverviewRoutes.search, query, { _noMerge: true, noOffline: true, signal }),
    );
    const results = listOf(answer.results).map(row => ({
      ...row,
      patientId: asText(row.patientId) || idOf(row),
    }));
    return { query: asText(answer.query) || search, truncated: answer.truncated === true, results };
  },
  takeOverCare: (patientId: string): Promise<unknown> =>
    apiClient.post(
      nurseOverviewRoutes.takeOver,
      { patientId },
      { ...atOnce, collection: 'care-assignments' },
    ),
  /** The server keeps the reason against her name. */
  openInEmergency: (patientId: string, reason: string): Promise<unknown> =>
    apiClient.post(nurseOverviewRoutes.emergencyAccess, { patientId, reason }, atOnce),
};
