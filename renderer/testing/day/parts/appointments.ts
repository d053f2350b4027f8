/*
 * Books, moves and cancels appointments and lets patients die in between, then looks in the
 * server's tables for clashes and for work left open on the dead. The acts choose from what the
 * services list, and most pause before they write, so a booking may have changed by then. Starts
 * fall on a few full hours with one doctor, which makes collisions likely. What counts as open is
 * decided in one place for acts and promises alike.
 */
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { patientService } from '#areas/patients/services/patientService';
import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import type { Fields } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

interface Booking {
  _id: string;
  patientId: string;
  providerId: string;
  scheduledDate: string;
  status: string;
  reasonForVisit?: string;
}
/**
 * Rows of four different tables are read in this shape; `Fields` lets the checks look at `kind`
 * and `type`, which not each of them needs.
 */
interface Waiting extends Fields {
  _id: string;
  patientId: string;
  status: string;
}

/**
 * Rounding up to the full hour makes the starts of different people equal to the millisecond,
 * which the search for clashes compares as text. At 10:20 UTC, `inHours(2)` takes 11:00 and adds
 * 26 hours: 13:00 on the next day.
 */
const HOUR = 3_600_000;
/** Few enough that two people want the same one. */
const inHours = (hours: number) =>
  new Date(Math.ceil(Date.now() / HOUR) * HOUR + (24 + hours) * HOUR).toISOString();

/**
 * Bookings in any other status hold no time: they are neither moved nor cancelled here, and cannot
 * clash.
 */
const isOpen = ({ status }: { status: string }) => ['scheduled', 'confirmed'].includes(status);
const openOnes = async () => (await appointmentsService.getAll({ limit: 100 })).rows.filter(isOpen);

/** Where two of them are the same. */
const twice = (rows: readonly Booking[], by: 'patientId' | 'providerId') =>
  rows.filter((row, at) =>
    rows.some(
      (other, place) => place < at && other[by] === row[by] && other.scheduledDate === row.scheduledDate,
    ),
  );

export default {
  acts: {
    'books an appointment': {
      by: 'frontdesk',
      often: 3,
      // The hour is settled before the pause, and the provider is `colleague('doctor')` each time,
      // so two people at the desk can go for the same hour of the same doctor. The mark travels as
      // the reason for the visit.
      async act({ colleague, dice, pick, press, think, user }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        const scheduledDate = inHours(dice.below(5));
        await think();
        const when = { scheduledDate, durationMinutes: 30, bookingType: 'timed' as const };
        await press(
          'book',
          reasonForVisit =>
            appointmentsService.create({
              ...when,
              reasonForVisit,
              patientId: patient._id,
              providerId: colleague('doctor').id,
              type: 'consultation',
              isWalkIn: false,
              facilityId: user.facilityId,
            }),
          { patient: patient._id, scheduledDate },
        );
      },
    },
    'moves an appointment': {
      by: 'frontdesk',
      // The new hour is drawn without looking whether it is free; refusing a clash is left to the
      // application.
      async act({ dice, pick, press, think }) {
        const booking = pick(await openOnes());
        if (!booking) return;
        const scheduledDate = inHours(dice.below(5));
        await think();
        await press(
          'move an appointment',
          reason => appointmentsService.reschedule(booking._id, { scheduledDate, reason }),
          { id: booking._id, scheduledDate },
        );
      },
    },
    'cancels an appointment': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const booking = pick(await openOnes());
        if (!booking) return;
        await think();
        await press('cancel an appointment', reason => appointmentsService.cancel(booking._id, { reason }), {
          id: booking._id,
        });
      },
    },
    'records a death': {
      by: 'doctor',
      // Seldom on purpose: with a chance of 0.3, and only if somebody is in a ward. A failed throw
      // gives false and an empty ward undefined, and both end the act. The death is recorded by
      // discharging the stay with the outcome "died", not by a change to the patient.
      async act({ dice, pick, press }) {
        const stay = dice.chance(0.3) && pick(await inpatientAdmissionsService.getActive());
        if (!stay) return;
        const ended = { dischargeOutcome: 'died' };
        await press(
          'death',
          dischargeSummary => inpatientAdmissionsService.discharge(stay._id, { ...ended, dischargeSummary }),
          { patient: stay.patientId },
        );
      },
    },
  },

  promises: {
    'an appointment is there once, and nobody has two at one time': {
      // Marks are sought among all bookings, since a cancelled one was still made once. Clashes
      // are sought among the open ones: three at the same hour for one doctor give two sentences,
      // because the first has no earlier row to match.
      async broken({ records, deeds, once }) {
        const all = await records<Booking>('appointments');
        const open = all.filter(isOpen);
        return [
          ...once(
            deeds('book'),
            all.map(({ reasonForVisit }) => reasonForVisit),
          ),
          ...twice(open, 'patientId').map(({ patientId }) => `patient ${patientId} has two at one time`),
          ...twice(open, 'providerId').map(({ scheduledDate }) => `the doctor has two at ${scheduledDate}`),
        ];
      },
    },
    'nobody works for the dead': {
      async broken({ records }) {
        const dead = new Set(
          (await records('patients')).filter(({ isDeceased }) => isDeceased).map(({ _id }) => _id),
        );
        // The laboratory's requests lie on a server of their own, which has to be named.
        const [orders, stays, bookings, tests] = await Promise.all([
          records<Waiting>('orders'),
          records<Waiting>('encounters'),
          records<Waiting>('appointments'),
          records<Waiting>('requests', 'lis'),
        ]);
        // Medication orders are judged by `medicineState` and not by their bare status; orders of
        // another kind are left out.
        const waiting = [
          ...orders.filter(
            order => order.kind === 'medication' && medicineState(medicationOrderOf(order), '') !== 'past',
          ),
          // A stay in a ward goes on until somebody ends it by the record of the death.
          ...stays.filter(({ status, type }) => status === 'active' && type !== 'IPD'),
          ...bookings.filter(isOpen),
          ...tests.filter(({ status }) => ['pending', 'approved'].includes(status)),
        ];
        return waiting
          .filter(({ patientId }) => dead.has(patientId))
          .map(({ _id, status, patientId }) => `${_id} is ${status}, and ${patientId} has died`);
      },
    },
  },
} satisfies DayPart;
