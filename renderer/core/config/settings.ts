/**
 * Addresses and keys that differ from one installation to the next. Whoever serves a page writes them into
 * its document as JSON, so that one build runs against any server; a page reads them once, when it starts.
 */
export interface Settings {
  /** Health-record server, ending in "/api/v1". */
  apiBaseUrl: string;
  /** Laboratory server, ending in "/api/v1". */
  lisApiBaseUrl: string;
  /** Picture archive, ending in "/api/v1". */
  pacsApiBaseUrl: string;
  /** Addresses of the picture archive's two web viewers. */
  pacsViewerUrls: string[];
  /** Surveillance server, ending in "/api/v1". */
  surveillanceApiBaseUrl: string;
  /** Hosts whose signed file addresses are trusted, and the delivery domain in front of them. */
  storageHosts: string[];
  deliveryDomain: string;
  /** Online map of the address picker and the vector maps; empty turns the maps off. */
  mapScriptUrl: string;
  mapKey: string;
  vectorMapUrl: string;
  vectorMapKey: string;
  /** Live-chat widget of the support chat; empty turns it off. */
  supportChatUrl: string;
  supportChatName: string;
  /** The origin of the support chat's own frame, kept apart from the dashboards'. */
  supportChatOrigin: string;
  /** The origin of the dashboards, with which that frame speaks. */
  dashboardOrigin: string;
  /** The legal pages that the sign-in form names. */
  termsOfUseUrl: string;
  privacyPolicyUrl: string;
}

const defaults: Settings = {
  apiBaseUrl: 'http://127.0.0.1:4100/main/ehr/api/v1',
  lisApiBaseUrl: 'http://127.0.0.1:4100/main/lis/api/v1',
  pacsApiBaseUrl: 'http://127.0.0.1:4100/main/pacs/api/v1',
  pacsViewerUrls: [],
  surveillanceApiBaseUrl: 'http://127.0.0.1:4100/main/surveillance/api/v1',
  storageHosts: [],
  deliveryDomain: '',
  mapScriptUrl: '',
  mapKey: '',
  vectorMapUrl: '',
  vectorMapKey: '',
  supportChatUrl: '',
  supportChatName: 'Velto Support',
  supportChatOrigin: '',
  dashboardOrigin: '',
  termsOfUseUrl: '',
  privacyPolicyUrl: '',
};

function settingsOfPage(): Partial<Settings> {
  const text = globalThis.document?.getElementById('velto-settings')?.textContent;
  return text ? (JSON.parse(text) as Partial<Settings>) : {};
}

export const settings: Settings = { ...defaults, ...settingsOfPage() };

// Live bindings: importers see the new address after applySettings.
export let API_BASE_URL = settings.apiBaseUrl;
export let LIS_API_BASE_URL = settings.lisApiBaseUrl;

/** Points the page at other servers; tests use it to work in a world of their own. */
export function applySettings(changes: Partial<Settings>): void {
  Object.assign(settings, changes);
  API_BASE_URL = settings.apiBaseUrl;
  LIS_API_BASE_URL = settings.lisApiBaseUrl;
}
