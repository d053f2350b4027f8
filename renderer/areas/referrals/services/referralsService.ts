import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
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

/** Referrals between facilities and departments. */
export const referralsService = {
  getInbox: (query: ReferralBoxQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/referrals/inbox', { ...query }, { ...live, signal }),
  /** Takes one of the steps that the server offers for the referral. */
  act: (id: string, payload: { action: string } & Fields): Promise<unknown> =>
    apiClient.post(path`/referrals/${id}/actions`, payload, live),
  delegate: (id: string, body: { doctorId: string; notes?: string }): Promise<unknown> =>
    apiClient.patch(path`/referrals/${id}/delegate`, body, { collection: 'referrals', itemId: id }),
  /** The facilities that a referral can name. */
  getLookupFacilities: (
    facilityType?: string,
    { receivesReferrals }: { receivesReferrals?: boolean } = {},
    signal?: AbortSignal,
  ): Promise<unknown> =>
    apiClient.get(
      '/referrals/lookups/facilities',
      { type: facilityType, receivesReferrals: receivesReferrals || undefined },
      { _noMerge: true, signal },
    ),
  getPatientReferrals: (
    patientId: string,
    query: Readonly<Record<string, unknown>> = {},
    signal?: AbortSignal,
  ): Promise<unknown> =>
    readOfPatient(patientId, id => path`/patient-medical-history/${id}/referrals`, {
      query: { ...getFacilityScope(), ...query },
      signal,
    }),
};
