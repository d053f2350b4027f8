import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';

test('what a picture shows stays beside the summary of its order, however often it is corrected', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => void (await world.close()));
  const { token } = await world.signIn('doctor');
  const orders = await world.records<{ _id: string; status: string; items: Fields[] }>(
    'ehr',
    'diagnostic-orders',
  );
  const { _id, items } = orders.find(({ status }) => !['cancelled', 'resulted'].includes(status))!;
  const enter = async (own: string, summary?: string) => {
    const body = { results: [{ itemId: items[0]!.id, reportText: own }], reportText: summary };
    const answer = await fetch(
      `${world.settings.apiBaseUrl}/external-diagnostics/orders/${_id}/manual-result`,
      {
        method: 'POST',
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      },
    );
    const { data } = (await answer.json()) as { data: { items: { result: Fields }[] } };
    return data.items[0]!.result.reportText;
  };
  const both = 'Fracture of the left wrist\n\nSurgery advised';
  expect(await enter('Fracture of the left wrist', 'Surgery advised')).toBe(both);
  expect(await enter(both, 'Surgery advised')).toBe(both);
  expect(await enter('', 'Surgery advised')).toBe('Surgery advised');
});
