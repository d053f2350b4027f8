/*
 * Turns the loosely typed rows that the server sends for the specialty boards into records with
 * known fields, and reads the figures that go with them. Each row reader is a table from field
 * name to a small function over the raw row, with the PERSON fields spread in first, so a board's
 * own entry of the same name would win. Parts of a row that are records themselves go through one
 * helper, which keeps a missing part apart from an empty one. The figures take two steps:
 * needBoard insists that they are there, and countsOf then looks them up one by one.
 */
import { ofOneDelivery } from '#core/display/babies';
import { asNumber, asText, expectRecord, type Fields, inside, isRecord } from '#core/kit/answers';
import { code, flag, number, recordReader, text } from '#core/kit/records';

/** Whom a row of a board is about; a click leads to the enrolment. */
const PERSON = {
  ...ofOneDelivery,
  enrolmentId: text('enrolmentId'),
  deptRegNo: text('deptRegNo'),
  firstName: text('firstName'),
  lastName: text('lastName'),
  displayName: text('displayName', 'fullName', 'name'),
  username: text('username'),
  email: text('email'),
  gender: text('gender'),
  age: text('age', 'ageText'),
  dateOfBirth: text('dateOfBirth'),
  phone: text('phone'),
};

/**
 * Takes the name and the reader first and the row later, so that it fits into the tables below. A
 * part that is missing or no record gives undefined, and the reader inside never runs on it.
 */
const record =
  <Value>(name: string, read: (found: Fields) => Value) =>
  (row: Fields) =>
    isRecord(row[name]) ? read(row[name]) : undefined;
/**
 * Gives a list in every case, so a caller can go through it without asking; entries that come out
 * as empty text are dropped.
 */
const flags = ({ riskFlags }: Fields): string[] =>
  Array.isArray(riskFlags) ? riskFlags.map(asText).filter(Boolean) : [];

/**
 * A missing nextContact stays undefined, which differs from a contact whose week or date is blank.
 */
export const pregnancyOf = recordReader('pregnancy', {
  ...PERSON,
  pregnancyId: text('pregnancyId'),
  gravidaPara: text('gravidaPara'),
  village: text('village'),
  weeks: number('gestation.weeks'),
  days: number('gestation.days'),
  inLabour: flag('inLabour'),
  edd: text('edd'),
  ancContacts: number('ancContacts'),
  lastVisitDate: text('lastVisitDate'),
  nextContact: record('nextContact', next => ({ week: asText(next.week), date: asText(next.date) })),
  ancOverdue: flag('ancOverdue'),
  riskFlags: flags,
});

/**
 * The facts of the birth are read from the delivery part of the row, while the three counts of
 * babies stand on the row itself.
 */
export const postnatalOf = recordReader('mother', {
  ...PERSON,
  pregnancyId: text('pregnancyId'),
  deliveredAt: text('delivery.deliveredAt'),
  isOnOrBefore: flag('delivery.isOnOrBefore'),
  mode: text('delivery.mode'),
  pph: text('delivery.pph'),
  estimatedBloodLoss: number('delivery.estimatedBloodLoss'),
  observations: number('postnatal.observations'),
  /** Those who live. */
  babies: number('babies'),
  babiesDied: number('babiesDied'),
  stillbirths: number('stillbirths'),
  riskFlags: flags,
});

export const recallOf = recordReader('recall', {
  ...PERSON,
  method: text('method'),
  cytology: text('cytology'),
  result: text('result'),
  screenedOn: text('screenedOn'),
  recallReason: text('recallReason'),
  label: text('label'),
  nextDueOn: text('nextDueOn'),
  dueLevel: text('dueLevel'),
});

/**
 * The record may be there with a weight missing from it, so both figures need a check before
 * anyone subtracts them.
 */
const weightLoss = record('weightLoss', loss => ({
  fromKg: asNumber(loss.fromKg),
  toKg: asNumber(loss.toKg),
}));

/**
 * Rows about arm measurements and weight and rows about a vaccine dose share this reader, so one
 * row may fill only some of the fields.
 */
export const childOf = recordReader('child', {
  ...PERSON,
  muac: code('muac'),
  muacCm: number('muacCm'),
  muacAt: text('muacAt'),
  weightLoss,
  scheduleId: text('scheduleId'),
  vaccineName: text('vaccineName'),
  doseNumber: text('doseNumber'),
  dueDate: text('dueDate'),
  status: code('status'),
});

/**
 * The impairment is looked for in two places: within the summary, and on the row itself.
 */
export const eyePatientOf = recordReader('patient', {
  ...PERSON,
  procedureLabel: text('procedureLabel'),
  eye: text('eye'),
  priority: code('priority'),
  status: code('status'),
  scheduledFor: text('scheduledFor'),
  waitingDays: number('waitingDays'),
  preOpVa: text('preOpVa'),
  iopRight: number('iopRight'),
  iopLeft: number('iopLeft'),
  examinedOn: text('examinedOn'),
  impairment: code('summary.impairment', 'impairment'),
});

/**
 * For a row whose phq9 is null this gives undefined, so a questionnaire never filled in cannot
 * pass for a total of 0.
 */
const scoreOf = (name: string) =>
  record(name, score => ({ total: asNumber(score.total), severity: asText(score.severity) }));

/**
 * For needsRiskAssessment and notedElsewhere the presence of the record is the answer; since only
 * adds from when.
 */
export const mentalPatientOf = recordReader('patient', {
  ...PERSON,
  needsRiskAssessment: record('needsRiskAssessment', found => ({ since: asText(found.since) })),
  /** Thoughts of suicide of which another clinic has heard. */
  notedElsewhere: record('notedElsewhere', found => ({ since: asText(found.since) })),
  overall: code('risk.overall'),
  nextReviewOn: text('risk.nextReviewOn'),
  reviewOverdue: flag('reviewOverdue'),
  phq9: scoreOf('phq9'),
  gad7: scoreOf('gad7'),
});

/** An answer without figures is none of a board, and "nobody needs attention" would be made up. */
export function needBoard(answer: Fields): Fields {
  // Has to come before any use of countsOf, whose zeros would hide that the figures are missing.
  expectRecord(answer.counts);
  return answer;
}

/** The board's figures by their names; one that the server leaves out is 0. */
export const countsOf = (answer: Fields) => {
  const counts = inside(answer.counts);
  // With counts of { due: 3 }, 'due' gives 3 and 'overdue' gives 0.
  return (name: string): number => asNumber(counts[name]) ?? 0;
};

/** "31%", or a dash where there is nobody to count. */
export const shareText = (part: number, whole: number): string =>
  whole > 0 ? `${Math.round((100 * part) / whole)}%` : '—';

/** The number that the department gave tells people of one name apart on its board. */
export const asPatient = <Row extends { deptRegNo: string }>(row: Row) => ({ ...row, mrn: row.deptRegNo });
