import { asNumber, asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import type { SurveillanceEvent } from '../services/surveillanceEvent';

export interface MovementFilters {
  regionCode: string;
  facilityType: string;
}

/** The way into care, the entry first: the codes under which the server counts. */
export const FLOW_STAGES = [
  'presenting',
  'registered',
  'triaged',
  'diagnosed',
  'admitted',
  'discharged',
] as const;
export const FLOW_SERIES = {
  presenting: '#3B82F6',
  admitted: '#8B5CF6',
  discharged: '#10B981',
} as const;
export type FlowSeries = keyof typeof FLOW_SERIES;
export const FLOW_LABELS: Readonly<Record<(typeof FLOW_STAGES)[number], string>> = {
  presenting: 'Presenting',
  registered: 'Registered',
  triaged: 'Triaged',
  diagnosed: 'Diagnosed',
  admitted: 'Admitted',
  discharged: 'Discharged',
};

const bodyOf = (answer: unknown): Fields => {
  const root = inside(answer);
  return isRecord(root.data) ? root.data : root;
};

/** How many passed each stage on a day. */
export function flowCounts(answer: unknown): ReadonlyMap<string, number> {
  const body = bodyOf(answer);
  const entries = Array.isArray(body.stages)
    ? body.stages.filter(isRecord).map(({ code, count }) => [asText(code), count] as const)
    : Object.entries(body);
  return new Map(
    entries.flatMap(([code, value]) => {
      const count = asNumber(value);
      return count === undefined ? [] : [[code, count] as const];
    }),
  );
}

export interface FunnelStage {
  code: (typeof FLOW_STAGES)[number];
  count?: number;
  /** How many per cent fewer than at the stage before. */
  drop?: number;
}

export function funnelStages(counts: ReadonlyMap<string, number>): FunnelStage[] {
  return FLOW_STAGES.map((code, at) => {
    const count = counts.get(code);
    const before = at > 0 ? counts.get(FLOW_STAGES[at - 1]!) : undefined;
    const drop =
      count !== undefined && before !== undefined && before > 0
        ? Math.round(100 * (1 - count / before))
        : undefined;
    return { code, count, drop };
  });
}

export interface FlowPoint extends Record<FlowSeries, number | null> {
  date: string;
}

/** Days on which nobody reported have no counts: zero would be a day without patients. */
export function flowPoints(answer: unknown): FlowPoint[] {
  const root = inside(answer);
  const points = listOf<Fields>(root.points ?? inside(root.data).points).filter(isRecord);
  return points.map(point => ({
    date: asText(point.date),
    presenting: asNumber(point.presenting) ?? null,
    admitted: asNumber(point.admitted) ?? null,
    discharged: asNumber(point.discharged) ?? null,
  }));
}

/** The points under which a date stands. */
export function datedPoints(count: number): number[] {
  const step = count <= 10 ? 1 : Math.ceil(count / 6);
  return Array.from({ length: count }, (_, at) => at).filter(at => at % step === 0);
}

type Total = 'made' | 'completed' | 'missed' | 'escalations';

/** What the indicators of referrals are called, and to which figure each adds. */
export const REFERRAL_INDICATOR_BADGES: Readonly<
  Record<string, { label: string; color: string; adds?: Total }>
> = {
  REFERRALS_MADE: { label: 'Made', color: 'cyan', adds: 'made' },
  REFERRALS_COMPLETED: { label: 'Completed', color: 'green', adds: 'completed' },
  MISSED_APPOINTMENTS: { label: 'Missed Appt.', color: 'yellow', adds: 'missed' },
  REFERRAL_ESCALATIONS: { label: 'Escalation', color: 'red', adds: 'escalations' },
  ACCESS_BARRIER_TRANSPORT: { label: 'Transport', color: 'yellow' },
  ACCESS_BARRIER_COST: { label: 'Cost', color: 'yellow' },
  ACCESS_BARRIER_REPEAT_NOSHOW: { label: 'No-show', color: 'red' },
};

const countOf = ({ countValue }: SurveillanceEvent) => countValue ?? 1;

export function referralTotals(events: readonly SurveillanceEvent[]): Record<Total, number> {
  const totals = { made: 0, completed: 0, missed: 0, escalations: 0 };
  for (const event of events) {
    const adds = REFERRAL_INDICATOR_BADGES[event.indicatorCode]?.adds;
    if (adds) totals[adds] += countOf(event);
  }
  return totals;
}

export function completionRate({ made, completed }: Pick<Record<Total, number>, 'made' | 'completed'>) {
  if (made <= 0) return undefined;
  const percent = Math.round((completed / made) * 100);
  return { percent, color: percent >= 80 ? 'good' : percent >= 60 ? 'warning' : 'critical' };
}

/** What keeps people from care. */
export const ACCESS_BARRIER_KINDS = [
  { code: 'ACCESS_BARRIER_TRANSPORT', label: 'Transport', color: '#F59E0B', field: 'transport' },
  { code: 'ACCESS_BARRIER_COST', label: 'Cost', color: '#EF4444', field: 'cost' },
  { code: 'ACCESS_BARRIER_REPEAT_NOSHOW', label: 'Repeat no-show', color: '#6366F1', field: 'noshow' },
] as const;

export const barrierEvents = (events: readonly SurveillanceEvent[]): SurveillanceEvent[] =>
  events.filter(event => ACCESS_BARRIER_KINDS.some(({ code }) => code === event.indicatorCode));

export function barrierBreakdown(events: readonly SurveillanceEvent[]) {
  const kinds = ACCESS_BARRIER_KINDS.map(kind => ({
    ...kind,
    total: events
      .filter(({ indicatorCode }) => indicatorCode === kind.code)
      .reduce((sum, event) => sum + countOf(event), 0),
  }));
  const all = kinds.reduce((sum, { total }) => sum + total, 0);
  return {
    all,
    kinds: kinds.map(kind => ({ ...kind, percent: all ? Math.round((kind.total / all) * 100) : 0 })),
  };
}

export interface DistrictBarriers {
  district: string;
  transport: number;
  cost: number;
  noshow: number;
  total: number;
}

/** The barriers by district, the most first. */
export function districtBarriers(events: readonly SurveillanceEvent[]): DistrictBarriers[] {
  const groups = new Map<string, DistrictBarriers>();
  for (const event of events) {
    const district = asText(firstOf(event.districtCode, event.regionCode)) || 'Unknown';
    const group = groups.get(district) ?? { district, transport: 0, cost: 0, noshow: 0, total: 0 };
    const kind = ACCESS_BARRIER_KINDS.find(({ code }) => code === event.indicatorCode);
    if (kind) {
      group[kind.field] += countOf(event);
      group.total += countOf(event);
    }
    groups.set(district, group);
  }
  return [...groups.values()].sort((a, b) => b.total - a.total);
}
