import { randomUUID } from 'node:crypto';

/** Ten minutes, the life of a picked place. */
export const SAVE_TARGET_TTL_MS = 600_000;

export type SaveTarget = { at: number } & (
  | { kind: 'file'; filePath: string; suggestedExt: string }
  | { kind: 'folder'; dir: string }
);

const saveTargets = new Map<string, SaveTarget>();

/** The place stays here; the page gets a token that serves one download. */
export function rememberTarget(target: SaveTarget): string {
  const token = randomUUID();
  saveTargets.set(token, target);
  return token;
}

export function takeTarget(token: unknown): SaveTarget | undefined {
  const target = saveTargets.get(String(token));
  saveTargets.delete(String(token));
  return target;
}

export function sweepSaveTargets(now = Date.now()): void {
  for (const [token, { at }] of saveTargets) {
    if (now - at > SAVE_TARGET_TTL_MS) saveTargets.delete(token);
  }
}
