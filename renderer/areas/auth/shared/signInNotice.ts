import { liveQuery } from 'dexie';
import { useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { db, isRefused } from '#core/offline/database';
import { getSyncUser } from '#core/offline/syncUser';
import { getCurrentUser, restoreSession } from '#core/session/sessionStore';
import { getSessionOwner } from '#core/session/sessionUser';
import { fateOfTyping } from '#ui/dialogs/keptTyping';

/** Of this window alone, and outlives its pages: the form that comes next mostly stands on another one. */
const KEY = 'velto_sign_in_notice';
const EXPIRED = 'Your session has expired. Please log in again.';

interface SignInNotice {
  /** Why somebody stands before the form again. */
  text: string;
  /** Whose unsent work is counted with it. */
  userId?: string;
  /** What became of a text that was typed and not saved. */
  typed?: 'kept' | 'lost';
  /** The name of somebody who had confirmed what then was not done. */
  undoneOf?: string;
}

/** Tells the next sign-in form why somebody was sent there. */
export function keepSignInNotice(notice: SignInNotice): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify(notice));
  } catch {
    // The form then says nothing.
  }
}

export function forgetSignInNotice(): void {
  try {
    sessionStorage.removeItem(KEY);
  } catch {
    // It is said once more at the next sign-in.
  }
}

function keptNotice(): SignInNotice | undefined {
  try {
    const kept = JSON.parse(sessionStorage.getItem(KEY) ?? 'null') as SignInNotice | null;
    return typeof kept?.text === 'string' ? kept : undefined;
  } catch {
    return undefined;
  }
}

/** An ended session in plain words; servers often give no more than the name of the status. */
const noteEndedSession = (message: string, userId: string | null | undefined): void =>
  keepSignInNotice({
    text: /^unauthori[sz]ed\W*$/i.test(message) ? EXPIRED : message || EXPIRED,
    userId: userId ?? undefined,
    typed: fateOfTyping(),
  });

// Before any page hears of it: by then nobody knows any more whose session it was.
listen('velto:session-expired', ({ message }) => {
  const owner = getSessionOwner();
  // A call that was under way when somebody signed out is refused as well.
  if (owner) noteEndedSession(message, owner);
});

listen('velto:act-lost', ({ by }) => keepSignInNotice({ text: '', ...keptNotice(), undoneOf: by }));

/** Takes up the stored session; one that has ended since is no riddle for who comes back to it. */
export async function restoreOrExplain(): ReturnType<typeof restoreSession> {
  const owner = getCurrentUser()?.id;
  const session = await restoreSession();
  if (owner && !session) noteEndedSession('', owner);
  return session;
}

/**
 * By name: others may stand before the form by now, and must not do again what they have done. Of several steps the first may
 * have been done or kept: a dose must not be given twice.
 */
const undoneText = (name: string) =>
  `${name ? `${name}: what` : 'What'} you confirmed just before your session ended was not done, or not all of it. Look at what is there before you do it again.`;

function fateOfWork({ typed }: SignInNotice, waiting: number): string {
  if (waiting === 1)
    return '1 change that you saved is kept on this device, and sent once you have signed in.';
  if (waiting > 1)
    return `${waiting} changes that you saved are kept on this device, and sent once you have signed in.`;
  if (typed === 'kept') return 'What you were writing is there again when you open it again.';
  return typed ? 'What you had typed and not saved yet is lost.' : '';
}

/** Whether what somebody did last was kept is what they want to know first. */
const noticeText = (notice: SignInNotice, waiting: number): string =>
  [notice.text, notice.undoneOf !== undefined && undoneText(notice.undoneOf), fateOfWork(notice, waiting)]
    .filter(Boolean)
    .join(' ');

/** Why somebody stands before the form again, or '', and whose unsent work is counted in that. */
export function useSignInNotice(): { text: string; userId?: string } {
  const [notice, setNotice] = useState(keptNotice);
  const [waiting, setWaiting] = useState(0);
  const userId = notice?.userId;
  useEffect(() => listen('velto:act-lost', () => setNotice(keptNotice())), []);
  useEffect(() => {
    if (!userId) return;
    // The save that met the end of the session reaches the queue only after it.
    const count = () => db.syncQueue.filter(row => row.userId === userId && !isRefused(row)).count();
    const counting = liveQuery(count).subscribe({ next: setWaiting, error: () => {} });
    return () => counting.unsubscribe();
  }, [userId]);
  return { text: notice ? noticeText(notice, waiting) : '', userId: waiting > 0 ? userId : undefined };
}

/** The laboratory's server names its own people. */
export const noteEndedLabSession = (message: string): void =>
  noteEndedSession(message.replace(/^LIS session/, 'Your session'), getSyncUser('lis'));
