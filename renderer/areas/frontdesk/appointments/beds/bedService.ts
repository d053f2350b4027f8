/*
 * Reads the wards of the facility and the beds of one ward, and books a bed for a patient.
 */
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { readAsSent, readOfFacility } from '#core/session/facilityReads';

/**
 * No field is certain to be there, so callers must cope with a missing id or name.
 */
export interface Ward extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  wardName?: string;
  availableBeds?: number;
}

export interface Bed extends Fields {
  _id?: string;
  id?: string;
  bedNumber?: string;
  number?: string;
  status?: string;
  patientName?: string;
}

export interface BedAllocation {
  patientId: string;
  bedId: string;
  /** Now, in UTC. */
  allocationDate: string;
}

export const listWards = async (signal?: AbortSignal): Promise<Ward[]> =>
  expectList<Ward>(await readOfFacility('/bed-management/wards', {}, { signal }), 'wards');

/**
 * Asks for one ward's beds, so `wardId` must not be empty: it is part of the path.
 */
export const listBeds = async (wardId: string, signal?: AbortSignal): Promise<Bed[]> =>
  expectList<Bed>(await readAsSent(path`/bed-management/wards/${wardId}/bed-tiles`, {}, signal), 'beds');

/**
 * The answer is passed on unread, and a failure is left to the caller.
 */
export const allocateBed = (body: BedAllocation): Promise<unknown> =>
  apiClient.post('/bed-management/allocations', body, { collection: 'allocations' });
