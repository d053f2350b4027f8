/*
 * Draws the same lazily loaded dialog twice, each time into a root of its own. The first draw has
 * to wait for the loader; the second must have its text as soon as the synchronous render returns.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { lazyDialog } from './lazyDialog';

test('what was loaded before is drawn at once, so that nothing below it moves', async () => {
  const Observations = lazyDialog(async () => () => <p>Blood pressure</p>);
  const draw = () => {
    const place = document.createElement('div');
    const root = createRoot(place);
    flushSync(() => root.render(<Observations />));
    return { place, root };
  };
  const first = draw();
  await expect.poll(() => first.place.textContent).toBe('Blood pressure');
  const second = draw();
  expect(second.place.textContent).toBe('Blood pressure');
  for (const { root } of [first, second]) root.unmount();
});
