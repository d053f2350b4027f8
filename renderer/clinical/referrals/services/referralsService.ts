/*
 * Reads the referrals of one patient from the medical history, limited to the current facility
 * scope unless the caller's query says otherwise. The answer is passed on as unknown, so callers
 * must unpack and check it themselves before treating its entries as Referral.
 */
import { readOfPatient } from '#clinical/patients/services/patientReads';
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

/** Referrals between facilities and departments. */
export const referralsService = {
  // The caller's query is spread last and wins over the facility scope, even where it sets a key
  // to undefined.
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
