/*
 * Mounts `Schedule` in a real browser, since what counts here is measured layout: where the weeks
 * stand, how many entries fit, whether a name stays inside its button. Each test sets the viewport
 * before it renders, because those results depend on its size. `visits` makes entries that all
 * take the same hour of one day, so they compete for room.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Schedule } from './Schedule';
import type { ScheduleEntry } from './scheduleRules';

const visits = (day: string, count: number): ScheduleEntry[] =>
  Array.from({ length: count }, (_, at) => ({
    id: `${day} ${at}`,
    title: `Visit of the physiotherapist on the surgical ward ${at}`,
    start: new Date(`${day}T08:00`),
    end: new Date(`${day}T09:00`),
  }));

test('the weeks of a month stay where they are when entries come, and what has no room is counted', async () => {
  await page.viewport(1000, 700);
  const view = (entries: readonly ScheduleEntry[]) => (
    <VeltoProvider>
      <Schedule
        view="month"
        day="2026-03-10"
        entries={entries}
        onDay={() => {}}
        onView={() => {}}
        onOpen={() => {}}
      />
    </VeltoProvider>
  );
  // Measured while empty, so that the filled month has tops to be compared with.
  const { container, rerender } = await render(view([]));
  const tops = () => [...container.querySelectorAll('section')].map(day => day.getBoundingClientRect().top);
  const before = tops();

  await rerender(view([...visits('2026-03-10', 2), ...visits('2026-03-11', 30)]));
  expect(tops()).toEqual(before);
  const full = page.getByRole('region', { name: '11 Mar 2026' });
  // Entries without room are drawn with `visibility: hidden`, and a role query passes over them.
  // If 3 are visible, the button has to say "27 more".
  const shown = full.getByRole('button', { name: /Visit/ }).elements().length;
  expect(shown).toBeGreaterThan(1);
  await expect.element(full.getByRole('button', { name: `${30 - shown} more` })).toBeVisible();
  const free = page.getByRole('region', { name: '10 Mar 2026' });
  expect(free.getByRole('button', { name: /Visit/ }).elements()).toHaveLength(2);
  expect(free.getByRole('button', { name: /more/ }).elements()).toHaveLength(0);
});

test('of two that overlap in a week, each says first whom it is about', async () => {
  await page.viewport(1100, 700);
  const [visit] = visits('2026-03-10', 1);
  // Both keep 08:00 to 09:00 and so share the day in two lanes. In a week that counts as a lack of
  // width, which puts the patient's name in `b` instead of the title.
  const entries = ['Ruth Rokotuivuna', 'Susan Vele'].map(patientName => ({
    ...visit!,
    id: patientName,
    patientName,
    detail: `${patientName} · Medical Ward`,
  }));
  await render(
    <VeltoProvider>
      <Schedule
        view="week"
        day="2026-03-10"
        entries={entries}
        onDay={() => {}}
        onView={() => {}}
        onOpen={() => {}}
      />
    </VeltoProvider>,
  );
  for (const { patientName } of entries) {
    const entry = page.getByRole('button', { name: new RegExp(patientName) }).element();
    const name = entry.querySelector('b')!;
    // Soft hyphens only mark where a name may break, but they are part of its text.
    expect(name.textContent.replaceAll('\u00ad', '')).toBe(patientName);
    expect(name.getBoundingClientRect().bottom).toBeLessThanOrEqual(entry.getBoundingClientRect().bottom);
  }
});
