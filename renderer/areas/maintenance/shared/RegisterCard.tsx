import { type ReactNode, useMemo, useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable, type DataTableProps } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import '../maintenance.css';

export interface RegisterTab<Row> {
  value: string;
  label: string;
  /** Which rows stand under it; all of them when left out. */
  holds?: (row: Row) => boolean;
  /** Said while there are none. */
  empty?: string;
}

interface RegisterCardProps<Row extends object>
  extends Pick<DataTableProps<Row>, 'columns' | 'onOpen' | 'openKey' | 'next' | 'first'> {
  /** Keeps its tab, order and page: "maintenance requests". */
  name: string;
  title: string;
  loaded: LoadedState<unknown>;
  rows: readonly Row[] | undefined;
  tabs: readonly RegisterTab<Row>[];
  firstTab?: string;
  search: string;
  /** What the search looks in. */
  textOf: (row: Row) => string;
  empty: string;
  failed: string;
  /** Beside the tabs: whose, of which time. */
  filters?: ReactNode;
  /** Columns that give way to a record that is open beside the list. Keep them outside the component. */
  spare?: readonly string[];
  /** Under the list; told how many of it are shown. */
  foot?: (shown: number) => ReactNode;
}

const NONE: readonly string[] = [];

/** A register of the workshop: its states with their counts, a search, and the table. */
export function RegisterCard<Row extends object>(props: RegisterCardProps<Row>) {
  const {
    name,
    title,
    loaded,
    rows,
    tabs,
    firstTab = 'all',
    textOf,
    filters,
    foot,
    spare = NONE,
    ...table
  } = props;
  const { columns, openKey } = table;
  const [tab, setTab] = useKept(`${name} tab`, firstTab);
  const [typed, setTyped] = useState('');
  const open = tabs.find(({ value }) => value === tab) ?? tabs[0]!;
  const shown = useMemo(
    () => searchRows(rows?.filter(row => open.holds?.(row) ?? true) ?? [], typed, textOf),
    [rows, open, typed, textOf],
  );
  const isNarrow = Boolean(openKey);
  const room = useMemo(
    () => (isNarrow ? columns.filter(({ id }) => !spare.includes(id)) : columns),
    [columns, isNarrow, spare],
  );
  const none = open.holds ? (open.empty ?? `Nothing under "${open.label}".`) : props.empty;
  return (
    <>
      <PageCard
        title={title}
        tools={<SearchBox value={typed} onChange={setTyped} placeholder={props.search} width={260} />}
        flush
      >
        <Toolbar right={filters}>
          <ViewTabs
            label={`${title}: which`}
            value={open.value}
            onChange={setTab}
            // Counted over what the tab opens, so that both agree.
            options={tabs.map(({ value, label, holds }) => ({
              value,
              label,
              count: holds ? rows?.filter(holds).length : null,
            }))}
          />
        </Toolbar>
        <Loaded from={loaded} failed={props.failed}>
          {() => (
            <DataTable
              name={name}
              label={title}
              rows={shown}
              columns={room}
              empty={none}
              onOpen={table.onOpen}
              openKey={openKey}
              next={table.next}
              first={table.first}
              openLabel=""
              filtered={typed !== ''}
              onClearFilters={() => setTyped('')}
            />
          )}
        </Loaded>
      </PageCard>
      {rows && foot && <p className="mt-foot">{foot(shown.length)}</p>}
    </>
  );
}
