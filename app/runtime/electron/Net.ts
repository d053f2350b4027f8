import { readFile } from 'node:fs/promises';
import { type ClientRequest, request as httpRequest, type RequestOptions } from 'node:http';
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

  /** The updater's own way, which Node.js has alike. */
  request(options: RequestOptions): ClientRequest {
    return options.protocol === 'http:' ? httpRequest(options) : httpsRequest(options);
  }

  async fetch(address: string, options?: RequestInit): Promise<Response> {
    if (!address.startsWith('file:')) {
      if (!this.online && !isOwnMachine(address)) throw new Error('net::ERR_INTERNET_DISCONNECTED');
      return fetch(address, options);
    }
    const path = fileURLToPath(address);
    const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
    return new Response(await readFile(path), { headers: { 'content-type': type } });
  }
}

const isOwnMachine = (address: string) => /^https?:\/\/(127\.|localhost\b)/.test(address);
