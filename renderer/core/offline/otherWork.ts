/** Work of the signed-in user that a subsystem keeps on this device in a place of its own. */
export interface OtherWork {
  /** Sends what can go now; `force` also what has to be asked for, because the user is about to leave. */
  send: (options: { force: boolean }) => Promise<unknown>;
  /** Both only where the work counts as unsaved when its author signs out. */
  count?: () => number;
  discard?: () => Promise<unknown>;
}

const kept: OtherWork[] = [];

/** Has such work sent, counted and given up together with the queue of writes. */
export function registerOtherWork(work: OtherWork): void {
  kept.push(work);
}

/** One that fails must not keep the others from going. */
export async function sendOtherWork(force: boolean): Promise<void> {
  for (const work of kept) await work.send({ force }).catch(() => {});
}

export const countOtherWork = (): number => kept.reduce((sum, work) => sum + (work.count?.() ?? 0), 0);

export async function discardOtherWork(): Promise<void> {
  for (const work of kept) await work.discard?.().catch(() => {});
}
