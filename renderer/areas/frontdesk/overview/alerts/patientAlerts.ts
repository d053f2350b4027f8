import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { patientService } from '#areas/patients/services/patientService';
import { readAllPages } from '#core/kit/allPages';
import { vocabulary } from '#ui/badges/vocabulary';

const ALERT_LEVELS = ['critical', 'warning'] as const;
export type AlertLevel = (typeof ALERT_LEVELS)[number];
export type AlertFilter = 'all' | AlertLevel;

export const alertLevel = vocabulary({
  critical: ['Critical'],
  warning: ['Warning'],
});

export interface PatientAlert extends DirectoryRow {
  _alertLevel: AlertLevel;
}

export interface PatientAlerts {
  /** Critical patients first, each level in the server's order. */
  list: PatientAlert[];
  /** How many there are in all; nothing for a level that could not be loaded. */
  counts: Partial<Record<AlertLevel, number>>;
  failed: AlertLevel[];
}

interface LevelAnswer {
  rows: readonly DirectoryRow[];
  total: number;
}

type ReadLevel = (level: AlertLevel) => Promise<LevelAnswer>;

const censusType = (level: AlertLevel) => (level === 'critical' ? 'CRITICAL' : 'WARNING');

/** Both levels side by side: one that fails must neither hide the other nor pass for "nobody". */
async function readLevels(read: ReadLevel): Promise<PatientAlerts> {
  const results = await Promise.allSettled(ALERT_LEVELS.map(read));
  const alerts: PatientAlerts = { list: [], counts: {}, failed: [] };
  for (const [at, result] of results.entries()) {
    const level = ALERT_LEVELS[at]!;
    if (result.status === 'rejected') alerts.failed.push(level);
    else {
      alerts.list.push(...result.value.rows.map(row => ({ ...row, _alertLevel: level })));
      alerts.counts[level] = result.value.total;
    }
  }
  const [critical] = results;
  if (alerts.failed.length === ALERT_LEVELS.length && critical?.status === 'rejected') throw critical.reason;
  return alerts;
}

export const loadPatientAlerts = (signal?: AbortSignal): Promise<PatientAlerts> =>
  readLevels(async level => {
    const query = { type: censusType(level), limit: 20, page: 1 } as const;
    const { rows, total = rows.length } = await patientService.getActiveCensus(query, signal);
    return { rows, total };
  });

/** Every alert there is, for the list of all. */
export const loadAllAlerts = (signal?: AbortSignal): Promise<PatientAlerts> =>
  readLevels(async level => {
    const { rows, total } = await readAllPages<DirectoryRow>(
      (page, limit) => patientService.getActiveCensus({ type: censusType(level), limit, page }, signal),
      { keys: ['patients'] },
    );
    return { rows, total: total ?? rows.length };
  });

/** For the choice of level, with how many each has where that is known. */
export const alertFilters = (alerts?: PatientAlerts) => [
  { value: 'all' as const, label: 'All' },
  { value: 'critical' as const, label: 'Critical', count: alerts?.counts.critical },
  { value: 'warning' as const, label: 'Warning', count: alerts?.counts.warning },
];

export const alertsOf = ({ list }: PatientAlerts, filter: AlertFilter): PatientAlert[] =>
  list.filter(alert => filter === 'all' || alert._alertLevel === filter);

/** The levels that a filter wants and that could not be loaded. */
export const missingLevels = ({ failed }: PatientAlerts, filter: AlertFilter): AlertLevel[] =>
  failed.filter(level => filter === 'all' || filter === level);

/** What to say when a filter shows nobody. That all are well is said only when both levels answered so, just now. */
export function noAlertsText(
  { counts, list }: PatientAlerts,
  filter: AlertFilter,
  isLive = true,
): { title: string; description?: string } {
  const isCalm = isLive && list.length === 0 && ALERT_LEVELS.every(level => counts[level] === 0);
  return {
    title: filter === 'all' ? 'No alerts' : `No ${filter} patients`,
    ...(isCalm && { description: 'All patients are stable' }),
  };
}

/** What a line about a patient says: who, where, and why. */
export function describeAlert(alert: PatientAlert): { name: string; facts: string; reason: string } {
  const { name, mrn, veltoId, type, bedNumber, place, alertReason, _alertLevel } = alert;
  return {
    name: name || 'Unknown',
    facts: [mrn || veltoId, type, bedNumber || place].filter(Boolean).join(' · '),
    reason: alertReason.toLowerCase() === _alertLevel ? '' : alertReason,
  };
}
