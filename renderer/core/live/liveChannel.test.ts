/*
 * Runs live channels against a real socket.io server on this machine and checks what both sides
 * see. The server notes its sockets and the messages they send, while the tests follow, leave,
 * change the session or restart the server. Network events arrive in their own time, so many
 * checks wait for a state instead of reading it at once.
 */
import type { AddressInfo } from 'node:net';
import { Server, type Socket } from 'socket.io';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applySettings } from '#core/config/settings';
import { raise } from '#core/events/windowEvents';
import { setAuthToken } from '#core/http/request';
import { type LiveChannel, type LiveWishes, liveAddress, liveChannel } from './liveChannel';

/** A busy machine takes its time. */
const soon = (check: () => void) => vi.waitFor(check, { timeout: 20_000 });

let server: Server;
let leaving: (() => void)[];
let said: unknown[][];
/**
 * Sockets that have gone stay in the list, so its length counts the connections ever made in a
 * test.
 */
let here: Socket[];

const listenOn = (port: number) => {
  server = new Server(port);
  server.of('/tasks').on('connection', socket => {
    here.push(socket);
    socket.onAny((...message) => said.push(message));
  });
  return (server.httpServer.address() as AddressInfo).port;
};
const tellAll = (event: string, data?: unknown) => server.of('/tasks').emit(event, data);
const tokens = () => here.filter(each => each.connected).map(each => each.handshake.auth.token);
const connected = (count = 1) => soon(() => expect(tokens()).toHaveLength(count));
function follow<Event extends string>(channel: LiveChannel<Event>, wishes: Partial<LiveWishes<Event>> = {}) {
  const leave = channel.follow({ refresh: () => {}, ...wishes });
  leaving.push(leave);
  return leave;
}
const ward = (id: string) => ({ join: 'enter', leave: 'quit', of: id });

beforeEach(() => {
  said = [];
  here = [];
  leaving = [];
  applySettings({ apiBaseUrl: `http://127.0.0.1:${listenOn(0)}/api/v1/` });
  setAuthToken('first');
});
afterEach(async () => {
  vi.useRealTimers();
  for (const leave of leaving) leave();
  // Cuts the connection at once; leaving alone would keep it for another ten seconds.
  raise('velto:logout');
  await server.close();
});

test('stands beside the REST interface', () => {
  expect(liveAddress('https://h.example/w1/api/v1/', '/icu')).toBe('https://h.example/w1/icu');
  expect(liveAddress('https://h.example', '/icu')).toBe('https://h.example/icu');
});

test('all screens share one connection, and each room is entered once and left by the last', async () => {
  const tasks = liveChannel('/tasks', ['changed', 'noise']);
  const refresh = vi.fn();
  const heard: unknown[] = [];
  const leaveA1 = follow(tasks, { refresh, rooms: [ward('A')] });
  follow(tasks, { rooms: [ward('B')], on: { changed: task => heard.push(task.id) } });
  await connected();
  // Whether or not the client already knows that it is connected, A is entered once: rooms are
  // either joined together without duplicates on connecting, or skipped when somebody follows
  // them.
  const leaveA2 = follow(tasks, { rooms: [ward('A')] });
  await soon(() => expect(refresh).toHaveBeenCalledOnce());
  // Three events with less than 250 ms between them give one more refresh, while the follower with
  // its own function hears each of them.
  for (const id of [1, 2, 3]) tellAll('changed', { id });
  await soon(() => expect(refresh).toHaveBeenCalledTimes(2));
  expect(heard).toEqual([1, 2, 3]);
  leaveA1();
  leaveA2();
  await soon(() => expect(said).toHaveLength(3));
  expect(said).toEqual([
    ['enter', 'A'],
    ['enter', 'B'],
    ['quit', 'A'],
  ]);
  expect(here).toHaveLength(1);
});

test('polls while it is down, says so, and catches up once it is back', async () => {
  const tasks = liveChannel('/tasks', ['changed']);
  const refresh = vi.fn();
  const seen: string[] = [];
  // Longer than the burst of 250 ms, so each poll gives its own refresh and is not put off by the
  // next.
  follow(tasks, { refresh, every: 300, rooms: [ward('A')], onStatus: status => seen.push(status) });
  await connected();
  await soon(() => expect(refresh).toHaveBeenCalledOnce());
  // Read before closing, since the client will look for the restarted server at the same address.
  const { port } = server.httpServer.address() as AddressInfo;
  await server.close();
  await soon(() => expect(refresh.mock.calls.length).toBeGreaterThan(2));
  expect(tasks.status()).not.toBe('connected');
  listenOn(port);
  await connected();
  await soon(() => expect(tasks.status()).toBe('connected'));
  expect(seen.slice(0, 3)).toEqual(['connecting', 'connected', 'disconnected']);
  // A new connection is in no room, so the room has to be entered a second time.
  await soon(() =>
    expect(said).toEqual([
      ['enter', 'A'],
      ['enter', 'A'],
    ]),
  );
});

test('outlives a short time without screens, not a long one', async () => {
  const tasks = liveChannel('/tasks', ['changed']);
  const leave = follow(tasks);
  await connected();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  leave();
  vi.advanceTimersByTime(9_000);
  // Takes back the closing that was due after 10,000 ms, 1,000 ms before it; 20,000 ms more then
  // change nothing.
  const leaveAgain = follow(tasks);
  vi.advanceTimersByTime(20_000);
  expect(here).toHaveLength(1);
  expect(tokens()).toHaveLength(1);
  leaveAgain();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await connected(0);
});

test('another session gets another connection, and none is kept after signing out', async () => {
  const tasks = liveChannel('/tasks', ['changed']);
  follow(tasks);
  await connected();
  setAuthToken('second');
  // Setting the token alone changes no connection; following compares it with the one used for
  // opening and opens anew.
  follow(tasks);
  await soon(() => expect(tokens()).toEqual(['second']));
  raise('velto:logout');
  expect(tasks.status()).toBe('unauthenticated');
  await connected(0);
  setAuthToken('third');
  follow(tasks);
  await soon(() => expect(tokens()).toEqual(['third']));
});
