import { createHash, randomBytes, randomInt, randomUUID, scryptSync, timingSafeEqual } from 'node:crypto';
import { refuse } from './answers';
import { lastingly, type Table } from './table';
import type { ServerName, World } from './world';

export interface Membership {
  facilityId: string;
  isPrimary: boolean;
  isActive: boolean;
}

/** Someone who can sign in. What screens show about a member of staff is in the table `staff`. */
export interface Account {
  username: string;
  email: string;
  firstName: string;
  lastName: string;
  phoneNumber?: string;
  roles: string[];
  /** The server that knows this account; laboratories keep their own. */
  server: ServerName;
  memberships: Membership[];
  passwordHash: string;
  twoStep: boolean;
  isActive: boolean;
  [more: string]: unknown;
}
export type AccountRow = Account & { readonly _id: string };

/** The name under which records keep who did something. */
export const accountName = ({ firstName, lastName }: Pick<Account, 'firstName' | 'lastName'>): string =>
  `${firstName} ${lastName}`;

export interface Session {
  accountId: string;
  server: ServerName;
  facilityId: string;
  kind: 'access' | 'refresh';
  expiresAt: number;
  /** Ends so long after the last request, in milliseconds, where a policy says so. */
  idleFor?: number;
  /** The last moment of such a session: a page that is left open goes on asking by itself. */
  lastsUntil?: number;
  /** The two tokens of one sign-in share it, so that they end together. */
  signIn: string;
  device: string;
}

const HOUR = 3_600_000;
const LIFETIME = { access: 12 * HOUR, refresh: 30 * 24 * HOUR };

export const accountsOf = (world: World): Table<Account> => world.table<Account>('ehr', 'accounts');
export const sessionsOf = (world: World): Table<Session> => world.table<Session>('ehr', '_sessions');

export function hashPassword(password: string, salt = randomBytes(16).toString('hex')): string {
  return `${salt}:${scryptSync(password, salt, 32, { N: 4096 }).toString('hex')}`;
}

function isPassword(password: unknown, hash: string): boolean {
  const [salt = ''] = hash.split(':');
  return timingSafeEqual(Buffer.from(hashPassword(String(password ?? ''), salt)), Buffer.from(hash));
}

/** By user name or e-mail address, in any case. */
export function findAccount(world: World, server: ServerName, identifier: unknown): AccountRow | undefined {
  const wanted = String(identifier ?? '')
    .trim()
    .toLowerCase();
  if (!wanted) return undefined;
  return accountsOf(world)
    .by('server', server)
    .find(each => each.username.toLowerCase() === wanted || each.email.toLowerCase() === wanted);
}

/** Role names are written in many ways: "Head Nurse", "head_nurse" and "HEAD-NURSE" are one. */
export const roleName = (role: string): string =>
  role
    .replace(/[\s_-]+/g, ' ')
    .trim()
    .toLowerCase();

const ADMINS = ['admin', 'super admin', 'platform admin', 'facility admin'];

export const isAdmin = (account: Account): boolean =>
  account.roles.some(role => ADMINS.includes(roleName(role)));

export const isPlatformAdmin = (account: Account): boolean =>
  account.roles.some(role => roleName(role) === 'platform admin');

export const hasRole = (account: Account, roles: readonly string[]): boolean =>
  isAdmin(account) || account.roles.some(role => roles.map(roleName).includes(roleName(role)));

export const isMember = ({ memberships }: Account, facilityId: string): boolean =>
  memberships.some(each => each.facilityId === facilityId && each.isActive);

// Only the hash is kept, so a saved world gives nobody a usable token.
const tokenId = (token: string) => createHash('sha256').update(token).digest('hex');

/** Tokens for a person; with `signIn`, further ones of a sign-in that exists, or the first of one that is renewed. */
export function openSession(
  world: World,
  account: AccountRow,
  options: { facilityId?: string; signIn?: string; device?: string; idleFor?: number } = {},
): { token: string; refreshToken: string } {
  const { signIn = randomUUID(), device = 'Velto desktop', idleFor } = options;
  const own = account.memberships.find(each => each.isPrimary && each.isActive);
  const facilityId = options.facilityId ?? own?.facilityId ?? '';
  const isFirst = !isSignedIn(world, signIn);
  const issue = (kind: Session['kind']) => {
    const token = randomBytes(32).toString('base64url');
    const lastsUntil = Date.now() + LIFETIME[kind];
    const expiresAt = idleFor ? Math.min(Date.now() + idleFor, lastsUntil) : lastsUntil;
    const { _id: accountId, server } = account;
    sessionsOf(world).add({
      _id: tokenId(token),
      accountId,
      server,
      facilityId,
      kind,
      signIn,
      device,
      expiresAt,
      ...(idleFor && { idleFor, lastsUntil }),
    });
    return token;
  };
  return { token: issue('access'), refreshToken: isFirst ? issue('refresh') : '' };
}

export function findSession(world: World, token: string, kind: Session['kind'] = 'access') {
  const session = sessionsOf(world).get(tokenId(token));
  if (!session || session.kind !== kind || session.expiresAt < Date.now()) return undefined;
  const { _id, accountId, expiresAt, idleFor, lastsUntil = Number.POSITIVE_INFINITY } = session;
  // Once in a while is enough: most pages ask several things at once.
  if (idleFor && expiresAt - Date.now() < 0.9 * idleFor)
    sessionsOf(world).update(_id, { expiresAt: Math.min(Date.now() + idleFor, lastsUntil) });
  const account = accountsOf(world).get(accountId);
  return account?.isActive ? { session, account } : undefined;
}

export const isSignedIn = (world: World, signIn: string): boolean =>
  sessionsOf(world).first('signIn', signIn) !== undefined;

export function endSignIn(world: World, signIn: string): void {
  for (const session of sessionsOf(world).by('signIn', signIn)) sessionsOf(world).remove(session._id);
}

/** Signs somebody out everywhere, but for the sign-in with which they ask for it. */
export function endOtherSignIns(world: World, accountId: string, own?: string): void {
  for (const session of sessionsOf(world).by('accountId', accountId))
    if (session.signIn !== own) sessionsOf(world).remove(session._id);
}

/** Letters and messages that the servers would send; tests read the codes from here. */
export interface Message {
  to: string;
  subject: string;
  text: string;
  code?: string;
}

export const outboxOf = (world: World): Table<Message> => world.table<Message>('ehr', '_outbox');

/** Nobody has a mailbox here: whoever tries the application reads the code in the terminal. */
export function sendMessage(world: World, message: Message): void {
  outboxOf(world).add(message);
  if (world.isKept && message.code) console.log(`Code for ${message.to}: ${message.code}`);
}

const PAUSE = 60_000;

/**
 * Whether a password, a PIN or a code is right; `wrong` counts the wrong ones of this account in a row. After ten each
 * further try waits a minute. It is a pause and never a lock: a nurse has to get in at night.
 */
export function checkGuess(
  world: World,
  about: string,
  isRight: boolean,
  { most = 10, status = 429 } = {},
): { isRight: boolean; wrong: number } {
  const guesses = world.table<{ wrong: number; at: number }>('ehr', '_guesses');
  const before = guesses.get(about);
  const wrong = (before?.wrong ?? 0) + 1;
  if (before && before.wrong >= most && before.at > Date.now() - PAUSE)
    refuse(status, 'Too many wrong tries. Please wait a minute, then try again.', { code: 'TOO_MANY_TRIES' });
  if (isRight) guesses.remove(about);
  else
    lastingly(() =>
      before
        ? guesses.update(about, { wrong, at: Date.now() })
        : guesses.add({ _id: about, wrong, at: Date.now() }),
    );
  return { isRight, wrong: isRight ? 0 : wrong };
}

/** The account of somebody who types their password, if both are right. */
export function passwordAccount(
  world: World,
  server: ServerName,
  identifier: unknown,
  password: unknown,
): AccountRow | undefined {
  const account = findAccount(world, server, identifier);
  if (!account?.isActive) return undefined;
  const { isRight } = checkGuess(
    world,
    `password ${account._id}`,
    isPassword(password, account.passwordHash),
  );
  return isRight ? account : undefined;
}

interface Code {
  code: string;
  purpose: string;
  accountId: string;
  expiresAt: number;
  tries: number;
}

const codesOf = (world: World): Table<Code> => world.table<Code>('ehr', '_codes');

/** Sends a six-digit code that `useCode` accepts once, for ten minutes. */
export function sendCode(
  world: World,
  purpose: string,
  account: AccountRow,
  subject: string,
  to = account.email,
): void {
  const _id = `${purpose} ${account._id}`;
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  codesOf(world).remove(_id);
  codesOf(world).add({
    _id,
    code,
    purpose,
    accountId: account._id,
    expiresAt: Date.now() + 600_000,
    tries: 0,
  });
  sendMessage(world, { to, subject, text: `Your code is ${code}.`, code });
}

/** Whether somebody has a code that they may still use. */
export const awaitsCode = (world: World, purpose: string, accountId: unknown): boolean =>
  (codesOf(world).get(`${purpose} ${accountId}`)?.expiresAt ?? 0) > Date.now();

/** Whose code it is. A client that sends only the code, without a name, shares its wrong tries with all such. */
export function useCode(world: World, purpose: string, given: unknown, accountId?: unknown): AccountRow {
  const codes = codesOf(world);
  const code = String(given ?? '').trim();
  const held = accountId
    ? codes.get(`${purpose} ${accountId}`)
    : codes.by('code', code).find(each => each.purpose === purpose);
  const isOpen = held !== undefined && held.expiresAt > Date.now() && held.tries < 5;
  const { isRight } = checkGuess(world, `code ${accountId ?? ''}`, isOpen && held.code === code);
  if (!isRight || !held) {
    if (held) lastingly(() => codes.update(held._id, { tries: held.tries + 1 }));
    return refuse(400, 'Invalid or expired verification code');
  }
  codes.remove(held._id);
  return accountsOf(world).need(held.accountId);
}
