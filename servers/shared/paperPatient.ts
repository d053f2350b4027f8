import type {
  PaperDifference,
  PatientCheck,
  PossiblePatient,
  ReviewDraft,
  TemplateInstance,
} from '#areas/patients/services/documentReviewRecord';
import { parsePaperDate } from '#areas/patients/services/paperValues';
import { storedText } from '#areas/patients/services/patientRecord';
import { isAsOnRecord } from '#areas/patients/services/reviewRules';
import { matchOption, textOf } from '#areas/patients/services/templateRules';
import type { Call } from '../kit/routes';
import { isSameName } from '../kit/searchText';
import type { Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { templateOf } from '../sample/recognitionTemplates';
import { holdersOf, namesakesOfAnyAge } from './namesakes';

export type Details = Record<string, string>;

const detailsInstance = ({ instances }: ReviewDraft): TemplateInstance | undefined =>
  instances.find(({ templateCode, included }) => templateCode === 'PATIENT_DETAILS' && included);

/** The patient as the paper describes them, in the record's own forms of dates, choices and numbers. */
export function detailsOnPaper(draft: ReviewDraft): Details {
  const template = templateOf('PATIENT_DETAILS')!;
  const instance = detailsInstance(draft);
  const read = template.fields.flatMap(field => {
    const written = textOf(instance?.fields.find(({ code }) => code === field.code)).trim();
    const value =
      field.type === 'date'
        ? parsePaperDate(written)
        : field.type === 'choice'
          ? matchOption(field, written)
          : storedText(field.code, written);
    return value ? [[field.code, value]] : [];
  });
  return Object.fromEntries(read);
}

/** What the record says, in the words of the recognition's template. */
export const detailsOnRecord = (patient: Patient): Details =>
  Object.fromEntries(
    templateOf('PATIENT_DETAILS')!.fields.map(({ code, type }) => {
      const value = String(patient[code] ?? '');
      return [code, type === 'date' ? value.slice(0, 10) : value];
    }),
  );

const HARD = ['firstName', 'lastName', 'dateOfBirth', 'gender', 'nationalId'];

/** Dates are compared as the record keeps them, and told as people write them. */
const asWritten = (value: string) => value.replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$3/$2/$1');

/** What the paper says otherwise than the record. */
export const differencesOf = (paper: Details, record: Details) =>
  templateOf('PATIENT_DETAILS')!.fields.flatMap(field => {
    const { code, label } = field;
    const [onPaper, onRecord] = [paper[code], record[code]];
    if (!onPaper || !onRecord || isAsOnRecord(field, onRecord, onPaper)) return [];
    return [{ field: code, label, onPaper: asWritten(onPaper), onRecord: asWritten(onRecord) }];
  });

function differences(paper: Details, record: Details): { hard: PaperDifference[]; soft: PaperDifference[] } {
  const all = differencesOf(paper, record);
  return {
    hard: all.filter(({ field }) => HARD.includes(field)),
    soft: all.filter(({ field }) => !HARD.includes(field)),
  };
}

const briefOf = ({ _id, firstName, lastName, veltoId, dateOfBirth }: Patient): PossiblePatient => ({
  id: _id,
  firstName,
  lastName,
  mrn: veltoId,
  dateOfBirth,
});

/**
 * People who may be the one on the paper: the same number, the same day of birth and one of the names, or the whole name where
 * the record has no day of birth.
 */
function possibleDuplicates(call: Call, paper: Details): PossiblePatient[] {
  const patients = call.table<Patient>('patients');
  const isAlike = (patient: Patient) =>
    String(patient.dateOfBirth ?? '').slice(0, 10) === paper.dateOfBirth &&
    ['firstName', 'lastName'].some(name => isSameName(patient[name], paper[name]));
  const found = [
    ...(paper.nationalId ? holdersOf(call, paper.nationalId) : []),
    ...patients.all().filter(isAlike),
    ...namesakesOfAnyAge(call, paper),
  ];
  return [...new Map(found.map(each => [each._id, each])).values()].slice(0, 5).map(briefOf);
}

export function checkPatient(
  call: Call,
  draft: ReviewDraft,
  patient: (Patient & Row) | undefined,
): PatientCheck {
  const paper = detailsOnPaper(draft);
  if (!patient) return { patientChoice: 'new', possibleDuplicates: possibleDuplicates(call, paper) };
  const { hard, soft } = differences(paper, detailsOnRecord(patient));
  return {
    patientChoice: 'existing',
    patient: {
      ...briefOf(patient),
      dateOfBirth: String(patient.dateOfBirth ?? '').slice(0, 10),
      gender: patient.gender,
      village: patient.village as string | undefined,
      phoneLast4: String(patient.phoneNumber ?? '').slice(-4) || undefined,
    },
    identity: { matches: hard.length === 0, hard, soft },
    problem: patient.isDeceased ? 'This patient is recorded as deceased.' : undefined,
  };
}
