/*
 * Gives the host network requests and file reads with the behaviour it expects from Electron,
 * built on Node.js. Setting online to false simulates a lost connection: both request and fetch
 * then fail with Chromium's error text, except for this machine's own addresses and, in fetch, for
 * files.
 */
import { readFile } from 'node:fs/promises';
import {
  type ClientRequest,
  request as httpRequest,
  type IncomingMessage,
  type RequestOptions,
} from 'node:http';
import { request as httpsRequest } from 'node:https';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain; charset=utf-8',
};

/** Electron's `net`: the host's own way to files and servers. */
export class Net {
  online = true;

  isOnline(): boolean {
    return this.online;
  }

  /** Node.js has it alike, but for redirects, which Electron tells as an event of their own. */
  request({
    url,
    redirect,
    ...options
  }: RequestOptions & { url?: string; redirect?: string }): ClientRequest {
    if (url && !this.online && !isOwnMachine(url)) throw new Error('net::ERR_INTERNET_DISCONNECTED');
    // Without a url the protocol in the options decides, and anything but "http:" goes over HTTPS.
    const send = (url ? new URL(url).protocol : options.protocol) === 'http:' ? httpRequest : httpsRequest;
    const request = url ? send(url, options) : send(options);
    if (redirect !== 'manual') return request;
    const emit = request.emit.bind(request) as (name: string | symbol, ...values: unknown[]) => boolean;
    request.emit = (name: string | symbol, ...values: unknown[]) => {
      const { statusCode = 0, headers } = (name === 'response' ? values[0] : {}) as Partial<IncomingMessage>;
      const { location } = headers ?? {};
      if (statusCode < 300 || statusCode > 399 || !location) return emit(name, ...values);
      return emit('redirect', statusCode, 'GET', new URL(location, url).href, headers);
    };
    return request;
  }

  async fetch(address: string, options?: RequestInit): Promise<Response> {
    if (!address.startsWith('file:')) {
      if (!this.online && !isOwnMachine(address)) throw new Error('net::ERR_INTERNET_DISCONNECTED');
      return fetch(address, options);
    }
    const path = fileURLToPath(address);
    // The lower case lets "LOGO.PNG" find its type. An unknown extension is served as plain bytes.
    const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
    return new Response(await readFile(path), { headers: { 'content-type': type } });
  }
}

const isOwnMachine = (address: string) => /^https?:\/\/(127\.|localhost\b)/.test(address);
