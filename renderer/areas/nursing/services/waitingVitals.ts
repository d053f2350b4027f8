import { waitingWrites } from '#core/http/waitingWrites';
import { asText, type Fields } from '#core/kit/answers';
import { patientKey } from './myPatients';

export type WaitingReadings = ReadonlyMap<string, readonly Fields[]>;

/** What was measured on this device and its server doesn't have yet, by patient. */
export async function waitingReadings(): Promise<WaitingReadings> {
  const { changes } = await waitingWrites();
  const found = new Map<string, Fields[]>();
  for (const { collection, fields, sent, refused } of changes) {
    if (collection !== 'patient-vitals' || refused) continue;
    const key = patientKey(fields.patientId);
    const recordedAt = asText(fields.recordedAt) || (sent && new Date(sent.at).toISOString());
    if (key) found.set(key, [...(found.get(key) ?? []), { ...fields, recordedAt }]);
  }
  return found;
}

/** How many doses of each patient were recorded here and not sent yet: the ward's board still counts them as due. */
export async function waitingDoses(): Promise<ReadonlyMap<string, number>> {
  const { changes } = await waitingWrites();
  const found = new Map<string, number>();
  for (const { collection, kind, fields, refused } of changes) {
    if (collection !== 'medication-administrations' || kind !== 'new' || refused) continue;
    const key = patientKey(fields.confirmedPatientId);
    found.set(key, (found.get(key) ?? 0) + 1);
  }
  return found;
}
