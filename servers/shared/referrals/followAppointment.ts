import type { Call } from '#servers/kit/routes';
import { zoneOf } from '#servers/kit/wallClock';
import type { AppointmentStep } from '../appointments';
import type { AppointmentRow } from '../openAppointments';
import { hospitalClock } from '../roster/hospitalClock';
import { casesOf, now, type StoredReferral, tell } from './cases';
import { tellReferrer } from './news';

interface Following {
  from: readonly string[];
  to: string;
  event: string;
}

/** What the desk does with an appointment; it may also be moved, or ended by the visit of whoever came for it. */
type Event = AppointmentStep | 'move' | 'seen';

const CAME: Following = { from: ['scheduled'], to: 'arrived', event: 'arrive' };
const FOLLOWING: Partial<Record<Event, Following>> = {
  'check-in': CAME,
  start: CAME,
  seen: { ...CAME, from: ['scheduled', 'no_show'] },
  move: { from: ['scheduled', 'arrived'], to: 'scheduled', event: 'schedule' },
  requeue: { from: ['arrived'], to: 'scheduled', event: 'not_arrived' },
  'no-show': { from: ['scheduled', 'arrived'], to: 'no_show', event: 'no_show' },
  cancel: { from: ['scheduled', 'arrived'], to: 'accepted', event: 'appointment_cancelled' },
};

/** What the desk does with the appointment of a referred patient, both hospitals read of the referral. */
export function followAppointment(
  call: Call,
  { referralId, scheduledDate, rescheduleReason }: AppointmentRow,
  step: Event,
): void {
  const row = casesOf(call).get(referralId);
  const following = FOLLOWING[step];
  if (!row || !following?.from.includes(row.status)) return;
  const { to, event } = following;
  const scheduledZone = zoneOf(hospitalClock(call));
  const changes: Partial<StoredReferral> = {
    status: to,
    scheduledAt: step === 'cancel' ? undefined : scheduledDate,
    scheduledZone,
    arrivedAt: to === 'arrived' ? now() : undefined,
  };
  const changed = casesOf(call).update(row._id, changes);
  const facts = {
    arrive: { source: step === 'check-in' ? 'front_desk' : 'doctor_visit' },
    schedule: { scheduledAt: scheduledDate, scheduledZone },
  }[event];
  // Who sent the patient tells them the new day, and is asked why.
  const notes = step === 'move' ? String(rescheduleReason ?? '').trim() || undefined : undefined;
  tell(call, row._id, event, { toStatus: to, metadata: facts, notes });
  tellReferrer(call, changed, event);
}
