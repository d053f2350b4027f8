/*
 * Puts this installation's settings and the origins of the dashboard and the support chat into a
 * page's HTML, and supplies the framing headers that go with it.
 */
import { completeDocument, framingHeader, type PageSettings } from '#pages/pageDocument';
import { isPageName } from '#pages/pageTable';
import { APP_HOST, APP_SCHEME, SUPPORT_HOST } from './pages';

/** Gives a page's document the server addresses and policies of this installation. */
export function completePage(
  html: string,
  page: string,
  settings: PageSettings,
): { html: string; headers: Record<string, string> } {
  // A name outside the page table gets its HTML back unchanged and no headers.
  if (!isPageName(page)) return { html, headers: {} };
  const supportChatOrigin = `${APP_SCHEME}://${SUPPORT_HOST}`;
  const dashboardOrigin = `${APP_SCHEME}://${APP_HOST}`;
  return {
    html: completeDocument(html, page, { ...settings, supportChatOrigin, dashboardOrigin }),
    headers: framingHeader(page, dashboardOrigin),
  };
}
