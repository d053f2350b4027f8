/*
 * Talks to the server about diagnosis code lists: their entries and crosswalks, the settings of
 * facilities and countries, and the exchange with DHIS2 and FHIR. Requests pass through small
 * helpers that fix the shared options, and the readers of codeSetRecords turn wrapped answers into
 * typed records; those readers are exported again from here. No state is kept between calls.
 * Writes that replace something shared can carry the values last seen on the screen, so that a
 * change made meanwhile comes back as an error.
 */
import { apiClient } from '#core/http/apiClient';
import { type DecidedOn, type Facts, isChangedMeanwhile } from '#core/http/decisions';
import { asNumber, asText, expectList, type Fields, inside, type Page, totalOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { CROSSWALK_REVIEW_LABELS } from '../vocabulary';
import {
  backfillBatchOf,
  backfillPreviewOf,
  type CodeSetSettingRow,
  type CrosswalkRecord,
  codeSet,
  codeSetEntry,
  codeSetIndexTerm,
  codeSetSettingsOf,
  countryDefaultsOf,
  coverageOf,
  crosswalk,
  type Dhis2Config,
  type Dhis2Mapping,
  type DiagnosisCodeSearchHit,
  dhis2ConfigOf,
  dhis2MappingsOf,
  effectiveSettingsOf,
  importReportOf,
  unwrapCodeSetAnswer,
  versionDiffOf,
} from './codeSetRecords';

export * from './codeSetRecords';

/** A list that is in force everywhere is changed on the server or not at all, never from a queue. */
const write = { noOffline: true, collection: 'codeSets' };
/** Thousands of codes take their server a while. */
const LONG_MS = 180_000;

const get = (address: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, query, { noOffline: true, _noMerge: true, signal });
const post = (address: string, body: object = {}, timeoutMs?: number): Promise<unknown> =>
  apiClient.post(address, body, { ...write, timeoutMs });
/**
 * `decidedOn` holds what the user saw when deciding; left undefined, the change is sent without
 * any such facts.
 */
const patch = (address: string, changes: object, decidedOn?: DecidedOn): Promise<unknown> =>
  apiClient.patch(address, changes, { ...write, decidedOn });
const put = (address: string, body: object, decidedOn?: DecidedOn): Promise<unknown> =>
  apiClient.put(address, body, { ...write, decidedOn });

/**
 * Takes the promise itself, so a failed request rejects here and `read` sees only rows that have
 * arrived.
 */
const pageOf = async <Row>(answer: Promise<unknown>, read: (row: Fields) => Row): Promise<Page<Row>> => {
  const found = await answer;
  // The total is taken from the answer before unwrapping, because unwrapping `{ data: [...],
  // total: 40 }` leaves the bare array and loses the 40.
  return { rows: expectList<Fields>(unwrapCodeSetAnswer(found)).map(read), total: totalOf(found) };
};

/** What a write has answered, where it tells the new state; the next load tells it otherwise. */
const told = <State>(read: (answer: unknown) => State, answer: unknown): State | undefined => {
  // Callers await the write before they call this, so a refused write still rejects. Only an
  // answer that `read` cannot make sense of ends as undefined: the write has gone through, and the
  // caller has to load the new state.
  try {
    return read(answer);
  } catch {
    return undefined;
  }
};

/** The lists as somebody saw them who now replaces them all: a colleague's change is not undone unseen. */
function decidedOnSets(read: string, known: readonly CodeSetSettingRow[] | undefined): DecidedOn | undefined {
  // Without known rows there is nothing to compare, which differs from an empty array: that one
  // still states that there were 0 lists.
  if (!known) return undefined;
  const facts: [string, Facts[string]][] = known.flatMap(row => {
    // Gives the place of a value by the list's key, not by its position: the key `icd10` and the
    // field `isPrimary` become `sets.icd10.isPrimary`. Reordered rows therefore still match.
    const at = (field: string) => `sets.${row.codeSetKey}.${field}`;
    const name = row.name || row.codeSetKey;
    return [
      [`${name}: used`, [row.isEnabled, at('isEnabled')]],
      [`${name}: shown to clinicians`, [row.showInPicker, at('showInPicker')]],
      [`${name}: order`, [row.searchPriority, at('searchPriority')]],
      [`${name}: default`, [row.isPrimary, at('isPrimary')]],
      [`${name}: reporting`, [row.isReportingSet, at('isReportingSet')]],
      [`${name}: mandatory`, [row.reportingMandatory, at('reportingMandatory')]],
    ];
  });
  // A list that a colleague has added has no fact of its own above, so the number of lists is
  // stated too: 3 known against 4 now shows the difference.
  return { read, facts: { ...Object.fromEntries(facts), lists: [known.length, 'sets.length'] } };
}

/** What a colleague has decided meanwhile, in the words of the screen. */
function reviewInWords(error: unknown): unknown {
  // The message has the status with spaces for underscores, so the value is changed the same way
  // before the search: `pending_review` is looked for as "pending review" and becomes “Needs
  // review”. The error object itself is altered.
  if (isChangedMeanwhile(error))
    for (const { value, label } of CROSSWALK_REVIEW_LABELS.options)
      error.message = error.message.replaceAll(value.replaceAll('_', ' '), `“${label}”`);
  // Other errors pass through unchanged, so the caller can throw the result in either case.
  return error;
}

export interface NewCodeSet {
  name: string;
  /**
   * Versions of one list share this key; `version` tells them apart.
   */
  key: string;
  scope: string;
  codeSystem: string;
  version: string;
  description?: string;
  countryCode?: string;
}

export interface Dhis2ExportRequest {
  codeSetId: string;
  /** "202611" */
  period: string;
  dhis2Url?: string;
  orgUnitId?: string;
}

/**
 * Both the address that is written and the one named in `decidedOnSets` for reading the present
 * state; the two must stay the same for the fact paths to fit.
 */
const SETTINGS = '/code-set-settings/facility';

/** The lists of diagnosis codes: their codes, what leads from one to another, and who uses which. */
export const codeSetsService = {
  listSets: async (signal?: AbortSignal) =>
    codeSet.list(unwrapCodeSetAnswer(await get('/code-sets', undefined, signal))),
  getSet: async (set: string, signal?: AbortSignal) =>
    codeSet.one(unwrapCodeSetAnswer(await get(path`/code-sets/${set}`, undefined, signal))),
  // The answer is handed on unread, so take the new state from a fresh load.
  updateSet: (set: string, changes: object) => patch(path`/code-sets/${set}`, changes),
  createSet: async (set: NewCodeSet) => codeSet.written(unwrapCodeSetAnswer(await post('/code-sets', set))),
  activateSet: (set: string) => post(path`/code-sets/${set}/activate`),
  retireSet: (set: string) => post(path`/code-sets/${set}/retire`),

  listEntries: (set: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(get(path`/code-sets/${set}/entries`, query, signal), codeSetEntry),
  updateEntry: (entry: string, changes: object) => patch(path`/code-sets/entries/${entry}`, changes),
  // Removal is a patch with a mark to the same address as `updateEntry`, not a DELETE.
  removeEntry: (entry: string) => patch(path`/code-sets/entries/${entry}`, { remove: true }),
  // A trial and a real import send the same rows and give the same kind of report; only `dryRun`
  // in it tells them apart. An answer that is no record gives a report of zeros, not an error.
  importEntries: async (set: string, rows: readonly object[], dryRun: boolean) =>
    importReportOf(
      unwrapCodeSetAnswer(await post(path`/code-sets/${set}/import`, { rows, dryRun }, LONG_MS)),
    ),
  listIndexTerms: (set: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(get(path`/code-sets/${set}/index-terms`, query, signal), codeSetIndexTerm),
  importIndexTerms: async (set: string, rows: readonly object[], dryRun: boolean) =>
    importReportOf(
      unwrapCodeSetAnswer(await post(path`/code-sets/${set}/index-terms/import`, { rows, dryRun }, LONG_MS)),
    ),

  listCrosswalks: (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(get('/code-sets/crosswalks/review', query, signal), crosswalk),
  /** `shown` is the mapping as it was on the screen: a colleague may have decided about it meanwhile. */
  reviewCrosswalk: (
    mapping: string,
    reviewStatus: string,
    notes?: string,
    shown?: Pick<CrosswalkRecord, 'fromCode' | 'reviewStatus'> & { codeSetId: string },
  ) =>
    patch(
      path`/code-sets/crosswalks/${mapping}`,
      { reviewStatus, ...(notes && { notes }) },
      shown && {
        read: path`/code-sets/crosswalks/review?codeSetId=${shown.codeSetId}&search=${shown.fromCode}&limit=100`,
        facts: { [`the review of ${shown.fromCode}`]: [shown.reviewStatus, `${mapping}.reviewStatus`] },
        by: [`${mapping}.reviewedByName`],
      },
    ).catch(error => {
      // Thrown again, so that rewording the message does not turn a refused review into a success.
      throw reviewInWords(error);
    }),
  rebuildCrosswalks: (set: string) => post(path`/code-sets/${set}/crosswalks/rebuild`, {}, LONG_MS),
  generateCrosswalks: (set: string) => post(path`/code-sets/${set}/crosswalks/generate`, {}, LONG_MS),
  /** How much of the hub, or of the list `from`, has a code in this one. */
  coverage: async (set: string, from?: string, signal?: AbortSignal) =>
    coverageOf(await get(path`/code-sets/${set}/coverage`, from ? { from } : undefined, signal)),
  syncCatalogue: () => post('/code-sets/catalogue/sync', {}, LONG_MS),

  getFacilitySettings: async (signal?: AbortSignal) =>
    codeSetSettingsOf(await get(SETTINGS, undefined, signal)),
  getEffectiveSettings: async (signal?: AbortSignal) =>
    effectiveSettingsOf(await get(`${SETTINGS}/effective`, undefined, signal)),
  // Sends only the preset's name, where `saveFacilitySets` sends the rows themselves to the same
  // address. `known` is in both cases the rows shown before the change, not the ones wanted.
  applyPreset: async (preset: string, known?: readonly CodeSetSettingRow[]) =>
    told(codeSetSettingsOf, await put(SETTINGS, { preset }, decidedOnSets(SETTINGS, known))),
  saveFacilitySets: async (sets: readonly object[], known?: readonly CodeSetSettingRow[]) =>
    told(codeSetSettingsOf, await put(SETTINGS, { sets }, decidedOnSets(SETTINGS, known))),
  resetFacilitySettings: async () => told(codeSetSettingsOf, await apiClient.delete(SETTINGS, write)),
  getBackfillPreview: async (signal?: AbortSignal) =>
    backfillPreviewOf(await get(`${SETTINGS}/backfill`, undefined, signal)),
  // Meant to be called in turn: start without a cursor, pass on the one returned, stop at `done`.
  // An empty cursor is left out of the body, just as in the first call. An answer that is no
  // record counts as done, so a loop over the batches ends there.
  runBackfillBatch: async (cursor?: string, limit = 1000) =>
    backfillBatchOf(await post(`${SETTINGS}/backfill`, { ...(cursor && { cursor }), limit }, LONG_MS)),

  getCountryDefaults: async (country: string, signal?: AbortSignal) =>
    countryDefaultsOf(await get(path`/code-set-settings/countries/${country}`, undefined, signal)),
  /** Without any rows the country has no defaults. */
  updateCountryDefaults: async (
    country: string,
    sets: readonly object[],
    known?: readonly CodeSetSettingRow[],
  ) => {
    const address = path`/code-set-settings/countries/${country}`;
    return told(countryDefaultsOf, await put(address, { sets }, decidedOnSets(address, known)));
  },

  searchDiagnosisCodes: async (
    q: string,
    limit = 20,
    signal?: AbortSignal,
  ): Promise<DiagnosisCodeSearchHit[]> =>
    expectList(unwrapCodeSetAnswer(await get('/diagnosis-codes/search', { q, limit }, signal))),

  fhirCodeSystem: async (set: string) =>
    unwrapCodeSetAnswer(await get(path`/code-sets/${set}/fhir/CodeSystem`)),
  fhirValueSet: async (set: string) => unwrapCodeSetAnswer(await get(path`/code-sets/${set}/fhir/ValueSet`)),
  fhirConceptMap: async (set: string, target?: string) =>
    unwrapCodeSetAnswer(await get(path`/code-sets/${set}/fhir/ConceptMap`, target ? { target } : undefined)),

  compareVersions: async (set: string, other: string, signal?: AbortSignal) =>
    versionDiffOf(await get(path`/code-sets/${set}/compare/${other}`, undefined, signal)),
  // The list that receives comes first and the source second; `batchMigrateFacilities` takes them
  // the other way round, and both are plain strings, so a swap passes the type check.
  carryForwardCrosswalks: (set: string, fromSetId: string) =>
    post(path`/code-sets/${set}/crosswalks/carry-forward`, { fromSetId }, LONG_MS),
  /** How many were moved, where the server tells it. */
  batchMigrateFacilities: async (fromSetId: string, toSetId: string, facilityIds: readonly string[]) =>
    asNumber(
      inside(
        unwrapCodeSetAnswer(await post('/code-sets/migrate', { fromSetId, toSetId, facilityIds }, LONG_MS)),
      ).migrated,
    ),

  getDhis2Mappings: async (set: string, signal?: AbortSignal) =>
    dhis2MappingsOf(await get(path`/code-sets/${set}/dhis2-mappings`, undefined, signal)),
  saveDhis2Mappings: (set: string, mappings: readonly Dhis2Mapping[], known?: readonly Dhis2Mapping[]) => {
    const address = path`/code-sets/${set}/dhis2-mappings`;
    // One fact for each known mapping, placed by its code: `A15` is looked up at
    // `mappings.A15.dataElementUid`.
    const facts = Object.fromEntries(
      (known ?? []).map(({ icdCode, dataElementUid }): [string, Facts[string]] => [
        `the data element of ${icdCode}`,
        [dataElementUid, `mappings.${icdCode}.dataElementUid`],
      ]),
    );
    // Shows mappings that were added meanwhile, which have no fact of their own. The length is
    // undefined only when `known` is missing, and then the facts are not sent at all.
    const count: Facts[string] = [known?.length, 'mappings.length'];
    return put(address, { mappings }, known && { read: address, facts: { ...facts, mappings: count } });
  },
  exportDhis2Adx: async (request: Dhis2ExportRequest) => {
    const answer = inside(unwrapCodeSetAnswer(await post('/code-sets/dhis2/adx-export', request, LONG_MS)));
    return { adx: asText(answer.adx), message: asText(answer.message) };
  },
  getDhis2Config: async (signal?: AbortSignal) =>
    dhis2ConfigOf(await get('/dhis2/config', undefined, signal)),
  // `config` goes back whole, with the fields that `dhis2ConfigOf` carried over unread, so start
  // from the loaded record and not from the three named fields alone.
  saveDhis2Config: (config: Dhis2Config, known?: Dhis2Config) =>
    put(
      '/dhis2/config',
      config,
      known && {
        read: '/dhis2/config',
        facts: {
          address: [known.dhis2Url, 'dhis2Url'],
          'user name': [known.username, 'username'],
          'organisation unit': [known.orgUnitId, 'orgUnitId'],
        },
      },
    ),
};
