import { afterEach, expect, test, vi } from 'vitest';
import { render, renderHook } from 'vitest-browser-react';
import { addDays, today } from '#core/kit/dates';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseWardRosterView } from './NurseWardRosterView';
import { useShownShift } from './useShownShift';

afterEach(() => void vi.useRealTimers());

// Before the others: an answer that they still wait for would set the servers' clock by this one's.
test('after 22:00 beds are given for the night, but not in a form that was opened before, nor where another shift was chosen', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 21, 59, 50), toFake: ['Date', 'setInterval'] });
  const [screen, form, other] = [
    await renderHook(() => useShownShift(false)),
    await renderHook(() => useShownShift(true)),
    await renderHook(() => useShownShift(false)),
  ];
  await other.act(() => other.result.current[1]({ shiftDate: '2026-03-06', shiftType: 'morning' }));
  const shown = () => [screen, form, other].map(({ result }) => result.current[0].shiftType);
  expect(shown()).toEqual(['afternoon', 'afternoon', 'morning']);
  await screen.act(() => void vi.advanceTimersByTime(31_000));
  expect(shown()).toEqual(['night', 'afternoon', 'morning']);
});

test('whoever ends a cover reads first how many patients then have nobody', async () => {
  const { user } = await startWork('headnurse');
  const screen = await render(
    <VeltoProvider>
      <NurseWardRosterView user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  // She has the first beds of the first ward in every shift.
  const load = screen
    .getByRole('list', { name: 'Load' })
    .getByRole('listitem')
    .filter({ hasText: 'Anna Wari' });
  await load.getByRole('button', { name: 'End', exact: true }).click();
  await expect
    .element(screen.getByText(/^Then nobody looks after \d+ patients? in this shift\.$/))
    .toBeVisible();
  await screen.getByRole('button', { name: 'Keep cover' }).click();
  expect(await seriousFindings()).toEqual([]);

  const patients = () => document.querySelectorAll('.nws-tile > b').length;
  expect(patients()).toBeGreaterThan(0);

  // Beds that are given in a shift of yesterday would leave the patients of today to nobody.
  await screen.getByRole('textbox', { name: 'Shift date' }).fill('02/01/2020');
  await expect.element(screen.getByText(/^This shift is over/)).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'End', exact: true })).not.toBeInTheDocument();
  // Nor did the patients of now lie there then.
  await expect.poll(() => document.querySelectorAll('.nws-tile').length).toBeGreaterThan(0);
  expect(patients()).toBe(0);
  await screen.getByRole('button', { name: /^Show (Morning|Afternoon|Night), / }).click();
  const round = load.getByRole('button', { name: 'Start Hourly Rounding' });
  await expect.element(round).toBeVisible();
  // Whoever has them tomorrow is not here for the rounds of today.
  const tomorrow = addDays(today(), 1).split('-').reverse().join('/');
  await screen.getByRole('textbox', { name: 'Shift date' }).fill(tomorrow);
  await expect.element(round).not.toBeInTheDocument();
  await expect.element(load.getByRole('button', { name: 'End', exact: true })).toBeVisible();
});
