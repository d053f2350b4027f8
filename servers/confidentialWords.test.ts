import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Fields, type Row, Table } from './kit/table';
import { openWorld, type TestWorld } from './kit/testWorld';
import { type RunningServers, serverRoutes, startServers } from './main';
import { harbour } from './sample/facilities';

const SECRET = 'HIV Q7';
const TELLING = /(diagnosis|reason\w*|complaint|indication|notes?|(test|medication|drug)Name|description)$/i;

/** The same record, with HIV wherever somebody writes what a patient has, takes or was tested for. */
function telling(value: unknown, name = ''): unknown {
  if (Array.isArray(value)) return value.map(each => telling(each, name));
  if (typeof value === 'object' && value !== null)
    return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, telling(each, key)]));
  return typeof value === 'string' && value && TELLING.test(name) ? SECRET : value;
}

let servers: RunningServers;
let world: TestWorld;
const { get, having, all } = Table.prototype;

// Its own servers: the test looks on in which tables they search.
beforeAll(async () => {
  servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
  world = await openWorld({ sample: true });
});
afterAll(async () => {
  Object.assign(Table.prototype, { get, having, all });
  await servers.close();
});

test('who treats nobody reads nowhere that somebody has HIV, whatever they ask for', async () => {
  const { user } = await world.signIn('frontdesk');
  const roles = ['receptionist', 'billing officer', 'catering supervisor', 'maintenance supervisor'];
  await world.put('ehr', 'accounts', [{ _id: user.id, roles }]);
  const { token } = await world.signIn('frontdesk');

  const tables = new Set<Table>();
  let searched = new Map<string, [table: Table, field: string]>();
  const note = (table: Table, field: string, value: unknown) => {
    tables.add(table);
    if (value === 'nothing') searched.set(`${table.name} ${field}`, [table, field]);
  };
  Table.prototype.get = function (id) {
    note(this as never, '_id', id);
    return get.call(this, id) as never;
  };
  Table.prototype.having = function (field, value) {
    note(this as never, field, value);
    return having.call(this, field, value);
  };
  Table.prototype.all = function () {
    tables.add(this as never);
    return all.call(this) as never;
  };

  const { apiBaseUrl: ehr, lisApiBaseUrl: lis, pacsApiBaseUrl: pacs } = world.settings;
  const bases: Record<string, string> = { ehr, lis, pacs };
  const ask = async (server: string, path: string) => {
    const answer = await fetch(bases[server] + path, { headers: { authorization: `Bearer ${token}` } });
    return answer.ok ? answer.text() : '';
  };
  const withId = (path: string, id: string) =>
    path.replace(/:\w+/, encodeURIComponent(id)).replace(/:\w+/g, 'another');
  const routes = (await serverRoutes()).filter(
    ({ method, server, who }) => method === 'GET' && bases[server] && who !== 'anybody',
  );
  const lookedUp = new Map<(typeof routes)[number], typeof searched>();
  for (const route of routes) {
    searched = new Map();
    await ask(route.server, withId(route.path, 'nothing'));
    lookedUp.set(route, searched);
  }

  const records = [...tables].flatMap(table => all.call(table) as Row[]);
  const counts = new Map<unknown, number>();
  for (const { patientId, facilityId } of records)
    if (facilityId === harbour._id) counts.set(patientId, (counts.get(patientId) ?? 0) + 1);
  counts.delete(undefined);
  const [known] = [...counts].sort((a, b) => b[1] - a[1]).map(([id]) => String(id));
  for (const table of tables)
    for (const row of all.call(table) as Row[])
      if (row.patientId === known) table.update(row._id, telling(row) as Fields);

  const open = new Set<string>();
  let read = 0;
  for (const [{ server, path }, places] of lookedUp) {
    const ids = [...places.values()].flatMap(([table, field]) => {
      const own = (all.call(table) as Row[]).filter(row => (row.patientId ?? row._id) === known);
      return own.slice(0, 2).flatMap(row => row[field] as string);
    });
    const paths = path.includes(':') ? [...new Set(ids)].map(id => withId(path, id)) : [path];
    for (const each of paths.flatMap(own => [own, `${own}?patientId=${known}`])) {
      const text = await ask(server, each);
      if (text) read += 1;
      if (text.includes(SECRET)) open.add(path);
    }
  }
  expect(read).toBeGreaterThan(300);
  expect([...open].sort()).toEqual([]);
});
