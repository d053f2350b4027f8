import type { Call } from '#servers/kit/routes';
import type { Row, Table } from '#servers/kit/table';
import { todayOf } from '#servers/kit/wallClock';

/**
 * "DR-2027-0401". Of a deleted entry the number is not given again: it may stand on a paper, and two people with one would be
 * taken for the same.
 */
export function nextRegisterNumber(call: Call, register: 'births' | 'deaths', prefix: string): string {
  const given = call
    .table<{ registrationNumber?: string }>(register)
    .all()
    .map(({ registrationNumber }) => Number(/\d+$/.exec(String(registrationNumber))?.[0] ?? 0));
  const counters = call.table<{ last: number }>('register-numbers');
  const known = counters.get(register);
  const last = Math.max(0, known?.last ?? 0, ...given) + 1;
  if (known) counters.update(register, { last });
  else counters.add({ _id: register, last });
  return `${prefix}-${todayOf(call).slice(0, 4)}-${String(last).padStart(4, '0')}`;
}

/**
 * The next number of its kind, such as "RX-40012". That of a record that is gone is not given again: it stands on papers,
 * bottles and bags.
 */
export function nextNumberIn<T extends object>(
  call: Call,
  table: Table<T>,
  field: keyof T & string,
  prefix: string,
  from: number,
  digits = 0,
): string {
  // The laboratory's clinicians and the hospital's write into the same tables.
  const counters = call.table<{ last: number }>('ehr:register-numbers');
  const _id = `${table.name} ${prefix}`;
  const known = counters.get(_id);
  const written = (number: number) => prefix + String(number).padStart(digits, '0');
  let last = known ? known.last + 1 : from + table.size;
  while (table.first(field, written(last))) last++;
  if (known) counters.update(_id, { last });
  else counters.add({ _id, last });
  return written(last);
}

const beginning = ({ _id }: Pick<Row, '_id'>): string => _id.slice(0, 6).toUpperCase();
const byBeginning = (row: Row) => [beginning(row)];

/** "ADM-3F09AB": people read a stay's number out, so it is the beginning of the identifier. */
export const stayNumber = (prefix: 'ADM' | 'ED' | 'ICU', stay: Pick<Row, '_id'>): string =>
  `${prefix}-${beginning(stay)}`;

export const staysNumbered = <T extends object>(stays: Table<T>, number: string): (T & Row)[] =>
  stays.found(byBeginning, number.slice(number.indexOf('-') + 1));

/** For a new stay: with two that begin alike, two patients would have one number. */
export function newStayId<T extends object>(stays: Table<T>): string {
  let _id: string;
  do _id = crypto.randomUUID();
  while (stays.found(byBeginning, beginning({ _id })).length > 0);
  return _id;
}
