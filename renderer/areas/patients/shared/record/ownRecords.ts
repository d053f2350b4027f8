import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { idsOf } from '../../services/patientReads';

/** Whether a record is one of this patient; undefined when it names nobody. */
export function isOfPatient(record: Fields, patientIds: readonly string[]): boolean | undefined {
  const named = firstOf(
    idOf(record.patientId),
    idOf(record.patient),
    record.patientUUID,
    record.patientUuid,
    record.patientRecordId,
  );
  return named === undefined ? undefined : patientIds.includes(asText(named));
}

/** Those of the patient alone, whatever a server sends; who is not named in a record was asked for. */
export async function ownOnly<T extends { patientId?: string }>(
  patientId: string,
  records: readonly T[],
): Promise<T[]> {
  const ids = await idsOf(patientId);
  return records.filter(record => !record.patientId || ids.includes(record.patientId));
}
