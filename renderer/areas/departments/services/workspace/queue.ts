/*
 * Reads a department's day queue, its booking calendar and its referrals, and writes opening hours
 * and referral decisions. An answer that holds several things at once, such as the queue with its
 * summary, is first taken as a record and then picked apart by the small readers above queueCalls.
 * Referral lists go through one shared reader. Where the server leaves a fact out, the code either
 * assumes a default or passes on undefined, and the two are kept apart on purpose in the fields
 * concerned.
 */
import { expectRecord, type Fields, isRecord, listOf } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import type { ReadQuery } from '#core/session/facilityReads';
import { readDepartment, writeDepartment } from '../departmentCalls';
import { enrolledIn } from './enrolments';

/**
 * Called directly on one record rather than on a list. The queue call gives it {} when the answer
 * has no summary, so the summary object itself is there in either case.
 */
const summaryOf = recordReader('summary', {
  waiting: number('waiting'),
  withClinician: number('withClinician'),
  done: number('done'),
  booked: number('booked'),
  late: number('late'),
  medianWaitMinutes: number('medianWaitMinutes'),
  longestWaitingMinutes: number('longestWaitingMinutes'),
});

/**
 * Keeps two separate states: status belongs to the appointment, while stage is the place in the
 * queue and may come nested under position or flat.
 */
const entry = recordReader('entry', {
  time: text('time'),
  patientId: text('patientId'),
  patientName: text('patientName'),
  mrn: text('mrn'),
  dateOfBirth: text('dateOfBirth'),
  dateOfBirthEstimated: flag('dateOfBirthEstimated'),
  /** The appointment's own state, for the steps of the front desk. */
  status: code('status'),
  appointmentNumber: text('appointmentNumber'),
  stage: code('position.stage', 'stage'),
  lateMinutes: number('lateMinutes'),
  waitingMinutes: number('waitingMinutes'),
  providerId: text('providerId'),
  providerName: text('providerName'),
  reasonForVisit: text('reasonForVisit'),
  isWalkIn: flag('isWalkIn'),
  /** Booked for a time at which the department is closed. */
  outsideHours: flag('outsideHours'),
  enrolmentId: text('enrolmentId'),
});
export type QueueEntry = RecordBy<typeof entry>;

const day = recordReader('day', {
  date: text('date'),
  /** 0 is Sunday. */
  dow: number('dow'),
  // Only an explicit false closes the day. A record without "open" gives undefined !== false,
  // which is true, so a silent server means an open day.
  open: record => record.open !== false,
  booked: number('booked'),
  outsideHours: number('outsideHours'),
});
/**
 * A slimmer shape than the queue entry, without ids of patient or enrolment, so a calendar booking
 * alone can't lead to a patient's record.
 */
const booking = recordReader('appointment', {
  date: text('date'),
  time: text('time'),
  patientName: text('patientName'),
  providerName: text('providerName'),
  status: code('status'),
  outsideHours: flag('outsideHours'),
});

/** Local times "HH:MM" and the names of the weekdays. */
export interface OpeningHours {
  start: string;
  end: string;
  days: string[];
}

/**
 * Returns undefined when there are no hours at all, which setOperatingHours relies on for its
 * fallback. Days that are not strings are dropped: ['Monday', 2] becomes ['Monday'].
 */
const hoursOf = (value: unknown): OpeningHours | undefined =>
  isRecord(value)
    ? {
        start: text('start')(value),
        end: text('end')(value),
        days: listOf<unknown>(value.days).filter(each => typeof each === 'string'),
      }
    : undefined;

/**
 * Used for incoming and sent referrals alike, which is why it holds both the sending and the
 * receiving side.
 */
const referral = recordReader('referral', {
  referralNumber: text('referralNumber'),
  /** "internal", else from another facility. */
  type: code('type'),
  priority: code('priority'),
  patientId: text('patientId'),
  patientName: text('patientName'),
  fromDepartmentName: text('fromDepartmentName'),
  fromFacilityName: text('fromFacilityName'),
  toDepartmentId: text('toDepartmentId', 'referredToDepartmentId'),
  toDepartmentName: text('toDepartmentName'),
  /** The colleague whom it is for, if any. */
  clinicianName: text('referredToClinicianName'),
  reason: text('reason'),
  diagnosis: text('diagnosis'),
  // Stays undefined when there is no form, so that a missing form differs from one that was sent
  // empty.
  formEntry: ({ formEntry }): Fields | undefined => (isRecord(formEntry) ? formEntry : undefined),
  sentAt: text('sentAt'),
  status: code('status'),
  enrolmentId: text('enrolmentId'),
  advice: text('advice', 'adviceText'),
  isDeceased: flag('isDeceased', 'patient.isDeceased'),
});
export type DepartmentReferral = RecordBy<typeof referral>;

/** Which referrals are listed: those that wait, or those of a time. */
export type ReferralPeriod = 'open' | 'all' | 'today' | 'week' | 'month';

export const queueCalls = {
  /** The day's queue; today's without a date. */
  queue: async (departmentId: string, date?: string, signal?: AbortSignal) => {
    // The whole answer is needed as a record, because the dates, the opening state and the summary
    // lie beside the entries.
    const answer = expectRecord(await readDepartment('queue', [departmentId], { date }, signal));
    // The two opening flags treat silence differently: a missing openDay counts as open, while a
    // missing openNow stays undefined so that the screen need not claim either.
    return {
      date: text('date')(answer),
      today: text('today')(answer),
      isOpenDay: answer.openDay !== false,
      /** Undefined where the server does not say. */
      isOpenNow: typeof answer.openNow === 'boolean' ? answer.openNow : undefined,
      summary: summaryOf(isRecord(answer.summary) ? answer.summary : {}),
      entries: entry.list(answer),
    };
  },
  /** The bookings of a month; the present one without days. */
  calendar: async (departmentId: string, from?: string, to?: string, signal?: AbortSignal) => {
    // Days and appointments are two lists in one answer, so each is taken out by its key and
    // mapped through its own reader.
    const answer = expectRecord(await readDepartment('calendar', [departmentId], { from, to }, signal));
    return {
      from: text('from')(answer),
      today: text('today')(answer),
      hours: hoursOf(answer.hours),
      days: listOf<Fields>(answer.days).map(day),
      appointments: listOf<Fields>(answer.appointments).map(booking),
    };
  },
  setOperatingHours: async (departmentId: string, hours: OpeningHours | { clear: true }) => {
    const answer = await writeDepartment('setOperatingHours', [departmentId], hours);
    // Clearing returns undefined, since the department then has no hours of its own. Otherwise the
    // server's version wins, and the hours just sent stand in when the answer has none: an answer
    // of null makes hoursOf(false) undefined, and ?? then picks hours.
    return 'clear' in hours ? undefined : (hoursOf(isRecord(answer) && answer.hours) ?? hours);
  },

  incomingReferrals: async (
    departmentId: string,
    period: ReferralPeriod,
    status?: string,
    signal?: AbortSignal,
  ): Promise<DepartmentReferral[]> =>
    referral.list(await readDepartment('incomingReferrals', [departmentId], { period, status }, signal)),
  /** Accepting enrols the patient: the answer names the enrolment. */
  decideReferral: async (departmentId: string, id: string, decision: 'accept' | 'decline', notes?: string) =>
    enrolledIn(await writeDepartment('decideReferral', [departmentId, id], { decision, notes })),
  sentReferrals: async (departmentId: string, query?: ReadQuery, signal?: AbortSignal) =>
    referral.page(await readDepartment('sentReferrals', [departmentId], query, signal)),
  // The names written differ from those read back: the body has reasonForReferral and
  // referredToDepartmentId, while the reader offers reason and toDepartmentId. A record that was
  // read can't be sent again as it is.
  createReferral: (
    departmentId: string,
    body: {
      patientId: string;
      referredToDepartmentId: string;
      referredToClinicianId?: string;
      reasonForReferral: string;
      reasonShort?: string;
      priority: 'routine' | 'urgent' | 'emergency';
    },
  ) => writeDepartment('createReferral', [departmentId], body),
};
