import { keptItem } from '#core/cache/keptItem';
import { listen } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { asText, entriesIn, idOf, isRecord, recordOf, recordsIn } from '#core/kit/answers';
import { normalizeRoleName, type Role } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { forgetScreenCatalog } from './accessService';

/** What the server lets one user do. */
export interface PermissionSnapshot {
  /** "resource:action" for permissions, dotted names for operations. */
  set: ReadonlySet<string>;
  roles: Role[];
  isSuperAdmin: boolean;
  /** The grants could not be fetched: everything is offered, and the server refuses by itself. */
  failOpen: boolean;
  userId: string;
}

const SUPER_ADMINS = ['super admin', 'superadmin'];

export const signedInUserId = (): string => idOf(getCurrentUser());

const ASK_AGAIN_MS = 20_000;

type Reading = Omit<PermissionSnapshot, 'failOpen' | 'userId'>;

function readPermissions(answer: Record<string, unknown>): Reading {
  const grants = recordsIn(answer.effectivePermissions);
  const roles = entriesIn(answer.roles) as Role[];
  const isSuperAdmin =
    typeof answer.isSuperAdmin === 'boolean'
      ? answer.isSuperAdmin
      : roles.some(role => SUPER_ADMINS.includes(normalizeRoleName(role)));
  return { set: new Set(grants.map(({ resource, action }) => `${resource}:${action}`)), roles, isSuperAdmin };
}

const readOperations = (answer: Record<string, unknown>): Reading => ({
  set: new Set(entriesIn(answer.operations).map(asText)),
  roles: [],
  isSuperAdmin: Boolean(answer.isSuperAdmin),
});

/** One kind of grants: fetched once, shared by all screens, and dropped with the session. */
export class SnapshotStore {
  private held: PermissionSnapshot | undefined;
  private lookup: { userId: string; answer: Promise<PermissionSnapshot> } | undefined;
  private readonly subscribers = new Set<() => void>();
  private retry: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly address: string,
    private readonly read: (answer: Record<string, unknown>) => Reading,
    private readonly noOffline = false,
  ) {}

  /** The grants of the user who is signed in now, never those of the one before. */
  readonly get = (): PermissionSnapshot | undefined =>
    this.held?.userId === signedInUserId() ? this.held : undefined;

  readonly subscribe = (changed: () => void): (() => void) => {
    this.subscribers.add(changed);
    return () => this.subscribers.delete(changed);
  };

  /** Fetches the grants; screens keep the former ones until the answer is there. */
  readonly refresh = (): Promise<PermissionSnapshot> => {
    const userId = signedInUserId();
    if (this.lookup?.userId === userId) return this.lookup.answer;
    const answer = this.fetch(userId).then(snapshot => {
      if (this.lookup?.answer === answer) {
        this.lookup = undefined;
        this.hold(snapshot);
      }
      return snapshot;
    });
    this.lookup = { userId, answer };
    return answer;
  };

  forget(): void {
    this.lookup = undefined;
    this.hold(undefined);
  }

  private hold(snapshot: PermissionSnapshot | undefined): void {
    this.held = snapshot;
    if (snapshot?.failOpen) this.askAgainLater();
    for (const changed of this.subscribers) changed();
  }

  /** One lost answer must not decide for the whole session. */
  private askAgainLater(): void {
    clearTimeout(this.retry);
    this.retry = setTimeout(() => {
      if (this.held?.failOpen && this.subscribers.size > 0) void this.refresh();
    }, ASK_AGAIN_MS);
  }

  private async fetch(userId: string): Promise<PermissionSnapshot> {
    try {
      const options = this.noOffline ? { noOffline: true } : {};
      const answer = await apiClient.get(this.address, {}, options);
      // The device's stand-in for an answer that it never had names no grants, and would take everything away.
      const isKnown = !isRecord(answer) || answer._notCached !== true;
      const record = isKnown ? recordOf(answer) : undefined;
      if (!record) throw new Error('The grants are not known.');
      return { ...this.read(record), failOpen: false, userId };
    } catch {
      return { set: new Set(), roles: [], isSuperAdmin: false, failOpen: true, userId };
    }
  }
}

export const permissions = new SnapshotStore('/access-control/my-permissions', readPermissions);
export const operations = new SnapshotStore('/access-control/my-operations', readOperations);
export const liveOperations = new SnapshotStore('/access-control/my-operations', readOperations, true);

interface KeptGrants {
  userId: string;
  grants: readonly string[];
  isSuperAdmin: boolean;
}

/** Many sign in at one workstation, one after the other; who came last stands last. */
const kept = keptItem('velto_last_grants', stored => recordsIn(stored) as unknown as KeptGrants[]);
const MOST_PEOPLE = 20;
permissions.subscribe(() => {
  const known = permissions.get();
  if (!known || known.failOpen) return;
  const { userId, set, isSuperAdmin } = known;
  const others = kept.read().filter(each => each.userId !== userId);
  kept.write([...others, { userId, grants: [...set], isSuperAdmin }].slice(-MOST_PEOPLE));
});

/** What the person had at the last start: a sidebar must not fold under the pointer once the server answers. */
export function lastPermissions(): PermissionSnapshot | undefined {
  const last = kept.read().find(each => each.userId && each.userId === signedInUserId());
  if (!last) return undefined;
  const { userId, grants, isSuperAdmin } = last;
  return { userId, set: new Set(grants), isSuperAdmin, roles: [], failOpen: false };
}

export const refreshPermissions = permissions.refresh;
export const refreshMyOperations = liveOperations.refresh;

function forgetAll(): void {
  for (const store of [permissions, operations, liveOperations]) store.forget();
  forgetScreenCatalog();
}
listen('velto:session-expired', forgetAll);
listen('velto:logout', forgetAll);
