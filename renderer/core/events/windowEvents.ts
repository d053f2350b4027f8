/**
 * Every event that parts of one page tell each other through its window, with what it carries. They never
 * leave the page: other pages and the host hear nothing of them.
 */

export interface DataChangedDetail {
  /** The collection as its raiser names it, or "*" after a sync pass that delivered anything. */
  collection?: string;
  /** Some raisers name several collections in one event. */
  collections?: string[];
  action?: unknown;
  source?: string;
  /** Time of raising in milliseconds. */
  timestamp?: number;
}

/** A queued write that its server refused, now kept for its author; or one that its author gave up. */
export interface SyncRefusedDetail {
  collection: string;
  /** The address and body as they were queued; secrets are left out of the body. */
  endpoint: string;
  method: string;
  operation: string;
  data: unknown;
  queuedAt: number;
  /** HTTP status of the last attempt; null when there was none. */
  status: number | null;
  message: string;
  /** The server failed on it again and again, until its author discarded it. */
  gaveUp?: true;
  /** A create whose record the server has already. */
  alreadyOnServer?: true;
  /** The patient whom the server found instead. */
  existingId?: string;
  /** Further ones whom it found. */
  otherIds?: string[];
}

export interface SyncEndDetail {
  synced: number;
  failed: number;
  /** The last time at which nothing was left behind. */
  lastSyncedAt: number | null;
}

export interface WindowEvents {
  'velto:data-changed': DataChangedDetail;
  'velto:session-expired': { message: string };
  'velto:lis-session-expired': { message: string };
  /** What somebody had confirmed was not done, because their session ended. */
  'velto:act-lost': { by: string };
  'velto:features-version': { version: string };
  /** The stored features record, or null when it was removed. */
  'velto:features-changed': object | null;
  /** Somebody has given the facility another name on this device. */
  'velto:facility-renamed': undefined;
  'velto:feature-denied': { code: string; featureKey?: string };
  'velto:no-pharmacy-linked': undefined;
  'velto:sync-start': undefined;
  'velto:sync-end': SyncEndDetail;
  'velto:sync-timestamp-updated': { lastSyncedAt: number };
  'velto:sync-refused': SyncRefusedDetail;
  /** Its server spoke against what was done while it waited. It goes on record all the same, and its author hears why. */
  'velto:done-against': { person?: string; action?: string; message: string };
  /** The same as an attempt of `savedAt` that was not answered: the server counts both as one. */
  'velto:write-repeated': { savedAt: number };
  /** A file that waited for the connection is on its server now. */
  'velto:file-sent': { idempotencyKey: string; answer: Record<string, unknown> };
  'velto:birth-management-changed': { enabled: boolean };
  'velto:death-management-changed': { enabled: boolean };
  'velto:password-rotation-required': { dueAt?: string };
  'velto:form-requests-changed': undefined;
  'velto:reports-thresholds-changed': object;
  'velto:reports-cache-invalidated': undefined;
  /** Figures have come from the server. */
  'velto:reports-loaded': undefined;
  'velto:tasks-screen-opened': undefined;
  'velto:task-seen-changed': undefined;
  'velto:shift-seen-changed': undefined;
  'velto:open-syndromic-mapping': { icd10Code: string; description?: string };
  /** A programme of disease surveillance, or one of its indicators, was changed here. */
  'surveillance:programmes-updated': undefined;
  'velto:logout': undefined;
  'velto:avatar-updated': { avatar: string };
  'velto:prn-interval-review-changed': undefined;
  /** A screen that counts by itself sets the unread total; `active: false` gives the counting back. */
  'velto:chat-unread': { active?: boolean; total?: number } | undefined;
}

export type WindowEventName = keyof WindowEvents;

type DetailOf<Name extends WindowEventName> = undefined extends WindowEvents[Name]
  ? [detail?: WindowEvents[Name]]
  : [detail: WindowEvents[Name]];

// Tests in Node.js have no window; there the events of one module instance stay in it, as in a page.
const target: EventTarget = typeof window === 'undefined' ? new EventTarget() : window;

/** Tells every listener of this page, before it returns. */
export function raise<Name extends WindowEventName>(name: Name, ...[detail]: DetailOf<Name>): void {
  target.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Calls `heard` for every such event until the returned function is called. */
export function listen<Name extends WindowEventName>(
  name: Name,
  heard: (detail: WindowEvents[Name]) => void,
): () => void {
  const listener = (event: Event) => heard((event as CustomEvent<WindowEvents[Name]>).detail);
  target.addEventListener(name, listener);
  return () => target.removeEventListener(name, listener);
}
