/*
 * Keeps the session state of laboratory staff in a React hook, from restoring a stored session
 * through password and code to expiry and sign-out. Both sign-in steps and the restore end in
 * `enter`, which readies the cache and context before the user appears. The challenge that
 * `signIn` stores is what `verify` and `resend` read, so a code can only follow a password. Expiry
 * arrives as a window event and ends the session here without a logout call.
 */
import { useEffect, useRef, useState } from 'react';
import { listen, raise } from '#core/events/windowEvents';
import { firstOf, recordOf } from '#core/kit/answers';
import { clearLisAuth, persistLisAuth, sessionIn } from '#core/lab/labSession';
import { type LabCodeNeeded, lisAuthService } from '#core/lab/labSignIn';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { signInErrorMessage } from '../shared/signInErrors';
import { forgetSignInNotice, noteEndedLabSession } from '../shared/signInNotice';
import type { Credentials } from '../shared/usePageSignIn';
import {
  clearCopies,
  clearFormerSessions,
  type LabUser,
  rememberLabUser,
  scopeCacheToLab,
  storeLabContext,
} from './labContext';

const LOGIN_FAILED = 'Login failed. Please check your credentials.';
const CODE_FAILED = 'Invalid verification code. Please try again.';

/** What the person's work has left in this page and on the device, but for what they have not sent yet. */
function forgetWork(): void {
  clearCopies();
  raise('velto:logout');
}

const profile = async () => recordOf(await lisAuthService.getProfile());

/** The session of laboratory staff, which their own server keeps. `ignoresExpiry` is asked at each expiry. */
export function useLabSession(ignoresExpiry: () => boolean) {
  const [restoring, setRestoring] = useState(true);
  const [user, setUser] = useState<LabUser>();
  const [challenge, setChallenge] = useState<LabCodeNeeded>();
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const [codeError, setCodeError] = useState('');
  const [codeBusy, setCodeBusy] = useState(false);
  // A ref outlives React's second run of effects in development's strict mode, so the stored
  // session is restored once.
  const started = useRef(false);

  const enter = async (arrived: LabUser | undefined) => {
    // In `signIn` and `verify` this turns into an error text; during the restore it is swallowed
    // and the form stays.
    if (!arrived) throw new Error(LOGIN_FAILED);
    scopeCacheToLab(arrived);
    // Awaited before the user is set: if storing fails, nobody is signed in and the challenge
    // stays for another try.
    await storeLabContext(arrived);
    setUser(arrived);
    setChallenge(undefined);
    forgetSignInNotice();
  };

  const signIn = async (credentials: Credentials): Promise<void> => {
    setError('');
    setBusy(true);
    try {
      clearFormerSessions();
      const { emailOrUsername, password } = credentials;
      const answer = await lisAuthService.login(emailOrUsername, password);
      if (answer.requires2FA) {
        setCodeError('');
        setChallenge(answer);
        // `finally` still runs on this return, so the form does not stay busy behind the code
        // step.
        return;
      }
      const arrived = answer.user ?? (await profile());
      rememberLabUser(firstOf(emailOrUsername, arrived?.email));
      await enter(arrived);
    } catch (caught) {
      setError(signInErrorMessage(caught, LOGIN_FAILED));
    } finally {
      setBusy(false);
    }
  };

  const verify = async (code: string): Promise<void> => {
    setCodeError('');
    setCodeBusy(true);
    try {
      const answer = await lisAuthService.verify2FA(code, challenge?.userId);
      const { token, refreshToken, user } = sessionIn(answer);
      // Stored before `enter`, because the answer may lack a user and the profile is then
      // requested within the new session.
      if (token) persistLisAuth(token, user, refreshToken);
      await enter(user ?? (await profile()));
    } catch (caught) {
      setCodeError(signInErrorMessage(caught, CODE_FAILED));
    } finally {
      setCodeBusy(false);
    }
  };

  // The effects below run once and would keep the first render's functions; through this ref they
  // reach the current ones.
  const latest = useRef({ enter, ignoresExpiry });
  useEffect(() => {
    latest.current = { enter, ignoresExpiry };
  });

  useEffect(() => {
    if (started.current) return;
    started.current = true;
    lisAuthService
      .restoreAuth()
      .then(session => session && latest.current.enter(session.user))
      // A session that cannot be taken up is none.
      .catch(() => {})
      .finally(() => setRestoring(false));
  }, []);

  useEffect(
    () =>
      listen('velto:lis-session-expired', ({ message }) => {
        // Asked before anything is cleared, so a set-up that signs out and in again keeps its
        // page.
        if (latest.current.ignoresExpiry()) return;
        noteEndedLabSession(message);
        // The server has ended it already: nobody is told, and no late answer can end the next session.
        clearLisAuth();
        forgetWork();
        setUser(undefined);
        setChallenge(undefined);
      }),
    [],
  );

  return {
    restoring,
    user,
    challenge,
    error,
    busy,
    codeError,
    codeBusy,
    signIn,
    verify,
    resend: () => lisAuthService.resend2FA(challenge?.userId, challenge?.emailOrUsername),
    /** Takes up the session that a set-up has opened. */
    take: setUser,
    // With nobody signed in this stays undefined, so a late update cannot create a user out of a
    // few fields.
    updateUser: (fields: Partial<StoredSessionUser>) => setUser(known => known && { ...known, ...fields }),
    cancelCode() {
      setChallenge(undefined);
      setCodeError('');
    },
    async signOut(): Promise<void> {
      forgetWork();
      // Started before the local sessions are cleared and awaited last: a failing logout reaches
      // the caller when the page has already signed out.
      const told = lisAuthService.logout();
      clearFormerSessions();
      setError('');
      // At once: the server may take its time.
      setUser(undefined);
      await told;
    },
  };
}
