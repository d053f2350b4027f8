/*
 * Carries the calls to the server about referrals, from choosing a destination through sending,
 * answering and transfer to the reply, and gives their answers a type. Reads that must be current
 * go through `readLive`, which rules out the offline way; the facility's general lists go through
 * `readOfFacility`. Writes that alter what both sides see are wrapped in `changing`, which
 * announces the change once the server has answered. Steps that could overwrite a colleague's work
 * can also send `decidedOn`, the facts the user had on the screen. Answers then pass through
 * helpers such as `expectRecord` or `recordOrNone`, chosen by whether an empty answer is
 * acceptable.
 */
import { readOfPatient } from '#areas/patients/services/patientReads';
import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { type DecidedOn, listText } from '#core/http/decisions';
import {
  asNumber,
  asText,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  idOf,
  isRecord,
  listOf,
  recordOf,
  recordOrNone,
  writtenRecord,
} from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path, queryOf } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import type {
  DestinationEntry,
  DestinationQuery,
  Destinations,
  OutsideFacilityEntry,
  PreferredDestination,
  PreferredDestinations,
  ReceivingDepartment,
  ReferralClinician,
  RoutePreview,
} from './destinations';
import type { HistoryScopePayload } from './historyScope';
import type {
  CounterReferral,
  ExpectingReferral,
  HistoryPreview,
  HubCapacity,
  NetworkFacility,
  OverseasCase,
  OverseasCaseRow,
  Referral,
  ReferralBoxPage,
  ReferralBoxQuery,
  ReferralBoxRow,
  ReferralBoxSummary,
  ReferralEvent,
  ReferralHistory,
  ReferralSettings,
  ReferralSettingsAnswer,
  ReferralTransfer,
} from './referral';

export type { Referral, ReferralBoxQuery } from './referral';

/**
 * Goes into the options of writes and into the event that `changing` emits. Listeners know the
 * referrals by this word, so it cannot be changed here alone.
 */
const collection = 'referrals';
// Two facilities share these: what a device remembers of them, or does without them, could be wrong by now.
const live = { noOffline: true };
const asSent = { _noMerge: true };

/**
 * The spread turns a missing query into an empty object and hands on a copy of the caller's.
 * `live` is part of the options here, so a read of shared data cannot forget it.
 */
const readLive = (address: string, query?: object, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, { ...query }, { ...live, signal });

/** Both facilities' lists show the referral differently after it. */
async function changing<Answer>(write: Promise<Answer>): Promise<Answer> {
  // Awaited before the event: a rejected write throws here, and no list is told of a change that
  // did not happen. The answer itself is passed on untouched.
  const answer = await write;
  emitDataChanged(collection, 'update');
  return answer;
}

/**
 * Just the two facts that a replacing step can overwrite. A full `Referral` fits as well, so a
 * screen can pass the one it shows.
 */
type Known = Pick<Referral, 'assigneeName' | 'scheduledAt'>;
/** The server offers these again after a colleague has taken them, and they replace what was agreed with the patient. */
const REPLACING = ['assign', 'schedule', 'redirect', 'cancel'];
/**
 * Each fact pairs what the screen showed with the name of the field that holds it in the answer of
 * `read`. A referral shown as given to "Dr A" yields `'given to': ['Dr A', 'assigneeName']`. The
 * names have to follow the shape of that answer, and the keys are words for people.
 */
const agreedFor = (id: string, { assigneeName, scheduledAt }: Known): DecidedOn => ({
  read: path`/referrals/${id}`,
  facts: {
    'given to': [assigneeName, 'assigneeName'],
    appointment: [scheduledAt, 'scheduledAt'],
  },
});

/**
 * Leaves the appointment out, unlike `agreedFor`: delegating does not touch it, so a `scheduledAt`
 * that has moved meanwhile is no reason to stop.
 */
const givenTo = (id: string, { assigneeName }: Pick<Known, 'assigneeName'>): DecidedOn => ({
  read: path`/referrals/${id}`,
  facts: { 'given to': [assigneeName, 'assigneeName'] },
});

/**
 * Dotted names reach into nested fields of the history. The sensitive parts are a list, so
 * `listText` makes one text of them that can be compared as a single value. The version tells
 * apart two packets with the same preset and the same parts.
 */
const sharedAt = (id: string, { requestedScope, packet }: ReferralHistory): DecidedOn => ({
  read: path`/referrals/${id}/history`,
  facts: {
    'what is shared': [requestedScope?.preset, 'requestedScope.preset'],
    'sensitive parts': [
      listText(requestedScope?.includeSensitive),
      'requestedScope.includeSensitive.content',
    ],
    version: [packet?.version, 'packet.version'],
  },
});

/**
 * For answers to writes. If no record can be found in one, the result is `{}` and not an error,
 * because the write itself has gone through by then; callers must allow for a referral without an
 * id.
 */
const referralOf = (answer: unknown): Referral => recordOf<Referral>(answer, 'referral') ?? {};

/**
 * Reads one page of the inbox or outbox together with its counts. Both boxes answer in the same
 * shape, so only the address differs.
 */
async function readBox(address: string, query: ReferralBoxQuery, signal?: AbortSignal) {
  const answer = await readLive(address, query, signal);
  // The summary may lie at the top or one level down: `{ summary }` and `{ data: { summary } }`
  // lead to the same counts.
  const inner = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const summary = recordOf<Fields>(isRecord(inner) ? inner.summary : undefined) ?? {};
  // Takes the whole answer, not `inner`: the unwrapping above serves the summary alone.
  const page = expectPage<ReferralBoxRow>(answer, 'referrals');
  // Keys are kept as the server names them. Without a summary there are no keys at all, rather
  // than zeros, so a screen has to cope with an absent count.
  const counted = Object.entries(summary).map(([key, value]) => [key, asNumber(value)]);
  return { ...page, summary: Object.fromEntries(counted) as ReferralBoxSummary } satisfies ReferralBoxPage;
}

/**
 * An option without a label is shown by its key: `{ key: 'labs' }` becomes `{ key: 'labs', label:
 * 'labs' }`.
 */
const optionsOf = (value: unknown) =>
  listOf(value).map(each => ({ key: asText(each.key), label: asText(each.label) || asText(each.key) }));

/**
 * Understands two shapes. In `{ settings, options }` the settings are taken from their own field;
 * where that is missing, the whole record counts as the settings. Reading and saving both come
 * through here, so a screen can replace its state with either answer.
 */
function settingsOf(answer: unknown): ReferralSettingsAnswer {
  const record = expectRecord(answer);
  const options = isRecord(record.options) ? record.options : {};
  return {
    settings: expectRecord<ReferralSettings>(record.settings ?? record),
    options: {
      sections: optionsOf(options.sections),
      sensitiveCategories: optionsOf(options.sensitiveCategories),
    },
  };
}

/** Referrals between departments, facilities and countries. */
export const referralsService = {
  /**
   * Waits on this device while there is no connection; answers the record. A confidential one leaves no copy on the device,
   * and needs the server now. `to` is how lists call the place meanwhile.
   */
  create: async (body: object, confidential = false, to = ''): Promise<Referral> =>
    referralOf(
      await apiClient.post('/referrals', body, {
        collection,
        confidential,
        localOnlyFields: {
          status: 'pending',
          referredFromFacility: getFacilityId(),
          ...(to && { referredToFacilityName: to }),
          createdAt: timeNow().toISOString(),
        },
      }),
    ),
  // Goes through `readOfFacility` and not `readLive`, so nothing here forbids an answer kept on
  // the device. For a decision on one shared referral, read it anew.
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<Referral[]> =>
    expectList<Referral>(await readOfFacility('/referrals', query, { signal }), 'referrals'),
  /** Leaves no copy: it may come from a clinic that keeps its patients to itself. */
  getById: async (id: string, signal?: AbortSignal): Promise<Referral> =>
    expectRecord<Referral>(
      await apiClient.get(path`/referrals/${id}`, undefined, { signal, confidential: true }),
      'referral',
    ),
  getAllForFacility: async (query?: ReadQuery, signal?: AbortSignal): Promise<Referral[]> =>
    expectList<Referral>(await readOfFacility('/referrals/all-facility', query, { signal }), 'referrals'),
  search: async (query?: ReadQuery, signal?: AbortSignal): Promise<Referral[]> =>
    expectList<Referral>(await readOfFacility('/dashboard/referrals/search', query, { signal }), 'referrals'),
  // The address is a function because `readOfPatient` supplies the id to be put in it; use that
  // `id`, not the outer `patientId`. The caller's `query` is spread after the facility scope and
  // wins where both name the same key.
  getPatientReferrals: async (
    patientId: string,
    query: Readonly<Record<string, unknown>> = {},
    signal?: AbortSignal,
  ): Promise<Referral[]> =>
    expectList<Referral>(
      await readOfPatient(patientId, id => path`/patient-medical-history/${id}/referrals`, {
        query: { ...getFacilityScope(), ...query },
        signal,
        collection,
      }),
      'referrals',
    ),
  getReferralStatus: async (patientId: string, id: string, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(
      await apiClient.get(path`/patient-medical-history/${patientId}/referrals/${id}/status`, undefined, {
        signal,
      }),
    ),
  // Sets a status directly, where `act` asks for a step that the server offers. It does not send
  // `live`, so unlike a step it is not barred from the offline way, and `itemId` names the
  // referral it belongs to.
  updateStatus: async (id: string, body: { status: string } & Fields): Promise<Referral> =>
    referralOf(await apiClient.patch(path`/referrals/${id}/status`, body, { collection, itemId: id })),
  /** `known` tells who had it on the screen: a colleague may have given it to somebody since. */
  delegate: async (
    id: string,
    body: { doctorId: string; notes?: string },
    known?: Pick<Referral, 'assigneeName' | 'confidential'>,
  ): Promise<Referral> => {
    // Without `known` this stays undefined, and the delegation is sent with nothing to compare.
    const decidedOn = known && givenTo(id, known);
    // Confidentiality is learnt from `known` alone. A caller that delegates a confidential
    // referral must pass it, or the write goes out without the mark.
    const { confidential } = known ?? {};
    const about = { collection, itemId: id, decidedOn, confidential };
    return referralOf(await apiClient.patch(path`/referrals/${id}/delegate`, body, about));
  },

  /** The facilities that a referral can name. */
  getLookupFacilities: async (
    facilityType?: string,
    { receivesReferrals }: { receivesReferrals?: boolean } = {},
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    expectList(
      await apiClient.get(
        '/referrals/lookups/facilities',
        { type: facilityType, receivesReferrals: receivesReferrals || undefined },
        { ...asSent, signal },
      ),
      'facilities',
    ),
  /** The departments of a facility that take referrals. */
  getFacilityDepartments: async (facilityId: string, signal?: AbortSignal): Promise<ReceivingDepartment[]> =>
    expectList<ReceivingDepartment>(
      await apiClient.get(path`/referrals/lookups/facilities/${facilityId}/departments`, undefined, {
        ...asSent,
        signal,
      }),
      'departments',
    ),

  // `enforcing` needs a literal `true`; a missing flag, or the text "true", is read as not
  // enforcing. Each destination brings its own `routing` verdict, which depends on the query: ask
  // with the priority that the referral will have.
  getDestinations: async (query: DestinationQuery = {}, signal?: AbortSignal): Promise<Destinations> => {
    const answer = await readLive('/referrals/directory/destinations', query, signal);
    return {
      enforcing: recordOf(answer)?.enforcing === true,
      destinations: expectList<DestinationEntry>(answer, 'destinations'),
    };
  },
  getClinicians: async (
    query: { facilityId: string; departmentId?: string },
    signal?: AbortSignal,
  ): Promise<ReferralClinician[]> =>
    expectList<ReferralClinician>(
      await readLive('/referrals/directory/clinicians', query, signal),
      'clinicians',
    ),
  // A question that needs a body, hence a POST, but one that announces no change. It uses the
  // general `request`, so the body is turned into JSON and its content type is set by hand.
  previewRoute: async (
    body: { toFacilityId: string; patientId?: string; priority?: string; returnsReferralId?: string },
    signal?: AbortSignal,
  ): Promise<RoutePreview> =>
    expectRecord<RoutePreview>(
      await apiClient.request('/referrals/directory/preview-route', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        signal,
      }),
    ),
  // The default is the reverse of `enforcing`: only a literal `false` takes pinning away, and an
  // answer without the flag leaves it open.
  getPreferredDestinations: async (signal?: AbortSignal): Promise<PreferredDestinations> => {
    const answer = await readLive('/referrals/directory/preferred', {}, signal);
    return {
      canPin: recordOf(answer)?.canPin !== false,
      preferred: expectList<PreferredDestination>(answer, 'preferred'),
    };
  },
  // An absent or empty `specialtyCode` is left out of the body altogether. The write is not
  // wrapped in `changing`, so a screen that shows the preferred places has to read them again
  // itself.
  addPreferredDestination: (toFacilityId: string, specialtyCode?: string): Promise<unknown> =>
    apiClient.post(
      '/referrals/directory/preferred',
      { toFacilityId, ...(specialtyCode && { specialtyCode }) },
      live,
    ),
  removePreferredDestination: (preferredId: string): Promise<unknown> =>
    apiClient.delete(path`/referrals/directory/preferred/${preferredId}`, live),
  getExternalFacilities: async (q?: string, signal?: AbortSignal): Promise<OutsideFacilityEntry[]> =>
    expectList<OutsideFacilityEntry>(
      await readLive('/referrals/directory/external-facilities', { q }, signal),
      'facilities',
    ),
  // The result is partial: check a field before using it, even the id.
  addExternalFacility: async (body: object): Promise<Partial<OutsideFacilityEntry>> =>
    writtenRecord<OutsideFacilityEntry>(
      await apiClient.post('/referrals/directory/external-facilities', body, live),
    ),

  getInbox: (query: ReferralBoxQuery = {}, signal?: AbortSignal): Promise<ReferralBoxPage> =>
    readBox('/referrals/inbox', query, signal),
  getOutbox: (query: ReferralBoxQuery = {}, signal?: AbortSignal): Promise<ReferralBoxPage> =>
    readBox('/referrals/outbox', query, signal),
  /** Takes one of the steps that the server offers for the referral, which was `known` as the screen showed it. */
  act: async (id: string, payload: { action: string } & Fields, known?: Known): Promise<Referral> => {
    // Both conditions must hold. `assign` with a known referral sends the two facts along;
    // `accept` sends none even when `known` is given, since it replaces nothing that was agreed.
    const decidedOn = known && REPLACING.includes(payload.action) ? agreedFor(id, known) : undefined;
    return referralOf(
      await changing(
        apiClient.post(path`/referrals/${id}/actions`, payload, { ...live, confidential: true, decidedOn }),
      ),
    );
  },
  getEvents: async (id: string, signal?: AbortSignal): Promise<ReferralEvent[]> =>
    expectList<ReferralEvent>(await readLive(path`/referrals/${id}/events`, {}, signal), 'events'),
  getLifecycleOptions: async (signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readLive('/referrals/lifecycle/options', {}, signal)),

  getReferralSettings: async (signal?: AbortSignal): Promise<ReferralSettingsAnswer> =>
    settingsOf(await readLive('/referral-settings/me', {}, signal)),
  // Saved under a collection name of its own, because settings are not referrals and the lists of
  // referrals need not hear of them.
  updateReferralSettings: async (settings: ReferralSettings): Promise<ReferralSettingsAnswer> =>
    settingsOf(
      await apiClient.put('/referral-settings/me', settings, { ...live, collection: 'referral-settings' }),
    ),

  /** What the receiving facility would see. Nothing is changed by it. */
  previewHistory: async (
    body: { patientId: string; historyScope?: HistoryScopePayload; priority?: string; pathway?: string },
    signal?: AbortSignal,
  ): Promise<HistoryPreview> =>
    expectRecord<HistoryPreview>(
      await apiClient.request('/referrals/directory/history-preview', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        signal,
      }),
    ),
  // Undefined is an ordinary answer here, for instance once the sender has revoked the share. Show
  // it as "nothing shared", not as a failure.
  getHistory: async (id: string, signal?: AbortSignal): Promise<ReferralHistory | undefined> =>
    recordOrNone<ReferralHistory>(await readLive(path`/referrals/${id}/history`, {}, signal)),
  /** `known` is what was shared as the screen showed it: a colleague may have taken back a part of it since. */
  changeHistoryScope: async (
    id: string,
    historyScope: HistoryScopePayload,
    sensitiveConsent = false,
    known?: ReferralHistory,
  ): Promise<ReferralHistory> =>
    writtenRecord<ReferralHistory>(
      await changing(
        apiClient.put(
          path`/referrals/${id}/history-scope`,
          { historyScope, ...(sensitiveConsent && { sensitiveConsent }) },
          { ...live, decidedOn: known && sharedAt(id, known) },
        ),
      ),
    ),

  // `.pdf` is added after `path` has filled in the id and the kind, so it stays outside the
  // template. Only `patient` is handed on as the copy; another word, say `office`, is replaced
  // with an empty text and never reaches the address.
  getDocumentBlob: (id: string, kind: string, { copy }: { copy?: string } = {}): Promise<Blob> =>
    apiClient.getBlob(
      `${path`/referrals/${id}/documents/${kind}`}.pdf${queryOf({ copy: copy === 'patient' ? copy : '' })}`,
    ),
  /** Answers what was sent. */
  emailDocuments: async (id: string, body: { to: string } & Fields): Promise<Fields[]> =>
    expectList(
      await changing(apiClient.post(path`/referrals/${id}/documents/email`, body, live)),
      'documents',
    ),
  // The letter can be asked for without a referral, as `referralId` is optional. Names and ids
  // travel in the body and so stay out of the address.
  getRecordsRequestLetterBlob: (body: {
    patientId: string;
    toName: string;
    referralId?: string;
  }): Promise<Blob> => apiClient.postBlob('/referral-documents/records-request-letter', body),

  /** Nothing where none was written yet. */
  getCounterReferral: async (id: string, signal?: AbortSignal): Promise<CounterReferral | undefined> =>
    recordOrNone<CounterReferral>(await readLive(path`/referrals/${id}/counter-referral`, {}, signal)),
  // The first version and later ones use the same PUT, so a caller need not find out whether one
  // exists.
  saveCounterReferral: async (id: string, body: object): Promise<CounterReferral> =>
    writtenRecord<CounterReferral>(
      await changing(apiClient.put(path`/referrals/${id}/counter-referral`, body, live)),
    ),

  // `reservedBed` is gone from the answer once the reservation has run out, even if nobody
  // released it. Read the transfer again before counting on a bed.
  getTransfer: async (id: string, signal?: AbortSignal): Promise<ReferralTransfer | undefined> =>
    recordOrNone<ReferralTransfer>(await readLive(path`/referrals/${id}/transfer`, {}, signal)),
  // Writes the transfer, but the referral can move with it: saving `arrivedAt` makes its status
  // `arrived`. That is why the lists have to be told.
  saveTransfer: async (id: string, body: object): Promise<ReferralTransfer> =>
    writtenRecord<ReferralTransfer>(
      await changing(apiClient.put(path`/referrals/${id}/transfer`, body, live)),
    ),
  /** Keeps a bed free for the patient; the server decides how long. */
  reserveTransferBed: async (id: string, bedId: string, expiryHours?: number): Promise<ReferralTransfer> =>
    writtenRecord<ReferralTransfer>(
      await changing(
        apiClient.post(
          path`/referrals/${id}/transfer/bed`,
          { bedId, ...(expiryHours && { expiryHours }) },
          live,
        ),
      ),
    ),
  // Gives the bed back early. The answer is not examined, hence `unknown`, but the lists are still
  // told.
  releaseTransferBed: (id: string): Promise<unknown> =>
    changing(apiClient.delete(path`/referrals/${id}/transfer/bed`, live)),
  // A row names its `reservedBedId` once a bed is kept, so this list has to be read again after a
  // reservation.
  getExpecting: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<ExpectingReferral[]> =>
    expectList<ExpectingReferral>(await readLive('/referrals/expecting', query, signal), 'referrals'),

  getOverseas: async (id: string, signal?: AbortSignal): Promise<OverseasCase | undefined> =>
    recordOrNone<OverseasCase>(await readLive(path`/referrals/${id}/overseas`, {}, signal)),
  // The step becomes the last part of the address, filled in by `path` like the id. It is typed as
  // plain text, so a misspelt step shows up only when the server refuses it.
  overseasStep: async (id: string, step: string, body: object = {}): Promise<OverseasCase> =>
    writtenRecord<OverseasCase>(
      await changing(apiClient.post(path`/referrals/${id}/overseas/${step}`, body, live)),
    ),
  listOverseas: async (stage?: string, signal?: AbortSignal): Promise<OverseasCaseRow[]> =>
    expectList<OverseasCaseRow>(await readLive('/referrals/overseas', { stage }, signal), 'cases'),
  getHubCapacity: async (query: { tierMin?: number } = {}, signal?: AbortSignal): Promise<HubCapacity> => {
    const answer = await readLive('/referrals/hub/capacity', query, signal);
    // An empty country code becomes undefined, which leaves callers a single case of "unknown" to
    // test for.
    return {
      countryCode: asText(recordOf(answer)?.countryCode) || undefined,
      facilities: expectList<NetworkFacility>(answer, 'facilities'),
    };
  },
};

/** Whether a list may offer a step: not where the server says that it is not this person's to take. */
export const mayTake = ({ availableActions }: Pick<Referral, 'availableActions'>, action: string): boolean =>
  availableActions?.includes(action) ?? true;

/** The facility that a referral went to; older records name it differently. */
export const receivingFacilityOf = ({ referredToFacility, referralToFacility }: Referral): string =>
  idOf(referredToFacility) || idOf(referralToFacility);
