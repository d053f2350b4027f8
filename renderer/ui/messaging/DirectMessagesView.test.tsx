/*
 * Drives the conversation screen in a browser as a signed-in doctor, and compares what it shows
 * with the records the test server holds. Each test starts from its own world, in which a nurse is
 * signed in too. Trouble is made through that world: the server goes down, answers slowly or has
 * its records changed under the open screen. Unmounting and opening again shows what outlives the
 * component. Most steps wait for something visible first, since the next one depends on it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { SignedIn, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '../testing/accessibility';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { DirectMessagesView } from './DirectMessagesView';

let world: TestWorld;
let doctor: StoredSessionUser;
let nurse: SignedIn;

beforeEach(async () => {
  ({ world, user: doctor } = await startWork('doctor'));
  nurse = await world.signIn('nurse');
});

const open = (initialOptions?: object) =>
  render(
    <VeltoProvider>
      <div style={{ height: 700 }}>
        <DirectMessagesView user={doctor} initialOptions={{ ...initialOptions }} />
      </div>
    </VeltoProvider>,
  );
const log = () => page.getByRole('log');
/**
 * Without the exact match this label would also find "Search messages", as labels match by part
 * and in either case.
 */
const field = () => page.getByLabelText('Message', { exact: true });
/**
 * Matches the beginning of the button's name, since more text than the person or room may follow
 * in it.
 */
const room = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });
const messageSaying = (text: string) => page.getByRole('article').filter({ hasText: text });

test('a conversation: answer, correct, search and delete', async () => {
  await open();
  await room('Anna Wari').click();
  await messageSaying('Done: 148/92').getByRole('button', { name: 'Reply' }).click();
  await expect.element(page.getByText('Reply to Anna Wari')).toBeVisible();
  // The signs < and > have to come through as plain text, both in the message and when it is
  // edited.
  await field().fill('Na <135 and K >5, then');
  await userEvent.keyboard('{Enter}');
  const sent = messageSaying('Na <135 and K >5, then');
  // The answer carries the text of the message it replies to.
  await expect.element(sent).toHaveTextContent('Done: 148/92');
  await expect.element(field()).toHaveValue('');

  // Begun before the edit starts, to show that correcting an older message uses the same field
  // without losing this sentence.
  await field().fill('Bed 4 is');
  await sent.getByRole('button', { name: 'Edit' }).click();
  await field().fill('Na <130');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(messageSaying('Na <130')).toBeVisible();
  // A sentence that was begun stays, whatever is corrected or read meanwhile.
  await expect.element(field()).toHaveValue('Bed 4 is');
  await room('Maria Toua').click();
  // Drafts belong to their conversation: the other one opens empty, and the sentence is back on
  // return.
  await expect.element(field()).toHaveValue('');
  await room('Anna Wari').click();
  await expect.element(field()).toHaveValue('Bed 4 is');
  expect(await seriousFindings()).toEqual([]);

  await page.getByLabelText('Search messages').fill('potassium');
  await expect.element(page.getByText('No messages match "potassium".')).toBeVisible();
  await page.getByRole('button', { name: 'Clear search' }).click();

  await messageSaying('Na <130').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await expect.element(messageSaying('This message was deleted')).toBeVisible();
  // Deleting marks the record instead of removing it, so the server still holds it, and exactly
  // one is marked.
  const held = await world.records('ehr', 'chat-messages');
  expect(held.filter(({ isDeleted }) => isDeleted)).toHaveLength(1);
});

test('a message written without the server waits here, and says so, until the server has it', async () => {
  const { unmount } = await open();
  await room('Anna Wari').click();
  // The messages have to be there before the server fails; the second opening below relies on what
  // was loaded now.
  await expect.element(log()).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'down' });
  await field().fill('I am in the lift');
  await userEvent.keyboard('{Enter}');
  await expect.element(messageSaying('I am in the lift')).toHaveTextContent('Sending');

  // A new mount has none of the old component's state, so the waiting message must come from what
  // the device keeps.
  await unmount();
  await open();
  await room('Anna Wari').click();
  await expect.element(messageSaying('I am in the lift')).toHaveTextContent('Sending');
  // What is not on this device can't be shown, and that is not "no messages".
  await room('Maria Toua').click();
  await expect.element(page.getByText('The messages could not be loaded.')).toBeVisible();

  await room('Anna Wari').click();
  await world.heal();
  // A pass that began before may still be failing, and then this one is not begun; or it has sent everything.
  await vi.waitFor(async () => {
    await apiClient.syncPending({ force: true });
    // A failed expectation makes waitFor run the whole step again, so the sync is started anew
    // until nothing is pending.
    expect(await apiClient.getPendingSyncCount()).toBe(0);
  }, 20_000);
  await expect.element(messageSaying('I am in the lift')).not.toHaveTextContent('Sending');
  // The waiting copy and the one the server has taken must end up as one message, not two.
  expect(messageSaying('I am in the lift').elements()).toHaveLength(1);
});

test('messages that somebody had begun as their session ended are there again', async () => {
  const { unmount } = await open();
  await room('Maria Toua').click();
  await field().fill('Can you take');
  // One draft is left by changing rooms and the other is still open at the end of the session:
  // both ways have to keep the text.
  await room('Anna Wari').click();
  await expect.element(field()).toHaveValue('');
  await field().fill('Potassium of bed 4 is');
  raise('velto:session-expired', { message: 'Session expired' });
  raise('velto:logout');
  await unmount();
  await open();
  await room('Anna Wari').click();
  await expect.element(field()).toHaveValue('Potassium of bed 4 is');
  await room('Maria Toua').click();
  await expect.element(field()).toHaveValue('Can you take');
});

test('what is written while a message is on its way follows it', async () => {
  await open();
  await room('Anna Wari').click();
  await expect.element(log()).toBeVisible();
  // Slow rather than down: the first message is still on its way while the second is typed and
  // sent.
  await world.fail({ server: 'ehr', mode: 'slow', path: 'chat' });
  await field().fill('Come to bed 4');
  // Typed in one go, with no wait after the first Enter, so the field has to be free for the next
  // text at once.
  await userEvent.keyboard('{Enter}Bring oxygen{Enter}');
  await expect.element(messageSaying('Come to bed 4')).toHaveTextContent('Sending');
  await expect.element(messageSaying('Bring oxygen')).toHaveTextContent('Sending');
  await world.heal();
  await expect.element(messageSaying('Bring oxygen')).toBeVisible();
  await expect.element(field()).toHaveValue('');
  await expect.element(log()).not.toHaveTextContent('Sending');
  const said = (await world.records('ehr', 'chat-messages')).map(({ content }) => content);
  // Only the last two records are compared, as the room data may hold earlier ones; their order
  // must be that of typing.
  expect(said.slice(-2)).toEqual(['Come to bed 4', 'Bring oxygen']);
  // Counts both texts together: a message shown twice would make it three.
  expect(messageSaying('Come to bed 4').or(messageSaying('Bring oxygen')).elements()).toHaveLength(2);
});

test('what the server refuses stays in the field, with the reason', async () => {
  await open();
  await room('Medical Ward').click();
  await expect.element(log()).toBeVisible();
  const rooms = await world.records<{ _id: string; name: string; participants: { userId: string }[] }>(
    'ehr',
    'chat-rooms',
  );
  const ward = rooms.find(({ name }) => name === 'Medical Ward')!;
  await field().fill('Am I still here?');
  // The conversation closes once the list hears that somebody has left it.
  await world.fail({ server: 'ehr', mode: 'slow', path: 'chat/rooms', method: 'GET' });
  const others = ward.participants.filter(({ userId }) => userId !== doctor.id);
  // Writes the participants without the doctor straight into the records, so the screen still
  // offers a field whose message the server will refuse.
  await world.put('ehr', 'chat-rooms', [{ _id: ward._id, participants: others }]);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('You are not in this room');
  await expect.element(field()).toHaveValue('Am I still here?');
});

test('another screen opens a conversation with a draft; the person is not offered a second one', async () => {
  // The draft ends in a space, which has to survive, so that typing can go on from there.
  const person = { userId: nurse.user.id, displayName: 'Anna Wari', draft: 'About bed 4: ' };
  await open({ openDirectWith: person });
  await expect.element(field()).toHaveValue('About bed 4: ');
  await expect.element(page.getByRole('heading', { name: 'Anna Wari' })).toBeVisible();

  await page.getByRole('button', { name: 'New conversation' }).click();
  // The field may have either role, so both are looked for and the first match is used.
  const search = page.getByRole('textbox', { name: 'To' }).or(page.getByRole('combobox', { name: 'To' }));
  // Anna's conversation is open already, so a search by her full name must offer nobody.
  await search.first().fill('anna wari');
  await expect.element(page.getByText('Nobody of this name.')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await search.first().fill('helen sios');
  await page.getByRole('option', { name: /Helen Sios/ }).click();
  await page.getByRole('button', { name: 'Start conversation' }).click();
  await expect.element(page.getByRole('heading', { name: 'Helen Sios' })).toBeVisible();
  // Counts all rooms on the server: a second one for Anna, or two for Helen, would raise the
  // number.
  expect(await world.records('ehr', 'chat-rooms')).toHaveLength(6);
});
