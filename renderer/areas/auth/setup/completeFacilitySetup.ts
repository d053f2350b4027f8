import { isOfflineError, statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { path } from '#core/kit/paths';
import { writeKey } from '#core/session/sessionKeys';
import {
  clearSessionKeys,
  loginWithPassword,
  logoutSession,
  type RegisteredFacility,
  registerFacility,
  type StoredSessionUser,
  setFacilityName,
  updateStoredUser,
} from '#core/session/sessionStore';
import type { FacilitySetupPage, ProvisionedDepartment } from '../setupSteps';
import { adoptPendingSetupFacility, REGISTERED_ALREADY } from '../signin/administratorAdmission';
import type { AdminAccountValues } from './accountRules';
import type { FacilityInfoValues } from './facilityRules';

/** How every facility starts; its administrators change it in the settings. */
export const FACILITY_SETUP_DEFAULTS = {
  slotDuration: 30,
  advanceBookingDays: 30,
  allowOverlapping: false,
  enableDuplicateCheck: false,
};
const SESSION_TIMEOUT = 30;

const EMAIL_TAKEN =
  'This email is already registered to an existing facility. Please go back and use a different email address.';
const SAYS_EMAIL_TAKEN = /email.*already.*use|already.*registered|duplicate.*email/is;

/** The server's refusal in the words of the step on which it is shown. */
function refusalInWords(error: unknown): unknown {
  if (isOfflineError(error) || statusOf(error) === undefined) return error;
  return SAYS_EMAIL_TAKEN.test(apiErrorMessage(error, '')) ? new Error(EMAIL_TAKEN) : error;
}

const register = (info: FacilityInfoValues, account: AdminAccountValues) =>
  registerFacility({
    facilityInfo: info,
    systemConfig: FACILITY_SETUP_DEFAULTS,
    securitySettings: { ...account, sessionTimeout: SESSION_TIMEOUT },
  }).catch(error => {
    throw refusalInWords(error);
  });

/** The new administrator with the names that one of the answers, or the form, knows. */
function withNames(
  user: StoredSessionUser,
  registered: RegisteredFacility,
  account: AdminAccountValues,
): StoredSessionUser {
  const firstName = user.firstName || registered.adminFirstName || account.adminFirstName;
  const lastName = user.lastName || registered.adminLastName || account.adminLastName;
  const username = user.username || registered.adminUsername || account.adminUsername;
  const name = [firstName, lastName].filter(Boolean).join(' ') || username || user.name;
  return { ...user, firstName, lastName, username, name };
}

/**
 * Registers a facility with its first administrator and signs them in. What it throws stands on the last step,
 * with everything typed still there; once the facility is registered, nothing throws any more.
 */
export async function completeFacilitySetup(values: Fields, page: FacilitySetupPage): Promise<void> {
  const account = values as AdminAccountValues;
  const info = page.facilityInfo as FacilityInfoValues;
  const orgType = info.facilityType || page.orgType;
  const registered = await register(info, account);
  const { facilityId, facilityName, adminUsername, existed } = registered;
  const identifier = info.emailAddress || adminUsername;
  const facility = {
    id: facilityId,
    orgType,
    name: facilityName || info.hospitalName,
    administrators: [info.emailAddress, adminUsername].filter(Boolean),
    existed,
  };
  // Pharmacists work on a page of their own, which asks nobody here to take the facility up.
  const isAwaited = facilityId !== '' && (orgType !== 'pharmacy' || existed);
  const tellRegistered = () =>
    page.registered(
      isAwaited ? facility : undefined,
      orgType === 'pharmacy' ? [] : (registered.departments as ProvisionedDepartment[]),
      adminUsername || identifier,
    );
  if (!existed) tellRegistered();

  const answer = await loginWithPassword({ emailOrUsername: identifier, password: account.password }).catch(
    error => {
      if (!existed) return undefined;
      throw isOfflineError(error) ? error : new Error(REGISTERED_ALREADY);
    },
  );
  if (!answer) return page.askToSignIn();
  if (answer.requires2FA) {
    if (existed) tellRegistered();
    return page.askForCode(answer);
  }

  // Signing in has emptied the copies of former sessions, so what is stored from here on stays.
  const isTheirs = !isAwaited || (await adoptPendingSetupFacility(facility));
  if (!isTheirs && existed) {
    // They work elsewhere, and have not asked to go there.
    clearSessionKeys();
    await logoutSession({ force: true }).catch(() => {});
    throw new Error(REGISTERED_ALREADY);
  }
  if (existed) tellRegistered();
  writeKey('velto_facility_type', orgType);
  if (account.currency) writeKey('velto_currency', account.currency);
  setFacilityName(facility.name);
  if (isAwaited && info.linkedLaboratoryId) {
    const link = path`/facilities/${facilityId}/default-laboratory/${info.linkedLaboratoryId}`;
    // The registration has named it already; the settings show it where this did not arrive.
    await apiClient.patch(link, {}, { noOffline: true }).catch(() => {});
  }
  const user = withNames(answer.user, registered, account);
  updateStoredUser(user);
  page.signedIn(user);
}
