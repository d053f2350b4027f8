/*
 * Drives the availability monitor through fake time, a stubbed `window` and a host whose answer
 * each test can swap. Importing the monitor already starts a check, a poll and two listeners, so
 * the globals must be in place before `loadMonitor` runs. Tests then register probes, report calls
 * or force checks, and advance the clock to let timeouts and pending promises settle before they
 * look at the result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let isOnline: () => Promise<boolean>;

async function loadMonitor() {
  // What the monitor knows lives in module variables; without a new copy, probes registered by one
  // test would still be there in the next.
  vi.resetModules();
  const module = await import('./availability');
  const { noteCall, isServerAvailable, followServers } = module;
  return { ...module.NetworkAvailabilityMonitor, noteCall, isServerAvailable, followServers };
}

beforeEach(() => {
  vi.useFakeTimers();
  // Looks up `isOnline` at each call, so a test can change the host's answer after the monitor has
  // loaded.
  const desktopBridge = { system: { isOnline: () => isOnline() } };
  vi.stubGlobal('window', Object.assign(new EventTarget(), { desktopBridge }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const never = () => new Promise<never>(() => {});
const yes = async () => true;
const no = async () => false;

test.each([
  { name: 'host offline: the server is not asked', host: no, probe: yes, expected: false, asked: 0 },
  { name: 'host online, server there', host: yes, probe: yes, expected: true, asked: 1 },
  { name: 'host online, server gone', host: yes, probe: no, expected: false, asked: 1 },
  { name: 'host silent: the server decides', host: never, probe: yes, expected: true, asked: 1 },
  { name: 'server silent', host: yes, probe: never, expected: false, asked: 1 },
  { name: 'no probe', host: yes, probe: undefined, expected: true, asked: 0 },
])('$name', async ({ host, probe, expected, asked }) => {
  isOnline = yes;
  const monitor = await loadMonitor();
  // Lets the check that the import started finish while the host still says yes, so that it cannot
  // mix with the one under test.
  await vi.advanceTimersByTimeAsync(0);
  isOnline = host;
  const ask = vi.fn(probe);
  if (probe) monitor.registerHeartbeatProbe('ehr', ask);
  // The first source registered speaks for the network. After `ehr`, this failing probe decides
  // about `lis` alone; without `ehr` it takes that place, but registering asks nothing, so the
  // state stays true.
  monitor.registerHeartbeatProbe('lis', no);
  if (!probe) return expect(monitor.getIsNetworkAvailable()).toBe(true);

  expect(monitor.getIsNetworkAvailable()).toBe(true);
  const check = monitor.forceCheck();
  // Covers the longest path: 3,000 ms for a silent host, then 5,000 ms for a silent server.
  await vi.advanceTimersByTimeAsync(8_000);
  await check;
  expect(monitor.getIsNetworkAvailable()).toBe(expected);
  expect(ask).toHaveBeenCalledTimes(asked);
});

test('a server that is slow, but answers, is not taken for gone', async () => {
  isOnline = yes;
  const monitor = await loadMonitor();
  await vi.advanceTimersByTimeAsync(0);
  monitor.registerHeartbeatProbe('ehr', never);
  const first = monitor.forceCheck();
  await vi.advanceTimersByTimeAsync(3_000);
  // When the probe gives up at 5,000 ms, the last answer is 2,000 ms old, which is less than the
  // 5,000 ms waited, so the server counts as there.
  monitor.noteCall(true, 'ehr');
  await vi.advanceTimersByTimeAsync(2_000);
  await first;
  expect(monitor.getIsNetworkAvailable()).toBe(true);
  const second = monitor.forceCheck();
  // Nothing has answered since: at 10,000 ms the silence is 7,000 ms, longer than this probe's
  // wait.
  await vi.advanceTimersByTimeAsync(5_000);
  await second;
  expect(monitor.getIsNetworkAvailable()).toBe(false);
});

test('the return of the servers is told once, first to those who send what waits', async () => {
  isOnline = yes;
  const monitor = await loadMonitor();
  const told: unknown[] = [];
  monitor.onBecameAvailable(() => told.push('send'));
  monitor.onBecameAvailable(() => {
    throw new Error('broken');
  });
  const end = monitor.subscribe(available => told.push(available));
  isOnline = no;
  await monitor.forceCheck();
  isOnline = yes;
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  // A further check that finds the same state must tell nobody.
  await monitor.forceCheck();
  expect(told).toEqual([false, 'send', true]);

  end();
  isOnline = no;
  // One poll interval: the state still changes, but the ended subscription adds nothing.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(monitor.getIsNetworkAvailable()).toBe(false);
  expect(told).toHaveLength(3);
});

test('calls that find nobody, or somebody again, are looked into at once and together', async () => {
  isOnline = yes;
  const monitor = await loadMonitor();
  await vi.advanceTimersByTimeAsync(0);
  let there = false;
  const ask = vi.fn(async () => there);
  monitor.registerHeartbeatProbe('ehr', ask);
  monitor.noteCall(true);
  // The first call starts a check and the other four find it running, so the probe is asked once
  // here and once more below.
  for (let call = 0; call < 5; call++) monitor.noteCall(false);
  await vi.advanceTimersByTimeAsync(0);
  expect(monitor.getIsNetworkAvailable()).toBe(false);
  there = true;
  for (let call = 0; call < 5; call++) monitor.noteCall(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(monitor.getIsNetworkAvailable()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a page that works with another server hears when that one goes and comes back', async () => {
  isOnline = yes;
  const monitor = await loadMonitor();
  await vi.advanceTimersByTimeAsync(0);
  let there = false;
  monitor.registerHeartbeatProbe('ehr', yes);
  monitor.registerHeartbeatProbe('lis', async () => there);
  const told: boolean[] = [];
  monitor.followServers(() => told.push(monitor.isServerAvailable('lis')));
  monitor.noteCall(false, 'lis');
  await vi.advanceTimersByTimeAsync(0);
  there = true;
  // Agrees with what is believed of `ehr`, so no check starts; the call for `lis` does start one.
  monitor.noteCall(true, 'ehr');
  monitor.noteCall(true, 'lis');
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual([false, true]);
  expect(monitor.getIsNetworkAvailable()).toBe(true);
});
