/*
 * Looks up a facility's default laboratory and remembers the answer per facility, while callers
 * who ask during a running lookup share its promise. Failures resolve to undefined and are not
 * remembered, so the next call asks again.
 */
import { apiClient } from '#core/http/apiClient';
import { asText, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityId } from './facilityContext';

/**
 * A key with the value undefined means that no laboratory is known to exist, hence the check with
 * has().
 */
const answered = new Map<string, string | undefined>();
const asking = new Map<string, Promise<string | undefined>>();

export function forgetDefaultLaboratories(): void {
  // Emptying both maps also disowns running lookups: their callers still get a result, but it is
  // no longer stored.
  answered.clear();
  asking.clear();
}

/** The laboratory that a facility (by default this one) sends its samples to. */
export function getDefaultLaboratoryId(facilityId = getFacilityId()): Promise<string | undefined> {
  if (!facilityId) return Promise.resolve(undefined);
  if (answered.has(facilityId)) return Promise.resolve(answered.get(facilityId));
  const running = asking.get(facilityId);
  if (running) return running;

  const lookup: Promise<string | undefined> = ask(facilityId)
    .then(({ laboratoryId, final }) => {
      if (final && asking.get(facilityId) === lookup) answered.set(facilityId, laboratoryId);
      return laboratoryId;
    })
    .catch(() => undefined)
    .finally(() => {
      // A lookup started after a reset may hold this place by now, and must not be removed by an
      // older one.
      if (asking.get(facilityId) === lookup) asking.delete(facilityId);
    });
  asking.set(facilityId, lookup);
  return lookup;
}

async function ask(facilityId: string): Promise<{ laboratoryId?: string; final: boolean }> {
  // Unmerged: offline, the cached facility itself would answer, and its id would pass for the laboratory's.
  const answer = await apiClient.get(
    path`/facilities/${facilityId}/default-laboratory`,
    {},
    { _noMerge: true },
  );
  const record = recordOf(answer) ?? {};
  const laboratoryId =
    asText(firstOf(record.laboratoryId, record.id, record.defaultLaboratoryId)) || undefined;
  const fromDevice = isRecord(answer) && answer._offlineCache === true;
  // An id is final from anywhere, but a missing one only if it didn't come from the offline cache;
  // otherwise undefined would stick once online again.
  return { laboratoryId, final: laboratoryId !== undefined || !fromDevice };
}
