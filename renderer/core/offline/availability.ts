import { desktopBridge } from '#core/bridge/bridge';

const POLL_MS = 60_000;
const HOST_PATIENCE_MS = 3_000;
const PROBE_PATIENCE_MS = 5_000;

type Probe = () => unknown;
type Subscriber = (available: boolean) => void;

let available = true;
let heartbeat: { source: string; probe: Probe } | undefined;
/** The servers of clients that were loaded later: whether each is there decides only about its own writes. */
const others = new Map<string, { probe: Probe; available: boolean }>();
const becameAvailable: (() => void)[] = [];
const subscribers: Subscriber[] = [];
const followers = new Set<Subscriber>();

/** Asks a server whether it is there. That of the first client that a page loads speaks for the network. */
export function registerHeartbeatProbe(source: string, probe: Probe): void {
  if (typeof probe !== 'function') return;
  if (!heartbeat) heartbeat = { source, probe };
  else if (heartbeat.source !== source && !others.has(source)) others.set(source, { probe, available: true });
}

/** Whether one server can be reached, however others do. */
export const isServerAvailable = (source: string): boolean => others.get(source)?.available ?? available;

export const isAnyServerAvailable = (): boolean =>
  available || [...others.values()].some(other => other.available);

/** Runs at every change from unreachable to reachable, before the subscribers hear of it. */
export function onBecameAvailable(callback: () => void): void {
  if (typeof callback === 'function') becameAvailable.push(callback);
}

export function subscribe(subscriber: Subscriber): () => void {
  if (typeof subscriber !== 'function') return () => {};
  subscribers.push(subscriber);
  return () => {
    const place = subscribers.indexOf(subscriber);
    if (place >= 0) subscribers.splice(place, 1);
  };
}

/** Told whenever one of the servers goes or comes back; `isServerAvailable` then says which. */
export function followServers(follower: Subscriber): () => void {
  followers.add(follower);
  return () => followers.delete(follower);
}

export function getIsNetworkAvailable(): boolean {
  return available;
}

async function within<Answer>(patienceMs: number, ask: () => Answer, otherwise: Awaited<Answer>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<Awaited<Answer>>(resolve => {
    timer = setTimeout(() => resolve(otherwise), patienceMs);
  });
  try {
    return await Promise.race([ask(), late]);
  } catch {
    return otherwise;
  } finally {
    clearTimeout(timer);
  }
}

/** Behind many slow answers the question waits for its turn: a server that has answered others meanwhile is there. */
async function isThere(source: string, probe: Probe): Promise<boolean> {
  const asked = performance.now();
  const answer = await within<unknown>(PROBE_PATIENCE_MS, probe, undefined);
  return Boolean(answer ?? silentFor(source) < performance.now() - asked);
}

function tellAll<Told>(callbacks: readonly Told[], tell: (callback: Told) => void): void {
  for (const callback of [...callbacks]) {
    try {
      tell(callback);
    } catch {
      // One broken listener must not keep the others in the dark.
    }
  }
}

/**
 * The host knows the machine's network interfaces, so its "offline" is final; its "online" says nothing
 * about the servers, so then the probe decides.
 */
async function forceCheck(): Promise<void> {
  const before = available;
  const system = desktopBridge()?.system;
  const hostOnline =
    typeof system?.isOnline === 'function'
      ? await within<unknown>(HOST_PATIENCE_MS, () => system.isOnline(), true)
      : true;
  const elsewhere = [...others].map(async ([source, other]) => {
    const was = other.available;
    other.available = Boolean(hostOnline && (await isThere(source, other.probe)));
    if (other.available !== was) tellAll([...followers], follower => follower(other.available));
    return other.available && !was;
  });
  const now = Boolean(hostOnline && (!heartbeat || (await isThere(heartbeat.source, heartbeat.probe))));
  available = now;
  if (now && !before) tellAll(becameAvailable, callback => callback());
  if (now !== before) tellAll(subscribers, subscriber => subscriber(now));
  if (now !== before) tellAll([...followers], follower => follower(now));
  const isBack = (await Promise.all(elsewhere)).some(Boolean);
  if (isBack && (before || !now)) tellAll(becameAvailable, callback => callback());
}

let looking = false;
/** When each server has answered last, on this page's own clock. */
const answeredAt = new Map<string, number>();

/** By the wall clock, which goes on while the machine sleeps. */
let lastAnswerAt = 0;
/** When any server has answered last; 0 before the first answer. */
export const getLastAnswerAt = (): number => lastAnswerAt;

/** For how many milliseconds a server has said nothing. */
export const silentFor = (source: string): number =>
  performance.now() - (answeredAt.get(source) ?? Number.NEGATIVE_INFINITY);

/** A call met the opposite of what is believed here: looks now, so that nobody reads "Online" over "no connection". */
export function noteCall(reached: boolean, source = ''): void {
  if (reached) {
    answeredAt.set(source, performance.now());
    lastAnswerAt = Date.now();
  }
  if (typeof window === 'undefined' || reached === isServerAvailable(source) || looking) return;
  looking = true;
  void forceCheck().finally(() => {
    looking = false;
  });
}

export const NetworkAvailabilityMonitor = {
  registerHeartbeatProbe,
  onBecameAvailable,
  subscribe,
  getIsNetworkAvailable,
  forceCheck,
};

if (typeof window !== 'undefined') {
  const check = () => void forceCheck();
  setInterval(check, POLL_MS);
  window.addEventListener('online', check);
  window.addEventListener('offline', check);
  check();
}
