import { apiClient } from '#core/http/apiClient';
import { asText, expectRecord, type Fields, inside, listOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { flag, person, type RecordBy, recordReader, text } from '#core/kit/records';

/** Which countries a platform administrator governs. */
export interface AdminScope {
  global: boolean;
  countries: string[];
}

/** A scope as servers keep it (["PG"], ["*"] for all countries), or as they answer it. */
export function adminScopeOf(value: unknown): AdminScope {
  const { global, countries } = Array.isArray(value)
    ? { global: false, countries: value }
    : inside(recordOf(value));
  const codes = (Array.isArray(countries) ? countries : []).map(asText).filter(Boolean);
  const isGlobal = global === true || codes.includes('*');
  return { global: isGlobal, countries: isGlobal ? [] : codes };
}

const scopeIn =
  (...names: string[]) =>
  (record: Fields) =>
    adminScopeOf(names.map(name => record[name]).find(value => value !== undefined) ?? []);

const platformAdmin = recordReader('admin', {
  firstName: text('firstName'),
  lastName: text('lastName'),
  email: text('email'),
  scope: scopeIn('scope', 'countries'),
  isActive: flag('isActive'),
  lastLoginAt: text('lastLoginAt'),
});
export type PlatformAdminRecord = RecordBy<typeof platformAdmin>;

const invitation = recordReader('invitation', {
  firstName: text('firstName'),
  lastName: text('lastName'),
  email: text('email'),
  scope: scopeIn('countries', 'scope'),
  createdAt: text('createdAt'),
  /** Nobody where it was made by the operators' own tool. */
  invitedBy: (record: Fields) => person('invitedBy')(record) || asText(record.invitedBy),
  expired: flag('expired'),
  expiresAt: text('expiresAt'),
});
export type PlatformAdminInvitation = RecordBy<typeof invitation>;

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
  list: async () => {
    const answer = expectRecord(await apiClient.get('/platform-admins', {}, online));
    return {
      admins: platformAdmin.list(answer.admins),
      invitations: listOf<Fields>(answer.invitations).map(invitation),
    };
  },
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
