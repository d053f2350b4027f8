/*
 * Pins down what `changeBetween` sends: only the differences, with a missing kind counted as on,
 * and undefined when nothing differs.
 */
import { expect, test } from 'vitest';
import { changeBetween, type EmailSwitches } from './emailSettingsRules';

/**
 * `census` is missing on purpose: setting it to true is no change, setting it to false is one.
 */
const saved: EmailSwitches = { master: true, types: { stockLow: false } };

test.each<[string, Partial<EmailSwitches>, object | undefined]>([
  ['nothing', {}, undefined],
  ['a switch that was on by being missing', { types: { stockLow: false, census: true } }, undefined],
  ['one kind only', { types: { stockLow: false, census: false } }, { types: { census: false } }],
  ['a kind turned on', { types: { stockLow: true } }, { types: { stockLow: true } }],
  ['the master switch only', { master: false }, { masterEnabled: false }],
])('sends what differs: %s', (_, changes, sent) => {
  expect(changeBetween(saved, { ...saved, ...changes })).toEqual(sent);
});
