import '@mantine/charts/styles.css';
import { ActionIcon, Box, Group, Table, Text, Tooltip } from '@mantine/core';
import { IconChartBar, IconTable } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import type { CellValue, Column } from '#ui/table/tableRules';

interface ChartFrameProps<Row> {
  title: string;
  /** What is counted, in which period. */
  detail?: ReactNode;
  /** The figures, drawn by the chart and listed by the table. */
  rows: readonly Row[];
  columns: readonly Pick<Column<Row>, 'id' | 'title' | 'value' | 'cell'>[];
  /** One sentence with what the chart shows: "Admissions rose from 12 to 31." */
  summary?: string;
  height?: number;
  tools?: ReactNode;
  empty?: string;
  /** Below the figures, also where there are none: what they come from, what follows from them. */
  foot?: ReactNode;
  children: ReactNode;
}

const shown = (value: CellValue) =>
  typeof value === 'number'
    ? value.toLocaleString('en')
    : value === null || value === undefined
      ? '—'
      : String(value);

/** A chart with its title, and the same figures as a table for those who cannot see it or want the numbers. */
export function ChartFrame<Row>(props: ChartFrameProps<Row>) {
  const {
    title,
    detail,
    rows,
    columns,
    summary,
    height = 260,
    tools,
    empty = 'No figures for this period',
  } = props;
  const [asTable, setAsTable] = useState(false);
  const other = asTable ? 'Show as chart' : 'Show as table';
  return (
    <PageCard
      title={title}
      tools={
        <Group gap="xs" wrap="nowrap">
          {tools}
          {rows.length > 0 && (
            <Tooltip label={other}>
              <ActionIcon
                aria-label={`${title}: ${other.toLowerCase()}`}
                onClick={() => setAsTable(!asTable)}
              >
                {asTable ? <IconChartBar size={18} /> : <IconTable size={18} />}
              </ActionIcon>
            </Tooltip>
          )}
        </Group>
      }
    >
      {detail && (
        <Text size="sm" c="dimmed" mb="sm">
          {detail}
        </Text>
      )}
      {rows.length === 0 ? (
        <Text size="sm" c="dimmed" ta="center" py={height / 2 - 30}>
          {empty}
        </Text>
      ) : asTable ? (
        <Figures title={title} rows={rows} columns={columns} height={height} />
      ) : (
        <div
          role="img"
          aria-label={summary ?? `Chart: ${title}. The table has the figures.`}
          style={{ height }}
        >
          {props.children}
        </div>
      )}
      {props.foot}
    </PageCard>
  );
}

type FiguresProps<Row> = Pick<ChartFrameProps<Row>, 'title' | 'rows' | 'columns'> & { height: number };

function Figures<Row>({ title, rows, columns, height }: FiguresProps<Row>) {
  return (
    <Box
      mah={height}
      style={{ overflow: 'auto' }}
      tabIndex={0}
      role="region"
      aria-label={`${title}, figures`}
    >
      <Table stickyHeader>
        <Table.Thead>
          <Table.Tr>
            {columns.map(column => (
              <Table.Th key={column.id}>{column.title}</Table.Th>
            ))}
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {rows.map((row, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: figures have no identity but their place
            <Table.Tr key={at}>
              {columns.map(column => (
                <Table.Td key={column.id}>
                  {column.cell ? column.cell(row) : shown(column.value?.(row))}
                </Table.Td>
              ))}
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
    </Box>
  );
}
