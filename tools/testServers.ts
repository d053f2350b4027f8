import type { TestProject } from 'vitest/node';
import { startServers } from '#servers/main';

declare module 'vitest' {
  interface ProvidedContext {
    /** Address of the local servers; tests open worlds of their own there. */
    servers: string;
  }
}

/** Starts the local servers once for a whole test run, for tests in Node.js and in the browser alike. */
export default async function setup(project: TestProject) {
  const servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
  project.provide('servers', servers.address);
  return () => servers.close();
}
