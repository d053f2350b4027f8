/*
 * Checks in a real browser how a dialog behaves while something in it is still awaited: where the
 * keyboard goes, what is drawn and when the rest is seen. Ward holds back its field behind data
 * that never comes, so there only the advanced clock brings it into sight. The last test advances
 * no clock and lets a note arrive instead.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Dialog } from '../dialogs/Dialog';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Below } from './Below';
import { LateNote } from './LateNote';

/**
 * Neither data nor an error: what stands above counts as still to come for as long as this is
 * passed.
 */
const AWAITED = { data: undefined, error: null, waiting: false };

/**
 * Counts presses instead of keeping a flag, so that a second press of the button behind the open
 * dialog shows up as "Opened 2 times".
 */
function Ward() {
  const [opened, setOpened] = useState(0);
  return (
    <VeltoProvider>
      <button type="button" onClick={() => setOpened(opened + 1)}>
        Discharge
      </button>
      <output>Opened {opened} times</output>
      {opened > 0 && (
        <Dialog title="Discharge" onClose={() => setOpened(0)}>
          <input aria-label="Note above" />
          <Below of={[AWAITED]}>
            <input aria-label="Outcome" data-autofocus />
          </Below>
        </Dialog>
      )}
    </VeltoProvider>
  );
}

const discharge = page.getByRole('button', { name: 'Discharge' });
const outcome = page.getByLabelText('Outcome');

// Only these two are faked. Animation frames stay real, so the browser goes on drawing while the
// waiting time stands still.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('while its fields are still to come, the keyboard is in the dialog and not on the button behind it', async () => {
  await render(<Ward />);
  await discharge.click();
  await expect.element(outcome).toBeInTheDocument();
  vi.advanceTimersByTime(50);
  // Were the focus still on "Discharge", Enter would press it again and the count would be 2.
  await userEvent.keyboard('{Enter}');
  expect(page.getByText('Opened 1 times').query()).not.toBeNull();
  vi.advanceTimersByTime(600);
  await expect.element(outcome).toHaveFocus();
});

test('a dialog whose fields are still to come says that something is on its way', async () => {
  await render(<Ward />);
  await discharge.click();
  await expect.element(outcome).toBeInTheDocument();
  // Looks through everything beneath the dialog's body, because the animation may run on any
  // element in it.
  const isOnItsWay = () =>
    outcome
      .element()
      .closest('.mantine-Modal-body')!
      .getAnimations({ subtree: true })
      .some(each => each instanceof CSSAnimation && each.animationName === 'ui-pass');
  expect(isOnItsWay()).toBe(true);
  vi.advanceTimersByTime(650);
  await expect.element(outcome).toBeVisible();
  expect(isOnItsWay()).toBe(false);
});

test('whoever types above what is still to come goes on there', async () => {
  await render(<Ward />);
  await discharge.click();
  await page.getByLabelText('Note above').fill('Walks');
  vi.advanceTimersByTime(650);
  await expect.element(outcome).toBeVisible();
  // Typed to whatever has the focus by now: had the late field taken it, " again" would land in
  // "Outcome".
  await userEvent.keyboard(' again');
  await expect.element(page.getByLabelText('Note above')).toHaveValue('Walks again');
});

test('fields and buttons of a dialog are seen once the note above them has come', async () => {
  const dialog = (note?: string) => (
    <VeltoProvider>
      <Dialog title="Deposit" onClose={() => {}} foot={<button type="button">Collect</button>}>
        <LateNote of={[{ ...AWAITED, data: note }]}>{note}</LateNote>
        <input aria-label="Notes" />
      </Dialog>
    </VeltoProvider>
  );
  const { rerender } = await render(dialog());
  const below = [page.getByLabelText('Notes'), page.getByText('Collect')];
  for (const each of below) await expect.element(each).not.toBeVisible();
  await rerender(dialog('You have no open shift'));
  for (const each of below) await expect.element(each).toBeVisible();
});
