import { askOverviewAhead } from '#areas/surveillance/services/overviewFigures';
import {
  resolveSurveillanceImageUrl,
  surveillanceApiClient,
} from '#areas/surveillance/services/surveillanceApiClient';
import { keepScopeOf, storeScopeOf } from '#areas/surveillance/services/surveillanceScope';
import {
  clearSurveillanceSession,
  restoreSurveillanceSession,
  surveillanceToken,
} from '#areas/surveillance/services/surveillanceSession';
import { localCache } from '#core/cache/localCache';
import { raise } from '#core/events/windowEvents';
import { asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { writeKey } from '#core/session/sessionKeys';
import {
  checkPasswordRules,
  clearEverySession,
  getCurrentUser,
  type SignOutOptions,
} from '#core/session/sessionStore';
import { type StoredSessionUser, sessionUserOf, updateStoredUser } from '#core/session/sessionUser';
import { unsentRefusal } from '#core/session/signOut';
import { countUnsentWrites, discardUnsentWrites } from '#core/session/unsentWrites';
import type { SessionCalls } from '../shared/usePageSignIn';

const SCOPE = 'surveillance';
const LONGEST_FAREWELL_MS = 3_000;
const FAILED = 'Login failed. Please check your credentials.';

/** The server's record with the names that every frame reads. */
function personOf(user: Fields, identifier: string): StoredSessionUser {
  return { ...user, ...sessionUserOf(user, identifier) };
}

/** Nothing that the person before has read may be shown to the next one. */
function clearCopies(): void {
  localCache.flushPendingWrites();
  localCache.clearAllCachedData();
  localCache.clearUnscopedOrphans();
}

function arrive(user: Fields, identifier: string): StoredSessionUser {
  clearCopies();
  storeScopeOf(user);
  const facilityId = asText(user.facilityId);
  if (facilityId) writeKey('velto_facility_id', facilityId, SCOPE);
  if (facilityId && user.facilityType) writeKey('velto_facility_type', asText(user.facilityType), SCOPE);
  const person = personOf(user, identifier);
  updateStoredUser(person);
  askOverviewAhead();
  return person;
}

const pictureIn = (profile: Fields) =>
  asText(
    firstOf(profile.photoUrl, profile.avatar, profile.profilePhoto, profile.profilePicture, profile.photo),
  );

/** The people of the health authorities have their accounts on the surveillance server alone. */
export const surveillanceSignIn: SessionCalls = {
  async restore() {
    const session = restoreSurveillanceSession();
    if (!session) return undefined;
    keepScopeOf(session.user);
    askOverviewAhead();
    return { user: personOf(session.user, '') };
  },
  async login({ emailOrUsername, password }) {
    clearSurveillanceSession();
    clearEverySession();
    const answer = await surveillanceApiClient.login(emailOrUsername, password);
    if (answer.requires2FA) return { requires2FA: true, email: answer.email, emailOrUsername };
    if (!answer.accessToken) throw new Error(FAILED);
    return { user: arrive(answer.user, emailOrUsername), facilities: [] };
  },
  async verify({ otpCode, emailOrUsername }) {
    const answer = await surveillanceApiClient.verify2FA(otpCode);
    if (answer.requires2FA || !answer.accessToken)
      throw new Error('Invalid verification code. Please try again.');
    return { user: arrive(answer.user, emailOrUsername) };
  },
  resend: () => surveillanceApiClient.resend2FA(),
  end: () => endSurveillanceSession({ force: true }),
  async findPicture(avatar) {
    if (avatar && /^(https?|data|blob):/.test(avatar)) return undefined;
    const profile = await surveillanceApiClient.getProfile<Fields>();
    return resolveSurveillanceImageUrl(pictureIn({ ...profile, ...inside(profile.data) }));
  },
};

/** Signs out; fails with the code "PENDING_SYNC_DATA" while writes wait, unless told to go on. */
export async function endSurveillanceSession({
  force = false,
  discardOfflineData = false,
}: SignOutOptions = {}): Promise<void> {
  const leaving = idOf(getCurrentUser());
  const hasSession = surveillanceToken() !== null;
  // Whose writes they are is asked at once: from below on nobody is signed in any more.
  const counting = countUnsentWrites(SCOPE);
  if (!force && hasSession) {
    const pending = await counting;
    if (pending > 0) throw unsentRefusal(pending);
  }
  const discarding = discardOfflineData ? discardUnsentWrites(SCOPE) : undefined;
  const told = hasSession ? surveillanceApiClient.logout().catch(() => {}) : undefined;
  clearSurveillanceSession();
  await discarding;
  await counting;
  // What waits stays queued for its author; what they have read stays for nobody.
  clearCopies();
  if (leaving) raise('velto:logout');
  // On this device the session is over: nobody waits long for a server that hangs.
  await Promise.race([told, new Promise(done => setTimeout(done, LONGEST_FAREWELL_MS))]);
}

/** Forgotten passwords are those of this server, which has the rules of the others. */
export const surveillancePasswords = {
  problem: (password: string) => {
    const unmet = checkPasswordRules(password);
    return unmet.length > 0 ? `The password still needs: ${unmet.join(', ').toLowerCase()}` : '';
  },
  forgot: (email: string) => surveillanceApiClient.requestPasswordReset(email),
  reset: ({
    emailOrUsername = '',
    otpCode,
    newPassword,
  }: {
    emailOrUsername?: string;
    otpCode: string;
    newPassword: string;
  }) => surveillanceApiClient.resetPassword({ email: emailOrUsername, code: otpCode, newPassword }),
};
