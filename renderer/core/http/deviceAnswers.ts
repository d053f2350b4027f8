import { isRecord } from '#core/kit/answers';

interface Origin {
  /** The device gave a copy while this ran, so the value may be old. */
  fromDevice: boolean;
  /** It was asked for something of which it has no copy: an empty list then says nothing. */
  withoutCopy: boolean;
  /** The same, but something was made here: those rows are no copy of the server's list. */
  onlyOwn: boolean;
  /** When the server gave the oldest of these copies; 0 where nobody knows. */
  copiedAt: number;
}

const watching = new Set<Origin>();

/** Tells of an answer that this device gave in place of a server that is out of reach. */
export function noteDeviceAnswer(answer: unknown, copiedAt = 0): void {
  if (answer === undefined) return;
  const isMissing = isRecord(answer) && Boolean(answer._notCached);
  for (const read of watching) {
    read.copiedAt = read.fromDevice ? Math.min(read.copiedAt, copiedAt) : copiedAt;
    read.fromDevice = true;
    read.withoutCopy ||= isMissing;
    read.onlyOwn ||= isRecord(answer) && Boolean(answer._onlyOwn);
  }
}

export interface Watched<T> extends Origin {
  value: T;
}

/**
 * Runs a read and tells where its answer came from. The marks on answers are lost where services read their
 * records out of them; this survives that. Reads side by side count for each other, on the careful side.
 */
export async function watchDeviceAnswers<T>(read: () => Promise<T>): Promise<Watched<T>> {
  const origin: Origin = { fromDevice: false, withoutCopy: false, onlyOwn: false, copiedAt: 0 };
  watching.add(origin);
  try {
    const value = await read();
    return { ...origin, value };
  } finally {
    watching.delete(origin);
  }
}

const ownCopies = new WeakSet<object>();

/**
 * For a read that fails by itself where this device has no copy: what reads beside it lack says nothing of its own
 * empty answer.
 */
export function asOwnCopy<T extends object>(value: T): T {
  ownCopies.add(value);
  return value;
}

export const isOwnCopy = (value: unknown): boolean =>
  typeof value === 'object' && value !== null && ownCopies.has(value);
