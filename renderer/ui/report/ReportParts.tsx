import { Text } from '@mantine/core';
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { isBlank } from '#core/kit/answers';
import { ChartFrame } from '../charts/ChartFrame';
import { Loaded, Oldness } from '../data/Loaded';
import { useFormerHeight } from '../data/useFormerHeight';
import { PageCard } from '../page/PageCard';
import { type StatTile, StatTiles } from '../page/StatTiles';
import { DataTable } from '../table/DataTable';
import type { CellValue, Column } from '../table/tableRules';
import { type PartRequest, useReportPart } from './Report';

const failedText = (title: string) => `${title}: the figures could not be loaded.`;

/** One figure of an answer: what a server leaves out is a dash, never zero. */
export interface Figure<Data> {
  label: string;
  value: (data: Data) => CellValue;
  /** With its unit: "47 min". */
  shown?: (value: number) => string;
  detail?: (data: Data) => ReactNode;
  /** Colours the figure where it calls for action. */
  color?: (data: Data) => string | undefined;
}

function tileOf<Data>({ label, value, shown, detail, color }: Figure<Data>, data: Data): StatTile {
  const found = value(data);
  const text = typeof found === 'number' ? (shown ?? (each => each.toLocaleString('en')))(found) : found;
  return {
    label,
    value: isBlank(found) ? null : String(text),
    detail: detail?.(data),
    color: color?.(data),
  };
}

/** As high as it will be: with a line for its detail where it has one. */
const tileToCome = <Data,>({ label, detail }: Figure<Data>): StatTile =>
  detail ? { label, value: undefined, detail: undefined } : { label, value: undefined };

interface ReportFiguresProps<Data> extends PartRequest<Data> {
  figures: readonly Figure<Data>[];
  most?: number;
  /** What stands under the tiles: with what they are compared. */
  note?: (data: Data) => string | undefined;
}

/** Its line is there from the start: what stands below the figures stays where it is. */
const Note = ({ text = '\u00a0' }: { text?: string }) => (
  <Text size="sm" c="gray.7" mb="md">
    {text}
  </Text>
);

/** The figures of one answer, as tiles. */
export function ReportFigures<Data>({ figures, most, note, ...request }: ReportFiguresProps<Data>) {
  const { of } = useReportPart(request, data => ({
    headings: ['Figure', 'Value'],
    rows: figures.map(({ label, value }) => [label, value(data)]),
  }));
  return (
    <div className="ui-report-wide ui-report-tiles">
      <Loaded
        from={of}
        failed={failedText(request.title)}
        skeleton={
          <>
            <StatTiles tiles={figures.map(tileToCome)} most={most} />
            {note && <Note />}
          </>
        }
      >
        {data => (
          <>
            <StatTiles tiles={figures.map(figure => tileOf(figure, data))} most={most} />
            {note && <Note text={note(data)} />}
          </>
        )}
      </Loaded>
    </div>
  );
}

interface ReportPartProps<Data> extends PartRequest<Data> {
  wide?: boolean;
  tools?: ReactNode;
  empty?: string;
  /** As high as what will come. */
  skeleton?: ReactNode;
  children: (data: Data) => ReactNode;
}

/** Any other card of a report. */
export function ReportPart<Data>({
  wide,
  tools,
  empty,
  skeleton,
  children,
  ...request
}: ReportPartProps<Data>) {
  const { of, time } = useReportPart(request);
  return (
    <div className={wide ? 'ui-report-wide' : undefined}>
      <PageCard title={request.title} tools={tools ?? <Time of={time} />}>
        <Loaded from={of} failed={failedText(request.title)} empty={empty} skeleton={skeleton}>
          {children}
        </Loaded>
      </PageCard>
    </div>
  );
}

const Time = ({ of }: { of: string }) => (
  <Text size="sm" c="gray.7">
    {of}
  </Text>
);

interface ReportRowsProps<Row> extends PartRequest<readonly Row[]> {
  wide?: boolean;
  columns: readonly Column<Row>[];
  empty?: string;
}

/** What both tables and charts put into the file: all that was loaded. */
const fileOf =
  <Row,>(columns: readonly Pick<Column<Row>, 'title' | 'value'>[]) =>
  (rows: readonly Row[]) => ({
    headings: columns.map(({ title }) => title),
    rows: rows.map(row => columns.map(({ value }) => value?.(row))),
  });

interface ReportTableProps<Row> extends ReportRowsProps<Row> {
  rowKey?: (row: Row) => string;
  onOpen?: (row: Row) => void;
  pageSize?: number;
}

export function ReportTable<Row>(props: ReportTableProps<Row>) {
  const {
    wide = true,
    columns,
    empty = 'Nothing in this time',
    rowKey,
    onOpen,
    pageSize,
    ...request
  } = props;
  const { of, time } = useReportPart(request, fileOf(columns));
  return (
    <div className={wide ? 'ui-report-wide' : undefined}>
      <PageCard title={request.title} count={of.data?.length} tools={<Time of={time} />} flush>
        <Loaded from={of} failed={failedText(request.title)} empty={empty}>
          {rows => (
            <DataTable
              label={request.title}
              rows={rows}
              columns={columns}
              rowKey={rowKey}
              onOpen={onOpen}
              pageSize={pageSize}
            />
          )}
        </Loaded>
      </PageCard>
    </div>
  );
}

interface ReportChartProps<Row> extends ReportRowsProps<Row> {
  /** One sentence with what the chart shows. */
  summary?: (rows: readonly Row[]) => string;
  detail?: ReactNode;
  tools?: ReactNode;
  height?: number;
  children: (rows: readonly Row[]) => ReactNode;
}

/** Title, detail and margins of a chart's card. */
const AROUND_CHART = 101;

/** Stands where rows would, once what is above them has come or was awaited long enough. */
function InItsTurn({ tell }: { tell: (isItsTurn: boolean) => void }) {
  useLayoutEffect(() => tell(true), [tell]);
  return null;
}

/** A chart, with its numbers as a table behind it. */
export function ReportChart<Row>(props: ReportChartProps<Row>) {
  const { wide, columns, empty, summary, detail, tools, height = 260, children, ...request } = props;
  const { of, time } = useReportPart(request, fileOf(columns));
  const { data } = of;
  // The chart has a card of its own, which would come before those above it.
  const [isItsTurn, setItsTurn] = useState(data !== undefined);
  const isShown = data !== undefined && isItsTurn;
  const { content, height: formerHeight } = useFormerHeight(isShown);
  return (
    <div
      ref={content}
      className={wide ? 'ui-report-wide' : undefined}
      data-seen={formerHeight && ''}
      style={isShown ? undefined : { display: 'grid', minHeight: formerHeight ?? height + AROUND_CHART }}
    >
      {!isShown ? (
        <PageCard title={request.title}>
          <Loaded from={of} failed={failedText(request.title)}>
            {() => <InItsTurn tell={setItsTurn} />}
          </Loaded>
        </PageCard>
      ) : (
        <>
          <Oldness from={of} />
          <ChartFrame
            title={request.title}
            detail={detail ?? time}
            tools={tools}
            rows={data}
            columns={columns}
            height={height}
            empty={empty}
            summary={summary?.(data)}
          >
            {children(data)}
          </ChartFrame>
        </>
      )}
    </div>
  );
}
