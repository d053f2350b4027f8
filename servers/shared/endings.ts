import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';

/** A record that an act has changed: how it was, and what it became. */
interface Changed {
  table: string;
  id: string;
  was: Fields;
  became: Fields;
}
interface Ending {
  /** What comes back by itself. */
  changed: Changed[];
  /** What somebody has to decide on anew, in words. */
  named: string[];
  /** The doctors who had ordered that. */
  orderedBy?: string[];
}

/** Records that an act may end. Those with a name never begin again by themselves: whoever takes the act back reads it. */
export interface Endable {
  table: string;
  rows: readonly Row[];
  name?: (row: Row) => string;
}

const endingsOf = (call: Call) => call.table<Ending>('ehr:endings');
const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Only the fields that differ, as they were and as they are. */
function differing(before: Row, after: Row): Pick<Changed, 'was' | 'became'> {
  const names = Object.keys({ ...before, ...after }).filter(
    name => name !== 'updatedAt' && !isSame(before[name], after[name]),
  );
  const only = (row: Row) => Object.fromEntries(names.map(name => [name, row[name]]));
  return { was: only(before), became: only(after) };
}

const running = new Set<string>();

/**
 * Does what ends several things, and writes all of it down in one row, by which `giveBack` restores it. Steps of one act
 * may come one after the other, or within each other.
 */
export function endingWith<T>(call: Call, act: string, endable: readonly Endable[], end: () => T): T {
  if (running.has(act)) return end();
  running.add(act);
  try {
    const result = end();
    const changed: Changed[] = [];
    const named: string[] = [];
    const orderedBy: string[] = [];
    for (const { table, rows, name } of endable)
      for (const row of rows) {
        const now = call.table(table).get(row._id);
        if (!now || now === row) continue;
        const { was, became } = differing(row, now);
        if (!name) changed.push({ table, id: row._id, was, became });
        else if ('status' in became) {
          named.push(name(row));
          if (row.doctorId) orderedBy.push(String(row.doctorId));
        }
      }
    const known = endingsOf(call).get(act);
    if (known)
      endingsOf(call).update(act, {
        changed: [...known.changed, ...changed],
        named: [...known.named, ...named],
        orderedBy: [...(known.orderedBy ?? []), ...orderedBy],
      });
    else if (changed.length + named.length > 0) endingsOf(call).add({ _id: act, changed, named, orderedBy });
    return result;
  } finally {
    running.delete(act);
  }
}

/** Whose orders an act has ended: they may be the only ones who know of somebody at home. */
export const orderedWhatEnded = (call: Call, act: string): readonly string[] =>
  endingsOf(call).get(act)?.orderedBy ?? [];

/**
 * Takes an act back. What it has changed is again as it was, but for what somebody has decided on since. Answers what
 * has to be decided anew: "Ward task (3)".
 */
export function giveBack(call: Call, act: string): string[] {
  const ending = endingsOf(call).get(act);
  if (!ending) return [];
  endingsOf(call).remove(act);
  for (const { table, id, was, became } of ending.changed.toReversed()) {
    const row = call.table(table).get(id);
    if (!row || !isSame(row.status, 'status' in became ? became.status : row.status)) continue;
    // A file keeps no empty fields.
    const names = Object.keys({ ...was, ...became }).filter(name => isSame(row[name], became[name]));
    call.table(table).update(id, Object.fromEntries(names.map(name => [name, was[name]])));
  }
  const names = [...new Set(ending.named)];
  return names.map(name => {
    const count = ending.named.filter(each => each === name).length;
    return count > 1 ? `${name} (${count})` : name;
  });
}
