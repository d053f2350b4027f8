/*
 * Draws a strip too narrow for its buttons in a browser and checks both ways to reach the rest.
 * The arrow is really clicked, while the drag is made of hand-built pointer events, so that the
 * distance between press and click is exact.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ScrollStrip } from './ScrollStrip';

test('what does not fit comes by arrow or by dragging, and a drag chooses nothing', async () => {
  const onChoose = vi.fn();
  await render(
    <VeltoProvider>
      <div style={{ width: 240 }}>
        <ScrollStrip what="wards" style={{ display: 'flex' }} role="tablist">
          {['North', 'East', 'South', 'West'].map(name => (
            <button key={name} type="button" style={{ flex: '0 0 110px' }} onClick={() => onChoose(name)}>
              {name}
            </button>
          ))}
        </ScrollStrip>
      </div>
    </VeltoProvider>,
  );
  // Four buttons of 110px need 440px and the box has 240px, so there is more to the right and
  // nothing yet to the left.
  const strip = page.getByRole('tablist').element();
  expect(page.getByRole('button', { name: 'Earlier wards' }).query()).toBeNull();
  await page.getByRole('button', { name: 'More wards' }).click();
  await expect.element(page.getByRole('button', { name: 'Earlier wards' })).toBeVisible();

  const press = (type: string, clientX: number) =>
    strip.firstElementChild!.dispatchEvent(
      new PointerEvent(type, { bubbles: true, pointerType: 'mouse', buttons: 1, clientX, detail: 1 }),
    );
  // From 20 to 60 is 40px, past the 4px that ScrollStrip still takes for a click.
  press('pointerdown', 20);
  press('pointermove', 60);
  press('click', 60);
  expect(onChoose).not.toHaveBeenCalled();
  // The same press without a move must choose again: the drag before it leaves nothing behind.
  press('pointerdown', 20);
  press('click', 20);
  expect(onChoose).toHaveBeenCalledExactlyOnceWith('North');
});
