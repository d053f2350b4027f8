import { type Fields, idOf, isRecord } from '#core/kit/answers';

/**
 * Whose record it is, by identifiers: a write may name a stay, a visit or a laboratory's result alone, and its author must
 * recognise it later. In the page's memory only.
 */
const owners = new Map<string, Fields>();
const MOST = 10_000;

/** What a row of a board says of the one patient in it: its own record, their stay, their visit. */
const OF_THE_SAME = ['_id', 'id', 'admissionId', 'encounterId', 'visitId', 'requestId'];

function ownerIn(record: Fields): Fields | undefined {
  const { patient, patientId, patientName } = record;
  if (isRecord(patient)) return { patient, patientId: idOf(patientId) || idOf(patient), patientName };
  return patientName || patientId ? { patientId: idOf(patientId), patientName } : undefined;
}

/** Remembers whom an answer is about; lists stand in it at most two levels down. */
export function noteOwners(answer: unknown, depth = 0): void {
  if (Array.isArray(answer)) {
    for (const each of answer) noteOwners(each, depth);
    return;
  }
  if (!isRecord(answer)) return;
  const owner = ownerIn(answer);
  if (owner)
    for (const name of OF_THE_SAME) {
      const id = answer[name];
      if (typeof id === 'string' && id) owners.set(id, owner);
    }
  else if (depth < 2)
    for (const value of Object.values(answer))
      if (typeof value === 'object' && value !== null) noteOwners(value, depth + 1);
  if (owners.size > MOST)
    for (const oldest of owners.keys()) {
      owners.delete(oldest);
      if (owners.size <= MOST) break;
    }
}

export const ownerOf = (id: string): Fields | undefined => owners.get(id);
