/** Whose blood a patient of each group may get. Source: WHO, The Clinical Use of Blood. */
const RED_CELLS: Readonly<Record<string, readonly string[]>> = {
  O: ['O'],
  A: ['A', 'O'],
  B: ['B', 'O'],
  AB: ['AB', 'A', 'B', 'O'],
};
/** It brings both cells and plasma along. */
const WHOLE_BLOOD: typeof RED_CELLS = { O: ['O'], A: ['A'], B: ['B'], AB: ['AB'] };
/** Plasma carries the antibodies, so it is the other way round; platelets swim in it. */
const PLASMA: typeof RED_CELLS = { O: ['O', 'A', 'B', 'AB'], A: ['A', 'AB'], B: ['B', 'AB'], AB: ['AB'] };
const ANY: typeof RED_CELLS = Object.fromEntries(['O', 'A', 'B', 'AB'].map(group => [group, PLASMA.O!]));

const MAY_GET: Readonly<Record<string, typeof RED_CELLS>> = {
  packed_red_cells: RED_CELLS,
  whole_blood: WHOLE_BLOOD,
  fresh_frozen_plasma: PLASMA,
  platelets: PLASMA,
  cryoprecipitate: ANY,
};

/** "A_POS", "A+", "A positive", "A Rh+" and "A Rh-positive" are one: before a word the hyphen is no minus. */
function groupIn(value: unknown): { abo: string; isPositive: boolean } | undefined {
  const [, abo, rhesus] =
    /^(AB|A|B|O)[\s_]*(?:rh(?:esus)?[\s_]*(?:\(?d\)?[\s_]*)?)?(?:-\s*(?=pos|neg))?(\+|-|−|pos|neg)/i.exec(
      String(value ?? '').trim(),
    ) ?? [];
  return abo && rhesus ? { abo: abo.toUpperCase(), isPositive: /^(\+|p)/i.test(rhesus) } : undefined;
}

/** "Unknown" on a record, or "A" without its rhesus factor, is no group that anything can be compared with. */
export const isBloodGroup = (value: unknown): value is string => groupIn(value) !== undefined;

/**
 * Whether a patient may get blood of a group; `undefined` where one of the groups is not known. A component that no
 * table knows is taken for red cells, which are the strictest but for whole blood.
 */
export function goesWith(
  { bloodGroup, component }: { bloodGroup?: unknown; component?: unknown },
  patientGroup: unknown,
): boolean | undefined {
  const unit = groupIn(bloodGroup);
  const patient = groupIn(patientGroup);
  if (!unit || !patient) return undefined;
  const kind = String(component ?? '')
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
  const table = MAY_GET[kind] ?? RED_CELLS;
  const hasCells = table === RED_CELLS || table === WHOLE_BLOOD;
  return table[patient.abo]!.includes(unit.abo) && (!hasCells || patient.isPositive || !unit.isPositive);
}
