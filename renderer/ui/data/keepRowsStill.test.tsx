/*
 * Puts rows or a button in a scrolling main 300 pixels high, hovers one, changes what stands above
 * it and checks that it stays at the same height in the window. Each test starts keepRowsStill
 * before it renders and calls its view again with other arguments, so React updates the same page.
 * Once the pointer is on the Help button outside main, the page must be back at its top, and end
 * then takes away listeners and styles before the next test.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { allergyState } from '#core/clinical/allergyState';
import { NoticeRoom } from '../page/NoticeRoom';
import { Row, Rows } from '../page/Rows';
import { PatientBar } from '../people/PatientBar';
import { VeltoProvider } from '../theme/VeltoProvider';
import { keepRowsStill } from './keepRowsStill';

test('what becomes overdue, or is done by others, above a list moves none of its rows from under the pointer', async () => {
  const end = keepRowsStill();
  let notice = '';
  // It reads notice when called, so notice must be set before the rerender that is to show it.
  const view = (...overdue: string[]) => (
    <VeltoProvider>
      <main data-shell-main style={{ height: 300, overflow: 'auto' }}>
        <h1>Tasks</h1>
        {notice && <p className="ui-oldness">{notice}</p>}
        <Rows label="Overdue" rows={overdue}>
          {name => <Row key={name} title={name} />}
        </Rows>
        <Rows label="Later" rows={['Wound of Grace', 'Drip of Peter', 'Weight of Ana', 'Diet of Tom']}>
          {name => <Row key={name} title={name} detail="Medical Ward" />}
        </Rows>
      </main>
      <button type="button">Help</button>
    </VeltoProvider>
  );
  const { rerender } = await render(view('Sugar', 'Pulse'));
  const task = page.getByText('Drip of Peter');
  const top = () => Math.round(task.element().getBoundingClientRect().top);
  await task.hover();
  const before = top();
  // Since the hover, the upper list has the height of its two rows as min-height, so with one row
  // left nothing below it moves up.
  await rerender(view('Sugar'));
  await expect.element(page.getByText('Pulse')).not.toBeInTheDocument();
  expect(top()).toBe(before);
  // Four rows outgrow the kept height. The page scrolls by the growth only once an observer has
  // reported it, hence the poll below.
  await rerender(view('Sugar', 'Pulse', 'Bed rails', 'Mouth care'));
  await expect.element(page.getByText('Mouth care')).toBeInTheDocument();
  await expect.poll(top).toBe(before);
  await rerender(view('Sugar'));
  await expect.element(page.getByText('Mouth care')).not.toBeInTheDocument();
  expect(top()).toBe(before);
  await page.getByRole('heading').hover();
  // The kept room is given back: one overdue row now stands where there were two when before was
  // measured.
  await expect.poll(top).toBeLessThan(before);

  await task.hover();
  const still = top();
  // A notice that was not there has no former height, so its growth counts as infinite and the
  // page scrolls by how far the list was really pushed.
  notice = 'No connection';
  await rerender(view('Sugar'));
  await expect.element(page.getByText('No connection')).toBeInTheDocument();
  await expect.poll(top).toBe(still);
  // A notice that leaves the document can keep no room by min-height, so the page scrolls back by
  // as much as the list moved up.
  notice = '';
  await rerender(view('Sugar'));
  await expect.element(page.getByText('No connection')).not.toBeInTheDocument();
  await expect.poll(top).toBe(still);
  await page.getByRole('heading').hover();

  await task.hover();
  await rerender(view('Sugar', 'Pulse', 'Bed rails'));
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBeGreaterThan(0);
  await page.getByRole('button', { name: 'Help' }).hover();
  // What came above is in sight.
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBe(0);
  end();
});

test('allergies that come late push nothing below the patient’s bar away from under the pointer', async () => {
  const end = keepRowsStill();
  const named = ['Penicillin', 'Latex', 'Aspirin', 'Iodine', 'Peanuts', 'Codeine'].map(name => ({ name }));
  const view = (allergies: Parameters<typeof PatientBar>[0]['allergies']) => (
    <VeltoProvider>
      <main data-shell-main style={{ width: 400, height: 300, overflow: 'auto' }}>
        <PatientBar patient={{ name: 'Mary Kila' }} allergies={allergies} />
        <div style={{ height: 400 }}>
          <button type="button">Heart rate</button>
        </div>
      </main>
      <button type="button">Help</button>
    </VeltoProvider>
  );
  const { rerender } = await render(view({ kind: 'loading' }));
  const below = page.getByRole('button', { name: 'Heart rate' });
  const top = () => Math.round(below.element().getBoundingClientRect().top);
  await below.hover();
  const before = top();
  await rerender(view(allergyState({ entries: named })));
  await expect.element(page.getByText('Peanuts')).toBeVisible();
  // A scrolled page proves that the bar did grow: had it kept its height, the next check would
  // pass without anything being held.
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBeGreaterThan(0);
  expect(top()).toBe(before);
  await page.getByRole('button', { name: 'Help' }).hover();
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBe(0);
  end();
});

// The short page ends too early to scroll and needs padding below. With an alarm 40 high and
// nothing else, a padding of 300 makes the scroll height 440; then 40 + 600 - 440 = 200 leaves
// 340, which scrolls by just 40.
test.each([
  ['long', 400],
  ['short', 100],
])(
  'an alarm that comes or is answered elsewhere pushes no button of a %s page away from under the pointer',
  async (_, height) => {
    const end = keepRowsStill();
    const view = (alarm = '') => (
      <VeltoProvider>
        <main data-shell-main style={{ height: 300, overflow: 'auto' }}>
          <NoticeRoom name="alarms of the ward" awaited={false}>
            {alarm && <p>{alarm}</p>}
          </NoticeRoom>
          <div style={{ height }}>
            <button type="button">Medicine round</button>
          </div>
        </main>
        <button type="button">Help</button>
      </VeltoProvider>
    );
    const { rerender } = await render(view());
    const round = page.getByRole('button', { name: 'Medicine round' });
    const top = () => Math.round(round.element().getBoundingClientRect().top);
    await round.hover();
    const before = top();
    await rerender(view('SpO₂ 82 %'));
    await expect.poll(() => document.querySelector('main')?.scrollTop).toBeGreaterThan(0);
    expect(top()).toBe(before);
    await rerender(view());
    await expect.element(page.getByText('SpO₂ 82 %')).not.toBeInTheDocument();
    // The poll ends at its first match, so a frame passes before it in which a late shift could
    // show.
    await new Promise(requestAnimationFrame);
    await expect.poll(top).toBe(before);
    await rerender(view('SpO₂ 81 %'));
    await page.getByRole('button', { name: 'Help' }).hover();
    // Whoever has left sees the alarm.
    await expect.poll(() => document.querySelector('main')?.scrollTop).toBe(0);
    end();
  },
);
