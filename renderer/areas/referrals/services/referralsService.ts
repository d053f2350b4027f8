import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import { expectList, expectPage, type Fields, type Page, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityScope } from '#core/session/requestScope';

/** A patient sent to another facility or department. No field is certain. */
export interface Referral extends Fields {
  _id?: string;
  id?: string;
  referralNumber?: string;
  date?: string;
  referralDate?: string;
  createdAt?: string;
  status?: string;
  priority?: string;
  reasonShort?: string;
  reasonForReferral?: string;
  referredToFacilityName?: string;
  referredToFacility?: string;
  referralToFacility?: string;
  referringClinician?: { name?: string };
  clinicalSummary?: string;
}

/** What a box shows: everything, a part of the facility, or only the own referrals. */
export interface ReferralBoxQuery {
  scope?: 'facility' | 'department' | 'mine';
  /** "open", "closed", "all", or status codes joined by commas. */
  status?: string;
  page?: number;
  limit?: number;
  priority?: string;
  q?: string;
  channel?: 'external' | 'velto';
}

// Two facilities share these: what a device remembers of them, or does without them, could be wrong by now.
const live = { noOffline: true };

/** A referral after a step that was taken with it. */
const referralOf = (answer: unknown): Referral => recordOf<Referral>(answer, 'referral') ?? {};

/** Referrals between facilities and departments. */
export const referralsService = {
  getInbox: async (query: ReferralBoxQuery = {}, signal?: AbortSignal): Promise<Page<Referral>> =>
    expectPage<Referral>(
      await apiClient.get('/referrals/inbox', { ...query }, { ...live, signal }),
      'referrals',
    ),
  /** Takes one of the steps that the server offers for the referral. */
  act: async (id: string, payload: { action: string } & Fields): Promise<Referral> =>
    referralOf(await apiClient.post(path`/referrals/${id}/actions`, payload, live)),
  delegate: async (id: string, body: { doctorId: string; notes?: string }): Promise<Referral> =>
    referralOf(
      await apiClient.patch(path`/referrals/${id}/delegate`, body, { collection: 'referrals', itemId: id }),
    ),
  /** The facilities that a referral can name. */
  getLookupFacilities: async (
    facilityType?: string,
    { receivesReferrals }: { receivesReferrals?: boolean } = {},
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    expectList(
      await apiClient.get(
        '/referrals/lookups/facilities',
        { type: facilityType, receivesReferrals: receivesReferrals || undefined },
        { _noMerge: true, signal },
      ),
      'facilities',
    ),
  getPatientReferrals: async (
    patientId: string,
    query: Readonly<Record<string, unknown>> = {},
    signal?: AbortSignal,
  ): Promise<Referral[]> =>
    expectList<Referral>(
      await readOfPatient(patientId, id => path`/patient-medical-history/${id}/referrals`, {
        query: { ...getFacilityScope(), ...query },
        signal,
      }),
      'referrals',
    ),
};
