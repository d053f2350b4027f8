/*
 * Keeps the form of the account set-up and moves it through its steps: the invitation is checked,
 * a code is sent once the password passes, the code is exchanged for a set-up token, and the
 * account is created with that token. `submit` is the action of the current step. Calls to the
 * server go through `attempt`, which holds `busy` and the error, and a step advances only after
 * its call has succeeded. Links opened later reach the same form through a listener on the desktop
 * bridge.
 */
import { useEffect, useRef, useState } from 'react';
import type { DeepLinkSetupPayload } from '#app/src/shared/bridgeTypes';
import { surveillanceApiClient } from '#areas/surveillance/services/surveillanceApiClient';
import { desktopBridge } from '#core/bridge/bridge';
import { apiErrorMessage } from '#core/kit/errors';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { CODE_LENGTH, emptyCode } from '../shared/codeDigits';
import {
  codeErrorText,
  completionErrorText,
  inviteErrorText,
  isGovernmentEmail,
  SETUP_CODE_LIFETIME_SECONDS,
  SHORTEST_PASSWORD,
} from './accountSetupRules';

/**
 * One object serves all steps, so going back finds the earlier entries. `otp` is kept in parts and
 * joined before it is sent.
 */
export interface SurveillanceSetupForm {
  email: string;
  inviteToken: string;
  fullName: string;
  position: string;
  password: string;
  confirmPassword: string;
  otp: string[];
}

export type SetupStep = 1 | 2 | 3 | 4;

const formFor = ({ email = '', token = '' }: Partial<DeepLinkSetupPayload> = {}): SurveillanceSetupForm => ({
  email,
  inviteToken: token,
  fullName: '',
  position: '',
  password: '',
  confirmPassword: '',
  otp: emptyCode(),
});

/** The four steps that turn an invitation into an account. */
export function useAccountSetup(link?: DeepLinkSetupPayload) {
  // The link is read on the first render only; later ones come in through the listener below.
  const [form, setForm] = useState(() => formFor(link));
  const [step, setStep] = useState<SetupStep>(1);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // In milliseconds since the epoch; 0 until a code has been sent.
  const [codeEndsAt, setCodeEndsAt] = useState(0);
  /** A code counts once: whoever loses the line right after it must not need another one. */
  const confirmed = useRef({ by: '', setupToken: '' });
  const prompt = usePrompt();
  const change = (changes: Partial<SurveillanceSetupForm>) => setForm(before => ({ ...before, ...changes }));

  /** Runs one call at a time; its error stands above the fields, which keep what was typed. */
  const attempt = async (work: () => Promise<void>, inWords: (caught: unknown) => string) => {
    if (busy) return;
    setError('');
    setBusy(true);
    try {
      await work();
    } catch (caught) {
      setError(inWords(caught));
    } finally {
      setBusy(false);
    }
  };

  const sendCode = async () => {
    await surveillanceApiClient.requestOtp(form.email);
    // Set after the request has succeeded, so a failed one leaves the former countdown alone. The
    // code then has 600 × 1000 ms from now.
    setCodeEndsAt(Date.now() + SETUP_CODE_LIFETIME_SECONDS * 1000);
  };

  const checkInvitation = () => {
    if (!isGovernmentEmail(form.email)) {
      return setError('Only government email addresses are accepted (e.g. .gov, .gov.ws, .gob.mx, .mil).');
    }
    if (!form.inviteToken.trim()) return setError('Please enter the invitation token from your email.');
    return attempt(async () => {
      await surveillanceApiClient.validateInvite(form.email, form.inviteToken);
      setStep(2);
    }, inviteErrorText);
  };

  const confirmPerson = () => {
    // Both checks come before the call, so no code is sent for a password that would be turned
    // down here.
    if (form.password !== form.confirmPassword) return setError('Passwords do not match.');
    if (form.password.length < SHORTEST_PASSWORD) {
      return setError(`Password must be at least ${SHORTEST_PASSWORD} characters.`);
    }
    return attempt(
      async () => {
        await sendCode();
        // A new code is out, so digits of the former one must go. If sending fails, digits and
        // step stay as they were.
        change({ otp: emptyCode() });
        setStep(3);
      },
      caught => apiErrorMessage(caught, 'Failed to send OTP. Please try again.'),
    );
  };

  const createAccount = () => {
    const code = form.otp.join('');
    if (code.length < CODE_LENGTH) return setError('Please enter the complete 6-digit code.');
    const { email, inviteToken, password, fullName, position } = form;
    // Changes halfway through: until the code is confirmed a failure is about the code, afterwards
    // about the account. The arrow function passed to `attempt` reads the variable when the error
    // occurs; passing `inWords` itself would fix the first wording.
    let inWords = codeErrorText;
    return attempt(
      async () => {
        // The token belongs to this pair of address and code. A retry with the same pair skips the
        // verification, while a change to either asks the server again.
        const by = `${email} ${code}`;
        if (confirmed.current.by !== by) {
          const { setupToken } = await surveillanceApiClient.verifySetupOtp(email, code);
          // Thrown before `confirmed` is written, so the next try verifies again.
          if (!setupToken) throw new Error('Invalid code');
          confirmed.current = { by, setupToken };
        }
        inWords = completionErrorText;
        await surveillanceApiClient.completeSetup({
          email,
          inviteToken,
          setupToken: confirmed.current.setupToken,
          password,
          fullName,
          position,
        });
        // The password and the tokens typed do not outlive the created account.
        setForm(formFor());
        setStep(4);
      },
      caught => inWords(caught),
    );
  };

  /** Another invitation was opened while this one is under way. */
  const takeLink = async (next: DeepLinkSetupPayload) => {
    if (!next.email) return;
    // On the first step the link simply replaces address and token; further on there is more to
    // lose, so the person is asked, and declining changes nothing.
    if (step > 1) {
      const question = {
        title: 'Start again with the new invitation?',
        message: `A setup link for ${next.email} was opened. What you have entered here is left.`,
        confirmLabel: 'Start again',
      };
      if (!(await prompt.confirm(question))) return;
      setForm(formFor(next));
      setStep(1);
    } else change({ email: next.email, inviteToken: next.token });
    setError('');
  };
  // The listener is registered once and would otherwise keep the `takeLink` of the first render,
  // which still sees step 1. Refreshing the ref after each render lets it see the current step.
  const latest = useRef(takeLink);
  useEffect(() => {
    latest.current = takeLink;
  });
  useEffect(() => {
    const links = desktopBridge()?.deepLink;
    if (!links) return;
    const id = links.onSetup(payload => void latest.current(payload));
    return () => links.removeSetupListener(id);
  }, []);

  return {
    form,
    change,
    step,
    busy,
    error,
    codeEndsAt,
    back() {
      setError('');
      setStep(before => (before > 1 ? ((before - 1) as SetupStep) : before));
    },
    submit: { 1: checkInvitation, 2: confirmPerson, 3: createAccount, 4: () => {} }[step],
    // Restarts the countdown, but leaves the step and the digits typed so far.
    resend: () => attempt(sendCode, caught => apiErrorMessage(caught, 'Failed to resend OTP.')),
  };
}

export type AccountSetup = ReturnType<typeof useAccountSetup>;
