/*
 * Checks the content security policy of the pages and the documents that carry it. `pagePolicy` is
 * read directive by directive through the `rule` helper, `pageDocument` and `completeDocument` are
 * run one after the other on the same text, and `framingHeader` is compared whole.
 */
import { expect, test } from 'vitest';
import { completeDocument, framingHeader, pageDocument } from './pageDocument';
import { pagePolicy } from './pagePolicy';
import { pageNames } from './pageTable';

const addresses = {
  apiBaseUrl: 'https://ehr.example.org/api/v1',
  lisApiBaseUrl: 'https://lis.example.org/api/v1',
  pacsApiBaseUrl: 'https://pacs.example.org/api/v1',
  pacsViewerUrls: ['https://viewer.example.org/ohif'],
  supportChatOrigin: 'app://support-chat',
  mapScriptUrl: 'https://maps.example.org/js?key=abc',
};

/**
 * Gives the sources of one directive, without its name, or an empty list if the policy lacks it.
 * The space after the name keeps `script-src` from matching a longer name that begins alike.
 */
const rule = (policy: string, name: string) =>
  policy
    .split('; ')
    .find(each => each.startsWith(`${name} `))
    ?.split(' ')
    .slice(1) ?? [];

test('a page reaches its own servers and no others', () => {
  const connections = (page: (typeof pageNames)[number]) => rule(pagePolicy(page, addresses), 'connect-src');
  // Only origins are expected: `/api/v1` is dropped, and the main server appears a second time as
  // `wss:` for its sockets.
  expect(connections('catering')).toEqual([
    "'self'",
    'https://ehr.example.org',
    'wss://ehr.example.org',
    'https://lis.example.org',
  ]);
  expect(connections('surveillance')).not.toContain('wss://ehr.example.org');
  expect(connections('support-chat-frame')).toEqual(["'self'"]);
});

test.each(['doctor', 'nurse', 'radiology'] as const)(
  'the sign-in page of %s, which shows the same dashboard, has its policy',
  role => {
    expect(pagePolicy(`${role}-auth`, addresses)).toBe(pagePolicy(role, addresses));
  },
);

test('documents can be shown and read on every dashboard, and scripts come from nowhere else', () => {
  for (const page of pageNames.filter(name => name !== 'support-chat-frame')) {
    const policy = pagePolicy(page, addresses);
    expect(rule(policy, 'frame-src')).toEqual(
      expect.arrayContaining(["'self'", 'blob:', 'app://support-chat']),
    );
    expect(rule(policy, 'worker-src')).toContain('blob:');
    // `[^;]*` keeps the search within the one directive, so `unsafe` in another, such as one for
    // styles, does not count.
    expect(policy).not.toMatch(/script-src[^;]*unsafe/);
  }
  // The map script's path and query are dropped; its origin is enough.
  expect(rule(pagePolicy('doctor', addresses), 'script-src')).toEqual(["'self'", 'https://maps.example.org']);
});

test('the local servers of any port are allowed only when the page works with them', () => {
  const local = { apiBaseUrl: 'http://127.0.0.1:4100/main/ehr/api/v1' };
  expect(rule(pagePolicy('nurse', local), 'connect-src')).toContain('ws://127.0.0.1:*');
  expect(pagePolicy('nurse', addresses)).not.toContain('127.0.0.1');
});

test('a document takes new addresses in place of its old ones, whatever stands in them', () => {
  const built = pageDocument('admin', { scripts: ['/admin/a.js'], styles: [] }, { mapKey: 'old' });
  // In a replacement string, `$&` would insert the matched text, and `</script>` would end the
  // settings element early. Both must arrive as plain data.
  const mapKey = '$& </script><script>alert(1)</script>';
  const served = completeDocument(built, 'admin', { ...addresses, mapKey });
  // The page's own script and the settings element; a third would mean that the value had broken
  // out.
  expect(served.match(/<script/g)).toHaveLength(2);
  expect(served).not.toContain('old');
  const text = /id="velto-settings">(.*?)<\/script>/.exec(served)?.[1];
  expect(JSON.parse(text ?? '')).toEqual({ ...addresses, mapKey });
  // Putting the old settings back must give the first document exactly, so the patterns have to
  // find what an earlier run wrote.
  expect(completeDocument(served, 'admin', { mapKey: 'old' })).toBe(built);
});

test('only the dashboards frame the support chat, and nobody frames a dashboard', () => {
  expect(framingHeader('admin')).toEqual({ 'content-security-policy': "frame-ancestors 'none'" });
  expect(framingHeader('surveillance')).toEqual({});
  expect(framingHeader('support-chat-frame', 'app://dashboard')).toEqual({
    'content-security-policy': "frame-ancestors 'self' app://dashboard",
  });
});
