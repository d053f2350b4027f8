/*
 * Each row gives an order and the answer expected of dailyDanger: "kills", "asked" for a danger
 * that doesn't kill, or undefined where nothing speaks against it. Neighbouring rows change one
 * detail, such as strength, form or use, so that each condition of a table row is tried both ways.
 */
import { expect, test } from 'vitest';
import { dailyDanger, notDaily } from './notDaily';

test.each([
  [{ drug: 'Methotrexate (10 mg)', frequency: 'once_daily' }, 'kills'],
  [{ drug: 'methotrexate', frequency: 'once a week, on Monday' }, undefined],
  [{ drug: 'methotrexate', frequency: 'every evening' }, 'kills'],
  [{ drug: 'methotrexate', frequency: 'prn' }, 'kills'],
  [{ drug: 'fluconazole (150 mg)', frequency: 'once_daily' }, 'asked'],
  [{ drug: 'fluconazole (200 mg)', frequency: 'once_daily' }, undefined],
  [{ drug: 'fentanyl (25 mcg/h)', form: 'patch', frequency: 'once_daily' }, 'kills'],
  [{ drug: 'fentanyl (50 mcg/mL)', form: 'injection', frequency: 'every_4_hours' }, undefined],
  [{ drug: 'colecalciferol (1000 units)', frequency: 'once_daily' }, undefined],
  [{ drug: 'buprenorphine (2 mg)', form: 'tablet', frequency: 'once_daily' }, undefined],
  [{ drug: 'rifampicin (300 mg)', frequency: 'once_daily' }, undefined],
  [{ drug: 'rifampicin', instructions: 'Leprosy', frequency: 'once_daily' }, 'asked'],
])('%j each day: %s', (order, answer) => {
  const danger = dailyDanger(order);
  expect(danger && (danger.kills ? 'kills' : 'asked')).toBe(answer);
});

// The lookup never reads the frequency, so a form can show the rhythm while that field is still
// empty.
test('the rhythm can be offered before anybody chose one', () => {
  expect(notDaily({ drug: 'methotrexate' })?.howOften).toContain('once a week');
});
