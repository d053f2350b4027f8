/*
 * Starts the whole application several times over to check what carries across restarts: first the
 * settings file, then an update offered by a local server. Both tests share one temporary
 * application folder but use separate profiles in it, so neither sees the other's settings.
 */
import { createHash } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { buildInstalled } from '#app/build';
import type { DialogRequest } from '#app/runtime/start';
import { eventually, makeTestApplication, serve, type TestApplication } from '#app/runtime/testApplication';

// Browsers start slowly on a busy machine.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

let application: TestApplication;
beforeAll(async () => {
  application = await makeTestApplication();
});
afterAll(() => application.remove());

test('settings survive a restart unreadable to others, and a broken file stops nothing', async () => {
  const profile = join(application.folder, 'profile');
  const file = join(profile, 'settings.store');
  const first = await application.start();
  first.store.set('currentUser', { name: 'Ada Lovelace' });
  first.store.set('lastDashboard', 'doctor');
  // Copied while the application still runs, because an orderly close forgets lastDashboard, as
  // the check after it shows.
  const left = await readFile(file);
  expect(left.toString('latin1')).not.toContain('Ada');
  await first.close();
  expect(first.store.get('lastDashboard')).toBeUndefined();

  // As after a crash, when no window was closed.
  await writeFile(file, left);
  const second = await application.start();
  expect(second.store.get('currentUser')).toEqual({ name: 'Ada Lovelace' });
  expect(second.page.url()).toContain('/doctor/');
  // Closing the page instead of the application shows that the program ends by itself with its
  // last window. Waiting for that end keeps it from touching the file that is overwritten next.
  await second.page.close();
  await second.ended;

  // Keeps the first 60 bytes and zeroes the rest, so the file begins as before but its content is
  // ruined. This changes the buffer in place; the good copy is gone afterwards.
  await writeFile(file, left.fill(0, 60));
  const third = await application.start({ args: ['velto-surveillance://setup?token=t1'] });
  expect(third.log.join('\n')).toContain('could not be read and was set aside as');
  expect((await readdir(profile)).filter(name => name.startsWith('settings.store.broken-'))).toHaveLength(1);
  expect(third.page.url()).toContain('/surveillance/');
  await eventually(() => third.page.evaluate('window.invitations')).toEqual([{ token: 't1', email: '' }]);
  await third.close();
});

test('an installed application installs an update only when its checksum is right', async () => {
  const installed = join(application.folder, 'installed');
  process.env.VELTO_STORE_KEY = 'a-key-for-tests-v1';
  await buildInstalled(join(application.folder, 'dist'), installed);

  const update = Buffer.from('the new version');
  // The server reads this variable at each request. Assigning it again further down changes what
  // the same feed announces, without a second server.
  let sha512 = createHash('sha512').update('something else').digest('base64');
  const feed = await serve((request, response) => {
    if (request.url?.startsWith('/latest')) {
      const size = update.length;
      const info = {
        version: '9.0.0',
        path: 'Velto.AppImage',
        sha512,
        files: [{ url: 'Velto.AppImage', sha512, size }],
      };
      return response.end(JSON.stringify(info));
    }
    response.writeHead(request.url === '/Velto.AppImage' ? 200 : 404).end(update);
  });
  // JSON is also valid YAML, so the updater can read this file; the same goes for the feed's
  // answer above.
  await writeFile(
    join(installed, 'app-update.yml'),
    JSON.stringify({ provider: 'generic', url: feed.address }),
  );
  // The updater handles an AppImage only when APPIMAGE is set. The cache folder keeps downloads
  // inside the test's own folder.
  const environment = {
    APPIMAGE: join(installed, 'Velto.AppImage'),
    XDG_CACHE_HOME: join(application.folder, 'cache'),
  };

  const logged = new EventEmitter();
  const dialogs: DialogRequest[] = [];
  const start = () =>
    application.start({
      installed,
      environment,
      userData: join(application.folder, 'installed-profile'),
      // Turns log lines into events to wait for: "[updater] Error: ..." is emitted as "Error", and
      // a line that does not match as "line". The capital letter matters, since an emitter throws
      // on an unheard "error".
      onLog: line => logged.emit(/\[updater\] (Error|User chose Later)/.exec(line)?.[1] ?? 'line', line),
      answerDialogs: request => {
        dialogs.push(request);
        // Answers as if the dialog were dismissed, which for the update question means "Later".
        return { button: request.cancelId };
      },
    });
  // Listening begins before the start, so a line logged early is not missed.
  const failed = once(logged, 'Error');
  const first = await start();
  expect((await failed)[0]).toContain('sha512 checksum mismatch');
  await first.close();
  // A download with the wrong checksum must never get as far as the question.
  expect(dialogs).toEqual([]);

  sha512 = createHash('sha512').update(update).digest('base64');
  const later = once(logged, 'User chose Later');
  const second = await start();
  await later;
  expect(dialogs).toMatchObject([
    {
      title: 'Update Ready',
      message: 'Version 9.0.0 has been downloaded.',
      buttons: ['Restart Now', 'Later'],
    },
  ]);
  await second.close();
  feed.close();
});
