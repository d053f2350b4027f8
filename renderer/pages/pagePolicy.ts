import type { Settings } from '#core/config/settings';
import { type PageName, type PageRow, pageRow } from './pageTable.ts';

/** Further hosts of outside services, as policy sources such as "https://*.example.org". */
export interface ServiceHosts {
  /** Images, geocoder and places of the online map. */
  map?: string[];
  vectorMap?: string[];
  /** Style sheets and font files that the maps load. */
  webFonts?: string[];
  supportChat?: string[];
}

export interface PageSettings extends Partial<Settings> {
  serviceHosts?: ServiceHosts;
  /** A developer's pages load their code from here, as it is written. */
  codeOrigin?: string;
}

const LOCAL = ['http://127.0.0.1:*', 'ws://127.0.0.1:*'];

const originOf = (address: string | undefined): string[] => {
  if (!address || !URL.canParse(address)) return [];
  const { protocol, host } = new URL(address);
  return [`${protocol}//${host}`];
};

const isLocal = (settings: PageSettings) => /^http:\/\/127\.0\.0\.1[:/]/.test(settings.apiBaseUrl ?? '');

const socketOf = (address: string | undefined) => originOf(address).map(each => each.replace(/^http/, 'ws'));

function write(rules: Record<string, readonly string[]>): string {
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${[...new Set(sources)].join(' ')}`)
    .join('; ');
}

function dashboardPolicy(row: PageRow, settings: PageSettings): string {
  const { serviceHosts = {} } = settings;
  const viewers = (settings.pacsViewerUrls ?? []).flatMap(originOf);
  const reachable = {
    ehr: originOf(settings.apiBaseUrl),
    socket: socketOf(settings.apiBaseUrl),
    lis: originOf(settings.lisApiBaseUrl),
    pacs: originOf(settings.pacsApiBaseUrl),
    viewers,
    surveillance: originOf(settings.surveillanceApiBaseUrl),
  };
  const mapScript = row.map ? originOf(settings.mapScriptUrl) : [];
  const mapHosts = row.map ? [...mapScript, ...(serviceHosts.map ?? [])] : [];
  const vectorMap = row.vectorMap
    ? [...originOf(settings.vectorMapUrl), ...(serviceHosts.vectorMap ?? [])]
    : [];
  const fonts = row.map || row.vectorMap ? (serviceHosts.webFonts ?? []) : [];
  const images = [
    ...(settings.deliveryDomain ? ['', '*.'].map(below => `https://${below}${settings.deliveryDomain}`) : []),
    ...(row.reaches.includes('lis') ? reachable.lis : []),
    ...(row.reaches.includes('surveillance') ? reachable.surveillance : []),
  ];
  const local = isLocal(settings) ? LOCAL : [];
  const code = originOf(settings.codeOrigin);
  return write({
    'default-src': ["'self'"],
    'script-src': ["'self'", ...code, ...mapScript, ...(row.blobScripts ? ['blob:'] : [])],
    'style-src': ["'self'", "'unsafe-inline'", ...code, ...fonts],
    'img-src': ["'self'", 'data:', 'blob:', ...images, ...mapHosts, ...vectorMap, ...local],
    // Certificates carry their font with them.
    'font-src': ["'self'", 'data:', ...code, ...fonts],
    'connect-src': [
      "'self'",
      ...row.reaches.flatMap(name => reachable[name]),
      ...mapHosts,
      ...vectorMap,
      ...local,
    ],
    // Documents and printed pages are shown in blob frames; the support chat has an origin of its own.
    'frame-src': [
      "'self'",
      'blob:',
      ...originOf(settings.supportChatOrigin),
      ...(row.reaches.includes('viewers') ? viewers : []),
    ],
    'worker-src': ["'self'", 'blob:'],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  });
}

function supportChatPolicy(settings: PageSettings): string {
  const widget = [...originOf(settings.supportChatUrl), ...(settings.serviceHosts?.supportChat ?? [])];
  const code = originOf(settings.codeOrigin);
  const sockets = [...widget, ...code].map(host => host.replace(/^http/, 'ws'));
  return write({
    'default-src': ["'none'"],
    'script-src': ["'self'", ...code, ...widget],
    'style-src': ["'self'", "'unsafe-inline'", ...widget],
    'img-src': ["'self'", 'data:', ...widget],
    'font-src': ["'self'", 'data:', ...widget],
    'connect-src': ["'self'", ...code, ...widget, ...sockets],
    'frame-src': widget.length > 0 ? widget : ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
  });
}

/** The content-security policy that a page's document carries. */
export function pagePolicy(page: PageName, settings: PageSettings): string {
  return page === 'support-chat-frame'
    ? supportChatPolicy(settings)
    : dashboardPolicy(pageRow(page), settings);
}

/**
 * Who may frame a page. Browsers take this rule from a header only, so whoever serves the document sends it.
 * `dashboards` is the origin of the dashboards, where the support chat is served from another one.
 */
export function framingHeader(page: PageName, dashboards = ''): Record<string, string> {
  const { framedBy } = pageRow(page);
  if (framedBy === 'anybody') return {};
  const who = framedBy === 'nobody' ? "'none'" : `'self' ${dashboards}`.trim();
  return { 'content-security-policy': `frame-ancestors ${who}` };
}
