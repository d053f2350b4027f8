/*
 * Builds a temporary application folder with small pages and runs real hosts on it. The pages are
 * written once; `start` adds each host to a list, which `remove` closes before it deletes the
 * folder. Separate helpers read a folder's files, serve a local listener and poll for a condition.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { pageDocument } from '#pages/pageDocument';
import type { PageName } from '#pages/pageTable';
import { type RunningHost, type StartOptions, startHost } from './start.ts';

const PAGES: PageName[] = ['admin-auth', 'admin', 'doctor', 'nurse', 'surveillance', 'support-chat-frame'];

/** A small application on the disk, to run the real host with. */
export interface TestApplication {
  folder: string;
  start(options?: Partial<StartOptions>): Promise<RunningHost>;
  /** A new folder for what a test saves. */
  downloads(): Promise<string>;
  remove(): Promise<void>;
}

export async function makeTestApplication(): Promise<TestApplication> {
  const folder = await mkdtemp(join(tmpdir(), 'velto-host-'));
  const distPath = join(folder, 'dist');
  await mkdir(join(distPath, 'common'), { recursive: true });
  // Every page loads this script, which collects invitations on `window`, where a test can read
  // them.
  await writeFile(
    join(distPath, 'common/page.js'),
    'window.invitations = []; desktopBridge.deepLink.onSetup(invitation => invitations.push(invitation));',
  );
  for (const page of PAGES) {
    await mkdir(join(distPath, page));
    const files = { scripts: ['/common/page.js'], styles: [] };
    await writeFile(join(distPath, page, 'index.html'), pageDocument(page, files, {}));
  }
  const hosts: RunningHost[] = [];
  return {
    folder,
    async start(options) {
      const settings = { apiBaseUrl: 'http://127.0.0.1:4100/main/ehr/api/v1' };
      // The caller's options are spread last and win over these defaults. A given `settings`
      // replaces the whole object; it is not merged.
      const host = await startHost({
        distPath,
        userData: join(folder, 'profile'),
        settings,
        headless: true,
        ...options,
      });
      hosts.push(host);
      return host;
    },
    downloads: () => mkdtemp(join(folder, 'downloads-')),
    async remove() {
      // The hosts have to end first, because their default profile lies in this folder. The
      // retries below help when the system releases files late.
      await Promise.all(hosts.map(host => host.close()));
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export async function filesIn(folder: string): Promise<Record<string, string>> {
  // Sorting gives a stable order. Reading as latin1 maps each byte to one character, so binary
  // files can be compared as strings without loss.
  const names = (await readdir(folder)).sort();
  return Object.fromEntries(
    await Promise.all(names.map(async name => [name, await readFile(join(folder, name), 'latin1')] as const)),
  );
}

export async function serve(listener: RequestListener): Promise<{ address: string; close(): void }> {
  const server = createServer(listener);
  // Port 0 lets the system choose a free one, which is known only after listening has begun.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => {
      server.close();
      // `close` alone stops new connections but lets running requests go on.
      server.closeAllConnections();
    },
  };
}

/** Waits for a condition as long as a busy machine may need. */
export const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 20_000 });
