import { expect, test } from 'vitest';
import { surveillanceAlertOf } from '../services/surveillanceAlert';
import { lookForAlerts } from './lookForAlerts';

const NOW = new Date('2026-12-31T12:00:00Z');
const BEFORE = new Date('2026-12-31T11:59:30Z');

const look = async (watch: object, answer: unknown = { items: [] }, isHidden = false) => {
  const asked: string[] = [];
  // The mark 'a2,' is what joining an id with a missing observedValue gives, so an a2 without
  // cases counts as told already.
  const at = await lookForAlerts(
    {
      checkedAt: BEFORE,
      narrowed: false,
      shown: [surveillanceAlertOf({ id: 'a1', observedValue: 4 })],
      known: new Set(['a2,']),
      ...watch,
    },
    {
      isHidden,
      now: NOW,
      ask: async ({ since }) => {
        asked.push(since);
        // An Error handed in as the answer makes the request itself fail.
        if (answer instanceof Error) throw answer;
        return answer;
      },
      reload: async () => void asked.push('list'),
    },
  );
  return { asked, at };
};
/**
 * The last look was at 11:59:30; less the margin of one minute, ask must receive 11:58:30.
 */
const since = '2026-12-31T11:58:30.000Z';

test.each([
  [
    'nothing new costs one small request',
    {},
    { items: [{ id: 'a1', observedValue: 4 }, { id: 'a2' }] },
    [since],
    NOW,
  ],
  ['a new alert brings the list', {}, { data: { items: [{ id: 'a3' }] } }, [since, 'list'], NOW],
  ['more cases bring the list', {}, { items: [{ id: 'a1', observedValue: 5 }] }, [since, 'list'], NOW],
  ['a failed look brings the list', {}, new Error('503'), [since, 'list'], undefined],
  ['a part of the list is always loaded', { narrowed: true }, undefined, ['list'], undefined],
  ['before the first answer it is loaded', { checkedAt: undefined }, undefined, ['list'], undefined],
])('%s', async (_, watch, answer, asked, at) => {
  expect(await look(watch, answer)).toEqual({ asked, at });
});

test('a window that nobody sees asks nothing', async () => {
  expect(await look({}, undefined, true)).toEqual({ asked: [], at: undefined });
});
