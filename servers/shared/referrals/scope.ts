import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { readsSexualHealth } from '../carers';

/** How much of a record is shared, as clients ask for it. */
export interface Scope {
  preset: string;
  sections?: string[];
  window?: { from?: string | null; to?: string | null };
  includeSensitive?: string[];
  liveUpdates?: boolean;
  onwardSharing?: boolean;
}

const DAY = 86_400_000;
const DAYS: Record<string, number> = { minimum: 0, episode: 30, recent: 365 };

export const SECTIONS: Record<string, string> = {
  encounters: 'Visits',
  admissions: 'Admissions',
  medications: 'Past medicines',
  labs: 'Lab results',
  imaging: 'Imaging',
  procedures: 'Procedures',
  vitals: 'Vital signs',
  immunizations: 'Immunisations',
  maternal: 'Pregnancy / ANC',
  documents: 'Documents',
  clinical_forms: 'Clinical forms',
  department_records: 'Programme records',
};

export const SENSITIVE: [category: string, words: string, codes: RegExp][] = [
  ['substance_use', 'substance use', /^F1/],
  ['mental_health', 'mental health', /^F/],
  ['hiv_sti', 'HIV and sexually transmitted infections', /^(B2[0-4]|A5[0-9]|A6[0-4]|Z21)/],
  ['reproductive', 'reproductive health', /^(O|N9[67]|Z3)/],
  ['gbv', 'gender-based violence', /^(T74|Y0[4-7])/],
  ['genetic', 'genetic information', /^(Q9|Z15|D57)/],
];

/** Tests and medicines that tell as much as the diagnosis. */
const SEXUAL_HEALTH =
  /\b(HIV|CD4|VDRL|RPR|TPHA|syphilis|chlamydia|gonorrh|gonococc|human immunodeficiency)|tenofovir|lamivudine|abacavir|zidovudine|nevirapine|dolutegravir|efavirenz|lopinavir|atazanavir/i;

export const tellsOfSexualHealth = ({ testCode, testName, medicationName, name }: Fields): boolean =>
  SEXUAL_HEALTH.test([testCode, testName, medicationName, name].join(' '));

/** In capitals: an ear clinic writes of hearing aids. */
const AIDS = /\bAIDS\b/;

/** A visit or a stay whose diagnosis, or the reason for it, is HIV or another sexually transmitted infection. */
export function isOfSexualHealth({ icdCode, diagnosis, reasonForVisit }: Fields): boolean {
  const words = `${String(diagnosis)} ${String(reasonForVisit)}`;
  const isCode = ([kind, , codes]: (typeof SENSITIVE)[number]) =>
    kind === 'hiv_sti' && codes.test(String(icdCode ?? ''));
  return SENSITIVE.some(isCode) || SEXUAL_HEALTH.test(words) || AIDS.test(words);
}

/** Of which sensitive kind a line of a record is: by its diagnosis, by what was tested or taken, or by whose clinic it is of. */
export function sensitiveKind(call: Call, row: Fields): (typeof SENSITIVE)[number] | undefined {
  const { icdCode, departmentId, department } = row;
  const coded = SENSITIVE.find(([, , codes]) => codes.test(String(icdCode ?? '')));
  if (coded) return coded;
  const departments = call.table<{ name: string; confidential?: boolean }>('ehr:departments');
  const clinic = departments.get(departmentId) ?? departments.first('name', department ?? '');
  if (!clinic?.confidential && !tellsOfSexualHealth(row)) return undefined;
  return SENSITIVE.find(([category]) => category === 'hiv_sti');
}

/** Those who treat the patient decide whether HIV and the like go along: asking for it, nobody else gets to read it. */
export const categoriesFor = (call: Call, asked: readonly string[] = []): string[] =>
  asked.filter(category => category !== 'hiv_sti' || readsSexualHealth(call));

/** From when to when a scope reaches. */
export function spanOf({ preset, window }: Scope): { since: string; until: string } {
  const days = DAYS[preset];
  const since = window?.from ?? (days === undefined ? '' : new Date(Date.now() - days * DAY).toISOString());
  return { since, until: window?.to ? `${window.to}~` : '~' };
}

/** The sections of a record that a scope holds, beside the summary that everybody needs for safety. */
export function sectionsOf({ preset, sections: asked = [] }: Scope): string[] {
  if (preset === 'custom') return asked;
  const usual = preset === 'minimum' ? [] : Object.keys(SECTIONS);
  return [...usual, ...asked.filter(each => each === 'body_maps')];
}
