import { emitDataChanged } from '#core/events/dataChanged';

/** Whatever shows where patients are: one move changes all of it. */
const COLLECTIONS = [
  'beds',
  'wards',
  'allocations',
  'admissions',
  'encounters',
  'patients',
  'transfers',
  'emergency',
  'icuAdmissions',
  // What a ward has to do for somebody goes along with them.
  'clinical-tasks',
];

/** Runs a write that changes where somebody is, and tells the screens of this page. */
export async function moving<T>(write: Promise<T>, action: 'create' | 'update' = 'update'): Promise<T> {
  const answer = await write;
  emitDataChanged(COLLECTIONS, action);
  return answer;
}
