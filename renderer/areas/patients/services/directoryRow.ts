import { formatTriageLevel } from '#areas/emergency/services/triageLevels';
import type { Fields } from '#core/kit/answers';
import { code, many, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';
import { patientFields } from './patient';

const NOTHING = ['N/A', '--', '—'];
/** The first that says something: some servers fill a field with a dash. */
const given = (...names: string[]) => {
  const ways = names.map(name => text(name));
  return (row: Fields): string =>
    ways.map(way => way(row)).find(each => each && !NOTHING.includes(each)) ?? '';
};

const kind = code('type', 'activeEncounter.type');
const stage = code('activeEncounter.status');
/** "none" is how some rows say that there is no visit. */
const unlessNone = (word: string) => (word === 'none' ? '' : word);

const place = given('wardDisplay', 'wardInfo', 'activeEncounter.wardDisplay', 'activeEncounter.wardInfo');
const inStay = (name: string) => [`activeEncounter.bed.${name}`, `activeEncounter.${name}`];
const ward = given(
  ...['wardName', 'ward', 'bed.wardName', ...inStay('wardName'), 'activeEncounter.ward'],
  ...['bedAssignment.ward', 'activeAdmission.ward'],
);
const bed = given('bedNumber', 'bed.bedNumber', ...inStay('bedNumber'), 'bed', 'activeAdmission.bedNumber');
const clinic = given('clinic', 'activeEncounter.clinic', 'activeOpdVisit.clinic');
const urgency = given(
  ...['', 'activeEncounter.', 'activeEdVisit.'].flatMap(holder =>
    ['priority', 'triageCategory', 'triageLevel'].map(name => `${holder}${name}`),
  ),
);

function triageOf(row: Fields): string {
  const level = urgency(row);
  return !level || /^triage/i.test(level) ? level : `Triage ${level}`;
}

const bedIn = (row: Fields): string => {
  const number = bed(row);
  return [ward(row), number && `No.${number}`].filter(Boolean).join(' · ');
};

/** A patient with the visit or stay of now, as the hospital's directory lists them. */
export const directoryRowOf = recordReader('patient', {
  ...patientFields,
  /** As somebody stated it, where no day of birth is known. */
  age: text('age'),
  /** "IPD", "OPD" or "ED"; empty for somebody who is not here now. */
  type: row => {
    const type = unlessNone(kind(row)).toUpperCase();
    return type === 'EMERGENCY' ? 'ED' : type;
  },
  /** How far the visit is: "admitted", "in_consultation" ... */
  stage: row => unlessNone(stage(row)),
  /** The same of an emergency visit, whose own record goes before. */
  emergencyStage: code(
    ...['emergencyVisit.status', 'edStatus', 'activeEncounter.edStatus', 'activeEncounter.status', 'status'],
  ),
  encounterId: reference('activeEncounter', 'encounterId'),
  wardName: ward,
  bedNumber: bed,
  /** The bed of a ward, else how urgent an emergency is, else the clinic. */
  place: row => formatTriageLevel(place(row) || bedIn(row) || triageOf(row) || clinic(row)),
  /** How urgent an emergency patient is: "level_1" to "level_5". */
  triage: row => (/^(ed|emergency)$/i.test(kind(row)) ? urgency(row) : ''),
  /** Critical results and readings that nobody has answered: "Glucose 2.1 mmol/L". */
  criticalFindings: texts('criticalFindings'),
  primaryDiagnosis: text('primaryDiagnosis', 'diagnosis'),
  doctors: many(
    doctor => ({
      id: reference('id', '_id')(doctor),
      name: text('name')(doctor),
      specialization: text('specialization')(doctor),
      department: text('department.name', 'department')(doctor),
    }),
    'activeEncounter.assignedDoctors',
  ),
  doctorId: text('doctorId', 'activeEncounter.doctorId'),
  doctorName: text('activeEncounter.assignedDoctor.name'),
  nurseName: text('activeEncounter.assignedNurse.name'),
  lastVisitDate: text('lastVisitDate', 'lastVisit'),
  /** Why somebody should look at the patient, where the server says it. */
  alertReason: text('alertReason', 'precaution'),
});

export interface DirectoryRow extends RecordBy<typeof directoryRowOf> {
  /** Registered on this device, and not sent yet. */
  _isLocal?: boolean;
  /** Added on this device lately, so that the server's list may not hold the patient yet. */
  isRecent?: boolean;
  /** All that this device knows is who they are: nothing of how or where. */
  isSketch?: boolean;
}
