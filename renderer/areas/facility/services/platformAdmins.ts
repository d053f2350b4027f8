import { apiClient } from '#core/http/apiClient';
import { recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** Which countries a platform administrator governs. */
export interface AdminScope {
  global: boolean;
  countries: string[];
}

/** What the server tells about an invitation once its code is known. */
export interface InvitationDetails {
  firstName?: string;
  email: string;
  /** A person with this e-mail address has an account already. */
  existingAccount?: boolean;
}

/** Rights over whole countries are given by the server or not at all, never from a queue. */
const online = { noOffline: true };

const post = (address: string, body: object = {}) => apiClient.post(address, body, online);

export const platformAdminsService = {
  list: () => apiClient.get('/platform-admins', {}, online),
  invite: (email: string, firstName: string, lastName: string, scope: AdminScope) =>
    post('/platform-admins/invitations', { email, firstName, lastName, ...scope }),
  setScope: (adminId: string, { global, countries }: AdminScope) =>
    apiClient.put(path`/platform-admins/${adminId}/scope`, { global, countries }, online),
  resendInvitation: (invitationId: string) => post(path`/platform-admins/invitations/${invitationId}/resend`),
  revokeInvitation: (invitationId: string) =>
    apiClient.delete(path`/platform-admins/invitations/${invitationId}`, online),
  remove: (adminId: string, reason?: string) =>
    post(path`/platform-admins/${adminId}/remove`, reason ? { reason } : {}),
  validateInvitation: async (code: string) =>
    recordOf<InvitationDetails>(await post('/platform-admin-invitations/validate', { code })),
  acceptInvitation: async (code: string, password: string) =>
    recordOf<{ message?: string }>(await post('/platform-admin-invitations/accept', { code, password })),
};

const PASSWORD_RULES: readonly [(password: string) => boolean, string][] = [
  [password => password.length >= 12, 'Use at least 12 characters.'],
  [password => /[a-z]/.test(password) && /[A-Z]/.test(password), 'Use both upper- and lower-case letters.'],
  [password => /[0-9]/.test(password), 'Include a digit.'],
  [password => /[^A-Za-z0-9]/.test(password), 'Include a symbol.'],
];

/** The first thing that a platform administrator's new password lacks. */
export const checkPlatformAdminPassword = (password: string): string | undefined =>
  PASSWORD_RULES.find(([meets]) => !meets(password))?.[1];
