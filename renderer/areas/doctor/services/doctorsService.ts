/*
 * Reads the facility's doctors, their profiles, hours, performance and feedback, and sends changes
 * of hours and prescriptions. Lists of doctors go through `staffMemberOf`; a single profile adds
 * the fields of `ownPage` to that. Reads of one record share `record`, and the writes of single
 * slots share the `slots` options.
 */
import { type StaffMember, staffMemberOf } from '#areas/staff/services/staffMember';
import { apiClient } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

/**
 * Reads only what a doctor's page has beyond a staff member; `doctorProfileOf` joins the two.
 */
const ownPage = recordReader('doctor', {
  specializationDisplay: text('specializationDisplay'),
  yearsOfExperience: number('yearsOfExperience'),
  hospitalName: text('hospitalName'),
  isAvailable: flag('isAvailable'),
  /** "YYYY-MM-DD". */
  hireDate: text('hireDate'),
});

/** What a doctor's own page shows. */
export interface DoctorProfile extends StaffMember, Omit<RecordBy<typeof ownPage>, '_id'> {}
/**
 * Both readers get the same source. Where both give a field, the value of `ownPage` stands, as it
 * is spread last.
 */
export const doctorProfileOf = (doctor: Fields): DoctorProfile => ({
  ...staffMemberOf(doctor),
  ...ownPage(doctor),
});

/**
 * The day and both times are required because `addAvailabilitySlot` sends them on. The identifier
 * may stand under either name, or be absent in a slot not yet saved.
 */
export interface AvailabilitySlot extends Fields {
  _id?: string;
  id?: string;
  date: string;
  startTime: string;
  endTime: string;
  department?: string;
}

/** In per cent. */
export interface DoctorPerformance {
  consultationQuality?: number;
  treatmentAdherence?: number;
  followUpCompliance?: number;
}

/**
 * The type parameter is a claim by the caller, not a check: `getPerformance` names its fields, but
 * nothing here verifies that they came.
 */
const record = async <T extends object = Fields>(address: string, signal?: AbortSignal): Promise<T> =>
  expectRecord<T>(await apiClient.get(address, undefined, { signal }), 'doctor');
/**
 * Puts the three slot writes under one collection; each adds its operation or the slot's
 * identifier.
 */
const slots = { collection: 'availability' } as const;

/** The facility's doctors, their hours, and the way in to prescribing. */
export const doctorsService = {
  // One request, for 100 doctors unless the query sets another limit. A larger facility is cut off
  // here, and `getEverybody` is the method for all of them.
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<StaffMember[]> =>
    expectList(await readOfFacility('/doctors', { limit: 100, ...query }, { signal }), 'doctors').map(
      staffMemberOf,
    ),
  /** For choosing one: a doctor beyond the first page must be found too. */
  getEverybody: async (query?: ReadQuery, signal?: AbortSignal): Promise<StaffMember[]> => {
    // A `limit` in `query` replaces the one that `readAllPages` asks for, whereas from page 2 on
    // `page` comes last and can't be replaced. Spreading `false` adds nothing, so the first
    // request carries no `page` of its own.
    const readPage = (page: number, limit: number) =>
      // The first page has the address under which the device keeps its copy.
      readOfFacility('/doctors', { limit, ...query, ...(page > 1 && { page }) }, { signal });
    return (await readAllPages<Fields>(readPage, { keys: ['doctors'] })).rows.map(staffMemberOf);
  },
  // Sends no limit by default, unlike `getAll`.
  getInactive: async (query?: ReadQuery, signal?: AbortSignal): Promise<StaffMember[]> =>
    expectList(await readOfFacility('/doctors/all-inactive-doctors', query, { signal }), 'doctors').map(
      staffMemberOf,
    ),
  getSpecialties: async (signal?: AbortSignal): Promise<unknown[]> =>
    expectList(await apiClient.get('/doctors/specialties', undefined, { signal }), 'specialties'),
  // The record is unwrapped first and shaped second, so a caller gets the same fields whatever the
  // server left out of them.
  getById: async (id: string, signal?: AbortSignal): Promise<DoctorProfile> =>
    doctorProfileOf(await record(path`/doctors/${id}`, signal)),
  getAvailability: (id: string, signal?: AbortSignal) => record(path`/doctors/${id}/availability`, signal),
  getPerformance: (id: string, signal?: AbortSignal) =>
    record<DoctorPerformance>(path`/doctors/${id}/performance`, signal),
  getStats: (id: string, signal?: AbortSignal) => record(path`/doctors/${id}/stats`, signal),
  getFeedback: async (id: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get(path`/doctors/${id}/feedback`, undefined, { _noMerge: true, signal }),
      'feedbacks',
    ),
  syncFhir: (): Promise<unknown> => apiClient.post('/doctors/sync-fhir', {}),

  // Addresses the availability as a whole; single slots have their own methods below.
  updateAvailability: (id: string, body: object): Promise<unknown> =>
    apiClient.put(path`/doctors/${id}/availability`, body),
  listAvailabilitySlots: async (id: string, signal?: AbortSignal): Promise<AvailabilitySlot[]> =>
    expectList<AvailabilitySlot>(
      await apiClient.get(path`/doctors/${id}/availability/slots`, undefined, { noOffline: true, signal }),
      'slots',
    ),
  // Picks four fields out of the slot, so an identifier or anything else it carries is not sent.
  // `addWeeklySlot` posts to the same address but sends its object whole: only the body tells the
  // two apart.
  addAvailabilitySlot: (
    id: string,
    { date, startTime, endTime, department }: AvailabilitySlot,
  ): Promise<unknown> =>
    apiClient.post(
      path`/doctors/${id}/availability/slots`,
      { date, startTime, endTime, department },
      { ...slots, operation: 'create' },
    ),
  /** A time at which they can be booked each week. */
  addWeeklySlot: (id: string, slot: object): Promise<unknown> =>
    apiClient.post(path`/doctors/${id}/availability/slots`, slot, { ...slots, operation: 'create' }),
  // The item is the slot, not the doctor, although both identifiers stand in the address.
  updateAvailabilitySlot: (id: string, slotId: string, body: object): Promise<unknown> =>
    apiClient.patch(path`/doctors/${id}/availability/slots/${slotId}`, body, { ...slots, itemId: slotId }),

  /** Answers the order with its identifier and what is in stock of it. */
  prescribeMedication: (order: object): Promise<unknown> =>
    apiClient.post('/doctors/prescribe-medication', order, {
      collection: 'medications',
      operation: 'create',
    }),
};
