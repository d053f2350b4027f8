import type { LevelScheme, SchemeLevel, SchemePreview } from '#core/access/policyRecords';
import { twoDigits } from '#core/kit/words';
import type { AdminScope } from '../services/platformAdmins';
import type { CountryRecord } from '../vocabulary';

/** What each view of the console is given to tell what failed and what is done. */
export interface ConsoleBanners {
  setError: (text: string) => void;
  setNotice: (text: string) => void;
}

export const NO_SCOPE: AdminScope = { global: false, countries: [] };

export const governsCountry = ({ global, countries }: AdminScope, code: string): boolean =>
  global || countries.includes(code);

/** The countries that somebody may choose. */
export const governedCountries = (countries: readonly CountryRecord[], scope: AdminScope): CountryRecord[] =>
  countries.filter(({ code }) => governsCountry(scope, code));

export const plural = (count: number, one: string, many = `${one}s`): string => (count === 1 ? one : many);

interface NamedLevel {
  levelScheme?: string;
  serviceLevel?: string | number;
  levelLabel?: string;
}

/** "District hospital"; without a label "PNG_NHSS 4", without a scheme "No level". */
export function levelName({ levelScheme, serviceLevel, levelLabel }: NamedLevel): string {
  if (levelLabel) return levelLabel;
  return levelScheme ? `${levelScheme} ${serviceLevel ?? ''}`.trim() : 'No level';
}

// --- which schemes a facility may be given ---

export interface SchemeOption {
  value: string;
  label: string;
  disabled: boolean;
}

const schemeText = ({ name, countryCode }: LevelScheme) => (countryCode ? `${name} (${countryCode})` : name);

function whyNot({ countryCode }: LevelScheme, scope: AdminScope, facilityCountry: string): string {
  if (!countryCode) return '';
  if (facilityCountry && facilityCountry !== countryCode) return `facility is in ${facilityCountry}`;
  return governsCountry(scope, countryCode) ? '' : 'outside your countries';
}

/** The schemes of a picker for one facility; those that don't fit say why. */
export function SchemeOptionGroups(
  schemes: readonly LevelScheme[],
  scope: AdminScope,
  facility: { countryCode: string },
): { group: string; items: SchemeOption[] }[] {
  const own = facility.countryCode;
  const optionsOf = (fits: (scheme: LevelScheme) => boolean): SchemeOption[] =>
    schemes.filter(fits).map(scheme => {
      const reason = whyNot(scheme, scope, own);
      const label = reason ? `${schemeText(scheme)} — ${reason}` : schemeText(scheme);
      return { value: scheme.schemeCode, label, disabled: reason !== '' };
    });
  const isOwn = ({ countryCode }: LevelScheme) => own !== '' && countryCode === own;
  return [
    { group: 'Any country', items: optionsOf(({ countryCode }) => !countryCode) },
    { group: `This facility's country (${own})`, items: optionsOf(isOwn) },
    {
      group: own ? 'Other countries' : 'Country schemes',
      items: optionsOf(scheme => scheme.countryCode !== '' && !isOwn(scheme)),
    },
  ].filter(({ items }) => items.length > 0);
}

// --- building a scheme ---

/** A level as it is typed: the number may be empty meanwhile. */
export interface DraftLevel {
  key: string;
  levelValue: number | '';
  levelCode: string;
  label: string;
  canonicalTier: number;
}

export interface SchemeDraft {
  schemeCode: string;
  name: string;
  countryCode: string;
  isActive: boolean;
  levels: readonly DraftLevel[];
}

let made = 0;
export const newSchemeLevel = (levelValue: number, canonicalTier = 1): DraftLevel => ({
  // A draft may outlive this page: no key of it is given twice.
  key: `new ${Date.now()} ${++made}`,
  levelValue,
  levelCode: '',
  label: '',
  canonicalTier,
});

const draftLevel = ({ levelValue, levelCode, label, canonicalTier }: SchemeLevel): DraftLevel => ({
  ...newSchemeLevel(levelValue ?? 0, canonicalTier ?? 1),
  key: `level ${levelValue}`,
  levelCode,
  label,
});

export const schemeDraft = (scheme: LevelScheme): SchemeDraft => ({
  schemeCode: scheme.schemeCode,
  name: scheme.name,
  countryCode: scheme.countryCode,
  isActive: scheme.isActive,
  levels: scheme.levels.map(draftLevel),
});

/** Whoever governs only some countries makes schemes for them alone. */
export const emptyScheme = ({ global, countries }: AdminScope): SchemeDraft => ({
  schemeCode: '',
  name: '',
  countryCode: global ? '' : (countries[0] ?? ''),
  isActive: false,
  levels: [newSchemeLevel(1)],
});

export const typedSchemeCode = (text: string): string => text.toUpperCase().replace(/[^A-Z0-9_]/g, '');

/** One above the highest number, and one tier above the last level. */
export function nextSchemeLevel(levels: readonly DraftLevel[]): DraftLevel {
  const highest = Math.max(0, ...levels.map(({ levelValue }) => Number(levelValue) || 0));
  const last = levels.at(-1);
  return newSchemeLevel(highest + 1, last ? Math.min(7, last.canonicalTier + 1) : 1);
}

/** The levels of a draft as two people compare them. */
export const levelsText = ({ levels }: SchemeDraft): string =>
  levels
    .map(({ levelValue, label, canonicalTier }) => `${levelValue} ${label} (tier ${canonicalTier})`)
    .join(', ');

/** What is sent of a scheme; its code stands in the address, or beside it for a new one. */
export const schemeBody = ({ name, countryCode, isActive, levels }: SchemeDraft) => ({
  name: name.trim(),
  countryCode: countryCode || null,
  isActive,
  levels: levels.map(({ levelValue, levelCode, label, canonicalTier }) => ({
    levelValue: levelValue === '' ? null : levelValue,
    levelCode: levelCode.trim(),
    label: label.trim(),
    canonicalTier,
  })),
});

/** What the notice says after a save. */
export function savedSchemeText({ name, schemeCode, isActive }: SchemeDraft, isNew: boolean, moved: number) {
  const said = `${name.trim()} (${schemeCode}) ${isNew ? 'created' : 'saved'}`;
  const idle = isActive ? '' : ' — inactive, so not assignable yet';
  return `${said}${idle}${moved > 0 ? `; ${moved} ${plural(moved, 'facility', 'facilities')} moved tier` : ''}.`;
}

/** "1 level added · Level 4 moves from tier 4 to tier 3" */
export function schemeChangeLine({ added, removed, renamed, retiered }: SchemePreview): string {
  const parts = [
    added > 0 && `${added} level(s) added`,
    removed > 0 && `${removed} level(s) removed`,
    renamed > 0 && `${renamed} level(s) renamed`,
    ...retiered.map(
      ({ levelValue, from, to }) => `Level ${levelValue} moves from tier ${from} to tier ${to}`,
    ),
  ].filter(Boolean);
  return parts.join(' · ') || 'Name / status only — no level changes.';
}

/** Who loses and who gains, before the names: "5 facilities lose modules, none gains any." */
export function schemeEffectLine({ facilities }: SchemePreview): string {
  const losing = facilities.filter(({ lost }) => lost.length > 0).length;
  const gaining = facilities.filter(({ gained }) => gained.length > 0).length;
  const count = (number: number, one: string, many: string, none: string) =>
    number === 0 ? none : `${number} ${number === 1 ? one : many}`;
  return `${count(losing, 'facility loses modules', 'facilities lose modules', 'No facility loses a module')}, ${count(gaining, 'gains some', 'gain some', 'none gains any')}.`;
}

/** "Bogia District Hospital … on 1 Feb 2027" needs the hour too, where the facility's clock is another one. */
export function clockText(moment: Date): string {
  const minutes = -moment.getTimezoneOffset();
  const [hours, rest] = [Math.trunc(Math.abs(minutes) / 60), Math.abs(minutes) % 60];
  const sign = minutes < 0 ? '−' : '+';
  return `UTC${sign}${hours}${rest ? `:${twoDigits(rest)}` : ''}`;
}
