import { type PatientLike, patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import type { LabPerson } from '../../services/labPerson';

const PEOPLE_READ = /^(VEL|PAT|VID|VN)-/i;
const OF_GOVERNMENT = /^([a-z]{2,3}-)?(DL|ID|NAT|PASS|GOV|QLD)-/i;
const RECORD = /^FHIR-|^[0-9a-f]{8}-[0-9a-f-]{27}$|^[0-9a-f]{24}$/i;
const isInner = (id: string) => /^FHIR-/i.test(id) || /^[0-9a-f-]{36}$/.test(id);

/** A request, a sample or a result: whatever tells whose it is. */
export interface OfPerson {
  patient: LabPerson;
}

/** The number that people at the bench know; never a record's own identifier or that of a passport. */
function numberIn(ids: readonly string[], isRecordId: (id: string) => boolean): string | undefined {
  const isPlain = (id: string) => !isRecordId(id) && !OF_GOVERNMENT.test(id) && !/^\d+$/.test(id);
  return ids.find(id => PEOPLE_READ.test(id)) ?? ids.find(isPlain);
}

/** The identifier beside a patient's name on the home view: any is better than none. */
export function displayPatientId({ patient: { numbers } }: OfPerson): string {
  const [first = ''] = numbers;
  return numberIn(numbers, id => RECORD.test(id)) ?? (first && !RECORD.test(first) ? first : '—');
}

/** The same in the lists where samples are labelled: there a doubtful one is worse than none. */
export const displayRequestPatientId = ({ patient }: OfPerson): string =>
  numberIn(patient.numbers, isInner) ?? '—';

/** The hospital's numbers, which stand on wristbands and are what a ward reads out, where the laboratory has its own. */
export const hospitalNumbers = (of: OfPerson): string =>
  [...new Set(of.patient.numbers)]
    .filter(id => /^MRN/i.test(id) && id !== displayRequestPatientId(of))
    .join(' · ');

/** The laboratory's number with the hospital's. */
function patientNumbers(of: OfPerson): string {
  const number = displayRequestPatientId(of);
  return [number === '—' ? '' : number, hospitalNumbers(of)].filter(Boolean).join(' · ');
}

/** The patient of a request or sample, as labels, cards and reports show one. */
export function labPatient(of: OfPerson): PatientLike & { gender: string } {
  const { name, dateOfBirth, dateOfBirthEstimated, age, gender, isDeceased, deceasedDate } = of.patient;
  return {
    patientName: name,
    veltoId: patientNumbers(of),
    dateOfBirth,
    dateOfBirthEstimated,
    age,
    gender,
    ...(isDeceased && { isDeceased, deceasedDate }),
  };
}

/** The same for the narrow line of a list, where the hospital's number stands below. */
export function listedLabPatient(of: OfPerson): ReturnType<typeof labPatient> {
  const number = displayRequestPatientId(of);
  return { ...labPatient(of), veltoId: number === '—' ? '' : number };
}

/** "Mary Kila · VEL-100121 · 31 y", where a step is about somebody: two patients may share a name. */
export function labPatientInWords(of: OfPerson): string {
  const patient = listedLabPatient(of);
  return [patientName(patient), patientNumber(patient), patientAge(patient)].filter(Boolean).join(' · ');
}
