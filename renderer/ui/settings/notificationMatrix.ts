import { apiClient } from '#core/http/apiClient';
import { recordOf } from '#core/kit/answers';

export type NotificationChannel = 'inApp' | 'push' | 'sms' | 'email';
export type NotificationRow = Record<NotificationChannel, boolean>;

/** Which channels reach a person, by category; the server may leave out rows and channels. */
export interface NotificationMatrix {
  categories?: Record<string, Partial<NotificationRow>>;
}

const ADDRESS = '/settings/notification-matrix';

export const getNotificationMatrix = async (): Promise<NotificationMatrix> =>
  recordOf<NotificationMatrix>(await apiClient.get(ADDRESS)) ?? {};

/** Never queued: fails at once when the server cannot be reached. */
export const updateNotificationMatrix = async (matrix: NotificationMatrix): Promise<NotificationMatrix> =>
  recordOf<NotificationMatrix>(await apiClient.patch(ADDRESS, matrix, { noOffline: true })) ?? {};
