import { complaintInWords, diagnosesInWords } from '#areas/doctor/services/consultationWords';
import { type Encounter, encounterOf } from '#areas/frontdesk/services/encounter';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { text } from '#core/kit/records';
import { combineDateAndTime, parseFlexibleDate } from './recordDates';

// A number and its unit stay together.
const BLANKS = /[^\S\u00a0]+/g;
const PLACEHOLDERS = /^(-+|—+|n\/a|na|none|nil)$/i;

/** One line of text; what only stands for "nothing written" is empty. */
export function cleanText(value: unknown): string {
  const line = asText(value).replace(BLANKS, ' ').trim();
  return PLACEHOLDERS.test(line) ? '' : line;
}

/** A visit or stay of the patient's history: as the list of encounters has it, with what was written at it. */
export interface PatientVisit extends Encounter {
  /** When it was. */
  at?: Date;
  /** The visit itself says the hour, and not only the day. */
  hasTime: boolean;
  /** Under which identifiers other records name it. */
  ids: string[];
  reason: string;
  procedure: string;
  /** By their names, as far as the visit itself holds them. */
  medicines: string[];
  /** The facility that shares it. */
  sharedFrom: string;
  /** As it came, for the readers of vital signs. */
  record: Fields;
}

const LINKS = ['visitId', 'outpatientVisitId', 'encounterId', 'medicalVisitId', 'consultationId'];
const DAY = ['visitDate', 'date', 'arrivalDate', 'createdAt', '_createdAt'];
const TIMES = ['visitTime', 'checkInTime', 'encounterTime', 'time'];
const MOMENTS = [
  ...['visitDateTime', 'encounterDateTime', 'checkedInAt', 'checkInAt'],
  ...['startTime', 'encounterStart'],
];

const first = (record: Fields, names: readonly string[]) => firstOf(...names.map(name => record[name]));

function momentOf(visit: Fields): Date | undefined {
  const whole = combineDateAndTime(first(visit, DAY), first(visit, TIMES));
  return whole ?? parseFlexibleDate(first(visit, [...MOMENTS, ...DAY, 'startedAt']));
}

/** The first text that says something, of values and of the names in lists. */
const firstText = (...values: unknown[]): string =>
  values
    .flat()
    .map(value => cleanText(isRecord(value) ? nameIn(value) : value))
    .find(Boolean) ?? '';
const nameIn = text(
  ...['diagnosisText', 'diagnosis', 'description', 'category', 'chiefComplaint', 'complaint'],
  ...['procedureName', 'name', 'label', 'type'],
);
const medicineIn = text('medicationName', 'name', 'drug');
const sharedFrom = text('sharedFrom');

const trimmedIds = (values: readonly unknown[]) => values.map(value => idOf(value).trim()).filter(Boolean);

/** The visits that a record names, in whichever of the usual ways. */
export const visitsNamedIn = (record: Fields): string[] =>
  trimmedIds([...LINKS.map(name => record[name]), record.visit, record.encounter]);

/** All that was diagnosed at a visit, what the visit itself is named by first. */
function diagnosisIn(visit: Fields, found: Encounter): string {
  const main = firstText(
    ...[visit.primaryDiagnosis, visit.diagnosis, visit.diagnosisText],
    ...[inside(visit.assessment).primaryDiagnosis, visit.diagnoses, found.diagnosis],
  );
  const all = diagnosesInWords(visit.diagnoses).map(cleanText);
  return (all.some(text => text.startsWith(main)) ? all : [main, ...all]).filter(Boolean).join('; ');
}

export function patientVisitOf(visit: Fields): PatientVisit {
  const { medications, prescriptions, medicationOrders, treatments } = visit;
  const found = encounterOf(visit);
  return {
    ...found,
    at: momentOf(visit),
    hasTime:
      first(visit, [...TIMES, ...MOMENTS]) !== undefined ||
      /T\d{2}:\d{2}/.test(asText(firstOf(visit.date, visit.visitDate))),
    ids: trimmedIds([visit._id, visit.id, ...LINKS.map(name => visit[name])]),
    diagnosis: diagnosisIn(visit, found),
    reason: [
      complaintInWords(visit) ||
        firstText(visit.chiefComplaints, visit.reason, visit.chiefComplaint, found.reasonForVisit),
      cleanText(visit.presentingSymptoms),
    ]
      .filter(Boolean)
      .join(': '),
    procedure: firstText(
      ...[visit.recentProcedure, visit.procedure, visit.procedureName, visit.primaryProcedure],
      visit.procedures,
    ),
    medicines: [medications, prescriptions, medicationOrders, treatments]
      .flatMap(list => (Array.isArray(list) ? list : []))
      .map(each => cleanText(isRecord(each) ? medicineIn(each) : each))
      .filter(Boolean),
    sharedFrom: sharedFrom(visit),
    record: visit,
  };
}
