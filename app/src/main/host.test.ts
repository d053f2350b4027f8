/*
 * Starts the whole host once and drives its page through the bridge, as a dashboard would, then
 * checks the answers together with the host's log, store, print jobs and saved files. The page,
 * the store and the log live on from test to test, so a test that depends on the current page
 * switches to it first. Only the downloads folder and the list of dialogs are set anew before each
 * test. Dialogs and printers are replaced by functions that a test supplies, and small local
 * servers play the outside world.
 */
import { existsSync } from 'node:fs';
import { readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DialogRequest, PrintJob, RunningHost } from '#app/runtime/start';
import {
  eventually,
  filesIn,
  makeTestApplication,
  serve,
  type TestApplication,
} from '#app/runtime/testApplication';
import type { DesktopBridge, HostActionResult } from '../shared/bridgeTypes';
import { mayLocate, mayUseMedia } from './windows/guardRules';

// Browsers start slowly on a busy machine.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

let application: TestApplication;
let host: RunningHost;
let downloads: string;
let dialogs: DialogRequest[];

/** Calls the bridge as a page does. */
function call<T>(action: (bridge: DesktopBridge, argument: T) => unknown, argument?: T): Promise<unknown> {
  // The action travels as its source text and runs in the page, so it cannot use variables of the
  // test; what it needs must come as the argument, which has to survive JSON. Without an argument
  // the text reads "undefined", which is valid there too.
  return host.page.evaluate(`(${action})(window.desktopBridge, ${JSON.stringify(argument)})`);
}

/** Chooses this file or folder name in the next dialogs; none closes them. */
function choose(name: string | undefined): void {
  // The function looks up the downloads folder and the list when a dialog comes, not when it is
  // set. Each request is recorded, so that tests can check the path a dialog suggested.
  host.answerDialogs(request => {
    dialogs.push(request);
    return name === undefined ? { button: request.cancelId } : { button: 1, path: join(downloads, name) };
  });
}

/**
 * Waits for the text, because the host may write its line after the page has already gone on. The
 * log is never emptied here, so the text should be one that no earlier test caused.
 */
const logged = (text: string) => eventually(() => host.log.join('\n')).toContain(text);

beforeAll(async () => {
  application = await makeTestApplication();
  host = await application.start({
    environment: { VELTO_ORGANISATION_DOMAIN: 'velto.example', VELTO_DELIVERY_DOMAIN: 'files.example' },
    settings: {
      apiBaseUrl: 'http://127.0.0.1:4100/main/ehr/api/v1',
      pacsViewerUrls: ['https://pictures.example/viewer'],
    },
  });
});
// Tests compare whole folder listings and look at the first dialog, so neither files nor dialogs
// of an earlier test may be left.
beforeEach(async () => {
  downloads = await application.downloads();
  dialogs = [];
});
afterAll(() => application.remove());

describe('pages', () => {
  test('the window opens on the sign-in page, with its settings and who may frame it', async () => {
    expect(await host.page.title()).toBe('Velto - Authentication');
    // The first load was over before the test could see its answer, so the page is loaded again to
    // read the headers.
    const answer = await host.page.reload();
    expect(answer?.headers()['content-security-policy']).toBe("frame-ancestors 'none'");
    expect(await host.page.evaluate(() => document.getElementById('velto-settings')?.textContent)).toContain(
      '"apiBaseUrl":"http://127.0.0.1:4100/main/ehr/api/v1"',
    );
  });

  // A browser resolves a plain "../" before it sends the request. With the slash written as %2f
  // the dots stay inside one segment and reach the host, which has to decode and refuse them
  // itself. Paths that lead out or cannot be decoded get 403; a folder, or a page without a
  // document, gets 404.
  test.each([
    ['/common/page.js', 200],
    ['/common/..%2f..%2f..%2fetc/passwd', 403],
    ['/%2e%2e%2fprofile%2fsettings.key', 403],
    ['/..%2fdist-of-others/x', 403],
    ['/broken%', 403],
    ['/pharmacy-auth/index.html', 404],
    ['/common', 404],
  ])('%s is answered with %i', async (path, status) => {
    expect(await host.page.evaluate(async address => (await fetch(address)).status, path)).toBe(status);
  });

  test('a missing file is logged without what follows its path', async () => {
    await host.page.evaluate(() => fetch('/parts/old.js?token=secret'));
    await logged('[app://] 404 — no such file: ');
    // The address is logged up to its path. What follows the question mark may hold a token and
    // must stay out of the log.
    expect(host.log.join()).toContain('(app://dashboard/parts/old.js)');
    expect(host.log.join()).not.toContain('secret');
  });
});

describe('guards', () => {
  test('a page cannot take the window elsewhere', async () => {
    const before = host.page.url();
    await host.page.evaluate(() => {
      location.href = 'https://velto.example/login?session=secret';
    });
    await logged('[Security] Blocked navigation to: https://velto.example/login');
    expect(host.page.url()).toBe(before);
    // The bridge is still there, so the document was not replaced by an empty or foreign one while
    // the address stayed the same.
    expect(await host.page.evaluate(() => typeof window.desktopBridge)).toBe('object');
    expect(host.log.join()).not.toContain('secret');
  });

  test('nor to the origin of the support chat, whose script comes from outside', async () => {
    const before = host.page.url();
    await host.page.evaluate(() => {
      location.href = 'http://support.localhost/support-chat-frame/index.html';
    });
    await logged('[Security] Blocked navigation to: app://support/support-chat-frame/index.html');
    expect(host.page.url()).toBe(before);
  });

  test('the camera is for the dashboards alone, a position for surveillance, and the microphone for nobody', async () => {
    const states = () =>
      host.page.evaluate(() =>
        Promise.all(
          ['camera', 'microphone'].map(
            async name => (await navigator.permissions.query({ name: name as PermissionName })).state,
          ),
        ),
      );
    // The first check asks the browser itself what the current page may do; the ones after it call
    // the rules directly, for pages and frames that are not open.
    await eventually(states).toEqual(['granted', 'denied']);
    const asks = (requestingUrl: string, isMainFrame: boolean, ...mediaTypes: string[]) =>
      mayUseMedia({ requestingUrl, isMainFrame, mediaTypes });
    const doctor = 'app://dashboard/doctor/index.html';
    expect(asks(doctor, true, 'video')).toBe(true);
    // A request for picture and sound together is refused as a whole, not cut down to the picture.
    // One that names no kind of media is refused too.
    expect(asks(doctor, true, 'video', 'audio')).toBe(false);
    expect(asks(doctor, true)).toBe(false);
    expect(asks('app://support/support-chat-frame/index.html', false, 'video')).toBe(false);
    // Both pages are dashboards in the main frame, so only the page's name can make the
    // difference.
    for (const page of ['surveillance', 'doctor'])
      expect(mayLocate({ requestingUrl: `app://dashboard/${page}/index.html`, isMainFrame: true })).toBe(
        page === 'surveillance',
      );
  });

  // The organisation's domain counts with its hosts, the delivery domain only through hosts below
  // it: one.files.example passes, files.example does not. The name notvelto.example merely ends in
  // the same letters, so a comparison of endings has to include the dot. The port may differ from
  // the one in the settings, as 8042 does from 4100, and a viewer's address may go on with a
  // query.
  test.each([
    ['http://velto.example/a', true],
    ['https://help.velto.example/a', true],
    ['https://one.files.example/scan', true],
    ['http://127.0.0.1:8042/viewer', true],
    ['https://pictures.example/viewer/?study=1', true],
    ['https://notvelto.example/', false],
    ['https://files.example/', false],
    ['file:///etc/passwd', false],
    ['app://dashboard/admin/index.html', false],
  ])('window.open of %s reaches the system browser: %s', async (url, outside) => {
    // The page gets null in either case, since no window of the app opens; whether the address
    // went to the system browser shows only in the host's list.
    expect(await host.page.evaluate(address => window.open(address), url)).toBeNull();
    expect(host.openedOutside.includes(url)).toBe(outside);
    if (!outside) await logged(`[Security] Blocked window.open to untrusted URL: ${url}`);
  });

  test('a document that a page built opens in a viewer without the bridge', async () => {
    // The wait for the popup has to begin before the page opens it, or the event could pass
    // unseen.
    const [viewer] = await Promise.all([
      host.page.waitForEvent('popup'),
      host.page.evaluate(() => {
        window.open(URL.createObjectURL(new Blob(['<p>Sheet</p>'], { type: 'text/html' })));
      }),
    ]);
    await viewer.waitForSelector('text=Sheet');
    // The viewer shows whatever a page put together, so it must not reach the host through the
    // bridge.
    expect(await viewer.evaluate(() => 'desktopBridge' in window)).toBe(false);
    await viewer.close();
  });
});

describe('dashboards', () => {
  test('two switches at once: the first loads, both are answered', async () => {
    // The switch replaces the page in which this code runs, which may cut off the call before it
    // answers. That is expected here, so the rejection becomes an ordinary value.
    const answers = call(async ({ dashboard }) => {
      const second = dashboard.switch('doctor').then(() => {});
      dashboard.switch('nurse');
      await second;
    }).catch(() => 'the page was replaced');
    await host.page.waitForURL('**/doctor/index.html');
    await answers;
    await eventually(() => host.store.get('lastDashboard')).toBe('doctor');
    expect(host.page.url()).toContain('/doctor/');
  });

  // The chat frame is a page of the app but no dashboard. The name "constructor" is found on every
  // plain object, so a lookup that does not ask for own properties would accept it. The number 7
  // must be refused as well, and appears in the message as text.
  test.each([['support-chat-frame'], [''], [7], ['../admin'], ['constructor']])(
    '%j is no dashboard',
    async page => {
      expect(await call(({ dashboard }, name) => dashboard.switch(name as string), page)).toEqual({
        success: false,
        error: `Invalid dashboard role: ${page}`,
      });
    },
  );
});

test('a page with unsaved work is left only by who says so, and staying ends no later switch', async () => {
  // With void the action returns nothing to wait for. Waiting for the answer could fail, as the
  // page that would receive it goes away.
  await call(({ dashboard }) => void dashboard.switch('admin'));
  await host.page.waitForURL('**/admin/index.html');
  await host.page.evaluate(() => addEventListener('beforeunload', event => event.preventDefault()));
  // A browser heeds only pages that somebody has used.
  await host.page.mouse.click(5, 5);
  const asked: string[][] = [];
  const answer = (name: string) =>
    host.answerDialogs(({ buttons }) => {
      asked.push(buttons);
      return { button: buttons.indexOf(name) };
    });
  answer('Stay');
  // The switch is answered with success although the person stays: the answer does not tell
  // whether the page was left.
  expect(await call(({ dashboard }) => dashboard.switch('nurse'))).toMatchObject({ success: true });
  // Closing the window asks the same question, and "Stay" keeps it open. Together with the switch
  // this makes the two entries expected below.
  await host.page.close({ runBeforeUnload: true });
  await eventually(() => asked).toEqual([
    ['Leave', 'Stay'],
    ['Leave', 'Stay'],
  ]);
  expect(host.page.url()).toContain('/admin/');
  // The refused switch must not count as one still under way, or this one would be turned away and
  // the page would never change.
  answer('Leave');
  await call(({ dashboard }) => void dashboard.switch('doctor'));
  await host.page.waitForURL('**/doctor/index.html');
});

describe('failures', () => {
  // Kills the page's process through the browser's debugging protocol. The command may never get
  // its answer, so its failure is ignored. The host then puts a new page in place of the old,
  // which is why the old one is remembered for comparison, and the bridge is awaited before a test
  // goes on.
  const crash = async () => {
    const crashed = host.page;
    const session = await crashed.context().newCDPSession(crashed);
    session.send('Page.crash').catch(() => {});
    await eventually(() => host.page !== crashed).toBe(true);
    await host.page.waitForFunction(() => 'desktopBridge' in window);
  };

  test('a page that crashes comes back with its bridge, one that does it again gives way to the sign-in', async () => {
    await call(({ dashboard }) => void dashboard.switch('nurse'));
    await host.page.waitForURL('**/nurse/index.html');
    await crash();
    await host.page.waitForURL('**/nurse/index.html');
    expect(await call(({ system }) => system.isOnline())).toBe(true);
    // The second crash of the same page leads to the sign-in instead of the page again, so a page
    // that crashes whenever it opens cannot keep the host in a loop.
    await crash();
    await host.page.waitForURL('**/admin-auth/index.html');
  });

  test('a page without a document leads back, and is not opened after a crash', async () => {
    // Read before the switch: a page that turned out to have no document must not replace the last
    // dashboard that worked, since the remembered one is opened again later.
    const before = host.store.get('lastDashboard');
    await call(({ dashboard }) => void dashboard.switch('pharmacy-auth'));
    await host.page.getByRole('heading', { name: 'Not Found' }).waitFor();
    await host.page.getByRole('link', { name: 'Go to the sign-in page' }).click();
    await host.page.waitForURL('**/admin-auth/index.html');
    expect(host.store.get('lastDashboard')).toBe(before);
  });
});

describe('kept values', () => {
  test('pages reach their own keys only', async () => {
    // A nested list and a letter outside ASCII show that values come back as they were, not merely
    // as some text.
    const value = { list: [1, 2], text: 'ü' };
    expect(await call(({ data }, saved) => data.save('ui.columns', saved), value)).toEqual({ success: true });
    expect(await call(({ data }) => data.get('ui.columns'))).toEqual(value);
    expect(await call(({ data }) => data.delete('ui.columns'))).toEqual({ success: true });
    expect(await call(({ data }) => data.get('ui.columns'))).toBeNull();
    // The host's own entries, a prefix in the wrong case, a name without the prefix and an empty
    // one are all refused. Reading gives null, the same as for a missing key, even for
    // lastDashboard, which has a value by now.
    for (const key of ['lastDashboard', 'currentUser', 'UI.columns', 'settings', '']) {
      expect(await call(({ data }, name) => data.save(name, 'admin'), key)).toMatchObject({ success: false });
      expect(await call(({ data }, name) => data.get(name), key)).toBeNull();
    }
  });

  test('who signed in is remembered, and a page name is no role', async () => {
    // Some page names, such as nurse, are roles as well, but pharmacy is not, and nobody is signed
    // in by this call.
    expect(await call(({ auth }) => auth.login({ username: 'Ada', role: 'pharmacy' }))).toEqual({
      success: false,
      error: 'Invalid role',
    });
    await call(({ auth }) => auth.login({ username: 'Ada', role: 'nurse', id: 'u1' }));
    expect(await call(({ auth }) => auth.getCurrentUser())).toMatchObject({
      id: 'u1',
      name: 'Ada',
      role: 'nurse',
    });
    expect(host.store.get('currentUser')).toMatchObject({ name: 'Ada' });
    expect(await call(({ auth }) => auth.logout())).toEqual({ success: true });
    expect(host.store.get('currentUser')).toBeUndefined();
  });
});

describe('documents', () => {
  let storage: { address: string; close(): void };
  beforeAll(async () => {
    const types: Record<string, string> = {
      '/photo': 'image/jpeg',
      '/scan': 'application/pdf; charset=binary',
    };
    // Each path plays one case: a redirect to an allowed place, one to a forbidden address, a body
    // of 30 MiB and one byte, and files whose content is their own path. The last makes it visible
    // in a saved file which address it came from. Unknown paths get 410.
    storage = await serve((request, response) => {
      const path = request.url ?? '';
      if (path === '/moved') return response.writeHead(302, { location: '/photo' }).end();
      if (path === '/inside') return response.writeHead(302, { location: 'http://127.0.0.2/admin' }).end();
      if (path === '/large') return response.end(Buffer.alloc(31_457_281));
      const type = types[path];
      response.writeHead(type ? 200 : 410, { 'content-type': type ?? 'text/plain' }).end(path);
    });
  });
  afterAll(() => storage.close());

  test('the host fetches what pages may not', async () => {
    const fetched = (path: string) => call(({ system }, url) => system.fetchDocument(url), path);
    // The redirect is followed, and both content and type are those of the place it leads to.
    expect(await fetched(`${storage.address}/moved`)).toEqual({
      ok: true,
      base64: Buffer.from('/photo').toString('base64'),
      contentType: 'image/jpeg',
    });
    expect(await fetched(`${storage.address}/gone`)).toEqual({ ok: false, reason: 'HTTP 410' });
    expect(await fetched(`${storage.address}/large`)).toEqual({
      ok: false,
      reason: 'Document exceeds size limit',
    });
    expect(await fetched('file:///etc/passwd')).toEqual({ ok: false, reason: 'protocol' });
    // The settings name 127.0.0.1 and nothing else of this computer.
    const own = [
      'http://localhost.:1',
      'http://x.localhost:1',
      'http://[::1]:1',
      'http://127.0.0.2',
      'http://169.254.169.254/x',
    ];
    for (const address of [...own, `${storage.address}/inside`])
      expect(await fetched(address), address).toEqual({ ok: false, reason: 'address-not-allowed' });
    expect(await fetched('')).toEqual({ ok: false, reason: 'empty' });
  });

  /** Picks a place, downloads into it and gives the answer. */
  async function download(
    kind: 'file' | 'folder',
    defaultName: string,
    files: [path: string, name: string][],
  ) {
    const picked = (await call(({ system }, request) => system.pickSaveTarget(request as never), {
      kind,
      defaultName,
    })) as HostActionResult;
    const request = {
      token: picked.token,
      files: files.map(([path, filename]) => ({ url: storage.address + path, filename })),
    };
    // Called twice with the same token on purpose: a chosen place serves for one download, and the
    // second call has to be refused. Each test that downloads checks this along the way.
    const save = () => call(({ system }, asked) => system.saveRemoteToTarget(asked as never), request);
    const answer = (await save()) as HostActionResult;
    expect(await save()).toEqual({ success: false, error: 'Save location expired — please try again' });
    return answer;
  }

  test('a photo gets the ending of what was served, and replaces no other file', async () => {
    choose('wound.png');
    // The server says JPEG, so the chosen wound.png becomes wound.jpg. The dialog never asked
    // about that name, so the second download may not replace the file and becomes "wound
    // (2).jpg". In the third the person typed a name other than the suggested one, and it stays as
    // typed.
    await download('file', 'wound.png', [['/photo', 'wound.png']]);
    await download('file', 'wound.png', [['/photo', 'wound.png']]);
    choose('as-typed.bmp');
    await download('file', 'wound.png', [['/photo', 'wound.png']]);
    expect(Object.keys(await filesIn(downloads))).toEqual(['as-typed.bmp', 'wound (2).jpg', 'wound.jpg']);
  });

  test('a folder download keeps every file, in a folder of its own, and tells what failed', async () => {
    // A dot joins to the downloads folder itself, in which the host then makes a folder for each
    // download.
    choose('.');
    // Names are made fit for any file system. "A.png" becomes "A.jpg"; "a.JPG" already has a
    // fitting ending but differs from it only in case, so it becomes "a (2).JPG". Slashes turn
    // into underscores and leading dots go, which keeps "../../escaped" inside the folder. In
    // "Letter of Dr. Kim" the part after the dot is no ending, so ".pdf" is added.
    const first = await download('folder', '..Photos: Ada', [
      ['/photo', 'A.png'],
      ['/photo', 'a.JPG'],
      ['/scan', '../../escaped'],
      ['/scan', 'Letter of Dr. Kim'],
      ['/gone', 'lost.png'],
    ]);
    expect(first).toMatchObject({ success: true, saved: 4, failed: ['lost.png'] });
    // Nothing is saved this time, yet the download has a folder of its own, with "(2)" because the
    // first is still there.
    const again = await download('folder', '..Photos: Ada', [['/gone', 'x']]);
    expect(again).toMatchObject({ success: false, saved: 0, failed: ['x'] });
    expect(again.path).toBe(join(downloads, 'Photos_ Ada (2)'));
    expect(await filesIn(join(downloads, 'Photos_ Ada'))).toEqual({
      'A.jpg': '/photo',
      'a (2).JPG': '/photo',
      '_.._escaped.pdf': '/scan',
      'Letter of Dr. Kim.pdf': '/scan',
    });
  });

  test('a document from the server is saved where the person says', async () => {
    choose('letter.pdf');
    const request = { base64: Buffer.from('%PDF-1').toString('base64'), defaultFilename: 'Letter: a/b.pdf' };
    const save = () => call(({ system }, document) => system.saveDocument(document), request);
    expect(await save()).toEqual({ success: true, filePath: join(downloads, 'letter.pdf') });
    // Only the suggestion is cleaned, with colon and slash replaced; the file itself goes where
    // the person chose.
    expect(dialogs[0]?.path).toMatch(/Letter_ a_b\.pdf$/);
    choose(undefined);
    expect(await save()).toEqual({ success: false, canceled: true });
    choose('missing/letter.pdf');
    expect(await filesIn(downloads)).toEqual({ 'letter.pdf': '%PDF-1' });
  });
});

describe('PDF and exports', () => {
  test('a document becomes a PDF, and its scripts do not run', async () => {
    const render = (html: string) =>
      call(({ invoice }, text) => invoice.htmlToPDF(text), html) as Promise<HostActionResult>;
    // Longer than any address may be.
    const padding = `<!--${' '.repeat(2_050_000)}-->`;
    const html = `<p style="break-after:page">1</p><p>2</p><script>document.body.innerHTML = ''</script>`;
    // The script would empty the body. That both paragraphs still fill a page each shows that it
    // did not run.
    const { pdfBuffer } = await render(padding + html);
    // The bytes may come back from the page as an object with numbered keys, so its values are
    // taken. Latin-1 turns each byte into one character, which makes the PDF searchable as text.
    const pdf = Buffer.from(Object.values(pdfBuffer ?? {})).toString('latin1');
    expect(pdf.slice(0, 4)).toBe('%PDF');
    // The word boundary leaves out the "/Pages" node, so only the pages themselves are counted.
    expect(pdf.match(/\/Type\s*\/Page\b/g)).toHaveLength(2);
    expect(await render('')).toEqual({ success: false, error: 'Invalid document HTML' });
    // One character more than 2 MiB. The padded document above, with about 2,050,000, stays below
    // that and is accepted.
    expect(await render(' '.repeat(2_097_153))).toEqual({ success: false, error: 'Invalid document HTML' });
  });

  test('a document that is printed asks nobody for anything', async () => {
    const asked: string[] = [];
    // Notes every request that arrives. The document tries a refresh, a style sheet, a background,
    // an image and a frame, and the list must still be empty once the PDF is done.
    const outside = await serve((request, response) => {
      asked.push(String(request.url));
      response.end();
    });
    const { address } = outside;
    const html = `<meta http-equiv="refresh" content="0;url=${address}/moved"><link rel="stylesheet" href="${address}/css">
      <style>p { background: url(${address}/background) }</style><img src="${address}/img"><iframe src="${address}/frame"></iframe><p>1</p>`;
    expect(await call(({ invoice }, text) => invoice.htmlToPDF(text), html)).toMatchObject({ success: true });
    outside.close();
    expect(asked).toEqual([]);
  });

  test('what the window shows is saved as a PDF', async () => {
    choose('invoice.pdf');
    await call(({ invoice }) => invoice.printToPDF());
    // No invoice data was passed, so the suggested name carries N-A and the date.
    expect(dialogs[0]?.path).toMatch(/Invoice-N-A-\d{4}-\d\d-\d\d\.pdf$/);
    expect((await filesIn(downloads))['invoice.pdf']?.slice(0, 4)).toBe('%PDF');
  });

  test('bytes that a page made are saved, and only what they say they are', async () => {
    choose('out');
    const list = [...Buffer.from(`%PDF${'x'.repeat(100)}`)];
    expect(await call(({ invoice }, pdfBuffer) => invoice.savePDF({ pdfBuffer }), list)).toMatchObject({
      success: true,
    });
    expect((await filesIn(downloads)).out).toBe(`%PDF${'x'.repeat(100)}`);
    // The three refusals differ: no bytes at all, a text where bytes belong, and bytes that do not
    // begin with the PDF mark. The list above passes since it starts with %PDF.
    const refused = (pdfBuffer: unknown) =>
      call(({ invoice }, bytes) => invoice.savePDF({ pdfBuffer: bytes as number[] }), pdfBuffer);
    expect(await refused([])).toEqual({ success: false, error: 'PDF size invalid (0 bytes)' });
    expect(await refused('%PDF')).toEqual({ success: false, error: 'Invalid PDF buffer' });
    expect(await refused([1, 2, 3, 4])).toEqual({ success: false, error: 'Invalid PDF file format' });
    choose('rows.csv');
    // The typed array is made inside the page, because an argument of call goes through JSON and
    // would arrive as a plain object. The three bytes spell "a,b".
    await call(({ invoice }) =>
      invoice.saveFile({ buffer: new Uint8Array([97, 44, 98]), defaultFilename: 'rows.csv' }),
    );
    expect((await filesIn(downloads))['rows.csv']).toBe('a,b');
  });
});

// Whatever is written to this device meets a full disk.
test.runIf(existsSync('/dev/full'))('a full disk is told, and leaves no half of a file', async () => {
  // The link sends whatever is written under this name to the full device. The empty listing below
  // shows that even the link is gone after the failure.
  await symlink('/dev/full', join(downloads, 'rows.csv'));
  choose('rows.csv');
  expect(await call(({ invoice }) => invoice.saveFile({ buffer: [1, 2] }))).toEqual({
    success: false,
    error: 'Failed to save file',
  });
  expect(await filesIn(downloads)).toEqual({});

  // The file that was to be replaced stays.
  await writeFile(join(downloads, 'rows.csv'), 'old');
  // New content goes into a file beside the target first and takes its place only when complete.
  // Making that file the full device lets the write fail before the old one is touched. The name
  // holds this process's number, since the host runs in the test's own process.
  await symlink('/dev/full', join(downloads, `rows.csv.${process.pid}.part`));
  expect(await call(({ invoice }) => invoice.saveFile({ buffer: [1, 2] }))).toMatchObject({ success: false });
  expect(await filesIn(downloads)).toEqual({ 'rows.csv': 'old' });

  // The settings store is written in the same way, through a file with the ending ".new".
  await symlink('/dev/full', join(application.folder, `profile/settings.store.${process.pid}.new`));
  expect(await call(({ data }) => data.save('ui.size', 'large'))).toEqual({
    success: false,
    error: 'Save operation failed',
  });
  // The value that could not be written must not be readable either, or pages would see something
  // that is lost at the next start. The save after it works again, so the failure leaves nothing
  // in its way.
  expect(await call(({ data }) => data.get('ui.size'))).toBeNull();
  expect(await call(({ data }) => data.save('ui.size', 'small'))).toEqual({ success: true });
});

describe('printing', () => {
  const image = 'data:image/png;base64,iVBORw0KGgo=';
  let jobs: PrintJob[];
  beforeEach(() => {
    jobs = [];
  });

  test('copies are printed one after another until one fails', async () => {
    // Here push returns the new length, so the second job fails with this message. An empty text
    // means that a job was printed.
    host.takePrintJobs(job => (jobs.push(job) === 2 ? 'Out of labels' : ''));
    const label = { html: '<b>Ada</b>', deviceName: 'Zebra', pageSize: { width: 50_000, height: 25_000 } };
    const print = (changes: object) =>
      call(({ print }, request) => print.label(request), { ...label, ...changes });
    expect(await print({ copies: 3 })).toEqual({ success: false, error: 'Out of labels' });
    // Of three copies the second failed, and the third was never sent.
    expect(jobs).toHaveLength(2);
    expect(jobs[0]).toMatchObject({ silent: true, deviceName: 'Zebra', margins: { marginType: 'none' } });
    // 50 by 25 mm, in points.
    expect(Buffer.from(jobs[0]?.pdf ?? []).toString('latin1')).toMatch(/MediaBox \[0 0 14[12]\S* 7[01]/);
    // A number of copies as high as 21 is not refused but printed once: the list grows from two
    // jobs to three.
    expect(await print({ copies: 21 })).toEqual({ success: true });
    expect(jobs).toHaveLength(3);
    expect(await print({ deviceName: 7 })).toEqual({ success: false, error: 'Invalid printer name' });
    // In UTF-8 these 1,100,000 letters take twice as many bytes, 2,200,000.
    expect(await print({ html: 'ü'.repeat(1_100_000) })).toMatchObject({
      error: 'Label content is too large',
    });
    expect(await print({ pageSize: { width: -1 } })).toMatchObject({ error: 'Could not print the label' });
  });

  test('a document is printed through the dialog, each page as it lies', async () => {
    host.takePrintJobs(job => {
      jobs.push(job);
      return '';
    });
    const print = (request: object) => call(({ print }, asked) => print.document(asked as never), request);
    expect(
      await print({ title: '<b>"Menu"', pages: [{ src: image }, { src: image, landscape: true }] }),
    ).toEqual({
      success: true,
    });
    expect(jobs[0]).toMatchObject({ silent: false });
    const pdf = Buffer.from(jobs[0]?.pdf ?? []).toString('latin1');
    // The widths are those of A4 in points, about 595 upright and 842 lying, each rounded down a
    // little. One document can therefore mix both directions.
    expect(pdf.match(/MediaBox \[0 0 (\d+)/g)).toEqual(['MediaBox [0 0 594', 'MediaBox [0 0 841']);
    // The title loses its angle brackets and quotation marks, so it cannot act as markup in the
    // page built for printing: <b>"Menu" becomes bMenu.
    expect(pdf).toContain('bMenu');
    expect(await print({ pages: [] })).toMatchObject({ error: 'Nothing to print' });
    expect(await print({ pages: Array(201).fill({ src: image }) })).toMatchObject({
      error: 'This document has too many pages to print here. Save the PDF and print it.',
    });
    // Another image type, a valid image with markup attached, an address outside and a number: a
    // page's source has to be image data from beginning to end.
    for (const src of [
      'data:image/gif;base64,AAAA',
      `${image}"><script>`,
      'https://velto.example/a.png',
      5,
    ]) {
      expect(await print({ pages: [{ src }] })).toEqual({ success: false, error: 'Invalid page' });
    }
  });

  test('raw printer language is refused', async () => {
    expect(await call(({ print }) => print.rawToPrinter('^XA'))).toMatchObject({
      success: false,
      unsupported: true,
    });
  });
});

describe('setup links', () => {
  // The list belongs to the window of one page, so each newly loaded page starts with an empty
  // one.
  const invitations = () => host.page.evaluate('window.invitations');
  const link = (name: string) => `velto-surveillance://setup?email=${name}%40health.gov`;

  test('one takes no page away, and waits until the page for it is there', async () => {
    await call(({ dashboard }) => void dashboard.switch('nurse'));
    await host.page.waitForURL('**/nurse/index.html');
    // The address changes before the switch is over. Waiting for the stored name keeps the later
    // switch from coming while this one is still under way.
    await eventually(() => host.store.get('lastDashboard')).toBe('nurse');
    // The host part is not "setup", so this link is no invitation and must not displace anything.
    host.openLink('velto-surveillance://elsewhere?token=x');
    host.openLink(link('first'));
    // Only one invitation waits at a time, so the second takes the place of the first.
    host.openLink(link('second'));
    await call(({ dashboard }) => void dashboard.switch('admin-auth'));
    await host.page.waitForURL('**/admin-auth/index.html');
    const second = [{ token: '', email: 'second@health.gov' }];
    // The sign-in page is shown the invitation but does not use it up, so the surveillance page
    // gets the same one afterwards. Only delivery to that page ends the waiting.
    await eventually(invitations).toEqual(second);
    await call(({ dashboard }) => void dashboard.switch('surveillance'));
    await host.page.waitForURL('**/surveillance/index.html');
    await eventually(invitations).toEqual(second);
    await call(({ dashboard }) => void dashboard.switch('admin-auth'));
    await host.page.waitForURL('**/admin-auth/index.html');
    // An empty list proves something only after the page has loaded, so the test waits for the
    // switch to be recorded first.
    await eventually(() => host.store.get('lastDashboard')).toBe('admin-auth');
    expect(await invitations()).toEqual([]);
  });
});

test('dialogs are drawn over the page where nobody answers for a person', async () => {
  host.answerDialogs(undefined);
  // Not awaited yet: the answer comes only after the dialog below has been filled in.
  const saved = call(({ invoice }) => invoice.saveFile({ buffer: [1, 2], defaultFilename: 'rows.csv' }));
  const dialog = host.page.getByRole('dialog', { name: 'Save File' });
  // A folder that does not exist is reported inside the dialog, which stays open, so the path can
  // be corrected and the same request still succeeds.
  await dialog.getByLabel('File').fill(join(downloads, 'nowhere', 'rows.csv'));
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.getByText('There is no folder').waitFor();
  await dialog.getByLabel('File').fill(join(downloads, 'rows.csv'));
  await dialog.getByLabel('File').press('Enter');
  expect(await saved).toEqual({ success: true, filePath: join(downloads, 'rows.csv') });
  expect(await readFile(join(downloads, 'rows.csv'))).toEqual(Buffer.from([1, 2]));
});
