import { addDays } from '#core/kit/dates';
import { isRequest } from '../services/bookingStates';
import type { TheatreBooking } from '../services/theatreBooking';
import { BOOKING_TEAM_ROLES } from '../vocabulary';

/** Whether somebody operates, gives the anaesthetic, assists, or asked for it. */
export function isInvolved(booking: TheatreBooking, userId: string): boolean {
  const { surgeonId, anesthetistId, requestedBy, assistingSurgeons } = booking;
  const ids = [surgeonId, anesthetistId, requestedBy, ...assistingSurgeons.map(({ id }) => id)];
  return userId !== '' && ids.includes(userId);
}

/** An emergency is slotted before anybody is free for it: whoever comes takes it over. */
export const awaitsDoctor = ({
  status,
  isEmergency,
  surgeonNameSnapshot,
  anesthetistNameSnapshot,
}: TheatreBooking): boolean =>
  ['scheduled', 'confirmed', 'in_progress'].includes(status) &&
  (!surgeonNameSnapshot || (isEmergency && !anesthetistNameSnapshot));

export type DoctorView = 'upcoming' | 'past';

export const daysOf = (view: DoctorView, today: string) =>
  view === 'upcoming'
    ? { from: addDays(today, -7), to: addDays(today, 30) }
    : { from: addDays(today, -180), to: today };

/** "Anaesthetic: Ruth Temu", in the order in which a team is read, leads first. */
export function teamLines(booking: TheatreBooking): string[] {
  const { team, anesthetistNameSnapshot, nursingStaff, assistingSurgeons } = booking;
  if (team.length > 0) {
    const codes: readonly string[] = BOOKING_TEAM_ROLES.codes;
    const place = ({ role }: { role: string }) => (codes.includes(role) ? codes.indexOf(role) : -1);
    return team
      .toSorted((a, b) => place(a) - place(b) || Number(b.isLead) - Number(a.isLead))
      .map(({ role, name }) => `${BOOKING_TEAM_ROLES.label(role) || 'Team'}: ${name || 'Unnamed'}`);
  }
  return [
    ...(anesthetistNameSnapshot ? [`Anaesthetic: ${anesthetistNameSnapshot}`] : []),
    ...nursingStaff.map(({ name }) => `Nurse: ${name}`),
    ...assistingSurgeons.map(({ name }) => `Assistant: ${name}`),
  ];
}

/** Whether its author may still take a request back. */
export const mayWithdraw = (booking: TheatreBooking, userId: string): boolean =>
  isRequest(booking.status) && booking.requestedBy === userId;
