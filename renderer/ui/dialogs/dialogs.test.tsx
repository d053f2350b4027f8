/*
 * Tries the dialogs, drawers and confirmations in a real browser, since focus, the Escape key and
 * layout are what they have to get right. Small components made for each test hold the state that
 * opens and closes the layers, and the tests then click and type as a person would. The first
 * group is about confirming and deleting, the second about layers over each other and where the
 * focus goes when they close. The last two tests check that a dialog's foot stands still and how a
 * strip's scroll edges are worked out.
 */
import { type ReactNode, useState } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { InTurn } from '../data/InTurn';
import { Skeleton } from '../feedback/Skeleton';
import { SidePanel } from '../page/SidePanel';
import { InlineForm } from '../record/InlineForm';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ConfirmModal } from './ConfirmModal';
import { DeleteConfirmModal } from './DeleteConfirmModal';
import { Dialog } from './Dialog';
import { SideDrawer } from './SideDrawer';
import { scrollEdgeState, scrollStepPx } from './scrollEdges';
import { useDraft } from './useDraft';

const show = (children: ReactNode) => render(<VeltoProvider>{children}</VeltoProvider>);
const button = (name: string) => page.getByRole('button', { name });

describe('confirming', () => {
  test('runs once, shows that it works, and gives the reason without its blanks', async () => {
    // The promise stays open until `finish()` is called, so that the modal can be looked at while
    // it works.
    let finish = () => {};
    const onConfirm = vi.fn(() => new Promise<void>(resolve => (finish = resolve)));
    await show(
      <ConfirmModal reasonLabel="Reason" reasonRequired onConfirm={onConfirm} onCancel={() => {}} />,
    );

    // No reason yet: the message appears and `onConfirm` isn't called, as the single call in the
    // list further down shows.
    await button('Confirm').click();
    await expect.element(page.getByText('This is required.')).toBeVisible();
    await page.getByLabelText('Reason').fill('  Booked twice ');
    await expect.element(page.getByText('This is required.')).not.toBeInTheDocument();

    // The second click of the pair comes while the first is being worked on and must not confirm
    // again.
    await button('Confirm').dblClick();
    await expect.element(button('Working...')).toBeDisabled();
    await expect.element(button('Cancel')).toBeDisabled();
    expect(onConfirm.mock.calls).toEqual([['Booked twice']]);
    // Nobody takes the modal away here, so its button has to come back by itself.
    finish();
    await expect.element(button('Confirm')).toBeEnabled();
  });

  test('a failure that the caller missed does not pass in silence', async () => {
    // Nothing around the modal catches this error. It has to show the message itself and allow
    // another try.
    const onConfirm = async () => {
      throw new Error('The ward is closed.');
    };
    await show(<ConfirmModal onConfirm={onConfirm} onCancel={() => {}} />);
    await button('Confirm').click();
    await expect.element(page.getByRole('alert')).toHaveTextContent('The ward is closed.');
    await expect.element(button('Confirm')).toBeEnabled();
  });

  test('a deletion that needs a reason waits for one and runs once; the next is asked for by itself', async () => {
    // It never settles, so the first deletion is still running when the modal is closed and opened
    // again.
    const onConfirm = vi.fn(() => new Promise(() => {}));
    const question = (isOpen: boolean) => (
      <VeltoProvider>
        <DeleteConfirmModal isOpen={isOpen} itemType="Shift Template" requireReason onConfirm={onConfirm} />
      </VeltoProvider>
    );
    const { rerender } = await render(question(true));
    await expect.element(page.getByRole('dialog', { name: 'Delete Shift Template' })).toBeVisible();
    // Three blanks are no reason.
    await page.getByPlaceholder('Why is this shift template being deleted?').fill('   ');
    await expect.element(button('Yes, Delete')).toBeDisabled();
    await page.getByRole('textbox').fill('Never used');
    await button('Yes, Delete').click();
    // Filling in the same text once more must not free the button for a second deletion.
    await page.getByRole('textbox').fill('Never used');
    await button('Yes, Delete').click();
    expect(onConfirm.mock.calls).toEqual([['Never used']]);

    // The modal stays mounted and only `isOpen` changes, so it has to start afresh by itself,
    // although the first promise is still open.
    await rerender(question(false));
    await rerender(question(true));
    await page.getByRole('textbox').fill('Entered twice');
    await button('Yes, Delete').click();
    expect(onConfirm.mock.calls).toEqual([['Never used'], ['Entered twice']]);
  });
});

describe('layers over the page', () => {
  // A modal in a drawer in a row that can be clicked. React hands events up the component tree,
  // even out of a portal, so a click in either layer would reach `onRow` unless something stops it
  // on the way.
  function Record({ onRow }: { onRow: () => void }) {
    const [open, setOpen] = useState(false);
    const [asking, setAsking] = useState(false);
    return (
      // biome-ignore lint/a11y: stands for a table row that opens on a click
      <div onClick={onRow}>
        <button
          type="button"
          onClick={event => {
            // Opening must not count as a click on the row, or the check of `onRow` at the end
            // would fail for the wrong reason.
            event.stopPropagation();
            setOpen(true);
          }}
        >
          Open
        </button>
        {open && (
          <SideDrawer title="Pump 14" onClose={() => setOpen(false)}>
            <button type="button" onClick={() => setAsking(true)}>
              Retire
            </button>
            {asking && <ConfirmModal onConfirm={() => {}} onCancel={() => setAsking(false)} />}
          </SideDrawer>
        )}
      </div>
    );
  }

  test('only the topmost hears Escape, the focus returns, and clicks stay inside', async () => {
    const onRow = vi.fn();
    await show(<Record onRow={onRow} />);
    await button('Open').click();
    await button('Retire').click();
    await expect.element(page.getByRole('dialog', { name: 'Are you sure?' })).toBeVisible();
    // The next step presses "Cancel", so the confirmation has to outlast Escape as well as the
    // drawer under it.
    await userEvent.keyboard('{Escape}');
    await expect.element(page.getByRole('dialog', { name: 'Pump 14' })).toBeInTheDocument();

    await button('Cancel').click();
    // The focus goes back one layer at a time: from the modal to "Retire" in the drawer, then from
    // the drawer to "Open" on the page.
    await expect.element(button('Retire')).toHaveFocus();
    await userEvent.keyboard('{Escape}');
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(button('Open')).toHaveFocus();
    expect(onRow).not.toHaveBeenCalled();
  });

  // Each case has a name for the title and a function that puts the same form into another kind of
  // container.
  test.each([
    [
      'a dialog',
      (close: () => void, form: ReactNode) => (
        <Dialog title="Ada" onClose={close}>
          {form}
        </Dialog>
      ),
    ],
    [
      'a side panel',
      (close: () => void, form: ReactNode) => (
        <SidePanel title="Ada" onClose={close}>
          {form}
        </SidePanel>
      ),
    ],
  ])('Escape leaves a form inside %s first, and then what is around it', async (_, around) => {
    const onClose = vi.fn();
    function Operation() {
      // The form has its own open state, apart from the container's `onClose`, so the test can
      // tell which of the two Escape has left.
      const [isOpen, setOpen] = useState(true);
      const draft = useDraft({ first: { day: '' }, save: async () => {} });
      const form = isOpen && (
        <InlineForm draft={draft} submit="Mark done" onClose={() => setOpen(false)}>
          <input aria-label="Operated on" />
        </InlineForm>
      );
      return around(
        onClose,
        <>
          <button type="button">Steps</button>
          {form}
        </>,
      );
    }
    await show(<Operation />);
    await page.getByLabelText('Operated on').click();
    await userEvent.keyboard('{Escape}');
    await expect.element(page.getByLabelText('Operated on')).not.toBeInTheDocument();
    expect(onClose).not.toHaveBeenCalled();
    // The field that had the focus is gone. This click puts it back inside the container, where
    // the second Escape finds no form and closes what is around it.
    await button('Steps').click();
    await userEvent.keyboard('{Escape}');
    expect(onClose).toHaveBeenCalledOnce();
  });

  test('a dialog that took the place of another one, whose button was switched off meanwhile, leads back, too', async () => {
    // The states 'failed' and 'trying' share one dialog, whose button is switched off after it was
    // pressed; 'there' mounts another dialog in its place.
    function Steps() {
      const [step, setStep] = useState('');
      return (
        <>
          <button type="button" onClick={() => setStep('failed')}>
            Begin
          </button>
          {['failed', 'trying'].includes(step) && (
            <Dialog title="Not loaded" onClose={() => setStep('')}>
              <button type="button" disabled={step === 'trying'} onClick={() => setStep('trying')}>
                Try again
              </button>
              <output onMouseEnter={() => setStep('there')}>Loading</output>
            </Dialog>
          )}
          {step === 'there' && (
            <Dialog title="There" onClose={() => setStep('')}>
              Bread
            </Dialog>
          )}
        </>
      );
    }
    await show(<Steps />);
    await button('Begin').click();
    await button('Try again').click();
    await expect.element(button('Try again')).toBeDisabled();
    // Hovering moves on to the next dialog without a click, which could move the focus.
    await page.getByText('Loading').hover();
    await expect.element(page.getByRole('dialog', { name: 'There' })).toBeVisible();
    await userEvent.keyboard('{Escape}');
    // "Try again" was disabled and then removed, so only the button from which the first dialog
    // was opened is left to return to.
    await expect.element(button('Begin')).toHaveFocus();
  });

  test('a dialog that took the place of another one leads back to where both began', async () => {
    // Steps 1 and 2 swap the dialogs in one render. "Next" goes with the first one, while "Begin"
    // stays on the page throughout.
    function Steps() {
      const [step, setStep] = useState(0);
      return (
        <>
          <button type="button" onClick={() => setStep(1)}>
            Begin
          </button>
          {step === 1 && (
            <Dialog title="First" onClose={() => setStep(0)}>
              <button type="button" onClick={() => setStep(2)}>
                Next
              </button>
            </Dialog>
          )}
          {step === 2 && (
            <Dialog title="Second" onClose={() => setStep(0)}>
              <input aria-label="Text" />
            </Dialog>
          )}
        </>
      );
    }
    await show(<Steps />);
    await button('Begin').click();
    await button('Next').click();
    await expect.element(page.getByLabelText('Text')).toHaveFocus();
    // The keyboard goes round inside the dialog, and never to the page behind it.
    await userEvent.tab();
    // There are two stops, the text and the close button, so the second Tab has to be back where
    // it started.
    await expect.element(button('Close')).toHaveFocus();
    await userEvent.tab();
    await expect.element(page.getByLabelText('Text')).toHaveFocus();
    // Nor does it when what had the focus is gone.
    (document.activeElement as HTMLElement).blur();
    await userEvent.tab();
    await expect.element(button('Close')).toHaveFocus();
    await userEvent.keyboard('{Escape}');
    await expect.element(button('Begin')).toHaveFocus();
  });

  test('leaving a screen through a dialog leads to the next screen', async () => {
    // While 'asking', the form's button stays mounted under the modal. 'list' removes the modal
    // and that button at once.
    function Screens() {
      const [view, setView] = useState<'form' | 'asking' | 'list'>('form');
      return (
        <main data-shell-main tabIndex={-1}>
          {view === 'asking' && (
            <ConfirmModal onConfirm={() => setView('list')} onCancel={() => setView('form')} />
          )}
          {view === 'list' ? (
            'All appointments'
          ) : (
            <button type="button" onClick={() => setView('asking')}>
              Back
            </button>
          )}
        </main>
      );
    }
    await show(<Screens />);
    await button('Back').click();
    await button('Confirm').click();
    // The button that opened the modal no longer exists, so the focus goes to the main area, which
    // can take it thanks to its `tabIndex` of -1.
    await expect.element(page.getByRole('main')).toHaveFocus();
  });

  test('a form starts in its first field, saves on Enter, and asks before changes are lost', async () => {
    const onSubmit = vi.fn();
    const onClose = vi.fn();
    await show(
      <Dialog
        title="Note"
        unsaved
        onClose={onClose}
        onSubmit={onSubmit}
        foot={<button type="submit">Save</button>}
      >
        <input aria-label="Text" />
      </Dialog>,
    );
    await expect.element(page.getByLabelText('Text')).toHaveFocus();
    await userEvent.keyboard('stable{Enter}');
    expect(onSubmit).toHaveBeenCalledOnce();

    // `unsaved` is fixed here, so even after Enter the dialog asks. "Keep editing" leaves it open,
    // the close button asks again, and only "Discard" gets through to `onClose`.
    await userEvent.keyboard('{Escape}');
    await button('Keep editing').click();
    expect(onClose).not.toHaveBeenCalled();
    await button('Close').click();
    await button('Discard').click();
    expect(onClose).toHaveBeenCalledOnce();
  });
});

test('the buttons at the foot of a dialog stand still while it loads', async () => {
  // The same `key` updates the open dialog; another one replaces it with a new dialog that knows
  // nothing of the old one's state.
  const view = (isHere: boolean, key: number) => (
    <VeltoProvider>
      <Dialog
        key={key}
        title={`Purchase ${key}`}
        onClose={() => {}}
        foot={<button type="button">Leave</button>}
      >
        <InTurn ready={isHere} placeholder={<Skeleton height={20} />}>
          {() => <p style={{ height: 200 }}>Bread</p>}
        </InTurn>
      </Dialog>
    </VeltoProvider>
  );
  // They come with what is loaded.
  const { rerender } = await render(view(false, 1));
  // Found by its text, since queries by role pass over what is hidden, as the foot is at first.
  const leave = page.getByText('Leave');
  await expect.element(leave).not.toBeVisible();
  await rerender(view(true, 1));
  await expect.element(leave).toBeVisible();
  const top = () => Math.round(leave.element().getBoundingClientRect().top);
  const before = top();
  const body = document.querySelector<HTMLElement>('.mantine-Modal-body')!;
  // Waits until the room that the content takes is noted on the body: more than 200, as the
  // paragraph alone is 200 px high. Only then is this dialog replaced by the next.
  await expect.poll(() => Number.parseInt(body.style.getPropertyValue('--ui-room'), 10)).toBeGreaterThan(200);
  await rerender(view(false, 2));
  await expect.element(leave).not.toBeVisible();
  // What takes long is awaited where they stood.
  await expect.element(leave).toBeVisible();
  await expect.poll(top).toBe(before);
  await rerender(view(true, 2));
  await expect.element(page.getByText('Bread')).toBeVisible();
  // Read once and not polled: a foot that jumps as the content arrives and then settles must not
  // pass.
  expect(top()).toBe(before);
});

test('a strip says where more of it lies', () => {
  // 500 - 200 leaves 300 px to scroll. At 1 the left end still counts as reached, and at 299 the
  // right one, so a single pixel doesn't announce more.
  const strip = { clientWidth: 200, scrollWidth: 500 };
  expect(scrollEdgeState({ ...strip, scrollLeft: 1 })).toEqual({ left: false, right: true });
  expect(scrollEdgeState({ ...strip, scrollLeft: 299 })).toEqual({ left: true, right: false });
  expect(scrollEdgeState(null)).toEqual({ left: false, right: false });
  // A step of 120 in a view of 200 leaves 80 px of what was seen in sight; the minus leads to the
  // left.
  expect(scrollStepPx(strip, -1)).toBe(-120);
});
