/*
 * Loads the waiting list of one department, turns each raw entry into a table row and shows the
 * rows behind four tabs with a search box. The entries come from the load function handed in, the
 * states of their theatre bookings from a second hook that is given the booking ids found in them.
 * Both are merged anew at each render into rows that also carry whether the patient is late. The
 * tabs, their counts, the columns and the red marking all read these merged rows, so the merge has
 * to come before any of them.
 */
import { Text } from '@mantine/core';
import { OperationName } from '#areas/theatre/shared/Operation';
import { type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import { CellLines } from '#ui/table/CellLines';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { WAITLIST_STATUSES } from '../boards/boardWords';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { TheatreRequestChip } from '../shared/TheatreRequestChip';
import { THEATRE_SCHEDULED_STATUSES, type TheatreBookingLiveStatus } from '../shared/theatreSlot';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { type LiveStatuses, useTheatreBookingStatuses } from '../shared/useTheatreBookingStatuses';
import { type RegisterRow, registerRowOf } from './registerRecords';
import { SurgeryOutcomeCell, SurgeryReadinessCell, WoundCheckCell } from './statusCells';
import { SURGERY_URGENCIES } from './surgeryWords';
import { isPastTarget, procedureText, surgeryCatalogueOf, waitedText } from './waitlistRecords';

interface WaitlistRegisterProps extends SpecialtyRegisterProps {
  /**
   * Without an officerId the query names no officer, and the empty text then speaks of everybody
   * instead of "your patients".
   */
  load: (departmentId: string, query: { officerId?: string }, signal: AbortSignal) => Promise<Fields>;
  /** Days within which each urgency is operated on, where the answer names none. */
  targets?: Readonly<Record<string, number>>;
  /** A clinic that follows its patients up to the wound check. */
  followsUp?: boolean;
}

/**
 * Lateness is worked out once, when the rows are built, so that tag, tab and row marking cannot
 * disagree. A row without a booking, or whose booking has no known state, has no live part.
 */
type Row = RegisterRow & { live?: TheatreBookingLiveStatus; isLate: boolean };

/** The theatre's day once it has given one; else the day that the clinic has noted. */
function plannedText({ live, status, scheduledFor }: Row): string {
  // A booking in some other state falls through to the clinic's own day. An empty day or theatre
  // name is dropped before joining, so no lone dot is left over.
  if (live && THEATRE_SCHEDULED_STATUSES.includes(live.status))
    return [formatDay(live.day, 'short', ''), live.theatreName].filter(Boolean).join(' · ');
  // The clinic's day counts only while the entry is scheduled; a waiting or operated entry shows
  // nothing here.
  return status === 'scheduled' ? formatDay(scheduledFor, 'short', '') : '';
}

/**
 * The columns that every clinic gets. They stand outside the component, so their identity stays
 * the same from render to render.
 */
const COLUMNS: Column<Row>[] = [
  patientColumn(row => row),
  {
    id: 'procedure',
    title: 'Operation',
    value: procedureText,
    // The side is part of the text, as in "Hernia repair · Left", and the search looks through the
    // same text.
    cell: row => (
      <CellLines>
        <b>
          <OperationName of={procedureText(row)} />
        </b>
        {row.indication && <small>{row.indication}</small>}
      </CellLines>
    ),
  },
  {
    id: 'waiting',
    title: 'Urgency, waiting',
    // The value is the bare number of days, while the cell shows the urgency and the wait in
    // words.
    value: row => row.waitingDays,
    align: 'left',
    width: 180,
    // The overdue tag can stand only beside a waiting entry, because isPastTarget refuses each
    // other status.
    cell: row => (
      <CellLines>
        <span>
          <SURGERY_URGENCIES.Badge of={row.urgency} /> {row.isLate && <Tag color="critical">Overdue</Tag>}
        </span>
        <small>{row.status === 'done' ? `operated ${formatDay(row.doneOn)}` : waitedText(row)}</small>
      </CellLines>
    ),
  },
  {
    id: 'state',
    title: 'State',
    value: row => WAITLIST_STATUSES.label(row.status),
    width: 190,
    // With a booking the chip tells the theatre's state, otherwise the clinic's own status is
    // named. The second line may stay empty.
    cell: row => (
      <CellLines>
        <span>
          {row.theatreBookingId ? <TheatreRequestChip ot={row.live} /> : WAITLIST_STATUSES.label(row.status)}
        </span>
        <small>{plannedText(row)}</small>
      </CellLines>
    ),
  },
];

/**
 * Added only for clinics that follow up, on each tab but the operated one.
 */
const READINESS: Column<Row> = {
  id: 'readiness',
  title: 'Readiness',
  width: 260,
  cell: row => <SurgeryReadinessCell entry={row} />,
};
const AFTERWARDS: Column<Row>[] = [
  { id: 'outcome', title: 'Outcome', width: 170, cell: row => <SurgeryOutcomeCell entry={row} /> },
  { id: 'wound', title: 'Wound check', width: 140, cell: row => <WoundCheckCell entry={row} /> },
];

type Filter = 'open' | 'overdue' | 'planned' | 'done';

/**
 * The tabs overlap: a waiting entry past its target whose booking has a slot counts as open,
 * overdue and planned at once. An entry taken off the list matches none of them and is shown
 * nowhere.
 */
const IN: Readonly<Record<Filter, (row: Row) => boolean>> = {
  open: ({ status }) => status === 'waiting' || status === 'scheduled',
  overdue: ({ isLate }) => isLate,
  planned: ({ status, live }) =>
    status === 'scheduled' ||
    (status === 'waiting' && THEATRE_SCHEDULED_STATUSES.includes(live?.status ?? '')),
  done: ({ status }) => status === 'done',
};

/**
 * Endings for a sentence begun with "Nobody" or "None of your patients", so each has to start with
 * a verb in the singular.
 */
const EMPTY: Readonly<Record<Filter, string>> = {
  open: 'waits here',
  overdue: 'has waited past their target',
  planned: 'has a date',
  done: 'was operated on lately',
};

/** Everybody of a department who waits for an operation, the most urgent first. */
export function WaitlistRegister(props: WaitlistRegisterProps) {
  const { departmentId, officerId, onSelect, load, targets = {}, followsUp = false } = props;
  // The key holds the department, so the tab chosen in one department is not taken over by
  // another.
  const [filter, setFilter] = useKept<Filter>(`waitlist ${departmentId}`, 'open');
  const [search, setSearch] = useKept(`waitlist ${departmentId} search`, '');
  const board = useSpecialtyLoad(
    async signal => {
      // Targets in the answer win urgency by urgency over those handed in: { urgent: 14, soon: 30
      // } with an answer of { urgent: 7 } gives { urgent: 7, soon: 30 }.
      const answer = await load(departmentId, { officerId }, signal);
      return {
        rows: listOf<Fields>(answer.waitlist ?? answer.entries).map(registerRowOf),
        targets: { ...targets, ...surgeryCatalogueOf(answer).targets },
      };
    },
    [departmentId, officerId],
  );
  // The ids are joined into one string, which compares equal between renders where a new array
  // would not. Operated entries and those without a booking add nothing; before the load the
  // string is empty.
  const live: LiveStatuses = useTheatreBookingStatuses(
    (board.data?.rows ?? [])
      .flatMap(row => (row.status === 'done' ? [] : row.theatreBookingId || []))
      .join(','),
  );
  // Stays undefined until the list has loaded, so the counts are then missing rather than zero.
  const rows: Row[] | undefined = board.data?.rows.map(row => ({
    ...row,
    live: live.get(row.theatreBookingId),
    isLate: isPastTarget(row, board.data!.targets),
  }));
  // Before the operation it matters whether all is ready, afterwards how it went.
  const more = filter === 'done' ? AFTERWARDS : [READINESS];
  const columns = followsUp ? [...COLUMNS, ...more] : COLUMNS;
  // Counts disregard the search text, as does the count of the card; only the table is narrowed by
  // it.
  const count = (of: Filter) => rows?.filter(IN[of]).length;
  return (
    <PageCard
      title="Waiting list"
      count={rows?.filter(IN[filter]).length}
      flush
      tools={
        <Text size="sm" c="dimmed">
          Click a row to open the patient's record.
        </Text>
      }
    >
      <Toolbar
        right={<SearchBox value={search} onChange={setSearch} placeholder="Name, number or operation" />}
      >
        <ViewTabs
          label="Waiting list"
          value={filter}
          onChange={setFilter}
          options={[
            { value: 'open', label: 'On the list', count: count('open') },
            { value: 'overdue', label: 'Past their target', count: count('overdue'), color: 'critical' },
            { value: 'planned', label: 'With a date', count: count('planned') },
            { value: 'done', label: 'Operated', count: count('done') },
          ]}
        />
      </Toolbar>
      <Loaded from={board} failed="The waiting list could not be loaded.">
        {() => (
          <DataTable<Row>
            label="Waiting list"
            people
            rows={(rows ?? [])
              .filter(IN[filter])
              .filter(row =>
                holdsTyped([patientName(row), row.mrn, row.deptRegNo, procedureText(row)].join(' '), search),
              )}
            columns={columns}
            critical={row => row.isLate && ['emergency', 'urgent'].includes(row.urgency)}
            pageSize={25}
            filtered={search !== ''}
            onClearFilters={() => setSearch('')}
            empty={officerId ? `None of your patients ${EMPTY[filter]}.` : `Nobody ${EMPTY[filter]}.`}
            onOpen={row => row.enrolmentId && onSelect({ id: row.enrolmentId })}
            openLabel=""
          />
        )}
      </Loaded>
    </PageCard>
  );
}
