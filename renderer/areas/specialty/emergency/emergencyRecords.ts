/*
 * Turns the server's loosely typed answers into the records the emergency and unit screens use.
 * Two readers, one for visits and one for admissions, share the fields that describe the person.
 * The exported functions pick the list out of an answer and run each entry through its reader,
 * while headline numbers are handed out as lookups by name. The exported record types are derived
 * from the readers, so a new field is added in one place.
 */
import {
  complaintOf,
  type TriageAssessment,
  type TriageVitals,
  triageSignsIn,
} from '#areas/emergency/services/emergencyVisit';
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

/**
 * Spread into both readers, so a change here reaches visits and unit stays alike. Where several
 * names are given, the value may stand on the record itself or inside its patient.
 */
const person = {
  patientId: reference('patientId', 'patient'),
  enrolmentId: reference('enrolmentId', 'enrolment'),
  deptRegNo: text('deptRegNo'),
  firstName: text('firstName', 'patient.firstName'),
  lastName: text('lastName', 'patient.lastName'),
  displayName: text('displayName', 'fullName', 'patient.name'),
  mrn: text('mrn', 'patient.mrn'),
  gender: text('gender', 'patient.gender'),
  age: text('age'),
  dateOfBirth: text('dateOfBirth', 'patient.dateOfBirth'),
  /** Tell babies of one delivery apart as long as they have no names. */
  birthOrderInSet: number('birthOrderInSet', 'patient.birthOrderInSet'),
  numberOfBirths: number('numberOfBirths', 'patient.numberOfBirths'),
  bornAt: text('bornAt', 'patient.bornAt'),
};

const visitOf = recordReader('visit', {
  ...person,
  visitNumber: text('visitNumber'),
  arrivalDate: text('arrivalDate', 'arrivalTime'),
  priority: code('priority'),
  levelLabel: text('level.label'),
  // Anything but a record counts as no pregnancy details.
  pregnancy: ({ pregnancy }) => (isRecord(pregnancy) ? pregnancy : undefined),
  suicideWarnings: texts('suicideWarnings'),
  criticalResults: texts('criticalResults'),
  triageTime: text('triageTime'),
  triageVitals: (visit): TriageVitals => inside(visit.triageVitals),
  latestVitals: (visit): TriageVitals => inside(visit.latestVitals),
  triageAssessment: (visit): TriageAssessment => inside(visit.triageAssessment),
  triageSigns: triageSignsIn,
  chiefComplaint: complaintOf,
  provisionalDiagnosis: text('provisionalDiagnosis'),
  condition: code('condition'),
  status: code('status'),
  // No wait record gives undefined, which is what the screens test for. Breached must be literally
  // true; a text such as "true" does not count as past target.
  wait: ({ wait }) =>
    isRecord(wait)
      ? {
          stage: asText(wait.stage),
          waitingMinutes: asNumber(wait.waitingMinutes),
          targetMinutes: asNumber(wait.targetMinutes),
          breached: wait.breached === true,
        }
      : undefined,
});
export type BoardVisit = RecordBy<typeof visitOf>;

/**
 * Gives back a function, not the numbers: count('x') reads one entry and is undefined where the
 * server sent none, so callers can tell that from 0.
 */
const numbersIn = (value: unknown) => {
  const found = inside(value);
  return (name: string): number | undefined => asNumber(found[name]);
};

/** The emergency department as its server sums it up. */
export const emergencyBoardOf = (answer: Fields) => ({
  count: numbersIn(answer.counts),
  week: numbersIn(answer.week),
  target: numbersIn(answer.targets),
  byLevel: listOf<Fields>(answer.byLevel).map(each => ({
    priority: asText(each.priority),
    label: asText(each.label),
    total: asNumber(each.total) ?? 0,
  })),
  visits: listOf<Fields>(answer.board).map(visitOf),
});
export type EmergencyBoardAnswer = ReturnType<typeof emergencyBoardOf>;

/**
 * The patient's answer keeps its list under visits, the board's under board; the records come out
 * the same.
 */
export const patientVisitsOf = (answer: Fields) => listOf<Fields>(answer.visits).map(visitOf);

const stayOf = recordReader('admission', {
  ...person,
  bedNumber: text('bedNumber', 'bed.bedNumber'),
  admissionNumber: text('admissionNumber'),
  admittedAt: text('admittedAt', 'admissionDate'),
  dischargedAt: text('dischargedAt', 'dischargeDate'),
  daysInUnit: number('daysInUnit'),
  status: code('status'),
  admissionDiagnosis: text('admissionDiagnosis'),
  admissionReason: text('admissionReason'),
  latestSeverity: ({ latestSeverity }) =>
    isRecord(latestSeverity)
      ? { scoreType: asText(latestSeverity.scoreType), totalScore: asNumber(latestSeverity.totalScore) }
      : undefined,
  // Accepts a list or a single text. Blank entries of a list are dropped before joining, so "a",
  // "" and "b" become "a, b" without a stray comma.
  ongoingClinicalConcerns: ({ ongoingClinicalConcerns: concerns }) =>
    Array.isArray(concerns) ? concerns.map(asText).filter(Boolean).join(', ') : asText(concerns),
  gestationalAgeWeeks: number('gestationalAgeWeeks'),
  admissionWeightGrams: number('admissionWeightGrams'),
  apgarScore1: number('apgarScore1'),
  apgarScore5: number('apgarScore5'),
});
export type UnitStay = RecordBy<typeof stayOf>;

export const unitBoardOf = (answer: Fields) => ({
  count: numbersIn(answer.counts),
  patients: listOf<Fields>(answer.patients).map(stayOf),
});
export const unitStaysOf = (answer: Fields) => listOf<Fields>(answer.admissions).map(stayOf);
