import { getUserDisplayName } from '#core/display/names';
import { raise } from '#core/events/windowEvents';
import { type Fields, idOf } from '#core/kit/answers';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { keySets, readJson, readKey, removeKeys, writeKey } from '#core/session/sessionKeys';

/** People sign in to the surveillance server alone, and their session stands under the word of its page. */
const SCOPE = 'surveillance';
const EXPIRED = 'Your session was ended, possibly from another device.';

/** The session of this page; the stored one may by now be that of somebody in another window. */
let held: { token: string; userId: string } | null = null;
let expiryRaised = false;

export const storedSurveillanceUser = (): Fields | undefined => readJson<Fields>('velto_auth_user', SCOPE);

export function storeSurveillanceSession(token: string, user?: Fields): void {
  expiryRaised = false;
  writeKey('velto_auth_token', token, SCOPE);
  if (user) writeKey('velto_auth_user', JSON.stringify(user), SCOPE);
  held = { token, userId: idOf(storedSurveillanceUser()) };
}

/** Takes up the session that this device keeps, if any. */
export function restoreSurveillanceSession(): { token: string; user: Fields } | undefined {
  const token = readKey('velto_auth_token', SCOPE)?.trim();
  const user = storedSurveillanceUser();
  if (!token || !user) return undefined;
  held = { token, userId: idOf(user) };
  return { token, user };
}

export function clearSurveillanceSession(): void {
  // After a sign-in in another window the stored session is already the next person's.
  const isStored = !held || held.userId === idOf(storedSurveillanceUser());
  held = null;
  if (isStored) removeKeys(keySets.session, SCOPE);
}

/** The token for the next call; a page that holds none takes up the stored session. */
export const surveillanceToken = (): string | null =>
  held?.token ?? restoreSurveillanceSession()?.token ?? null;

const ownUser = () => held?.userId || idOf(storedSurveillanceUser());

setSyncUserGetter('surveillance', ownUser, () => {
  const user = storedSurveillanceUser();
  return user && idOf(user) === ownUser() ? getUserDisplayName(user) : null;
});

/** Tells the page, once for each session, that the server takes its token no more. */
export function onSurveillanceRefusal(token: string | null): 'again' | undefined {
  if (!token) return undefined;
  // Somebody has signed in since the call was sent.
  if (held && held.token !== token) return 'again';
  if (expiryRaised) return undefined;
  expiryRaised = true;
  raise('velto:session-expired', { message: EXPIRED });
  return undefined;
}
