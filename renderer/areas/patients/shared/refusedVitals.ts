import { listen } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';
import {
  dismissRefusedWrites,
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
} from '#core/offline/refusedWrites';
import { noteRecordedAnew } from '#ui/clinical/tellUnsentAlarm';
import { recordReadings } from '../services/patientVitals';
import type { VitalEntry, VitalSlug } from '../services/vitalTypes';

const READING = /^\/patient-vitals\/([^/?]+)\/([^/?]+)$/;

/** One more try each: what is refused again stays with its author. */
const tried = new Set<string>();

const patientOf = ({ endpoint }: RefusedWrite) => decodeURIComponent(READING.exec(endpoint)?.[1] ?? '');

function entryOf({ endpoint, data, queuedAt }: RefusedWrite): VitalEntry {
  const body = isRecord(data) ? data : {};
  const recordedAt = body.recordedAt ?? new Date(queuedAt).toISOString();
  return { slug: READING.exec(endpoint)?.[2] as VitalSlug, body: { ...body, recordedAt } };
}

/**
 * Vitals need a visit. Measured without a connection, nobody could see that the patient had none: the server
 * then refuses the reading, and it is recorded anew with a visit opened for it.
 */
async function recordRefusedVitals(): Promise<void> {
  const refused = getRefusedWrites().filter(
    write =>
      write.status === 404 && READING.test(write.endpoint) && isOwnRefusal(write) && !tried.has(write.id),
  );
  for (const patientId of new Set(refused.map(patientOf))) {
    const own = refused.filter(write => patientOf(write) === patientId);
    for (const { id } of own) tried.add(id);
    const { results } = await recordReadings(patientId, own.map(entryOf));
    const recorded = own.filter((_, at) => results[at]?.status === 'fulfilled').map(({ id }) => id);
    noteRecordedAnew(recorded);
    await dismissRefusedWrites(recorded);
  }
}

let isWatching = false;

export function watchRefusedVitals(): void {
  if (isWatching) return;
  isWatching = true;
  // Several windows share the list, and each reading is to be recorded once.
  const run = () => void navigator.locks.request('velto_refused_vitals', recordRefusedVitals).catch(() => {});
  listen('velto:sync-end', run);
  run();
}
