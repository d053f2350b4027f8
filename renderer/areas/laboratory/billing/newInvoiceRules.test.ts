/*
 * Checks what a filled form sends and adds up to, when it is refused, and how requests are grouped
 * by patient. The requests are made through toBillable, so its reading of raw fields is exercised
 * along the way.
 */
import { expect, test } from 'vitest';
import {
  createProblem,
  EMPTY_INVOICE,
  newInvoiceOf,
  patientsOf,
  sumsOf,
  toBillable,
} from './newInvoiceRules';

const id = (last: number) => `0b7cfa1e-0000-4000-8000-00000000000${last}`;
/**
 * A completed request with one test at 12.10; `more` comes last in the object and so replaces any
 * of these fields.
 */
const request = (number: number, more: object = {}) =>
  toBillable({
    id: id(number),
    status: 'COMPLETED',
    patientFhirId: id(9),
    patientName: 'Mary Kila',
    tests: [{ testCode: 'K', testName: 'Potassium', price: 12.1 }],
    ...more,
  });

test('own prices go out for chosen requests; an emptied one is no free test', () => {
  const form = {
    ...EMPTY_INVOICE,
    patient: id(9),
    requestIds: [id(1)],
    prices: { [`${id(1)}::K`]: 5, [`${id(1)}::NA`]: '', [`${id(2)}::K`]: 3 },
    discountPercentage: 0,
  };
  const sent = newInvoiceOf(form);
  // Of three typed prices one is sent: the emptied one for NA has no number, and the one for the
  // second request belongs to work that isn't selected.
  expect(sent.priceOverrides).toEqual([{ requestId: id(1), testCode: 'K', unitPrice: 5 }]);
  expect(sent).toMatchObject({ discountPercentage: 0 });
  // The empty tax is left out altogether, while the discount of 0 above is a real value and is
  // sent.
  expect(sent).not.toHaveProperty('taxPercentage');
});

test('sums are made in whole cents, the tax on what is left after the discount', () => {
  const requests = [request(1), request(2), request(3)];
  const requestIds = requests.map(each => each.id);
  const form = { ...EMPTY_INVOICE, requestIds, discountPercentage: 10, taxPercentage: 5 };
  // Three times 12.10 is 36.30. Ten percent of it is 3.63, which leaves 32.67; five percent of
  // that is 1.6335, rounded to 1.63. So 36.30 - 3.63 + 1.63 gives 34.30.
  expect(sumsOf(requests, form)).toMatchObject({ subtotal: 36.3, discount: 3.63, tax: 1.63, total: 34.3 });
});

test('no request is left out in silence', () => {
  const form = { ...EMPTY_INVOICE, patient: id(9), requestIds: [id(1), 'R-7'] };
  // One readable id among the selection isn't enough; the unreadable one is named.
  expect(createProblem(form)).toContain('R-7');
  expect(createProblem({ ...form, requestIds: [] })).toContain('at least one lab request');
  expect(createProblem({ ...form, patient: '12' })).toContain('"12" is not a valid UUID');
  expect(createProblem({ ...form, requestIds: [id(1)] })).toBeUndefined();
});

test('two people of one name stay apart', () => {
  const people = patientsOf([request(1), request(2, { patientFhirId: id(8) }), request(3)]);
  // The first and third request share an id and form one entry; the second has the same name under
  // another id and stands alone.
  expect(people.map(({ requests }) => requests.length)).toEqual([2, 1]);
});
