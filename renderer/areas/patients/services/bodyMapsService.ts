import { apiClient } from '#core/http/apiClient';
import { expectList, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { BodyMap, BodyMapKind, BodyMark, BurnRegion } from './bodyMap';
import type { AgeBand } from './bodyRegions';
import { readOfPatient } from './patientReads';

export interface BodyMapFilters {
  /** Without the versions that were replaced. */
  latestOnly?: boolean;
  [more: string]: unknown;
}

/** A new map, or with `supersedesId` the next version of one. */
export interface NewBodyMap {
  kind: BodyMapKind;
  marks?: (Omit<BodyMark, 'id'> & { id?: string })[];
  burnRegions?: BurnRegion[];
  burnTime?: string;
  weightKg?: number;
  notes?: string;
  theatreBookingId?: string | null;
  ageGroup?: AgeBand;
  supersedesId?: string;
  encounterType?: string;
  encounterId?: string;
}

const collection = 'bodyMaps';

const given = (filters: BodyMapFilters) =>
  Object.fromEntries(
    Object.entries(filters)
      .filter(([, value]) => value !== undefined && value !== null && value !== false && value !== '')
      .map(([name, value]) => [name, String(value)]),
  );

/** Body maps are versions: nothing is changed in place, and without the server nothing can be saved. */
export const bodyMapsService = {
  async list(patientId: string, filters: BodyMapFilters = {}, signal?: AbortSignal): Promise<BodyMap[]> {
    const address = (id: string) => path`/patients/${id}/body-maps`;
    return expectList<BodyMap>(await readOfPatient(patientId, address, { query: given(filters), signal }));
  },
  /** Its identifier is missing where the server only says yes. */
  async create(patientId: string, map: NewBodyMap): Promise<Partial<BodyMap>> {
    const options = { collection, noOffline: true };
    return writtenRecord(await apiClient.post(path`/patients/${patientId}/body-maps`, map, options));
  },
  remove: (patientId: string, mapId: string, reason: string): Promise<unknown> =>
    apiClient.delete(
      path`/patients/${patientId}/body-maps/${mapId}`,
      { collection, itemId: mapId, noOffline: true },
      { reason },
    ),
};
