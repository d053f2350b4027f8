/*
 * Asks questions in a browser, answers them by mouse and keyboard, and checks what their promises
 * give. Where a test needs to ask from outside React, a component that draws nothing hands it the
 * object from `usePrompt`. Questions asked together are shown one after the other, so a test must
 * answer the first before it can reach the next. Other tests cover a reason that is refused, the
 * end of a session, and leaving a form with unsaved text.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ReasonDialog } from './ReasonDialog';
import { mayLeave, useUnsaved } from './unsaved';
import { askPerson, type Prompt, usePrompt } from './usePrompt';

test('a reason that could not be saved stays in its dialog', async () => {
  const onConfirm = vi.fn(async (_reason: string) => {});
  // Only the first call fails. The press without a reason must not reach `onConfirm`, or it would
  // use up this refusal before the real attempt.
  onConfirm.mockRejectedValueOnce(new Error('The visit has already begun.'));
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <ReasonDialog
        title="Cancel the visit?"
        confirmLabel="Cancel visit"
        onConfirm={onConfirm}
        onClose={onClose}
      />
    </VeltoProvider>,
  );
  const confirm = page.getByRole('button', { name: 'Cancel visit' });
  await confirm.click();
  await expect.element(page.getByText('Please give a reason.')).toBeVisible();
  expect(onConfirm).not.toHaveBeenCalled();

  await page.getByRole('textbox').fill(' Moved to Monday ');
  await confirm.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The visit has already begun.');
  await expect.element(page.getByRole('textbox')).toHaveValue(' Moved to Monday ');
  expect(onClose).not.toHaveBeenCalled();

  await confirm.click();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // The field keeps its spaces while the reason is passed on trimmed. The second attempt sends the
  // same text without its being typed again.
  expect(onConfirm.mock.calls).toEqual([['Moved to Monday'], ['Moved to Monday']]);
});

test('a prompt answers with the text, the yes, or nothing', async () => {
  let prompt: Prompt | undefined;
  function Asking() {
    prompt = usePrompt();
    return null;
  }
  await render(
    <VeltoProvider>
      <Asking />
    </VeltoProvider>,
  );
  // Neither promise is awaited yet: they settle only once somebody answers, and the test itself
  // has to do that further down.
  const name = prompt!.ask({ title: 'Rename', label: 'Name', value: 'Ward' });
  const sure = prompt!.confirm({ title: 'Leave the round?' });
  await page.getByRole('textbox', { name: 'Name' }).fill('Ward 3 ');
  await userEvent.keyboard('{Enter}');
  expect(await name).toBe('Ward 3');
  await expect.element(page.getByText('Leave the round?')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Escape answers a yes-or-no question with false, so callers need not tell a no from a
  // dismissal.
  expect(await sure).toBe(false);
});

test.each(['velto:session-expired', 'velto:logout'] as const)(
  'no question of somebody whose session has ended waits for the next person: %s',
  async end => {
    let prompt: Prompt | undefined;
    function Asking() {
      prompt = usePrompt();
      return null;
    }
    const shown = (isSignedIn: boolean) => <VeltoProvider>{isSignedIn && <Asking />}</VeltoProvider>;
    const { rerender } = await render(shown(true));
    // One is asked through the hook and one without a component. Only the first is on show, so the
    // end of the session has to settle the one that waits as well.
    const open = [
      prompt!.confirm({ title: 'Reject this transfer?' }),
      askPerson({ title: 'Delete this treatment?' }),
    ];
    await expect.element(page.getByText('Reject this transfer?')).toBeVisible();
    raise(end, { message: 'Session expired' });
    await rerender(shown(false));
    expect(await Promise.all(open)).toEqual([false, false]);
    // What was under way asks later still.
    expect(await prompt!.confirm({ title: 'Send without a look?' })).toBe(false);
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  },
);

test('another view asks before it takes the place of what somebody typed', async () => {
  // Begins with a `saved` that does nothing, so that it can be called without a check; each draw
  // of `Note` puts the real one in its place.
  let form = { saved: () => {} };
  function Note() {
    const [text, setText] = useState('');
    form = useUnsaved(text !== '');
    return <input aria-label="Note" value={text} onChange={event => setText(event.target.value)} />;
  }
  const { unmount } = await render(
    <VeltoProvider>
      <Note />
    </VeltoProvider>,
  );
  expect(await mayLeave()).toBe(true);

  await page.getByLabelText('Note').fill('sleeps badly');
  // Kept as a promise, since it stays open until a button of the question is pressed.
  const stay = mayLeave();
  await page.getByRole('button', { name: 'Keep editing' }).click();
  expect(await stay).toBe(false);
  // It has to be cancelable: otherwise `preventDefault` would have no effect and
  // `defaultPrevented` would stay false whatever the listener did.
  const closing = new Event('beforeunload', { cancelable: true });
  window.dispatchEvent(closing);
  expect(closing.defaultPrevented).toBe(true);
  const go = mayLeave();
  await page.getByRole('button', { name: 'Discard' }).click();
  expect(await go).toBe(true);

  // A saved form leads on in the same breath, before it is drawn again.
  form.saved();
  expect(await mayLeave()).toBe(true);
  // Typed anew after the save, so that the last answer shows what unmounting does and does not
  // merely repeat the effect of `saved`.
  await page.getByLabelText('Note').fill('sleeps badly, pain at night');
  await unmount();
  expect(await mayLeave()).toBe(true);
});

test('a double click answers one question, not the one that comes after it', async () => {
  let prompt: Prompt;
  function Asking() {
    prompt = usePrompt();
    return null;
  }
  await render(
    <VeltoProvider>
      <Asking />
    </VeltoProvider>,
  );
  const trays = (ward: string) => prompt.confirm({ title: `Trays of ${ward}?`, danger: true });
  const [first, second] = [trays('Ward A'), trays('Ward B')];
  await page.getByRole('button', { name: 'OK' }).click();
  expect(await first).toBe(true);
  const next = page.getByRole('dialog', { name: 'Trays of Ward B?' });
  await expect.element(next).toBeVisible();
  // A detail of 2 marks the second press of a double click. It is sent by hand so that it surely
  // meets the OK of the next question, however long that took to appear.
  const press = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 2 });
  next.getByRole('button', { name: 'OK' }).element().dispatchEvent(press);
  // Cancel can only be pressed while the question is still open, and the false below shows that
  // the stray press had not answered it.
  await next.getByRole('button', { name: 'Cancel' }).click();
  expect(await second).toBe(false);
});

test('one Enter too many does not answer a question that nobody has read yet', async () => {
  let prompt: Prompt;
  function Asking() {
    prompt = usePrompt();
    return null;
  }
  await render(
    <VeltoProvider>
      <Asking />
    </VeltoProvider>,
  );
  // The clock stands still at 1,000 ms, so the question stays as new as when it opened, however
  // slowly the test runs.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1_000);
  // Shows whether the promise has settled without waiting for it, which would hang while the
  // question is open.
  const answered = vi.fn();
  const answer = prompt!.confirm({ title: 'Is this the same person?' }).then(answered);
  const ok = page.getByRole('button', { name: 'OK' });
  // With the focus on OK, Enter would press it; without this wait the key might miss the button
  // and prove nothing.
  await expect.element(ok).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(ok).toBeVisible();
  expect(answered).not.toHaveBeenCalled();
  // One second later by the clock, the same key on the same button counts as an answer.
  clock.mockReturnValue(2_000);
  await userEvent.keyboard('{Enter}');
  await answer;
  clock.mockRestore();
  expect(answered).toHaveBeenCalledWith(true);
});
