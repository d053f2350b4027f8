import { open, realpath, rename, rm, stat } from 'node:fs/promises';

/**
 * Writes a file that a person asked for. It is written beside the one that it replaces: half a document, left by a full
 * disk, would pass for a whole one, and the old one would be gone.
 */
export async function saveBytes(path: string, bytes: Uint8Array): Promise<void> {
  const target = await realpath(path).catch(() => path);
  // Where something else than a file stands there, such as a device, it is that which is meant.
  const isPlain = await stat(target).then(
    found => found.isFile(),
    () => true,
  );
  const draft = isPlain ? `${target}.${process.pid}.part` : path;
  try {
    const file = await open(draft, 'w');
    try {
      await file.writeFile(bytes);
    } finally {
      await file.close();
    }
    if (isPlain) await rename(draft, target);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}
