/*
 * Plays the surveillance server through real requests against a sample world, with several people
 * signed in at once. The first test follows one measles outbreak from its first report through
 * growth, resolution and a late case. The second covers the steps of an alert, its notifications,
 * and the rules with their suppression. The steps within a test build on each other, so their
 * order matters, and each test opens and closes a world of its own.
 */
import { expect, test } from 'vitest';
import { routeOf, type SurveillanceCall } from '#areas/surveillance/services/surveillanceRoutes';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

/**
 * Some routes answer with one object and others with a list, so data can be read both ways without
 * a cast.
 */
type Answer = { status: number; data: Record<string, unknown> & Record<string, unknown>[] };

/**
 * The UTC date so many days ago: day() is today and day(3) is three days back.
 */
const day = (back = 0) => new Date(Date.now() - back * 86_400_000).toISOString().slice(0, 10);
/** Somebody at the surveillance server, and what they ask it. */
const at = async (world: TestWorld, name: string) => {
  // Signs in once and returns a function that reuses the token. That function does not throw on a
  // refusal but hands back the status, so that a test can expect a 403 or 409.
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

// Everybody who may see the outbreak must get the very same alert, and a district without cases
// must get none.
test('an outbreak in one district is told to all who see it, on its first day, and grows', async () => {
  const world = await openWorld({ sample: true });
  const [neighbour] = (await world.records('ehr', 'accounts')).filter(
    each => each.username === 'epidemiologist',
  );
  // Narrows this account to one district before it signs in below, so that it can stand for
  // somebody outside the outbreak.
  await world.put('ehr', 'accounts', [{ _id: neighbour!._id, geoLevel: 'district', geoCodes: ['MPM'] }]);
  const [officer, region, hospital, elsewhere] = [
    await at(world, 'surveillance'),
    await at(world, 'momase'),
    await at(world, 'reporter'),
    await at(world, 'epidemiologist'),
  ];
  const district = await at(world, 'morobe');
  const [clinic] = (await district('getFacilityLookup')).data.filter(each => each.facilityType === 'clinic');
  // Reports fever with rash from the Morobe clinic. Each call is a new event, so calls for the
  // same day add up.
  const send = async (eventDate: string, cases: number) => {
    const tally = { programCode: 'GP_CAPTURE', indicatorCode: 'GP_DAILY_TALLY', facilityId: clinic!.id };
    const tallies = { 'Fever and Rash': cases };
    const sent = await district('createGpQuickCapture', '', {
      ...tally,
      eventDate,
      tallies,
      countValue: cases,
    });
    expect(sent.status).toBe(201);
  };
  // The server gives the newest alert first, and the expectations on lists below rely on that
  // order.
  const alertsOf = async (who: typeof officer, eventDate: string) =>
    (await who('getAlerts')).data.filter(
      each => each.indicatorCode === 'MEASLES' && each.observedDate === eventDate,
    );
  const [today, before] = [day(), day(3)];
  const [event] = (await officer('getEvents')).data;
  const highlands = { districtCode: 'EHG', regionCode: 'HIGHLANDS', indicatorCode: 'MEASLES', countValue: 1 };
  // Put in place before the first report: with measles in a second region the alert covers the
  // country (PG), which the refusal to the regional officer below depends on.
  await world.put('surveillance', 'events', [
    { ...event, ...highlands, _id: 'elsewhere', id: undefined, eventDate: today },
  ]);

  await send(today, 42);
  const [alert] = await alertsOf(officer, today);
  expect(alert).toMatchObject({ status: 'new', geographyCode: 'PG', severity: 'critical' });
  expect(alert!.description).toMatch(/42 in Morobe/);
  for (const who of [district, region, hospital]) expect(await alertsOf(who, today)).toEqual([alert]);
  expect(await alertsOf(elsewhere, today)).toEqual([]);

  // Another district has a case, too: nobody settles the outbreak for both.
  expect((await region('resolveAlert', String(alert!._id), {})).status).toBe(403);

  // Five more cases raise the same alert, with the same _id, by five instead of opening a second
  // one.
  await send(today, 5);
  const grown = Number(alert!.observedValue) + 5;
  expect(await alertsOf(officer, today)).toMatchObject([{ _id: alert!._id, observedValue: grown }]);
  await officer('resolveAlert', String(alert!._id), {});
  // Evaluating again without new cases must not bring a resolved alert back.
  await officer('evaluateAlerts', '', {});
  expect(await alertsOf(officer, today)).toHaveLength(1);
  // One further case opens a new alert with the full count, while the resolved one keeps the
  // number it was closed with.
  await send(today, 1);
  expect(await alertsOf(officer, today)).toMatchObject([
    { status: 'new', observedValue: grown + 1 },
    { status: 'resolved', observedValue: grown },
  ]);

  // One case is enough, and late is better than never.
  const known = (await alertsOf(officer, before)).length;
  await send(before, 1);
  expect(known).toBe(0);
  expect(await alertsOf(hospital, before)).toHaveLength(1);
  await world.close();
});

test('alerts go forward once, rules fire once, and nobody decides beyond their area', async () => {
  const world = await openWorld({ sample: true });
  const as = (name: string) => at(world, name);
  const [officer, local, reporter] = [await as('surveillance'), await as('morobe'), await as('reporter')];

  const alert = (await officer('getAlerts')).data.find(({ status }) => status === 'new');
  const id = String(alert?._id);
  expect((await reporter('acknowledgeAlert', id, {})).status).toBe(403);
  // Goes from new straight to investigating, leaving out the acknowledgement. Acknowledging
  // afterwards would be a step back and is refused with 409.
  expect((await officer('investigateAlert', id, {})).data).toMatchObject({ status: 'investigating' });
  expect((await officer('acknowledgeAlert', id, {})).status).toBe(409);

  // Others hear of it all the same, once, and again when it has doubled.
  const other = await as('epidemiologist');
  // Matches by the start of the id, since a notification's id may carry more than the alert's.
  // Only unread ones count as news.
  const isNews = async () =>
    (await other('getNotifications')).data.some(each => String(each.id).startsWith(id) && !each.isRead);
  expect(await isNews()).toBe(true);
  await other('markNotificationsRead', '', { ids: [id] });
  // Looking at the list after reading must not turn the alert into news again.
  await other('getAlerts');
  expect(await isNews()).toBe(false);
  // Raised at 4 and now at 9, the alert has passed the double, 8, and is news once more.
  await world.put('surveillance', 'alerts', [{ _id: id, raisedValue: 4, observedValue: 9 }]);
  expect(await isNews()).toBe(true);

  const rule = { geographyLevel: 'country', severity: 'watch', thresholdValue: 1 };
  const indicatorId = (await officer('listIndicators')).data.find(({ code }) => code === 'NCD')?._id;
  // The same rule is refused to the district's officer, because it watches the whole country.
  expect((await local('createAlertRule', '', { ...rule, indicatorId })).status).toBe(403);
  const made = await officer('createAlertRule', '', { ...rule, indicatorId, suppressionEnabled: true });
  const count = async () => (await officer('evaluateAlerts', '', {})).data.alertsGenerated;
  // The first run clears what the sample's rules still have to raise. The 0 after it then shows
  // that the suppressed rule stays silent.
  await count();
  expect(await count()).toBe(0);
  await officer('updateAlertRule', String(made.data._id), { suppressionEnabled: false });
  // With suppression off the rule fires once for the same cases, and the next run finds nothing
  // new.
  expect([await count(), await count()]).toEqual([1, 0]);

  // A mild rule keeps no grave alert back, and the district hears of its single facilities.
  const [event] = (await local('getEvents')).data;
  const cases = { _id: 'cases of yesterday', indicatorCode: 'NCD', eventDate: day(1), countValue: 9 };
  await world.put('surveillance', 'events', [{ ...event, id: undefined, ...cases }]);
  const place = { geographyLevel: 'facility', geographyCode: event?.facilityId, indicatorId };
  // The mild rule is made first and must not use up the day: for one facility and date only the
  // critical alert is expected in the list.
  for (const severity of ['watch', 'critical'])
    await local('createAlertRule', '', { thresholdValue: 1, severity, ...place });
  await count();
  const raised = (await local('getAlerts')).data.filter(
    alert => alert.geographyCode === event?.facilityId && alert.observedDate === day(1),
  );
  expect(raised).toMatchObject([{ severity: 'critical' }]);
  await world.close();
});
