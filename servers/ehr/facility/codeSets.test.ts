import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';
import { HUB_KEY } from '#servers/sample/codeSets';
import { harbour, hilltop } from '#servers/sample/facilities';

async function codeSets() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => void (await world.close()));
  const person = async (as: string) => {
    const { token } = await world.signIn(as);
    return async <Data = Fields>(method: string, path: string, body?: object) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
      const answer = await fetch(world.settings.apiBaseUrl + path, {
        method,
        headers,
        body: JSON.stringify(body),
      });
      const told = (await answer.json()) as { data: Data; code?: string; total?: number };
      return { status: answer.status, ...told };
    };
  };
  const keeper = await person('library');
  const { data } = await keeper<{ _id: string; key: string; version: string }[]>('GET', '/code-sets');
  const idOf = (key: string, version: string) =>
    data.find(each => each.key === key && each.version === version)?._id;
  const [draft, former] = [idOf('PNG_MORBIDITY', '3'), idOf('PNG_MORBIDITY', '2')];
  return { world, keeper, person, draft, former, samoan: idOf('SAMOA_NATIONAL', '5') };
}

const ROWS = [
  { code: '200', display: 'Heat stroke', range: 'T67' },
  { code: '201', display: 'Frostbite', range: 'T33-T35' },
];

test('a sheet comes in whole or not at all, into drafts only and by whoever governs the country', async () => {
  const { keeper, person, draft, former, samoan } = await codeSets();
  const into = (id: string | undefined, rows: object[], dryRun = false) =>
    keeper('POST', `/code-sets/${id}/import`, { rows, dryRun });
  const wrong = [...ROWS, { code: '200', display: 'Twice' }, { code: '202' }];
  expect((await into(draft, wrong, true)).data).toMatchObject({
    rows: 4,
    validRows: 2,
    errors: [{ row: 4, message: 'The same code as in row 2' }, { row: 5 }],
  });
  expect(await into(draft, wrong)).toMatchObject({ status: 422, errors: [{ row: 4 }, { row: 5 }] });
  const many = async () => (await keeper('GET', `/code-sets/${draft}/entries?limit=1`)).total ?? 0;
  const before = await many();
  expect((await into(draft, ROWS)).data).toMatchObject({ inserted: 2, updated: 0 });
  expect((await into(draft, ROWS)).data).toMatchObject({ inserted: 0, updated: 2 });
  expect(await many()).toBe(before + 2);
  expect((await into(former, ROWS)).status).toBe(409);

  const hospital = await person('admin');
  expect((await hospital('POST', `/code-sets/${draft}/import`, { rows: ROWS })).status).toBe(403);
  const regional = await person('platform2');
  expect((await regional('PATCH', `/code-sets/${samoan}`, { name: 'Samoa' })).status).toBe(200);
  const hub = (await keeper<{ _id: string; isHub?: boolean }[]>('GET', '/code-sets')).data.find(
    each => each.isHub,
  );
  expect((await regional('PATCH', `/code-sets/${hub?._id}`, { name: 'Ours' })).status).toBe(403);
});

test('what somebody has decided about a mapping outlives a new crosswalk; only approved ones count', async () => {
  const { keeper, draft } = await codeSets();
  const waiting = async () =>
    (
      await keeper<{ _id: string; fromCode: string }[]>(
        'GET',
        `/code-sets/crosswalks/review?codeSetId=${draft}&reviewStatus=pending_review&limit=500`,
      )
    ).data;
  const [first, second] = await waiting();
  await keeper('PATCH', `/code-sets/crosswalks/${first?._id}`, { reviewStatus: 'approved' });
  await keeper('PATCH', `/code-sets/crosswalks/${second?._id}`, { reviewStatus: 'rejected', notes: 'No' });
  const left = (await waiting()).length;
  const coverage = async () => (await keeper('GET', `/code-sets/${draft}/coverage`)).data;
  const before = await coverage();
  await keeper('POST', `/code-sets/${draft}/crosswalks/rebuild`, {});
  expect((await waiting()).length).toBe(left);
  expect(await coverage()).toEqual(before);
  expect((before.unmapped as Fields[]).map(({ code }) => code)).toContain(second?.fromCode);
});

test('facilities follow their country until they choose; what it requires stays their reporting list', async () => {
  const { keeper, person } = await codeSets();
  const hospital = await person('admin');
  const own = '/code-set-settings/facility';
  expect((await hospital('GET', own)).data).toMatchObject({ source: 'platform', reportingLocked: false });
  const row = (codeSetKey: string, more: object = {}) => ({
    codeSetKey,
    isEnabled: true,
    showInPicker: true,
    searchPriority: 10,
    ...more,
  });
  const country = { isPrimary: true, isReportingSet: true, reportingMandatory: true };
  const defaults = '/code-set-settings/countries/PG';
  expect((await keeper('PUT', defaults, { sets: [row('SAMOA_NATIONAL', country)] })).status).toBe(422);
  await keeper('PUT', defaults, { sets: [row('PNG_MORBIDITY', country)] });
  expect((await hospital('GET', own)).data).toMatchObject({ source: 'country', reportingLocked: true });
  const search = async (q: string) =>
    (await hospital<{ items: { codes: Fields[] }[] }>('GET', `/diagnosis-codes/search?q=${q}`)).data.items;
  expect((await search('sugar'))[0]?.codes[0]).toMatchObject({ code: '052', codeSetKey: 'PNG_MORBIDITY' });

  const hubOnly = { sets: [row(HUB_KEY, { isPrimary: true })] };
  expect(await hospital('PUT', own, hubOnly)).toMatchObject({ status: 422, code: 'REPORTING_REQUIRED' });
  const chosen = (await hospital('PUT', own, { preset: 'global' })).data;
  expect(chosen).toMatchObject({ source: 'facility', preset: 'global' });
  expect((chosen.sets as Fields[]).find(each => each.codeSetKey === 'PNG_MORBIDITY')).toMatchObject({
    isReportingSet: true,
    locked: true,
  });
  expect((await (await person('frontdesk'))('GET', own)).status).toBe(403);
});

test('what is picked from a country’s list counts under ICD-10, and under its own code', async () => {
  const { world, person } = await codeSets();
  const hospital = await person('admin');
  await hospital('PUT', '/code-set-settings/facility', { preset: 'national' });
  const doctor = await person('doctor');
  const [patient] = (await doctor<{ _id: string }[]>('GET', '/patients?limit=1')).data;
  const save = async (icdCode: string, diagnosisText: string) => {
    const diagnoses = [{ diagnosisText, icdCode, codeSetKey: 'PNG_MORBIDITY' }];
    const path = '/outpatient/visits/create-visit/new';
    const { data } = await doctor('POST', path, { patientId: patient?._id, diagnoses });
    return (await world.records<Fields>('ehr', 'encounters')).find(each => each._id === data._id);
  };
  for (const [picked, name, code] of [
    ['032', 'Malaria, other', 'B54'],
    ['032', 'Plasmodium vivax malaria without complication', 'B51.9'],
    // Nobody gets a disease that was not meant: it is the stretch that stands for them all.
    ['005', 'Diarrhoea', 'A02-A09'],
    ['030', 'HIV disease', 'B20-B24'],
  ] as const)
    expect(await save(picked, name)).toMatchObject({
      icdCode: code,
      pickedCode: { codeSetKey: 'PNG_MORBIDITY', code: picked },
    });
});

test('a stay counts under the diagnosis with which somebody leaves, once that has a code', async () => {
  const { world, person } = await codeSets();
  const doctor = await person('doctor');
  const stays = (await world.records<Fields>('ehr', 'encounters')).filter(
    each => each.type === 'IPD' && each.status === 'active' && each.facilityId === harbour._id,
  );
  const leave = async (stay: Fields | undefined, said: object) => {
    const body = { dischargeOutcome: 'discharged', ...said };
    const path = `/inpatient/admissions/${stay?._id}/discharge`;
    expect(await doctor('PATCH', path, body)).toMatchObject({ data: said });
    return (await world.records<Fields>('ehr', 'encounters')).find(each => each._id === stay?._id);
  };
  const [first, second] = stays;
  const coded = { finalDiagnosis: 'Dengue fever', finalDiagnosisCode: 'A90' };
  expect(await leave(first, coded)).toMatchObject({
    diagnosis: 'Dengue fever',
    icdCode: 'A90',
    provisionalDiagnosis: first?.diagnosis,
  });
  expect(await leave(second, { finalDiagnosis: 'Much better' })).toMatchObject({
    diagnosis: second?.diagnosis,
    icdCode: second?.icdCode,
  });
});

test('past records get their codes in batches, each once', async () => {
  const { person } = await codeSets();
  const hospital = await person('admin');
  const own = '/code-set-settings/facility';
  expect((await hospital('POST', `${own}/backfill`, {})).status).toBe(409);
  await hospital('PUT', own, { preset: 'national' });
  const total = async () =>
    ((await hospital('GET', `${own}/backfill`)).data.pending as Fields).total as number;
  const before = await total();
  expect(before).toBeGreaterThan(100);
  const first = (await hospital('POST', `${own}/backfill`, { limit: 100 })).data;
  expect(first).toMatchObject({ coded: 100, done: false });
  expect(await total()).toBe(before - 100);
  const { cursor } = first;
  const rest = (await hospital('POST', `${own}/backfill`, { cursor, limit: 1000 })).data;
  expect(rest.coded).toBe(Math.min(1000, before - 100));
});

test('facilities stay on their version until they are moved, and a list in use is not retired', async () => {
  const { keeper, person, draft, former } = await codeSets();
  const hospital = await person('admin');
  await hospital('PUT', '/code-set-settings/facility', { preset: 'national' });
  expect(await keeper('POST', `/code-sets/${former}/retire`, {})).toMatchObject({ code: 'CODE_SET_IN_USE' });
  await keeper('POST', `/code-sets/${draft}/activate`, {});
  const version = async () =>
    ((await hospital('GET', '/code-set-settings/facility/effective')).data.sets as Fields[])[0]?.codeSetId;
  expect(await version()).toBe(former);
  const move = (facilityIds: string[]) =>
    keeper('POST', '/code-sets/migrate', { fromSetId: former, toSetId: draft, facilityIds });
  expect((await move([harbour._id, 'nobody'])).status).toBe(422);
  expect((await move([harbour._id, hilltop._id])).data).toEqual({ migrated: 2 });
  expect(await version()).toBe(draft);
  expect((await keeper('POST', `/code-sets/${former}/retire`, {})).status).toBe(200);
});

test('a file for DHIS2 counts one hospital as one unit, and goes to a public server only', async () => {
  const { keeper, person, former } = await codeSets();
  const save = (dhis2Url: string) => keeper('PUT', '/dhis2/config', { dhis2Url, orgUnitId: 'HGH"1' });
  for (const address of [
    'http://dhis2.example.org',
    'https://127.0.0.1/api',
    'https://me:pw@dhis2.example.org',
  ])
    expect((await save(address)).status).toBe(400);
  expect((await save('https://dhis2.example.org/api')).status).toBe(200);
  const period = new Date().toISOString().slice(0, 7).replace('-', '');
  const ask = (more: object = {}) =>
    keeper('POST', '/code-sets/dhis2/adx-export', { codeSetId: former, period, ...more });
  expect((await ask()).data).toEqual({ message: expect.stringContaining('mapped') });
  const mappings = [{ icdCode: '032', dataElementUid: 'MAL' }];
  await keeper('PUT', `/code-sets/${former}/dhis2-mappings`, { mappings });
  const { adx } = (await ask()).data;
  expect(adx).toContain('orgUnit="HGH&quot;1"');
  expect(adx).toMatch(/dataElement="MAL" value="\d+"/);
  expect((await ask({ period: '209901' })).status).toBe(422);
  // Who works in no hospital has no figures of one.
  const elsewhere = await person('platform');
  const wanted = { codeSetId: former, period, orgUnitId: 'HGH"1' };
  expect((await elsewhere('POST', '/code-sets/dhis2/adx-export', wanted)).status).toBe(422);
});

test('one code is found among 15,000', async () => {
  const { world, keeper, draft } = await codeSets();
  const rows = Array.from({ length: 15_000 }, (_, at) => ({
    _id: `c${at}`,
    codeSetId: draft,
    code: `X${at}`,
    display: `Diagnosis number ${at}`,
  }));
  await world.put('ehr', 'code-set-entries', rows);
  expect(
    (await keeper('GET', `/code-sets/${draft}/entries?search=number+14993&limit=50`)).data,
  ).toMatchObject([{ code: 'X14993' }]);
});
