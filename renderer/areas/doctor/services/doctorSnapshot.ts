import { writeLater } from '#core/cache/roomyStorage';
import { readKey, scopedKey } from '#core/cache/scopedStorage';
import { statusOf } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { isRecord } from '#core/kit/answers';

export type DoctorSection =
  | 'doctorStats'
  | 'totalPatients'
  | 'criticalPatients'
  | 'patients'
  | 'schedule'
  | 'tasks'
  | 'referrals'
  | 'consultations'
  | 'patientOverview'
  | 'criticalResults'
  | 'externalCriticals'
  | 'imagingCriticals';

interface Kept<T> {
  value: T;
  /** When the server gave it, in milliseconds. */
  at: number;
}

// It belongs to one doctor in one facility, and goes with the next sign-in like every copy.
const keyOf = (doctorId: string, section: DoctorSection) =>
  scopedKey(`doctor_snapshot_${doctorId}_${section}`);

function keptOf<T>(doctorId: string, section: DoctorSection): Kept<T> | undefined {
  const kept = readKey(keyOf(doctorId, section));
  return isRecord(kept) && typeof kept.at === 'number' ? (kept as unknown as Kept<T>) : undefined;
}

export const writeDoctorSnapshot = (doctorId: string, section: DoctorSection, value: unknown): void =>
  writeLater(keyOf(doctorId, section), JSON.stringify({ value, at: Date.now() }));

export const readDoctorSnapshot = <T>(doctorId: string, section: DoctorSection, fallback: T): T =>
  keptOf<T>(doctorId, section)?.value ?? fallback;

export interface LastKnown<T> {
  value: T;
  /** Set where the server could not be asked: when it gave this. */
  staleSince?: number;
}

/** A refusal is an answer, and must not be covered up by what somebody was allowed to see before. */
const isOutOfReach = (error: unknown): boolean => {
  const status = statusOf(error);
  return status === undefined || status >= 500 || status === 408 || status === 429;
};

/** Reads, and keeps what the server said; where it can't be reached, gives what it said last. */
export async function readOrLastKnown<T>(
  doctorId: string,
  section: DoctorSection,
  read: () => Promise<T>,
  signal?: AbortSignal,
): Promise<LastKnown<T>> {
  try {
    const { value, fromDevice } = await watchDeviceAnswers(read);
    if (!fromDevice) writeDoctorSnapshot(doctorId, section, value);
    return { value };
  } catch (error) {
    const kept = signal?.aborted || !isOutOfReach(error) ? undefined : keptOf<T>(doctorId, section);
    if (!kept) throw error;
    return { value: kept.value, staleSince: kept.at };
  }
}
