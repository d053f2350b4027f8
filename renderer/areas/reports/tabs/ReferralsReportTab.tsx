/*
 * Loads one referral report for the chosen dates and lays it out as cards: volumes and rates,
 * triage, overseas cases and a trend. All of them read from that single answer, whose parts are
 * treated as unknown until isRecord, inside or numberOf has looked at them. ReferralsReportTab
 * decides which cards appear and passes the matching part down, and the smaller components only
 * pick out fields and format them. Missing rates become a dash and missing counts a zero, so a gap
 * in the answer does not stop the rest from being drawn.
 */
import '@mantine/charts/styles.css';
import { LineChart } from '@mantine/charts';
import { referralReportsService } from '#areas/referrals/services/referralReportsService';
import { countryName } from '#core/display/countries';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { expectFields } from '../analytics/analyticsRules';
import { ReferralBreakdownTable } from '../analytics/rankedLists';
import {
  formatReferralHours,
  formatReferralPercent,
  OVERSEAS_STAGE_LABELS,
  REFERRAL_DECLINE_REASON_LABELS,
  REFERRAL_DIRECTION_LABELS,
  REFERRAL_PATHWAY_LABELS,
  REFERRAL_PRIORITY_LABELS,
  referralKpiRows,
} from '../services/referralFigures';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsKpiTile, type ReportTone } from '../shared/AnalyticsKpiTile';
import { CHART_THEME, CHART_TOOLTIP_STYLE } from '../shared/chartTheme';
import { downloadAnalyticsCsv } from '../shared/downloadAnalyticsCsv';
import { formatDayMonth, formatReportDays } from '../shared/reportFormats';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import { referralTrendRows } from './referralTrend';
import type { ReportTabProps } from './reportTabProps';
import { numberOf } from './trendRows';
import { useExport } from './useExport';

/**
 * Columns of the exported file. Their keys have to match the fields of the rows from
 * referralKpiRows.
 */
const FILE = [
  { key: 'section', label: 'Section' },
  { key: 'measure', label: 'Measure' },
  { key: 'value', label: 'Value' },
];

/** How referrals of this facility go, in both directions. */
export function ReferralsReportTab({ period: { from, to } }: ReportTabProps) {
  const file = useExport();
  // The dates are dependencies as well as arguments, so a new period loads a new report.
  const section = useAnalyticsSection<Fields>({
    sectionKey: 'referrals:report',
    dependencies: [from, to],
    // With either date missing no request is made and the answer is an empty record. The kpis are
    // then undefined, which leaves the first card on its empty text.
    loader: async () => (from && to ? referralReportsService.getReport({ from, to }) : {}),
    read: expectFields,
  });
  const { data } = section;
  // Being undefined is the switch for much of the page: without kpis there is no subtitle, no
  // export action, no tiles and no triage card.
  const kpis = isRecord(data?.kpis) ? data.kpis : undefined;
  // Wrapped so that the counts can be read directly even before the report has come; the subtitle
  // then falls back to 0 for each missing one.
  const volume = inside(kpis?.volume);
  // The file is named after the dates in the answer, not those in the picker, so the name belongs
  // to the figures that are saved. Each row is copied into a plain object for the export.
  const save = () =>
    downloadAnalyticsCsv(`referrals-${asText(data?.from)}-${asText(data?.to)}`, {
      columns: FILE,
      rows: referralKpiRows(data ?? {}).map(row => ({ ...row })),
    });
  // The volumes count as empty only without kpis or with a total of exactly 0; a total that is
  // absent does not hide them. The trend card is also drawn during loading, whereas the triage and
  // overseas cards wait for their part of the answer. The trend's day is formatted separately for
  // table and chart, because the rows themselves hold the raw day.
  return (
    <div className="ra-grid">
      <div className="ra-whole">
        <AnalyticsCard
          title="Referrals"
          subtitle={
            kpis &&
            `${formatReportDays(data ?? {})}: ${volume.sent ?? 0} sent, ${volume.received ?? 0} received, ${volume.internal ?? 0} within the facility.${data?.truncated ? ' Very busy period: only the first 20,000 referrals are counted.' : ''}`
          }
          section={section}
          empty={!kpis || volume.total === 0}
          emptyText="No referrals in this period."
          actions={kpis ? [{ label: 'Export CSV', onClick: () => file.run(save) }] : []}
        >
          {kpis && <Volumes of={kpis} />}
        </AnalyticsCard>
      </div>
      {kpis && (
        <div className="ra-whole">
          <Triage of={kpis} requests={data?.recordsRequests} />
        </div>
      )}
      {isRecord(data?.overseas) && (
        <div className="ra-whole">
          <Overseas of={data.overseas} />
        </div>
      )}
      {(data || section.loading) && (
        <div className="ra-whole">
          <AnalyticsChartCard
            title="Trend (rolling 30 days)"
            subtitle="From the nightly snapshot of the last 30 days."
            section={section}
            rows={answer => referralTrendRows(answer.trend)}
            columns={[
              { id: 'day', title: 'Day', value: row => formatDayMonth(row.day) },
              { id: 'closed', title: 'Closed loop %', value: row => row.closedLoop },
              { id: 'acceptance', title: 'Acceptance %', value: row => row.acceptance },
              { id: 'written', title: 'Counter-referrals written %', value: row => row.written },
            ]}
            emptyText="No snapshots yet."
            emptyHint="The snapshot runs every night; the trend fills in from the first run."
          >
            {rows => (
              <LineChart
                h={220}
                data={rows.map(row => ({ ...row, day: formatDayMonth(row.day) }))}
                dataKey="day"
                unit="%"
                series={[
                  { name: 'closedLoop', label: 'Closed loop', color: CHART_THEME.primary },
                  { name: 'acceptance', label: 'Acceptance', color: CHART_THEME.positive },
                  { name: 'written', label: 'Counter-referrals written', color: CHART_THEME.purple },
                ]}
                withLegend
                withDots={false}
                tickLine="none"
                yAxisProps={{ domain: [0, 100], width: 44 }}
                lineProps={{ isAnimationActive: false }}
                tooltipProps={CHART_TOOLTIP_STYLE}
              />
            )}
          </AnalyticsChartCard>
        </div>
      )}
    </div>
  );
}

/**
 * A percentage tile for a rate that may be absent. Null and undefined become a dash without a
 * unit, while 0 is a known rate and reads "0 %". The value is not rounded here, so 71.5 is shown
 * as 71.5.
 */
function RateTile({ label, value, tone }: { label: string; value: unknown; tone?: ReportTone }) {
  const isKnown = value !== null && value !== undefined;
  return (
    <AnalyticsKpiTile
      label={label}
      value={isKnown ? String(value) : '—'}
      unit={isKnown ? '%' : undefined}
      tone={tone}
    />
  );
}

/**
 * Draws the rate tiles and the breakdown tables from the kpis. Three of the figures are taken out
 * beforehand because they also decide a tone.
 */
function Volumes({ of }: { of: Fields }) {
  const part = (name: string) => inside(of[name]);
  const volume = part('volume');
  // Two steps down, through hoursToTriage to the emergency entry, each wrapped so that a missing
  // level yields no figures instead of throwing.
  const emergency = inside(inside(part('triage').hoursToTriage).emergency);
  // The tile shows the median hours, but its alert depends on this share: 79 raises it, 80 does
  // not, and a missing share leaves the tile without a tone.
  const inTime = numberOf(emergency, 'withinSlaRate');
  // Below 70 the tile warns. The null check keeps an unknown rate from being compared as if it
  // were 0.
  const closed = numberOf(part('closedLoop'), 'rate');
  // A missing count is taken as 0, which also means no warning; a single overdue referral is
  // enough for one.
  const overdue = numberOf(part('external'), 'overdue') ?? 0;
  return (
    <>
      <div className="rp-tiles">
        <RateTile
          label="Closed loop (sent)"
          value={closed}
          tone={closed !== null && closed < 70 ? 'warn' : undefined}
        />
        <RateTile label="Counter-referrals written" value={part('counterReferral').writtenRate} />
        <RateTile label="Acceptance (received)" value={part('triage').acceptanceRate} />
        <AnalyticsKpiTile
          label="Emergency triage, median"
          value={formatReferralHours(emergency.median)}
          tone={inTime !== null && inTime < 80 ? 'alert' : undefined}
        />
        <RateTile label="Arrived after acceptance" value={part('arrival').arrivalRate} />
        <RateTile label="Level bypass" value={part('bypass').rate} />
        <AnalyticsKpiTile
          label="Outside Velto overdue"
          value={overdue}
          tone={overdue === 0 ? undefined : 'warn'}
        />
      </div>
      <div className="ra-parts">
        <ReferralBreakdownTable
          title="By direction"
          counts={volume.byDirection}
          labels={REFERRAL_DIRECTION_LABELS}
        />
        <ReferralBreakdownTable
          title="By pathway"
          counts={volume.byPathway}
          labels={REFERRAL_PATHWAY_LABELS}
        />
        <ReferralBreakdownTable
          title="By urgency"
          counts={volume.byPriority}
          labels={REFERRAL_PRIORITY_LABELS}
        />
        <ReferralBreakdownTable title="By level (from → to)" counts={volume.byTierPair} />
      </div>
    </>
  );
}

/**
 * One line of the triage table. The triage part stays a whole record, since four columns read from
 * it, while the other two values are already single medians.
 */
interface UrgencyRow {
  /**
   * The raw key, such as "urgent". It serves as row key and is turned into words only in the
   * column.
   */
  urgency: string;
  triage: Fields;
  appointment: unknown;
  seen: unknown;
}

/**
 * A missing number of triaged referrals reads as 0, but missing days read as a dash: no count
 * means none, whereas no median means nothing to measure.
 */
const URGENCIES: Column<UrgencyRow>[] = [
  { id: 'urgency', title: 'Urgency', value: row => REFERRAL_PRIORITY_LABELS[row.urgency] },
  { id: 'n', title: 'Triaged', value: row => numberOf(row.triage, 'n') ?? 0 },
  { id: 'median', title: 'Median', value: row => formatReferralHours(row.triage.median), align: 'right' },
  { id: 'p90', title: '90th percentile', value: row => formatReferralHours(row.triage.p90), align: 'right' },
  {
    id: 'sla',
    title: 'Within SLA',
    value: row => formatReferralPercent(row.triage.withinSlaRate),
    align: 'right',
  },
  {
    id: 'appointment',
    title: 'Days to appointment',
    // Only null and undefined turn into the dash, so an appointment on the same day keeps its 0.
    value: row => String(row.appointment ?? '—'),
    align: 'right',
  },
  { id: 'seen', title: 'Days to seen', value: row => String(row.seen ?? '—'), align: 'right' },
];

/**
 * Renders pairs of label and value as a definition list. The label is also the React key, so it
 * must be unique within one list.
 */
const Facts = ({ title, facts }: { title: string; facts: readonly (readonly [string, string])[] }) => (
  <section className="ra-facts">
    <h4>{title}</h4>
    <dl style={{ margin: 0 }}>
      {facts.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  </section>
);

/**
 * Brings the received referrals together: a table by urgency, the reasons for declining, and two
 * lists of facts. The records requests come as a separate argument because they stand beside the
 * kpis in the report, not within them.
 */
function Triage({ of, requests }: { of: Fields; requests: unknown }) {
  const part = (name: string) => inside(of[name]);
  const { triage, times, external } = {
    triage: part('triage'),
    times: part('times'),
    external: part('external'),
  };
  // Follows name, urgency and median in turn: median('daysToSeen', 'urgent') reads
  // times.daysToSeen.urgent.median, and gives undefined if a level is absent.
  const median = (name: string, urgency: string) => inside(inside(times[name])[urgency]).median;
  // The rows come from this fixed list, not from the answer. All three urgencies therefore appear,
  // most pressing first, even when one of them has no referrals.
  const rows = ['emergency', 'urgent', 'routine'].map(urgency => ({
    urgency,
    triage: inside(inside(triage.hoursToTriage)[urgency]),
    appointment: median('daysToAppointment', urgency),
    seen: median('daysToSeen', urgency),
  }));
  // For counts only: a missing one reads "0". Rates go through formatReferralPercent instead.
  const count = (value: unknown) => String(value ?? 0);
  // When the answer holds no record here, the three lines on records requests are left out
  // entirely instead of being shown as zeros.
  const records = isRecord(requests) ? requests : undefined;
  return (
    <AnalyticsCard
      title="Triage and timeliness (referrals received)"
      subtitle="Median and 90th percentile from sending to the first response, against the triage time for the urgency."
      flush
    >
      <DataTable label="Triage" rows={rows} columns={URGENCIES} rowKey={({ urgency }) => urgency} />
      <div className="ra-parts" style={{ padding: 16 }}>
        <ReferralBreakdownTable
          title="Why referrals were declined"
          counts={triage.declineReasons}
          labels={REFERRAL_DECLINE_REASON_LABELS}
        />
        <Facts
          title="Quality"
          facts={[
            ['Answered with advice instead of a transfer', formatReferralPercent(triage.adviceRate)],
            [
              'Counter-referrals received back',
              formatReferralPercent(part('counterReferral').receivedBackRate),
            ],
            ['Lost to follow-up after acceptance', formatReferralPercent(part('arrival').lostRate)],
            [
              'Referrals with diagnosis, summary and vitals',
              formatReferralPercent(part('completeness').fieldsRate),
            ],
            [
              'Emergencies with call-ahead and pre-transfer care',
              formatReferralPercent(part('completeness').emergencyDocumentedRate),
            ],
            ['Upward referrals returned for follow-up', formatReferralPercent(part('backReferral').rate)],
          ]}
        />
        <Facts
          title="Outside Velto and records requests"
          facts={[
            ['Referrals outside Velto', count(external.issued)],
            ['Outcome received', count(external.outcomeReceived)],
            ['Overdue / lost', `${count(external.overdue)} / ${count(external.lost)}`],
            ...(records
              ? ([
                  ['Records requests in / out', `${count(records.incoming)} / ${count(records.outgoing)}`],
                  [
                    'Approved · median time to decide',
                    `${formatReferralPercent(records.approvalRate)} · ${formatReferralHours(inside(records.hoursToDecision).median)}`,
                  ],
                  ['Break-glass', count(records.breakGlass)],
                ] as const)
              : []),
          ]}
        />
      </div>
    </AnalyticsCard>
  );
}

/** Countries come by their two letters; whatever else was written stays as it is. */
const countryNames = (counts: Fields): Record<string, string> =>
  Object.fromEntries(
    Object.keys(counts).map(code => [code, /^[A-Z]{2}$/.test(code) ? countryName(code) : code]),
  );

/**
 * Shows the overseas part of the report, which the page passes on only when it is a record.
 * Approved costs get one tile per currency and are not added up, since sums in different
 * currencies have no common total. A cost of 12500 is written as 12,500.
 */
function Overseas({ of }: { of: Fields }) {
  // The labels for the destinations are built from the keys of the same counts, so each
  // destination has an entry there.
  return (
    <AnalyticsCard
      title="Overseas referrals"
      subtitle="Cases opened in the period: where they are, where they go, what was approved."
    >
      <div className="rp-tiles">
        <AnalyticsKpiTile label="Cases" value={numberOf(of, 'cases') ?? 0} />
        <RateTile label="Approved by the committee" value={of.approvalRate} />
        {Object.entries(inside(of.approvedCostByCurrency)).map(([currency, cost]) => (
          <AnalyticsKpiTile
            key={currency}
            label={`Approved cost (${currency})`}
            value={Number(cost).toLocaleString('en-GB')}
          />
        ))}
      </div>
      <div className="ra-parts">
        <ReferralBreakdownTable title="By stage" counts={of.byStage} labels={OVERSEAS_STAGE_LABELS} />
        <ReferralBreakdownTable
          title="By destination"
          counts={of.byDestination}
          labels={countryNames(inside(of.byDestination))}
        />
      </div>
    </AnalyticsCard>
  );
}
