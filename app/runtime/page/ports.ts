import type { Port } from './installBridge.ts';

/** Where a page asks whether a window may open. */
export const OPEN_PATH = '/~host/open';

/**
 * For pages that Playwright drives. The binding goes before any script of the page can find it, and only the
 * window's own document keeps it. Sent to the page as text.
 */
export function chromiumPort(token: string): Port | undefined {
  const globals = window as unknown as Record<string, (channel: string, packed: string) => Promise<string>>;
  const invoke = globals[`host_${token}`];
  delete globals[`host_${token}`];
  if (window !== window.top || !invoke) return undefined;

  const open = window.open.bind(window);
  window.open = (url = '', target, features) => {
    const address = new URL(String(url), location.href).href;
    const request = new XMLHttpRequest();
    request.open('GET', `/~host/open?url=${encodeURIComponent(address)}`, false);
    request.setRequestHeader('x-token', token);
    try {
      request.send();
    } catch {
      return null;
    }
    return request.status === 204 ? open(address, target, features) : null;
  };
  // After the page's own listeners, which may have other plans for the click.
  addEventListener('click', event => {
    const link = event.composedPath().find(part => part instanceof HTMLAnchorElement);
    if (event.defaultPrevented || !(link instanceof HTMLAnchorElement) || link.hasAttribute('download'))
      return;
    if (!link.href || !link.target || link.target === '_self') return;
    event.preventDefault();
    window.open(link.href, link.target, 'noopener');
  });

  return {
    invoke: (channel, packed) => invoke(channel, packed),
    listen: receive =>
      addEventListener(token, event => {
        const { channel, packed } = (event as CustomEvent<{ channel: string; packed: string }>).detail;
        receive(channel, packed);
      }),
  };
}

/**
 * For an ordinary browser, through the socket whose client the document has loaded before. `draw` shows a
 * dialog over the page. Sent to the page as text.
 */
export function socketPort(draw: (request: never) => Promise<object>): Port {
  interface Socket {
    emit(event: string, ...values: unknown[]): void;
    emitWithAck(event: string, ...values: unknown[]): Promise<string>;
    on(event: string, listener: (...values: never[]) => void): void;
  }
  const { io } = window as unknown as { io(options: object): Socket };
  const socket = io({ path: '/~host/socket', transports: ['websocket'], auth: { url: location.href } });
  const report = () => document.readyState === 'complete' && socket.emit('loaded');
  // A socket that comes back after a pause speaks for its page again.
  socket.on('connect', report);
  addEventListener('load', report);
  socket.on('navigate', (url: string) => location.assign(url));
  socket.on('reload', () => location.reload());
  socket.on('print', () => print());
  socket.on('open', (url: string) => void open(url, '_blank', 'noopener,noreferrer'));
  socket.on('ask', (request: never, answer: (given: object) => void) => void draw(request).then(answer));
  return {
    invoke: (channel, packed) => socket.emitWithAck('invoke', channel, packed),
    listen: receive => socket.on('message', (channel: string, packed: string) => receive(channel, packed)),
  };
}
