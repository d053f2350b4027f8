/*
 * Saves vital signs, body metrics and growth of a patient, and reads them back merged with
 * readings still waiting on this device. A save turns a reading into entries of slug and body and
 * posts each to its own address; on a 404 a visit is opened, and saves running for the same
 * patient share it through the `recordings` map. Most reads go through `withUnsent`, which fetches
 * the server's answer and the waiting readings side by side and lets the latter stand in when the
 * server is out of reach. Growth takes a plainer path, with neither visit nor merge.
 */
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { asOwnCopy, noteDeviceAnswer } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { asNumber, expectList, expectRecord, type Fields, idOf, isRecord, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getCurrentUser } from '#core/session/sessionStore';
import { type Query, readOfPatient } from './patientReads';
import { type UnsentReading, unsentVitals } from './unsentVitals';
import {
  type EncounterLink,
  multiVitalsEntries,
  toVisitVitals,
  type VitalEntry,
  type VitalsReading,
  vitalEntry,
  vitalLabel,
} from './vitalTypes';

/** The outcome of a save of several readings; only what is named in `notSaved` needs another try. */
export interface SavedReadings {
  /**
   * True exactly when `notSaved` is empty; one rejected reading makes it false though the others
   * were stored.
   */
  success: boolean;
  /** One a reading, in the order of the readings. */
  results: PromiseSettledResult<unknown>[];
  /**
   * Labels for people to read, such as "Weight", not the slugs used in addresses.
   */
  notSaved: string[];
}

export interface BodyMetrics {
  weight: number | null;
  weightUnit: string;
  weightRecordedAt: string | null;
  height: number | null;
  heightUnit: string;
  heightRecordedAt: string | null;
}

/**
 * Values may come as typed text, since `asNumber` reads them before sending. An empty unit falls
 * back to kg or cm.
 */
export interface BodyMetricsInput extends EncounterLink {
  weight?: number | string | null;
  weightUnit?: string;
  height?: number | string | null;
  heightUnit?: string;
}

export interface GrowthMeasurement {
  weight?: number | null;
  height?: number | null;
  muac?: number | null;
  zScore?: number | null;
  recordedAt?: string;
}

/**
 * An empty or absent link leaves no key at all in the body, because spreading a falsy value adds
 * nothing.
 */
const linkOf = ({ encounterId, encounterType }: EncounterLink): Fields => ({
  ...(encounterId && { encounterId }),
  ...(encounterType && { encounterType }),
});

const readingPath = (patientId: string, slug: string) => path`/patient-vitals/${patientId}/${slug}`;

/**
 * Post and patch of one kind of reading share this item id: patient "p1" and slug "weight" give
 * "p1-weight".
 */
const target = (patientId: string, slug: string) => ({
  collection: 'patient-vitals',
  itemId: `${patientId}-${slug}`,
  localOnlyFields: { patientId, kind: slug },
});

type Method = 'post' | 'patch';

const send = (method: Method, patientId: string, { slug, body }: VitalEntry) =>
  apiClient[method](readingPath(patientId, slug), body, target(patientId, slug));

/**
 * What the running saves of one patient have in common: `running` counts them, and `visit` holds
 * the one creation that they all wait for.
 */
interface Recording {
  running: number;
  visit?: Promise<unknown>;
}

/**
 * Keyed by patient id. An entry lives only while a save for that patient is running, so a later
 * save starts without a remembered visit.
 */
const recordings = new Map<string, Recording>();

/** Readings saved together arrive one by one, and each may find that the patient has no visit: they share one. */
async function whileRecording<T>(patientId: string, work: (recording: Recording) => Promise<T>): Promise<T> {
  // No await stands between this lookup and the count going up, so two saves started together
  // cannot each create their own entry.
  const recording = recordings.get(patientId) ?? { running: 0 };
  recordings.set(patientId, recording);
  recording.running += 1;
  try {
    // The await keeps the count up until the work has settled; returning the bare promise would
    // run the cleanup below at once and drop the shared visit too early.
    return await work(recording);
  } finally {
    recording.running -= 1;
    // The last one out removes the entry, after failure as well as success. With two saves
    // running, the first to finish takes the count from 2 to 1 and the entry stays for the other.
    if (recording.running === 0) recordings.delete(patientId);
  }
}

function openVisit(recording: Recording, patientId: string, vitals: Fields): Promise<unknown> {
  // The promise is stored before it settles, so a second caller gets the same one instead of
  // creating another visit. Only the first caller's `vitals` go into the visit, which is why
  // callers still send their own readings afterwards.
  recording.visit ??= outpatientVisitsService.create({
    patientId,
    clinicianId: idOf(getCurrentUser()),
    department: 'General',
    clinic: 'Main Clinic',
    visitType: 'new_consultation',
    vitals,
  });
  return recording.visit;
}

/**
 * A 404 is the one failure that leads to another attempt by patch or to opening a visit; other
 * errors go straight to the caller or into the results.
 */
const isMissing = (error: unknown) => statusOf(error) === 404;

/**
 * Tries three steps in order: post; on a 404, patch; on another 404, open or join a visit and
 * patch once more. An error other than a 404 ends the chain at once, and so does a visit that
 * cannot be opened.
 */
async function recordOne(patientId: string, entry: VitalEntry): Promise<unknown> {
  return whileRecording(patientId, async recording => {
    try {
      // Awaited here so that a rejection lands in the catch below; without it the fallback would
      // never run.
      return await send('post', patientId, entry);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
    try {
      return await send('patch', patientId, entry);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
    await openVisit(recording, patientId, toVisitVitals(entry));
    return send('patch', patientId, entry);
  });
}

/** Records several readings at once; they share the visit that is opened where the patient has none. */
export async function recordReadings(
  patientId: string,
  entries: readonly VitalEntry[],
): Promise<SavedReadings> {
  return whileRecording(patientId, async recording => {
    const sendAll = (some: readonly VitalEntry[]) =>
      Promise.allSettled(some.map(entry => send('post', patientId, entry)));
    // Settled results keep the order of `entries`; the retry and the labels below both find their
    // reading by that position.
    const results = await sendAll(entries);
    if (results.some(result => result.status === 'rejected' && isMissing(result.reason))) {
      // One visit carries all the readings; where two entries yield the same key, the later one
      // wins.
      const vitals = Object.assign({}, ...entries.map(toVisitVitals)) as Fields;
      // Without the visit the second try says what is wrong.
      await openVisit(recording, patientId, vitals).catch(() => {});
      // Once one 404 has opened the visit, all rejected readings are sent again, including those
      // that failed for another reason.
      const failed = entries.filter((_, place) => results[place]?.status === 'rejected');
      const again = await sendAll(failed);
      // Puts each second outcome back at its reading's first position. If only B of A, B, C
      // failed, `failed` is [B] and `again[0]` replaces `results[1]`. The position is found by
      // object identity, so the entries must be distinct objects.
      for (const [place, entry] of failed.entries()) results[entries.indexOf(entry)] = again[place]!;
    }
    return summary(
      results,
      entries.map(entry => vitalLabel(entry.slug)),
    );
  });
}

/**
 * `labels` must run parallel to `results`, as a label is picked by its index.
 */
function summary(results: PromiseSettledResult<unknown>[], labels: readonly string[]): SavedReadings {
  const notSaved = labels.filter((_, place) => results[place]?.status === 'rejected');
  return { success: notSaved.length === 0, results, notSaved };
}

/**
 * Several readings resolve to a summary even when some fail, so callers must look at `notSaved`; a
 * single reading rejects instead.
 */
function recordVitals(
  patientId: string,
  reading: VitalsReading & { type: 'multiVitals' },
): Promise<SavedReadings>;
function recordVitals(patientId: string, reading: VitalsReading): Promise<unknown>;
async function recordVitals(patientId: string, reading: VitalsReading): Promise<unknown> {
  const link = linkOf(reading);
  // The link is spread last, so it wins over a field of the same name in the body.
  const linked = ({ slug, body }: VitalEntry): VitalEntry => ({ slug, body: { ...body, ...link } });
  if (reading.type === 'multiVitals')
    return recordReadings(patientId, multiVitalsEntries(reading).map(linked));
  return recordOne(patientId, linked(vitalEntry(reading)));
}

type Noted = { notes?: string };

const add = (patientId: string, type: VitalsReading['type'], value: unknown, more: Partial<VitalsReading>) =>
  recordVitals(patientId, { ...more, type, value });

/**
 * Weight and height are sent independently. If one fails, the promise still resolves and names it
 * in `notSaved`; if all that was sent fails, it rejects with the first reason. No visit is opened
 * on this path.
 */
async function recordBodyMetrics(patientId: string, input: BodyMetricsInput): Promise<SavedReadings> {
  const weight = asNumber(input.weight);
  const height = asNumber(input.height);
  // Taken when the person saves, not when the line is back.
  const link = { ...linkOf(input), recordedAt: serverNow().toISOString() };
  const wanted: [slug: string, body: Fields][] = [];
  // Compared with undefined, not by truthiness, so a value of 0 is still sent.
  if (weight !== undefined) wanted.push(['weight', { weight, unit: input.weightUnit || 'kg', ...link }]);
  if (height !== undefined) wanted.push(['height', { height, unit: input.heightUnit || 'cm', ...link }]);
  // Thrown before any request; it also keeps `results` from being empty below.
  if (wanted.length === 0) throw new Error('Provide a weight and/or height value.');
  const results = await Promise.allSettled(
    wanted.map(([slug, body]) => apiClient.post(readingPath(patientId, slug), body, target(patientId, slug))),
  );
  const [first] = results;
  if (first?.status === 'rejected' && results.every(result => result.status === 'rejected'))
    throw first.reason;
  return summary(
    results,
    wanted.map(([slug]) => (slug === 'weight' ? 'Weight' : 'Height')),
  );
}

/**
 * From the slug of a reading to its field name in the server's answers. The merges below skip a
 * kind that is not listed here.
 */
const LIST_OF: Record<string, string> = {
  glucose: 'glucose',
  'heart-rate': 'heartRate',
  'blood-pressure': 'bloodPressure',
  temperature: 'temperature',
  'oxygen-saturation': 'oxygenSaturation',
  'respiratory-rate': 'respiratoryRate',
  'pain-score': 'painScore',
  weight: 'weight',
  height: 'height',
};

/** The record of an answer; an empty one where there is nothing yet. */
function recordIn(answer: unknown): Fields {
  // Unwraps an answer of the form `{ data: … }`: `{ data: { weight: 70 } }` gives `{ weight: 70
  // }`, while `{ data: [] }` or null counts as nothing yet and gives an empty record.
  const inner = isRecord(answer) && 'data' in answer ? answer.data : answer;
  if (isRecord(inner)) return inner;
  const isNothing = inner === null || inner === undefined || (Array.isArray(inner) && inner.length === 0);
  return isNothing ? {} : expectRecord(answer);
}

/**
 * What the server answers, with what waits here. Out of its reach, what was measured on this device is still known:
 * the answer is then a part, and says so.
 */
async function withUnsent(
  patientId: string,
  reading: Promise<unknown>,
  nothing: object,
): Promise<[answer: unknown, unsent: UnsentReading[]]> {
  // The rejection is turned into a value so that `Promise.all` still waits for the waiting
  // readings; they decide whether the error is thrown.
  const [found, unsent] = await Promise.all([
    reading.then(
      value => ({ value }),
      (error: unknown) => ({ error }),
    ),
    unsentVitals(patientId),
  ]);
  if (!('error' in found)) return [found.value, unsent];
  // Only a lost connection is bridged, and only when something is waiting here. A refusal by the
  // server stays an error even if readings wait.
  if (unsent.length === 0 || !isOfflineError(found.error)) throw found.error;
  noteDeviceAnswer(nothing);
  return [nothing, unsent];
}

/**
 * `read` gives the answer its shape, and `add` runs only when readings are waiting.
 */
async function readVitals<T>(
  patientId: string,
  what: string,
  read: (answer: unknown) => T,
  add: (found: T, unsent: UnsentReading[]) => T,
  query?: Query,
  signal?: AbortSignal,
): Promise<T> {
  const address = (id: string) => (what ? path`/patient-vitals/${id}/${what}` : path`/patient-vitals/${id}`);
  const nothing = what === 'latest' || what === 'history' ? {} : [];
  const asked = readOfPatient(patientId, address, { query, signal });
  const [answer, unsent] = await withUnsent(patientId, asked, nothing);
  const found = read(answer);
  return unsent.length > 0 ? add(found, unsent) : found;
}

const withLatest = (latest: Fields, unsent: readonly UnsentReading[]): Fields => {
  const result = { ...latest };
  // Later readings overwrite earlier ones, so this counts on `unsent` running from oldest to
  // newest; `recordedAt` ends up as that of the last.
  for (const each of unsent) {
    const name = LIST_OF[each.kind];
    if (name) result[name] = each;
    if (each.kind === 'blood-pressure')
      Object.assign(result, { systolicBP: each.systolic, diastolicBP: each.diastolic });
    result.recordedAt = each.recordedAt;
  }
  return result;
};

const history =
  (slug: string) =>
  (patientId: string, count?: number, signal?: AbortSignal): Promise<Fields[]> =>
    readVitals(
      patientId,
      slug,
      answer => expectList(answer),
      (rows, unsent) => {
        // Waiting readings go at the end and the cut keeps the tail: with a count of 3, rows r1,
        // r2, r3 and one waiting u give r2, r3, u.
        const all = [...rows, ...unsent.filter(each => each.kind === slug)];
        return count ? all.slice(-count) : all;
      },
      { limit: count },
      signal,
    );

/** Vital signs, weight, height and growth of one patient. */
export const patientVitals = {
  recordVitals,
  addHeartRate: (patientId: string, { rate, notes }: { rate: number } & Noted) =>
    add(patientId, 'heartRate', rate, { notes }),
  addBloodPressure: (
    patientId: string,
    { systolic, diastolic, notes }: { systolic: number; diastolic: number } & Noted,
  ) => add(patientId, 'bp', { systolic, diastolic }, { notes }),
  addTemperature: (
    patientId: string,
    { temperature, unit, notes }: { temperature: number; unit?: string } & Noted,
  ) => add(patientId, 'temperature', temperature, { unit, notes }),
  addOxygenSaturation: (patientId: string, { saturation, notes }: { saturation: number } & Noted) =>
    add(patientId, 'spo2', saturation, { notes }),
  addRespiratoryRate: (patientId: string, { rate, notes }: { rate: number } & Noted) =>
    add(patientId, 'respiration', rate, { notes }),

  /** The latest readings together with the short clinical summary. */
  async getLatestVitals(patientId: string, signal?: AbortSignal): Promise<Fields> {
    const address = (id: string) => path`/patient-medical-history/${id}/summary`;
    const [answer, unsent] = await withUnsent(patientId, readOfPatient(patientId, address, { signal }), {});
    const summary = asOwnCopy(recordIn(answer));
    if (unsent.length === 0) return summary;
    // The latest vitals may stand inside the clinical summary or beside it. The merged ones are
    // put inside, where the first lookup finds them.
    const clinical = recordIn(summary.clinicalSummary);
    const latestVitals = withLatest(recordIn(clinical.latestVitals ?? summary.latestVitals), unsent);
    return { ...summary, clinicalSummary: { ...clinical, latestVitals } };
  },
  /** The latest readings alone. */
  getLatestVitalsSnapshot: (patientId: string, signal?: AbortSignal): Promise<Fields> =>
    readVitals(patientId, 'latest', recordIn, withLatest, undefined, signal),
  /** A list of readings for each vital, under its name. */
  getVitalsHistory: (patientId: string, signal?: AbortSignal): Promise<Fields> =>
    readVitals(
      patientId,
      'history',
      recordIn,
      (found, unsent) => {
        // Copied first, so the answer that was read stays unchanged; a vital without a list yet
        // starts one.
        const lists = { ...found };
        for (const each of unsent) {
          const name = LIST_OF[each.kind];
          if (name) lists[name] = [...listOf(lists[name]), each];
        }
        return lists;
      },
      undefined,
      signal,
    ),
  /** One page of readings of all kinds, newest first. */
  getAllVitals: (
    patientId: string,
    query: { page?: number; limit?: number } = {},
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    readVitals(
      patientId,
      '',
      answer => expectList(answer),
      (rows, unsent) => ((query.page ?? 1) > 1 ? rows : [...unsent.toReversed(), ...rows]),
      query,
      signal,
    ),
  getGlucoseHistory: history('glucose'),
  getHeartRateHistory: history('heart-rate'),
  getBloodPressureHistory: history('blood-pressure'),
  getTemperatureHistory: history('temperature'),
  getOxygenSaturationHistory: history('oxygen-saturation'),
  getRespiratoryRateHistory: history('respiratory-rate'),
  getWeightHistory: history('weight'),
  getHeightHistory: history('height'),

  recordBodyMetrics,

  // A `recordedAt` in the measurement replaces the default time, because the measurement is spread
  // after it.
  addGrowth: (childId: string, measurement: GrowthMeasurement) =>
    // Taken when the person saves, not when the line is back.
    apiClient.post(
      path`/growth-patient-vitals/${childId}`,
      { recordedAt: serverNow().toISOString(), ...measurement },
      {
        collection: 'growth',
        localOnlyFields: { patientId: childId },
      },
    ),
  getGrowthHistory: async (childId: string, signal?: AbortSignal): Promise<GrowthMeasurement[]> => {
    const address = (id: string) => path`/growth-patient-vitals/${id}`;
    return expectList(await readOfPatient(childId, address, { signal, collection: 'growth' }));
  },
};
