import { startTransition, useEffect, useRef, useState } from 'react';
import { lastPermissions, permissions } from '#core/access/permissionSnapshots';
import { listen } from '#core/events/windowEvents';
import { setAuthToken } from '#core/http/request';
import {
  clearSessionKeys,
  type FacilityRecord,
  loginWithPassword,
  logoutSession,
  resendTwoFactorCode,
  type SignedIn,
  type StoredSessionUser,
  type TwoStepChallenge,
  type TwoStepCode,
  verifyTwoFactor,
} from '#core/session/sessionStore';
import { getSessionOwner, updateStoredUser } from '#core/session/sessionUser';
import { mayLeave } from '#ui/dialogs/unsaved';
import { orderedRolesOf } from './roleRouting';
import { signInErrorMessage } from './signInErrors';
import { forgetSignInNotice, restoreOrExplain } from './signInNotice';

export interface Credentials {
  emailOrUsername: string;
  password: string;
}

/** Somebody whom the server has let in, before this page shows them anything. */
export interface Arrival {
  user: StoredSessionUser;
  how: 'password' | 'code' | 'restored';
  /** What was typed to sign in. */
  emailOrUsername: string;
  credentials?: Credentials;
  facilities?: FacilityRecord[];
}

/** They stay here (perhaps with more known of them), go to another page, or may not use this one. */
export type Admission = { stay: StoredSessionUser } | { leaving: true } | { refused: string };

/** How people sign in where another server than the health records' keeps their accounts. */
export interface SessionCalls {
  restore: () => Promise<{ user: StoredSessionUser } | undefined>;
  login: (credentials: Credentials) => Promise<TwoStepChallenge | Omit<SignedIn, 'token'>>;
  verify: (code: TwoStepCode) => Promise<{ user: StoredSessionUser }>;
  resend: (challenge: Pick<TwoStepChallenge, 'userId' | 'emailOrUsername'>) => Promise<unknown>;
  /** Ends the session without asking about unsent work, which stays here for its author. */
  end: () => Promise<unknown>;
  /** A displayable address of the person's picture, if there is one. */
  findPicture: (avatar: string | undefined) => Promise<string | null | undefined>;
}

const healthRecords: SessionCalls = {
  restore: restoreOrExplain,
  login: loginWithPassword,
  verify: verifyTwoFactor,
  resend: resendTwoFactorCode,
  end: () => logoutSession({ force: true }),
  findPicture: avatar =>
    import('#areas/frontdesk/services/profilePicture').then(({ findProfilePicture }) =>
      findProfilePicture(avatar),
    ),
};

export interface PageSignInRules {
  /** The same for as long as the page lives. */
  session?: SessionCalls;
  /** Decides after every way in, so that nobody gets past it by a code or a restored session. */
  admit?: (arrival: Arrival) => Admission | Promise<Admission>;
  /** Tries another server first; true when another page is about to replace this one. */
  before?: (credentials: Credentials) => Promise<boolean>;
}

const LOGIN_FAILED = 'Login failed. Please check your credentials.';
const CODE_FAILED = 'Invalid verification code. Please try again.';

const LONGEST_GRANTS_MS = 3_000;
/** On a device that does not know somebody's rights yet, the sidebar would offer everything and then fold under the pointer. */
async function learnRights(): Promise<void> {
  if (lastPermissions()) return;
  await Promise.race([permissions.refresh(), new Promise(done => setTimeout(done, LONGEST_GRANTS_MS))]);
}

/**
 * Signing in as every page root does it: a stored session first, else a password and perhaps a code, and back
 * to the start when the session ends.
 */
export function usePageSignIn({
  admit = ({ user }) => ({ stay: user }),
  before,
  session = healthRecords,
}: PageSignInRules = {}) {
  const [restoring, setRestoring] = useState(true);
  const [leaving, setLeaving] = useState(false);
  const [user, setUser] = useState<StoredSessionUser>();
  const [challenge, setChallenge] = useState<TwoStepChallenge>();
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const [codeError, setCodeError] = useState('');
  const [codeBusy, setCodeBusy] = useState(false);
  // Asked for while the page is being drawn, not once it stands. A session that cannot be taken up is none.
  const [stored] = useState(() => session.restore().catch(() => undefined));
  const started = useRef(false);
  const ending = useRef<Promise<unknown>>(undefined);

  /** Forgets the session on the device too, or the next start would take it up again. */
  const end = (message = '') => {
    setUser(undefined);
    setChallenge(undefined);
    setError(message);
    ending.current = session.end().catch(() => {});
    return ending.current;
  };

  const arrive = async (arrival: Arrival): Promise<void> => {
    const admission = await admit(arrival);
    if ('refused' in admission) {
      // At once: telling the server may take a while, and this page may be closed meanwhile.
      clearSessionKeys();
      // The next one may type at once: their sign-in waits for this end, the form doesn't.
      void end(admission.refused);
      return;
    }
    if ('stay' in admission && arrival.how !== 'restored' && session === healthRecords) await learnRights();
    setChallenge(undefined);
    forgetSignInNotice();
    if (!('stay' in admission)) setLeaving(true);
    // Together with the end of the waiting, or the page would for a moment look as if nobody were there.
    else if (arrival.how === 'restored') setUser(admission.stay);
    // The form stays until the dashboard can take its place: a waiting sign between them would only delay it.
    else startTransition(() => setUser(admission.stay));
  };

  const signIn = async (credentials: Credentials): Promise<void> => {
    setError('');
    setBusy(true);
    try {
      // A sign-out that is still under way would take the new session's keys with it.
      await ending.current;
      if (await before?.(credentials)) {
        setLeaving(true);
        return;
      }
      const answer = await session.login(credentials);
      const { emailOrUsername } = credentials;
      if (answer.requires2FA) {
        setCodeError('');
        setChallenge(answer);
      } else {
        const { user, facilities } = answer;
        await arrive({ user, facilities, how: 'password', emailOrUsername, credentials });
      }
    } catch (caught) {
      setError(signInErrorMessage(caught, LOGIN_FAILED));
    } finally {
      setBusy(false);
    }
  };

  const verify = async (otpCode: string): Promise<void> => {
    if (!challenge) return;
    const { userId, emailOrUsername } = challenge;
    setCodeError('');
    setCodeBusy(true);
    try {
      const { user } = await session.verify({ otpCode, userId, emailOrUsername });
      await arrive({ user, how: 'code', emailOrUsername });
    } catch (caught) {
      setCodeError(signInErrorMessage(caught, CODE_FAILED));
    } finally {
      setCodeBusy(false);
    }
  };

  const resend = async (): Promise<void> => {
    if (!challenge) return;
    const { userId, emailOrUsername } = challenge;
    await session.resend({ userId, emailOrUsername });
  };

  const latest = useRef({ arrive, end });
  useEffect(() => {
    latest.current = { arrive, end };
  });

  useEffect(() => {
    if (started.current) return;
    started.current = true;
    stored
      .then(async found => {
        const user = found?.user;
        if (user) await latest.current.arrive({ user, how: 'restored', emailOrUsername: user.email });
      })
      // A session that cannot be taken up is none.
      .catch(() => {})
      .finally(() => setRestoring(false));
  }, [stored]);

  useEffect(
    () =>
      listen('velto:session-expired', () => {
        // A call that was under way when somebody signed out is refused as well.
        if (!getSessionOwner()) return;
        // The server has ended it already, so there is nobody to tell.
        setAuthToken(null);
        // The form says why, which may be that of another page.
        void latest.current.end();
      }),
    [],
  );

  /** The stored roles are those of the sign-in; what somebody may do is decided by those of now. */
  const arrived = useRef(user);
  arrived.current = user;
  useEffect(
    () =>
      permissions.subscribe(() => {
        const known = arrived.current;
        const snapshot = permissions.get();
        if (!known || !snapshot || snapshot.failOpen || snapshot.userId !== known.id) return;
        const roles = snapshot.roles.map(role => (typeof role === 'string' ? role : (role.name ?? '')));
        const now = orderedRolesOf({ roles });
        if (now.length === 0 || now.join() === orderedRolesOf({ roles: known.roles }).join()) return;
        const changed = { ...known, roles, role: (roles[0] ?? '').toLowerCase() };
        arrived.current = changed;
        updateStoredUser(changed);
        // Their page may be another one now. Whoever stays to finish what they typed comes there at the next start.
        void mayLeave().then(async may => {
          const emailOrUsername = changed.email;
          if (may) await latest.current.arrive({ user: changed, how: 'restored', emailOrUsername });
        });
      }),
    [],
  );

  const userId = user?.id;
  const avatar = useRef(user?.avatar);
  avatar.current = user?.avatar;
  useEffect(() => {
    if (!userId) return;
    let current = true;
    session
      .findPicture(avatar.current)
      .then(found => {
        if (current && found) setUser(known => known && { ...known, avatar: found });
      })
      // The frame then shows the person's initials.
      .catch(() => {});
    return () => {
      current = false;
    };
  }, [userId, session]);

  return {
    restoring,
    /** Another page is about to take this one's place. */
    leaving,
    user,
    challenge,
    error,
    busy,
    codeError,
    codeBusy,
    signIn,
    verify,
    resend,
    /** Takes up a session that something else on this page has opened, such as a set-up. */
    enter: setUser,
    /** Goes on with a code that the server asked somebody else on this page for. */
    challengeWith: setChallenge,
    updateUser: (fields: Partial<StoredSessionUser>) => setUser(known => known && { ...known, ...fields }),
    end,
    /** When an ended session is all put away: what was saved last may still be on its way to the queue. */
    ended: async () => void (await ending.current),
    /** Nothing more is shown until another page has taken this one's place. */
    leave: () => {
      setUser(undefined);
      setLeaving(true);
    },
    /** Back to the form. */
    reset: (message = '') => {
      setUser(undefined);
      setChallenge(undefined);
      setError(message);
    },
  };
}

export type PageSignIn = ReturnType<typeof usePageSignIn>;
