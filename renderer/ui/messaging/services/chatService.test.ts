/*
 * Runs the chat's service, live connection and unread counter against a test server started anew
 * for each test. The page works as a doctor, while a nurse writes through plain requests with her
 * own token, so the page learns of her messages from the server alone. Waiting times are passed
 * with fake timers, which are put back after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { setAuthToken } from '#core/http/request';
import { idOf, recordOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage, workAs } from '#ui/testing/startWork';
import { chatService } from './chatService';
import { acquireChatSocket, chatAddress, releaseChatSocket } from './chatSocket';
import { watchChatUnread } from './chatUnread';

let world: TestWorld;
let nurse: Awaited<ReturnType<TestWorld['signIn']>>;

beforeEach(async () => {
  world = await startPage({ sample: false });
  nurse = await world.signIn('nurse');
  await workAs(world, 'doctor');
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * A function, because `nurse` is set only once `beforeEach` has run.
 */
const withNurse = () => [{ userId: nurse.user.id, userSource: 'velto' as const }];

/** The nurse writes from her own device. */
async function nurseWrites(roomId: string, content: string): Promise<void> {
  const headers = { authorization: `Bearer ${nurse.token}`, 'content-type': 'application/json' };
  const address = `${world.settings.apiBaseUrl}/chat/rooms/${roomId}/messages`;
  const answer = await fetch(address, { method: 'POST', headers, body: JSON.stringify({ content }) });
  expect(answer.status).toBe(200);
}

// The ending /api or /api/v1 is cut off, with or without a final slash; the last address has
// neither and only gains /chat.
test.each([
  ['https://h.example/api/v1', 'https://h.example/chat'],
  ['https://h.example/api/v1/', 'https://h.example/chat'],
  ['https://h.example/ehr/api', 'https://h.example/ehr/chat'],
  ['https://h.example', 'https://h.example/chat'],
])('the live channel of %s is %s', (base, address) => {
  expect(chatAddress(base)).toBe(address);
});

test('forms carry what was given, and tell the server’s reason or their own', async () => {
  const id = idOf(
    recordOf(
      await chatService.createRoom({ type: 'group', description: 'Ward 3', participants: withNurse() }),
    ),
  );
  // Reads the server's records afresh at each call, so every check sees the latest change.
  const room = async () => (await world.records('ehr', 'chat-rooms')).find(({ _id }) => _id === id);
  // The server names it where no name was sent.
  expect(await room()).toMatchObject({ type: 'group', name: 'Direct Message', description: 'Ward 3' });
  // The empty object matches whatever stands first, but the list must have exactly two entries.
  expect((await room())?.participants).toMatchObject([{}, { userId: nurse.user.id, userSource: 'velto' }]);

  const file = new File(['x'], 'ward.png', { type: 'image/png' });
  // The file makes this request a form, while the next one goes without. The check after both
  // proves that an empty description is sent, and that renaming leaves the picture alone.
  await chatService.updateRoom(id, { description: '', avatar: file });
  await chatService.updateRoom(id, { name: 'Night shift' });
  expect(await room()).toMatchObject({
    name: 'Night shift',
    description: '',
    avatarUrl: expect.stringContaining('chat-picture/'),
  });

  await expect(chatService.createRoom({ participants: [] })).rejects.toThrow('Choose somebody to write to');
  // An empty body carries no message, so `sendForm` builds its own text from "Upload" and the
  // status.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, body: {} });
  await expect(chatService.uploadAttachment(id, file)).rejects.toMatchObject({
    message: 'Upload failed (500)',
    status: 500,
  });
  await world.failOnly({ server: 'ehr', mode: 'down' });
  await expect(chatService.uploadAttachment(id, file)).rejects.toThrow(
    'Network error. Please check your connection.',
  );
  await world.failOnly({ server: 'ehr', mode: 'slow' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The expectation is attached before the clock moves, so the rejection finds a handler. Awaiting
  // it here would hang, since the faked timer has not run yet.
  const upload = expect(chatService.uploadAttachment(id, file)).rejects.toThrow(
    'Upload timed out. Please check your connection and try again.',
  );
  // A file of one byte gets the least patience of 60 seconds.
  await vi.advanceTimersByTimeAsync(60_000);
  await upload;
});

test('one connection serves all screens, outlives a short pause, and never another person', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const first = acquireChatSocket();
  expect(acquireChatSocket()).toBe(first);
  // Two holders and three releases: the count goes 2, 1, 0 and stays at 0, so the surplus release
  // does no harm to later holders.
  releaseChatSocket();
  releaseChatSocket();
  releaseChatSocket();
  // One millisecond before the connection would close; taking it again cancels the closing.
  vi.advanceTimersByTime(9_999);
  expect(acquireChatSocket()).toBe(first);
  vi.advanceTimersByTime(60_000);
  expect(first?.active).toBe(true);

  // Another token makes the next call close the first connection. Its holder is still counted, so
  // two releases are needed below.
  setAuthToken(nurse.token);
  const second = acquireChatSocket();
  expect(second).not.toBe(first);
  expect(first?.active).toBe(false);
  releaseChatSocket();
  releaseChatSocket();
  vi.advanceTimersByTime(10_000);
  expect(second?.active).toBe(false);
  setAuthToken(null);
  expect(acquireChatSocket()).toBeUndefined();
});

test('the unread total follows live messages, and a screen may take it over', async () => {
  const id = idOf(recordOf(await chatService.createRoom({ participants: withNurse() })));
  await nurseWrites(id, 'One');
  const totals: number[] = [];
  const stop = watchChatUnread(total => totals.push(total));
  // Looks at the latest report only, since the same total may be reported more than once.
  const shows = (total: number) => vi.waitFor(() => expect(totals.at(-1)).toBe(total));
  await shows(1);
  await nurseWrites(id, 'Two');
  await shows(2);

  // While a screen has taken over, recounts return early, so the total stays at 7 although three
  // messages are unread.
  raise('velto:chat-unread', { active: true, total: 7 });
  await nurseWrites(id, 'Three');
  emitDataChanged('chat-messages');
  expect(totals.at(-1)).toBe(7);
  raise('velto:chat-unread', { active: false });
  await shows(3);

  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  const again: number[] = [];
  // The former total is reported before this call returns, so the check below needs no waiting.
  const stopAgain = watchChatUnread(total => again.push(total));
  // The next screen begins with what the last one showed, and a failure does not change it.
  expect(again).toEqual([3]);
  // Waits until the failing request was really answered; before that, an unchanged total would
  // prove nothing.
  await vi.waitFor(async () => {
    const asked = (await world.requests('ehr')).filter(({ path }) => path === '/chat/rooms');
    expect(asked.at(-1)?.status).toBe(500);
  });
  expect([...again, totals.at(-1)]).toEqual([3, 3]);
  stop();
  stopAgain();
});
