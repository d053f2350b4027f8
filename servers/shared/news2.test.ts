/*
 * Pins down how a free-text note is read: as true or false where it points one way, as undefined
 * where it names both or neither.
 */
import { expect, test } from 'vitest';
import { isOnOxygen } from './news2';

test.each([
  ['On 4 L oxygen by mask', true],
  ['2 L via nasal prongs', true],
  ['CPAP', true],
  ['Room air', false],
  ['Off oxygen since 8, on room air', false],
  ['Not on oxygen', false],
  ['88 on air, 95 on 2 L', undefined],
  ['Cold hands', undefined],
  ['', undefined],
])('a saturation with the note "%s" tells of oxygen: %s', (notes, isGiven) => {
  expect(isOnOxygen({ notes })).toBe(isGiven);
});
