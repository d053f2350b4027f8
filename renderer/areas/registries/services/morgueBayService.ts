import { getUserDisplayName } from '#core/display/names';
import { apiClient } from '#core/http/apiClient';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, type Fields, inside } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { resource } from '#core/kit/resource';
import type { ReadQuery } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { type MorgueBayRecord, morgueBayOf } from './morgueBay';

export type { MorgueBayRecord } from './morgueBay';

const bays = resource('/registry/morgue-bays', morgueBayOf, { changes: ['deaths'] });
const { collection } = bays;
const ofDeath = (deathId: string) => path`/registry/deaths/${deathId}/morgue-bay`;

/** Whom a registration that waits on this device has put where: nobody else is to be put there. */
async function takenHere() {
  const { changes } = await waitingWrites();
  const bodies = changes.filter(each => each.collection === 'deaths' && each.kind === 'new' && !each.refused);
  return new Map(
    bodies.map(({ id: deathId, fields }) => [
      asText(fields.morgueBayId),
      { ...{ deathId, daysHeld: undefined }, name: getUserDisplayName(inside(fields.deceased)) },
    ]),
  );
}

/** The facility's places for bodies, and who lies in them. */
export const morgueBayService = {
  /** Of this facility; older records name none. */
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<MorgueBayRecord[]> => {
    const facilityId = getFacilityScope()?.facilityId;
    const [all, taken] = await Promise.all([bays.list(query, signal), takenHere()]);
    return all
      .filter(bay => !facilityId || !bay.facilityId || bay.facilityId === facilityId)
      .map(bay => {
        const occupant = bay.occupant ?? taken.get(bay._id);
        return occupant && !bay.occupant ? { ...bay, occupant, status: 'occupied' } : bay;
      });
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
