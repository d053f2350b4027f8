import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { pharmacyService } from './pharmacyService';
import { stockProcurementApi } from './stockProcurementApi';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('pharmacist'));
});

const held = async (table: string, id: unknown) =>
  (await world.records('ehr', table)).find(({ _id }) => _id === id)!;

test('a count does not undo what was handed out since, unless it is meant', async () => {
  const [batch] = (await pharmacyService.getStockInventory({ limit: 1 })).rows;
  const [id, counted] = [String(batch!._id), { quantity: 87, search: String(batch!.drugCode) }];
  const change = (quantity: number) =>
    world.put('ehr', 'pharmacy-stock', [{ _id: id, quantity }]).then(() => undefined);
  await change(57);
  const adjust = () => pharmacyService.updateStock(id, { quantity: 86 }, counted);
  await expect(adjust()).rejects.toThrow(/in stock 57 \(before: 87\)/);
  expect(await held('pharmacy-stock', id)).toMatchObject({ quantity: 57 });
  await adjust();
  expect(await held('pharmacy-stock', id)).toMatchObject({ quantity: 86 });
});

test('the same broken tablets are not written off by two people', async () => {
  const { rows } = await pharmacyService.getStockInventory({ limit: 100 });
  const batch = rows.find(each => !each.isControlledDrug && Number(each.quantity) > 10)!;
  const [id, quantity] = [String(batch._id), Number(batch.quantity)];
  const broken = { medicineId: String(batch.medicineId), batchNumber: batch.batchNumber, reason: 'damaged' };
  const writeOff = () =>
    pharmacyService.createWriteOff(
      { ...broken, quantity: 2 },
      { id, quantity, search: String(batch.drugCode) },
    );
  await writeOff();
  await expect(writeOff()).rejects.toThrow(`in stock ${quantity - 2} (before: ${quantity})`);
  expect(await held('pharmacy-stock', id)).toMatchObject({ quantity: quantity - 2 });
});

test('what a colleague has received of an order is not received once more', async () => {
  const order = (await world.records('ehr', 'purchase-orders')).find(({ status }) => status === 'ordered')!;
  const [line] = order.lines as { id: string; drugCode: string; medicineName: string }[];
  const { id: poLineId, drugCode, medicineName } = line!;
  const came = { poLineId, drugCode, medicineName, quantityReceived: 1, expiryDate: '2099-01-31' };
  const receive = (batchNumber: string) =>
    stockProcurementApi.receiveGoods({ poId: order._id, lines: [{ ...came, batchNumber }] }, [
      { poLineId, medicineName, received: 0 },
    ]);
  await receive('B1');
  await expect(receive('B2')).rejects.toThrow(`${medicineName} received before 1 (before: none)`);
  const { lines } = await held('purchase-orders', order._id);
  expect((lines as object[])[0]).toMatchObject({ quantityReceived: 1 });
});
