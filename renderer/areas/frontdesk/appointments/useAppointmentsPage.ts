/*
 * Holds together the state of the appointments page. Calendar, status, search and doctor make up
 * one filter; the list is loaded by it, and boards, the marking of missed appointments and the
 * actions all build on that list. Changes made here are reloaded by the actions themselves, while
 * changes from elsewhere come in through useDataChanged. Moving a card is the one change that is
 * shown before the server has answered, and so the one that must be undone on failure.
 */
import { useDebouncedValue, useMediaQuery } from '@mantine/hooks';
import { useRef, useState } from 'react';
import { useDataChanged } from '#core/events/useDataChanged';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { tellDone } from '#ui/data/tellDone';
import { useKept } from '#ui/data/useKept';
import type { Appointment } from '../services/appointment';
import { canCheckInPatients, getAppointmentActions } from '../shared/appointmentRules';
import { useClinicName, useDepartmentChoices, useDoctorChoices } from '../shared/bookingLists';
import type { Choice } from '../shared/LoadedSelect';
import { useHasWards } from '../shared/useHasWards';
import type { ListPage } from './AppointmentListPagination';
import { resolvePatientName } from './appointmentNames';
import type { QueueFilter } from './queue/queueRules';
import { clockText, moveFailure, planMove } from './schedule-grid/scheduleGridRules';
import { CHANGE_SOURCE, timesAfter, useAppointmentActions } from './useAppointmentActions';
import { useAppointmentList, useMissedAppointments } from './useAppointmentList';
import { useBoards } from './useBoards';
import { useCalendar } from './useCalendar';

/**
 * The kinds of data whose change elsewhere makes this page load again.
 */
const CHANGES = ['appointments', 'doctors', 'staff'];

/** Everything that the page of appointments shows and does. */
export function useAppointmentsPage(user: StoredSessionUser) {
  const canCheckIn = canCheckInPatients(user);
  const canAssignBeds = useHasWards();
  // Read at the first render already, so that the boards do not start with six entries and then
  // shrink to four.
  const isCompact = useMediaQuery('(max-width: 1200px)', false, { getInitialValueInEffect: false });

  const calendar = useCalendar();
  const [status, setStatus] = useKept('appointments.status', 'all');
  const [search, setSearch] = useKept('appointments.search', '');
  const [doctor, setDoctor] = useKept<Choice | undefined>('appointments.doctor', undefined);
  const [listPage, setListPage] = useKept<ListPage>('appointments.page', { page: 1, size: 20 });
  // Plain state, unlike the filters above: it is gone when the page is left.
  const [queueFilter, setQueueFilter] = useState<QueueFilter>();
  // The list asks only after 300 ms without typing, and spaces at the ends make no new request.
  const [asked] = useDebouncedValue(search.trim(), 300);
  const doctors = useDoctorChoices();
  // The booking forms need these; loaded now, they are at hand when the connection is gone.
  useDepartmentChoices();
  useClinicName();

  // Whoever still comes goes before all who have been, which takes the whole day to tell.
  const whole = calendar.display !== 'list' || calendar.mode === 'day';
  const filter = { range: calendar.range, status, search: asked, providerId: doctor?.value ?? '' };
  // Another period, doctor or search begins at its first page.
  const listKey = JSON.stringify(filter);
  // Starts out equal to the key, so a page number kept from before survives the first render; only
  // a later change of the filter resets it.
  const [pagedKey, setPagedKey] = useState(listKey);
  // State set while rendering makes React render again at once. pagedKey has to be set along with
  // the page, or the condition would stay true and the rendering would never end.
  if (pagedKey !== listKey) {
    setPagedKey(listKey);
    setListPage({ ...listPage, page: 1 });
  }

  const list = useAppointmentList({ filter, page: listPage.page, limit: listPage.size, whole });
  // The boards call loaded long after the render that handed it over; through the ref they get the
  // rows of now and not those of back then.
  const rows = useRef(list.rows);
  rows.current = list.rows;
  const boards = useBoards({
    range: calendar.range,
    label: calendar.label,
    providerId: filter.providerId,
    loaded: () => rows.current,
  });
  const reloadFigures = () => Promise.all([boards.figures.reload(), boards.departments.reload()]);
  // The rooms are not among these: only a change reported from elsewhere loads them at once,
  // otherwise their own timer does.
  const reload = () => Promise.all([list.reload(), boards.walkIns.reload(), reloadFigures()]);
  // The hook patches the marked rows itself, so only the figures have to be loaded again.
  const isMarking = useMissedAppointments(list, () => void reloadFigures());
  // Changes that carry CHANGE_SOURCE are this page's own, which the actions already reload for.
  useDataChanged(CHANGES, () => void Promise.all([reload(), boards.rooms.reload()]), {
    sourceId: CHANGE_SOURCE,
    trailing: true,
  });
  const actions = useAppointmentActions({ list, reload });

  // Moves a card of the schedule to another hour of the day shown. An unknown id or a move without
  // a plan does nothing, and a plan without a start shows why it was refused; neither asks the
  // server.
  const move = async (id: string, hour: number) => {
    const appointment = list.rows.find(row => idOf(row) === id);
    const plan = appointment && planMove(appointment, calendar.day, hour, list.rows);
    if (!appointment || !plan) return;
    if (!plan.start) return actions.setError(plan.refusal);
    const change = { scheduledDate: plan.start.toISOString(), reason: 'Rescheduled via schedule grid' };
    // Kept for the undo in the catch below. These two fields are enough because the change sets
    // only a start and a reason, so timesAfter yields nothing else; a change with more fields
    // would need more put back.
    const { scheduledDate, endTime } = appointment;
    // The card stays where it was dropped while the server is asked.
    list.applyOptimisticPatch(id, timesAfter(appointment, change));
    try {
      // reschedule lets its failure through, which is what leads to the catch; there the old times
      // are laid over the early patch.
      const { waits } = await watchQueuedWrites(() => actions.reschedule(appointment, change));
      actions.clearError();
      tellDone(`${resolvePatientName(appointment)} moved to ${clockText(plan.start)}.`, waits);
    } catch (error) {
      list.applyOptimisticPatch(id, { scheduledDate, endTime });
      const message = apiErrorMessage(error, 'Please try again.');
      actions.setError(moveFailure(appointment, plan.start, message, error));
    }
  };

  /** The doctor of a column of the schedule, where the booking form offers them. */
  const bookableDoctor = (key = '') => doctors.data?.find(({ value, label }) => [value, label].includes(key));

  const showCrowd = (crowd: QueueFilter) => {
    setQueueFilter(crowd);
    // A key that equals the name is no id to filter by, so the doctor filter then stays as it is
    // and only the queue filter applies.
    const isKnownByNameOnly = crowd.doctorKey === crowd.doctorName;
    // A doctor already chosen is not replaced.
    if (!doctor && !isKnownByNameOnly) {
      const listed = doctors.data?.find(({ value }) => value === crowd.doctorKey);
      // Where the choices are not loaded or lack this doctor, the crowd's own key and name stand
      // in.
      setDoctor(listed ?? { value: crowd.doctorKey, label: crowd.doctorName });
    }
    calendar.setDisplay('queue');
  };

  return {
    calendar,
    filters: {
      status,
      setStatus,
      search,
      setSearch,
      doctor,
      setDoctor,
      doctors,
      /** The rows don't answer what is typed yet. */
      outdated: search.trim() !== asked,
      isSet: status !== 'all' || asked !== '' || doctor !== undefined,
      // The page number needs no reset here: the changed filter brings it back to 1. The period
      // stays as chosen.
      clear: () => {
        setStatus('all');
        setSearch('');
        setDoctor(undefined);
      },
    },
    list,
    /** People who did not come are being marked as missed, and their rows will go to the end. */
    isMarking,
    /** The list holds every page. */
    whole,
    listPage,
    setListPage,
    boards,
    boardSize: isCompact ? 4 : 6,
    queueFilter,
    clearQueueFilter: () => setQueueFilter(undefined),
    showCrowd,
    bookableDoctor,
    move,
    actions,
    reload,
    canAssignBeds,
    // What a row offers depends on the user and the wards as well as on the appointment, so both
    // are bound in here.
    allowedFor: (appointment: Appointment) =>
      getAppointmentActions(appointment, { canCheckIn, canAssignBeds }),
  };
}

export type AppointmentsPageState = ReturnType<typeof useAppointmentsPage>;
