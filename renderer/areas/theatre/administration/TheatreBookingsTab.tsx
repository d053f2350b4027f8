/*
 * Lists theatre bookings as a searchable, paged register with count tiles above it, in two views:
 * operations to come and operations past. The register's filters drive both: `load` turns them
 * into the query for a page, and `countStates` puts much the same query once for each state.
 * Tiles, tabs and boxes write back to those filters. A row opens its case record, and a button
 * opens the scheduling dialog.
 */
import { Button, Select } from '@mantine/core';
import { useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { today as dayNow, parseMoment, timeNow } from '#core/kit/dates';
import { pageWhere } from '#core/kit/pageWhere';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { DaysBetween } from '#ui/inputs/DaysBetween';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import { setFilters } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { BOOKINGS, operatingTheatresService, THEATRES } from '../services/operatingTheatresService';
import { type TheatreBooking, timesOf } from '../services/theatreBooking';
import { patientColumn, procedureColumn } from '../shared/bookingColumns';
import { NotAlone, OpenCounts, StartCell } from '../shared/Operation';
import { TheatreCaseRecord } from '../shared/theatreDialogs';
import { BOOKING_STATES, THEATRE_CATEGORIES } from '../vocabulary';
import {
  type BookingView,
  belongsTo,
  COUNTED_STATES,
  NOT_COUNTED,
  OVER,
  TO_COME,
  windowOf,
} from './bookingWindows';
import { ScheduleCaseModal } from './ScheduleCaseModal';

const VIEWS: { value: BookingView; label: string }[] = [
  { value: 'upcoming', label: 'Upcoming Elective Surgeries' },
  { value: 'history', label: 'Past Surgery History' },
];

const columns: Column<TheatreBooking>[] = [
  patientColumn,
  {
    id: 'theatre',
    title: 'Theatre',
    value: row => row.theatreName || 'Unknown Theatre',
    cell: twoLines(
      row => row.theatreName || 'Unknown Theatre',
      row => THEATRE_CATEGORIES.label(row.theatreCategory),
    ),
  },
  procedureColumn,
  { id: 'surgeon', title: 'Surgeon', value: row => row.surgeonNameSnapshot || '--' },
  {
    id: 'start',
    title: 'Date / Time',
    width: 170,
    value: row => parseMoment(row.scheduledStart),
    cell: row => <StartCell at={row.scheduledStart} />,
  },
  { id: 'duration', title: 'Duration', value: row => `${timesOf(row).minutes ?? '--'} min` },
  {
    id: 'status',
    title: 'Status',
    value: row => BOOKING_STATES.label(row.status),
    cell: row => (
      <CellLines>
        <span>
          <BOOKING_STATES.Badge of={row.status} />
        </span>
        <NotAlone of={row} />
        <OpenCounts of={row} />
      </CellLines>
    ),
  },
];

interface Filters {
  view: BookingView;
  from: string;
  to: string;
  theatreId: string;
  category: string;
  status: string;
}

/**
 * The view is not sent under its own name; it only decides the order, latest first for history and
 * soonest first otherwise. The remaining filters pass through unchanged.
 */
const queryOf = ({ view, from, to, ...filters }: Partial<Filters>) => ({
  ...filters,
  fromDate: from,
  toDate: to,
  sort: view === 'history' ? 'desc' : 'asc',
});

/**
 * `sortBy` and `sortOrder` are taken out and dropped, so the order comes from `queryOf` alone. The
 * callback has to use the page and size that `pageWhere` hands it, not the ones asked for, since
 * rows are also tested by `belongsTo` and the pages fetched need not match the page shown.
 */
const load = (
  { page, limit, search, sortBy, sortOrder, ...filters }: RegisterQuery<Filters>,
  signal?: AbortSignal,
) =>
  pageWhere(
    (at, many) =>
      operatingTheatresService.getBookingsPaged(
        { ...queryOf(filters), page: at, limit: many, search },
        signal,
      ),
    { page, limit },
    belongsTo(filters.view),
  );

/** How many there are in each state: one short question for each. */
async function countStates({ status: _, ...filters }: Filters, search: string, signal: AbortSignal) {
  // The chosen status is already removed in the parameters, so the tiles keep the count of each
  // state while the table is narrowed to one.
  const asked = setFilters(queryOf(filters));
  // Without a status it counts all states together. `more` is spread after `asked`, so a
  // `fromDate` given there replaces the one from the filters. One row is requested because only
  // the total is read.
  const count = async (status?: string, more: object = {}) =>
    (
      await operatingTheatresService.getBookingsPaged(
        { ...asked, search, status, ...more, page: 1, limit: 1 },
        signal,
      )
    ).total;
  const states = COUNTED_STATES[filters.view];
  // Only a history that reaches today can hold bookings whose hour has not yet come. The days are
  // compared as text, which relies on both being written year first.
  const isToday = filters.view === 'history' && filters.to >= dayNow();
  // Starts the question at the present moment, so what it finds is the rest of the window, still
  // ahead and therefore not history.
  const later = { fromDate: timeNow().toISOString() };
  // The order of the questions matters: first the total, then one group of counts to take away,
  // then one count for each state in `states`, read back by position below. They run side by side,
  // and if one fails the whole count fails.
  const [all, others, ...own] = await Promise.all([
    count(),
    Promise.all([
      ...NOT_COUNTED.map(status => count(status)),
      ...(filters.view === 'upcoming' ? OVER.map(status => count(status)) : []),
      ...(isToday ? TO_COME.map(status => count(status, later)) : []),
    ]),
    ...states.map(status => count(status)),
  ]);
  // A count that is missing adds nothing. With 40 in all and 3, 2 and 5 to take away, `left` is 10
  // and the total shown is 30. The answers come from separate questions and bookings may change
  // between them, so the difference is held at zero or above.
  const left = others.reduce<number>((sum, each) => sum + (each ?? 0), 0);
  return {
    total: all === undefined ? undefined : Math.max(0, all - left),
    states: Object.fromEntries(states.map((state, at) => [state, own[at] as number | undefined])),
  };
}

/** The facility's operations, those to come or those that are over. */
export function TheatreBookingsTab({ onNavigate }: Pick<ScreenProps, 'onNavigate'>) {
  const today = useToday();
  // Keeps the row itself, so the case record has a booking to start from as well as its id.
  const [opened, setOpened] = useState<TheatreBooking>();
  const [isScheduling, setScheduling] = useState(false);
  const canManage = usePermissions().has('procedure', 'update');
  const theatres = useLoaded({
    load: signal => operatingTheatresService.getTheatres({}, signal),
    changes: [THEATRES],
  });
  // The upcoming window is worked out from today. Each 'all' matches the first choice of its box,
  // so the boxes never start blank.
  const first: Filters = {
    view: 'upcoming',
    ...windowOf('upcoming', today),
    theatreId: 'all',
    category: 'all',
    status: 'all',
  };
  const register = useRegister({ load, filters: first, size: 20, changes: [BOOKINGS], ordered: true });
  const { view, from, to } = register.filters;
  // The key blanks the status because the counts do not depend on it: picking a state leaves the
  // key as it was, while a new day, theatre, category, view or search text changes it.
  const counts = useLoaded({
    view: [JSON.stringify({ ...register.filters, status: '' }), register.search],
    load: signal => countStates(register.filters, register.search, signal),
    changes: [BOOKINGS],
  });
  // Keeps two cases apart for the tiles: undefined while counting, null when counting has ended
  // without a number. A real 0 stays 0.
  const countOf = (value?: number) => (counts.loading ? undefined : (value ?? null));
  // Changing the view sets view, status and days in one step, since a status offered in one view
  // may be absent from the other. The status box leaves out the same states that `countStates`
  // takes away outright: `NOT_COUNTED` in both views, and `OVER` among the upcoming.
  return (
    <>
      <StatTiles
        flat
        tiles={[
          {
            label: view === 'history' ? 'Total (history)' : 'Total upcoming',
            value: countOf(counts.data?.total),
          },
          ...COUNTED_STATES[view].map(status => ({
            label: BOOKING_STATES.label(status),
            value: countOf(counts.data?.states[status]),
            ...register.tile({ status }),
          })),
        ]}
      />
      <Register
        of={register}
        label="Theatre bookings"
        columns={columns}
        people
        search="Patient, procedure, surgeon or booking #…"
        failed="Failed to load theatre bookings."
        empty={view === 'history' ? 'No Past Surgeries Found' : 'No Upcoming Bookings Found'}
        onOpen={setOpened}
        tools={canManage && <Button onClick={() => setScheduling(true)}>+ Schedule Case</Button>}
      >
        <ViewTabs
          label="Bookings"
          options={VIEWS}
          value={view}
          onChange={next => register.set({ view: next, status: 'all', ...windowOf(next, today) })}
        />
        <DaysBetween from={from} to={to} onChange={register.set} withFuture />
        <Select
          aria-label="Theatre"
          w={150}
          data={[
            { value: 'all', label: 'All Theatres' },
            ...(theatres.data ?? []).map(({ _id, name }) => ({ value: _id, label: name || 'Theatre' })),
          ]}
          allowDeselect={false}
          {...register.field('theatreId')}
        />
        <Select
          aria-label="Category"
          w={150}
          data={[{ value: 'all', label: 'All Categories' }, ...THEATRE_CATEGORIES.options]}
          allowDeselect={false}
          {...register.field('category')}
        />
        <Select
          aria-label="Status"
          w={140}
          data={[
            { value: 'all', label: 'All Statuses' },
            ...BOOKING_STATES.options.filter(
              ({ value }) =>
                ![...NOT_COUNTED, ...(view === 'upcoming' ? OVER : [])].some(state => state === value),
            ),
          ]}
          allowDeselect={false}
          {...register.field('status')}
        />
      </Register>
      {isScheduling && <ScheduleCaseModal onClose={() => setScheduling(false)} />}
      {opened && (
        <TheatreCaseRecord
          bookingId={opened._id}
          booking={opened}
          canManage={canManage}
          onNavigate={onNavigate}
          onClose={() => setOpened(undefined)}
          onChanged={() => void register.reload()}
        />
      )}
    </>
  );
}
