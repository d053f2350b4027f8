import { answerText, savedAnswerText } from '#areas/forms/services/answerText';
import { computeForm, scoresOf } from '#areas/forms/services/formComputation';
import type {
  ClinicalFormContext,
  ClinicalFormDefinition,
  FormAnswers,
  FormField,
} from '#areas/forms/services/formDefinition';
import {
  fieldsOfSection,
  isDisplayField,
  rowsAmong,
  validateFormValues,
  validateRows,
} from '#areas/forms/services/formRules';
import { isOutgrown } from '#core/clinical/doseLimits';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { isRecord } from '#core/kit/answers';
import { accountName } from '#servers/kit/accounts';
import { fileAnswer } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { letter } from './letter';
import { latestWeight, pregnancyNow, presentEncounter, readingsOf } from './patientNow';
import { visitAsRead } from './recordRows';

/** The stay or visit that a form is filled in for: the one named, else the present one. */
function encounterOf(call: Call, patientId: string, encounterId?: unknown): Encounter | undefined {
  const named = call.table<Encounter>('encounters').get(encounterId);
  return named?.patientId === patientId ? named : presentEncounter(call, patientId);
}

function ageDisplay(dateOfBirth: string): string {
  const months = Math.floor((Date.now() - Date.parse(dateOfBirth)) / 2_629_746_000);
  return months < 24 ? `${months} months` : `${Math.floor(months / 12)} years`;
}

/** What was measured and still holds at this age, with its day: doses and scores are worked out with it. */
function measuredOf(call: Call, patient: Patient) {
  const height = readingsOf(call, patient._id).findLast(({ kind }) => kind === 'height');
  const weight = latestWeight(call, patient._id);
  const found = {
    'vitals.weight': weight && { value: weight.kg, at: weight.at },
    'vitals.height': height && { value: height.value, at: height.recordedAt },
  };
  const ageDays = ageDaysOf(patient, todayOf(call)) ?? 0;
  const kept = Object.entries(found).filter(([, each]) => each && !isOutgrown(each.at, ageDays));
  return {
    values: Object.fromEntries(kept.map(([source, each]) => [source, each?.value])),
    days: Object.fromEntries(kept.map(([source, each]) => [source, each?.at])),
  };
}

/** What the record can fill in, by the names that the form builder offers. */
function prefillSources(measured: Fields, stay: Encounter | undefined): Fields {
  const diagnosis = stay && { system: 'icd10', code: stay.icdCode, display: stay.diagnosis };
  return {
    'vitals.weight': measured['vitals.weight'],
    'vitals.height': measured['vitals.height'],
    'encounter.reason': stay?.reasonForVisit,
    'encounter.diagnosis': diagnosis,
  };
}

/** Everything that the record knows about a form for one patient. */
export function formFacts(call: Call, patientId: string, encounterId?: unknown) {
  const patient = call.table<Patient>('patients').need(patientId);
  const stay = encounterOf(call, patientId, encounterId);
  const facility = call.table<{ name: string; address: string }>('facilities').get(call.facilityId);
  const isStay = stay?.type === 'IPD';
  const told = stay && visitAsRead(call, stay);
  const measured = measuredOf(call, patient);
  const pregnancy = pregnancyNow(call, patientId);
  return {
    patient,
    stay,
    context: {
      patient: {
        id: patient._id,
        fullName: patient.fullName,
        hospitalNumber: patient.mrn,
        gender: patient.gender,
        dateOfBirth: patient.dateOfBirth,
        ageDisplay: ageDisplay(patient.dateOfBirth),
      },
      admission: {
        id: isStay ? stay._id : null,
        wardName: stay?.ward ?? null,
        bedNumber: stay?.bedNumber ?? null,
        provisionalDiagnosis: told?.diagnosis ?? null,
      },
      letterhead: { name: facility?.name, address: facility?.address },
      core: {
        std_encounter_datetime: new Date().toISOString(),
        std_encounter_type: stay?.type ?? null,
        std_facility: facility?.name,
        std_recorded_by: accountName(call.user),
        std_recorded_by_role: call.user.roles[0],
      },
    } satisfies ClinicalFormContext,
    prefillBySource: prefillSources(measured.values, told),
    prefillDaysBySource: measured.days,
    isPregnant: pregnancy !== undefined && !pregnancy.bornAt,
  };
}

/** The record's values for the questions that name where theirs comes from. */
export const prefillOf = ({ fields }: ClinicalFormDefinition, sources: Fields): Fields =>
  Object.fromEntries(
    fields
      .map(({ code, prefill }) => [code, prefill && sources[prefill]] as const)
      .filter(([, value]) => value !== undefined && value !== null && value !== ''),
  );

/** Works an entry out as the page did, and says what is wrong with its answers. */
export function checkAnswers(
  definition: ClinicalFormDefinition,
  answers: FormAnswers,
  patient: Patient,
  /** When the patient was seen: a correction comes later, and they were not older then. */
  now = new Date(),
) {
  const worked = computeForm(definition, answers, { patientBirthDate: patient.dateOfBirth, now });
  const problems = validateFormValues(definition, worked.values, ({ code }) => worked.shown.has(code));
  const inRows = Object.entries(rowsAmong(definition, answers)).flatMap(([section, rows]) =>
    Object.entries(validateRows(fieldsOfSection(definition, section), rows)).flatMap(([place, wrong]) =>
      Object.values(wrong).map(message => ({
        field: section,
        message: `Row ${Number(place) + 1}: ${message}`,
      })),
    ),
  );
  return {
    issues: [...Object.entries(problems).map(([field, message]) => ({ field, message })), ...inRows],
    data: { ...answers, ...worked.computed },
    scores: scoresOf(definition, worked),
  };
}

/** What a file of many entries says to a question: a table in words, and each row's answer where its section repeats. */
export function answerInFile(field: FormField, data: FormAnswers): unknown {
  const { code, type, section = '' } = field;
  if (type === 'grid') return savedAnswerText(field, data[code]);
  const rows = data[section];
  return data[code] === undefined && Array.isArray(rows) && rows.every(isRecord)
    ? rows.map(row => row[code] ?? '')
    : data[code];
}

/** "2026-12-31 13:47" on the clock of whoever prints. */
export const timeThere = ({ query: { tz = 'UTC' } }: Pick<Call, 'query'>, moment: unknown): string => {
  const date = new Date(String(moment));
  return Number.isNaN(date.getTime()) ? '—' : date.toLocaleString('sv-SE', { timeZone: tz }).slice(0, 16);
};

/** A signed sheet and a draft must not look alike. */
export const signatureOf = (call: Pick<Call, 'query'>, entry: Fields): string =>
  entry.isSigned
    ? `Signed by ${String(entry.signedByName ?? entry.authorName ?? '')}, ${timeThere(call, entry.signedAt)}`
    : 'Not signed';

interface PrintedForm {
  definition: ClinicalFormDefinition;
  context: ClinicalFormContext;
  answers?: FormAnswers;
  /** When they were given. */
  recordedAt?: string;
  /** Notes or rows, where the sheet is made of them. */
  lines?: readonly string[];
  signature?: string;
  /** What the facility prints at the foot of this form. */
  foot?: string;
}

/** The filed sheet as a document; without answers one to fill in by hand. */
export async function printedForm(form: PrintedForm) {
  const { definition, context, answers, recordedAt, lines, signature, foot } = form;
  const { patient, admission, letterhead } = context;
  const issuedBy = [letterhead?.subtitle, letterhead?.address, letterhead?.localFormNumber];
  const head = [
    ...(letterhead?.subtitle || letterhead?.localFormNumber ? [issuedBy.filter(Boolean).join(' · ')] : []),
    `Patient's name: ${patient?.fullName}`,
    `Hospital number: ${patient?.hospitalNumber} · ${patient?.gender}, ${patient?.ageDisplay}`,
    `Ward: ${admission?.wardName ?? '—'} · Bed: ${admission?.bedNumber ?? '—'}`,
  ];
  const filled =
    answers &&
    computeForm(definition, answers, {
      patientBirthDate: patient?.dateOfBirth,
      now: recordedAt ? new Date(recordedAt) : undefined,
    });
  const sections = definition.sections.map(({ key, title, repeating }) => {
    const fields = fieldsOfSection(definition, key).filter(
      // What somebody answered before the question went away again is no longer said.
      field => !isDisplayField(field) && (!filled || repeating || filled.shown.has(field.code)),
    );
    const observed = repeating && answers?.[key];
    if (Array.isArray(observed)) {
      const lineOf = (row: Fields) =>
        fields.map(field => `${field.label}: ${answerText(field, row[field.code]) || '—'}`).join(', ');
      return [title, observed.map(lineOf)] as const;
    }
    const rows = fields.map(field => {
      const { code, label } = field;
      const saved = filled && { band: filled.bands[code], signature };
      return `${label}: ${saved ? savedAnswerText(field, filled.values[code], saved) || '—' : '_'.repeat(40)}`;
    });
    return [title, rows] as const;
  });
  const bytes = await letter(`${letterhead?.name}: ${definition.formName}`, [
    ['Patient Identification Reference', head],
    ...(lines ? [['Entries', lines] as const] : sections),
    ...(signature ? [['Signature', [signature]] as const] : []),
    ...(foot ? [['Note', [foot]] as const] : []),
  ]);
  return fileAnswer(bytes, 'application/pdf', `${definition.formCode.toLowerCase()}.pdf`);
}
