/*
 * Draws one chart card from a section that its parent has loaded. Until the section is ready a
 * skeleton of the chart's height stands in. After that the card shows either the drawn chart or,
 * without data or rows, an `AnalyticsCard` that is handed the same section. The rows are picked
 * out of the data once per render and go to the chart frame, the summary and the drawing function
 * alike, so all three speak of the same figures.
 */
import { Box, Group, Skeleton } from '@mantine/core';
import type { ReactNode } from 'react';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { InTurn } from '#ui/data/InTurn';
import { Oldness } from '#ui/data/Loaded';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsCard, type AnalyticsCardAction, CardActions } from '../shared/AnalyticsCard';
import type { AnalyticsSection } from '../shared/useAnalyticsSection';

interface AnalyticsChartCardProps<T, Row> {
  title: string;
  subtitle?: ReactNode;
  /** Of which time the figures are, where that is not the period of the page. */
  time?: string;
  section: AnalyticsSection<T>;
  /** The figures that the chart draws and the table lists. */
  rows: (data: T) => readonly Row[];
  columns: readonly Pick<Column<Row>, 'id' | 'title' | 'value'>[];
  /** One sentence with what the chart shows. */
  summary?: (rows: readonly Row[]) => string;
  height?: number;
  actions?: readonly AnalyticsCardAction[];
  emptyText?: string;
  emptyHint?: string;
  className?: string;
  children: (rows: readonly Row[], data: T) => ReactNode;
}

/** A chart that loads and fails by itself, with its numbers as a table behind it. */
export function AnalyticsChartCard<T, Row>(props: AnalyticsChartCardProps<T, Row>) {
  const { title, subtitle, time, section, columns, summary, height = 220, actions = [], className } = props;
  const { data } = section;
  // `props.rows` is not called before there is data, so it need not handle undefined. A loaded
  // null does reach it, since only undefined is held back.
  const rows = data === undefined ? [] : props.rows(data);
  // Serves both for waiting and for having nothing to draw, which is why `empty` is fixed. The
  // actions are not passed on, so they appear only beside a drawn chart.
  const card = (loading: boolean) => (
    <AnalyticsCard
      title={title}
      subtitle={subtitle}
      time={time}
      section={section}
      loading={loading}
      skeleton={
        <Box px="md" pb="md" aria-hidden>
          <Skeleton height={height} />
        </Box>
      }
      empty
      emptyText={props.emptyText}
      emptyHint={props.emptyHint}
    />
  );
  return (
    <div className={`rp-card ra-chart ${className ?? ''}`}>
      <InTurn ready={!section.loading} placeholder={card(true)}>
        {() =>
          data === undefined || rows.length === 0 ? (
            card(false)
          ) : (
            <>
              <Oldness from={section.of} />
              <ChartFrame
                title={title}
                detail={subtitle}
                rows={rows}
                columns={columns}
                height={height}
                summary={summary?.(rows)}
                tools={
                  <Group gap="xs" wrap="nowrap">
                    {time && <small className="ra-time">{time}</small>}
                    <CardActions of={actions} />
                  </Group>
                }
              >
                {props.children(rows, data)}
              </ChartFrame>
            </>
          )
        }
      </InTurn>
    </div>
  );
}
