import { idOf } from '#core/kit/answers';
import { forgetDefaultLaboratories } from './defaultLaboratory';
import {
  clearLastActive,
  getSessionScope,
  keySets,
  readJson,
  readKey,
  removeKeys,
  type SessionScope,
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

export const clearFacilitySelection = (): void => removeKeys(keySets.selection);

/** Hands this session to another page's scope, just before the dashboards are switched. */
export function copySessionToScope(scope: SessionScope): void {
  if (scope === getSessionScope()) return;
  // What somebody else, or another facility, has left there must not show through the gaps of this session.
  const sameUser = idOf(readJson('velto_auth_user', scope)) === idOf(readJson('velto_auth_user'));
  const sameFacility = readKey('velto_facility_id', scope) === readKey('velto_facility_id');
  if (!sameUser || !sameFacility) removeKeys(keySets.all, scope);
  for (const key of keySets.copied) {
    const value = readKey(key);
    if (value) writeKey(key, value, scope);
  }
}
