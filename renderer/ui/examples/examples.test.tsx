/*
 * Renders the components exported by the example files and fails on serious or critical axe
 * violations. The files are found by their name ending, so a new example is tested without being
 * listed here.
 */
import axe from 'axe-core';
import type { ComponentType } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';

const files = import.meta.glob<Record<string, unknown>>('./*.example.tsx', { eager: true });
/**
 * Exports that are not functions with a capital first letter are left out.
 */
const examples = Object.values(files).flatMap(file =>
  Object.entries(file).filter(
    (entry): entry is [string, ComponentType] => /^[A-Z]/.test(entry[0]) && typeof entry[1] === 'function',
  ),
);

test.each(examples)('%s can be used with assistive technology', async (_, Example) => {
  await render(
    <VeltoProvider>
      <main>
        <Example />
      </main>
    </VeltoProvider>,
  );
  // Colours count once nothing fades in any more; placeholders pulse for ever.
  const passing = document
    .getAnimations()
    .filter(each => each.effect?.getComputedTiming().endTime !== Infinity);
  // `finished` rejects when an animation is cancelled; that also counts as over and must not fail
  // the test.
  await Promise.all(passing.map(animation => animation.finished.catch(() => {})));
  const { violations } = await axe.run(document, { resultTypes: ['violations'] });
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  expect(
    serious.map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html.slice(0, 160)).join('\n')}`),
  ).toEqual([]);
});
