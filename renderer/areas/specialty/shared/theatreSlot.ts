import { isRequest } from '#areas/theatre/services/bookingStates';
import type { TheatreBooking } from '#areas/theatre/services/theatreBooking';
import { startOf } from '#areas/theatre/shared/bookingForm';
import { BOOKING_STATES } from '#areas/theatre/vocabulary';
import { wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { asText, inside } from '#core/kit/answers';
import { addDays, parseMoment, today } from '#core/kit/dates';
import { smallNumber } from '#ui/inputs/SmallNumber';

/** What a clinic asks of the theatre's coordinator for one of its waiting patients. */
export interface TheatreSlotRequest {
  /** Left out where any available theatre will do. */
  theatreId?: string;
  theatreName: string | null;
  scheduledStart: string;
  durationMinutes: number;
  notes?: string;
  surgeonId?: string;
  surgeonNameSnapshot?: string;
  anesthetistId?: string;
  anesthetistNameSnapshot?: string;
  assistingSurgeons?: readonly { id: string; name: string }[];
  /** How many people of each kind, and a note. */
  teamRequest?: Readonly<Record<string, number | string>>;
}

/** A booking as a row of a waiting list shows it. */
export interface TheatreBookingLiveStatus {
  status: string;
  scheduledStart: string;
  /** That of the hospital. */
  day: string;
  theatreName: string | null;
}

export const liveStatusOf = (
  { status, scheduledStart, theatreName }: TheatreBooking,
  zone?: string,
): TheatreBookingLiveStatus => ({
  status,
  scheduledStart,
  day: wallTimeOf(parseMoment(scheduledStart), zone)?.day ?? '',
  theatreName: theatreName || null,
});

/** How the state of a booking reads behind "Theatre: ". */
export const THEATRE_CHIP_STATUS_STYLES: Readonly<Record<string, { label: string; color: string }>> =
  Object.fromEntries(
    BOOKING_STATES.codes.map(state => [
      state,
      { label: BOOKING_STATES.label(state).toLowerCase(), color: BOOKING_STATES.color(state) },
    ]),
  );

/** What has come to nothing can be asked for again. */
export const THEATRE_REREQUEST_STATUSES: readonly string[] = ['cancelled', 'postponed', 'aborted'];
/** The theatre has given a time. */
export const THEATRE_SCHEDULED_STATUSES: readonly string[] = ['scheduled', 'confirmed', 'in_progress'];
/** Somebody in the theatre still reckons with the patient. */
const LIVE_STATUSES: readonly string[] = [
  'requested',
  'under_review',
  'scheduled',
  'confirmed',
  'in_progress',
];
export const isLiveBooking = (status: string | undefined): boolean => LIVE_STATUSES.includes(status ?? '');

/** Whether the theatre would still send for the patient: what should have begun by now may have been done there. */
export const isStillAhead = (
  { status, scheduledStart }: Pick<TheatreBookingLiveStatus, 'status' | 'scheduledStart'>,
  now = serverNow(),
): boolean =>
  isRequest(status) ||
  (isLiveBooking(status) && status !== 'in_progress' && Date.parse(scheduledStart) > now.getTime());

/** Whether an entry may ask for a slot: it has no booking, or one that is known to have come to nothing. */
export const maySeekSlot = (
  bookingId: string,
  live: Pick<TheatreBookingLiveStatus, 'status'> | undefined,
): boolean => !bookingId || (live !== undefined && THEATRE_REREQUEST_STATUSES.includes(live.status));

export interface PickedPerson {
  userId: string;
  name: string;
  role: string;
}

export const THEATRE_TEAM_COUNT_ROLES = [
  { key: 'surgeons', label: 'Surgeons', hint: 'including the lead' },
  { key: 'anaesthetists', label: 'Anaesthetists' },
  { key: 'scrubNurses', label: 'Scrub nurses' },
  { key: 'runners', label: 'Runners / circulating' },
] as const;
type CountRole = (typeof THEATRE_TEAM_COUNT_ROLES)[number]['key'];

/** Whom a clinic would have operate; the theatre decides. */
export interface TheatreTeamSuggestion {
  surgeon: PickedPerson | null;
  anaesthetist: PickedPerson | null;
  assisting: readonly PickedPerson[];
  /** As typed. */
  counts: Readonly<Record<CountRole, string>>;
  note: string;
}

export const EMPTY_THEATRE_TEAM: TheatreTeamSuggestion = {
  surgeon: null,
  anaesthetist: null,
  assisting: [],
  counts: { surgeons: '', anaesthetists: '', scrubNurses: '', runners: '' },
  note: '',
};

const countsOf = ({ counts }: TheatreTeamSuggestion): [CountRole, number][] =>
  THEATRE_TEAM_COUNT_ROLES.flatMap(({ key }) => {
    const count = smallNumber(counts[key], 1);
    return count === undefined ? [] : [[key, count]];
  });

/** Everybody whom a suggestion names: nobody is offered twice. */
export const namedIn = ({ surgeon, anaesthetist, assisting }: TheatreTeamSuggestion): PickedPerson[] =>
  [surgeon, anaesthetist, ...assisting].filter(person => person !== null);

export const requirementCount = (team: TheatreTeamSuggestion): number => countsOf(team).length;

export function buildTeamRequest(
  team: TheatreTeamSuggestion,
): Readonly<Record<string, number | string>> | undefined {
  const note = team.note.trim();
  const request = { ...Object.fromEntries(countsOf(team)), ...(note && { note }) };
  return Object.keys(request).length > 0 ? request : undefined;
}

export const requirementText = (count: number): string =>
  `${count} staffing ${count === 1 ? 'requirement' : 'requirements'}`;

/** "Dr Alice Namaliu (lead), Ruth Temu (anaes) · 2 staffing requirements" */
export function teamSummary(team: TheatreTeamSuggestion): string {
  const names = [
    team.surgeon && `${team.surgeon.name} (lead)`,
    team.anaesthetist && `${team.anaesthetist.name} (anaes)`,
    ...team.assisting.map(({ name }) => name),
  ].filter(Boolean);
  const count = requirementCount(team);
  return [names.join(', '), count > 0 && requirementText(count)].filter(Boolean).join(' · ');
}

export interface SlotForm {
  theatreId: string;
  date: string;
  time: string;
  duration: number | '';
  notes: string;
}

const BEGINS = '09:00';

/** Nine o'clock, of tomorrow once it is over today. */
export function firstSlot(duration: number, zone: string | undefined, now = serverNow()): SlotForm {
  const date = wallTimeOf(now, zone)?.day ?? today();
  const isOver = (startOf({ date, time: BEGINS }, zone) ?? now) <= now;
  return { theatreId: '', date: isOver ? addDays(date, 1) : date, time: BEGINS, duration, notes: '' };
}

/** The slot that was asked for before, for a corrected request. */
export function slotOf(booking: TheatreBooking, zone?: string): Partial<SlotForm> {
  const start = wallTimeOf(booking.scheduledStart, zone);
  return {
    theatreId: booking.theatreId,
    ...(start && { date: start.day, time: start.time }),
    duration: booking.durationMinutes ?? '',
    notes: booking.notes,
  };
}

/** Whom it asked for. */
export function teamOf(booking: TheatreBooking): TheatreTeamSuggestion {
  const person = (userId: string, name: string) => (userId && name ? { userId, name, role: '' } : null);
  const asked = inside(booking.requirements.team);
  return {
    surgeon: person(booking.surgeonId, booking.surgeonNameSnapshot),
    anaesthetist: person(booking.anesthetistId, booking.anesthetistNameSnapshot),
    assisting: booking.assistingSurgeons.flatMap(({ id, name }) => person(id, name) ?? []),
    counts: Object.fromEntries(
      THEATRE_TEAM_COUNT_ROLES.map(({ key }) => [key, asText(asked[key])]),
    ) as TheatreTeamSuggestion['counts'],
    note: asText(asked.note),
  };
}

/** What keeps a request from being sent; nothing where all is well. */
export function slotProblem(
  { date, time, duration }: SlotForm,
  zone: string | undefined,
  now = serverNow(),
): string | undefined {
  const start = startOf({ date, time }, zone);
  if (!start) return 'Choose the day and the time.';
  if (start < now) return 'This time has passed. Choose a later one.';
  return Number(duration) > 0 ? undefined : 'Say how many minutes it will take.';
}

/** What the caller gets of a form that has no problem. */
export function slotRequest(
  form: SlotForm,
  team: TheatreTeamSuggestion,
  theatreName: string | null,
  zone?: string,
): TheatreSlotRequest {
  const { surgeon, anaesthetist, assisting } = team;
  const teamRequest = buildTeamRequest(team);
  const notes = form.notes.trim();
  return {
    ...(form.theatreId && { theatreId: form.theatreId }),
    theatreName: form.theatreId ? theatreName : null,
    scheduledStart: startOf(form, zone)!.toISOString(),
    durationMinutes: Number(form.duration),
    ...(notes && { notes }),
    ...(surgeon && { surgeonId: surgeon.userId, surgeonNameSnapshot: surgeon.name }),
    ...(anaesthetist && { anesthetistId: anaesthetist.userId, anesthetistNameSnapshot: anaesthetist.name }),
    ...(assisting.length > 0 && {
      assistingSurgeons: assisting.map(({ userId, name }) => ({ id: userId, name })),
    }),
    ...(teamRequest && { teamRequest }),
  };
}
