import { expect, test } from 'vitest';
import { routeOf, type SurveillanceCall } from '#areas/surveillance/services/surveillanceRoutes';
import { openWorld } from '#servers/kit/testWorld';

type Answer = { status: number; data: Record<string, unknown> & Record<string, unknown>[] };

test('alerts go forward once, rules fire once, and nobody decides beyond their area', async () => {
  const world = await openWorld({ sample: true });
  const as = async (name: string) => {
    const { token } = await world.signIn(name, 'surveillance');
    return async (call: SurveillanceCall, id = '', body?: object): Promise<Answer> => {
      const { method, path } = routeOf(call);
      const response = await fetch(world.settings.surveillanceApiBaseUrl + path.replace(':id', id), {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: body && JSON.stringify(body),
      });
      const { data } = (await response.json()) as { data: Answer['data'] };
      return { status: response.status, data };
    };
  };
  const [officer, local, reporter] = [await as('surveillance'), await as('morobe'), await as('reporter')];

  const alert = (await officer('getAlerts')).data.find(({ status }) => status === 'new');
  const id = String(alert?._id);
  expect((await reporter('acknowledgeAlert', id, {})).status).toBe(403);
  expect((await officer('investigateAlert', id, {})).data).toMatchObject({ status: 'investigating' });
  expect((await officer('acknowledgeAlert', id, {})).status).toBe(409);

  const rule = { geographyLevel: 'country', severity: 'watch', thresholdValue: 1 };
  const indicatorId = (await officer('listIndicators')).data.find(({ code }) => code === 'NCD')?._id;
  expect((await local('createAlertRule', '', { ...rule, indicatorId })).status).toBe(403);
  const made = await officer('createAlertRule', '', { ...rule, indicatorId, suppressionEnabled: true });
  const count = async () => (await officer('evaluateAlerts', '', {})).data.alertsGenerated;
  await count();
  expect(await count()).toBe(0);
  await officer('updateAlertRule', String(made.data._id), { suppressionEnabled: false });
  expect([await count(), await count()]).toEqual([1, 0]);

  // A mild rule keeps no grave alert back, and the district hears of its single facilities.
  const [event] = (await local('getEvents')).data;
  const eventDate = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);
  const cases = { _id: 'cases of yesterday', indicatorCode: 'NCD', eventDate, countValue: 9 };
  await world.put('surveillance', 'events', [{ ...event, id: undefined, ...cases }]);
  const place = { geographyLevel: 'facility', geographyCode: event?.facilityId, indicatorId };
  for (const severity of ['watch', 'critical'])
    await local('createAlertRule', '', { thresholdValue: 1, severity, ...place });
  await count();
  const raised = (await local('getAlerts')).data.filter(alert => alert.geographyCode === event?.facilityId);
  expect(raised).toMatchObject([{ severity: 'critical' }]);
  await world.close();
});
