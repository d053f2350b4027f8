import type { FieldOption, FormField, FormSection } from '#areas/forms/services/formDefinition';

type More = Partial<FormField>;

/** "0 None, 15 Crutches": the words of a choice, with its points where it has any. */
export function choices(text: string): FieldOption[] {
  return text.split(/,\s*/).map(each => {
    const [, weight, label = ''] = /^(?:(\d+) )?(.+)$/.exec(each) ?? [];
    const value = label.toLowerCase().replace(/[^a-z0-9]+/g, '_');
    return { value, label, ...(weight !== undefined && { weight: Number(weight) }) };
  });
}

export const question = (code: string, label: string, type: string, more: More = {}): FormField => ({
  code,
  label,
  type,
  ...more,
});

export const choice = (code: string, label: string, options: string, more: More = {}): FormField =>
  question(code, label, 'radio', { options: choices(options), ...more });

/** Sections with their questions, as a definition keeps them. */
export function formParts(parts: readonly [section: FormSection, fields: readonly FormField[]][]) {
  return {
    sections: parts.map(([section]) => section),
    fields: parts.flatMap(([{ key }, fields]) =>
      fields.map((field, place) => ({ ...field, section: key, order: place + 1 })),
    ),
  };
}

/** What the record fills in by itself at the head of every own form. */
export const RECORD_CORE: [FormSection, FormField[]] = [
  { key: 'std_form_core', title: 'Record details', locked: true },
  (
    [
      ['std_encounter_datetime', 'Date and time'],
      ['std_recorded_by', 'Recorded by'],
      ['std_encounter_type', 'Visit'],
      ['std_facility', 'Facility'],
    ] as const
  ).map(([source, label]) =>
    question(source, label, 'text', { locked: true, binding: { kind: 'derived', source, readOnly: true } }),
  ),
];
