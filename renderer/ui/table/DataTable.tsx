import {
  type CSSProperties,
  Fragment,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { idOf } from '#core/kit/answers';
import './data-table.css';
import { FormerRows } from '../data/FormerRows';
import { InPlaceOfRow } from './InPlaceOfRow';
import { LongRows, useLongRows, useRowHeights } from './LongRows';
import { NewBelow } from './NewBelow';
import { NoRows } from './NoRows';
import { type OpenMenu, type RowAction, RowMenu } from './RowMenu';
import { TableHead } from './TableHead';
import { type Pages, TablePages } from './TablePages';
import { DONE, type RowHandlers, TableRow } from './TableRow';
import { type Column, newsName, pageCount, rowName, type Sort, ticked, widestRows } from './tableRules';
import { useFixedWidths } from './useFixedWidths';
import { useKeptScroll } from './useKeptScroll';
import { useRowKeys } from './useRowKeys';
import { useShownRows } from './useShownRows';

export interface DataTableProps<Row> {
  /** What the table lists, for assistive technology: "Patients". */
  label: string;
  /** Brings the table back as it was left, with its order, page and place: "wards". */
  name?: string;
  rows: readonly Row[];
  /** Keep them outside the component, or memoised: a new list draws every row again. */
  columns: readonly Column<Row>[];
  /** Default: the record's `_id` or `id`. */
  rowKey?: (row: Row) => string;
  /** Opens a row: by its button, a click anywhere on it, or Enter. */
  onOpen?: (row: Row) => void;
  /** Word on the row's button; an empty text leaves the button out. */
  openLabel?: string;
  /** The row's next step, as a button of its own. */
  next?: (row: Row) => RowAction | undefined;
  /** The key of the row that is open beside the table. */
  openKey?: string;
  /** The row's further actions, behind "…"; entries that are false are left out. */
  actions?: (row: Row) => readonly (RowAction | false | undefined)[];
  /** What is open under a row: a short form, or its details. For lists of up to some hundred rows. */
  below?: (row: Row) => ReactNode;
  /** What was just done with a row, in its place and as high: no other row moves under the pointer. */
  instead?: (row: Row) => ReactNode;
  /** Parts a list that keeps its own order: where a row's word is another one than that of the row above, it stands between them. */
  part?: (row: Row) => string;
  /** Rows hold a person: 52 pixels high instead of 40. */
  people?: boolean;
  /** Gives the row an edge: a patient may be in danger. Its word for it, such as "Triage 2", gives the colour, too. */
  critical?: (row: Row) => string | boolean;
  /** Gives the row a red edge: somebody waits longer than agreed. */
  late?: (row: Row) => boolean;
  /** Anything else that must be seen first: "Failed". The edge has the colour that this word has on badges. */
  marked?: (row: Row) => string | false | undefined;
  /** These rows stand on top, until somebody orders by a column: what needs somebody now. */
  first?: (row: Row) => boolean;
  /** These rows stand below the others and are grey: nothing is left to do. */
  done?: (row: Row) => boolean;
  /** Some rows are still on their way, from another source or an older page: they push none away under the pointer. */
  growing?: boolean;
  /** Rows per page, where all rows are here. Without it a long list scrolls. */
  pageSize?: number;
  /** The page to show where a pager outside of the table chooses it. */
  page?: number;
  /** Where the server pages; `useTableView` makes it. */
  pages?: Pages;
  /** The order of the rows; with `onSort` the server sorts, without it the table. */
  sort?: Sort;
  onSort?: (sort: Sort | undefined) => void;
  /** Chosen rows by their key; with `onSelect` each row gets a checkbox. */
  selected?: ReadonlySet<string>;
  onSelect?: (selected: ReadonlySet<string>) => void;
  /** Said when there are no rows at all. */
  empty?: ReactNode;
  /** A search or filter is set: no rows then means "nothing matches". */
  filtered?: boolean;
  onClearFilters?: () => void;
  /** The rows don't answer what is typed any more: they are dimmed and open nothing. */
  outdated?: boolean;
  /** Of the scrolling part of a long list. */
  maxHeight?: CSSProperties['maxHeight'];
}

// Fewer rows cost nothing, and then the browser's own search finds them all.
const LONG = 100;

export function DataTable<Row>(props: DataTableProps<Row>) {
  const { rows, columns, label, rowKey = idOf, onOpen, openLabel = 'View', actions, people = false } = props;
  const { pages, selected, onSelect, empty = 'Nothing here yet' } = props;
  const { filtered = false, onClearFilters, maxHeight = 'max(360px, calc(100vh - 260px))' } = props;
  const { name, outdated = false, next, openKey, done, below, instead, part } = props;
  const {
    shown: drawn,
    start,
    news,
    gone,
    around,
    pages: shownPages,
    sort,
    onSort: sortBy,
  } = useShownRows({ ...props, rowKey });
  const [menu, setMenu] = useState<OpenMenu & { row: Row }>();
  const scroller = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLTableSectionElement>(null);

  const takesFocus = Boolean(onOpen || actions);
  const offeredFor = (row: Row) => actions?.(row).filter(action => typeof action === 'object') ?? [];
  const openMenu = (row: Row, button: HTMLElement) => {
    const offered = offeredFor(row);
    if (offered.length > 0) setMenu({ button, actions: offered, row });
  };
  // An open menu keeps what it offers, but what had to wait for something can be pressed once that is over.
  const isReady = ({ label: wanted }: RowAction) =>
    menu && offeredFor(menu.row).some(({ label: other, disabled }) => other === wanted && !disabled);
  const menuNow = menu?.actions.some(({ disabled }) => disabled)
    ? { ...menu, actions: menu.actions.map(each => ({ ...each, disabled: each.disabled && !isReady(each) })) }
    : menu;
  const keys = useRowKeys({
    count: drawn.length,
    body,
    show: index => (long ? virtual.scrollToIndex(index) : scrollTo(index)),
    open: onOpen && (index => onOpen(drawn[index]!)),
    menu: actions && ((index, element) => openMenu(drawn[index]!, element)),
  });
  const scrollTo = (index: number) =>
    body.current?.querySelector(`tr[data-index="${index}"]`)?.scrollIntoView({ block: 'nearest' });

  const long = drawn.length > LONG;
  const widths = useFixedWidths(scroller, long, columns);
  const widest = useMemo(
    () => (long && !widths ? widestRows(drawn, columns) : []),
    [long, widths, drawn, columns],
  );
  // The row with the focus stays drawn, or the keyboard would lose its place.
  const virtual = useLongRows({
    count: drawn.length,
    long,
    rowHeight: people ? 52 : 40,
    scroller,
    kept: [keys.current, ...widest],
  });

  useRowHeights(virtual, long, body);
  useKeptScroll(name, scroller);

  const handlers = useRowHandlers({ onOpen, openMenu, selected, onSelect, rowKey });

  // An empty page beyond the last one is mended by the pages, not taken for an empty list.
  if (rows.length === 0 && (!pages || pages.page <= pageCount(pages.total, pages.size))) {
    return <NoRows empty={empty} filtered={filtered} onClearFilters={onClearFilters} />;
  }

  const rowsHere = gone.size > 0 ? drawn.filter(row => !gone.has(rowKey(row))) : drawn;
  const tickAll = (on: boolean) => onSelect?.(ticked(selected, rowsHere.map(rowKey), on));
  const clickRow = (event: MouseEvent<HTMLElement>) => {
    const row = drawn[clickedIndex(event)];
    if (row) onOpen?.(row);
  };

  const markOf = (row: Row) => {
    if (done?.(row)) return DONE;
    const danger = props.critical?.(row);
    if (danger) return danger === true ? 'Critical' : danger;
    return props.late?.(row) ? 'Late' : props.marked?.(row) || undefined;
  };

  const drawRow = (index: number) => {
    const row = drawn[index]!;
    const key = rowKey(row);
    const drawnRow = (
      <TableRow
        key={key || index}
        row={row}
        index={index}
        columns={columns}
        handlers={handlers}
        name={rowName(columns, row) || `row ${start + index + 1}`}
        openLabel={onOpen && openLabel}
        next={next}
        actions={actions}
        mark={markOf(row)}
        gone={gone.has(key)}
        open={openKey !== undefined && key === openKey}
        selected={onSelect && (selected?.has(key) ?? false)}
        current={takesFocus ? keys.current === index : undefined}
      />
    );
    const told = instead?.(row);
    const opened = told ? <InPlaceOfRow>{told}</InPlaceOfRow> : below?.(row);
    const begins = index > 0 && !sort && part?.(row) !== part?.(drawn[index - 1]!);
    if (!opened && !begins) return drawnRow;
    return (
      <Fragment key={key || index}>
        {begins && (
          <tr className="ui-table-part">
            <th colSpan={columns.length + 2} scope="rowgroup">
              {part?.(row)}
            </th>
          </tr>
        )}
        {drawnRow}
        {opened && (
          <tr className="ui-table-below">
            <td colSpan={columns.length + 2}>{opened}</td>
          </tr>
        )}
      </Fragment>
    );
  };

  return (
    <FormerRows former={outdated}>
      <NewBelow
        names={news.map(row => newsName(columns, row))}
        critical={news.some(row => props.critical?.(row))}
      />
      <div
        ref={scroller}
        // A row that is gone takes no pointer: to the body of the table it would seem to have left.
        {...around}
        className="ui-table-scroll"
        style={{ maxHeight: long ? maxHeight : undefined }}
        tabIndex={long && !takesFocus ? 0 : undefined}
      >
        <table
          className="ui-table"
          role={takesFocus ? 'grid' : undefined}
          aria-label={label}
          aria-rowcount={drawn.length + 1}
          data-people={people || undefined}
          data-opens={onOpen ? true : undefined}
          data-fixed={widths ? true : undefined}
          style={widths?.table}
        >
          {widths?.columns}
          <TableHead
            columns={columns}
            first={drawn[0]}
            sort={sort}
            onSort={sortBy}
            ticked={
              onSelect && howMany(rowsHere.filter(row => selected?.has(rowKey(row))).length, rowsHere.length)
            }
            onTickAll={tickAll}
            hasActions={Boolean((onOpen && openLabel) || next || actions)}
          />
          <tbody
            ref={body}
            data-rows
            onClick={clickRow}
            onKeyDown={keys.onKeyDown}
            onFocus={keys.onFocus}
            onMouseOver={tellCutText}
          >
            {long ? <LongRows virtual={virtual} draw={drawRow} /> : drawn.map((_, index) => drawRow(index))}
          </tbody>
        </table>
        {/* Within: the pointer has not left the rows when it goes into their menu. */}
        <RowMenu open={menuNow} onClose={() => setMenu(undefined)} />
      </div>
      {shownPages && <TablePages {...shownPages} />}
    </FormerRows>
  );
}

type HandledRows<Row> = Pick<DataTableProps<Row>, 'onOpen' | 'selected' | 'onSelect'> & {
  openMenu: (row: Row, button: HTMLElement) => void;
  rowKey: (row: Row) => string;
};

/** Rows are memoised: they get handlers that stay the same and call the newest functions. */
function useRowHandlers<Row>({ onOpen, openMenu, selected, onSelect, rowKey }: HandledRows<Row>) {
  const latest = useRef({ onOpen, openMenu, selected, onSelect, rowKey });
  useEffect(() => {
    latest.current = { onOpen, openMenu, selected, onSelect, rowKey };
  });
  const [handlers] = useState<RowHandlers<Row>>(() => ({
    open: row => latest.current.onOpen?.(row),
    menu: (row, button) => latest.current.openMenu(row, button),
    select: (row, on) => {
      const { rowKey: keyOf, selected: before, onSelect: report } = latest.current;
      report?.(ticked(before, [keyOf(row)], on));
    },
  }));
  return handlers;
}

const howMany = (chosen: number, all: number) => (chosen === 0 ? 'none' : chosen < all ? 'some' : 'all');

/** The row that somebody wants to open; -1 where they pressed a control in it, or marked a text to copy it. */
function clickedIndex(event: MouseEvent<HTMLElement>): number {
  const element = event.target as HTMLElement;
  if (element.closest('a,button,input,label,select') || getSelection()?.toString()) return -1;
  return Number(element.closest<HTMLElement>('tr[data-index]')?.dataset.index ?? -1);
}

/** Gives a text that is cut its full wording as a tooltip. */
function tellCutText(event: MouseEvent<HTMLElement>) {
  const text = (event.target as HTMLElement).closest<HTMLElement>('.ui-cut');
  if (text) text.title = text.scrollHeight > text.clientHeight + 2 ? (text.textContent ?? '') : '';
}
