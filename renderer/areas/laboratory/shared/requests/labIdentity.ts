import { asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';

const PEOPLE_READ = /^(VEL|PAT|VID|VN)-/i;
const OF_GOVERNMENT = /^([a-z]{2,3}-)?(DL|ID|NAT|PASS|GOV|QLD)-/i;
const RECORD = /^FHIR-|^[0-9a-f]{8}-[0-9a-f-]{27}$|^[0-9a-f]{24}$/i;
const isInner = (id: string) => /^FHIR-/i.test(id) || /^[0-9a-f-]{36}$/.test(id);

function candidates(entry: Fields | null | undefined): string[] {
  const { patient, veltoId, patientMrn } = entry ?? {};
  const { mrn, veltoId: itsId, patientMrn: itsMrn } = inside(patient);
  return [mrn, itsId, itsMrn, veltoId, patientMrn].map(asText).filter(id => id.trim());
}

/** The number that people at the bench know; never a record's own identifier or that of a passport. */
function numberIn(ids: readonly string[], isRecordId: (id: string) => boolean): string | undefined {
  const trimmed = ids.map(id => id.trim());
  const isPlain = (id: string) => !isRecordId(id) && !OF_GOVERNMENT.test(id) && !/^\d+$/.test(id);
  return trimmed.find(id => PEOPLE_READ.test(id)) ?? trimmed.find(isPlain);
}

/** The identifier beside a patient's name on the home view: any is better than none. */
export function displayPatientId(entry: Fields | null | undefined): string {
  const ids = candidates(entry);
  const [first = ''] = ids;
  return numberIn(ids, id => RECORD.test(id)) ?? (first && !RECORD.test(first.trim()) ? first : '—');
}

/** The same in the lists where samples are labelled: there a doubtful one is worse than none. */
export const displayRequestPatientId = (request: Fields | null | undefined): string =>
  numberIn(candidates(request), isInner) ?? '—';

/** The laboratory's number with the hospital's, which stands on wristbands and is what a ward reads out. */
function patientNumbers(entry: Fields): string {
  const number = displayRequestPatientId(entry);
  const ofHospital = [inside(entry.patient).mrn, entry.patientMrn].map(asText).filter(id => /^MRN/i.test(id));
  return [...new Set([number === '—' ? '' : number, ...ofHospital])].filter(Boolean).join(' · ');
}

/** The patient of a request or sample, as labels, cards and reports show one. */
export function labPatient(entry: Fields): PatientLike & { gender?: unknown } {
  const patient = inside(entry.patient);
  const named = [entry.patientName, patient.name, patient.display, entry.patientDisplay, entry.patient];
  const name = named.map(asText);
  return {
    patientName: firstOf(...name) ?? '',
    veltoId: patientNumbers(entry),
    dateOfBirth: firstOf(patient.dateOfBirth, entry.dateOfBirth),
    age: firstOf(patient.age, entry.patientAge),
    gender: firstOf(patient.gender, entry.patientGender, entry.gender),
  };
}

/** The same for the narrow line of a list, which has room for one number. */
export function listedLabPatient(entry: Fields): ReturnType<typeof labPatient> {
  const number = displayRequestPatientId(entry);
  return { ...labPatient(entry), veltoId: number === '—' ? '' : number };
}

/** The names of the ordered tests, from whichever field tells them. */
export function testNames({ tests, testName }: Fields): string {
  if (Array.isArray(tests)) {
    const named = tests.map(test =>
      isRecord(test) ? asText(firstOf(test.testName, test.testCode, test.name)) : asText(test),
    );
    return named.filter(Boolean).join(', ');
  }
  return asText(firstOf(testName, tests));
}
