import { isRecord } from '#core/kit/answers';

let given = 0;
let missing = 0;

/** Counts an answer that this device gave in place of a server that is out of reach. */
export function noteDeviceAnswer(answer: unknown): void {
  if (answer === undefined) return;
  given += 1;
  if (isRecord(answer) && answer._notCached) missing += 1;
}

export interface Watched<T> {
  value: T;
  /** The device gave a copy while this ran, so the value may be old. */
  fromDevice: boolean;
  /** It was asked for something of which it has no copy: an empty list then says nothing. */
  withoutCopy: boolean;
}

/**
 * Runs a read and tells where its answer came from. The marks on answers are lost where services read their
 * records out of them; counting survives that. Reads side by side count for each other, on the careful side.
 */
export async function watchDeviceAnswers<T>(read: () => Promise<T>): Promise<Watched<T>> {
  const before = { given, missing };
  const value = await read();
  return { value, fromDevice: given > before.given, withoutCopy: missing > before.missing };
}
