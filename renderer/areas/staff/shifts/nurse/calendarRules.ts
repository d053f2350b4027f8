import type { Appointment } from '#areas/frontdesk/services/appointment';
import { APPOINTMENT_TYPES } from '#areas/frontdesk/vocabulary';
import { parseMoment } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { kindColor } from '#ui/schedule/kindColors';
import type { ScheduleBand, ScheduleEntry, ScheduleView } from '#ui/schedule/scheduleRules';
import type { OpenShiftOffer, RosterShift, ShiftSwap } from '../../services/rosterService';
import { shiftColour, shiftName, shiftPlace, shiftTimes } from '../../shared/my-shifts/shiftRules';

/** What a click on an entry is about. */
export type CalendarEntry = ScheduleEntry &
  (
    | { kind: 'shift'; shift: RosterShift }
    /** `about` is the offer or the request. */
    | { kind: 'offer' | 'asked'; about: string }
    | { kind: 'appointment'; appointment: Appointment }
  );

const HOUR = 3_600_000;
const OVER = ['completed', 'cancelled', 'no_show', 'missed', 'rescheduled'];
const MISSED = ['no_show', 'missed'];

export const isMissed = ({ status }: Appointment): boolean => MISSED.includes(status);

interface Spanning {
  shiftStart: string;
  shiftEnd: string;
}

/** Both ends of a shift; none of one that ends before it begins. */
function spanOf({ shiftStart, shiftEnd }: Spanning): { start: Date; end: Date } | undefined {
  const [start, end] = [parseMoment(shiftStart), parseMoment(shiftEnd)];
  return start && end && end > start ? { start, end } : undefined;
}

/** An appointment in a calendar; none without a time at which it starts. */
export function toCalendarEvent(appointment: Appointment): CalendarEntry | undefined {
  const start = parseMoment(appointment.scheduledDate);
  if (!start) return undefined;
  const minutes = appointment.durationMinutes;
  const told = parseMoment(appointment.endTime);
  const end = told && told > start ? told : new Date(start.getTime() + (minutes ? minutes * 60_000 : HOUR));
  const type = appointment.type || 'consultation';
  const word = APPOINTMENT_TYPES.has(type) ? APPOINTMENT_TYPES.label(type) : inWords(type);
  return {
    kind: 'appointment',
    appointment,
    id: `appointment-${appointment._id}`,
    title: [word, appointment.patientName].filter(Boolean).join(' — '),
    start,
    end,
    detail: appointment.room || appointment.department,
    color: kindColor(type),
    kindName: word,
    faded: OVER.includes(appointment.status),
  };
}

/** A shift as one entry of a month or a list. */
const shiftEntry = (shift: RosterShift): CalendarEntry[] => {
  const span = spanOf(shift);
  if (!span) return [];
  return [
    {
      ...span,
      kind: 'shift',
      shift,
      id: `shift-${shift._id}`,
      title: shiftName(shift),
      color: shiftColour(shift),
      detail: shiftPlace(shift),
    },
  ];
};

const offerEntry = (offer: OpenShiftOffer): CalendarEntry[] => {
  const span = spanOf(offer);
  if (!span) return [];
  const id = `offer-${offer.offerId}`;
  const { offerId: about, shiftLabel: detail } = offer;
  return [{ ...span, kind: 'offer', about, id, title: 'Offered', detail, faded: true }];
};

const askedEntry = ({ _id, requesterSlot }: ShiftSwap): CalendarEntry[] => {
  const span = requesterSlot && spanOf(requesterSlot);
  if (!span) return [];
  const detail = shiftName(requesterSlot);
  const color = shiftColour(requesterSlot);
  return [
    { ...span, kind: 'asked', about: _id, id: `asked-${_id}`, title: 'Asked', detail, color, faded: true },
  ];
};

interface Shown {
  view: ScheduleView;
  shifts: readonly RosterShift[];
  offers: readonly OpenShiftOffer[];
  /** Shifts that colleagues ask her to take. */
  asked: readonly ShiftSwap[];
  appointments: readonly Appointment[];
}

/** Whether a view lays its days out by the hour: shifts then lie behind what takes place in them. */
export const isByHour = (view: ScheduleView): boolean => view === 'day' || view === 'week';

/**
 * What is offered or asked stands among the own shifts, so that one sees what it would mean. A month has no room for
 * times: the colour of a shift tells enough there, and that of an appointment what it is for.
 */
export function calendarEntries({ view, shifts, offers, asked, appointments }: Shown): CalendarEntry[] {
  const own = isByHour(view) ? [] : shifts.flatMap(shiftEntry);
  const all = [
    ...own,
    ...offers.flatMap(offerEntry),
    ...asked.flatMap(askedEntry),
    ...appointments.flatMap(each => toCalendarEvent(each) ?? []),
  ];
  if (view !== 'month') return all;
  return all.map(entry =>
    entry.kind === 'appointment'
      ? { ...entry, title: entry.appointment.patientName || entry.title }
      : { ...entry, time: '', detail: undefined, first: true },
  );
}

/** The shifts behind a day or a week; a night lies on both of its days. */
export const shiftBands = (shifts: readonly RosterShift[]): ScheduleBand[] =>
  shifts.flatMap(shift => {
    const span = spanOf(shift);
    if (!span) return [];
    return [
      {
        ...span,
        id: shift._id,
        color: shiftColour(shift),
        label: `${shiftName(shift)} · ${shiftPlace(shift)} · ${shiftTimes(shift, ' to ')}`,
      },
    ];
  });
