import { expect, test } from 'vitest';
import { mergedLists, withOwnChanges } from './mergedLists';

const dose = { drug: 'ephedrine', dose: '6 mg' };
const other = { drug: 'ephedrine', dose: '9 mg' };

test.each([
  { what: 'the same given again', before: [dose], after: [dose, dose], now: [dose], joined: [dose, dose] },
  { what: 'one of two removed', before: [dose, dose], after: [dose], now: [dose, dose], joined: [dose] },
  {
    what: 'one of two corrected',
    before: [dose, dose],
    after: [dose, other],
    now: [dose, dose],
    joined: [dose, other],
  },
  {
    what: 'given again while a colleague gave another',
    before: [dose],
    after: [dose, dose],
    now: [dose, other],
    joined: [dose, other, dose],
  },
  {
    what: 'corrected, where the server keeps it under an identifier',
    before: [{ ...dose, route: '' }],
    after: [other],
    now: [{ _id: 'd1', ...dose }],
    joined: [other],
  },
  { what: 'removed by a colleague', before: [dose, dose], after: [dose, dose], now: [dose], joined: [dose] },
])('equal entries are counted: $what', ({ before, after, now, joined }) => {
  const once = withOwnChanges(now, { before, after });
  expect(once).toEqual(joined);
  expect(withOwnChanges(once, { before, after })).toEqual(joined);
});

test('a second equal dose that waited is sent with what a colleague added meanwhile', () => {
  const waiting = { data: { agents: [dose, dose] }, lists: { agents: [dose] } };
  expect(mergedLists(waiting, { agents: [dose] })).toBeUndefined();
  expect(mergedLists(waiting, { agents: [dose, other] })?.data).toEqual({ agents: [dose, other, dose] });
});
