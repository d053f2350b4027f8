import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { CATERING_ROUTES, type CateringRoute } from '#areas/catering/services/cateringRoutes';
import { CATERING_MEALS } from '#areas/catering/services/cateringWords';
import { addDays } from '#core/kit/dates';
import { fillPath } from '#core/kit/paths';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Answer = { status: number; code?: string; message?: string; data: Record<string, never> & Fields };
type Fields = Record<string, unknown>;

let world: TestWorld;
let as: (
  who: string,
) => Promise<(route: CateringRoute, ids?: string[], body?: Fields | string) => Promise<Answer>>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  as = async who => {
    const { token } = await world.signIn(who);
    return async (route, ids = [], body = {}) => {
      const [method, path] = CATERING_ROUTES[route];
      const query = typeof body === 'string' ? body : '';
      const answer = await fetch(world.settings.apiBaseUrl + fillPath(path, ...ids) + query, {
        method: method.toUpperCase(),
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        ...(method !== 'get' && { body: JSON.stringify(body) }),
      });
      return { ...(await answer.json()), status: answer.status };
    };
  };
  // Lunch is closed and still to come, whatever the hour is.
  const [settings] = await world.records('ehr', 'catering-settings');
  const mealTimes = ['breakfast', 'lunch', 'dinner'].map(meal => ({
    meal,
    serveAt: '23:59',
    cutoffAt: '00:00',
  }));
  await world.put('ehr', 'catering-settings', [{ ...settings!, mealTimes }]);
});

const NORMAL = { diet: 'normal', recommendedBy: null, confirmed: true, fasting: false };
const fastingNow = { ...NORMAL, fasting: true, fastingFrom: null, fastingUntilMode: 'open' };

async function surgicalWard() {
  const ward = (await world.records('ehr', 'wards')).find(({ name }) => name === 'Surgical Ward')!;
  return String(ward._id);
}

test('a fast after the cut off reaches the count, the labels and whoever approves', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const wardId = await surgicalWard();
  const today = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const lunch = `${today.date}.lunch`;
  const board = () => kitchen('today', [], `?date=${today.date}&meal=lunch`);
  const rowIn = ({ data }: Answer) =>
    (data.wards as unknown as Fields[]).find(row => row.wardId === wardId) as Fields & { totals: Fields };

  const before = await board();
  const { lines } = (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[] };
  const eating = lines.find(line => !line.fasting)!;
  const patientId = String(eating.patientId);
  const saved = await nurse('setDiet', [patientId], fastingNow);
  expect(saved.data.amendments).toMatchObject([{ afterCutoff: true, createdByName: 'Anna Wari' }]);

  const read = { totals: before.data.totals, byWard: before.data.wards as unknown };
  expect(await kitchen('approveCount', [lunch], read)).toMatchObject({ status: 409, code: 'COUNT_CHANGED' });
  const after = await board();
  expect(rowIn(after).totals.meals).toBe(Number(rowIn(before).totals.meals) - 1);
  expect(rowIn(after).fastingBeds).toContainEqual(expect.objectContaining({ patientId, isNew: true }));

  const count = { totals: after.data.totals, byWard: after.data.wards as unknown };
  expect((await nurse('approveCount', [lunch], count)).status).toBe(403);
  expect(await kitchen('markDispatched', [lunch, wardId])).toMatchObject({ code: 'NOT_APPROVED' });
  expect((await kitchen('approveCount', [lunch], count)).status).toBe(200);
  expect((await kitchen('markDispatched', [lunch, wardId])).status).toBe(200);
  expect(await kitchen('markDispatched', [lunch, wardId])).toMatchObject({ code: 'ALREADY_DISPATCHED' });
  // The trays that left stay counted; who must not get one is known as of now.
  const next = String(lines.find(line => !line.fasting && line !== eating)!.patientId);
  await nurse('setDiet', [next], fastingNow);
  const sent = rowIn(await board());
  expect(sent.totals).toEqual(rowIn(after).totals);
  expect(sent.fastingBeds).toContainEqual(expect.objectContaining({ patientId: next }));
  expect((await kitchen('receiveDelivery', [lunch, wardId], { outcome: 'correct' })).status).toBe(403);
  expect((await nurse('receiveDelivery', [lunch, wardId], { outcome: 'issue' })).status).toBe(400);
  expect((await nurse('receiveDelivery', [lunch, wardId], { outcome: 'correct' })).status).toBe(200);
});

test('a ward that signed on paper tells of a fast, too, and a fast that has ended is none', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const wardId = await surgicalWard();
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const statements = await world.records('ehr', 'bed-statements');
  const signed = statements.find(each => each.wardId === wardId && each.date === date)!;
  const paper = { patients: 20, meals: 20, normal: 20, soft: 0, special: 0, fasting: 0, specialByType: {} };
  await world.put('ehr', 'bed-statements', [{ ...signed, status: 'paper', told: null, paper }]);
  const view = async () =>
    (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[]; amendments: Fields[] };
  const patientId = String((await view()).lines.find(line => !line.fasting)!.patientId);
  await nurse('setDiet', [patientId], fastingNow);
  expect((await view()).amendments).toContainEqual(expect.objectContaining({ patientId }));
  const rows = (await kitchen('today', [], `?date=${date}&meal=lunch`)).data.wards as unknown as Fields[];
  expect(rows.find(row => row.wardId === wardId)).toMatchObject({ fastingBeds: expect.anything() });

  const until = { fastingUntilMode: 'time', fastingUntil: new Date(Date.now() - 1000).toISOString() };
  await nurse('setDiet', [patientId], { ...fastingNow, ...until });
  expect((await nurse('dietOf', [patientId])).data).toMatchObject({ fasting: false, diet: 'normal' });
});

test('a count by hand follows who comes and leaves, and has a tray for each known diet', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const ward = (await world.records('ehr', 'wards')).find(({ name }) => name === "Men's Ward")!;
  const lunch = async () => {
    const { wards } = (await kitchen('today', [], `?date=${date}&meal=lunch`)).data as unknown as {
      wards: (Fields & { totals: Record<string, number> })[];
    };
    return wards.find(({ wardId }) => wardId === ward._id)!.totals;
  };
  const linesOf = async (wardId: string) =>
    ((await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[] }).lines;
  const before = await lunch();
  const eats = ({ fasting, diet }: Fields) => !fasting && diet === 'normal';
  const newcomer = (await linesOf(await surgicalWard())).find(eats)!.patientId;
  const stays = await world.records<Fields>('ehr', 'encounters');
  const stay = stays.find(each => each.patientId === newcomer && each.status === 'active')!;
  const bed = { wardId: ward._id, ward: ward.name, bedNumber: 'MEN-99' };
  await world.put('ehr', 'encounters', [{ ...stay, ...bed }] as never);
  const { meals, normal, special } = before as Record<'meals' | 'normal' | 'special', number>;
  expect(await lunch()).toMatchObject({ meals: meals + 1, normal: normal + 1 });
  await nurse('setDiet', [String(newcomer)], {
    ...NORMAL,
    diet: 'special',
    specialDiet: 'Low salt',
    recommendedBy: 'Daniel Okuk',
  });
  expect(await lunch()).toMatchObject({ meals: meals + 1, normal, special: special + 1 });
  await world.put('ehr', 'encounters', [stay] as never);
  const leaver = (await linesOf(String(ward._id))).find(eats)!.patientId;
  const last = stays.find(each => each.patientId === leaver && each.status === 'active')!;
  await world.put('ehr', 'encounters', [{ ...last, status: 'completed' }] as never);
  expect(await lunch()).toMatchObject({ meals: meals - 1, normal: normal - 1 });

  // The form has one name for all special diets of a ward: they are no others than those that are known.
  const [one, other] = (await linesOf(String(ward._id))).filter(eats);
  for (const [line, specialDiet] of [
    [one, 'Renal'],
    [other, 'Low salt'],
  ] as const)
    await nurse('setDiet', [String(line!.patientId)], {
      ...NORMAL,
      diet: 'special',
      specialDiet,
      recommendedBy: 'Daniel Okuk',
    });
  const isSpecial = ({ diet, fasting }: Fields) => diet === 'special' && !fasting;
  const known = (await linesOf(String(ward._id))).filter(isSpecial).length;
  const byHand = { patients: 30, meals: 30, normal: 30 - known, soft: 0, special: known, fasting: 0 };
  const statements = await world.records<Fields>('ehr', 'bed-statements');
  const signed = statements.find(each => each.wardId === ward._id && each.date === date)!;
  const paper = { ...byHand, specialByType: { Renal: known } };
  await world.put('ehr', 'bed-statements', [{ ...signed, told: null, counted: null, paper }] as never);
  const onPaper = await lunch();
  expect(onPaper).toMatchObject({ special: known, specialByType: { 'Low salt': 1 } });
  // Whoever fasts loses the tray that was theirs, and has it back once the fast is over.
  const fasts = { ...NORMAL, diet: 'special', specialDiet: 'Low salt', recommendedBy: 'Daniel Okuk' };
  await nurse('setDiet', [String(other!.patientId)], { ...fastingNow, ...fasts, fasting: true });
  expect(await lunch()).toMatchObject({ special: known - 1, normal: onPaper.normal });
  await nurse('setDiet', [String(other!.patientId)], fasts);
  expect(await lunch()).toEqual(onPaper);
});

test('a count of another day that stands in for a ward feeds whoever fasted then and eats now', async () => {
  const kitchen = await as('catering');
  const { date } = (await kitchen('bootstrap')).data.today as unknown as { date: string };
  const { _id } = (await world.records('ehr', 'wards')).find(({ name }) => name === 'Orthopaedic Ward')!;
  const lunch = async () => {
    const { wards } = (await kitchen('today', [], `?date=${date}&meal=lunch`)).data as unknown as {
      wards: (Fields & { totals: Fields })[];
    };
    return wards.find(({ wardId }) => wardId === _id)!.totals;
  };
  const { meals, normal, fasting } = await lunch();
  const former = (await world.records<Fields>('ehr', 'bed-statements')).find(({ wardId }) => wardId === _id)!;
  const totals = former.totals as unknown as Record<string, Fields>;
  const less = { meals: Number(meals) - 4, normal: Number(normal) - 4, fasting: Number(fasting) + 4 };
  const count = { ...totals.lunch, ...less };
  const put = (fields: object) =>
    world.put('ehr', 'bed-statements', [{ _id: String(former._id), ...fields }]);
  await put({ totals: { ...totals, lunch: count } });
  expect(await lunch()).toMatchObject({ meals, normal, fasting });
  // On paper they may know of fasts that nobody has entered.
  await put({ paper: count });
  expect(await lunch()).toMatchObject(less);
});

test('a ward that had not signed when the count was approved tells at once who has come and what has changed, and once', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const ward = (await world.records('ehr', 'wards')).find(({ name }) => name === 'Orthopaedic Ward')!;
  const wardId = String(ward._id);
  const lunch = `${date}.lunch`;
  const count = (await kitchen('countPreview', [lunch])).data;
  const approved = await kitchen('approveCount', [lunch], {
    totals: count.totals,
    byWard: count.wards as unknown,
  });
  expect(approved.status).toBe(200);
  const view = async () =>
    (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[]; amendments: Fields[] };
  const patientId = String((await view()).lines.find(line => !line.fasting)!.patientId);
  expect((await view()).amendments).toEqual([]);
  await nurse('setDiet', [patientId], fastingNow);
  const others = (await nurse('wardMeals', [await surgicalWard()])).data as unknown as { lines: Fields[] };
  const newcomer = others.lines.find(line => !line.fasting)!.patientId;
  const stay = (await world.records<Fields>('ehr', 'encounters')).find(
    each => each.patientId === newcomer && each.status === 'active',
  )!;
  const bed = { wardId, ward: ward.name, bedNumber: 'OW-99' };
  await world.put('ehr', 'encounters', [{ ...stay, ...bed }] as never);
  const changes = [
    { patientId, meals: ['lunch'], line: { serve: 'none' }, afterCutoff: true },
    { patientId: newcomer, meals: ['lunch'], summary: expect.stringMatching(/^OW-99 .* has come/) },
  ];
  expect((await view()).amendments).toMatchObject(changes);
  const { wards } = (await kitchen('today', [], `?date=${date}&meal=lunch`)).data as unknown as {
    wards: (Fields & { totals: Fields })[];
  };
  const row = wards.find(each => each.wardId === wardId)!;
  expect(row.neededTrays).toBe(Number(row.totals.meals) + 1);
  const { lines } = await view();
  expect((await nurse('signStatement', [wardId, date], { lines, checked: true })).status).toBe(200);
  expect((await view()).amendments).toMatchObject(changes);
});

test('where no nurse covers a bed, whoever treats there is asked for the bed statement', async () => {
  const kitchen = await as('catering');
  const wardId = await surgicalWard();
  const endedAt = new Date().toISOString();
  const nurses = await world.records('ehr', 'nurse-ward-assignments');
  await world.put(
    'ehr',
    'nurse-ward-assignments',
    nurses.map(each => ({ ...each, endedAt })),
  );
  expect(await kitchen('remindWard', [wardId])).toMatchObject({ status: 200 });
  const told = (await world.records('ehr', 'notifications')).filter(
    ({ title }) => title === 'Surgical Ward: bed statement',
  );
  expect(told.length).toBeGreaterThan(0);
});

test('the trolley of a ward that never signed leaves with the trays of who is there', async () => {
  const kitchen = await as('catering');
  const { date } = (await kitchen('bootstrap')).data.today as unknown as { date: string };
  const ward = (await world.records('ehr', 'wards')).find(({ name }) => name === 'Orthopaedic Ward')!;
  const statements = (await world.records('ehr', 'bed-statements')).filter(each => each.wardId === ward._id);
  await world.put(
    'ehr',
    'bed-statements',
    statements.map(({ _id }) => ({ _id, wardId: 'another' })),
  );
  const dinner = `${date}.dinner`;
  const count = (await kitchen('countPreview', [dinner])).data as unknown as {
    totals: Fields;
    wards: Fields[];
  };
  const { totals, neededTrays } = count.wards.find(each => each.wardId === ward._id)!;
  expect(totals).toMatchObject({ meals: 0 });
  expect(neededTrays).toBeGreaterThan(0);
  await kitchen('approveCount', [dinner], { totals: count.totals });
  const sent = await kitchen('markDispatched', [dinner, String(ward._id)]);
  expect(sent.data.sent).toMatchObject({ meals: neededTrays });
});

test('before the kitchen is open to the wards, nothing is signed or fasted for it', async () => {
  const [settings] = await world.records('ehr', 'catering-settings');
  await world.put('ehr', 'catering-settings', [{ ...settings!, liveAt: '' }]);
  const nurse = await as('nurse');
  const wardId = await surgicalWard();
  const { lines } = (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[] };
  expect(await nurse('setDiet', [String(lines[0]!.patientId)], fastingNow)).toMatchObject({
    code: 'NOT_LIVE',
  });
});

test('whoever moves after the statement gets one tray: both wards tell the kitchen', async () => {
  const nurse = await as('nurse');
  const wards = await world.records('ehr', 'wards');
  const [from, to] = ['Surgical Ward', 'Medical Ward'].map(name => wards.find(each => each.name === name)!);
  const amendmentsOf = async (ward: Fields | undefined) =>
    (await nurse('wardMeals', [String(ward?._id)])).data.amendments as unknown as Fields[];
  await Promise.all([amendmentsOf(from), amendmentsOf(to)]);
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.wardId === from?._id && each.status === 'active',
  )!;
  await world.put('ehr', 'encounters', [{ ...stay, wardId: to?._id, ward: to?.name, bedNumber: 'MW-99' }]);
  const { patientId } = stay;
  expect(await amendmentsOf(from)).toContainEqual(expect.objectContaining({ patientId, line: null }));
  expect(await amendmentsOf(to)).toContainEqual(
    expect.objectContaining({ patientId, summary: expect.stringMatching(/^MW-99 .* has come: /) }),
  );
});

test('whoever moves to a ward that had the meal already does not go without it', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const wards = await world.records('ehr', 'wards');
  const [from, to] = ['Surgical Ward', 'Medical Ward'].map(name => wards.find(each => each.name === name)!);
  const lunch = `${date}.lunch`;
  const { totals, wards: byWard } = (await kitchen('countPreview', [lunch])).data;
  await kitchen('approveCount', [lunch], { totals, byWard: byWard as unknown });
  await kitchen('markDispatched', [lunch, String(to?._id)]);
  expect((await nurse('receiveDelivery', [lunch, String(to?._id)], { outcome: 'correct' })).status).toBe(200);
  const view = async () =>
    (await nurse('wardMeals', [String(from?._id)])).data as unknown as Record<
      'lines' | 'amendments',
      Fields[]
    >;
  const [eating, fasting, atHome] = (await view()).lines
    .filter(line => !line.fasting)
    .map(line => line.patientId);
  await nurse('setDiet', [String(fasting)], fastingNow);
  const stays = (await world.records<Fields>('ehr', 'encounters')).filter(each => each.status === 'active');
  const moved = (patientId: unknown, fields: Fields) => ({
    ...stays.find(each => each.patientId === patientId)!,
    ...fields,
  });
  const formerBeds = [{ wardName: from?.name, releasedAt: new Date().toISOString() }];
  const there = { wardId: to?._id, ward: to?.name, formerBeds };
  // Another bed of the same ward takes nobody's lunch away.
  const staying = stays.find(each => each.wardId === to?._id)!;
  const now = new Date().toISOString();
  const bed = { wardName: to?.name, allocatedAt: staying.startedAt, releasedAt: now };
  await world.put('ehr', 'encounters', [
    moved(eating, { ...there, bedNumber: 'MW-98' }),
    moved(fasting, { ...there, bedNumber: 'MW-99' }),
    moved(atHome, { status: 'discharged' }),
    { ...staying, bedSince: now, formerBeds: [bed] },
  ] as never);
  const { amendments } = await view();
  const saidOf = (patientId: unknown) => amendments.findLast(each => each.patientId === patientId)?.summary;
  expect(saidOf(eating)).toMatch(/is in MW-98, Medical Ward, now, .*take the tray there/);
  const { wards: rows } = (await kitchen('today', [], `?date=${date}&meal=lunch`)).data as unknown as {
    wards: { wardId: string; amendments: Fields[] }[];
  };
  const changes = rows.find(({ wardId }) => wardId === from?._id)!.amendments;
  const following = changes.filter(({ follows }) => follows);
  expect(following).toMatchObject([{ patientId: eating, follows: { place: 'MW-98, Medical Ward' } }]);
  expect(saidOf(fasting)).toMatch(/has left the ward: no tray$/);
  expect(saidOf(atHome)).toMatch(/has left the ward: no tray$/);
  const { lines } = (await nurse('wardMeals', [String(to?._id)])).data as unknown as { lines: Fields[] };
  const missing = lines.filter(({ checks }) =>
    (checks as Fields[]).some(({ meal, missed }) => meal === 'lunch' && missed),
  );
  expect(missing.map(({ patientId }) => patientId).sort()).toEqual([eating, fasting].sort());
});

test('what a nurse notes for the kitchen is told like a diet, and stands on the tray', async () => {
  const nurse = await as('nurse');
  const wardId = await surgicalWard();
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const { lines } = (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[] };
  const { patientId } = lines.find(line => !line.fasting && line.diet === 'normal')!;
  const saved = await nurse('setDiet', [String(patientId)], { ...NORMAL, note: 'Pureed only, chokes' });
  expect(saved.data.amendments).toMatchObject([
    { afterCutoff: true, summary: expect.stringContaining('normal tray, “Pureed only, chokes” (before: ') },
  ]);
  const { token } = await world.signIn('catering');
  const labels = await fetch(
    `${world.settings.apiBaseUrl}${fillPath(CATERING_ROUTES.reportCsv[1], 'tray-labels')}?date=${date}&meal=lunch&wardId=${wardId}`,
    { headers: { authorization: `Bearer ${token}` } },
  );
  expect(await labels.text()).toContain('Pureed only, chokes');
});

test('the label of a safe meal says first what it is without', async () => {
  const { date } = (await (await as('catering'))('bootstrap')).data.today as unknown as { date: string };
  const { token } = await world.signIn('catering');
  const labels = await fetch(
    `${world.settings.apiBaseUrl}${fillPath(CATERING_ROUTES.reportCsv[1], 'tray-labels')}?date=${date}&meal=lunch`,
    { headers: { authorization: `Bearer ${token}` } },
  );
  expect(await labels.text()).toMatch(/SAFE MEAL,"?no peanut/);
});

test('whoever still waits for an operation after its time, or lies on the table, is not taken for somebody who may eat', async () => {
  const nurse = await as('nurse');
  const wardId = await surgicalWard();
  const lines = async () => (await nurse('wardMeals', [wardId])).data.lines as unknown as Fields[];
  const { patientId } = (await lines()).find(({ fasting }) => !fasting)!;
  const planned = (await world.records('ehr', 'theatre-bookings')).filter(
    each => each.patientId === patientId,
  );
  const scheduledStart = new Date(Date.now() - 3_600_000).toISOString();
  const late = { _id: 'late', patientId, status: 'confirmed', scheduledStart, nursingStaff: [] };
  const cancelled = planned.map(each => ({ ...each, status: 'cancelled' }));
  await world.put('ehr', 'theatre-bookings', cancelled);
  for (const status of ['confirmed', 'in_progress']) {
    await world.put('ehr', 'theatre-bookings', [{ ...late, status, actualStartTime: scheduledStart }]);
    expect((await lines()).find(each => each.patientId === patientId)).toMatchObject({
      theatreNeedsFasting: true,
    });
  }
});

test('who waits for a bed gets a tray of their ward, and whoever carries it reads what to do there', async () => {
  const kitchen = await as('catering');
  const wardId = await surgicalWard();
  const { date } = (await kitchen('bootstrap')).data.today as unknown as { date: string };
  const row = async () => {
    const { data } = await kitchen('today', [], `?date=${date}&meal=lunch`);
    return (data.wards as unknown as (Fields & { notes: string[] })[]).find(each => each.wardId === wardId)!;
  };
  await row();
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.wardId === wardId && each.status === 'active',
  )!;
  const { patientId } = stay;
  const patientNotes = 'TB. Airborne precautions';
  await world.put('ehr', 'encounters', [{ ...stay, bedId: null, bedNumber: null, patientNotes }]);
  const { lastName } = (await world.records('ehr', 'patients')).find(({ _id }) => _id === patientId)!;
  const { notes, amendments } = await row();
  expect(notes).toContain(`Airborne precautions: No bed (${lastName})`);
  expect(amendments).toContainEqual(
    expect.objectContaining({
      patientId,
      summary: expect.stringContaining('is without a bed now'),
    }),
  );
});

test('an allergen that is added to a live dish takes the tray from whoever is allergic to it', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const wardId = await surgicalWard();
  const view = async () =>
    (await nurse('wardMeals', [wardId])).data as unknown as { lines: Fields[] } & Fields;
  const { lines } = await view();
  const patientId = String(lines.find(line => !line.fasting)!.patientId);
  const patient = (await world.records('ehr', 'patients')).find(({ _id }) => _id === patientId)!;
  // It was told when they came without papers, and got a record of their own.
  await world.put('ehr', 'patients', [
    { ...patient, allergies: [], voterId: 'V99' },
    { _id: 'older', allergies: ['Sesame'], voterId: 'V 9-9' },
  ]);
  await view();
  const { date } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const dayIndex = (new Date(`${date}T12:00:00Z`).getUTCDay() + 6) % 7;
  const dish = (await world.records('ehr', 'menu-items')).findLast(
    each => each.weekStart && each.dayIndex === dayIndex && each.meal === 'lunch' && each.diet === 'normal',
  )!;
  const fields = { days: [dayIndex], meal: 'lunch', diet: 'normal', dish: dish.dish, allergens: ['Sesame'] };
  expect((await nurse('updateMenuItem', [String(dish._id)], fields)).status).toBe(403);
  expect((await kitchen('updateMenuItem', [String(dish._id)], fields)).status).toBe(200);
  expect((await view()).amendments).toContainEqual(
    expect.objectContaining({ patientId, summary: expect.stringContaining('safe meal without sesame') }),
  );
});

test('stock is corrected with a reason and the supervisor’s word, never by a negative delivery', async () => {
  const [supervisor, nurse] = [await as('catering'), await as('nurse')];
  const { items } = (await supervisor('stockItems')).data as unknown as { items: Fields[] };
  const item = items.find(({ name }) => name === 'Flour')!;
  const { date } = (await supervisor('bootstrap')).data.today as unknown as { date: string };
  const move = (body: Fields) => supervisor('recordMovement', [String(item._id)], { date, ...body });
  expect((await move({ type: 'received', quantity: -2 })).status).toBe(400);
  expect((await move({ type: 'issued', quantity: 400 })).code).toBe('NOT_ENOUGH_STOCK');
  expect((await move({ type: 'adjusted', quantity: -1 })).status).toBe(400);
  expect((await move({ type: 'adjusted', quantity: -1, reason: 'Weevils' })).data.balanceAfter).toBe(
    Number(item.balance) - 1,
  );
  expect((await nurse('stockItems')).status).toBe(403);
  const [order] = (await supervisor('requisitions')).data as unknown as { _id: string; items: Fields[] }[];
  await move({ type: 'received', quantity: 6, requisitionId: order!._id });
  // Booked today for an earlier day: its place on the card is that day, and the last balance is what is there.
  const before = new Date(Date.parse(`${date}T12:00:00Z`) - 5 * 86_400_000).toISOString().slice(0, 10);
  await move({ type: 'received', quantity: 2, date: before });
  const { movements } = (await supervisor('movements', [String(item._id)])).data as unknown as {
    movements: { date: string; balanceAfter: number }[];
  };
  expect(movements.map(each => each.date)).toEqual(movements.map(each => each.date).sort());
  expect(movements.at(-1)?.balanceAfter).toBe(Number(item.balance) - 1 + 6 + 2);
  const orders = (await supervisor('requisitions')).data as unknown as Fields[];
  expect(orders.find(({ _id }) => _id === order!._id)).toMatchObject({ status: 'part_received' });

  // What has come of an order that is still open, and is low once more, is asked for again.
  const itemId = String(item._id);
  const suggested = async (received: number) => {
    const items = [{ itemId, name: 'Flour', quantity: 6, received }];
    await world.put('ehr', 'catering-requisitions', [{ _id: order!._id, status: 'part_received', items }]);
    const { items: found } = (await supervisor('suggestedRequisition')).data as unknown as {
      items: Fields[];
    };
    return found.some(each => each.itemId === itemId);
  };
  await world.put('ehr', 'catering-stock', [{ _id: itemId, balance: 0, reorderLevel: 2 }]);
  expect([await suggested(5), await suggested(6)]).toEqual([false, true]);

  // The last of an open bag can be used up.
  await world.put('ehr', 'catering-stock', [{ _id: itemId, balance: 0.3 }]);
  await move({ type: 'issued', quantity: 0.1 });
  expect((await move({ type: 'issued', quantity: 0.2 })).data.balanceAfter).toBe(0);
});

test('a dinner that nobody has signed for by midnight can be signed for until breakfast leaves', async () => {
  const [kitchen, nurse] = [await as('catering'), await as('nurse')];
  const wardId = await surgicalWard();
  const { date: today } = (await nurse('bootstrap')).data.today as unknown as { date: string };
  const [settings] = await world.records('ehr', 'catering-settings');
  const of = (date: string, meal: string) => ({
    _id: `${wardId}.${date}.${meal}`,
    date,
    wardId,
    meal,
    facilityId: settings!.facilityId,
    dispatchedAt: new Date().toISOString(),
  });
  const date = addDays(today, -1);
  await world.put('ehr', 'meal-deliveries', [
    ...CATERING_MEALS.map(meal => ({ ...of(today, meal), dispatchedAt: null })),
    { ...of(date, 'dinner'), receivedAt: undefined },
  ]);
  const late = async () => [
    (await nurse('wardMeals', [wardId])).data.lateTrolleys,
    (await kitchen('today', [], `?date=${today}`)).data.lateTrolleys,
  ];
  expect(await late()).toMatchObject([[{ date, meal: 'dinner' }], [{ wardId, wardName: 'Surgical Ward' }]]);
  await world.put('ehr', 'meal-deliveries', [of(today, 'breakfast')]);
  expect(await late()).toEqual([[], []]);
  await world.put('ehr', 'meal-deliveries', [{ ...of(today, 'breakfast'), dispatchedAt: null }]);
  await nurse('receiveDelivery', [`${date}.dinner`, wardId], { outcome: 'correct' });
  expect(await late()).toEqual([[], []]);
});

test('a receipt on paper of after midnight belongs to the night in which the trolley came', async () => {
  const kitchen = await as('catering');
  const wardId = await surgicalWard();
  const [settings] = await world.records('ehr', 'catering-settings');
  await world.put('ehr', 'catering-settings', [{ ...settings!, timeZone: 'UTC' }]);
  const sent = (date: string) => ({
    _id: `${wardId}.${date}.dinner`,
    date,
    wardId,
    meal: 'dinner',
    facilityId: settings!.facilityId,
    dispatchedAt: `${date}T18:10:30.000Z`,
  });
  await world.put('ehr', 'meal-deliveries', [sent('2024-02-28'), sent('2024-03-04')]);
  const signed = async (date: string, time: string) => {
    const receipt = { receivedByName: 'Helen Sios', time, outcome: 'correct' };
    return (await kitchen('paperReceipt', [`${date}.dinner`, wardId], receipt)).data.receivedAt;
  };
  expect(await signed('2024-02-28', '00:10')).toBe('2024-02-29T00:10:00.000Z');
  // The clock of the ward is slow.
  expect(await signed('2024-03-04', '18:08')).toBe('2024-03-04T18:08:00.000Z');
});

test('meals of a kitchen that has chosen no time zone go by the hospital’s clock, not by that of whoever asks', async () => {
  const kitchen = await as('catering');
  const [settings] = await world.records('ehr', 'catering-settings');
  const _id = String(settings!.facilityId ?? settings!._id);
  await world.put('ehr', 'roster-settings', [{ _id, timezone: 'Pacific/Marquesas' }]);
  expect((await kitchen('bootstrap')).data).toMatchObject({ settings: { timeZone: 'Pacific/Marquesas' } });
});
