import { expect, onTestFinished, test } from 'vitest';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { openWorld } from './testWorld';

async function open() {
  const world = await openWorld();
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (path: string, body: object, token = '', method = 'POST') => {
    const headers = {
      'content-type': 'application/json',
      ...(token && { authorization: `Bearer ${token}` }),
    };
    const url = world.settings.apiBaseUrl + path;
    const answer = await fetch(url, { method, headers, body: JSON.stringify(body) });
    return { status: answer.status, body: await answer.json() };
  };
  const codeFor = async (to: string) =>
    (await world.messages()).findLast(each => each.to === to && each.code)?.code;
  return { world, ask, codeFor };
}

const times = async (count: number, act: () => Promise<{ status: number }>) => {
  const found: number[] = [];
  for (let at = 0; at < count; at++) found.push((await act()).status);
  return found;
};

test('passwords and codes can’t be tried out, whatever name comes along; others go on signing in', async () => {
  const { ask, codeFor } = await open();
  const login = (username: string, password: string) => ask('/auth/login', { username, password });
  expect(await times(11, () => login('nurse', 'Wrong1!x'))).toEqual([...Array(10).fill(401), 429]);
  expect((await login('nurse', SAMPLE_PASSWORD)).status).toBe(429);
  expect((await login('doctor', SAMPLE_PASSWORD)).status).toBe(200);

  await ask('/auth/forgot-password', { username: 'doctor' });
  const otpCode = await codeFor('doctor@velto.example');
  const reset = (code: unknown, username: string) =>
    ask('/auth/reset-password', {
      otpCode: code,
      username,
      newPassword: 'Another1!',
      confirmPassword: 'Another1!',
    });
  expect((await reset(otpCode, 'nobody-there')).status).toBe(400);
  // A new code starts no new count.
  await times(5, () => reset('x', 'doctor'));
  await ask('/auth/forgot-password', { username: 'doctor' });
  await times(5, () => reset('x', 'doctor'));
  expect((await reset(await codeFor('doctor@velto.example'), 'doctor')).status).toBe(429);
});

test('a code alone opens nothing: the password comes first', async () => {
  const { world, ask, codeFor } = await open();
  const { user } = await world.signIn('doctor');
  await world.put('ehr', 'accounts', [{ _id: user.id, twoStep: true }]);
  await ask('/auth/2fa/enable', { username: 'doctor' });
  expect(await codeFor(user.email)).toBe(undefined);
  const { body } = await ask('/auth/login', { username: 'doctor', password: SAMPLE_PASSWORD });
  expect(body.data.userId).toBe(user.id);
  await ask('/auth/2fa/enable', { userId: user.id });
  const token = await codeFor(user.email);
  expect((await ask('/auth/2fa/verify', { token })).status).toBe(400);
  expect((await ask('/auth/2fa/verify', { token, userId: user.id })).status).toBe(200);
});

test('whoever has a stolen session can’t keep the account', async () => {
  const { world, ask, codeFor } = await open();
  const thief = await world.signIn('doctor');
  const owner = await world.signIn('doctor');
  const { email } = owner.user;
  await ask('/settings/profile', { email: 'thief@velto.example' }, thief.token, 'PATCH');
  await ask('/auth/forgot-password', { username: 'doctor' });
  const codes = (await world.messages()).filter(each => /reset/.test(each.subject)).map(({ to }) => to);
  expect(codes).toEqual([email]);
  const passwords = {
    currentPassword: SAMPLE_PASSWORD,
    newPassword: 'Another1!',
    confirmPassword: 'Another1!',
  };
  expect((await ask('/settings/change-password', passwords, owner.token)).status).toBe(200);
  expect((await ask('/settings/security', {}, thief.token, 'PATCH')).status).toBe(401);
  expect((await ask('/settings/security', {}, owner.token, 'PATCH')).status).toBe(200);

  await ask('/settings/profile', { email: 'new@velto.example' }, owner.token, 'PATCH');
  const code = await codeFor('new@velto.example');
  const verified = await ask('/settings/profile/verify-email', { code }, owner.token);
  expect([verified.body.data.email, verified.body.data.emailVerified]).toEqual(['new@velto.example', true]);
});
