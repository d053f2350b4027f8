/*
 * Gathers the session functions into one object and one set of exports, and connects them to the
 * layers that need to know who is signed in and where. Importing it has effects: the request
 * layer, the local cache and the offline queue receive functions that look up the session when
 * they are called. That is why the connections can be made before a page has set its scope or
 * restored anything.
 */
import { localCache } from '#core/cache/localCache';
import {
  getAuthToken,
  setApiCountryCodeGetter,
  setApiFacilityIdGetter,
  setAuthToken,
  setRecordAccess,
  setTokenRestorer,
} from '#core/http/request';
import { idOf } from '#core/kit/answers';
import { getDefaultLaboratoryId } from './defaultLaboratory';
import * as facility from './facilityContext';
import { selectFacility } from './facilitySelection';
import { fetchFacilityFeatures } from './featureFetch';
import { watchFacilityManagementFlags } from './managementFlags';
import { followOtherWindows } from './otherWindows';
import { checkPasswordRules, requestPasswordReset, resetPasswordWithOtp } from './passwords';
import { registerFacility } from './registration';
import { hasHealthRecordSession } from './requestScope';
import { restoreSession } from './restore';
import {
  clearFacilitySelection,
  clearScopedSession,
  clearSessionKeys,
  copySessionToScope,
} from './sessionEnd';
import { getLastActiveAt, getSessionScope, readKey, setSessionScope, touchLastActive } from './sessionKeys';
import {
  followSessionUser,
  getCurrentUser,
  getSessionOwner,
  setSessionOwner,
  storeSession,
  updateStoredUser,
} from './sessionUser';
import { loginWithPassword, resendTwoFactorCode, verifyTwoFactor } from './signIn';
import { logoutSession } from './signOut';

export { getDefaultLaboratoryId } from './defaultLaboratory';
export * from './facilityContext';
export type { FacilityRecord } from './facilityRecord';
export { addFacilityLoader, selectFacility } from './facilitySelection';
export { fetchFacilityFeatures } from './featureFetch';
export { followHospitalClock, hospitalMoment, hospitalZone } from './hospitalClock';
export { watchFacilityManagementFlags } from './managementFlags';
export * from './passwords';
export { type RegisteredFacility, registerFacility } from './registration';
export type { Registration } from './registrationBody';
export { hasHealthRecordSession } from './requestScope';
export { restoreSession } from './restore';
export * from './sessionEnd';
export {
  getLastActiveAt,
  getSessionScope,
  type SessionScope,
  setSessionScope,
  touchLastActive,
} from './sessionKeys';
export { getCurrentUser, type StoredSessionUser, storeSession, updateStoredUser } from './sessionUser';
export * from './signIn';
export { logoutSession, type SignOutOptions } from './signOut';

/** Who is signed in on this page, and in which facility. */
export const sessionStore = {
  ...facility,
  setSessionScope,
  getSessionScope,
  getCurrentUser,
  getLastActiveAt,
  updateStoredUser,
  touchLastActive,
  storeSession,
  copySessionToScope,
  clearScopedSession,
  clearSessionKeys,
  clearFacilitySelection,
  watchFacilityManagementFlags,
  loginWithPassword,
  verifyTwoFactor,
  resendTwoFactorCode,
  selectFacility,
  restoreSession,
  fetchFacilityFeatures,
  getDefaultLaboratoryId,
  logoutSession,
  registerFacility,
  requestPasswordReset,
  resetPasswordWithOtp,
  checkPasswordRules,
};

// The function is handed over, not its result, so a facility chosen later counts without
// connecting again.
setApiFacilityIdGetter(facility.getFacilityId);
setApiCountryCodeGetter(facility.getFacilityCountryCode);
localCache.setFacilityIdGetter(facility.getFacilityId);
followSessionUser();
// The answer depends on the scope and on whether the page has opened a session itself, both of
// which may change after loading.
setRecordAccess(hasHealthRecordSession);
setTokenRestorer(() => {
  // In the laboratory and surveillance scopes the stored token speaks to another server, unless
  // this page has taken up a health record session of its own.
  if (!hasHealthRecordSession()) return;
  // By now the stored session may be that of somebody who has signed in in another window.
  const stored = idOf(getCurrentUser());
  // A token already held is never replaced. With "ana" as owner and "ben" stored, nothing is taken
  // up; a page without an owner yet falls back to the stored user, so the two agree.
  if (getAuthToken() || stored !== (getSessionOwner() ?? '')) return;
  const token = readKey('velto_auth_token');
  if (!token?.trim()) return;
  setAuthToken(token);
  // From here on the owner is fixed. Without it, the owner would be read from the storage and
  // would silently follow whoever signs in elsewhere.
  setSessionOwner(stored);
});
// Comes last, when the getters and the restorer are in place.
followOtherWindows();
