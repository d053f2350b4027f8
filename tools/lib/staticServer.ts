/*
 * Runs a small HTTP server that leaves the choice of content to its caller: each request's path is
 * decoded and handed to `find`, and the result becomes a 200, a 404 for undefined, or a 500 with
 * the error's text when something throws. The query is dropped before `find` sees the path.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname } from 'node:path';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

export interface ServedFile {
  body: string | Uint8Array;
  headers?: Record<string, string>;
}

export interface StaticServer {
  address: string;
  close(): Promise<void>;
}

/** Serves what `find` gives for a path, on a free port of the loopback interface. */
export async function serveFiles(
  find: (path: string) => Promise<ServedFile | undefined> | ServedFile | undefined,
): Promise<StaticServer> {
  const server = createServer(async (request, response) => {
    try {
      const path = decodeURIComponent(new URL(request.url ?? '/', 'http://local').pathname);
      const file = await find(path);
      // A path ending in a slash has no extension and is taken for HTML; unknown extensions go out
      // as plain bytes.
      const type = TYPES[path.endsWith('/') ? '.html' : extname(path)] ?? 'application/octet-stream';
      // The file's own headers are spread last, so a `content-type` among them replaces the one
      // found by extension.
      response.writeHead(file ? 200 : 404, { 'content-type': file ? type : 'text/plain', ...file?.headers });
      response.end(file ? file.body : 'Not Found');
    } catch (error) {
      response.writeHead(500, { 'content-type': 'text/plain' });
      response.end(String(error));
    }
  });
  // Port 0 lets the system choose, so the address can be read only after listening has begun.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve());
        // `close` alone waits for connections that are still open; ending them lets its callback
        // come.
        server.closeAllConnections();
      }),
  };
}
