/*
 * Calls the plugin's `transform` directly on a small module and compares the text that is left for
 * different dashboards.
 */
import { expect, test } from 'vitest';
import { viewsOfDashboard } from './viewsOfDashboard.ts';

/**
 * `for: 'all'` and `for: EVERYBODY` are not array literals, so neither may cause a removal.
 */
const CODE = `export const views = areaViews({
  beds: { for: ['doctor', "nurse"], props: () => ({ for: 'all' }) },
  orders: { label: 'Orders', for: ['doctor'] },
  shared: { for: EVERYBODY }
});
export const above = { for: ['doctor'], open };
`;
const keptFor = (dashboard: string) =>
  (viewsOfDashboard.transform as (code: string, id: string) => { code: string } | undefined)(
    CODE,
    `/areas/doctor/views.ts${dashboard}`,
  )?.code;

test('a page loses only what is said to be for others', () => {
  expect(keptFor('')).toBeUndefined();
  expect(keptFor('?for=doctor')).toBe(CODE);
  // `orders` goes with its comma but leaves its indentation; `above` must stay declared, so only
  // its value changes.
  expect(keptFor('?for=nurse')).toBe(
    CODE.replace(/ {2}orders.*\n/, '  \n').replace(/(above = ).*;/, '$1undefined;'),
  );
});
