/*
 * Checks the rules of a request without drawing anything: which answers are missing, what is sent,
 * how the kitchen's reply reads and when a time has passed.
 */
import { expect, test } from 'vitest';
import { cateringRequest } from '../services/cateringRecords';
import { cateringReply } from './CateringRequestsCard';
import { checkRequest, firstRequest, requestBody } from './requestForm';

test('a request says who, what for, how many and what; who asks pays', () => {
  // Day and time are filled in by firstRequest, so they are not among the complaints. Spaces count
  // as no occasion, and 0 people as no number.
  const empty = { ...firstRequest('', '2026-03-04'), people: 0, occasion: '  ' };
  expect(Object.keys(checkRequest(empty))).toEqual(['department', 'occasion', 'people', 'needs']);
  const whole = {
    ...firstRequest('Surgery', '2026-03-04'),
    occasion: 'Farewell',
    people: 12,
    needs: ['Drinks', 'Lunch'],
  };
  expect(checkRequest(whole)).toEqual({});
  // A blank payer falls back to the department that asks.
  expect(requestBody({ ...whole, chargeTo: ' ' })).toMatchObject({
    chargeTo: 'Surgery',
    needs: ['Drinks', 'Lunch'],
  });
});

test.each([
  [{ status: 'new' }, 'Waiting for catering'],
  [{ status: 'accepted', reply: 'Ready at 12', estimatedCost: 150 }, 'Ready at 12. About K 150.00'],
  [{ status: 'declined', reply: 'Too many' }, 'Too many'],
  [{ status: 'accepted', decidedByName: 'Rose Bina' }, 'Rose Bina'],
  [{ status: 'cancelled' }, ''],
])('%o: "%s"', (request, reply) => {
  // Each case names only the fields that matter to it; cateringRequest makes a whole record of
  // them.
  expect(cateringReply(cateringRequest(request))).toBe(reply);
});

test('nobody is asked for a meal of this morning', () => {
  const now = { day: '2026-03-04', time: '15:00' };
  // The time stays at the suggested 12:30, which is before 15:00 today but not tomorrow.
  const timeOf = (date: string) => checkRequest({ ...firstRequest('Surgery', date) }, now).time;
  expect([timeOf('2026-03-04'), timeOf('2026-03-05')]).toEqual(['This time has passed.', undefined]);
});
