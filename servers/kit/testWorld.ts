import type { AskedRequest, Fault, ServerName } from './world';

export type { Fault, ServerName } from './world';

export interface SignedIn {
  token: string;
  refreshToken: string;
  facilityId: string;
  user: { id: string; username: string; email: string; firstName: string; lastName: string; roles: string[] };
}

export type Held = { _id: string } & Record<string, unknown>;

/**
 * A world of its own on the local servers, for tests in Node.js and in the browser alike. With `sample` it
 * has the sample hospital, with 'large' one of 20,000 patients; without, only people who can sign in.
 */
export async function openWorld({ sample = false }: { sample?: boolean | 'large' } = {}) {
  const address = await serversAddress();
  const ask = async <T>(method: string, path: string, body?: unknown): Promise<T> => {
    const response = await fetch(`${address}/_control/worlds${path}`, {
      method,
      headers: body === undefined ? {} : { 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    const answer = await response.json();
    if (!response.ok) throw new Error(answer.message);
    return answer as T;
  };
  const { name } = await ask<{ name: string }>('POST', '', { sample });
  const records = (server: ServerName, table: string) => `/${name}/records/${server}/${table}`;

  return {
    name,
    /** For `applySettings`: points the core at this world. */
    settings: {
      apiBaseUrl: `${address}/${name}/ehr/api/v1`,
      lisApiBaseUrl: `${address}/${name}/lis/api/v1`,
      pacsApiBaseUrl: `${address}/${name}/pacs/api/v1`,
      surveillanceApiBaseUrl: `${address}/${name}/surveillance/api/v1`,
      storageHosts: ['127.0.0.1'],
      supportChatUrl: `${address}/${name}/files/support-chat.js`,
    },
    /** By user name, e-mail address or role, without a password; the laboratory has accounts of its own. */
    signIn: (as: string, server: ServerName = 'ehr') =>
      ask<SignedIn>('POST', `/${name}/sign-in`, { as, server }),
    /** All tokens of now are refused from here on. */
    expireSessions: () => ask<object>('DELETE', `/${name}/sessions`),
    /** Makes requests fail until `heal`; see `Fault` for the ways and for failing only some. */
    fail: (fault: Fault) => ask<object>('POST', `/${name}/faults`, fault),
    /** This alone fails from now on: between `heal` and `fail` a page may send what waits in it. */
    failOnly: (fault: Fault) => ask<object>('PUT', `/${name}/faults`, fault),
    heal: () => ask<object>('DELETE', `/${name}/faults`),
    /** What the server really holds. */
    records: <T = Held>(server: ServerName, table: string) => ask<T[]>('GET', records(server, table)),
    /** Puts records there, changing those whose `_id` is taken. */
    put: <T = Held>(server: ServerName, table: string, rows: readonly object[]) =>
      ask<T[]>('POST', records(server, table), rows),
    /** What the servers were asked, in order. */
    requests: (server?: ServerName) =>
      ask<AskedRequest[]>('GET', `/${name}/requests${server ? `?server=${server}` : ''}`),
    /** Says something to all who listen to a live channel, as when somebody else changed it. */
    announce: (namespace: string, event: string, data: object = {}) =>
      ask<object>('POST', `/${name}/announce`, { namespace, event, data }),
    /** The letters sent, with the codes in them. */
    messages: () =>
      ask<{ to: string; subject: string; text: string; code?: string }[]>('GET', `/${name}/messages`),
    close: () => ask<object>('DELETE', `/${name}`),
  };
}

export type TestWorld = Awaited<ReturnType<typeof openWorld>>;

/** One of the local servers that run beside each other. */
async function serversAddress(): Promise<string> {
  const told =
    globalThis.process?.env?.VELTO_SERVERS ?? ((await import('vitest')).inject('servers' as never) as string);
  const addresses = told.split(' ');
  return addresses[Math.floor(Math.random() * addresses.length)]!;
}
