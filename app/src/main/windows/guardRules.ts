import { APP_HOST, APP_SCHEME, pageOf } from '../pages';

/** The hosts whose web addresses a page may open in the system's browser. */
export interface TrustedHosts {
  organisationDomain: string;
  deliveryDomain: string;
  /** Where X-rays and scans are looked at. */
  viewers?: readonly string[];
  /** Also this machine's own servers. */
  development: boolean;
}

const OWN_BLOB = `blob:${APP_SCHEME}://${APP_HOST}/`;

/**
 * Whether a window may go where its page wants to take it. The support chat's origin belongs into a frame only: as
 * the whole window, its outside script could draw a sign-in form. A viewer's first load is its own document.
 */
export function mayNavigate(url: string, from: string): boolean {
  if (pageOf(url) !== undefined) return true;
  return url.startsWith(OWN_BLOB) && (from === '' || from === 'about:blank');
}

interface MediaRequest {
  requestingUrl: string;
  isMainFrame: boolean;
  mediaTypes?: readonly string[];
}

/** The camera reads Health ID codes and takes photos, for a dashboard alone; nobody needs the microphone. */
export function mayUseMedia({ requestingUrl, isMainFrame, mediaTypes = [] }: MediaRequest): boolean {
  const cameraOnly = mediaTypes.length > 0 && mediaTypes.every(type => type === 'video');
  return cameraOnly && isMainFrame && pageOf(requestingUrl) !== undefined;
}

/** Surveillance notes where a facility lies, by standing there. */
export const mayLocate = ({ requestingUrl, isMainFrame }: MediaRequest): boolean =>
  isMainFrame && pageOf(requestingUrl) === 'surveillance';

function isTrustedHost(host: string, trusted: TrustedHosts): boolean {
  const { organisationDomain: own, deliveryDomain: delivery, viewers = [] } = trusted;
  if (own && (host === own || host.endsWith(`.${own}`))) return true;
  if (delivery && host.endsWith(`.${delivery}`)) return true;
  if (viewers.includes(host)) return true;
  return trusted.development && (host === 'localhost' || host === '127.0.0.1');
}

/** The hosts of the picture archive and its viewers, from the settings that pages get. */
export function viewerHosts(pages: Record<string, unknown>): string[] {
  const addresses = [pages.pacsApiBaseUrl, pages.pacsViewerUrls].flat().map(String);
  return addresses.flatMap(address => (URL.canParse(address) ? new URL(address).hostname : []));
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
