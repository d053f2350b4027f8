/*
 * Checks how grants and facility features reach the screens, with the real hooks running against a
 * test server. The tests sign in, let the server be slow, fail or go down, and look at what the
 * hooks offer meanwhile and afterwards. The common thread is that unknown grants allow everything,
 * known ones restrict, and no person ever sees those of another. Signing out is played by raising
 * the logout event.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { listen, raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { accessControlService, refreshPermissions, useMyOperations, usePermissions } from './accessControl';
import { isFeatureEnabled, isFeatureReadOnly, isFeatureVisible, useFacilityFeatures } from './features';
import { facilityFeatureAdminService } from './policyServices';

let world: TestWorld;

beforeEach(async () => {
  // Set anew before each test, because the tests for other servers below leave a different scope
  // behind.
  sessionStore.setSessionScope('admin');
  world = await startPage();
});

const signIn = (emailOrUsername: string) =>
  sessionStore.loginWithPassword({ emailOrUsername, password: 'Hospital1!' });
/**
 * Matches the end of the path only, so whatever precedes it in the address does not matter.
 */
const asked = async (path: string) => (await world.requests('ehr')).filter(each => each.path.endsWith(path));

test('a receptionist is offered reception, and the grants are asked for once', async () => {
  await signIn('frontdesk');
  // Two users of the hook in one render, as when several components ask at the same moment.
  const { result } = await renderHook(() => [usePermissions(), usePermissions()] as const);
  // Nothing is known yet and this device has no earlier copy, so even 'audit' is offered. Once the
  // answer is in, it is not.
  expect(result.current[0].canAccessScreen('audit')).toBe(true);
  await vi.waitFor(() => expect(result.current[0].ready).toBe(true));

  const [{ canAccessScreen, canAccessTab, has }] = result.current;
  // No rule names 'somethingNew', and a screen without a rule stays open.
  expect(['patients', 'billing', 'somethingNew'].every(canAccessScreen)).toBe(true);
  expect(['audit', 'operatingTheatres'].some(canAccessScreen)).toBe(false);
  expect(canAccessTab('externalDiagnostics', 'mpi')).toBe(true);
  expect(has('procedure', 'update')).toBe(false);
  // Both hooks find no snapshot and call for a refresh, yet the two calls must share one request.
  expect(await asked('/my-permissions')).toHaveLength(1);
});

test('until the server answers, somebody is offered what they were at their last start', async () => {
  await signIn('frontdesk');
  const { result, unmount } = await renderHook(() => usePermissions());
  await vi.waitFor(() => expect(result.current.ready).toBe(true));
  await unmount();
  raise('velto:logout');
  // A colleague was at the same workstation in between.
  await signIn('superadmin');
  // Fetching the colleague's grants gives them the chance to overwrite the receptionist's copy,
  // which is what must not happen.
  await refreshPermissions();
  raise('velto:logout');
  await signIn('frontdesk');
  await world.fail({ mode: 'slow', path: 'my-permissions' });
  const again = await renderHook(() => usePermissions());
  // The slow answer keeps ready false while the checks already use the kept copy. Without that
  // copy 'audit' would be true, and with the colleague's it would be true as well.
  expect(again.result.current.ready).toBe(false);
  expect(['patients', 'audit'].map(again.result.current.canAccessScreen)).toEqual([true, false]);
  await world.heal();
});

test('the next person on the same page gets their own grants, never those of the one before', async () => {
  await signIn('superadmin');
  const { result, rerender } = await renderHook(() => usePermissions());
  await vi.waitFor(() => expect(result.current.isSuperAdmin).toBe(true));
  await signIn('nurse');
  await rerender();
  // Checked before the nurse's own answer is awaited: the old snapshot has to be gone at once, not
  // only when it is replaced.
  expect(result.current.isSuperAdmin).toBe(false);
  await vi.waitFor(() => expect(result.current.ready).toBe(true));
  expect(result.current.canAccessScreen('audit')).toBe(false);
});

test('an answer that comes after signing out belongs to nobody', async () => {
  await signIn('superadmin');
  await world.fail({ mode: 'slow', path: 'my-permissions' });
  // Not awaited here, so that the logout falls between the question and its answer.
  const late = refreshPermissions();
  raise('velto:logout');
  await world.heal();
  // The caller who asked still receives the answer. It just must not become the grants of whoever
  // signs in next, which the nurse's part below checks.
  expect(await late).toMatchObject({ isSuperAdmin: true });
  const { result } = await renderHook(() => usePermissions({ enabled: false }));
  expect(result.current).toMatchObject({ ready: false, isSuperAdmin: false });
  await signIn('nurse');
  const nurse = await renderHook(() => usePermissions());
  await vi.waitFor(() => expect(nurse.result.current.ready).toBe(true));
  expect(nurse.result.current.isSuperAdmin).toBe(false);
});

test('a lost answer takes nothing away, and the grants are asked for again', async () => {
  await signIn('frontdesk');
  await world.fail({ mode: 'down', path: 'my-permissions' });
  // Only the timeouts are faked, so the twenty seconds before the next try pass at once while the
  // rest of the page keeps its real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const { result } = await renderHook(() => usePermissions());
    // A failed fetch also counts as ready: the hook then holds a snapshot that allows everything.
    await vi.waitFor(() => expect(result.current.ready).toBe(true));
    expect(result.current.canAccessScreen('patients')).toBe(true);
    expect(result.current.canAccessScreen('audit')).toBe(true);
    await world.heal();
    await vi.advanceTimersByTimeAsync(20_000);
    // The closing of 'audit' shows that the second answer arrived, since the failed one had left
    // it open.
    await vi.waitFor(() => expect(result.current.canAccessScreen('audit')).toBe(false));
    expect(result.current.canAccessScreen('patients')).toBe(true);
  } finally {
    // Must run even when an expectation fails, or the tests that follow would wait on timers that
    // never fire.
    vi.useRealTimers();
  }
});

test('everything is offered when the grants cannot be fetched', async () => {
  await signIn('nurse');
  // The path covers permissions and operations alike, so both hooks meet the same failure.
  await world.fail({ mode: 'status', status: 500, path: 'access-control' });
  const { result } = await renderHook(() => ({
    permissions: usePermissions(),
    operations: useMyOperations(),
  }));
  await vi.waitFor(() =>
    expect(result.current.permissions.ready && result.current.operations.ready).toBe(true),
  );
  expect(result.current.permissions.canAccessScreen('audit')).toBe(true);
  expect(result.current.operations).toMatchObject({ failOpen: true });
  expect(result.current.operations.can('beds.roster.publish')).toBe(true);
});

test('a right taken away is gone after the next refresh', async () => {
  await signIn('nurse');
  // The id can only be read while the nurse is signed in, so this comes before the change to the
  // administrator.
  const nurse = sessionStore.getCurrentUser()?.id ?? '';
  await signIn('admin');
  await accessControlService.setUserPermissions(nurse, [{ permissionId: 'patient:read', granted: false }]);
  await signIn('nurse');
  // An override takes away the one right it names; the next line makes sure that task:read has
  // survived.
  expect((await refreshPermissions()).set.has('patient:read')).toBe(false);
  expect((await refreshPermissions()).set.has('task:read')).toBe(true);
});

test('a changed feature reaches the screens with the next answer of the server', async () => {
  await signIn('superadmin');
  const { result } = await renderHook(() => useFacilityFeatures()?.features?.catering);
  expect(result.current).toBe('enabled');
  await facilityFeatureAdminService.setFeature('catering', 'read_only', 'Kitchen closed');
  // The catalog itself is not used. The request is made for its answer, which is how the page
  // learns that a feature has changed.
  await accessControlService.getScreenCatalog();
  await vi.waitFor(() => expect(result.current).toBe('read_only'));
  // A read-only feature stays visible but does not count as enabled.
  expect([isFeatureVisible('catering'), isFeatureEnabled('catering'), isFeatureReadOnly('catering')]).toEqual(
    [true, false, true],
  );
});

test.each(['laboratory', 'surveillance'] as const)(
  'the page of a %s server asks the health records nothing, and is never signed out by them',
  async scope => {
    sessionStore.clearSessionKeys();
    sessionStore.setSessionScope(scope);
    // A stored token and user make the page look signed in to the other server, without a login
    // that would show up among the requests to the health records.
    localStorage.setItem(`velto_auth_token_${scope}`, 'of another server');
    localStorage.setItem(`velto_auth_user_${scope}`, '{"id":"u1"}');
    const ended = vi.fn();
    const stop = listen('velto:session-expired', ended);
    const { result } = await renderHook(() => ({
      permissions: usePermissions(),
      operations: useMyOperations(),
    }));
    // Without a session for the health records the hooks ask nothing and allow everything.
    expect(result.current.permissions.canAccessScreen('referrals')).toBe(true);
    expect(result.current.operations.can('beds.roster.publish')).toBe(true);
    for (const path of ['/notifications', '/patients']) {
      await expect(apiClient.get(path)).rejects.toThrow('does not work with the health records');
    }
    stop();
    expect(ended).not.toHaveBeenCalled();
    // Stays empty only if the two calls above are refused before they leave the page.
    expect(await world.requests('ehr')).toEqual([]);
  },
);

test('whatever raises "velto:features-changed" has the screens drawn anew, also with the same features', async () => {
  let drawn = 0;
  await renderHook(() => {
    useFacilityFeatures();
    drawn += 1;
  });
  // Taken after the first render, so only drawings caused by the event count. The features
  // themselves stay the same, so a comparison of old and new would not redraw.
  const before = drawn;
  raise('velto:features-changed', null);
  await vi.waitFor(() => expect(drawn).toBeGreaterThan(before));
});
