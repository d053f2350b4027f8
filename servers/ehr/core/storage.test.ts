import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('an uploaded file shows at its signed address only, and never runs as a page', async () => {
  const world = await openWorld();
  const { token } = await world.signIn('doctor');
  const headers = { authorization: `Bearer ${token}` };
  const upload = async (name: string, type: string, text: string) => {
    const body = new FormData();
    body.append('file', new File([text], name, { type }));
    const address = `${world.settings.apiBaseUrl}/storage/upload/patient-photo`;
    return (await fetch(address, { method: 'POST', headers, body })).json();
  };
  const { key } = await upload('ward 4.txt', 'text/plain', 'bed 4');
  const sign = async (wanted: string) => {
    const query = new URLSearchParams({ key: wanted });
    return (await fetch(`${world.settings.apiBaseUrl}/storage/signed-url?${query}`, { headers })).json();
  };
  const { url } = await sign(key);
  expect(await (await fetch(url)).text()).toBe('bed 4');
  expect((await sign(url)).url).toContain('/files/patient-photo/');
  expect((await fetch(url.replace('Signature=', 'Signature=0'))).status).toBe(403);
  expect((await fetch(url.replace(/expires=\d/, 'expires=9'))).status).toBe(403);

  const page = await upload('x.html', 'text/html', '<script>alert(1)</script>');
  expect((await fetch(page.url)).headers.get('content-type')).toBe('application/octet-stream');
});
