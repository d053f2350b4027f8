import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityScope } from '#core/session/requestScope';
import {
  DEFAULT_NURSE_SCOPE_LEVEL,
  type NurseScope,
  type NurseScopeLevel,
  type NurseScopeRow,
  normalizeNurseScopeLevels,
  scopeBody,
} from './nurseScopeRules';

interface Facility {
  facilityId?: string;
}

/** How many patients a level would show somebody now, or why nobody can say. */
export interface ScopePreview {
  patients?: number;
  unavailable?: string;
}

const scoped = (facility: Facility = {}) => ({ ...getFacilityScope(), ...facility });
/** Rights are the server's to say: none of these answers is kept on a device. */
const read = (address: string, query: Fields, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, query, { _noMerge: true, noOffline: true, signal });
const write = (address: string, body: Fields): Promise<unknown> =>
  apiClient.post(address, body, { noOffline: true });

/** Which patients each nurse's lists show. */
export const nurseScopeService = {
  list: async (facility?: Facility, signal?: AbortSignal): Promise<NurseScopeRow[]> =>
    expectList<NurseScopeRow>(await read('/nurse-scope', scoped(facility), signal), 'nurses'),
  get: async (userId: string, facility?: Facility, signal?: AbortSignal): Promise<NurseScope> =>
    expectRecord<NurseScope>(await read(path`/nurse-scope/${userId}`, scoped(facility), signal), 'scope'),
  set: (userId: string, { facilityId, ...scope }: NurseScope & Facility): Promise<unknown> =>
    write(path`/nurse-scope/${userId}`, { ...scopeBody(scope), ...scoped(facilityId ? { facilityId } : {}) }),
  getWards: async (userId: string, facility?: Facility, signal?: AbortSignal): Promise<string[]> =>
    expectList<unknown>(await read(path`/nurse-scope/${userId}/wards`, scoped(facility), signal), 'wards')
      .map(ward => asText(isRecord(ward) ? firstOf(ward.wardId, ward.id) : ward))
      .filter(Boolean),
  setWards: (userId: string, wardIds: readonly string[], facility?: Facility): Promise<unknown> =>
    write(path`/nurse-scope/${userId}/wards`, { wardIds, ...scoped(facility) }),
  /**
   * Decides what somebody's lists show. What belongs to a view that she has no more goes with it: the end of the whole
   * hospital would go on to mark her as expiring, and former wards would come back with the next one that she is given.
   */
  decide: async (userId: string, scope: NurseScope): Promise<void> => {
    const known = normalizeNurseScopeLevels(scope);
    const levels = known.length > 0 ? known : [DEFAULT_NURSE_SCOPE_LEVEL];
    const { wardIds = [], reason, expiresAt } = scope;
    const hasWards = levels.includes('ward');
    if (hasWards && wardIds.length > 0) await nurseScopeService.setWards(userId, wardIds);
    await nurseScopeService.set(userId, {
      levels,
      ...(!hasWards && { wardIds: [] }),
      ...(levels.includes('facility') && { reason, expiresAt }),
    });
  },
  enforcement: async (facility?: Facility, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await read('/nurse-scope/report/enforcement', scoped(facility), signal)),
  preview: async (
    userId: string | null | undefined,
    level: NurseScopeLevel,
    of: Facility & { departmentId?: string; wardIds?: string } = {},
    signal?: AbortSignal,
  ): Promise<ScopePreview> =>
    expectRecord<ScopePreview>(
      await read('/nurse/scope-preview', { userId: userId ?? undefined, level, ...scoped(of) }, signal),
    ),
};
