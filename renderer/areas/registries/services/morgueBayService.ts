/*
 * Lists and edits the morgue's bays, and puts bodies into them or releases them. Edits to a bay go
 * through the shared resource, while placing and releasing go to an address under the death. Both
 * carry the same collection name, by which the list finds placements still waiting on this device
 * and shows those bays as occupied.
 */
import { getUserDisplayName } from '#core/display/names';
import { apiClient } from '#core/http/apiClient';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, type Fields, inside } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { resource } from '#core/kit/resource';
import type { ReadQuery } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import type { DeceasedListRow } from './death';
import { type MorgueBayRecord, morgueBayOf } from './morgueBay';

export type { MorgueBayRecord } from './morgueBay';

const bays = resource('/registry/morgue-bays', morgueBayOf, { changes: ['deaths'] });
const { collection } = bays;
const ofDeath = (deathId: string) => path`/registry/deaths/${deathId}/morgue-bay`;

/** Whom somebody has put into a bay on this device while it waits to be sent: nobody else is to be put there. */
async function takenHere() {
  // A refused write must not hold its bay, or the bay would look taken by somebody who was never
  // placed there.
  const changes = (await waitingWrites()).changes.filter(({ refused }) => !refused);
  // A death registered here can name its bay at once; the waiting write's own id then serves as
  // the deathId.
  const registered = changes
    .filter(each => each.collection === 'deaths' && each.kind === 'new')
    .map(({ id, fields }) => ({
      bayId: asText(fields.morgueBayId),
      occupant: { deathId: id, name: getUserDisplayName(inside(fields.deceased)) },
    }));
  // These are the fields that assignBay leaves for local use, with the bay as itemId. Other
  // waiting changes to a bay carry no occupant and drop out below for want of a deathId.
  const placed = changes
    .filter(each => each.collection === collection)
    .map(({ id, fields: { occupant } }) => ({
      bayId: id,
      occupant: { deathId: asText(inside(occupant).deathRecordId), name: asText(inside(occupant).name) },
    }));
  // Placements come last, so where both kinds name the same bay, the placement replaces the
  // registration.
  return new Map(
    [...registered, ...placed]
      .filter(({ occupant }) => occupant.deathId)
      .map(({ bayId, occupant }) => [bayId, { ...occupant, daysHeld: undefined }]),
  );
}

/** The facility's places for bodies, and who lies in them. */
export const morgueBayService = {
  /** Of this facility; older records name none. */
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<MorgueBayRecord[]> => {
    // Without a facility in scope, the filter below lets every bay through.
    const facilityId = getFacilityScope()?.facilityId;
    const [all, taken] = await Promise.all([bays.list(query, signal), takenHere()]);
    return all
      .filter(bay => !facilityId || !bay.facilityId || bay.facilityId === facilityId)
      .map(bay => {
        // The server's occupant wins; a waiting one only fills a bay that the server shows as
        // empty.
        const occupant = bay.occupant ?? taken.get(bay._id);
        // The status was worked out before the waiting occupant was known, so it has to be set
        // again here.
        return occupant && !bay.occupant ? { ...bay, occupant, status: 'occupied' } : bay;
      });
  },
  // The body is spread last, so a facilityId in it replaces the one in scope.
  create: (body: Fields) => bays.add({ ...getFacilityScope(), ...body }),
  update: (id: string, changes: Fields) => bays.change(id, changes),
  delete: (id: string) => bays.remove(id),
  /** The server refuses a bay in which somebody lies. */
  assignBay: (
    { _id: deathRecordId, name }: Pick<DeceasedListRow, '_id' | 'name'>,
    { _id, bayNumber }: Pick<MorgueBayRecord, '_id' | 'bayNumber'>,
  ): Promise<unknown> =>
    apiClient.post(
      ofDeath(deathRecordId),
      { morgueBayId: _id },
      {
        collection,
        itemId: _id,
        operation: 'update',
        localOnlyFields: { status: 'occupied', occupant: { deathRecordId, name, bayNumber } },
      },
    ),
  /** The record of the death keeps who lay where. */
  releaseBay: (deathId: string, bayId?: string): Promise<unknown> =>
    apiClient.delete(ofDeath(deathId), { collection, itemId: bayId || deathId }),
};
