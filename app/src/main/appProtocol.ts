import { randomUUID } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { basename, join, normalize, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { app, net, protocol } from 'electron';
import { buildSettings } from './buildSettings';
import { addressForLog, log, messageOf } from './log';
import { completePage } from './pageDocuments';
import { APP_SCHEME, pageUrl } from './pages';

const DOCUMENT_HOST = 'document';
const documents = new Map<string, string>();

/** Must run before the host is ready: a standard secure scheme gives pages an origin that may store things. */
export function registerAppScheme(): void {
  protocol.registerSchemesAsPrivileged([
    {
      scheme: APP_SCHEME,
      privileges: {
        standard: true,
        secure: true,
        supportFetchAPI: true,
        corsEnabled: true,
        stream: true,
        allowServiceWorkers: true,
        codeCache: true,
      },
    },
  ]);
}

/**
 * Offers a document made here to one hidden window. The web engine refuses data addresses above two million
 * characters, and a file would leave patient data behind. Its host keeps it out of the pages' origin.
 */
export function offerDocument(html: string): { address: string; withdraw(): void } {
  const id = randomUUID();
  documents.set(id, html);
  return {
    address: `${APP_SCHEME}://${DOCUMENT_HOST}/${id}`,
    withdraw: () => documents.delete(id),
  };
}

/** The directory of the built pages. */
export function getDistPath(): string {
  if (app.isPackaged) return join(app.getAppPath(), 'dist');
  return process.env.VELTO_DIST || join(__dirname, '..', '..', 'dist');
}

function takeDocument(path: string): Response {
  const id = path.slice(1);
  const html = documents.get(id);
  documents.delete(id);
  return html === undefined ? notFound() : new Response(html, { headers: { ...HTML, ...SELF_CONTAINED } });
}

const HTML = { 'content-type': 'text/html; charset=utf-8' };
/**
 * Printed papers bring all that they show; anything else would tell somebody what is printed. The sandbox also ends
 * pages that lead elsewhere by themselves.
 */
const SELF_CONTAINED = {
  'content-security-policy':
    "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'; sandbox",
};
const notFound = () => new Response('Not Found', { status: 404 });

/** What the window shows in place of a page that can't be had: without a way back a person would be stuck. */
const noPage = (status: number, title: string, reason: string) =>
  new Response(
    `<!doctype html><html lang="en"><head><title>${title}</title></head>
<body style="margin:20vh auto;max-width:30rem;padding:0 1rem;font:16px/1.5 system-ui,sans-serif;color:#1e293b">
<h1>${title}</h1><p>${reason}</p><p><a href="${pageUrl('admin-auth')}">Go to the sign-in page</a></p></body></html>`,
    { status, headers: HTML },
  );

/** The file that a request path names, or undefined when it leaves the pages directory. */
function resolvePagePath(dist: string, path: string): string | undefined {
  const root = normalize(dist).replace(/[\\/]+$/, '');
  const file = normalize(join(root, path));
  return file === root || file.startsWith(root + sep) ? file : undefined;
}

async function answer(request: Request): Promise<Response> {
  const url = new URL(request.url);
  if (url.host === DOCUMENT_HOST) return takeDocument(url.pathname);
  let file: string | undefined;
  try {
    file = resolvePagePath(getDistPath(), decodeURIComponent(url.pathname));
  } catch {
    // A broken percent sign names no file, and neither does a zero byte.
  }
  if (!file) return new Response('Forbidden', { status: 403 });
  const isFile = await stat(file).then(
    found => found.isFile(),
    () => false,
  );
  if (!isFile) {
    const asked = addressForLog(request.url);
    log.error(
      `[app://] 404 — no such file: ${file} (${asked}). Rebuild the page files with "npm run build".`,
    );
    if (basename(file) !== 'index.html') return notFound();
    return noPage(404, 'Not Found', 'This page is not part of this installation of Velto.');
  }
  if (basename(file) !== 'index.html') return net.fetch(pathToFileURL(file).href);
  const page = completePage(await readFile(file, 'utf8'), basename(join(file, '..')), buildSettings().pages);
  return new Response(page.html, { headers: { ...HTML, ...page.headers } });
}

export function registerAppProtocol(): void {
  protocol.handle(APP_SCHEME, async request => {
    try {
      return await answer(request);
    } catch (error) {
      log.error('[app://] 500 — could not be read:', addressForLog(request.url), messageOf(error));
      return noPage(
        500,
        'This page could not be read',
        'Close Velto and start it again. If that does not help, install it anew.',
      );
    }
  });
}
