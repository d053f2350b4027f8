import { apiClient } from '#core/http/apiClient';
import { type Fields, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

/** A doctor as the directory lists them. */
export interface DoctorRecord extends Fields {
  _id?: string;
  id?: string;
  /** The doctor's user, which appointments and assignments name. */
  userId?: string;
  name?: string;
  firstName?: string;
  lastName?: string;
}

export interface AvailabilitySlot {
  date: string;
  startTime: string;
  endTime: string;
  department?: string;
}

export const doctorsOf = (answer: unknown): DoctorRecord[] => listOf<DoctorRecord>(answer, 'doctors');

const read = (address: string, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, undefined, { signal });

/** The facility's doctors, their hours, and the way in to prescribing. */
export const doctorsService = {
  getAll: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/doctors', { limit: 100, ...query }, { signal }),
  getInactive: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/doctors/all-inactive-doctors', query, { signal }),
  getSpecialties: () => read('/doctors/specialties'),
  getById: (id: string, signal?: AbortSignal) => read(path`/doctors/${id}`, signal),
  getAvailability: (id: string, signal?: AbortSignal) => read(path`/doctors/${id}/availability`, signal),
  getPerformance: (id: string, signal?: AbortSignal) => read(path`/doctors/${id}/performance`, signal),
  getStats: (id: string, signal?: AbortSignal) => read(path`/doctors/${id}/stats`, signal),
  getFeedback: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/doctors/${id}/feedback`, undefined, { _noMerge: true, signal }),
  syncFhir: (): Promise<unknown> => apiClient.post('/doctors/sync-fhir', {}),

  updateAvailability: (id: string, body: object): Promise<unknown> =>
    apiClient.put(path`/doctors/${id}/availability`, body),
  listAvailabilitySlots: (id: string): Promise<unknown> =>
    apiClient.get(path`/doctors/${id}/availability/slots`, undefined, { noOffline: true }),
  addAvailabilitySlot: (id: string, slot: AvailabilitySlot): Promise<unknown> =>
    apiClient.post(path`/doctors/${id}/availability/slots`, slot, {
      collection: 'availability',
      operation: 'create',
    }),
  updateAvailabilitySlot: (id: string, slotId: string, body: object): Promise<unknown> =>
    apiClient.patch(path`/doctors/${id}/availability/slots/${slotId}`, body, {
      collection: 'availability',
      itemId: slotId,
    }),

  prescribeMedication: (order: object): Promise<unknown> =>
    apiClient.post('/doctors/prescribe-medication', order, {
      collection: 'medications',
      operation: 'create',
    }),
};
