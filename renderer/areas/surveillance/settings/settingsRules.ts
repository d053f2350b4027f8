import { asText, expectRecord, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { addDays, parseDay, timeNow, toIsoDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionUser';

export const SETTINGS_TABS = [
  { id: 'profile', label: 'Profile' },
  { id: 'account', label: 'Account & Security' },
  { id: 'notifications', label: 'Notifications & Distribution' },
  { id: 'ministry', label: 'Ministry Users' },
  { id: 'security-policy', label: 'Security Policy' },
  { id: 'gis', label: 'GIS & Shapefile Management' },
  { id: 'service-connections', label: 'Service Connections' },
] as const;
export type SettingsTabId = (typeof SETTINGS_TABS)[number]['id'];

/** How sending a form went. */
export interface SettingsMessage {
  text: string;
  type: 'success' | 'error';
}

/** What the person calls themselves, and how they are reached. */
export interface ProfileForm {
  username: string;
  email: string;
}

export interface OwnProfile {
  form: ProfileForm;
  /** The stored photo: a key or an address. */
  avatarKey: string;
  toggles: AccountToggles;
}

export interface AccountToggles {
  notifications: boolean;
  twoFactor: boolean;
  loginAlerts: boolean;
}

export function ownProfileOf(answer: unknown, user: StoredSessionUser): OwnProfile {
  const profile = expectRecord(answer);
  const { fullName, name, displayName, username, photoUrl, profilePicture, avatar } = profile;
  return {
    form: {
      username: asText(firstOf(fullName, name, displayName, username, user.name)),
      email: asText(firstOf(profile.email, user.email)),
    },
    avatarKey: asText(firstOf(photoUrl, profilePicture, avatar)),
    toggles: {
      notifications:
        (profile.notificationsEnabled ?? inside(profile.notificationPreferences).enabled) === true,
      twoFactor: profile.twoFactorEnabled === true,
      loginAlerts: profile.loginAlertsEnabled === true,
    },
  };
}

/** What is sent of the profile: a field that was emptied says nothing. */
export const profileChanges = ({ username, email }: ProfileForm) => ({
  ...(username !== '' && { fullName: username.trim() }),
  ...(email !== '' && { email }),
});

/** Where an upload was put, if the server says so. */
export function uploadedPhoto(answer: unknown): string {
  const root = inside(answer);
  const data = inside(root.data);
  return asText(firstOf(root.photoUrl, root.url, data.photoUrl, data.url));
}

/** The sessions of an answer, each with the one identifier that ends it. */
export const securitySessions = (answer: unknown) =>
  listOf(answer, 'sessions')
    .filter(isRecord)
    .map(session => ({
      id: asText(firstOf(session.sessionId, session.id, session._id)),
      device: asText(firstOf(session.device, session.userAgent)),
      location: asText(session.location),
      ipAddress: asText(firstOf(session.ipAddress, session.ip)),
      lastActive: asText(firstOf(session.lastActive, session.lastActiveAt, session.createdAt)),
      isCurrentSession: firstOf(session.isCurrentSession, session.isCurrent, session.current) === true,
    }));

/** The days that a distribution covers: a week, or a month that may run into the one after a short one. */
export function distributionPeriod(frequency: string, today: string) {
  if (frequency === 'weekly') return { periodStart: today, periodEnd: addDays(today, 7) };
  const end = parseDay(today) ?? timeNow();
  end.setMonth(end.getMonth() + 1);
  return { periodStart: today, periodEnd: toIsoDay(end) };
}

/** The whole minutes that a text begins with; half an hour where it names none, or none that would let anybody work. */
export function sessionMinutes(text: string): number {
  const minutes = Number(/^\s*[+-]?\d+/.exec(text)?.[0] ?? 0);
  return minutes >= 1 ? minutes : 30;
}

export interface SecurityPolicy {
  oauth2Enabled: boolean;
  loginAlertEnabled: boolean;
  require2faRoles: string[];
  /** As typed; `sessionMinutes` reads it. */
  sessionTtlMinutes: string;
}

export function securityPolicyOf(answer: unknown): { policy: SecurityPolicy; passwordPolicy?: Fields } {
  // Read from nothing, the form would hold a policy that nobody decided, and the next save would make it one.
  const body = expectRecord(answer);
  return {
    policy: {
      oauth2Enabled: body.oauth2Enabled === true,
      loginAlertEnabled: body.loginAlertEnabled === true,
      require2faRoles: Array.isArray(body.require2faRoles)
        ? body.require2faRoles.map(asText).filter(Boolean)
        : [],
      sessionTtlMinutes: asText(firstOf(body.sessionTtlMinutes)) || '30',
    },
    passwordPolicy: isRecord(body.passwordPolicy) ? body.passwordPolicy : undefined,
  };
}
