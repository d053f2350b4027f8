import { PRESET_EXCLUDED_SECTIONS, SHARED_HISTORY_SECTIONS } from '#areas/referrals/services/historyScope';
import type { Call } from '#servers/kit/routes';
import { isSameName } from '#servers/kit/searchText';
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

/** What a hospital may keep back; the summary for safety always goes along, and body maps only where somebody ticks them. */
export const SECTIONS = Object.fromEntries(
  Object.entries(SHARED_HISTORY_SECTIONS).filter(
    ([key]) => key !== 'safety_summary' && !PRESET_EXCLUDED_SECTIONS.includes(key),
  ),
);

export const SENSITIVE: [category: string, words: string, codes: RegExp][] = [
  ['substance_use', 'substance use', /^F1/],
  ['mental_health', 'mental health', /^F/],
  [
    'hiv_sti',
    'HIV and sexually transmitted infections',
    // Also in pregnancy, in dementia, and where somebody is only tested or counselled.
    /^(B2[0-4]|A5\d|A6[0-4]|Z21|R75|O98\.?[1237]|F02\.?4|Z11\.?4|Z20\.?6|Z22\.?4|Z71\.?7)/,
  ],
  ['reproductive', 'reproductive health', /^(O|N9[67]|Z3)/],
  ['gbv', 'gender-based violence', /^(T74|Y0[4-7])/],
  ['genetic', 'genetic information', /^(Q9|Z15|D57)/],
];

/** Medicines against HIV tell as much as the diagnosis. */
const ANTIRETROVIRALS =
  /antiretroviral|tenofovir|lamivudine|emtricitabine|abacavir|zidovudine|stavudine|nevirapine|efavirenz|tegravir|navir|\b(TLD|TDF|3TC|DTG|AZT|truvada)\b/i;
export const isAntiretroviral = (text: string): boolean => ANTIRETROVIRALS.test(text);

/** As they are written: hives are a rash, and an ear clinic writes of hearing aids, both in capitals, too. */
const SHORT =
  /\b((PL)?HIV(?![a-z]|ES\b)|[Hh]iv\b|PLWHA?\b|ARVs?\b|HAART\b|PrEP\b|[Oo]n ART\b|(?<!(HEARING|WALKING|MOBILITY) )AIDS\b)/;
const LONG =
  /\b(CD4\b|p24\b|(?<!\b(hep\w*|h[bc]v|cmv|ebv)\b.{0,9})viral load|VDRL|RPR|TPHA|TPPA|treponem|syphili|chlamydia|gonorrh|gonococc|CT\/NG|trichomon|chancroid|donovanosis|genital (herpes|wart|ulcer)|urethral (swab|discharge)|immunodeficiency virus|retroviral)/i;
/** Whether words are about HIV or another sexually transmitted infection: an illness, or a test for it. */
export const namesSexualHealth = (text: string): boolean => SHORT.test(text) || LONG.test(text);

const CODES = SENSITIVE.find(([kind]) => kind === 'hiv_sti')![2];
const LONG_OR_MEDICINE = new RegExp(`${LONG.source}|${ANTIRETROVIRALS.source}`, 'i');
/** Whether any of all that is below may hold for a text. Most texts of an answer are done with this one look. */
export const mayTellOfSexualHealth = (text: string): boolean =>
  SHORT.test(text) || LONG_OR_MEDICINE.test(text) || CODES.test(text);

/** What of a line of a record says what it is about. */
const SAYS =
  'testCode testName medicationName name diagnosis condition reasonForVisit formName fileName studyDescription clinicalIndication procedureNameSnapshot'.split(
    ' ',
  );
export function tellsOfSexualHealth(row: Fields): boolean {
  const text = SAYS.map(name => row[name]).join(' ');
  return namesSexualHealth(text) || isAntiretroviral(text);
}

export const isCodeOfSexualHealth = (icdCode: string): boolean => CODES.test(icdCode);

/** A visit or a stay whose diagnosis, or the reason for it, is HIV or another sexually transmitted infection. */
export const isOfSexualHealth = ({ icdCode, diagnosis, reasonForVisit }: Fields): boolean =>
  isCodeOfSexualHealth(String(icdCode ?? '')) || tellsOfSexualHealth({ diagnosis, reasonForVisit });

/** Of which sensitive kind a line of a record is: by its diagnosis, by what was tested or taken, or by whose clinic it is of. */
export function sensitiveKind(call: Call, row: Fields): (typeof SENSITIVE)[number] | undefined {
  const { icdCode, departmentId, department } = row;
  const coded = SENSITIVE.find(([, , codes]) => codes.test(String(icdCode ?? '')));
  if (coded) return coded;
  const departments = call.table<{ name: string; confidential?: boolean }>('ehr:departments');
  const clinic =
    departments.get(departmentId) ?? departments.all().find(({ name }) => isSameName(name, department));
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
  return [...usual, ...asked.filter(each => PRESET_EXCLUDED_SECTIONS.includes(each))];
}
