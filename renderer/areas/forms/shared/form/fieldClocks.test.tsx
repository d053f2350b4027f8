/*
 * Draws a past-only date-time question of a form next to a plain `DateTimeInput` while the
 * hospital's clock is set to a zone far from UTC. The zone goes into local storage before
 * rendering, `Fields` holds the answer, and its `<output>` shows what the form received. Each case
 * reads the clock notes first, then types a moment ahead of the hospital's time and one behind it.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getApiFacilityId } from '#core/http/request';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { answerText } from '../../services/answerText';
import type { FormField } from '../../services/formDefinition';
import { PlainFormField } from './PlainFormField';

/**
 * In `Etc/GMT-14`, which is fourteen hours ahead of UTC despite its sign, this is 01:30 on 11
 * March; in `Etc/GMT+12` it is 23:30 on 9 March.
 */
const NOW = '2026-03-10T11:30:00.000Z';
// Only `Date` stands still: timers keep running, or the waiting assertions would hang.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) }));
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

const observed: FormField = { code: 'at', label: 'Observed', type: 'datetime', past: true };

function Fields() {
  const [at, setAt] = useState('');
  return (
    <VeltoProvider>
      <PlainFormField field={observed} value={at} onChange={(_, value) => setAt(String(value))} />
      <DateTimeInput label="Given" />
      <output>{at}</output>
    </VeltoProvider>
  );
}

// More than a day apart: whatever zone this computer is set to, both hospitals have another time.
test.each([
  ['Etc/GMT-14', '01:30', '2026-03-11T01:15', '2026-03-11T01:45'],
  ['Etc/GMT+12', '23:30', '2026-03-09T23:15', '2026-03-09T23:45'],
])(
  'a hospital in %s reads its own time in a form, and beside any other time whose clock counts',
  async (zone, there, quarterAgo, toCome) => {
    const clock = JSON.stringify({ zone, morning: '07:00' });
    localStorage.setItem(`velto_hospital_clock_${getApiFacilityId()}`, clock);
    await render(<Fields />);
    await expect.element(page.getByText(`By the facility's clock, which shows ${there} now.`)).toBeVisible();
    const other = new RegExp(`^By this computer's clock, which shows .* At the facility it is ${there}\\.$`);
    await expect.element(page.getByText(other)).toBeVisible();

    const type = async (moment: string) => {
      await page.getByLabelText('Observed').click();
      const [year, month, day, hour, minute] = moment.match(/\d+/g)!;
      // Keys go in day first: `2026-03-11T01:45` becomes `110320260145`.
      await userEvent.keyboard(`${day}${month}${year}${hour}${minute}`);
    };
    await type(toCome);
    await expect.element(page.getByText("Can't be in the future.")).toBeVisible();
    await page.getByLabelText('Observed').clear();
    await type(quarterAgo);
    await expect.element(page.getByRole('status')).toHaveTextContent(quarterAgo);

    // What a program has written reads like what was typed.
    expect(answerText(observed, '2026-03-10T11:15:00.000Z')).toBe(answerText(observed, quarterAgo));
  },
);
