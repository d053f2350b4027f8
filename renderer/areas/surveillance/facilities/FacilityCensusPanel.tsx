/*
 * Reads the daily census out of an answer whose figures may stand under several names, and shows
 * them as a list of patient flow. censusStats does the reading and formatting for both exports, so
 * the panel and the bed card made from bedsOf show the same figures.
 */
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { PageCard } from '#ui/page/PageCard';

const fieldOf = (record: Fields, name: string, field: string) => inside(record[name])[field];
/**
 * A name like `beds` may hold a count or a record of details; a record is no figure to show. null
 * is an 'object' to typeof and drops out as well.
 */
const plain = (value: unknown) => (typeof value === 'object' ? undefined : value);

/** Who came, who went, and how full the beds are. */
function censusStats(answer: unknown): { label: string; value: string; color: string }[] {
  // The census may be wrapped in `data` or be the answer itself.
  const census = inside(inside(answer).data ?? answer);
  const occupancy = firstOf(
    fieldOf(census, 'beds', 'utilizationPercent'),
    census.occupancyRate,
    census.occupancy,
  );
  // Label, candidates and colour. firstOf gets the candidates in this order, the nested figure
  // before the flat names.
  const rows: [string, unknown[], string][] = [
    [
      'Admitted',
      [fieldOf(census, 'ipd', 'admitted'), census.admitted, census.totalAdmitted, census.inpatients],
      '#3B82F6',
    ],
    [
      'Discharged',
      [fieldOf(census, 'ipd', 'discharged'), census.discharged, census.totalDischarged],
      '#10B981',
    ],
    [
      'OPD Visits',
      [fieldOf(census, 'opd', 'total'), plain(census.opd), census.opdVisits, census.outpatients],
      '#8B5CF6',
    ],
    [
      'ED Visits',
      [fieldOf(census, 'ed', 'total'), plain(census.ed), census.edVisits, census.emergency],
      '#F97316',
    ],
    ['Total Beds', [fieldOf(census, 'beds', 'total'), census.totalBeds, plain(census.beds)], '#475569'],
  ];
  // Nobody has told: that is not nobody.
  const shown = (value: unknown) =>
    typeof value === 'number' ? value.toLocaleString('en') : asText(value) || '—';
  return [
    ...rows.map(([label, values, color]) => ({ label, color, value: shown(firstOf(...values)) })),
    {
      label: 'Occupancy',
      value: typeof occupancy === 'number' ? `${occupancy}%` : shown(occupancy),
      color: '#EF4444',
    },
  ];
}

/** How many beds there are, and how many of a hundred are taken. */
export function bedsOf(answer: unknown): { value: string; progress: string } {
  // Finds the figures again by their labels, so 'Total Beds' and 'Occupancy' must stay spelled as
  // in censusStats. An occupancy of 82 is '82%' there and leaves here as '82', because the card
  // adds the sign itself.
  const stats = new Map(censusStats(answer).map(({ label, value }) => [label, value]));
  return {
    value: stats.get('Total Beds') ?? '0',
    progress: (stats.get('Occupancy') ?? '0').replace('%', ''),
  };
}

export const FacilityCensusPanel = ({ data, days }: { data: unknown; days?: string }) => (
  <PageCard title="Daily Census — Patient Flow" tools={days && <small>{days}</small>}>
    <dl className="surv-fac-census">
      {censusStats(data).map(({ label, value, color }) => (
        <div key={label}>
          <dd style={{ color }}>{value}</dd>
          <dt>{label}</dt>
        </div>
      ))}
    </dl>
  </PageCard>
);
