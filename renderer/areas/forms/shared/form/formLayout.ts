import { isEmptyValue } from '#core/kit/answers';
import type {
  ClinicalFormDefinition,
  FormAnswers,
  FormField,
  FormSection,
} from '../../services/formDefinition';
import { answerOf, DERIVED_FIELD_CODES, fieldsOfSection, takesAnswer } from '../../services/formRules';

export interface LaidSection {
  section: FormSection;
  fields: readonly FormField[];
  /** Only facts of the record: shown in one line. */
  isRecord: boolean;
}

/** The form's head says who the patient is. */
const HEAD_SECTION = 'patient_identification';

export const fieldLabel = ({ label, unit }: FormField): string => (unit ? `${label} (${unit})` : label);

export const isDerived = ({ binding }: FormField): boolean => binding?.kind === 'derived';

/** The sections that are drawn, with their questions in order. */
export function laidOut(definition: ClinicalFormDefinition): LaidSection[] {
  return definition.sections
    .filter(({ key }) => key !== HEAD_SECTION)
    .map(section => {
      const fields = fieldsOfSection(definition, section.key).filter(
        ({ code }) => !DERIVED_FIELD_CODES.includes(code),
      );
      return { section, fields, isRecord: fields.every(isDerived) };
    })
    .filter(({ fields }) => fields.length > 0);
}

/** Without those that ask nothing, as long as nobody gives the answer that their questions follow. */
export const withQuestions = (sections: readonly LaidSection[], shown: ReadonlySet<string>) =>
  sections.filter(
    ({ section, fields }) => section.repeating || section.note || fields.some(({ code }) => shown.has(code)),
  );

/** More than fits into a window. */
const IN_SIGHT = 30;

/** Those that somebody sees when the form opens. */
export function firstSections(sections: readonly LaidSection[]): readonly LaidSection[] {
  let count = 0;
  const end = sections.findIndex(({ fields }) => {
    count += fields.length;
    return count >= IN_SIGHT;
  });
  return end < 0 ? sections : sections.slice(0, end + 1);
}

/** Questions that appear because of another answer stand together, behind a line. */
export function followGroups(fields: readonly FormField[]): { follows: boolean; fields: FormField[] }[] {
  const groups: { follows: boolean; fields: FormField[] }[] = [];
  for (const field of fields) {
    const follows = Boolean(field.conditional);
    const last = groups.at(-1);
    if (last?.follows === follows) last.fields.push(field);
    else groups.push({ follows, fields: [field] });
  }
  return groups;
}

export interface SectionState {
  key: string;
  title: string;
  /** Required questions that have no answer yet. */
  left: number;
  isAnswered: boolean;
}

export function sectionStates(
  sections: readonly LaidSection[],
  answers: FormAnswers,
  shown: ReadonlySet<string>,
): SectionState[] {
  return sections
    .filter(({ isRecord }) => !isRecord)
    .map(({ section, fields }) => {
      const asked = section.repeating
        ? []
        : fields.filter(field => takesAnswer(field) && !isDerived(field) && shown.has(field.code));
      const isEmpty = ({ code }: FormField) => isEmptyValue(answerOf(answers, code));
      return {
        key: section.key,
        title: section.title,
        left: asked.filter(field => field.required && isEmpty(field)).length,
        isAnswered: asked.some(field => !isEmpty(field)),
      };
    });
}

/** How much room an answer needs. */
export function widthOf(field: FormField): 'short' | 'day' | 'moment' | 'middle' | 'whole' {
  const { type, wide, options = [], unit } = field;
  if (wide || ['textarea', 'grid', 'heading', 'static_text', 'safety_note', 'score'].includes(type))
    return 'whole';
  if (type === 'multiselect' || (type === 'checkbox' && options.length > 0)) return 'whole';
  if (type === 'date') return 'day';
  if (type === 'datetime') return 'moment';
  if (['number', 'time', 'calculated'].includes(type) || unit) return 'short';
  return 'middle';
}

const MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d/;

export const isMoment = (value: unknown): value is string =>
  typeof value === 'string' && MOMENT.test(value) && !Number.isNaN(Date.parse(value));

const asList = (value: unknown) => (Array.isArray(value) ? value : [value]);

/** Whether two answers say the same: an emptied box is as good as one that was never touched. */
const isSame = (a: unknown, b: unknown): boolean =>
  Object.is(a, b) ||
  (isEmptyValue(a) && isEmptyValue(b)) ||
  (typeof a === 'object' && JSON.stringify(asList(a)) === JSON.stringify(asList(b)));

export function haveChanged(before: FormAnswers, after: FormAnswers): boolean {
  if (before === after) return false;
  const codes = new Set([...Object.keys(before), ...Object.keys(after)]);
  for (const code of codes) if (!isSame(answerOf(before, code), answerOf(after, code))) return true;
  return false;
}
