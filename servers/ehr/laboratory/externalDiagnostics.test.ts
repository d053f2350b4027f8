import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';

/** The sample hospital, and how a doctor there types in what an outside provider has found. */
async function typing() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => void (await world.close()));
  const { token, user, facilityId } = await world.signIn('doctor');
  const enter = async (orderId: string, body: object) => {
    const path = `/external-diagnostics/orders/${orderId}/manual-result`;
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return (await answer.json()) as { data: { items: { result: Fields }[] } };
  };
  return { world, enter, doctorId: user.id, facilityId };
}

test('what a picture shows stays beside the summary of its order, however often it is corrected', async () => {
  const { world, enter: send } = await typing();
  const orders = await world.records<{ _id: string; status: string; items: Fields[] }>(
    'ehr',
    'diagnostic-orders',
  );
  const { _id, items } = orders.find(({ status }) => !['cancelled', 'resulted'].includes(status))!;
  const enter = async (own: string, summary?: string) => {
    const body = { results: [{ itemId: items[0]!.id, reportText: own }], reportText: summary };
    const { data } = await send(_id, body);
    return data.items[0]!.result.reportText;
  };
  const both = 'Fracture of the left wrist\n\nSurgery advised';
  expect(await enter('Fracture of the left wrist', 'Surgery advised')).toBe(both);
  expect(await enter(both, 'Surgery advised')).toBe(both);
  expect(await enter('', 'Surgery advised')).toBe('Surgery advised');
});

test('a blood count that was typed in wrongly is one notice, with each value', async () => {
  const { world, enter, doctorId, facilityId } = await typing();
  const items = ['Platelets', 'Neutrophils', 'Film'].map(name => ({ id: name, name, status: 'ordered' }));
  const patient = { patientId: 'ada', patientName: 'Ada Low' };
  await world.put('ehr', 'diagnostic-orders', [
    { _id: 'count', ...patient, doctorId, facilityId, status: 'ordered', items },
  ]);
  const values = (platelets: string, neutrophils: string, flag = '') => ({
    results: [
      { itemId: 'Platelets', value: platelets, flag },
      { itemId: 'Neutrophils', value: neutrophils },
    ],
  });
  await enter('count', values('18', '0.3', 'LL'));
  await enter('count', values('180', '3'));
  await enter('count', values('8', '3', 'LL'));
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.recipientUserId === doctorId && each.patientId === 'ada',
  );
  expect(told).toMatchObject([
    {
      title: 'Critical result corrected',
      message: 'Ada Low · Platelets: 180 (18 was wrong), Neutrophils: 3 (0.3 was wrong)',
    },
    { title: 'Corrected result is critical', message: 'Ada Low · Platelets: 8 (180 was wrong)' },
  ]);
});

test.each([
  ['', 'Results from outside are ready'],
  ['HH', 'Critical result from outside'],
])('whoever ordered it hears once what has come back from outside, flagged "%s"', async (flag, title) => {
  const { world, enter, doctorId } = await typing();
  const orders = await world.records<Fields & { _id: string; items: Fields[] }>('ehr', 'diagnostic-orders');
  const { _id, items, patientId } = orders.find(
    each => each.doctorId !== doctorId && each.status === 'ordered' && each.items[0]!.domain === 'lab',
  )!;
  const [{ id: itemId, name }] = items as [Fields];
  await enter(_id, { results: [{ itemId, value: '4', flag }] });
  await enter(_id, { results: [{ itemId, value: '4', flag }] });
  const told = (await world.records('ehr', 'notifications')).filter(each =>
    /from outside/.test(`${each.title}`),
  );
  expect(new Set(told.map(each => each.recipientUserId)).size).toBe(told.length);
  expect(told).toContainEqual(
    expect.objectContaining({ title, patientId, message: expect.stringContaining(String(name)) }),
  );
});
