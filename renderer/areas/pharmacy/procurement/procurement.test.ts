/*
 * Checks the rules behind replenishment, purchase orders and goods receipts with plain objects,
 * without a server or anything on screen. The cases sit mostly at the borders: a typed 0 against
 * an emptied field, the last day of an expiry date, the last piece that was ordered. Forms are
 * made with the same functions that make them from stored orders, so that a change to their shape
 * shows up here too.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import {
  anotherBatch,
  beyondOrder,
  checkOrder,
  checkReceipt,
  emptyLine,
  orderBody,
  orderFormOf,
  receiptBody,
  receiptLineOf,
  receivedText,
} from './purchaseOrderRules';
import { createdText, ordersBySupplier, urgencyOf } from './replenishmentRules';

test('one order a supplier, with what was typed over the suggestion', () => {
  // Suppliers 1, 2, 1 and none: a and c share an order, b has its own and d is skipped.
  const items = [
    { drugCode: 'a', medicineName: 'A', suggestedQuantity: 10, supplierId: '1', supplierName: 'One' },
    { drugCode: 'b', medicineName: 'B', suggestedQuantity: 20, supplierId: '2', supplierName: 'Two' },
    { drugCode: 'c', medicineName: 'C', suggestedQuantity: 30, supplierId: '1', supplierName: 'One' },
    { drugCode: 'd', medicineName: 'D', suggestedQuantity: 40 },
  ];
  // A typed 0 is kept, 25 replaces the suggested 20, and the emptied field of c falls back to its
  // 30.
  const { orders, skipped } = ordersBySupplier(items, { a: 0, b: 25, c: '' });
  const quantities = orders.map(({ lines }) => lines.map(line => line.quantityOrdered));
  expect([quantities, skipped]).toEqual([[[0, 30], [25]], 1]);
  expect(createdText(orders, skipped)).toMatch(
    /^Created 2 purchase orders: One \(2 lines\), Two \(1 line\)\. .* 1 item\(s\) skipped/,
  );
});

test('days of cover of 3 are urgent, 7 a warning, 8 nothing', () => {
  // Unknown days of cover give no urgency at all, the same as 8.
  const urgencies = [3, 7, 8, undefined].map(daysCover => urgencyOf({ daysCover }));
  expect(urgencies).toEqual(['critical', 'warning', undefined, undefined]);
});

test('a delivery is received batch by batch; what is damaged or left out is told apart', () => {
  // 4 of 10 came before, so 6 are proposed. When all 10 have come the field is empty and does not
  // show 0.
  const line = { id: 'l1', drugCode: 'a', medicineName: 'A', quantityOrdered: 10, quantityReceived: 4 };
  const open = receiptLineOf(line);
  expect(open.quantityReceived).toBe(6);
  expect(receiptLineOf({ ...line, quantityReceived: 10 }).quantityReceived).toBe('');
  expect(checkReceipt({ lines: [open], notes: '' }).lines).toContain('missing on A');

  // Expiring today is still accepted; the batch a day older is refused below until it is marked as
  // damaged. The spaces around B1 show that the body is trimmed.
  const good = { ...open, batchNumber: ' B1 ', expiryDate: today() };
  const old = {
    ...anotherBatch(good),
    quantityReceived: 2,
    batchNumber: 'B2',
    expiryDate: addDays(today(), -1),
  };
  expect(checkReceipt({ lines: [good, old], notes: '' }).lines).toContain('has expired');
  // The third line is an untouched extra batch. It raises no problem and is not sent, so three
  // lines in the form become two in the body.
  const form = { lines: [good, { ...old, damaged: true }, anotherBatch(good)], notes: '' };
  expect(checkReceipt(form)).toEqual({});
  // A batch number without a quantity counts as begun, so it is asked about and not dropped.
  const uncounted = { ...anotherBatch(good), batchNumber: 'B3' };
  expect(checkReceipt({ lines: [good, uncounted], notes: '' }).lines).toMatch(
    /^How much came of A, batch B3/,
  );
  const body = receiptBody('po', form);
  expect(body.lines).toMatchObject([
    { poLineId: 'l1', quantityReceived: 6, batchNumber: 'B1' },
    { poLineId: 'l1', quantityReceived: 2, damaged: true },
  ]);
  expect(receivedText(body)).toContain('1 damaged line logged');
});

test('an order that is edited may lose its notes and its day, a new one sends neither', () => {
  const order = {
    supplierId: 's',
    lines: [{ drugCode: 'a', medicineName: 'A', quantityOrdered: 5 }],
    notes: 'x',
  };
  // For a known order the emptied fields have to be sent, or the server would not hear of the
  // change. A new order has nothing to clear, so the keys are missing altogether.
  const form = { ...orderFormOf(order), notes: '' };
  expect(orderBody(form, true)).toMatchObject({ notes: '', expectedDeliveryDate: null });
  expect(Object.keys(orderBody(form, false))).toEqual(['supplierId', 'lines']);
});

test('two readings of one order are the same, so that only a true change is asked about', () => {
  const order = { supplierId: 's', lines: [{ drugCode: 'a', medicineName: 'A', quantityOrdered: 5 }] };
  // Holds only because stored lines get their keys from their position; keys from the running
  // counter would differ at the second reading.
  expect(orderFormOf(order)).toEqual(orderFormOf(order));
});

test('a line that was begun is not left out of an order; an empty one is', () => {
  const form = orderFormOf({
    supplierId: 's',
    lines: [{ drugCode: 'a', medicineName: 'A', quantityOrdered: 5 }],
  });
  const withLine = (line: object) => ({ ...form, lines: [...form.lines, { ...emptyLine(), ...line }] });
  expect(checkOrder(withLine({}))).toEqual({});
  expect(checkOrder(withLine({ medicineName: 'B', quantityOrdered: 3 })).lines).toMatch(
    /^Line 2 \(B\) still needs a drug code\./,
  );
  expect(checkOrder(withLine({ medicineName: 'B', drugCode: 'b', quantityOrdered: 0 })).lines).toContain(
    'a quantity',
  );
});

test('a zero too many is asked about, over all batches and what came before', () => {
  // With 20 of 80 here already, 60 may still come. Two batches of 30 reach that exactly and pass;
  // 30 and 31 make 61, one too many.
  const line = receiptLineOf({ id: 'l', medicineName: 'A', quantityOrdered: 80, quantityReceived: 20 });
  const received = (...quantities: number[]) =>
    beyondOrder({ lines: quantities.map(quantityReceived => ({ ...line, quantityReceived })), notes: '' });
  expect(received(30, 30)).toEqual([]);
  expect(received(30, 31)).toEqual(['A: 80 were ordered, 20 came before, 61 received now']);
});
