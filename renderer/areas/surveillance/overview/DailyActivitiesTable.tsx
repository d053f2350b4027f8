/*
 * Draws a paged table of facility activity, with fixed columns for facility, date and ratio around
 * the metric columns that the active tab calls for. The table keeps no state: rows, tab and page
 * come in as props, and the tab and page controls only call back to the parent, which must hand in
 * the new values. Each metric cell is either a coloured pill or plain text, as its column's tone
 * decides, and a value that cannot be told becomes a dash.
 */
import { Group, Table, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { FormerRows } from '#ui/data/FormerRows';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import { activityColumns, countText, type DailyActivityRow, ratioValue } from './dailyActivityRules';

/**
 * Text and background colour by tone. CountBadge falls back to GREY for a tone that has no entry,
 * so a misspelt tone turns grey and raises no error.
 */
const TONES: Readonly<Record<string, [text: string, background: string]>> = {
  pink: ['#9D174D', '#FCE7F3'],
  green: ['#065F46', '#D1FAE5'],
  blue: ['#1E40AF', '#DBEAFE'],
  orange: ['#92400E', '#FEF3C7'],
  purple: ['#5B21B6', '#EDE9FE'],
  cyan: ['#155E75', '#CFFAFE'],
};
const GREY: [string, string] = ['#475569', '#F1F5F9'];

const pill = ([color, background]: [string, string]) => ({ color, background });
const Dash = () => <span className="so-dash">-</span>;

export function CountBadge({
  value,
  colorType = '',
}: {
  value?: string | number | null;
  colorType?: string;
}) {
  // Only undefined leads to the dash. A count of zero that countText turns into "0" still gets its
  // pill.
  const text = countText(value);
  if (text === undefined) return <Dash />;
  return (
    <span className="so-count" style={pill(TONES[colorType] ?? GREY)}>
      {text}
    </span>
  );
}

/** How many of those expected were new: red where it is one in ten or fewer. */
export function NewVsAppointmentsBadge({
  value,
  isTold = true,
}: {
  value?: string | number | null;
  /**
   * False hides even a readable ratio behind the dash; the table passes the row's isRatioTold
   * here.
   */
  isTold?: boolean;
}) {
  // Compared with undefined and not by truthiness, so a ratio of 0 shows as a red "0 %". The limit
  // belongs to red: 10 is red, 10.5 is green.
  const ratio = ratioValue(value);
  if (ratio === undefined || !isTold) return <Dash />;
  return (
    <span className="so-count" style={pill(ratio <= 10 ? ['#B91C1C', '#FEE2E2'] : ['#065F46', '#D1FAE5'])}>
      {ratio} %
    </span>
  );
}

const TABS = ['Hospitals', 'Clinics', 'Labs', 'Pharmacies'];

interface DailyActivitiesTableProps {
  data: readonly DailyActivityRow[];
  activeTab: string;
  onTabChange: (tab: string) => void;
  /**
   * Goes straight into the table body in place of the rows, so it has to be a table row whose cell
   * spans the columns.
   */
  emptyRow: ReactNode;
  page?: number;
  totalPages?: number;
  onPageChange: (page: number) => void;
  tabs?: readonly string[];
  /** Beside the tabs: search and period. */
  tools?: ReactNode;
  /** Above the rows: why they may be old. */
  notice?: ReactNode;
  /** The rows are those of the tab, the page or the search before this one. */
  isFormer?: boolean;
}

/** What each facility did on each day. */
export function DailyActivitiesTable(props: DailyActivitiesTableProps) {
  const { data, activeTab, onTabChange, emptyRow, page = 1, totalPages = 1, onPageChange, notice } = props;
  // An empty list falls back to the four defaults just as an absent one does, so the tabs are not
  // drawn without options.
  const tabs = props.tabs?.length ? props.tabs : TABS;
  // The columns follow the new tab at once, while the rows may still be those of the former one. A
  // field that such a row lacks then shows as a dash, and isFormer marks the rows as old.
  const columns = activityColumns(activeTab);
  return (
    <PageCard
      title="Daily Activities"
      flush
      tools={
        <Group gap="xs" wrap="nowrap">
          <Text size="xs" c="gray.7">
            Colours only tell the columns apart
          </Text>
          {props.tools}
          <ViewTabs
            label="Kind of facility"
            value={activeTab}
            onChange={onTabChange}
            options={tabs.map(value => ({ value, label: value }))}
          />
        </Group>
      }
    >
      {notice}
      <FormerRows former={props.isFormer ?? false}>
        <Table.ScrollContainer minWidth={980}>
          <Table verticalSpacing="xs" className="so-activities">
            <Table.Thead>
              <Table.Tr>
                <Table.Th>Facility</Table.Th>
                <Table.Th>Date</Table.Th>
                {columns.map(([title]) => (
                  <Table.Th key={title}>{title}</Table.Th>
                ))}
                <Table.Th>New vs Appointments</Table.Th>
              </Table.Tr>
            </Table.Thead>
            <Table.Tbody>
              {data.length === 0
                ? emptyRow
                : data.map(row => (
                    <Table.Tr key={row.id} data-state={row.isSilent ? row.color : undefined}>
                      <Table.Td>{row.facility}</Table.Td>
                      <Table.Td className="surv-fac-date">
                        {row.date}
                        {row.isSilent && <small>no report</small>}
                      </Table.Td>
                      {columns.map(([title, field, tone]) => (
                        <Table.Td key={title}>
                          {tone ? <CountBadge value={row[field]} colorType={tone} /> : (row[field] ?? '-')}
                        </Table.Td>
                      ))}
                      <Table.Td>
                        <NewVsAppointmentsBadge value={row.ratio} isTold={row.isRatioTold} />
                      </Table.Td>
                    </Table.Tr>
                  ))}
            </Table.Tbody>
          </Table>
        </Table.ScrollContainer>
      </FormerRows>
      <SurveillancePagination
        label="Pages of daily activities"
        page={page}
        totalPages={totalPages}
        onPage={onPageChange}
      />
    </PageCard>
  );
}
