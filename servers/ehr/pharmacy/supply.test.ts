import { beforeEach, expect, test } from 'vitest';
import { PURCHASE_ORDER_STATUSES as STATUS } from '#areas/pharmacy/services/pharmacyCodes';
import { pharmacyService as service } from '#areas/pharmacy/services/pharmacyService';
import { stockProcurementApi as procurement } from '#areas/pharmacy/services/stockProcurementApi';
import { warehouseService as warehouse } from '#areas/pharmacy/services/warehouseService';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { startWork, workAs } from '#ui/testing/startWork';

let world: TestWorld;
const aspirin = sampleCode('Aspirin', '100 mg');
const named = { drugCode: aspirin, medicineName: 'Aspirin 100 mg' };

const signIn = (username: string) => workAs(world, username);
const shelf = async (): Promise<Record<string, unknown>> => {
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  const own = stock.filter(each => each.drugCode === aspirin && each.quantity !== 0);
  return Object.fromEntries(own.map(each => [each.batchNumber, each.quantity]));
};

beforeEach(async () => {
  ({ world } = await startWork('pharmacist'));
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  const own = stock.filter(each => each.drugCode === aspirin);
  const first = { ...own[0], expiryDate: '2090-01-31T00:00:00.000Z' };
  await world.put('ehr', 'pharmacy-stock', [
    ...own.map(each => ({ ...each, quantity: 0 })),
    { ...first, _id: 'a', id: 'a', batchNumber: 'A', quantity: 40 },
    { ...first, _id: 'b', id: 'b', batchNumber: 'B', quantity: 60, expiryDate: '2091-01-31T00:00:00.000Z' },
  ]);
});

test('a dear order waits for a senior; what comes undamaged is on the shelf and the rest stays outstanding', async () => {
  const [supplier] = (await procurement.listSuppliers()).rows;
  const lines = [{ ...named, quantityOrdered: 10_000, unitCost: 1 }];
  const answer = await procurement.createPurchaseOrder({ supplierId: supplier!.id, lines });
  const { id, status } = (answer as { data: { id: string; status: string } }).data;
  expect(status).toBe(STATUS.AWAITING_APPROVAL);
  await expect(procurement.approvePurchaseOrder(id)).rejects.toMatchObject({ status: 403 });
  await signIn('seniorpharmacist');
  await procurement.approvePurchaseOrder(id);

  const { lines: [line] = [] } = await procurement.getPurchaseOrder(id);
  const came = { ...named, poLineId: line!.id, expiryDate: '2091-01-31' };
  const receipt = [
    { ...came, batchNumber: 'B', quantityReceived: 500 },
    { ...came, batchNumber: 'C', quantityReceived: 70 },
    { ...came, batchNumber: 'D', quantityReceived: 30, damaged: true, damageNotes: 'Wet' },
  ];
  await procurement.receiveGoods({ poId: id, lines: receipt, notes: 'The rest next week' });
  expect(await shelf()).toEqual({ A: 40, B: 560, C: 70 });
  const { lines: [left] = [], status: now } = await procurement.getPurchaseOrder(id);
  expect([now, left!.quantityReceived]).toEqual([STATUS.PARTIALLY_RECEIVED, 570]);
  const [delivery] = (await procurement.listGoodsReceipts({ search: 'aspirin d' })).rows;
  expect(delivery).toMatchObject({ supplier: supplier!.name, notes: 'The rest next week' });
  expect(delivery!.lines[2]).toMatchObject({ batchNumber: 'D', isDamaged: true, damageNotes: 'Wet' });
  const old = [{ ...came, batchNumber: 'E', quantityReceived: 5, expiryDate: '2020-01-31' }];
  await expect(procurement.receiveGoods({ lines: old })).rejects.toMatchObject({ status: 422 });
});

test('nobody approves what they made of a colleague’s order', async () => {
  const [supplier] = (await procurement.listSuppliers()).rows;
  const order = (quantityOrdered: number) => ({
    supplierId: supplier!.id,
    lines: [{ ...named, quantityOrdered, unitCost: 1 }],
  });
  const answer = await procurement.createPurchaseOrder(order(10));
  const { id } = (answer as { data: { id: string } }).data;
  await signIn('seniorpharmacist');
  await procurement.updatePurchaseOrder(id, order(10_000));
  await expect(procurement.approvePurchaseOrder(id)).rejects.toMatchObject({ status: 403 });
});

test('another brand of a controlled drug is one too, and stands in the register', async () => {
  const line = { drugCode: 'NEW', medicineName: 'Morphine 10 mg', batchNumber: 'M', quantityReceived: 20 };
  await procurement.receiveGoods({ lines: [{ ...line, expiryDate: '2091-01-31' }] });
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  expect(stock.find(each => each.drugCode === 'NEW')).toMatchObject({ quantity: 20, isControlledDrug: true });
  const book = await world.records<Fields>('ehr', 'controlled-logs');
  expect(book.find(each => each.batchNumber === 'M')).toMatchObject({ movementType: 'receipt' });
});

test.each([
  ['routine', 0],
  ['stat', 2],
])('pharmacists hear at once of what a ward needs at once: %s', async (urgency, count) => {
  const [ward] = await service.getSuppliedWards();
  const items = [{ ...named, quantityRequested: 5 }];
  await service.createWardRequisition({ wardId: ward!.id, urgency, items });
  const told = await world.records<Fields>('ehr', 'notifications');
  expect(told.filter(({ title }) => /needs medicines$/.test(String(title)))).toHaveLength(count);
});

test('a ward gets what it asked for from the batch that was chosen, never from a recalled one', async () => {
  const [ward] = await service.getSuppliedWards();
  const wardId = ward!.id;
  await service.createWardRequisition({ wardId, items: [{ ...named, quantityRequested: 50 }] });
  const newest = async () => (await service.getWardRequisitions({ limit: 1 })).rows[0]!;
  const { id, items } = await newest();
  const issue = (quantity: number, batchNumber = '') =>
    service.issueWardStock({
      wardId,
      requisitionId: id,
      items: [{ ...named, quantity, batchNumber, requisitionItemId: items[0]!.id }],
    });
  await issue(20, 'B');
  expect(await shelf()).toEqual({ A: 40, B: 40 });
  expect(await newest()).toMatchObject({ status: 'partially_issued', items: [{ issued: 20 }] });
  // A colleague's form still says that all 50 are wanted.
  await expect(issue(50)).rejects.toMatchObject({ status: 409 });

  await procurement.raiseRecall({ ...named, batchNumbers: ['a'], reason: 'Wrong label' });
  await expect(issue(30, 'A')).rejects.toMatchObject({ status: 422 });
  await issue(30);
  expect(await shelf()).toEqual({ A: 40, B: 10 });
  expect(await newest()).toMatchObject({ status: 'issued' });
  await expect(issue(1)).rejects.toMatchObject({ status: 409 });

  const back = { ...named, quantity: 15, batchNumber: 'B' };
  await service.createWardReturn({ wardId, items: [back, { ...back, quantity: 5, restockable: false }] });
  expect(await shelf()).toEqual({ A: 40, B: 25 });
  const held = (await service.getWardStock(wardId, 'aspirin')).filter(each => each.batchNumber === 'B');
  expect(held.map(each => each.wardQuantity)).toEqual([30]);
});

test('a refused issue leaves every medicine on the shelf, also those that stood before the missing one', async () => {
  const [ward] = await service.getSuppliedWards();
  const items = [10, 50].map(quantity => ({ ...named, quantity, batchNumber: 'A' }));
  await expect(service.issueWardStock({ wardId: ward!.id, items })).rejects.toMatchObject({ status: 422 });
  expect(await shelf()).toEqual({ A: 40, B: 60 });
});

test('a transfer reaches the shelf once, when it is received', async () => {
  const store = { _id: 's', id: 's', medicationName: 'Aspirin', drugCode: aspirin, quantity: 300 };
  const [any] = await world.records<Fields>('ehr', 'warehouse-stock');
  const batch = { ...store, batchNumber: 'A', expiryDate: '2090-01-31', facilityId: any!.facilityId };
  await world.put('ehr', 'warehouse-stock', [batch]);
  const items = [{ stockId: 's', medicationName: 'Aspirin', quantity: 200, batchNumber: 'A' }];
  const twice = warehouse.createWarehouseTransfer({ items: [...items, ...items] });
  await expect(twice).rejects.toMatchObject({ status: 422 });
  await warehouse.createWarehouseRequest({ items, urgency: 'stat' });
  const [request] = (await warehouse.getWarehouseRequests()).rows;
  await warehouse.approveWarehouseRequest(request!.id);
  const after = (await warehouse.getWarehouseRequests()).rows;
  const { transferId = '' } = after.find(({ id }) => id === request!.id) ?? {};
  expect(await shelf()).toEqual({ A: 40, B: 60 });
  await warehouse.receiveWarehouseTransfer(transferId);
  await expect(warehouse.receiveWarehouseTransfer(transferId)).rejects.toMatchObject({ status: 409 });
  expect(await shelf()).toEqual({ A: 240, B: 60 });
  const [held] = (await warehouse.getWarehouseStock({ search: 'aspirin' })).rows.filter(
    each => each.id === 's',
  );
  expect(held?.quantity).toBe(100);
});

test('an urgent request stands above newer ones until it is decided, also where pages are short', async () => {
  const [any] = await world.records<Fields>('ehr', 'warehouse-requests');
  const put = (_id: string, urgency: string, day: number, status = 'pending') => ({
    ...any,
    _id,
    id: _id,
    requestNumber: _id,
    urgency,
    status,
    createdAt: `2090-01-0${day}T08:00:00.000Z`,
  });
  const rows = [put('A', 'stat', 1), put('B', 'urgent', 2), put('C', 'routine', 3)];
  await world.put('ehr', 'warehouse-requests', [...rows, put('D', 'stat', 4, 'approved')]);
  const [top] = (await warehouse.getWarehouseRequests({ page: 1, limit: 1 })).rows;
  expect(top?.reference).toBe('A');
  const all = (await warehouse.getWarehouseRequests()).rows.map(({ reference }) => reference);
  expect(all.filter(each => /^[A-D]$/.test(each))).toEqual(['A', 'B', 'D', 'C']);
});

test('what comes back from a ward keeps its own batch, also one that the shelves have forgotten', async () => {
  const [ward] = await service.getSuppliedWards();
  const [model] = await world.records<Fields>('ehr', 'ward-stock');
  const held = { ...model, ...named, _id: 'w', id: 'w', wardId: ward!.id, quantity: 10 };
  await world.put('ehr', 'ward-stock', [{ ...held, batchNumber: 'OLD', expiryDate: '2020-01-31' }]);
  const back = { ...named, quantity: 12, batchNumber: 'OLD' };
  await service.createWardReturn({ wardId: ward!.id, items: [back] });
  const broken = { ...named, quantity: 3, restockable: false };
  await service.createWardReturn({ wardId: ward!.id, items: [broken] });
  expect(await shelf()).toEqual({ A: 40, B: 60, OLD: 12 });
  const returns = (await service.getWardReturns({ wardId: ward!.id })).rows;
  expect(returns.slice(0, 2).map(({ items: [item] }) => item!.isUnfit)).toEqual([true, false]);
  const usable = await service.getMedicines({ search: 'aspirin 100' });
  expect(usable.find(each => each.drugCode === aspirin)).toMatchObject({ quantityOnHand: 100 });
});

test('only the pharmacy moves its stock; what has expired goes back to the store and not out of it', async () => {
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  const batch = stock.find(each => each._id === 'a')!;
  await world.put('ehr', 'pharmacy-stock', [{ ...batch, expiryDate: '2020-01-31T00:00:00.000Z' }]);
  const line = { stockId: 'a', medicationName: 'Aspirin', quantity: 30, batchNumber: 'A' };
  const gone = { ...line, stockId: 'b', quantity: 900 };
  await warehouse.createWarehouseReturn({ items: [line, gone] });
  const [refused] = (await warehouse.getWarehouseReturns()).rows;
  await expect(warehouse.approveWarehouseReturn(refused!.id)).rejects.toMatchObject({ status: 422 });
  expect(await shelf()).toEqual({ A: 40, B: 60 });

  await warehouse.createWarehouseReturn({ items: [line] });
  const [back] = (await warehouse.getWarehouseReturns()).rows;
  await signIn('nurse');
  await expect(warehouse.approveWarehouseReturn(back!.id)).rejects.toMatchObject({ status: 403 });
  await signIn('pharmacist');
  await warehouse.approveWarehouseReturn(back!.id);
  expect(await shelf()).toEqual({ A: 10, B: 60 });
  const stored = (await warehouse.getWarehouseStock({ search: 'aspirin' })).rows;
  const { id: stockId } = stored.find(each => each.batchNumber === 'A' && each.quantity === 30)!;
  const again = warehouse.createWarehouseTransfer({ items: [{ ...line, stockId }] });
  await expect(again).rejects.toMatchObject({ status: 422 });
});

test('a medicine is ordered from the supplier whose name stands on it', async () => {
  await service.updateStock('a', { supplier: 'coral generics', quantity: 1 });
  await service.updateStock('b', { supplier: 'Coral Generics', quantity: 0 });
  const used = { drugCode: aspirin, type: 'dispensed', quantity: -900, createdAt: new Date().toISOString() };
  const [{ facilityId } = {}] = await world.records<Fields>('ehr', 'stock-movements');
  await world.put('ehr', 'stock-movements', [{ ...used, _id: 'u', facilityId }]);
  const { rows } = await procurement.getReorderSuggestions(3);
  expect(rows.find(each => each.drugCode === aspirin)).toMatchObject({
    onHand: 1,
    supplierName: 'Coral Generics',
  });
});

test('a corrected barcode is corrected on all batches here, and on nothing else', async () => {
  const stock = () => world.records<Fields>('ehr', 'pharmacy-stock');
  const before = await stock();
  const { facilityId } = before.find(each => each._id === 'a')!;
  await service.updateStock('a', { barcode: '5012345' });
  const isOwn = (each: Fields) => each.drugCode === aspirin && each.facilityId === facilityId;
  expect((await stock()).map(each => each.barcode)).toEqual(
    before.map(each => (isOwn(each) ? '5012345' : each.barcode)),
  );
});

test('the report values what was used, and how long the rest of it lasts', async () => {
  const [{ facilityId } = {}] = await world.records<Fields>('ehr', 'stock-movements');
  const before = await service.getReportSection('inventory');
  const used = { drugCode: aspirin, type: 'dispensed', quantity: -900, createdAt: new Date().toISOString() };
  const lost = { ...used, type: 'destroyed', _id: 'l', facilityId };
  await world.put('ehr', 'stock-movements', [{ ...used, _id: 'u', facilityId }, lost]);
  const after = await service.getReportSection('inventory');
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  const { purchasePrice } = stock.find(each => each._id === 'a')!;
  const more = Number(after.consumptionValue) - Number(before.consumptionValue);
  expect(more).toBeCloseTo(900 * Number(purchasePrice), 1);
});

test('a recall finds buyers and wards, and what comes back stays in its recalled batch', async () => {
  const [ward] = await service.getSuppliedWards();
  await service.issueWardStock({ wardId: ward!.id, items: [{ ...named, quantity: 10, batchNumber: 'A' }] });
  const stock = await world.records<Fields>('ehr', 'pharmacy-stock');
  const { medicineId } = stock.find(each => each.drugCode === aspirin)!;
  const [patient] = await world.put('ehr', 'patients', [
    { _id: 'buyer', fullName: 'Anna Vagi', phoneNumber: '71234567', isActive: true },
  ]);
  await service.addToCart(String(medicineId), 30, patient!._id);
  await service.billingCheckout({ patientId: patient!._id, paymentMethod: 'cash' });
  expect(await shelf()).toEqual({ B: 60 });
  const bag = {
    drugCode: aspirin,
    patientName: 'Ben Tau',
    batchAllocations: [{ batchNumber: 'A', quantity: 7 }],
  };
  await world.put('ehr', 'dispensings', [bag, { ...bag, collectedAt: '2026-03-01T08:00:00Z' }]);
  await procurement.raiseRecall({ ...named, batchNumbers: ['A'], reason: 'Wrong label' });
  const [recall] = (await world.records('ehr', 'stock-recalls')).filter(each => each.drugCode === aspirin);
  const { exposedPatients } = await procurement.getRecallExposure(recall!._id);
  const bags = exposedPatients.filter(each => each.patientName === 'Ben Tau');
  expect(bags.map(each => each.isWaiting).sort()).toEqual([false, true]);
  const found = exposedPatients.map(each => [each.patientName, each.phoneNumber, each.quantityDispensed]);
  expect(found).toEqual(expect.arrayContaining([[patient!.fullName, '71234567', 30]]));
  expect(found).toEqual(expect.arrayContaining([[expect.stringContaining(ward!.name), undefined, 10]]));
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      title: 'Recalled medicine on the wards',
      message: expect.stringContaining(ward!.name),
    }),
  );
  const sale = (await world.records('ehr', 'pharmacy-sales')).find(
    each => each.patientId === patient!._id && each.billingStatus === 'pending',
  );
  await service.deleteInvoice(String(sale!._id), 'Recalled');
  expect(await shelf()).toEqual({ A: 30, B: 60 });
});
