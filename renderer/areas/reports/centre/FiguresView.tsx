/*
 * Lays out the prepared figures of a report as tiles and cards, each marked with the time it
 * belongs to. A set with waits by hour gets a chart with its tiles beside it; other sets get a row
 * of tiles for each group. The cards follow in either case, and the shape of a card decides
 * between a table with set columns, a plain table and a grid of single values.
 */
import { BarChart } from '@mantine/charts';
import { Text } from '@mantine/core';
import { twoDigits } from '#core/kit/words';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { DataTable } from '#ui/table/DataTable';
import { CHART_THEME, CHART_TOOLTIP_STYLE } from '../shared/chartTheme';
import { ReportDataTable, ReportSummaryGrid } from '../shared/ReportDataTable';
import { useReportThresholds } from '../shared/reportThresholds';
import type { FigureCard, FigureSet, FigureTile } from './figures/figureSet';
import './report-centre.css';

interface FiguresViewProps {
  of: FigureSet;
  /** Of which time the figures of a part are. */
  timeOf: (part?: string) => string;
}

/** The figures of a report: tiles, then a card for each list. */
export function FiguresView({ of: { tiles, cards, waitsByHour }, timeOf }: FiguresViewProps) {
  // For the waits, the rows of tiles are flattened into one list whose first tile has to be the
  // average. Those tiles bypass `timed`, so the time of the whole set stands in the chart's tools
  // instead.
  return (
    <>
      {waitsByHour ? (
        <WaitsByHour tiles={tiles.flat()} hours={waitsByHour} time={timeOf()} />
      ) : (
        tiles.map(row => (
          <div key={row[0]?.label}>
            <StatTiles tiles={row.map(each => timed(each, timeOf))} />
          </div>
        ))
      )}
      {cards.length > 0 && (
        <div className="rc-cards" data-single={cards.length === 1 || undefined}>
          {cards.map(card => (
            <Card key={card.title} card={card} time={timeOf(card.of)} />
          ))}
        </div>
      )}
    </>
  );
}

/**
 * The widths are estimates in pixels, made from the number of letters without measuring the page.
 */
const HALF_A_PAGE = 500;
const LETTER = 7;
const PADDING = 32;

/** Whether a table needs more than half of the page, on a small screen. */
function isWide({ columns, rows = [] }: FigureCard): boolean {
  // A card with columns of its own counts as wide without any estimate.
  if (columns) return true;
  // The longest of the key and the first 20 values sets the width. Later rows are not looked at,
  // which bounds the work for long lists.
  const lengthOf = (key: string) =>
    Math.max(key.length, ...rows.slice(0, 20).map(row => String(row[key] ?? '').length));
  // Keys are read from the first row. Four columns of 15 letters give 4 × (15 × 7 + 32) = 548,
  // more than 500 and so wide; three give 411 and fit in half. A card without rows adds up to 0
  // and stays narrow.
  const widths = Object.keys(rows[0] ?? {}).map(key => lengthOf(key) * LETTER + PADDING);
  return widths.reduce((sum, width) => sum + width, 0) > HALF_A_PAGE;
}

/** A figure says of which time it is. */
const timed = ({ of, detail, time, ...more }: FigureTile, timeOf: FiguresViewProps['timeOf']) => ({
  ...more,
  detail: [detail, time ?? timeOf(of)].filter(Boolean).join(' · '),
});

/**
 * `|| undefined` removes the attribute altogether. React would write a plain false as
 * data-wide="false", which a style rule asking for the mere attribute would still match.
 */
const Card = ({ card, time }: { card: FigureCard; time: string }) => (
  <div data-wide={isWide(card) || undefined}>
    <PageCard
      title={card.title}
      flush={Boolean(card.rows)}
      tools={
        <Text size="xs" c="gray.7">
          {time}
        </Text>
      }
    >
      <div className="rc-card">
        {card.columns && card.rows ? (
          <DataTable
            label={card.title}
            rows={card.rows}
            columns={card.columns}
            empty={card.empty}
            maxHeight={280}
          />
        ) : card.rows ? (
          <ReportDataTable label={card.title} rows={card.rows} />
        ) : (
          <ReportSummaryGrid data={card.summary} />
        )}
      </div>
    </PageCard>
  </div>
);

interface WaitsByHourProps {
  tiles: readonly FigureTile[];
  hours: NonNullable<FigureSet['waitsByHour']>;
  time: string;
}

/**
 * Shared by the frame and the chart inside it, so that the two agree.
 */
const HEIGHT = 132;

/** How long people wait, by the hour at which they come, against the limit that was set for it. */
function WaitsByHour({ tiles, hours, time }: WaitsByHourProps) {
  const target = useReportThresholds().edWaitTargetMinutes;
  // Position tells the average from the rest, not its label. It alone is judged against the
  // target, and its own detail gives way to that target; the other tiles lose their colour so that
  // they do not look judged too.
  const [average, ...others] = tiles;
  // Exactly on target is not late, and the bars below follow the same rule. A missing tile, or a
  // value that is not a plain number, becomes NaN, which is greater than nothing and so never
  // late.
  const isLate = Number(average?.value) > target;
  const rows = hours.map(({ hour, minutes }) => ({
    hour: `${twoDigits(hour)}:00`,
    minutes,
  }));
  return (
    <div className="rc-waits">
      <StatTiles
        most={2}
        tiles={[
          ...(average
            ? [{ ...average, color: isLate ? 'critical' : undefined, detail: `Target ${target} min` }]
            : []),
          ...others.map(each => ({ ...each, color: undefined })),
        ]}
      />
      <ChartFrame
        title="Wait by hour of arrival"
        tools={
          <Text size="xs" c="gray.7">
            Minutes · line: target of {target} · {time}
          </Text>
        }
        rows={rows}
        height={HEIGHT}
        columns={[
          { id: 'hour', title: 'Hour', value: row => row.hour },
          { id: 'minutes', title: 'Minutes', value: row => row.minutes },
        ]}
      >
        <BarChart
          h={HEIGHT}
          data={rows}
          dataKey="hour"
          series={[{ name: 'minutes', label: 'Minutes', color: CHART_THEME.primary }]}
          getBarColor={value => (value > target ? CHART_THEME.alert : CHART_THEME.primary)}
          referenceLines={[{ y: target, color: 'gray.9' }]}
          xAxisProps={{ interval: 2 }}
          yAxisProps={{ width: 30 }}
          barProps={{ isAnimationActive: false }}
          tooltipProps={CHART_TOOLTIP_STYLE}
        />
      </ChartFrame>
    </div>
  );
}
