import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Addresses } from './Addresses.ts';

export type SchemeHandler = (request: Request) => Promise<Response> | Response;

/** Answers a request that is the stand-in's own business, or gives false. */
export type OwnRoute = (request: IncomingMessage, response: ServerResponse) => boolean | Promise<boolean>;

/** Serves what the host's scheme handler answers, over the loopback interface. */
export class PageServer {
  readonly server: Server = createServer((request, response) => {
    this.answer(request, response).catch(error => {
      response.writeHead(500, { 'content-type': 'text/plain' }).end(String(error));
    });
  });
  private known = [Addresses.ofNames()];
  handler: SchemeHandler | undefined;
  ownRoute: OwnRoute | undefined;
  /** Adds to the documents of the dashboards what they need in the browser at hand. */
  equip: (html: string) => string = html => html;

  async listen(port = 0): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject).listen(port, '127.0.0.1', resolve);
    });
    const { port: given } = this.server.address() as AddressInfo;
    this.known = [Addresses.ofNames(), Addresses.ofPort(given)];
    return given;
  }

  async close(): Promise<void> {
    await new Promise<void>(resolve => {
      this.server.close(() => resolve());
      this.server.closeAllConnections();
    });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // An unknown name means that another site had its name lead here, to read what it may not.
    const addresses = this.known.find(each => each.appHost(request.headers.host));
    if (!addresses) return void response.writeHead(421).end('Nothing has this name here.');
    if (await this.ownRoute?.(request, response)) return;
    if (!this.handler || (request.method !== 'GET' && request.method !== 'HEAD')) {
      return void response.writeHead(405).end();
    }
    const host = addresses.appHost(request.headers.host);
    const answer = await this.handler(new Request(`app://${host}${request.url}`));
    const headers: Record<string, string> = {};
    for (const [name, value] of answer.headers) headers[name] = addresses.toWeb(value);
    // Names that carry a hash of their content never change it.
    if (answer.ok && /-[\w-]{8}\.\w+$/.test(request.url ?? ''))
      headers['cache-control'] = 'max-age=31536000, immutable';
    const isDocument = headers['content-type']?.startsWith('text/html');
    let body: string | Buffer;
    if (isDocument) {
      const html = addresses.toWeb(await answer.text());
      body = host === 'dashboard' ? this.equip(html) : html;
    } else {
      body = Buffer.from(await answer.arrayBuffer());
    }
    response.writeHead(answer.status, headers).end(body);
  }
}
