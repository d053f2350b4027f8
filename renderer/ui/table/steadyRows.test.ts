import { expect, test } from 'vitest';
import { steadyRows } from './useSteadyRows';

test('rows keep their place with new content; who left stays there, marked, and who came stands below', () => {
  const row = (id: string, level = 3) => ({ id, level });
  const { shown, gone } = steadyRows(
    [row('a'), row('b'), row('c')],
    [row('d', 1), row('c', 1), row('a')],
    ({ id }) => id,
  );
  expect(shown).toEqual([row('a'), row('b'), row('c', 1), row('d', 1)]);
  expect([...gone]).toEqual(['b']);
});
