import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import {
  type CodeSet,
  type CodeSetEntry,
  type CodeSetTerm,
  type Crosswalk,
  HUB_KEY,
  rangesOf,
} from '../sample/codeSets';
import { type Facility, governs, needAuthority, needGlobal } from './levels';

export type CodeSetRow = CodeSet & Row;

export const setsOf = (call: Call) => call.table<CodeSet>('ehr:code-sets');
export const entriesOf = (call: Call) => call.table<CodeSetEntry>('ehr:code-set-entries');
export const termsOf = (call: Call) => call.table<CodeSetTerm>('ehr:code-set-terms');
export const crosswalksOf = (call: Call) => call.table<Crosswalk>('ehr:code-set-crosswalks');

export const hubOf = (call: Call): CodeSetRow =>
  setsOf(call)
    .all()
    .find(each => each.isHub) ?? refuse(404, 'There is no diagnosis list');

/** The authority's people change lists: those of a country whoever governs it, all others who govern all. */
export function needKeeper(
  call: Call,
  { scope, countryCode, name }: Pick<CodeSet, 'scope' | 'countryCode' | 'name'>,
) {
  needAuthority(call);
  if (scope !== 'national') needGlobal(call, name);
  else if (!governs(call, countryCode)) refuse(403, `${name} is outside the countries you govern`);
}

/** One list in a facility's or a country's settings. */
export interface SettingRow {
  codeSetKey: string;
  isEnabled: boolean;
  showInPicker: boolean;
  searchPriority: number;
  isPrimary: boolean;
  isReportingSet: boolean;
  reportingMandatory?: boolean;
}
export interface StoredSettings {
  preset?: string;
  sets: readonly SettingRow[];
  createdAt?: string;
}

export const facilitySettingsOf = (call: Call) => call.table<StoredSettings>('ehr:code-set-settings');
export const countryDefaultsOf = (call: Call) => call.table<StoredSettings>('ehr:country-code-sets');
/** Which version a facility has of a list of which several are in force. */
const versionsOf = (call: Call) => call.table<{ codeSetId: string }>('ehr:code-set-versions');

const rowOf = (codeSetKey: string, more: Partial<SettingRow> = {}): SettingRow => ({
  codeSetKey,
  isEnabled: false,
  showInPicker: false,
  searchPriority: 50,
  isPrimary: false,
  isReportingSet: false,
  ...more,
});
const CHOSEN = { isEnabled: true, showInPicker: true, searchPriority: 10, isPrimary: true };

/** Facilities stay on the version that they have until somebody moves them. */
export function versionInForce(call: Call, key: string, facilityId: string): CodeSetRow | undefined {
  const active = setsOf(call)
    .by('key', key)
    .filter(({ status }) => status === 'active')
    .sort((a, b) => String(a.activatedAt).localeCompare(String(b.activatedAt)));
  const own = versionsOf(call).get(`${facilityId} ${key}`)?.codeSetId;
  return active.find(({ _id }) => _id === own) ?? active[0];
}

export function moveToVersion(call: Call, { key, _id: codeSetId }: CodeSetRow, facilityId: string): void {
  const _id = `${facilityId} ${key}`;
  if (versionsOf(call).get(_id)) versionsOf(call).update(_id, { codeSetId });
  else versionsOf(call).add({ _id, codeSetId });
}

/** Lists in force that the facilities of a country may use. */
export const offeredIn = (call: Call, countryCode: string | undefined): CodeSetRow[] => {
  const active = setsOf(call)
    .all()
    .filter(set => set.status === 'active' && (set.scope !== 'national' || set.countryCode === countryCode));
  return [...new Map(active.map(set => [set.key, set])).values()];
};

export const presetRows = (preset: string, national: string | undefined): SettingRow[] => {
  if (preset === 'global' || !national) return [rowOf(HUB_KEY, CHOSEN)];
  const own = rowOf(national, { ...CHOSEN, isReportingSet: true });
  return preset === 'mixed'
    ? [own, rowOf(HUB_KEY, { ...CHOSEN, searchPriority: 20, isPrimary: false })]
    : [own];
};

/** Which lists a facility uses: its own choice, else that of its country, else the platform's diagnosis list. */
export function codeSettingsOf(call: Call, facilityId = call.facilityId) {
  const facility = call.table<Facility>('ehr:facilities').get(facilityId);
  const countryCode = facility?.countryCode;
  const own = facilitySettingsOf(call).get(facilityId);
  const country = countryCode ? countryDefaultsOf(call).get(countryCode) : undefined;
  const stored = own ?? (country?.sets.length ? country : undefined);
  const required = country?.sets.find(row => row.isReportingSet && row.reportingMandatory)?.codeSetKey;
  const offered = offeredIn(call, countryCode);
  const chosen = stored?.sets ?? presetRows('global', undefined);
  const nationalKey = offered.find(set => set.scope === 'national')?.key;
  const sets = offered
    .flatMap(({ key, name }) => {
      const row = chosen.find(each => each.codeSetKey === key) ?? rowOf(key);
      const version = versionInForce(call, key, facilityId);
      const locked = key === required;
      return {
        ...row,
        codeSetId: version?._id,
        name: version?.name ?? name,
        locked,
        ...(required && { isReportingSet: locked }),
        ...(locked && { isEnabled: true, reportingMandatory: true }),
      };
    })
    .sort((a, b) => Number(b.isEnabled) - Number(a.isEnabled) || a.searchPriority - b.searchPriority);
  return {
    facility: { name: facility?.name, countryCode },
    source: own ? 'facility' : stored ? 'country' : 'platform',
    preset: own?.preset ?? (stored ? 'custom' : 'global'),
    sets,
    nationalKey,
    reportingLocked: required !== undefined,
    presetsAvailable: { global: true, national: Boolean(nationalKey), mixed: Boolean(nationalKey) },
    warnings: [] as string[],
    /** Since when these lists are in force here: what was saved before has no codes of them. */
    since: stored?.createdAt,
  };
}

export type CodeSettings = ReturnType<typeof codeSettingsOf>;

export const reportingOf = ({ sets }: CodeSettings) =>
  sets.find(row => row.isReportingSet) ?? sets.find(row => row.isPrimary);

/** What the codes of ICD-10 become in a list. Mappings that nobody has approved lead nowhere. */
export function codesIn(
  call: Call,
  codeSetId: unknown,
): ReadonlyMap<string, { code: string; display: string }> {
  const approved = crosswalksOf(call)
    .by('codeSetId', codeSetId)
    .filter(({ reviewStatus }) => reviewStatus === 'approved');
  const own = entriesOf(call).by('codeSetId', codeSetId);
  return new Map([
    // Somebody may have picked from the list itself.
    ...own.map(({ code, display }) => [code, { code, display }] as const),
    ...approved.map(
      ({ fromCode, toCode, toDisplay }) => [fromCode, { code: toCode, display: toDisplay }] as const,
    ),
  ]);
}

const ICD10_CODE = /^[A-Z]\d\d/;

/** What several codes of ICD-10 are called together: the category that they share, else the stretch that they fill. */
function stretchOf(codes: readonly string[]): string {
  const [first = '', ...others] = [...new Set(codes.map(code => code.slice(0, 3)))].sort();
  return others.length > 0 ? `${first}-${others.at(-1)}` : first;
}

/** A code as somebody picked it; without a list it is one of ICD-10, or of a list of the facility. */
interface PickedDiagnosis {
  code: unknown;
  codeSetKey?: unknown;
  name?: unknown;
}

/**
 * What a picked code stands for in ICD-10, by which returns count, records are shared and medicines are suggested. Where a
 * list has one code for many diagnoses, their name decides; without it nobody gets a disease that was not meant.
 */
export function icd10Of(call: Call, { code: given, codeSetKey, name }: PickedDiagnosis): string {
  const code = String(given ?? '').trim();
  if (!code || codeSetKey === HUB_KEY || (!codeSetKey && ICD10_CODE.test(code))) return code;
  const keys = codeSetKey
    ? [String(codeSetKey)]
    : codeSettingsOf(call)
        .sets.filter(row => row.isEnabled)
        .map(row => row.codeSetKey);
  // A device without a line picks from the version that it has.
  const versions = keys.flatMap(key => [
    ...[versionInForce(call, key, call.facilityId)].filter(set => set !== undefined),
    ...setsOf(call).by('key', key),
  ]);
  const entry = versions
    .flatMap(({ _id }) => entriesOf(call).by('codeSetId', _id))
    .find(each => each.code === code);
  if (!entry) return code;
  const sources = crosswalksOf(call)
    .by('codeSetId', entry.codeSetId)
    .filter(({ toCode, reviewStatus }) => toCode === code && reviewStatus !== 'rejected');
  const whole = `${entry.display.split(',')[0]}, unspecified`;
  const names = [name, whole].map(text => String(text ?? '').toLowerCase());
  const named = names.flatMap(text => sources.filter(each => each.fromDisplay.toLowerCase() === text))[0];
  if (named) return named.fromCode;
  const codes = sources.length > 0 ? sources.map(({ fromCode }) => fromCode) : rangesOf(entry.range)?.flat();
  return stretchOf(codes ?? []) || code;
}

/** The code of a country's list that somebody picked, kept beside the one of ICD-10. */
interface PickedCode {
  codeSetKey: string;
  code: string;
}

/** How a visit keeps its diagnosis: under ICD-10, with what was picked beside it. */
export function codedVisit(
  call: Call,
  picked: PickedDiagnosis,
): { icdCode: string; pickedCode?: PickedCode } {
  const { code, codeSetKey } = picked;
  const isOfList = Boolean(code && codeSetKey) && codeSetKey !== HUB_KEY;
  return {
    icdCode: icd10Of(call, picked),
    pickedCode: isOfList ? { codeSetKey: String(codeSetKey), code: String(code) } : undefined,
  };
}

/** The diagnosis with which somebody leaves: the visit counts under it once it has a code, else under the former one. */
export function finalDiagnosisOf(call: Call, said: Fields, former: string) {
  const diagnosis = String(said.finalDiagnosis ?? '').trim();
  const { finalDiagnosisCode: code, finalDiagnosisCodeSet: codeSetKey } = said;
  if (!diagnosis || (!code && former)) return {};
  return { diagnosis, ...codedVisit(call, { code, codeSetKey, name: diagnosis }) };
}

interface CodedVisit {
  icdCode: string;
  pickedCode?: unknown;
}

/** The code of a visit in a list: the one that was picked there, else what its code of ICD-10 becomes. */
export function codeInList(
  { icdCode, pickedCode }: CodedVisit,
  { key, codes }: { key: string; codes: ReturnType<typeof codesIn> },
) {
  const picked = pickedCode as PickedCode | undefined;
  return (picked?.codeSetKey === key ? codes.get(picked.code) : undefined) ?? codes.get(icdCode);
}

/** By which list a facility's diagnoses are counted; nothing where that is ICD-10 as it was written. */
export function countingList(call: Call, wanted: string | undefined) {
  if (wanted === 'WHO_ICD10') return undefined;
  const settings = codeSettingsOf(call);
  const list = wanted ? settings.sets.find(row => row.codeSetKey === wanted) : reportingOf(settings);
  if (!list?.codeSetId || list.codeSetKey === HUB_KEY) return undefined;
  return { key: list.codeSetKey, name: list.name, codes: codesIn(call, list.codeSetId) };
}
