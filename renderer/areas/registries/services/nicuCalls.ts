import { type NicuAdmission, nicuAdmissionOf } from '#areas/inpatient/services/nicuAdmission';
import { statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';

/** A newborn unit's ward with its free cots. */
export interface NicuWard {
  id: string;
  name: string;
  occupiedBeds?: number;
  totalBeds?: number;
  freeBeds?: { id: string; bedNumber: string }[];
}

/** How many cots there are and are free, over all newborn units. */
export interface NicuCapacity {
  hasNicuWard: boolean;
  totalBeds?: number;
  occupiedBeds?: number;
  availableBeds?: number;
  wards?: NicuWard[];
}

/** One stay in the newborn unit as a patient's history lists it. No field is certain. */
export interface NicuHistoryStay extends Fields {
  id?: string;
  /** "active", "deceased", others. */
  status?: string;
  admissionReason?: string;
  admissionDate?: string;
  dischargeDate?: string;
  lengthOfStayDays?: number;
  gestationalAgeWeeks?: number;
  birthWeightGrams?: number;
  admissionWeightGrams?: number;
  apgarScore1?: number;
  apgarScore5?: number;
  deliveryMode?: string;
  birthComplications?: string;
  ongoingClinicalConcerns?: string;
  dischargeSummary?: string;
  admissionNumber?: string;
  attendingNeonatologistName?: string;
}

const collection = 'nicu-admissions';
const under = (id: string) => path`/nicu/admissions/${id}`;
const alone = { _noMerge: true };

/** The newborn unit's part of the registry. */
export const nicuCalls = {
  /** `shown`: what lists know of the baby until the server has answered. */
  admitToNicu: (body: Fields, shown?: Fields): Promise<unknown> =>
    apiClient.post(
      '/nicu/admissions',
      { ...getFacilityScope(), ...body },
      { collection, localOnlyFields: shown },
    ),
  listNicuAdmissions: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<Page<NicuAdmission>> => {
    const { filter, page, limit, scope } = query;
    const answer = await readOfFacility('/nicu/admissions', { ...query, ...alone }, { signal }).catch(
      error => {
        // Some servers know no more than these. Without the scope everybody's babies would count as somebody's own.
        if (statusOf(error) !== 400 || scope) throw error;
        return apiClient.get('/nicu/admissions', { filter, page, limit, ...alone }, { signal });
      },
    );
    return nicuAdmissionOf.page(answer);
  },
  getNicuAdmissionById: async (id: string, signal?: AbortSignal): Promise<NicuAdmission> =>
    nicuAdmissionOf.one(await apiClient.get(under(id), undefined, { signal })),
  /** An empty choice is sent as null; who cares for a baby must not wait on a device. */
  assignNicuStaff: (
    id: string,
    staff: { primaryNurseId?: string | null; attendingNeonatologistId?: string | null },
  ): Promise<unknown> =>
    apiClient.patch(`${under(id)}/staff`, staff, { collection, itemId: id, noOffline: true }),
  getNicuHistory: async (patientId: string, signal?: AbortSignal): Promise<NicuHistoryStay[]> =>
    expectList<NicuHistoryStay>(
      await readOfFacility(path`/nicu/patients/${patientId}/history`, alone, { signal }),
      'stays',
    ),
  getNicuCapacity: async (signal?: AbortSignal): Promise<NicuCapacity> =>
    expectRecord<NicuCapacity>(await readOfFacility('/nicu/capacity', alone, { signal })),
  /** `patientId`: while it waits here, it stands among the child's own readings, too. */
  addNicuVitals: (admissionId: string, reading: Fields, patientId?: string): Promise<unknown> =>
    apiClient.post(`${under(admissionId)}/vitals`, reading, {
      collection: 'nicu-vitals',
      localOnlyFields: { nicuAdmissionId: admissionId, patientId },
    }),
  /** Of this baby alone: a copy on the device holds readings of others too. */
  getNicuVitals: async (admissionId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get(`${under(admissionId)}/vitals`, { ...query }, { ...alone, signal }),
      'vitals',
    ),
  /** A baby that somebody has moved to a ward since is not sent home from there. */
  dischargeNicuAdmission: (
    stay: Pick<NicuAdmission, '_id'> & Partial<Pick<NicuAdmission, 'status' | 'wardId'>>,
    body: Fields = {},
  ): Promise<unknown> =>
    apiClient.patch(`${under(stay._id)}/discharge`, body, {
      collection,
      itemId: stay._id,
      localOnlyFields: { status: 'discharged' },
      decidedOn: {
        read: under(stay._id),
        facts: { state: [stay.status, 'status'], ward: [stay.wardId, 'wardId'] },
        done: { summary: [asText(body.dischargeSummary), 'dischargeSummary'] },
      },
    }),
};
