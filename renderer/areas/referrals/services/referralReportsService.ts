import { apiClient } from '#core/http/apiClient';
import { expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** Days as "YYYY-MM-DD". */
interface ReportPeriod {
  from?: string;
  to?: string;
}

/** A facility's referrals in a period. */
export interface ReferralReport extends Fields {
  kpis?: Fields;
  recordsRequests?: Fields;
  trend?: Fields[];
}

/** A bundle in the standard of HL7 FHIR R4. */
export interface FhirBundle extends Fields {
  resourceType?: string;
  entry?: unknown[];
}

/** The figures of referrals, and one referral as another system reads it. */
export const referralReportsService = {
  getReport: async ({ from, to }: ReportPeriod = {}, signal?: AbortSignal): Promise<ReferralReport> =>
    expectRecord<ReferralReport>(
      await apiClient.get('/referral-reports', { from, to }, { _noMerge: true, signal }),
    ),
  getPlatformKpis: async (
    { from, to, countryCode }: ReportPeriod & { countryCode?: string } = {},
    signal?: AbortSignal,
  ): Promise<Fields> =>
    expectRecord(
      await apiClient.get(
        '/level-authority/referral-kpis',
        { from, to, countryCode: countryCode || undefined },
        { _noMerge: true, noOffline: true, signal },
      ),
    ),
  getReferralFhir: async (referralId: string): Promise<FhirBundle> =>
    expectRecord<FhirBundle>(
      await apiClient.get(path`/referrals/${referralId}/fhir`, undefined, { noOffline: true }),
    ),
};
