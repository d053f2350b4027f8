import { type PageSettings, pagePolicy } from './pagePolicy.ts';
import { type PageName, pageRow } from './pageTable.ts';

export { framingHeader, type PageSettings } from './pagePolicy.ts';

export interface PageFiles {
  /** Addresses of the scripts, in the order in which they are to run. */
  scripts: string[];
  styles: string[];
  /** What the page's own script imports, to be fetched along with it and not after it. */
  preloads?: string[];
  /** Fetched with the document: a font that comes after the first words would move them. */
  fonts?: string[];
}

const escapeAttribute = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

const SETTINGS = /<script type="application\/json" id="velto-settings">[^<]*<\/script>/;
const POLICY = /<meta http-equiv="Content-Security-Policy" content="[^"]*">/;

/**
 * Writes the server addresses and the policy into a page's document, in place of those it has. One build runs
 * against any servers: only who serves the page knows their addresses.
 */
export function completeDocument(html: string, page: PageName, settings: PageSettings): string {
  const { serviceHosts: _, ...values } = settings;
  // "<" would let a value end the element early.
  const data = JSON.stringify(values).replaceAll('<', '\\u003c');
  const policy = escapeAttribute(pagePolicy(page, settings));
  return html
    .replace(POLICY, () => `<meta http-equiv="Content-Security-Policy" content="${policy}">`)
    .replace(SETTINGS, () => `<script type="application/json" id="velto-settings">${data}</script>`);
}

/** A page's document around the files of the current build. */
export function pageDocument(page: PageName, files: PageFiles, settings: PageSettings): string {
  const { title, inlineStyle } = pageRow(page);
  const lines = [
    '<!doctype html>',
    '<html lang="en">',
    '<head>',
    '<meta charset="utf-8">',
    '<meta http-equiv="Content-Security-Policy" content="">',
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    `<title>${title}</title>`,
    '<link rel="icon" href="data:,">',
    ...(inlineStyle ? [`<style>${inlineStyle}</style>`] : []),
    '<script type="application/json" id="velto-settings"></script>',
    // Module scripts are deferred: they run in this order, once the document is read.
    ...files.scripts.map(address => `<script type="module" src="${address}"></script>`),
    ...(files.preloads ?? []).map(address => `<link rel="modulepreload" href="${address}">`),
    ...(files.fonts ?? []).map(
      address => `<link rel="preload" href="${address}" as="font" type="font/woff2" crossorigin>`,
    ),
    ...files.styles.map(address => `<link rel="stylesheet" href="${address}">`),
    '</head>',
    page === 'support-chat-frame' ? '<body></body>' : '<body><div id="root"></div></body>',
    '</html>',
    '',
  ];
  return completeDocument(lines.join('\n'), page, settings);
}
