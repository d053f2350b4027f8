import { APP_HOST, APP_SCHEME } from '../pages';

/** The hosts whose web addresses a page may open in the system's browser. */
export interface TrustedHosts {
  organisationDomain: string;
  deliveryDomain: string;
  /** Also this machine's own servers. */
  development: boolean;
}

const OWN_BLOB = `blob:${APP_SCHEME}://${APP_HOST}/`;

/** Whether a navigation that a page started by itself may go on. A viewer's first load is its own document. */
export function mayNavigate(url: string, from: string): boolean {
  if (!URL.canParse(url)) return false;
  if (new URL(url).protocol === `${APP_SCHEME}:`) return true;
  return url.startsWith(OWN_BLOB) && (from === '' || from === 'about:blank');
}

export function isTrustedHost(host: string, trusted: TrustedHosts): boolean {
  const { organisationDomain: own, deliveryDomain: delivery } = trusted;
  if (own && (host === own || host.endsWith(`.${own}`))) return true;
  if (delivery && host.endsWith(`.${delivery}`)) return true;
  return trusted.development && (host === 'localhost' || host === '127.0.0.1');
}

export type PopupDecision = 'viewer' | 'browser' | 'untrusted' | 'invalid';

/** What becomes of a page's wish to open a window. */
export function popupRule(url: string, trusted: TrustedHosts): PopupDecision {
  if (url.startsWith(OWN_BLOB)) return 'viewer';
  if (!URL.canParse(url)) return 'invalid';
  const { protocol, hostname } = new URL(url);
  const web = protocol === 'http:' || protocol === 'https:';
  return web && isTrustedHost(hostname, trusted) ? 'browser' : 'untrusted';
}
