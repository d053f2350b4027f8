import { apiClient } from '#core/http/apiClient';
import { asText, expectRecord, type Fields, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityScope } from '#core/session/requestScope';

interface Facility {
  facilityId?: string;
}

/** Which buttons somebody has at the top of a patient's screen. */
export interface NurseActions {
  /** Values of `NURSE_CHART_ACTIONS`. */
  actions: string[];
  /** Nobody has chosen for her yet. */
  isDefault: boolean;
}

async function read(address: string, facility: Facility, signal?: AbortSignal): Promise<NurseActions> {
  const query = { ...getFacilityScope(), ...facility };
  const answer = await apiClient.get(address, query, { _noMerge: true, noOffline: true, signal });
  const known: Fields = Array.isArray(answer) ? { actions: answer } : expectRecord(answer);
  return {
    actions: listOf<unknown>(known, 'actions').map(asText).filter(Boolean),
    isDefault: known.isDefault === true,
  };
}

/** A nurse's chart actions. What somebody may do is the server's to say: nothing of it is kept on a device. */
export const nurseActionsService = {
  mine: (facility: Facility = {}, signal?: AbortSignal) => read('/nurse-actions/me', facility, signal),
  get: (userId: string, facility: Facility = {}, signal?: AbortSignal) =>
    read(path`/nurse-actions/${userId}`, facility, signal),
  set: (
    userId: string,
    actions: readonly string[],
    { reason, ...facility }: Facility & { reason?: string } = {},
  ): Promise<unknown> =>
    apiClient.post(
      path`/nurse-actions/${userId}`,
      { actions, ...(reason && { reason }), ...getFacilityScope(), ...facility },
      { noOffline: true },
    ),
};
