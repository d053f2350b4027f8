import { idOf } from '#core/kit/answers';
import { clearLisAuth } from '#core/lab/labSession';
import { forgetDefaultLaboratories } from './defaultLaboratory';
import {
  clearLastActive,
  getSessionScope,
  keySets,
  readJson,
  readKey,
  removeKeys,
  type SessionScope,
  scopesInUse,
  writeKey,
} from './sessionKeys';
import { setSessionOwner } from './sessionUser';

/** Ends the session that the current scope stores. */
export function clearSessionKeys(): void {
  forgetDefaultLaboratories();
  setSessionOwner(undefined);
  removeKeys(keySets.session);
  clearLastActive();
}

/** Ends the session of another scope: a dashboard does so for "admin" before it goes back to sign-in. */
export const clearScopedSession = (scope: SessionScope): void => removeKeys(keySets.scoped, scope);

/** Ends whatever sessions the device still holds, so that nobody who signs in next comes into one of them. */
export function clearEverySession(): void {
  clearLisAuth();
  for (const scope of scopesInUse()) removeKeys(keySets.all, scope);
}

/**
 * Takes a person's tokens off the device, also those that were handed to other dashboards; the page that is
 * open goes on with the one it holds.
 */
export function dropStoredTokens(userId: string | undefined): void {
  if (!userId) return;
  for (const scope of scopesInUse()) {
    if (idOf(readJson('velto_auth_user', scope)) === userId) removeKeys(['velto_auth_token'], scope);
  }
}

export const clearFacilitySelection = (): void => removeKeys(keySets.selection);

const isOwnSession = (scope: SessionScope) =>
  idOf(readJson('velto_auth_user', scope)) === idOf(readJson('velto_auth_user'));

/** Whether the person has a session in another page's scope: they may have moved to another facility there. */
export const hasSessionIn = (scope: SessionScope): boolean =>
  Boolean(readKey('velto_auth_token', scope)) && isOwnSession(scope);

/** Hands this session to another page's scope, just before the dashboards are switched. */
export function copySessionToScope(scope: SessionScope): void {
  if (scope === getSessionScope()) return;
  // What somebody else, or another facility, has left there must not show through the gaps of this session.
  const sameUser = isOwnSession(scope);
  const sameFacility = readKey('velto_facility_id', scope) === readKey('velto_facility_id');
  if (!sameUser || !sameFacility) removeKeys(keySets.all, scope);
  for (const key of keySets.copied) {
    const value = readKey(key);
    if (value) writeKey(key, value, scope);
  }
}
