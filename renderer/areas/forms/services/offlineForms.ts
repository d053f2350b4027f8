/*
 * Keeps a copy of each facility's forms, and of patients' records, in the device's database, and
 * answers from it which forms a place offers, how a form is defined and which facts it starts
 * with. refreshCustomFormsCache fills the copy, and the other functions only read what it stored.
 * Failures of the network or of the store become the older copy or null. Every row belongs to one
 * facility, so the current facility decides what can be found.
 */
import { localCache } from '#core/cache/localCache';
import { listen } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import { getCurrentUser, getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { CUSTOM_FORM_ROUTES } from './customFormRoutes';
import type { ClinicalFormContext, ClinicalFormDefinition } from './formDefinition';
import type {
  AvailableForms,
  BundledForm,
  FormAudience,
  FormPlaceContext,
  FormPlacement,
  OfflineFormsBundle,
  OfflinePatientSnapshot,
} from './formPlaces';

const FRESH_MS = 300_000;

/**
 * A facility has one such row, under an id made from its own, and each successful refresh
 * overwrites it.
 */
interface BundleRow {
  id: string;
  collection: string;
  facilityId: string;
  timestamp: number;
  bundle: OfflineFormsBundle;
  [field: string]: unknown;
}

interface PatientRow {
  patient?: Fields;
  snapshot?: OfflinePatientSnapshot | null;
}

/** The payload of a server's envelope; what a device answered from its copies stays as it is. */
export function unwrapEnvelope(answer: unknown): unknown {
  // "data" alone does not make an envelope, since a payload may have a field of that name; one of
  // the envelope's other fields must stand beside it.
  if (!isRecord(answer) || answer._offlineCache || !('data' in answer)) return answer;
  return ['statusCode', 'message', 'success'].some(name => name in answer) ? answer.data : answer;
}

const bundleId = (facilityId: string) => `customForms:${facilityId}`;
const patientRowId = (facilityId: string, patientId: string) =>
  `customFormsPatient:${facilityId}:${patientId}`;

/**
 * The facility is looked up at the time of the call. A failed read counts as nothing stored.
 */
async function storedBundle(facilityId = getFacilityId()): Promise<OfflineFormsBundle | null> {
  if (!facilityId) return null;
  const row = await db.genericCache.get(bundleId(facilityId)).catch(() => undefined);
  return (row as BundleRow | undefined)?.bundle ?? null;
}

async function storedPatient(patientId: string): Promise<PatientRow | undefined> {
  const facilityId = getFacilityId();
  if (!facilityId || !patientId) return undefined;
  return (await db.genericCache.get(patientRowId(facilityId, patientId)).catch(() => undefined)) as
    | PatientRow
    | undefined;
}

// Each facility has forms of its own: a refresh for one says nothing about another.
const fetchedAt = new Map<string, number>();
/**
 * Callers that ask while a request is running share its promise, so a facility has at most one
 * request at a time.
 */
const underWay = new Map<string, Promise<OfflineFormsBundle | null>>();
let isListening = false;

function listenOnce(): void {
  if (isListening) return;
  // Set before the listeners are added; without it every refresh would add another pair.
  isListening = true;
  const refresh = () => void refreshCustomFormsCache({ force: true });
  listen('velto:features-version', refresh);
  try {
    NetworkAvailabilityMonitor.onBecameAvailable(refresh);
  } catch {
    // The next change of the features or of the facility refreshes too.
  }
}

/**
 * Counted for each form code, not for the bundle as a whole.
 */
const FORMER_VERSIONS = 2;

/** Answers that wait here, and old entries, are read with the version that was filled, also without a connection. */
function withFormer(next: OfflineFormsBundle, stored: OfflineFormsBundle | null): OfflineFormsBundle {
  const nameOf = ({ formCode, version }: BundledForm) => `${formCode} ${version}`;
  const live = new Set(next.forms?.map(nameOf));
  const counts = new Map<string, number>();
  // Forms that were live until now come before those already former, so the latest ones are kept.
  // With A 3 live and A 2 and A 1 former, a new A 4 leaves A 3 and A 2. A form that was withdrawn
  // altogether moves here as well.
  const former = [...(stored?.forms ?? []), ...(stored?.former ?? [])].filter(form => {
    const count = counts.get(form.formCode) ?? 0;
    if (live.has(nameOf(form)) || count >= FORMER_VERSIONS) return false;
    counts.set(form.formCode, count + 1);
    return true;
  });
  return { ...next, former };
}

/**
 * Falls back on the stored copy whenever the server gives nothing usable, so callers need no
 * handling of a failed request.
 */
async function fetchBundle(facilityId: string): Promise<OfflineFormsBundle | null> {
  const stored = await storedBundle(facilityId);
  try {
    // Sending the version held here lets the server answer "unchanged" instead of the whole
    // bundle.
    const since = stored?.bundleVersion;
    const answer = unwrapEnvelope(
      await apiClient.get(CUSTOM_FORM_ROUTES.offlineBundle[1], since ? { since } : {}, {
        _noMerge: true,
        noOffline: true,
      }),
    );
    // Noted as soon as an answer is there, whatever it holds. A failed request does not get this
    // far, so the next call asks again.
    fetchedAt.set(facilityId, Date.now());
    if (!isRecord(answer) || !answer.bundleVersion) return stored;
    // The page may have moved to another facility while the answer was on its way.
    if (getFacilityId() !== facilityId) return stored;
    // The stored bundle is then written again as it is, former versions included, with a new
    // timestamp.
    const isUnchanged = answer.unchanged === true && stored !== null;
    const bundle = isUnchanged ? stored : withFormer(answer as unknown as OfflineFormsBundle, stored);
    const row: BundleRow = {
      id: bundleId(facilityId),
      collection: 'customForms',
      facilityId,
      timestamp: Date.now(),
      bundle,
    };
    await db.genericCache.put(row);
    return bundle;
  } catch {
    return stored;
  }
}

/** Brings the device's copy of the facility's forms up to date; asks the server at most every five minutes. */
export async function refreshCustomFormsCache({ force = false } = {}): Promise<OfflineFormsBundle | null> {
  listenOnce();
  const facilityId = getFacilityId();
  if (!facilityId) return null;
  // A facility that was never fetched counts from 0 and is therefore stale.
  if (!force && Date.now() - (fetchedAt.get(facilityId) ?? 0) < FRESH_MS) return storedBundle(facilityId);
  let refresh = underWay.get(facilityId);
  if (!refresh) {
    // Nothing is awaited between looking into the map and setting the entry, so two callers cannot
    // both start a request. Even a forced refresh joins one that is running.
    refresh = fetchBundle(facilityId).finally(() => underWay.delete(facilityId));
    underWay.set(facilityId, refresh);
  }
  return refresh;
}

/** The patient's record as this device last saw it. */
function findCachedPatient(patientId: string): Fields | null {
  // Ids are compared as text, so a numeric id matches as well.
  const isWanted = (record: unknown): record is Fields =>
    isRecord(record) && [record.id, record._id].some(id => id !== undefined && String(id) === patientId);
  try {
    for (const address of [path`/patients/${patientId}`, path`/patients/${patientId}/with-diagnoses`]) {
      const answer = localCache.getCachedResponse(address);
      const data = isRecord(answer) ? answer.data : undefined;
      // The record may lie at data.patient, data, patient or the top; the matching id tells which
      // of them it is.
      const holders = [
        isRecord(data) ? data.patient : undefined,
        data,
        isRecord(answer) && answer.patient,
        answer,
      ];
      const found = holders.find(isWanted);
      if (found) return found;
    }
    // The list of patients is the last resort, when neither address was answered before.
    return localCache.getCollection<Fields>('patients').find(isWanted) ?? null;
  } catch {
    return null;
  }
}

/** Whole months since a date of birth, reckoned in UTC; null when it cannot be read or lies ahead. */
export function ageInMonthsFromBirthDate(birthDate: unknown, now = timeNow()): number | null {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(asText(birthDate)) ?? [];
  if (!year) return null;
  // For a birth on 2024-03-15 and today 2026-05-10 this gives 24 + 2 = 26 months; day 10 is before
  // day 15, so 25 are complete.
  const months = 12 * (now.getUTCFullYear() - Number(year)) + (now.getUTCMonth() + 1 - Number(month));
  const age = now.getUTCDate() < Number(day) ? months - 1 : months;
  return age < 0 ? null : age;
}

/**
 * Any other word gives null, which means not known, and so refuses no form.
 */
export function audienceSex(gender: unknown): 'male' | 'female' | null {
  const word = asText(gender).toLowerCase();
  if (word === 'male' || word === 'm') return 'male';
  return word === 'female' || word === 'f' ? 'female' : null;
}

/**
 * Null means not known in each of these, which is different from a known false for "pregnant".
 */
export interface AudienceFacts {
  sex: string | null;
  ageMonths: number | null;
  pregnant: boolean | null;
  encounterType: string | null;
}

/** Whether a form is meant for somebody. What is not known of them never refuses. */
export function FORM_AUDIENCE_CHECK(
  audience: FormAudience | null | undefined,
  facts: AudienceFacts,
): boolean {
  const { sex = [], ageMinMonths, ageMaxMonths, pregnant, encounterTypes = [] } = audience ?? {};
  const { ageMonths } = facts;
  // An empty list means everybody.
  if (sex.length > 0 && facts.sex && !sex.includes(facts.sex)) return false;
  // Both bounds are inclusive: a maximum of 59 months still admits 59 and refuses 60.
  if (ageMonths !== null && typeof ageMinMonths === 'number' && ageMonths < ageMinMonths) return false;
  if (ageMonths !== null && typeof ageMaxMonths === 'number' && ageMonths > ageMaxMonths) return false;
  if (pregnant === true && facts.pregnant === false) return false;
  return !(encounterTypes.length > 0 && facts.encounterType && !encounterTypes.includes(facts.encounterType));
}

/** The placements at a point of care that are meant for somebody, each form once. */
export function placementsFor(
  placements: readonly FormPlacement[],
  { touchpoint, departmentId, workspaceTab }: Omit<FormPlaceContext, 'patientId'>,
  facts: AudienceFacts,
): FormPlacement[] {
  // Filled while the filter runs, so the order of the placements matters: the first that fits
  // wins, and one that does not fit leaves room for a later one of the same form.
  const codes = new Set<string>();
  return placements.filter(placement => {
    // No departments listed means all of them. A placement limited to some departments is not
    // offered when the department is unknown, whereas offInDepartments needs a known department to
    // take effect.
    const { departmentIds = [], offInDepartments = [], formCode = '' } = placement;
    const isOffered =
      placement.touchpoint === touchpoint &&
      placement.isActive !== false &&
      !placement.suspendedReason &&
      (departmentIds.length === 0 || (departmentId !== undefined && departmentIds.includes(departmentId))) &&
      (!workspaceTab || (placement.workspaceTab ?? 'specialty') === workspaceTab) &&
      !(departmentId && offInDepartments.includes(departmentId)) &&
      FORM_AUDIENCE_CHECK(placement.audience, facts) &&
      !codes.has(formCode);
    if (isOffered) codes.add(formCode);
    return isOffered;
  });
}

/** Which forms a place offers, as far as this device can tell; null when it holds no forms of the facility. */
export async function getOfflineAvailableForms(
  context: Omit<FormPlaceContext, 'encounterId' | 'enrolmentId'>,
): Promise<AvailableForms | null> {
  const bundle = await storedBundle();
  if (!bundle) return null;
  const { touchpoint, patientId, encounterType } = context;
  // A patient unknown to the device becomes an empty record: sex and age are then null and hold no
  // form back.
  const patient = findCachedPatient(patientId) ?? (await storedPatient(patientId))?.patient ?? {};
  const facts: AudienceFacts = {
    sex: audienceSex(firstOf(patient.gender, patient.sex)),
    ageMonths: ageInMonthsFromBirthDate(patient.dateOfBirth),
    pregnant: null,
    encounterType: encounterType ?? null,
  };
  // What was already filled is not known here, so each form starts as "unknown" and may be added;
  // withFilledForms can correct that from the entries on the device.
  const forms = placementsFor(bundle.placements ?? [], context, facts).map(placement => ({
    formCode: placement.formCode ?? '',
    name: placement.formName ?? '',
    version: placement.version,
    placementId: placement.placementId,
    requirement: placement.requirement,
    frequency: placement.frequency,
    state: 'unknown',
    canAddAnother: true,
    count: 0,
    last: null,
    offline: true,
  }));
  return { touchpoint, forms, requiredMissing: [], offline: true, cachedAt: bundle.generatedAt };
}

/** A form as it is filled, with the version that is live. */
export interface FillDefinition {
  /**
   * "version" is that of the definition given here, and "liveVersion" is absent when the form is
   * no longer live.
   */
  formCode: string;
  version: number;
  liveVersion?: number;
  status?: string;
  definition: ClinicalFormDefinition;
  offline?: boolean;
}

export async function getOfflineFormDefinition(
  formCode: string,
  version?: number,
): Promise<FillDefinition | null> {
  const { forms = [], former = [] } = (await storedBundle()) ?? {};
  const live = forms.find(each => each.formCode === formCode);
  // Versions are compared as numbers, so '2' and 2 are the same.
  const isWanted = (form: BundledForm) =>
    form.formCode === formCode && Number(form.version) === Number(version);
  const form = version === undefined ? live : [...forms, ...former].find(isWanted);
  if (!form) return null;
  // Says whether the form is live at all, not this version: asking for version 2 while 3 is live
  // gives version 2, liveVersion 3 and "active".
  const status = live ? 'active' : 'retired';
  return {
    formCode,
    version: form.version,
    liveVersion: live?.version,
    status,
    definition: form.definition,
    offline: true,
  };
}

/** Keeps what the record said about a patient, so that forms can be headed and filled without a connection. */
export async function saveOfflinePatientSnapshot(
  patient: Fields | null | undefined,
  snapshot?: OfflinePatientSnapshot | null,
): Promise<void> {
  const facilityId = getFacilityId();
  const patientId = asText(patient?.id);
  if (!facilityId || !patient || !patientId) return;
  try {
    // The row is replaced as a whole, so the earlier snapshot is read first and carried over when
    // the caller brings none.
    const former = await storedPatient(patientId);
    await db.genericCache.put({
      id: patientRowId(facilityId, patientId),
      collection: 'customFormsPatients',
      facilityId,
      timestamp: Date.now(),
      patient,
      snapshot: snapshot ?? former?.snapshot ?? null,
    });
  } catch {
    // The next time the patient's forms are offered, it is tried again.
  }
}

/**
 * Keeps what a screen knows of a patient, for whom this device has nothing yet: a form that is filled without a
 * connection must say whose it is.
 */
export async function rememberPatient(patientId: string, known: Fields): Promise<void> {
  // Never replaces a record that the device already has, and does nothing without a name to show.
  if (!known.fullName || findCachedPatient(patientId) || (await storedPatient(patientId))) return;
  await saveOfflinePatientSnapshot({ ...known, id: patientId });
}

const joined = (...parts: unknown[]) => parts.map(asText).filter(Boolean).join(' ');

function ageText(months: number | null): string {
  if (months === null) return '';
  // 23 months stay "23 months", 24 become "2 years"; years are cut off, not rounded.
  return months < 24 ? `${months} months` : `${Math.floor(months / 12)} years`;
}

/**
 * Empty text becomes null, except in the name and the age, which stay text. The name is put
 * together from its parts only when no full one is recorded.
 */
function patientFacts(patientId: string, record: Fields): ClinicalFormContext['patient'] {
  const { firstName, middleName, lastName } = record;
  const text = (...values: unknown[]) => asText(firstOf(...values)) || null;
  return {
    id: patientId,
    fullName: asText(firstOf(record.fullName, record.name)) || joined(firstName, middleName, lastName),
    hospitalNumber: text(record.mrn, record.hospitalNumber, record.veltoId, record.patientNumber),
    gender: text(record.gender),
    dateOfBirth: text(record.dateOfBirth),
    ageDisplay: ageText(ageInMonthsFromBirthDate(record.dateOfBirth)),
  };
}

const NO_ADMISSION = { id: null, wardName: null, bedNumber: null, provisionalDiagnosis: null };

export interface FormContextRequest {
  patientId: string;
  encounterType?: string;
  encounterId?: string;
  version?: number;
}

/** The facts that come with a form, from what this device knows of patient, encounter and user. */
export async function buildOfflineFormContext(
  formCode: string,
  { patientId, encounterType, encounterId, version }: FormContextRequest,
): Promise<ClinicalFormContext & { formCode: string; version?: number; offline: true }> {
  const row = await storedPatient(patientId);
  const record = row?.patient ?? findCachedPatient(patientId) ?? {};
  const snapshot = row?.snapshot;
  // Spreading null gives an empty object, so the fields below can be read without a signed-in
  // user.
  const user: Fields = { ...getCurrentUser() };
  const core = snapshot?.core ?? {};
  // The snapshot belongs to one encounter. For a different one its date and time would be wrong,
  // so the present moment is used instead.
  const isOther = Boolean(encounterId) && encounterId !== snapshot?.encounterId;
  const facility = getFacilityName() ?? '';

  const definition = (await getOfflineFormDefinition(formCode))?.definition;
  const known = snapshot?.prefillBySource ?? {};
  // Turns values kept by source into values kept by field code: a field "w" with the source
  // "weight" and { weight: 70 } give { w: 70 }. Several fields may share a source.
  const of = <Value>(sources: Readonly<Record<string, Value>>): Record<string, Value> =>
    Object.fromEntries(
      (definition?.fields ?? []).flatMap(({ code, prefill: source }) => {
        // Own keys only, so that a source named like a built-in property of objects finds nothing.
        const value = source && Object.hasOwn(sources, source) ? sources[source] : undefined;
        // Zero and false are kept as known values; only null, undefined and empty text leave the
        // field without a prefill.
        return value === undefined || value === null || value === '' ? [] : [[code, value] as const];
      }),
    );
  // The snapshot's core facts are spread first, so the current user always replaces whoever was
  // recorded in them. prefillAt is given only when there are known values that it could date.
  return {
    formCode,
    version,
    offline: true,
    patient: patientFacts(patientId, record),
    admission: snapshot?.admission ?? NO_ADMISSION,
    letterhead: snapshot?.letterhead ?? { name: facility },
    core: {
      ...core,
      std_encounter_datetime:
        isOther || !core.std_encounter_datetime ? timeNow().toISOString() : core.std_encounter_datetime,
      std_encounter_type: encounterType ?? core.std_encounter_type ?? null,
      std_facility: firstOf(core.std_facility, facility) ?? '',
      std_recorded_by: asText(user.name) || joined(user.firstName, user.lastName),
      std_recorded_by_role: asText(user.role),
    },
    prefill: of(known),
    prefillDays: of(snapshot?.prefillDaysBySource ?? {}),
    prefillAt: Object.keys(known).length > 0 ? (snapshot?.at ?? null) : null,
  };
}
