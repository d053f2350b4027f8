/*
 * Reads and writes what a department keeps of its enrolled patients: the enrolment, its plans,
 * follow-ups, contacts and risk factors, and the list of those who stayed away. Each read passes
 * the server's answer through a record reader or `riskOf`, so screens get one shape whatever names
 * the server used. Most writes hand back the plain answer; `enrol` and `setRiskFactors` go further
 * and work out a usable result from answers that may tell little. A status of 'deceased' also
 * tells the rest of the program that patients have changed.
 */
import { emitDataChanged } from '#core/events/dataChanged';
import {
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  inside,
  listOf,
  type Page,
  writtenRecord,
} from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, text } from '#core/kit/records';
import type { ReadQuery } from '#core/session/facilityReads';
import { readDepartment, writeDepartment } from '../departmentCalls';
import { admissionOf, type Enrolment, enrolmentOf, identity } from '../enrolment';

const plan = recordReader('plan', {
  item: text('item'),
  itemType: code('itemType'),
  targetDate: text('targetDate'),
  notes: text('notes'),
  status: code('status'),
});

const followUp = recordReader(
  'follow-up',
  {
    dueAt: text('dueAt'),
    type: code('type'),
    notes: text('notes'),
    status: code('status'),
    /** The form whose rule made it, and for whom. */
    sourceFormCode: text('sourceFormCode'),
    forPreset: code('forPreset'),
  },
  'followUps',
);
export type EnrolmentFollowUp = RecordBy<typeof followUp>;

/**
 * An entry without a time of contact falls back on the time at which it was created.
 */
const contact = recordReader('contact', {
  contactedAt: text('contactedAt', 'createdAt'),
  channel: code('channel'),
  outcome: code('outcome'),
  notes: text('notes'),
  contactedByEmail: text('contactedByEmail'),
});
export type ContactLogEntry = RecordBy<typeof contact>;

/**
 * One row stands for a patient with all missed follow-ups together, not for a single follow-up.
 * Names and phone are read from the row itself, whereas `identity` also looks under `patient`.
 */
const defaulter = recordReader('defaulter', {
  enrolmentId: text('enrolmentId'),
  patientId: text('patientId'),
  deptRegNo: text('deptRegNo'),
  mrn: text('mrn'),
  ...identity,
  firstName: text('firstName'),
  lastName: text('lastName'),
  displayName: text('displayName'),
  phone: text('phone'),
  oldestDueAt: text('oldestDueAt'),
  missedFollowUps: number('missedFollowUps'),
  lastContactAt: text('lastContactAt'),
  lastContactOutcome: code('lastContactOutcome'),
  lastSeenAt: text('lastSeenAt'),
  admission: admissionOf,
});
export type Defaulter = RecordBy<typeof defaulter>;

/** Exactly one kind of change at a time. */
export type EnrolmentChange =
  { assignedOfficerId: string | null } | { tags: string[] } | { status: string; closeReason?: string };

/** Whom a write has enrolled: servers say it beside the record, in it, or in the referral that led to it. */
export function enrolledIn(answer: unknown): string {
  const whole = inside(answer);
  const data = inside(whole.data);
  // The order decides where several places name an enrolment: the record beside or within `data`
  // comes before a referral. For { data: { referral: { enrolmentId: 'e9' } } } the first two
  // places have none, and the third gives 'e9'.
  const places = [data, whole, inside(data.referral), inside(whole.referral)];
  // Comes out as text, so that `enrol` can take an empty one for "not told".
  return asText(firstOf(...places.map(({ enrolmentId }) => enrolmentId)));
}

type OfEnrolment = readonly [departmentId: string, enrolmentId: string];

export const enrolmentCalls = {
  listEnrolments: async (
    departmentId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Page<Enrolment>> =>
    enrolmentOf.page(await readDepartment('enrolments', [departmentId], query, signal)),
  getEnrolment: async (...[departmentId, id, signal]: [...OfEnrolment, signal?: AbortSignal]) =>
    enrolmentOf.one(await readDepartment('enrolment', [departmentId, id], undefined, signal)),
  /** Answers the new enrolment, as far as the server tells of it. */
  enrol: async (
    departmentId: string,
    body: { patientId: string; sourceType: string; referringOfficerName?: string },
  ): Promise<Enrolment> => {
    const answer = await writeDepartment('enrol', [departmentId], body);
    const _id = enrolledIn(answer);
    // With only an id to go by, the enrolment is put together from what was sent: 'e7' for patient
    // 'p1' in 'd1' gives those three and the source, while the rest stays unfilled until it is
    // read again. `_id` and `departmentId` stand after the spread so that nothing in `body` can
    // replace them. Without an id, the answer itself has to hold the record.
    return _id ? enrolmentOf({ ...body, _id, departmentId }) : enrolmentOf.written(answer);
  },
  updateEnrolment: async (departmentId: string, id: string, change: EnrolmentChange) => {
    // `finally` announces the death even when the write fails, since a lost answer doesn't prove
    // that the server recorded nothing.
    try {
      // The `await` matters: without it `finally` would run, and other screens would read again,
      // before the server had answered.
      return await writeDepartment('updateEnrolment', [departmentId, id], change);
    } finally {
      // A death is recorded for everybody: no other screen may go on showing them alive.
      if ('status' in change && change.status === 'deceased') emitDataChanged('patients', 'update');
    }
  },
  timeline: async (
    departmentId: string,
    id: string,
    type?: string,
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    expectList(await readDepartment('timeline', [departmentId, id], { type }, signal), 'items'),

  listTreatmentPlans: async (departmentId: string, id: string, signal?: AbortSignal) =>
    plan.list(await readDepartment('treatmentPlans', [departmentId, id], undefined, signal)),
  createTreatmentPlan: (
    departmentId: string,
    id: string,
    body: { item: string; itemType: string; targetDate?: string },
  ) => writeDepartment('createTreatmentPlan', [departmentId, id], body),
  updateTreatmentPlan: (departmentId: string, id: string, planId: string, status: string) =>
    writeDepartment('updateTreatmentPlan', [departmentId, id, planId], { status }),

  listFollowUps: async (departmentId: string, id: string, signal?: AbortSignal) =>
    followUp.list(await readDepartment('followUps', [departmentId, id], undefined, signal)),
  createFollowUp: (departmentId: string, id: string, body: { dueAt: string; type: string; notes?: string }) =>
    writeDepartment('createFollowUp', [departmentId, id], body),
  updateFollowUp: (departmentId: string, id: string, followUpId: string, status: 'done' | 'missed') =>
    writeDepartment('updateFollowUp', [departmentId, id, followUpId], { status }),

  listContactLogs: async (departmentId: string, id: string, signal?: AbortSignal) =>
    contact.list(await readDepartment('listContactLogs', [departmentId, id], undefined, signal)),
  createContactLog: (
    departmentId: string,
    id: string,
    body: { channel: string; outcome: string; notes?: string },
  ) => writeDepartment('createContactLog', [departmentId, id], body),
  /** Who has not come, with the days after which the department counts somebody as missing. */
  defaulters: async (departmentId: string, signal?: AbortSignal) => {
    // Kept whole, because both the limit in days and the patients are taken from this one answer.
    const answer = expectRecord(await readDepartment('defaulters', [departmentId], undefined, signal));
    return {
      defaulterDays: number('defaulterDays')(answer),
      patients: expectList<Fields>(answer.patients).map(defaulter),
    };
  },

  /** The factors that somebody has, and the catalogue that says which there are. */
  getRiskFactors: async (departmentId: string, id: string, signal?: AbortSignal) =>
    riskOf(await readDepartment('getRiskFactors', [departmentId, id], undefined, signal)),
  /** Only the changed ones: a colleague may have recorded others meanwhile. */
  setRiskFactors: async (
    departmentId: string,
    id: string,
    changed: Fields,
  ): Promise<Pick<RiskSheet, 'riskLevel'>> => {
    // A failed save rejects from here. Only the reading afterwards is caught, so a saved change is
    // not reported as failed because its level couldn't be fetched.
    const answer = await writeDepartment('setRiskFactors', [departmentId, id], { factors: changed });
    const told = writtenRecord(answer);
    // Either key is enough to take the answer for a risk sheet; otherwise the sheet is fetched
    // anew, and 'unknown' stands in if that fails.
    if ('riskLevel' in told || 'current' in told) return riskOf(answer);
    // Saved, but without a word of the level: one that nobody told is not "none".
    return enrolmentCalls.getRiskFactors(departmentId, id).catch(() => ({ riskLevel: 'unknown' }));
  },
};

export interface RiskDefinition {
  code: string;
  label: string;
  unit?: string;
  kind: 'boolean' | 'scale' | 'number';
  options?: readonly { value: string; label: string }[];
}

/** What puts somebody at risk: which factors there are, and those that were recorded. */
export interface RiskSheet {
  riskLevel: string;
  definitions: readonly RiskDefinition[];
  /**
   * `value` is unknown because it may be a yes or no, a choice or a number; check it before use.
   */
  current: readonly { factorCode: string; value: unknown; severity?: string; recordedAt?: string }[];
}

/**
 * Shared by reading and saving, so both give the same shape. The entries of the two lists are
 * passed on without being read one by one: their types are a promise about the server, not
 * something checked here.
 */
function riskOf(answer: unknown): RiskSheet {
  const record = expectRecord(answer);
  return {
    current: listOf(record.current),
    riskLevel: code('riskLevel')(record),
    definitions: listOf(record.definitions),
  };
}
