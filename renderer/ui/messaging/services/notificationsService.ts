/*
 * Offers the notification endpoints as methods, so that callers pass ids and bodies and build no
 * addresses. Where a call has two addresses it goes through `withFallback`, which tries the newer
 * one first and turns to the older only after an answer with an error status. Pushes and device
 * token changes are sent with `live`, changes to notifications themselves with `cached`.
 */
import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { getFacilityId } from '#core/session/sessionStore';

type Query = Record<string, unknown>;
type Body = Record<string, unknown>;

const cached = { collection: 'notifications' };
const live = { noOffline: true };

/** Older servers know some calls under another address; a refusal there leads to it, silence never does. */
async function withFallback<T>(call: () => Promise<T>, older: () => Promise<T>): Promise<T> {
  try {
    // The `await` keeps a rejection inside this `try`; with a bare `return call()` it would pass
    // the `catch` by and no fallback would run.
    return await call();
  } catch (error) {
    const { status, isOffline } = error as { status?: number; isOffline?: boolean };
    // After a time-out the first call may have been carried out: a second one would notify twice.
    if (isOffline || status === undefined) throw error;
    // A 404 and a 500 lead here alike. If this call fails too, its error is the one the caller
    // gets.
    return older();
  }
}

const push = (address: string, older: string) => (body: Body) =>
  withFallback(
    () => apiClient.post(address, body, live),
    () => apiClient.post(older, body, live),
  );

export const notificationsService = {
  create: (notification: Body) => apiClient.post('/notifications', notification, cached),

  getAll(params: Query = {}) {
    const facilityId = getFacilityId();
    // `params` is spread last, so a `facilityId` from the caller wins over the one of the session.
    return apiClient.get('/notifications', { ...(facilityId ? { facilityId } : {}), ...params });
  },

  getByUser: (userId: string, params: Query = {}) =>
    apiClient.get(path`/notifications/user/${userId}`, params, { _noMerge: true }),

  getById: (id: string) => apiClient.get(path`/notifications/${id}`),

  markAsRead: (id: string) => apiClient.patch(path`/notifications/${id}/read`, {}, { ...cached, itemId: id }),

  markActioned: (id: string, body: Body = {}) =>
    apiClient.patch(path`/notifications/${id}/action`, body, { ...cached, itemId: id }),

  markAllAsRead: () =>
    withFallback(
      () => apiClient.patch('/notifications/read-all', {}, cached),
      () => apiClient.post('/notifications/mark-all-read', {}, cached),
    ),

  getDeviceTokens: () => apiClient.get('/notifications/device-tokens'),
  registerDeviceToken: push('/notifications/device-token', '/notifications/devices/register'),
  // The newer address takes the token in its path and the older one in the body, so `push`, which
  // sends one body to both, does not fit.
  removeDeviceToken: (token: string) =>
    withFallback(
      () => apiClient.delete(path`/notifications/device-token/${token}`, live),
      () => apiClient.post('/notifications/devices/unregister', { token }, live),
    ),

  sendToUser: push('/notifications/push/send-to-user', '/notifications/send-to-user'),
  sendToUsers: push('/notifications/push/send-to-users', '/notifications/send-to-users'),
  sendToRole: push('/notifications/push/send-to-role', '/notifications/send-to-role'),
};
