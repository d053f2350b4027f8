/*
 * Serves the application to ordinary browser tabs: HTTP routes let a person in, and a socket
 * carries messages both ways. Opening `address` makes `route` store the key as a cookie and
 * redirect to the current page; a socket from such a page is accepted with the same cookie. The
 * tab that connected or invoked last receives what the host sends, and `load` waits until that tab
 * reports its page. Views without a bridge go to the hidden pages instead.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { Addresses } from '../Addresses.ts';
import type { PageServer } from '../PageServer.ts';
import { type DialogAnswer, drawDialog } from '../page/drawDialog.ts';
import { bridgeScript, packForPage, unpackFromPage } from '../page/installBridge.ts';
import { socketPort } from '../page/ports.ts';
import type { HiddenPages } from './HiddenPages.ts';
import type { Screen, View, ViewEvents } from './Screen.ts';

export interface TabOptions {
  server: PageServer;
  port: number;
  /** Who has it may use the host. It is part of the address that a person opens. */
  key: string;
  bridgeCode: string;
  hidden: HiddenPages;
}

/**
 * 18 random bytes become 24 characters without padding, and none of them needs escaping in a query
 * or a cookie.
 */
export const newKey = () => randomBytes(18).toString('base64url');

/**
 * Neither tag is deferred, so they run in this order and before any script further down in the
 * head.
 */
const SCRIPTS =
  '<script src="/~host/socket/socket.io.min.js"></script><script src="/~host/bridge.js"></script>';
const NO_KEY = 'Open the address that "npm start" printed: it carries the key to this application.';
const LOAD_TIMEOUT_MS = 30_000;

/** Shows the application in the tabs of whatever browser a person opens. */
export class TabScreen implements Screen {
  private readonly addresses: Addresses;
  private readonly sockets: Server;
  private readonly cookie: string;
  private main: ViewEvents | undefined;
  private current = 'app://dashboard/admin-auth/index.html';
  /** The tab that was used last stands for the main window. */
  private tab: Socket | undefined;
  private arrived: (() => void) | undefined;

  constructor(private readonly options: TabOptions) {
    const { server, port, bridgeCode } = options;
    this.addresses = Addresses.ofPort(port);
    // Browsers don't separate cookies by port, so the port in the name keeps two hosts on one
    // machine apart.
    this.cookie = `velto_${port}`;
    // Both functions travel to the page as source text, so they can't use anything from the scope
    // of their own modules.
    const makePort = `() => (${socketPort.toString()})(${drawDialog.toString()})`;
    const script = bridgeScript(bridgeCode, makePort, null);
    server.equip = html => html.replace('<head>', `<head>\n${SCRIPTS}`);
    server.ownRoute = (request, response) => this.route(request, response, script);
    this.sockets = new Server(server.server, {
      path: '/~host/socket',
      transports: ['websocket'],
      maxHttpBufferSize: 250_000_000,
      // Browsers let every site open a socket here, so only our own pages with the key may.
      allowRequest: (request, decide) => {
        const isOwn = request.headers.origin === this.addresses.toWeb('app://dashboard');
        decide(null, isOwn && this.hasKey(request));
      },
    });
    this.sockets.on('connection', socket => this.connect(socket));
  }

  /** What a person opens. */
  get address(): string {
    return `${this.addresses.toWeb('app://dashboard')}/?key=${this.options.key}`;
  }

  async open(events: ViewEvents, withBridge: boolean): Promise<View> {
    if (!withBridge) return this.options.hidden.open(events);
    this.main = events;
    return {
      load: url => this.load(url),
      reload: async () => void this.tab?.emit('reload'),
      send: (channel, values) => void this.tab?.emit('message', channel, packForPage(values)),
      ask: async request => {
        // Held in a constant, so that the question and the disconnect concern the same tab even if
        // another one takes over meanwhile.
        const { tab } = this;
        if (!tab) throw new Error('No tab is open that could show a dialog');
        return new Promise<DialogAnswer>((resolve, reject) => {
          // Without this, a question to a closed tab would stay pending. After an answer the
          // rejection has no effect, because the promise is already settled.
          tab.once('disconnect', () => reject(new Error('The tab was closed')));
          tab.emit('ask', request, resolve);
        });
      },
      print: () => void this.tab?.emit('print'),
      pdf: () => Promise.reject(new Error('Print the page here and choose "Save as PDF"')),
      focus: () => {},
      close: () => {},
    };
  }

  async openExternal(url: string): Promise<void> {
    this.tab?.emit('open', url);
  }

  async clearCaches(): Promise<void> {
    // The browser belongs to the person who opened it.
  }

  permit(): void {
    // It also asks that person.
  }

  async close(): Promise<void> {
    await Promise.all([this.sockets.close(), this.options.hidden.close()]);
  }

  private async load(url: string): Promise<void> {
    // Remembered even without a tab, since `route` sends the next visitor there.
    this.current = url;
    if (!this.tab) return;
    this.tab.emit('navigate', this.addresses.toWeb(url));
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('The browser did not load the page')), LOAD_TIMEOUT_MS);
      // Set in the same turn as the emit above, so the tab's report can't come before there is
      // somebody to receive it.
      this.arrived = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  private connect(socket: Socket): void {
    // The page states its address once, in the handshake, and the handlers below use it for as
    // long as this socket lives.
    const url = this.addresses.toApp(String((socket.handshake.auth as { url?: unknown }).url));
    this.tab = socket;
    this.main?.started(url);
    socket.on('loaded', () => {
      // A tab that was overtaken by another must neither change the current page nor end the wait
      // in `load`.
      if (this.tab !== socket) return;
      this.current = url;
      this.main?.loaded();
      this.arrived?.();
    });
    socket.on('invoke', async (channel: string, packed: string, answer: (packed: string) => void) => {
      // Working in a tab makes it the receiver of later messages, dialogs and navigation.
      this.tab = socket;
      try {
        answer(packForPage(await this.main?.invoked(channel, unpackFromPage(packed), { url, isTop: true })));
      } catch (error) {
        // Only what no bridge of ours sends: it must not end the host.
        console.error(`A page sent something unknown: ${error}`);
      }
    });
    socket.on('disconnect', () => {
      // When a page reloads, its new socket may connect before the old one is reported gone; the
      // comparison keeps the new one.
      if (this.tab === socket) this.tab = undefined;
    });
  }

  private hasKey({ headers }: IncomingMessage): boolean {
    const given = headers.cookie?.split(/;\s*/).find(each => each.startsWith(`${this.cookie}=`));
    // Cuts off the name and the equals sign: with port 8080, `velto_8080=abc` loses 11 characters
    // and leaves `abc`.
    return given !== undefined && this.isKey(given.slice(this.cookie.length + 1));
  }

  private isKey(given: string): boolean {
    const [a, b] = [Buffer.from(given), Buffer.from(this.options.key)];
    // `timingSafeEqual` throws on buffers of unequal length, so the lengths are compared first.
    return a.length === b.length && timingSafeEqual(a, b);
  }

  /**
   * Gives true once it has answered, and false when it has written nothing and leaves the request
   * to the server. A valid key in the address is handled before the cookie is checked, so it also
   * replaces an outdated cookie.
   */
  private route(request: IncomingMessage, response: ServerResponse, script: string): boolean {
    // The support chat's origin has files only, and no host.
    if (this.addresses.appHost(request.headers.host) !== 'dashboard') return false;
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://local');
    if (pathname === '/~host/bridge.js') {
      response.writeHead(200, { 'content-type': 'text/javascript' }).end(script);
      return true;
    }
    if (pathname !== '/' && !pathname.endsWith('/index.html')) return false;
    const key = searchParams.get('key');
    if (key !== null && this.isKey(key)) {
      const cookie = `${this.cookie}=${key}; HttpOnly; SameSite=Strict; Path=/; Max-Age=31536000`;
      response.writeHead(303, { 'set-cookie': cookie, location: new URL(this.current).pathname }).end();
      return true;
    }
    if (!this.hasKey(request)) {
      response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8' }).end(NO_KEY);
      return true;
    }
    if (pathname !== '/') return false;
    response.writeHead(303, { location: new URL(this.current).pathname }).end();
    return true;
  }
}
