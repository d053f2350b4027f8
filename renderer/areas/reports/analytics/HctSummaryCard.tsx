/*
 * Loads the counselling and testing figures of a period and lists them by entry point, with a sum
 * as the last row. The loader turns a refusal into the value 'hidden', which makes the whole card
 * disappear, while other errors go on to the section. The sum row is built here from the total of
 * the answer and carries the marker `ALL` as its entry point, by which the columns know it and set
 * it in bold.
 */
import { type HctSummaryRow, hctService } from '#areas/registries/services/hctService';
import type { Fields } from '#core/kit/answers';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { orDash } from '../shared/reportFormats';
import type { ReportPeriod } from '../shared/reportPeriod';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';

type Summary = Awaited<ReturnType<typeof hctService.summary>>;

const percent = (value: number | undefined) => orDash(value, each => `${each}%`);

/** "12 (M 5 · F 7 · TG 0)" */
const splitText = ({ total, M, F, TG }: Fields): string =>
  total === undefined ? '—' : `${total} (M ${M ?? 0} · F ${F ?? 0} · TG ${TG ?? 0})`;

/**
 * Lets only real numbers through, 0 included. Anything else becomes undefined, so that text is not
 * shown as a count.
 */
const count = (value: unknown) => (typeof value === 'number' ? value : undefined);

/** The sum, and under it who they were: ten columns stand side by side. */
const split = (name: 'tested' | 'positive', title: string): Column<HctSummaryRow> => ({
  id: name,
  title,
  value: row => splitText(row[name]),
  cell: row => {
    // The cell cuts the same text that `value` gives at its spaces: "12 (M 5 · F 7 · TG 0)"
    // becomes "12" and "(M 5 · F 7 · TG 0)". A lone dash leaves the second part empty.
    const [total, ...parts] = splitText(row[name]).split(' ');
    return (
      <span className="ra-wraps">
        <span>{total}</span> <span>{parts.join(' ')}</span>
      </span>
    );
  },
});

const COLUMNS: Column<HctSummaryRow>[] = [
  {
    id: 'entry',
    title: 'Entry point',
    value: row => row.label || row.entryPoint,
    // Only the sum row is bold. A row without a label is shown by its entry point.
    cell: row => (row.entryPoint === ALL ? <b>{row.label}</b> : row.label || row.entryPoint),
    whole: true,
  },
  { id: 'sessions', title: 'Sessions', value: row => count(row.sessions.total) },
  split('tested', 'Tested'),
  split('positive', 'Positive'),
  { id: 'positivity', title: 'Positivity', value: row => percent(row.positivity), align: 'right' },
  { id: 'indeterminate', title: 'Indeterminate', value: row => row.indeterminate },
  { id: 'referred', title: 'Referred ART', value: row => row.referredArt },
  { id: 'linked', title: 'Linked', value: row => row.linked },
  { id: 'declined', title: 'Declined', value: row => row.declined },
  { id: 'known', title: 'Known +', value: row => row.knownPositive },
];
/**
 * `COLUMNS` reads this when a cell is drawn, long after the module has run, so it may be declared
 * below. It is also the row key of the sum, so no real entry point may have this text.
 */
const ALL = 'all entry points';

const subtitleOf = ({ total, consentSignaturePct, postTestCounsellingPct }: Summary) =>
  `${count(total.sessions.total) ?? 0} completed sessions · positivity ${percent(total.positivity)} · linked to care ${percent(total.linkage)} · consent signed ${percent(consentSignaturePct)} · post-test counselling ${percent(postTestCounsellingPct)}`;

/** HIV counselling and testing by where people came to it; nothing at all for whoever may not see it. */
export function HctSummaryCard({ period: { from, to } }: { period: ReportPeriod }) {
  const section = useAnalyticsSection<Summary | 'hidden' | null>({
    sectionKey: 'departments:hct',
    dependencies: [from, to],
    loader: async () => {
      // Without both ends of the period nothing is requested, and null leaves the card empty.
      if (!from || !to) return null;
      try {
        return await hctService.summary(from, to);
      } catch (error) {
        // A 403 is an answer here, not a failure: returned as data, it lets the card vanish
        // instead of showing an error.
        if ((error as { status?: number }).status === 403) return 'hidden';
        throw error;
      }
    },
  });
  const { data } = section;
  // This has to stay below the hook, because React needs the same hooks in each render.
  if (data === 'hidden') return null;
  const hasTotal = data?.total.sessions.total !== undefined;
  // Of nobody tested, nothing can be said: "0 %" positive would be a finding.
  const isNone = data?.total.sessions.total === 0;
  const rows = data ? data.byEntryPoint : [];
  // The marker and the label come after the spread so that they win over fields of the same name
  // in the total. Without a total there is no sum row.
  const total = data && hasTotal ? [{ ...data.total, entryPoint: ALL, label: 'All entry points' }] : [];
  return (
    <AnalyticsCard
      title="HIV counselling & testing"
      subtitle={data && hasTotal && !isNone ? subtitleOf(data) : undefined}
      section={section}
      empty={rows.length === 0 || isNone}
      emptyText="No completed HIV counselling and testing sessions in this period."
      flush
    >
      <div className="ra-dense">
        <DataTable
          label="HIV counselling and testing"
          rows={[...rows, ...total]}
          columns={COLUMNS}
          rowKey={({ entryPoint }) => entryPoint}
        />
      </div>
    </AnalyticsCard>
  );
}
