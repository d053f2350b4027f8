import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { readColumnBindings } from '#areas/forms/services/formRules';
import { isComaScore } from '#core/clinical/earlyWarning';
import { asksForBloodLoss, asksForFetalHeart, asksForLossInAll } from '#core/clinical/pregnancy';
import { asNumber, type Fields, inside, recordsIn } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { BUILT_IN_FORMS } from '../sample/formsBuiltIn';
import type { OwnForm } from '../sample/formsOwn';
import { observedIn, versionsOfEntry } from './formMoments';

const ASKS = {
  bloodLoss: asksForBloodLoss,
  lossInAll: asksForLossInAll,
  fetalHeart: (field: FormField) => asksForFetalHeart(field),
  comaScore: (field: FormField) => field.type === 'number' && isComaScore(field),
} as const;
type Asked = keyof typeof ASKS;

interface Question {
  code: string;
  asked: Asked;
  /** The repeating section whose rows hold its answers. */
  rowsIn?: string;
}

/** Definitions never change, and few of them ask for any of it. */
const known = new WeakMap<ClinicalFormDefinition, readonly Question[]>();

function questionsIn(definition: ClinicalFormDefinition): readonly Question[] {
  const before = known.get(definition);
  if (before) return before;
  const found = definition.fields.flatMap(field => {
    const beside = definition.fields.filter(({ section }) => section === field.section);
    const isRows = definition.sections.some(({ key, repeating }) => repeating && key === field.section);
    return (Object.keys(ASKS) as Asked[])
      .filter(asked => ASKS[asked](field, beside))
      .map(asked => ({ code: field.code, asked, ...(isRows && { rowsIn: field.section }) }));
  });
  known.set(definition, found);
  return found;
}

export interface FormNumbers {
  id: string;
  at: number;
  /** Of twins each has its own. */
  numbers: readonly number[];
}

const numbersOf = (questions: readonly Question[], answers: Fields) =>
  questions.flatMap(({ code }) => asNumber(answers[code]) ?? []);

/** The built-in sheets keep a record for each line. */
function inBuiltIn(call: Call, entry: Row, asked: Asked): FormNumbers[] {
  const form = BUILT_IN_FORMS.find(({ formCode }) => formCode === entry.formCode);
  const questions = form ? questionsIn(form).filter(each => each.asked === asked) : [];
  if (questions.length === 0) return [];
  const answers = { ...inside(entry.data), ...readColumnBindings(form, entry) };
  return [{ id: entry._id, at: observedIn(call, entry), numbers: numbersOf(questions, answers) }];
}

/**
 * A hospital's own forms keep the lines of a sheet in one entry, the newest last. A correction is an entry of its own: what stood
 * there before keeps its name, so that nobody hears of it anew, and a line that it adds is as old as the correction.
 */
function inOwn(call: Call, entry: Row, asked: Asked): FormNumbers[] {
  const form = call.table<OwnForm>('ehr:custom-forms').first('formCode', String(entry.formCode));
  const definition = form?.versions.find(({ version }) => version === entry.version);
  const questions = definition ? questionsIn(definition).filter(each => each.asked === asked) : [];
  if (questions.length === 0) return [];
  const data = inside(entry.data);
  const versions = versionsOfEntry(call, entry).reverse();
  const { _id: id, submittedAt } = versions[0]!;
  const alone = questions.filter(({ rowsIn }) => !rowsIn);
  const sheets = new Set(questions.flatMap(({ rowsIn }) => rowsIn ?? []));
  return [
    { id, at: Date.parse(String(submittedAt)), numbers: numbersOf(alone, data) },
    ...[...sheets].flatMap(key =>
      recordsIn(data[key]).map((row, place) => {
        const written = versions.find(each => recordsIn(inside(each.data)[key]).length > place);
        return {
          id: `${id} ${key} ${place}`,
          at: Date.parse(String(written?.amendedAt ?? submittedAt)) + place,
          numbers: numbersOf(
            questions.filter(({ rowsIn }) => rowsIn === key),
            row,
          ),
        };
      }),
    ),
  ];
}

/** What this hospital has written down of a patient in any form that asks for it, oldest first. */
export function numbersInForms(call: Call, patientId: string, asked: Asked): FormNumbers[] {
  const own = (table: string) =>
    call
      .table<Row>(`ehr:${table}`)
      .by('patientId' as '_id', patientId)
      .filter(({ facilityId }) => facilityId === call.facilityId);
  return [
    ...own('clinical-form-entries').flatMap(entry => inBuiltIn(call, entry, asked)),
    ...own('custom-form-entries')
      .filter(({ current, status }) => current !== false && status !== 'entered_in_error')
      .flatMap(entry => inOwn(call, entry, asked)),
  ]
    .filter(({ at, numbers }) => numbers.length > 0 && !Number.isNaN(at))
    .sort((a, b) => a.at - b.at);
}
