import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { countryOf } from './scope';

interface Shared {
  updatedAt?: string;
  /** Whose record it is; one without is common to all countries. */
  countryCode?: string;
  /** What countries have changed in a common record; null where one has removed it. */
  byCountry?: Readonly<Record<string, Fields | null>>;
}

/**
 * A table as one country has it. All begin with the same programmes, indicators, mappings and report templates; what
 * somebody adds, changes or removes holds for their own country alone, and a record has one id everywhere.
 */
export function tableOfCountry<T extends object>(call: Call, name: string, country = countryOf(call)) {
  const table = call.table<Shared>(name);
  const asHere = (row: (Shared & Row) | undefined): (T & Row) | undefined => {
    if (!row || (row.countryCode ?? country) !== country) return undefined;
    const { byCountry, ...common } = row;
    const own = byCountry?.[country];
    return own === null ? undefined : ({ ...common, ...own, _id: row._id } as T & Row);
  };
  const get = (id: unknown) => asHere(table.get(id));
  const need = (id: unknown) => get(id) ?? refuse(404, `Not found: ${name} ${String(id)}`);
  const change = (id: string, own: Fields | null) => {
    // For the others it stays as old as it was.
    const { byCountry, updatedAt } = table.need(id);
    table.update(id, { updatedAt, byCountry: { ...byCountry, [country]: own } });
  };
  return {
    get,
    need,
    all: () => table.all().flatMap(row => asHere(row) ?? []),
    add: (fields: Partial<T> | Fields) => need(table.add({ ...fields, countryCode: country })._id),
    update(id: unknown, changes: Partial<T> | Fields) {
      const { _id } = need(id);
      const { countryCode, byCountry } = table.need(_id);
      if (countryCode) table.update(_id, { ...changes, countryCode });
      else change(_id, { ...byCountry?.[country], updatedAt: new Date().toISOString(), ...changes });
      return need(_id);
    },
    remove(id: unknown) {
      const { _id } = need(id);
      if (table.need(_id).countryCode) table.remove(_id);
      else change(_id, null);
    },
  };
}
