import { raise } from '#core/events/windowEvents';
import { getAuthToken, setAuthToken } from '#core/http/request';
import { idOf } from '#core/kit/answers';
import { storageKey } from './sessionKeys';
import { getCurrentUser, getSessionOwner } from './sessionUser';

const ENDED = 'You have been signed out in another window. Please log in again.';

/** Ends this page's session when another window of the same device signs out, or signs somebody else in. */
export function followOtherWindows(): void {
  if (typeof window === 'undefined') return;
  window.addEventListener('storage', ({ key }) => {
    if (key !== storageKey('velto_auth_user') || !getAuthToken()) return;
    if (idOf(getCurrentUser()) === getSessionOwner()) return;
    setAuthToken(null);
    raise('velto:session-expired', { message: ENDED });
  });
}
