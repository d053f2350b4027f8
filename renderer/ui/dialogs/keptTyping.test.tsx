/*
 * Checks what becomes of unsaved typing when a session ends: who finds it again, for how long, and
 * when it is forgotten. Each test signs in with `startWork`, mounts a small form that uses
 * `useKeptDraft` or `useKeptTyping`, and raises the window events that the real session would. The
 * order counts: typing is stored when the event comes, so the form has to be mounted then, and it
 * is unmounted afterwards, as it would be by a sign-in screen.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { localMoment } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { keptTyping, useKeptDraft, useKeptTyping } from './keptTyping';
import { useDraft } from './useDraft';

const EMPTY = { outcome: 'home', summary: '' };

/**
 * `save` can be replaced by one that stays open, for a session that ends in the middle of saving.
 */
function Letter({ save = async () => {} }: { save?: () => Promise<void> }) {
  const draft = useDraft({ first: EMPTY, save });
  // Only `summary` is named, so a changed `outcome` would not be kept.
  useKeptDraft('letter p1', draft, ['summary']);
  return (
    <>
      <textarea aria-label="Summary" {...draft.field('summary')} />
      <output>{draft.values.outcome}</output>
      <button type="button" onClick={() => draft.submit()}>
        Save
      </button>
    </>
  );
}

const summary = page.getByRole('textbox', { name: 'Summary' });

test('a long text survives the end of a session, once and only for its author', async () => {
  const { user } = await startWork('doctor');
  const first = await render(<Letter />);
  await summary.fill('Walks again');
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();

  const again = await render(<Letter />);
  await expect.element(summary).toHaveValue('Walks again');
  // Coming back took the text out of storage, and this time no session ends before the form goes,
  // so nothing is stored again.
  await again.unmount();
  // Closed by the person, who was asked: it is given up.
  const last = await render(<Letter />);
  await expect.element(summary).toHaveValue('');

  await summary.fill('Secret');
  raise('velto:session-expired', { message: 'Session expired' });
  await last.unmount();
  // Another user at the same computer reads from another place, as the storage key carries the
  // user's id.
  localStorage.setItem('velto_auth_user', JSON.stringify({ ...user, id: 'other', _id: 'other' }));
  await render(<Letter />);
  await expect.element(summary).toHaveValue('');
});

test('what nobody has gone on with for a day leaves the device, whoever signs out there', async () => {
  await startWork('doctor');
  // Writes the stored shape directly, since a form can't produce an entry that is days old. The
  // limit is 86,400,000 ms, one day: 2 days are over it, 0 are not.
  const keep = (userId: string, days: number) => {
    const kept = { at: Date.now() - days * 86_400_000, typed: { summary: 'Walks again' } };
    localStorage.setItem(`velto_typed_${userId}`, JSON.stringify({ 'letter p1': kept }));
  };
  keep('gone', 2);
  keep('back soon', 0);
  raise('velto:logout');
  expect(localStorage.getItem('velto_typed_gone')).toBeNull();
  expect(localStorage.getItem('velto_typed_back soon')).toContain('Walks again');
});

test('all that was changed is kept, but for files and secrets', async () => {
  await startWork('doctor');
  const first = {
    reason: '',
    tests: [] as string[],
    ward: 'W1',
    staffPin: '',
    photo: undefined as File | undefined,
  };
  function Order() {
    const draft = useDraft({ first, save: async () => {} });
    useKeptDraft('order p1', draft);
    const photo = new File(['x'], 'x.png');
    return (
      <button
        type="button"
        onClick={() => draft.change({ reason: 'Fever', tests: ['FBC'], staffPin: '1234', photo })}
      >
        Fill in
      </button>
    );
  }
  await render(<Order />);
  await page.getByRole('button', { name: 'Fill in' }).click();
  raise('velto:session-expired', { message: 'Session expired' });
  // `ward` was not changed, `staffPin` is dropped as a secret, and a `File` is no plain value. The
  // list of tests is one, so it stays.
  expect(keptTyping('order p1')).toEqual({ reason: 'Fever', tests: ['FBC'] });
});

test('what was typed hours ago does not pass for now', async () => {
  await startWork('doctor');
  const opened = Date.now();
  const ago = (hours: number) => localMoment(new Date(opened - hours * 3_600_000));
  const first = { text: '', givenAt: '', plannedAt: '', seenAt: '' };
  function Treatment() {
    const draft = useDraft({ first, save: async () => {} });
    useKeptDraft('treatment p1', draft, undefined, 'givenAt');
    const typed = { text: 'Nebuliser', plannedAt: ago(2), seenAt: ago(9) };
    return (
      <>
        <button type="button" onClick={() => draft.change(typed)}>
          Fill in
        </button>
        <output aria-label="Form">{JSON.stringify(draft.values)}</output>
      </>
    );
  }
  const before = await render(<Treatment />);
  await page.getByRole('button', { name: 'Fill in' }).click();
  // Sets the clock back for the event alone, so the entry is stored as if the session had ended 8
  // hours ago.
  const now = vi.spyOn(Date, 'now').mockReturnValue(opened - 8 * 3_600_000);
  raise('velto:session-expired', { message: 'Session expired' });
  now.mockRestore();
  await before.unmount();
  await render(<Treatment />);
  // `givenAt` was left empty, meaning "just now", and becomes the end of the session, 8 hours ago.
  // `plannedAt`, 2 hours ago, was still to come then and is over now, so it is dropped. `seenAt`,
  // 9 hours ago, was already past and stays. The keys stand in the order of `first`, as the texts
  // are compared.
  const restored = { text: 'Nebuliser', givenAt: ago(8), plannedAt: '', seenAt: ago(9) };
  await expect.element(page.getByLabelText('Form')).toHaveTextContent(JSON.stringify(restored));
});

test('what was saved as the session ended is not offered again', async () => {
  await startWork('doctor');
  function Form({ typed }: { typed?: object }) {
    useKeptTyping('form p1', typed);
    return null;
  }
  const screen = await render(<Form typed={{ answer: 'Yes' }} />);
  raise('velto:session-expired', { message: 'Session expired' });
  expect(keptTyping('form p1')).toEqual({ answer: 'Yes' });
  // Its save has reached the queue: nothing is unsaved any more.
  await screen.rerender(<Form />);
  expect(keptTyping('form p1')).toBeUndefined();
});

test('a form that went with the session is forgotten once its save has been kept', async () => {
  await startWork('doctor');
  // Lets the test end the save by hand, after the session is over and the form is gone.
  let keep = () => {};
  const queued = new Promise<void>(resolve => {
    keep = resolve;
  });
  const first = await render(<Letter save={() => queued} />);
  await summary.fill('Walks again');
  await page.getByRole('button', { name: 'Save' }).click();
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();
  expect(keptTyping('letter p1')).toEqual({ summary: 'Walks again' });
  keep();
  // Forgetting hangs on the save's promise and not on the mounted form; it comes a moment after
  // `keep()`, hence the polling.
  await expect.poll(() => keptTyping('letter p1')).toBeUndefined();
});
