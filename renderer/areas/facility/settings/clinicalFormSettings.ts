import type { ClinicalFormSetting, ClinicalFormSummary } from '#areas/forms/services/clinicalFormsService';

export const FORM_SETTING_FIELDS = [
  'isEnabled',
  'localFormNumber',
  'letterheadName',
  'letterheadSubtitle',
  'addressOverride',
  'footerNote',
] as const;

/** What a facility decides about a built-in form; an empty text is the usual one. */
export interface FormChoice {
  isEnabled: boolean;
  localFormNumber: string;
  letterheadName: string;
  letterheadSubtitle: string;
  addressOverride: string;
  footerNote: string;
}
export type FormChoices = Readonly<Record<string, FormChoice>>;

/** What holds for each form; without a choice of its own the form is on where it usually is. */
export function formChoices(
  forms: readonly ClinicalFormSummary[],
  settings: readonly ClinicalFormSetting[],
): FormChoices {
  const choices = forms.map(({ formCode, defaultEnabled }): [string, FormChoice] => {
    const own = settings.find(each => each.formCode === formCode);
    return [
      formCode,
      {
        isEnabled: own?.isEnabled ?? defaultEnabled ?? false,
        localFormNumber: own?.localFormNumber ?? '',
        letterheadName: own?.letterheadName ?? '',
        letterheadSubtitle: own?.letterheadSubtitle ?? '',
        addressOverride: own?.addressOverride ?? '',
        footerNote: own?.footerNote ?? '',
      },
    ];
  });
  return Object.fromEntries(choices);
}

/** Only what differs is sent; an emptied text takes the usual one back. */
export function diffFormSetting(edited: FormChoice, saved: FormChoice): Partial<ClinicalFormSetting> {
  const changed = FORM_SETTING_FIELDS.filter(name => edited[name] !== saved[name]);
  return Object.fromEntries(changed.map(name => [name, edited[name] === '' ? null : edited[name]]));
}

export const changedForms = (edited: FormChoices, saved: FormChoices): string[] =>
  Object.keys(edited).filter(code => {
    const before = saved[code];
    return before && Object.keys(diffFormSetting(edited[code]!, before)).length > 0;
  });

/** By category, in the order in which each first occurs. */
export function formsByCategory(forms: readonly ClinicalFormSummary[]): [string, ClinicalFormSummary[]][] {
  const groups = new Map<string, ClinicalFormSummary[]>();
  for (const form of forms) {
    const category = form.category ?? '';
    groups.set(category, [...(groups.get(category) ?? []), form]);
  }
  return [...groups];
}
