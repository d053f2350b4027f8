import { getAuthToken } from '#core/http/request';
import { isRecord, recordOf } from '#core/kit/answers';
import { callWithSession } from './authCalls';
import {
  type FacilityFeatures,
  getFacilityId,
  getStoredFacilityFeatures,
  storeFacilityFeatures,
} from './facilityContext';

/** Asks which modules the facility may use; while the server doesn't say, the stored answer stays in force. */
export async function fetchFacilityFeatures(): Promise<FacilityFeatures | undefined> {
  if (!getAuthToken()) return getStoredFacilityFeatures();
  const facilityId = getFacilityId();
  try {
    const answer = await callWithSession('/facility-features/me', { timeoutMs: 5_000 });
    if (getFacilityId() !== facilityId) return getStoredFacilityFeatures();
    const features = answer.ok ? recordOf<FacilityFeatures>(answer.body) : undefined;
    if (answer.status === 404) storeFacilityFeatures(undefined);
    else if (isRecord(features) && features.features) storeFacilityFeatures(features);
  } catch {
    // Out of reach.
  }
  return getStoredFacilityFeatures();
}
