import { open, rm } from 'node:fs/promises';

/** Writes a file that a person asked for. Half a document, left by a full disk, would pass for a whole one. */
export async function saveBytes(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, 'w');
  try {
    await file.writeFile(bytes);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  } finally {
    await file.close();
  }
}
