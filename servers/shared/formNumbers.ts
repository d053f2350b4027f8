import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { readColumnBindings } from '#areas/forms/services/formRules';
import { asksForAllergies } from '#core/clinical/allergiesInForms';
import { asksForConsciousness, isComaScore, isOfBefore } from '#core/clinical/consciousness';
import { isOfOther } from '#core/clinical/motherAndChild';
import { asksForBloodLoss, asksForFetalHeart, asksForLossInAll } from '#core/clinical/pregnancy';
import { asksForSelfHarm } from '#core/clinical/selfHarm';
import { asksForVital } from '#core/clinical/vitalsInForms';
import { asNumber, asText, type Fields, inside, recordsIn } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { BUILT_IN_FORMS } from '../sample/formsBuiltIn';
import type { OwnForm } from '../sample/formsOwn';
import type { Patient } from '../sample/patients';
import { changesOf, lineTime, observedIn, versionsOfEntry } from './formMoments';

const ASKS = {
  bloodLoss: asksForBloodLoss,
  lossInAll: asksForLossInAll,
  fetalHeart: (field: FormField) => asksForFetalHeart(field),
  comaScore: (field: FormField, _: readonly FormField[], section = '') =>
    ['number', 'text'].includes(field.type) && isComaScore(field) && !isOfBefore(section),
  consciousness: (field: FormField, _: readonly FormField[], section = '') =>
    asksForConsciousness(field) && !isOfBefore(section),
  vitals: (field: FormField, beside: readonly FormField[], section = '') =>
    asksForVital(field, section, beside),
  /** They are told in the words of the answer, also to those who may not read a sensitive one. */
  allergies: (field: FormField, beside: readonly FormField[], section = '') =>
    !field.sensitive && asksForAllergies(field, beside, section),
  selfHarm: (field: FormField, _: readonly FormField[], section = '') => asksForSelfHarm(field, section),
} as const;
type Asked = keyof typeof ASKS;

const ADULT = 18;
/** No newborn has them: they are its mother's, wherever she is asked. */
const OF_MOTHERS: readonly Asked[] = ['bloodLoss', 'lossInAll', 'fetalHeart', 'selfHarm'];

interface Question {
  field: FormField;
  asked: Asked;
  /** The title of the section, and of the table, in which it stands. */
  part: string;
  /** The repeating section, or the table, whose rows hold its answers. */
  rowsIn?: string;
}

/** Definitions never change, and few of them ask for any of it. */
const known = new WeakMap<ClinicalFormDefinition, readonly Question[]>();

function questionsIn(definition: ClinicalFormDefinition): readonly Question[] {
  const before = known.get(definition);
  if (before) return before;
  const asking = (fields: readonly FormField[], title: string, rowsIn?: string): Question[] =>
    fields.flatMap(field =>
      (Object.keys(ASKS) as Asked[])
        .filter(asked => ASKS[asked](field, fields, title))
        .map(asked => ({ field, asked, part: title, ...(rowsIn && { rowsIn }) })),
    );
  const found = [...new Set(definition.fields.map(({ section }) => section))].flatMap(part => {
    const { title = '', repeating } = definition.sections.find(({ key }) => key === part) ?? {};
    const fields = definition.fields.filter(({ section }) => section === part);
    const tables = fields.flatMap(({ code, label, columns = [] }) =>
      asking(columns, `${title} ${label}`, code),
    );
    return [...asking(fields, title, repeating ? part : undefined), ...tables];
  });
  known.set(definition, found);
  return found;
}

export interface FoundInForm<Answer> {
  id: string;
  at: number;
  /** Whoever asks again later may correct the same form. */
  writtenAt: () => number;
  /** Of twins each has its own. */
  answers: readonly Answer[];
}

type Read<Answer> = (answer: unknown, field: FormField) => Answer | undefined;

interface Search<Answer> {
  asked: Asked;
  read: Read<Answer>;
}

const answersTo = <Answer>(questions: readonly Question[], given: Fields, read: Read<Answer>): Answer[] =>
  questions.flatMap(({ field }) => read(given[field.code], field) ?? []);

/** What an entry of a built-in form answers, by the questions' codes. */
export const answersOfBuiltIn = (entry: Row): Fields => ({
  ...inside(entry.data),
  ...readColumnBindings(
    BUILT_IN_FORMS.find(({ formCode }) => formCode === entry.formCode),
    entry,
  ),
});

/** The built-in sheets keep a record for each line. */
function inBuiltIn<Answer>(call: Call, entry: Row, { asked, read }: Search<Answer>): FoundInForm<Answer>[] {
  const form = BUILT_IN_FORMS.find(({ formCode }) => formCode === entry.formCode);
  const questions = form ? questionsIn(form).filter(each => each.asked === asked) : [];
  if (questions.length === 0) return [];
  const answers = answersTo(questions, answersOfBuiltIn(entry), read);
  const codes = questions.map(({ field }) => field.code);
  const at = observedIn(call, entry, codes);
  return [
    { id: entry._id, at, writtenAt: () => Math.max(at, ...changesOf(call, entry._id, codes)), answers },
  ];
}

/** On the record of a mother stands how her newborn is as well, and the other way round. */
function isOfPatient(call: Call, entry: Row, { asked, field, part }: Question): boolean {
  const years = ageOf(call.table<Patient>('ehr:patients').get(entry.patientId)?.dateOfBirth) ?? ADULT;
  if (years >= 12 && OF_MOTHERS.includes(asked)) return true;
  const told = [field.label, part, asText(entry.formName)].map(name => isOfOther(name, years));
  return !told.find(each => each !== undefined);
}

/**
 * A hospital's own forms keep the lines of a sheet in one entry, the newest last. A correction is an entry of its own: what stood
 * there before keeps its name, so that nobody hears of it anew, and a line that it adds is as old as the correction.
 */
function inOwn<Answer>(call: Call, entry: Row, { asked, read }: Search<Answer>): FoundInForm<Answer>[] {
  const form = call.table<OwnForm>('ehr:custom-forms').first('formCode', String(entry.formCode));
  const definition = form?.versions.find(({ version }) => version === entry.version);
  const questions = (definition ? questionsIn(definition) : []).filter(
    each => each.asked === asked && isOfPatient(call, entry, each),
  );
  if (questions.length === 0) return [];
  const data = inside(entry.data);
  const versions = versionsOfEntry(call, entry).reverse();
  const { _id: id, submittedAt } = versions[0]!;
  /** A correction of something else, or another line, repeats the answers that stood there. */
  const said = (at: number, answersIn: (given: Fields) => Answer[]) => {
    const writtenAt = () => {
      const all = versions.map(each => JSON.stringify(answersIn(inside(each.data))));
      const { amendedAt } = versions[all.findLastIndex((each, place) => each !== all[place - 1])]!;
      return Date.parse(String(amendedAt)) || at;
    };
    return { at, writtenAt, answers: answersIn(data) };
  };
  const alone = questions.filter(({ rowsIn }) => !rowsIn);
  const sheets = new Set(questions.flatMap(({ rowsIn }) => rowsIn ?? []));
  return [
    { id, ...said(Date.parse(String(submittedAt)), given => answersTo(alone, given, read)) },
    ...[...sheets].flatMap(key => {
      const lines = versions.map(each => recordsIn(inside(each.data)[key]).length);
      const columns = questions.filter(({ rowsIn }) => rowsIn === key);
      const { fields = [] } = definition ?? {};
      const beside = fields.find(({ code }) => code === key)?.columns;
      const all = beside ?? fields.filter(({ section }) => section === key);
      return recordsIn(data[key]).map((line, place) => {
        const written = versions[lines.findIndex(count => count > place)];
        const at = lineTime(call, all, line, Date.parse(String(written?.amendedAt ?? submittedAt))) + place;
        return {
          id: `${id} ${key} ${place}`,
          ...said(at, given => answersTo(columns, inside(recordsIn(given[key])[place]), read)),
        };
      });
    }),
  ];
}

export const answersInOwnForms = <Answer>(
  call: Call,
  patientId: string,
  search: Search<Answer>,
): FoundInForm<Answer>[] =>
  call
    .table<Row>('ehr:custom-form-entries')
    .by('patientId' as '_id', patientId)
    .filter(
      ({ facilityId, current, status }) =>
        facilityId === call.facilityId && current !== false && status !== 'entered_in_error',
    )
    .flatMap(entry => inOwn(call, entry, search))
    .filter(({ at, answers }) => answers.length > 0 && !Number.isNaN(at));

/** What this hospital has written down of a patient in any form that asks for it, oldest first. */
export function answersInForms<Answer>(
  call: Call,
  patientId: string,
  search: Search<Answer>,
): FoundInForm<Answer>[] {
  const inForms = call
    .table<Row>('ehr:clinical-form-entries')
    .by('patientId' as '_id', patientId)
    .filter(({ facilityId }) => facilityId === call.facilityId)
    .flatMap(entry => inBuiltIn(call, entry, search))
    .filter(({ at, answers }) => answers.length > 0 && !Number.isNaN(at));
  return [...inForms, ...answersInOwnForms(call, patientId, search)].sort((a, b) => a.at - b.at);
}

export const numbersInForms = (call: Call, patientId: string, asked: Asked): FoundInForm<number>[] =>
  answersInForms(call, patientId, { asked, read: asNumber });
