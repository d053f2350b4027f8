import { availableParallelism } from 'node:os';
import type { TestProject } from 'vitest/node';
import { startServersApart } from './lib/serversApart.ts';
import { claimFolder } from './lib/workFolder.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Addresses of the local servers; tests open worlds of their own there. */
    servers: string;
  }
}

/** Starts the local servers once for a whole test run, for tests in Node.js and in the browser alike. */
export default async function setup(project: TestProject) {
  const count = Math.max(1, Math.min(3, Math.floor(availableParallelism() / 2)));
  const servers = await startServersApart(claimFolder('tests'), count);
  const told = servers.addresses.join(' ');
  process.env.VELTO_SERVERS = told;
  project.provide('servers', told);
  return servers.close;
}
