/*
 * Brings complaints, symptoms and diagnoses from differently shaped lists into one option shape.
 * Entries pass through `toPickerOption` and are then made unique by the key form of their label;
 * the built-in lists below take the same path.
 */
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

/** A complaint, a symptom or a diagnosis that can be chosen. */
export interface PickerOption {
  id: string;
  label: string;
  code: string;
  icdCode?: string | null;
  codeSetKey?: string | null;
  secondaryCode?: string | null;
}

/** "Short of breath" is "short_of_breath". */
export const keyForm = (text: string): string => text.trim().toLowerCase().replace(/\s+/g, '_');

/** An entry of a server's list; `fallbackId` names one that has no name of its own. */
export function toPickerOption(entry: unknown, fallbackId: string): PickerOption {
  // Plain text serves as label, id and code at once. `fallbackId` is not used here: a blank text
  // gets an empty label, which `pickerOptions` drops.
  if (!isRecord(entry)) {
    const text = asText(entry).trim();
    return { id: keyForm(text), label: text, code: keyForm(text) };
  }
  const first = (...names: string[]) =>
    asText(firstOf(...names.map(name => asText((entry as Fields)[name]))));
  // Stands in for a missing id or code: "Malaria, unspecified" without either gets
  // "malaria,_unspecified" for both.
  const name = keyForm(first('name'));
  return {
    id: first('id', '_id', 'value', 'code') || name || fallbackId,
    label: first('label', 'name', 'displayName', 'display', 'description', 'value', 'text'),
    code: first('code', 'value') || name || fallbackId,
    icdCode: first('icdCode', 'icd_code', 'icd10Code') || null,
  };
}

/** Each once, and only what has a name. */
export function pickerOptions(list: readonly unknown[], prefix: string): PickerOption[] {
  const options = new Map<string, PickerOption>();
  for (const [index, entry] of list.entries()) {
    // The index counts dropped entries too, so a fallback id tells the position in the list as it
    // came.
    const option = toPickerOption(entry, `${prefix}-${index}`);
    const key = keyForm(option.label);
    // The first of two equal labels wins, and the map keeps the order of the list.
    if (key && !options.has(key)) options.set(key, option);
  }
  return [...options.values()];
}

/**
 * Splits at comma and space, so a name that contains a comma cannot be listed this way; the
 * diagnoses are given as objects.
 */
const words = (text: string) => text.split(', ');

export const COMPLAINT_CATEGORIES = pickerOptions(
  words('Fever, Pain, Respiratory, Digestive, Skin, Injury, Pregnancy, Urinary, Eyes and ears, Follow-up'),
  'cat',
);
export const SYMPTOMS = pickerOptions(
  words(
    'Cough, Shortness of breath, Chest pain, Headache, Abdominal pain, Vomiting, Diarrhoea, Back pain, Rash, Tiredness, Dizziness, Sore throat',
  ),
  'sym',
);
export const DIAGNOSES = pickerOptions(
  [
    { name: 'Malaria, unspecified', icdCode: 'B54' },
    { name: 'Pneumonia, unspecified', icdCode: 'J18.9' },
    { name: 'Essential hypertension', icdCode: 'I10' },
    { name: 'Type 2 diabetes mellitus', icdCode: 'E11.9' },
    { name: 'Gastroenteritis', icdCode: 'A09' },
    { name: 'Upper respiratory infection', icdCode: 'J06.9' },
  ],
  'diag',
);

/** The same word in two lists would be asked twice. */
export function withoutCategories(
  symptoms: readonly PickerOption[],
  categories: readonly PickerOption[],
): PickerOption[] {
  // Id and label both count, since either may match. The category "Pain" removes a symptom "Pain"
  // but leaves "Chest pain", whose key is `chest_pain`.
  const taken = new Set(categories.flatMap(({ id, label }) => [keyForm(id), keyForm(label)]));
  return symptoms.filter(({ id, label }) => !taken.has(keyForm(id)) && !taken.has(keyForm(label)));
}
