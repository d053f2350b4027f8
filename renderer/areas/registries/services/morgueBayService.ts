import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { resource } from '#core/kit/resource';
import type { ReadQuery } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { type MorgueBayRecord, morgueBayOf } from './morgueBay';

export type { MorgueBayRecord } from './morgueBay';

const bays = resource('/registry/morgue-bays', morgueBayOf, { changes: ['deaths'] });
const { collection } = bays;
const ofDeath = (deathId: string) => path`/registry/deaths/${deathId}/morgue-bay`;

/** The facility's places for bodies, and who lies in them. */
export const morgueBayService = {
  /** Of this facility; older records name none. */
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<MorgueBayRecord[]> => {
    const facilityId = getFacilityScope()?.facilityId;
    const all = await bays.list(query, signal);
    return all.filter(bay => !facilityId || !bay.facilityId || bay.facilityId === facilityId);
  },
  create: (body: Fields) => bays.add({ ...getFacilityScope(), ...body }),
  update: (id: string, changes: Fields) => bays.change(id, changes),
  delete: (id: string) => bays.remove(id),
  /** The server refuses a bay in which somebody lies. */
  assignBay: (deathId: string, { _id }: Pick<MorgueBayRecord, '_id'>): Promise<unknown> =>
    apiClient.post(
      ofDeath(deathId),
      { morgueBayId: _id },
      {
        ...{ collection, itemId: _id, operation: 'update' },
        localOnlyFields: { status: 'occupied' },
      },
    ),
  /** The record of the death keeps who lay where. */
  releaseBay: (deathId: string, bayId?: string): Promise<unknown> =>
    apiClient.delete(ofDeath(deathId), { collection, itemId: bayId || deathId }),
};
