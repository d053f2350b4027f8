/*
 * Renders `PatientLine` in a real browser at many widths, since only real layout shows where a
 * line wraps.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientLine } from './PatientLine';

test('however narrow a dialog about money is, the number of its patient stands in one line', async () => {
  // Birth date and gender are both given, so the facts come from this object and no record is
  // loaded.
  const patient = { _id: 'linda', dateOfBirth: '1970-10-11', gender: 'female', mrn: 'VEL-100226' };
  // Twenty widths from 180 to 427 pixels.
  const widths = Array.from({ length: 20 }, (_, at) => 180 + at * 13);
  await render(
    <VeltoProvider>
      {widths.map(width => (
        <p key={width} style={{ width }}>
          <PatientLine patient={patient} name="Linda Korua" />
        </p>
      ))}
    </VeltoProvider>,
  );
  const numbers = page.getByText('VEL-100226', { exact: true });
  await expect.poll(() => numbers.elements().length).toBe(widths.length);
  // An inline element has one client rect for each line it covers, so 1 means unbroken.
  expect(numbers.elements().map(each => each.getClientRects().length)).toEqual(widths.map(() => 1));
});
