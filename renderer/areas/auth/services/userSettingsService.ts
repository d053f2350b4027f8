import { apiClient } from '#core/http/apiClient';
import { type Fields, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getClinicalPreferences, updateClinicalPreferences } from '#ui/settings/clinicalPreferences';
import { getNotificationMatrix, updateNotificationMatrix } from '#ui/settings/notificationMatrix';

/** The answer's `data` where it has one, else the answer. */
export const unwrapData = <T = Fields>(answer: unknown): T =>
  (isRecord(answer) && 'data' in answer ? answer.data : answer) as T;

/** Never queued: fails at once when the server cannot be reached. */
const now = { noOffline: true };

// Nothing that other screens keep under "settings" belongs into these answers.
const get = (address: string) => apiClient.get(address, undefined, { _noMerge: true });
const read = async <T = Fields>(address: string) => unwrapData<T>(await get(address));
const change = async <T = Fields>(address: string, fields: object) =>
  unwrapData<T>(await apiClient.patch(address, fields, now));
const ask = async <T = Fields>(address: string, body: object) =>
  unwrapData<T>(await apiClient.post(address, body, { ...now, operation: 'update' }));

/** The name and picture are the account's; what a server leaves out is unknown, not empty. */
export interface FullProfile extends Fields {
  emailVerified?: boolean;
}

export interface FacilityContactDetails {
  contactPhone1?: string;
  contactPhone1DialCode?: string;
  contactPhone2?: string;
  contactPhone2DialCode?: string;
  contactEmail1?: string;
  contactEmail2?: string;
}

export interface SecuritySettings {
  twoFactorEnabled?: boolean;
  loginAlertsEnabled?: boolean;
}

/** A sign-in that still holds, here or on another device. */
export interface ActiveSession {
  id?: string;
  _id?: string;
  device?: string;
  location?: string;
  ipAddress?: string;
  lastActive?: string;
  isCurrentSession?: boolean;
}

export interface ConsultingDay {
  enabled?: boolean;
  start?: string;
  end?: string;
}

/** When patients can book with the person, by the day's name in lower case. */
export interface Availability {
  days?: Record<string, ConsultingDay>;
  timezone?: string;
}

/** The signed-in person's own account and settings. */
export const userSettingsService = {
  getProfile: () => get('/auth/me'),
  updateProfile: (fields: Fields) => apiClient.patch('/auth/profile', fields, now),
  changePassword: (body: Fields) => apiClient.post('/auth/change-password', body, now),
  getSecurity: () => get('/auth/me'),
  updateSecurity: (fields: Fields) => apiClient.patch('/auth/profile', fields),
  getNotifications: () => get('/auth/me'),
  updateNotifications: (fields: Fields) => apiClient.patch('/auth/profile', fields),
  getSessions: () => get('/auth/sessions'),
  revokeSession: (id: string) => apiClient.delete(path`/auth/sessions/${id}`, now),

  getFullProfile: () => read<FullProfile>('/settings/profile'),
  updateFullProfile: (fields: Fields) => change<FullProfile>('/settings/profile', fields),
  sendEmailVerification: () => ask<{ message?: string }>('/settings/profile/send-verification', {}),
  verifyEmail: (code: string) => ask('/settings/profile/verify-email', { code }),
  changePasswordSettings: (body: { oldPassword: string; newPassword: string }) =>
    ask('/settings/change-password', body),
  getSecuritySettings: () => read<SecuritySettings>('/settings/security'),
  updateSecuritySettings: (fields: SecuritySettings) =>
    change<SecuritySettings>('/settings/security', fields),
  getSessionsList: () => read<ActiveSession[]>('/settings/sessions'),
  revokeSessionById: (id: string) => apiClient.delete(path`/settings/sessions/${id}`, now),

  getAvailability: () => read<Availability>('/settings/availability'),
  updateAvailability: (fields: Availability) => change<Availability>('/settings/availability', fields),
  getClinicalPreferences,
  updateClinicalPreferences,
  getNotificationMatrix,
  updateNotificationMatrix,

  getFacilityContactDetails: (facilityId: string) =>
    read<FacilityContactDetails>(path`/facilities/${facilityId}/contact-details`),
  updateFacilityContactDetails: (facilityId: string, fields: FacilityContactDetails) =>
    change<FacilityContactDetails>(path`/facilities/${facilityId}/contact-details`, fields),
};
