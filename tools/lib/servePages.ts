/*
 * Answers requests from a folder of built pages: the document of a known page is completed with
 * the settings and gets its framing header, while other paths are read from the folder as they
 * stand. A file that can't be read becomes undefined, which the static server answers with 404.
 */
import { readFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { completeDocument, framingHeader, type PageSettings } from '#pages/pageDocument';
import { isPageName } from '#pages/pageTable';
import { type StaticServer, serveFiles } from './staticServer.ts';

/** Serves built pages to a browser, with the addresses of these servers written into their documents. */
export function servePages(folder: string, settings: PageSettings): Promise<StaticServer> {
  const root = resolve(folder);
  return serveFiles(async path => {
    const page = path.split('/')[1] ?? '';
    if (isPageName(page) && [`/${page}/`, `/${page}/index.html`].includes(path)) {
      const html = await readFile(join(root, page, 'index.html'), 'utf8');
      return { body: completeDocument(html, page, settings), headers: framingHeader(page) };
    }
    const file = join(root, path);
    // The separator matters: with a root of `/tmp/dist`, a path that `join` resolves to
    // `/tmp/dist-old/a.js` would pass a bare prefix check.
    if (!file.startsWith(root + sep)) return undefined;
    return readFile(file).then(
      body => ({ body }),
      () => undefined,
    );
  });
}
