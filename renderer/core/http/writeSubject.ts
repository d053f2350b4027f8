import { localCache } from '#core/cache/localCache';
import { getUserDisplayName, patientNumber } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { capital } from '#core/kit/words';
import { looksLikeId, segmentsOf } from '#core/offline/localIds';
import type { SyncQueueRow, WriteSubject } from '#core/offline/store';
import { ownerOf } from './owners';

type Write = Pick<SyncQueueRow, 'endpoint' | 'operation' | 'collection' | 'itemId' | 'data' | 'decidedOn'> & {
  /** What this device notes besides the body; `inWords` says what was done where the address can't. */
  shown?: Fields;
};

/** Words before a patient's identifier in an address. */
const OF_PATIENT = /^(patients?|mpi|(growth-)?patient-vitals)$/;
const IRREGULAR: Record<string, string> = { vitals: 'vital signs', children: 'child', status: 'status' };

const sameId = (id: string) => (item: Fields) => item._id === id || item.id === id;

/** What this device knows of a patient: the record as it was last opened, else one of a list. */
function knownPatient(id: string): Fields | undefined {
  const opened = recordOf(localCache.getCachedResponse(path`/patients/${id}`), 'patient');
  const lately = localCache.getCachedResponse<Fields[]>('known-patients') ?? [];
  return opened ?? lately.find(sameId(id)) ?? localCache.getCollection<Fields>('patients').find(sameId(id));
}

function personOf(
  { endpoint, collection, itemId, data, decidedOn, shown = {} }: Write,
  item: Fields | undefined,
): Fields {
  const body = isRecord(data) ? data : {};
  const segments = segmentsOf(endpoint).map(decodeURIComponent);
  const inPath = segments.find(
    (segment, at) => looksLikeId(segment) && OF_PATIENT.test(segments[at - 1] ?? ''),
  );
  // The record itself, or what it belongs to: a result names nobody, its request does.
  const about = [itemId, shown.requestId, ...segments, ...[decidedOn?.read ?? []].flat().flatMap(segmentsOf)];
  // Whose bed it is changes: a name that came along with the write goes before what was noted earlier.
  const owner = shown.patientName ? undefined : about.map(name => ownerOf(asText(name))).find(Boolean);
  const ofRecord = [body, item ?? {}, shown, owner ?? {}].map(record =>
    idOf(firstOf(record.patientId, record.patient, record.confirmedPatientId)),
  );
  const id = inPath ?? firstOf(...ofRecord) ?? (collection === 'patients' ? itemId : undefined);
  // Some calls send a visit's identifier alone, and only this device notes whose it is.
  const noted = { patientName: shown.patientName };
  const own = id ? knownPatient(id) : undefined;
  const named = [own, item?.patient, item, body.patient, body, noted, owner?.patient, owner].filter(isRecord);
  return named.find(record => getUserDisplayName(record) || record.patientName) ?? {};
}

/** Addresses that say where somebody comes from, and not what is done. */
const ACTIONS: Record<string, string> = {
  'from-outpatient': 'Admission to a ward',
  'from-emergency': 'Admission to a ward',
};

/** Steps whose last word alone says too little: "start" what? */
const STEPS: Record<string, string> = {
  'create-visit/new': 'Outpatient visit',
  'meals/approve': 'Meal count approval',
  'wards/dispatch': 'Meal sent to a ward',
  'wards/receive': 'Meal received on a ward',
  'statements/sign': 'Bed statement',
  'patients/diet': 'Diet and fasting',
  'schedule/administer-batch': 'Vaccines given',
  'schedule/defer': 'Vaccine put off',
  'schedule/custom': 'Vaccine added to the plan',
  'immunization/reaction': 'Reaction to a vaccine',
  'stock/movements': 'Stock movement of the kitchen',
  'work-requests/confirm': 'Confirmation of a repair',
  'inspections/start': 'Inspection started',
  'inspections/complete': 'Inspection recorded',
  'work-orders/start': 'Job started',
  'work-orders/complete': 'Job completed',
  'procurements/receive': 'Goods received',
  'parts/movements': 'Parts movement',
  'results/values': 'Laboratory result',
  'results/complete': 'Laboratory result completed',
  'results/verify': 'Laboratory result verified',
  'requests/collect-sample': 'Sample collected',
  'requests/reject-specimen': 'Sample rejected',
};

const inWords = (word: string) => word.replace(/[-_]+/g, ' ').toLowerCase();

function singular(word: string): string {
  const text = IRREGULAR[word] ?? inWords(word);
  return IRREGULAR[word] ? text : text.replace(/ies$/, 'y').replace(/([^s])s$/, '$1');
}

/** "New note", "Check in", "Change of patient", as far as the address tells. */
function actionOf({ endpoint, operation, collection }: Write): string {
  const segments = segmentsOf(endpoint);
  const last = segments.at(-1) ?? collection;
  const step = segments.filter(segment => !looksLikeId(segment)).slice(-2);
  const known = ACTIONS[last] ?? (looksLikeId(last) ? undefined : STEPS[step.join('/')]);
  if (known) return known;
  const isRecord = looksLikeId(last);
  if (operation === 'delete') return `Removal of ${singular(isRecord ? collection : last)}`;
  if (isRecord) return `Change of ${singular(collection)}`;
  const isList = operation === 'create' && (/[^s]s$/.test(last) || last in IRREGULAR);
  const text = isList ? `new ${singular(last)}` : inWords(last);
  return capital(text);
}

interface KnownFields {
  /** Fields that leave the record as this device knows it: forms often send all that they show. */
  unchanged: string[];
  /** What the others held before. */
  known?: Fields;
}

/** What this device knows of the fields of a change. */
export function knownFields({ endpoint, operation, collection, itemId, data }: Write): KnownFields {
  if (operation !== 'update' || !isRecord(data)) return { unchanged: [] };
  try {
    const opened = recordOf(localCache.getCachedResponse(endpoint), singular(collection));
    const record = opened ?? localCache.getCollection<Fields>(collection).find(sameId(itemId ?? ''));
    if (!record) return { unchanged: [] };
    const isSame = (name: string) => JSON.stringify(record[name]) === JSON.stringify(data[name]);
    const changed = Object.keys(data).filter(name => !isSame(name));
    const unchanged = Object.keys(data).filter(isSame);
    // What somebody entered here is not what the server has.
    if (record._isLocal) return { unchanged };
    return {
      unchanged,
      known: Object.fromEntries(changed.map(name => [name, record[name] ?? null])),
    };
  } catch {
    return { unchanged: [] };
  }
}

/**
 * Whom and what a write is about, for its author to recognise it by if the server refuses it one day. To be asked
 * for as it is made: later its records may have left this device.
 */
export function subjectOf(write: Write): WriteSubject {
  try {
    const items = write.itemId ? localCache.getCollection<Fields>(write.collection) : [];
    const item = items.find(sameId(write.itemId ?? ''));
    const person = personOf(write, item);
    const planned = asText(firstOf(item?.scheduledDate, item?.startTime));
    const when = planned && formatDateTime(planned, 'short', '');
    return {
      person: getUserDisplayName(person) || asText(person.patientName) || undefined,
      number: patientNumber(person) || undefined,
      action: asText(write.shown?.inWords) || (when ? `${actionOf(write)}, ${when}` : actionOf(write)),
    };
  } catch {
    // A copy that cannot be read must not cost the write.
    return {};
  }
}
