/*
 * Checks goesWith on pairs of unit and patient groups in several spellings, for each kind of
 * component.
 */
import { expect, test } from 'vitest';
import { goesWith } from './bloodGroups';

// Without a component the red cell table decides, so A for O is false. A group that can't be read
// gives undefined, not a refusal.
test.each([
  ['A Rh+', 'packed_red_cells', 'O RhD positive', false],
  ['O Rh-positive', 'packed_red_cells', 'O Rh(D) neg', false],
  ['O_NEG', 'Packed Red Cells', 'AB_POS', true],
  ['O_POS', 'packed_red_cells', 'O_NEG', false],
  ['O_POS', 'whole_blood', 'A_POS', false],
  ['O_POS', 'fresh_frozen_plasma', 'A_POS', false],
  ['AB_POS', 'fresh_frozen_plasma', 'O_NEG', true],
  ['A_POS', 'cryoprecipitate', 'B_NEG', true],
  ['A_POS', undefined, 'O_POS', false],
  ['', 'packed_red_cells', 'O_POS', undefined],
  ['O_POS', 'packed_red_cells', undefined, undefined],
])('%s %s for %s: %s', (bloodGroup, component, patient, expected) => {
  expect(goesWith({ bloodGroup, component }, patient)).toBe(expected);
});
