/*
 * Holds one rule for each operation on an appointment: the service call, the fields the lists show
 * from its answer, the words for a failure and, for some, a check beforehand. Nothing runs here by
 * itself. The caller goes through asks or isMeant first, then call, then shows, and says after
 * success. A change to a rule therefore changes the operation wherever the table is used.
 */
import { isNobodyElse } from '#areas/patients/shared/OtherRecords';
import { isVisitEndMeant } from '#areas/patients/shared/openDangers';
import { timeNow } from '#core/kit/dates';
import type { Question } from '#ui/dialogs/usePrompt';
import { patientNumber } from '#ui/people/patientFacts';
import { duplicateQuery } from '../booking/callInRules';
import { type Appointment, appointmentsService, whileAsShown } from '../services/appointmentsService';
import type { AppointmentActions } from '../shared/appointmentRules';
import { resolvePatientName } from './appointmentNames';
import { dateAndTime } from './detail/appointmentDetails';

/**
 * OPERATIONS is a Record over this union, so a name added here does not compile until it has a
 * rule there.
 */
export type Operation =
  'checkIn' | 'start' | 'complete' | 'notAvailable' | 'noShow' | 'cancel' | 'createPatient';

interface OperationRule {
  call: (id: string, shown: Appointment) => Promise<Appointment>;
  /** What the lists show at once. */
  shows: (answer: Appointment) => Partial<Appointment>;
  /** Stands before the reason of a failure. */
  failed: string;
  /** Operations of one kind wait for each other: the same appointment's, or everybody's. */
  kind: string;
  oneAtATime?: boolean;
  /** Asked first, where only a new booking would bring the appointment back. */
  asks?: (appointment: Appointment) => Question;
  /** Looked up first, with a question where something speaks against it. */
  isMeant?: (appointment: Appointment) => Promise<boolean>;
  /** Said after success. */
  says?: (appointment: Appointment) => string;
}

/**
 * Builds the rule for the plain steps of a visit, which share one kind. The service method arrives
 * detached from its object, so it must work without a this.
 */
const step = (call: (id: string) => Promise<Appointment>, status: string, words: string): OperationRule => ({
  // Passes on the id alone; the shown appointment, the second argument of call, does not reach the
  // service method.
  call: id => call(id),
  shows: () => ({ status }),
  failed: `Could not ${words} the appointment`,
  kind: 'step',
});

/**
 * Empty parts are dropped before joining, so an appointment without a number or doctor leaves no
 * stray commas.
 */
const whichOne = (appointment: Appointment) =>
  [patientNumber(appointment), dateAndTime(appointment), appointment.doctorName].filter(Boolean).join(', ');

/**
 * Without a patient name the resolver answers "Unknown", which would read badly in a sentence. No
 * name and the doctor "Drew Oala" give "The patient is marked not available and moved to the back
 * of Drew Oala's queue."
 */
function movedBack(appointment: Appointment): string {
  const name = resolvePatientName(appointment);
  const doctor = appointment.doctorName;
  const queue = doctor ? `${doctor}'s queue` : 'the queue';
  return `${name === 'Unknown' ? 'The patient' : name} is marked not available and moved to the back of ${queue}.`;
}

export const OPERATIONS: Readonly<Record<Operation, OperationRule>> = {
  checkIn: step(appointmentsService.checkIn, 'checked_in', 'check in'),
  start: step(appointmentsService.start, 'in_progress', 'start'),
  complete: {
    ...step(appointmentsService.complete, 'completed', 'complete'),
    // Added on top of the spread step, whose status, failure text and kind stay in force.
    isMeant: appointment => isVisitEndMeant(appointment.patientId, resolvePatientName(appointment)),
  },
  notAvailable: {
    call: id => appointmentsService.requeue(id),
    // Going back to the queue means being scheduled again. The time is taken when shows runs, not
    // read from the answer, and toISOString writes it in UTC.
    shows: () => ({ status: 'scheduled', requeuedAt: timeNow().toISOString() }),
    failed: 'Could not mark patient as not available',
    kind: 'not available',
    oneAtATime: true,
    says: movedBack,
  },
  noShow: {
    // Unlike the plain steps, this sends along the row as the user saw it, wrapped by
    // whileAsShown; cancel does the same.
    call: (id, shown) => appointmentsService.noShow(id, {}, whileAsShown(shown)),
    shows: () => ({ status: 'no_show' }),
    failed: 'Could not mark as no-show',
    kind: 'no show',
    // The message adds number, time and doctor to the name in the title, because two waiting
    // people may share a name.
    asks: appointment => ({
      title: `Did ${resolvePatientName(appointment)} not come?`,
      message: `${whichOne(appointment)}. After a no-show only a new booking brings them back into the queue.`,
      confirmLabel: 'Mark as no-show',
      cancelLabel: 'Keep waiting',
      danger: true,
    }),
  },
  cancel: {
    call: (id, shown) => appointmentsService.cancel(id, {}, whileAsShown(shown)),
    shows: () => ({ status: 'cancelled' }),
    failed: 'Could not cancel appointment',
    kind: 'cancel',
    asks: appointment => ({
      title: `Cancel the appointment of ${resolvePatientName(appointment)}?`,
      message: `${whichOne(appointment)}. Only a new booking brings it back.`,
      confirmLabel: 'Cancel appointment',
      cancelLabel: 'Keep appointment',
      danger: true,
    }),
  },
  createPatient: {
    call: appointmentsService.confirmPatient,
    // An answer with patientId "p7" gives both fields; one without gives isProvisional alone, so
    // merging it into a row cannot overwrite an id with undefined.
    shows: ({ patientId }) => ({ isProvisional: false, ...(patientId && { patientId }) }),
    failed: 'Could not create the patient record',
    kind: 'create patient',
    oneAtATime: true,
    // The birth date and gender are renamed because duplicateQuery takes them under the caller's
    // field names; the rest of the appointment goes along unchanged.
    isMeant: ({ dateOfBirth: callerDob, gender: callerGender, ...caller }) =>
      isNobodyElse({
        queries: [duplicateQuery({ ...caller, callerDob, callerGender })],
        confirmLabel: 'Create patient',
        advice:
          'Whoever is a patient already needs no second record: book a usual appointment for them, and delete this one.',
      }),
  },
};

/** Which flag of the row's rights each button stands for, in the order in which they are offered. */
export const STEPS: readonly { operation: Operation; right: keyof AppointmentActions; label: string }[] = [
  { operation: 'checkIn', right: 'checkIn', label: 'Check In' },
  { operation: 'start', right: 'start', label: 'Start' },
  { operation: 'complete', right: 'complete', label: 'Complete' },
];

/** The write waits on this device until the server can be reached. */
export const isQueued = (answer: Appointment): boolean => answer._offlineQueued === true;
