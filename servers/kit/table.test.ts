/*
 * Checks that Table and select give the right records in the right order, above all after writes.
 * The first two tests use small fixed lists with equal keys, and the last one compares the table
 * with a plain Map that goes through the same random changes.
 */
import { expect, test } from 'vitest';
import { select } from './query';
import { Dice } from './sample';
import { type Row, Table } from './table';

test('what lies between two texts holds both ends', () => {
  // The position becomes the _id. Record 5 has no day, so its sort key is empty text, which comes
  // before every date and outside the range.
  const days = ['2026-01-01', '2026-01-02', '2026-01-02', '2026-01-03', '2026-01-04', undefined];
  const table = new Table(
    'days',
    days.map((day, at) => ({ _id: String(at), ...(day && { day }) })),
  );
  const found = [...table.between('day', '2026-01-02', '2026-01-03')].map(row => row._id);
  expect(found).toEqual(['1', '2', '3']);
});

test('who has the same hour as others keeps their place among them when something of theirs changes', () => {
  const hours = ['12:30', '12:00', '12:30', '12:30'];
  const table = new Table(
    'visits',
    hours.map((hour, at) => ({ _id: `${hour} ${at}`, hour, wardId: 'w1' })),
  );
  // Others in number, so that the ward is found through its index.
  for (let at = 0; at < 40; at++) table.add({ hour: '13:00', wardId: 'w2' });
  const queries: Record<string, string>[] = [{}, { wardId: 'w1' }];
  const lists = () =>
    queries.map(query =>
      select(table, query, { sort: 'hour' })
        .slice(0, 4)
        .map(row => row._id),
    );
  const before = lists();
  // A sorted list that is already built takes the new row after '12:30 3' at first, then moves it
  // back past 3 and 2, because record 0 came earlier.
  table.update('12:30 0', { status: 'checked_in' });
  expect(lists()).toEqual(before);
});

test('lists stay right while records come, change and go', () => {
  const dice = new Dice(7);
  const random = () => ({
    wardId: `w${dice.int(1, 40)}`,
    name: `${dice.pick(['Anna', 'Ben', 'Carla'])} ${dice.int(1, 9)}`,
    day: `2024-0${dice.int(1, 9)}-1${dice.int(0, 9)}T08:00:00.000Z`,
  });
  const table = new Table(
    'visits',
    Array.from({ length: 500 }, (_, i) => ({ _id: `s${i}`, ...random() })),
  );
  const plain = new Map(table.all().map(row => [row._id, row]));
  const check = () => {
    const rules = { date: 'day', sort: 'day' };
    // Many records share a day, so only the days are compared and not which record stands where.
    const days = (rows: Row[]) => rows.map(row => row.day);
    const inWard = [...plain.values()].filter(row => row.wardId === 'w7');
    expect(days(select(table, { wardId: 'w7' }, rules))).toEqual(days(inWard).sort());
    // Cutting to ten characters lets 08:00 on 2024-03-15 still count as within `to`.
    const found = [...plain.values()].filter(
      row => String(row.name).startsWith('Anna') && String(row.day).slice(0, 10) <= '2024-03-15',
    );
    expect(
      days(select(table, { search: 'anna', to: '2024-03-15', order: 'desc', sort: 'day' }, rules)),
    ).toEqual(days(found).sort().reverse());
  };
  // Checking before the writes lets select build its indexes, so the last check reads what 300
  // rounds of writes have kept up.
  check();
  for (let round = 0; round < 300; round++) {
    // At most one record goes in each round, so 500 records cannot run out in 300.
    const some = dice.pick([...plain.keys()]);
    if (dice.chance(0.3)) {
      table.remove(some);
      plain.delete(some);
    } else {
      const row = dice.chance(0.5) ? table.add(random()) : table.update(some, random());
      plain.set(row._id, row);
    }
  }
  check();
});
