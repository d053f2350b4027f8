/*
 * Puts the referral report into words, ranked shares and lines for a file. The tables turn codes
 * into labels, rankWithShares orders the counts of one breakdown, and referralKpiRows goes through
 * the report section by section and uses both. Nothing is fetched or kept here, and the report
 * that is passed in stays unchanged. Gaps are expected: a missing group is read as an empty
 * record, so the remaining figures are still written.
 */
import { type Fields, inside, isRecord } from '#core/kit/answers';

export {
  formatReferralHours,
  formatReferralRate as formatReferralPercent,
} from '#areas/referrals/services/referralFigures';

/** Codes of the referral report with their words. */
export const REFERRAL_DIRECTION_LABELS: Readonly<Record<string, string>> = {
  up: '↑ To a higher level',
  down: '↓ To a lower level',
  lateral: '→ Same level',
  internal: '⟲ Within the facility',
  unknown: '• Level not known',
};
/**
 * `internal` is also a code of the direction table, with another label, so the tables must stay
 * apart and be chosen by the kind of count.
 */
export const REFERRAL_PATHWAY_LABELS: Readonly<Record<string, string>> = {
  inter_facility: 'Velto facility',
  internal: 'Within the facility',
  external: 'Outside Velto',
  back_referral: 'Back-referral',
  overseas: 'Overseas',
};
/**
 * Also used to name the lines on time to triage, where a priority that is not listed appears under
 * its own code.
 */
export const REFERRAL_PRIORITY_LABELS: Readonly<Record<string, string>> = {
  emergency: 'Emergency',
  urgent: 'Urgent',
  routine: 'Routine',
};
export const OVERSEAS_STAGE_LABELS: Readonly<Record<string, string>> = {
  committee: 'With the committee',
  funding: 'Funding',
  coordination: 'Travel being arranged',
  abroad: 'Abroad',
  returned: 'Back home',
  declined: 'Declined',
};
export const REFERRAL_DECLINE_REASON_LABELS: Readonly<Record<string, string>> = {
  no_capacity: 'No capacity',
  service_not_available: 'Service not available',
  not_appropriate: 'Not appropriate for the level',
  manage_locally: 'Can be managed locally',
  insufficient_information: 'Not enough information',
  patient_not_eligible: 'Patient not eligible',
  other: 'Other',
  unspecified: 'Not given',
  unknown: 'Not recorded',
};

/**
 * Shares are rounded one by one, so those of a list need not add up to exactly 100.
 */
export interface RankedShare {
  key: string;
  label: string;
  count: number;
  /** In percent of all, with one decimal. */
  share: number;
}

/** How many there are of each code, the most frequent first, with its part of all. */
export function rankWithShares(
  counts: Readonly<Fields>,
  labels: Readonly<Record<string, string>> = {},
): RankedShare[] {
  // Text that is no number, null and a missing value count as 0, but their code keeps its row.
  const rows = Object.entries(counts).map(([key, value]) => ({ key, count: Number(value) || 0 }));
  // Taken over all codes, with or without a label: `{ down: 1, up: 3 }` has a total of 4, which
  // gives 25 and 75.
  const total = rows.reduce((sum, { count }) => sum + count, 0);
  // `rows` is a new array, so sorting it in place leaves `counts` alone, and equal counts keep
  // their order. Multiplying by 1000 before rounding keeps one decimal: 1 of 3 is 333.3, rounded
  // to 333 and divided to 33.3. A total of 0 gives shares of 0 where the division would give NaN.
  return rows
    .sort((a, b) => b.count - a.count)
    .map(({ key, count }) => ({
      key,
      label: labels[key] ?? key,
      count,
      share: total > 0 ? Math.round((count / total) * 1000) / 10 : 0,
    }));
}

/**
 * One line of the file. `value` is the figure as the report holds it, or '' where there is none.
 */
export interface ReferralKpiRow {
  section: string;
  measure: string;
  value: unknown;
}

/** The whole referral report as lines of a file; a figure that is missing leaves its cell empty. */
export function referralKpiRows(report: Readonly<Fields>): ReferralKpiRow[] {
  // Without `kpis` there are no lines at all, even if requests or overseas cases are present.
  if (!isRecord(report.kpis)) return [];
  const { kpis } = report;
  const group = (name: string) => inside(kpis[name]);
  // `??` replaces only null and undefined, so a real 0 is written as 0 and stays distinct from a
  // missing figure.
  const rowsOf = (section: string, measures: readonly [measure: string, value: unknown][]) =>
    measures.map(([measure, value]) => ({ section, measure, value: value ?? '' }));
  // Only label and count go into the file; the share is dropped. A breakdown without codes adds no
  // line, whereas the fixed measures of rowsOf keep theirs with an empty cell.
  const parts = (section: string, counts: unknown, labels?: Readonly<Record<string, string>>) =>
    rowsOf(
      section,
      rankWithShares(inside(counts), labels).map(({ label, count }) => [label, count]),
    );
  const volume = group('volume');
  const triage = group('triage');
  // These two lie beside `kpis`, not in it. Each section is left out whole when its part is no
  // record.
  const [requests, overseas] = [report.recordsRequests, report.overseas];
  // The order of this list is the order of the lines in the file.
  return [
    ...rowsOf('Volume', [
      ['Sent', volume.sent],
      ['Received', volume.received],
      ['Within the facility', volume.internal],
    ]),
    ...parts('By direction', volume.byDirection, REFERRAL_DIRECTION_LABELS),
    ...parts('By pathway', volume.byPathway, REFERRAL_PATHWAY_LABELS),
    ...parts('By level (from→to)', volume.byTierPair),
    ...rowsOf('Triage', [
      ['Acceptance rate %', triage.acceptanceRate],
      ['Decline rate %', triage.declineRate],
      ['Redirect rate %', triage.redirectRate],
      ['Advice instead of transfer %', triage.adviceRate],
    ]),
    ...Object.entries(inside(triage.hoursToTriage)).flatMap(([priority, times]) => {
      // Each priority gives three lines: `urgent: { median: 3 }` writes 3 for 'Urgent median (h)'
      // and leaves the cells of the other two empty.
      const { median, p90, withinSlaRate } = inside(times);
      const label = REFERRAL_PRIORITY_LABELS[priority] ?? priority;
      return rowsOf('Time to triage', [
        [`${label} median (h)`, median],
        [`${label} 90th percentile (h)`, p90],
        [`${label} within SLA %`, withinSlaRate],
      ]);
    }),
    ...rowsOf('Closed loop', [['Closed-loop rate %', group('closedLoop').rate]]),
    ...rowsOf('Counter-referral', [
      ['Received back %', group('counterReferral').receivedBackRate],
      ['Written %', group('counterReferral').writtenRate],
    ]),
    ...rowsOf('Arrival', [
      ['Arrival rate %', group('arrival').arrivalRate],
      ['Lost to follow-up %', group('arrival').lostRate],
    ]),
    ...rowsOf('Bypass', [['Bypass rate %', group('bypass').rate]]),
    ...rowsOf('Completeness', [
      ['Required fields %', group('completeness').fieldsRate],
      ['Emergencies documented %', group('completeness').emergencyDocumentedRate],
    ]),
    ...rowsOf('Back-referral', [['Back-referral rate %', group('backReferral').rate]]),
    ...rowsOf('Outside Velto', [
      ['Issued', group('external').issued],
      ['Outcome received', group('external').outcomeReceived],
      ['Overdue', group('external').overdue],
    ]),
    ...(isRecord(requests)
      ? rowsOf('Records requests', [
          ['Incoming', requests.incoming],
          ['Outgoing', requests.outgoing],
          ['Approval rate %', requests.approvalRate],
          ['Median hours to decision', inside(requests.hoursToDecision).median],
          ['Break-glass', requests.breakGlass],
        ])
      : []),
    ...(isRecord(overseas)
      ? rowsOf('Overseas', [
          ['Cases', overseas.cases],
          ['Approval rate %', overseas.approvalRate],
          ...Object.entries(inside(overseas.approvedCostByCurrency)).map(
            ([currency, cost]): [string, unknown] => [`Approved cost (${currency})`, cost],
          ),
        ])
      : []),
  ];
}
