/*
 * Loads what a doctor's appointments page shows: the list by the chosen date and status, the
 * walk-in queue, the figures and the directory of doctors. The user's identity is first widened
 * with the directory's identifiers, and the result decides which rows of the list and the queue
 * are the doctor's own. Filters are kept through useKept, while the queue is narrowed and timed
 * here from the rows of the whole day.
 */
import { useMemo } from 'react';
import {
  type Appointment,
  appointmentsService,
  type DoctorAvailability,
} from '#areas/frontdesk/services/appointmentsService';
import { asNumber, asText, expectRecord, firstOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import {
  type DateFilter,
  type DoctorIdentity,
  fitsList,
  isMine,
  knownAs,
  normaliseDoctorName,
  queueOf,
} from './doctorAppointments';

const CHANGES = ['appointments', 'encounters'];
const MOST = 100;

export interface AppointmentFigures {
  total?: number;
  avgWaitTime: string;
  avgWaitTimeAll: string;
  peakHours: string;
  peakHoursAll: string;
}

function figuresOf(answer: unknown): AppointmentFigures {
  const figures = expectRecord(answer);
  // Takes what firstOf picks among the values, and "--" where that leaves no text, so the page has
  // something to print.
  const text = (...values: unknown[]) => asText(firstOf(...values)) || '--';
  return {
    total: asNumber(firstOf(figures.totalAppointments, figures.total)),
    avgWaitTime: text(figures.avgWaitTime, figures.averageWaitTime),
    avgWaitTimeAll: text(figures.avgWaitTimeAll),
    peakHours: text(figures.peakHours),
    peakHoursAll: text(figures.peakHoursAll),
  };
}

/**
 * An entry without a specialization is dropped. One without a facility stays, and so do the others
 * when the session itself has no facility.
 */
function doctorsHere(doctors: readonly DoctorAvailability[]): DoctorAvailability[] {
  const here = getFacilityId();
  return doctors
    .filter(({ specialization }) => specialization)
    .filter(({ facilityId }) => !facilityId || !here || facilityId === here);
}

/** The doctor's own entry; where nobody can tell which it is, everybody's. */
function ownEntries(
  doctors: readonly DoctorAvailability[],
  { ids, name }: DoctorIdentity,
): DoctorAvailability[] {
  // The name counts here even for an entry with identifiers, unlike in isMine. A name that
  // colleagues share comes out of knownAs empty and matches nobody.
  const own = doctors.filter(
    doctor =>
      [doctor._id, doctor.doctorId].some(id => ids.has(id)) ||
      (name !== '' && normaliseDoctorName(doctor.name) === name),
  );
  return own.length > 0 ? own : [...doctors];
}

/** The doctor's own. Without a connection, those that this device has read before by the same choice. */
export async function readOwnAppointments(
  me: DoctorIdentity,
  { filter, status }: { filter: DateFilter; status: string },
  signal?: AbortSignal,
): Promise<Appointment[]> {
  // Spreading false adds nothing, so "all" sends no key for that filter.
  const query = {
    limit: MOST,
    ...(filter !== 'all' && { dateFilter: filter }),
    ...(status !== 'all' && { status }),
  };
  const fits = (row: Appointment) => isMine(row, me) && fitsList(row, filter, status);
  const { rows } = await appointmentsService.getShownDoctorList(query, fits, signal);
  // Rows without an id are dropped, and of two with the same id the later one wins in the place of
  // the earlier: A1, B, A2 becomes A2, B.
  return [...new Map(rows.filter(row => row._id).map(row => [row._id, row])).values()];
}

/** The doctor's appointments, the queue of those who came without one, and their hours. */
export function useDoctorAppointments(user: DoctorIdentity) {
  const [filter, setFilter] = useKept<DateFilter>('doctor appointments', 'today');
  const [status, setStatus] = useKept('doctor appointments status', 'all');
  const who = [...user.ids].join(' ');
  const doctors = useLoaded({
    choice: [who],
    load: async signal => doctorsHere(await appointmentsService.getDoctorAvailability({}, signal)),
  });
  // Until the directory has come, this is the user with the ids and name of the session alone.
  const me = useMemo(() => knownAs(user, doctors.data ?? []), [user, doctors.data]);
  const list = useLoaded({
    choice: [who, filter, status],
    load: signal => readOwnAppointments(me, { filter, status }, signal),
    changes: CHANGES,
  });
  const queue = useLoaded({
    choice: [who],
    load: async signal => (await appointmentsService.getWalkInQueue({ date: today() }, signal)).rows,
    changes: CHANGES,
  });
  const waiting = queue.data;
  // Filtered before queueOf, so only the doctor's own patients add to the wait: two not yet
  // started, with no duration given, wait 0 and 30 minutes.
  const ownQueue = useMemo(() => waiting && queueOf(waiting.filter(row => isMine(row, me))), [waiting, me]);
  const figures = useLoaded({
    choice: [who],
    when: me.ids.size > 0 || me.name !== '',
    load: async signal => figuresOf(await appointmentsService.getDoctorStatistics({}, signal)),
    changes: CHANGES,
  });
  return {
    filter,
    setFilter,
    status,
    setStatus,
    list,
    queue: { ...queue, data: ownQueue },
    figures,
    doctors: { ...doctors, data: doctors.data && ownEntries(doctors.data, me) },
    /** The server gives no more than so many at a time. */
    isCut: list.data?.length === MOST,
    reload: async () => {
      await Promise.all([list.reload(), queue.reload(), figures.reload()]);
    },
  };
}
