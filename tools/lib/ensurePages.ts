import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildPages } from './pagesBuild.ts';

/** Changes whenever a file that goes into the pages does. */
function fingerprint(): string {
  const hash = createHash('sha1');
  const add = (path: string) => {
    const { mtimeMs, size } = statSync(path);
    hash.update(`${path} ${mtimeMs} ${size}\n`);
  };
  for (const entry of readdirSync('renderer', { recursive: true, withFileTypes: true })) {
    if (entry.isFile() && !/\.(test|bench)\.tsx?$/.test(entry.name)) add(join(entry.parentPath, entry.name));
  }
  for (const file of ['package-lock.json', 'tsconfig.json', 'tools/lib/pagesBuild.ts']) add(file);
  return hash.digest('hex');
}

/** The built pages in `folder`, built anew only when something has changed since the last time. */
export async function ensurePages(folder: string): Promise<string> {
  const outDir = join(folder, 'dist');
  const stamp = join(folder, 'built-from');
  const now = fingerprint();
  let before = '';
  try {
    before = readFileSync(stamp, 'utf8');
  } catch {
    // never built here
  }
  if (now !== before) {
    const start = performance.now();
    const startFiles = await buildPages({ outDir, unfinished: true });
    writeFileSync(join(folder, 'start-files.json'), JSON.stringify(startFiles));
    writeFileSync(stamp, now);
    console.log(`Built the pages (${((performance.now() - start) / 1000).toFixed(1)} s).`);
  }
  return outDir;
}
