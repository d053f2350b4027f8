import type { PermissionOverride, ScreenCatalogEntry, ScreenOperation } from '#core/access/accessService';
import { buildPermissionMatrixRows, type PermissionMatrixRow } from '#core/access/permissionMatrix';
import { type Grant, SCREEN_ACCESS_RULES, type ScreenTask } from '#core/access/screenRules';
import {
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  inside,
  listOf,
} from '#core/kit/answers';
import { inSentence } from '#core/kit/words';

/** What was decided for one person alone, by the identifier of the right. */
export type Decided = Readonly<Record<string, boolean>>;

/** One person's rights: those of their roles, and what was decided besides. */
export interface PersonRights {
  decided: Decided;
  ofRole: ReadonlySet<string>;
}

const grantName = ({ resource, action }: Grant): string => `${resource}:${action}`;

/** The rights that the server knows: their identifiers by their names. */
export type Catalogue = ReadonlyMap<string, string>;

export const catalogueOf = (answer: unknown): Catalogue =>
  new Map(
    expectList<Fields>(answer, 'permissions').map(each => [
      `${asText(each.resource)}:${asText(each.action)}`,
      idOf(each),
    ]),
  );

const decidedIn = (rows: readonly Fields[], keyOf: (row: Fields) => string): Decided =>
  Object.fromEntries(rows.flatMap(row => (keyOf(row) ? [[keyOf(row), row.granted === true]] : [])));

const permissionIdOf = (row: Fields) => asText(row.permissionId) || idOf(row.permission);

export function permissionsOfPerson(answer: unknown): PersonRights {
  const record = expectRecord(answer);
  const rows = expectList<Fields>(firstOf(record.overrides, record.permissionOverrides, record.permissions));
  const decided = decidedIn(rows, permissionIdOf);
  const known = firstOf(record.rolePermissions, record.roleDefaults);
  const given = new Set(listOf<Fields>(known ?? record.effectivePermissions).map(idOf));
  // Where only the outcome is told: a right that had to be given is none of the role, one that was taken is.
  if (!known) for (const [id, granted] of Object.entries(decided)) given[granted ? 'delete' : 'add'](id);
  return { decided, ofRole: given };
}

export const operationKey = (screenId: string, opId: string): string => `${screenId} ${opId}`;

export function operationsOfPerson(answer: unknown): PersonRights {
  const record = inside(answer);
  const rows = expectList<Fields>(answer, 'operations', 'overrides');
  const holder = inside(record.data ?? record);
  return {
    decided: decidedIn(rows, row => (row.opId ? operationKey(asText(row.screenId), asText(row.opId)) : '')),
    ofRole: new Set(listOf<unknown>(holder.roleOperations).map(asText)),
  };
}

export interface EditorTask extends ScreenTask {
  /** Missing where the server knows no such right. */
  perm?: string;
  missing: string[];
}
export interface EditorRow extends Omit<PermissionMatrixRow, 'tasks'> {
  viewKey: string;
  viewPerm?: string;
  tasks: EditorTask[];
  screens: ScreenCatalogEntry[];
}

export function editorRows(
  roles: readonly string[],
  catalogue: Catalogue,
  screens: readonly ScreenCatalogEntry[],
): EditorRow[] {
  return buildPermissionMatrixRows(roles).map(row => ({
    ...row,
    viewKey: grantName(row.view),
    viewPerm: catalogue.get(grantName(row.view)),
    tasks: row.tasks.map(task => {
      const perm = catalogue.get(grantName(task));
      return { ...task, perm, missing: perm ? [] : [grantName(task)] };
    }),
    screens: screens.filter(({ screenId }) => row.navIds.includes(screenId)),
  }));
}

/** What somebody changes before it is saved: a right given, taken, or as the role has it (`null`). */
export type Edits = Readonly<Record<string, boolean | null>>;

export function applyEdits(decided: Decided, edits: Edits): Decided {
  const next = { ...decided };
  for (const [id, value] of Object.entries(edits)) {
    if (value === null) delete next[id];
    else next[id] = value;
  }
  return next;
}

export const isSameDecision = (one: Decided, other: Decided): boolean =>
  [...Object.keys(one), ...Object.keys(other)].every(id => one[id] === other[id]);

export const isOn = ({ decided, ofRole }: PersonRights, id: string): boolean => decided[id] ?? ofRole.has(id);

/**
 * Gives or takes rights. What comes back to how it was is no change, and what the role gives by itself needs no decision
 * of its own; what nobody touches stays as it is.
 */
export function editRights(
  saved: PersonRights,
  edits: Edits,
  ids: readonly string[],
  wanted: boolean,
): Edits {
  const next: Record<string, boolean | null> = { ...edits };
  for (const id of ids) {
    if (isOn(saved, id) === wanted) delete next[id];
    else next[id] = saved.ofRole.has(id) === wanted ? null : wanted;
  }
  return next;
}

/** The rights that a screen's switch gives and takes. */
export const rightsOfRow = ({ viewPerm, tasks }: EditorRow): string[] => [
  ...new Set([viewPerm, ...tasks.map(({ perm }) => perm)].filter(id => id !== undefined)),
];

/** The same without what nobody gets with a screen alone: their role has to bring it, or they have it. */
export function rightsGiven(row: EditorRow, saved: PersonRights): string[] {
  const alone = row.tasks.filter(({ isAlone }) => isAlone).map(({ perm }) => perm);
  return rightsOfRow(row).filter(id => !alone.includes(id) || saved.ofRole.has(id) || isOn(saved, id));
}

/** Screens that the same switch opens or closes, or whose tasks it gives and takes. */
export function alsoAffected(row: EditorRow, rows: readonly EditorRow[]): string[] {
  const ids = rightsOfRow(row);
  return rows
    .filter(other => other !== row && rightsOfRow(other).some(id => ids.includes(id)))
    .map(({ label }) => label);
}

interface Rights {
  permissions: PersonRights;
  operations: PersonRights;
  catalogue: Catalogue;
}

const needsOf = ({ permissions = [] }: ScreenOperation, catalogue: Catalogue) =>
  permissions.map(each => ({ name: grantName(each), id: catalogue.get(grantName(each)) }));

/** The rights that an operation needs and the person lacks. */
export const lackingRights = (operation: ScreenOperation, { permissions, catalogue }: Rights) =>
  needsOf(operation, catalogue).filter(({ id }) => !id || !isOn(permissions, id));

export const unprovisioned = (operation: ScreenOperation, catalogue: Catalogue): string[] =>
  needsOf(operation, catalogue).flatMap(({ name, id }) => (id ? [] : [name]));

/** Without a decision of its own an operation follows its rights, or the screen. A sensitive one has to be given. */
export function operationDefault(row: EditorRow, operation: ScreenOperation, rights: Rights): boolean {
  const isOpen = row.viewPerm !== undefined && isOn(rights.permissions, row.viewPerm);
  const hasRights =
    (operation.permissions ?? []).length > 0 ? lackingRights(operation, rights).length === 0 : isOpen;
  return hasRights && (!operation.sensitive || rights.operations.ofRole.has(operation.opId));
}

export const isOperationOn = (
  row: EditorRow,
  [screenId, operation]: readonly [string, ScreenOperation],
  rights: Rights,
): boolean =>
  rights.operations.decided[operationKey(screenId, operation.opId)] ??
  operationDefault(row, operation, rights);

export function editOperation(
  { decided }: PersonRights,
  edits: Edits,
  key: string,
  { wanted, usual }: { wanted: boolean; usual: boolean },
): Edits {
  const next: Record<string, boolean | null> = { ...edits };
  if (decided[key] === wanted) delete next[key];
  else if (wanted !== usual) next[key] = wanted;
  else if (key in decided) next[key] = null;
  else delete next[key];
  return next;
}

/** One change as the person who makes it reads it before saving. */
export interface ChangeInWords {
  key: string;
  gives: boolean;
  title: string;
  more?: string;
  permissions: string[];
  operation?: string;
}

const listed = (labels: readonly string[]) => labels.map(inSentence).join(', ');

/** What a right is called: by the screens that it opens, or by the task; some stand on no screen of this person. */
export function grantInWords(name: string): string {
  const rules = Object.values(SCREEN_ACCESS_RULES);
  const screens = rules.filter(({ view }) => view && grantName(view) === name).map(({ label }) => label);
  if (screens.length > 0) return `Open ${[...new Set(screens)].join(' / ')}`;
  return rules.flatMap(({ tasks = [] }) => tasks).find(task => grantName(task) === name)?.label ?? name;
}

export function rightInWords(rows: readonly EditorRow[], catalogue: Catalogue, id: string): string {
  const view = rows.find(({ viewPerm }) => viewPerm === id);
  if (view) return `Open ${view.label}`;
  const [name] = [...catalogue].find(([, known]) => known === id) ?? [id];
  return grantInWords(name);
}

/** Everything that saving would change, in words, with the other screens that a shared right concerns. */
export function changesInWords(rows: readonly EditorRow[], saved: Rights, edited: Rights): ChangeInWords[] {
  const decided = [saved, edited].flatMap(({ permissions }) => Object.keys(permissions.decided));
  const ids = [...new Set([...rows.flatMap(rightsOfRow), ...decided])].filter(
    id => isOn(saved.permissions, id) !== isOn(edited.permissions, id),
  );
  const told = new Set<string>();
  const changes: ChangeInWords[] = [];
  const elsewhere = (id: string, but: EditorRow) =>
    rows.filter(row => row !== but && rightsOfRow(row).includes(id)).map(({ label }) => label);
  for (const row of rows) {
    const { viewPerm, tasks, label, rowId } = row;
    if (!viewPerm || !ids.includes(viewPerm) || told.has(viewPerm)) continue;
    const gives = isOn(edited.permissions, viewPerm);
    const along = tasks.filter(
      ({ perm }) =>
        perm &&
        perm !== viewPerm &&
        ids.includes(perm) &&
        isOn(edited.permissions, perm) === gives &&
        !told.has(perm),
    );
    const permissions = [viewPerm, ...along.map(({ perm }) => perm!)];
    for (const id of permissions) told.add(id);
    const others = [...new Set(permissions.flatMap(id => elsewhere(id, row)))];
    const more = [
      along.length > 0 && `${gives ? 'And' : 'Nor'} ${listed(along.map(task => task.label))}`,
      others.length > 0 && `Also concerns ${others.join(', ')}`,
    ].filter(Boolean);
    changes.push({ key: rowId, gives, title: `Open ${label}`, more: more.join('. '), permissions });
  }
  for (const id of ids) {
    if (told.has(id)) continue;
    const places = rows.filter(row => rightsOfRow(row).includes(id)).map(({ label }) => label);
    const gives = isOn(edited.permissions, id);
    changes.push({
      key: id,
      gives,
      title: rightInWords(rows, edited.catalogue, id),
      permissions: [id],
      more: places.length > 0 ? `In ${places.join(', ')}` : undefined,
    });
  }
  for (const row of rows) {
    for (const { screenId, operations } of row.screens) {
      for (const operation of operations) {
        const key = operationKey(screenId, operation.opId);
        const [before, after] = [saved, edited].map(rights => rights.operations.decided[key]);
        if (before === after) continue;
        const gives = isOperationOn(row, [screenId, operation], edited);
        const lacking = gives ? lackingRights(operation, edited) : [];
        const names = lacking.map(({ name }) => `“${grantInWords(name)}”`);
        changes.push({
          key,
          gives,
          title: operation.label,
          permissions: [],
          operation: key,
          more: names.length > 0 ? `Won’t work yet: needs ${names.join(', ')}` : `In ${row.label}`,
        });
      }
    }
  }
  return changes;
}

/** A person's own changes laid over what the server holds by now: nothing that a colleague has decided comes back. */
export function rebase(known: Decided, yours: Decided, theirs: Decided): Decided {
  const next: Record<string, boolean> = {};
  for (const id of new Set([known, yours, theirs].flatMap(Object.keys))) {
    const value = (yours[id] === known[id] ? theirs : yours)[id];
    if (value !== undefined) next[id] = value;
  }
  return next;
}

export const permissionList = (decided: Decided): PermissionOverride[] =>
  Object.entries(decided).map(([permissionId, granted]) => ({ permissionId, granted }));

export const operationList = (decided: Decided) =>
  Object.entries(decided).map(([key, granted]) => {
    const at = key.indexOf(' ');
    return { screenId: key.slice(0, at), opId: key.slice(at + 1), granted };
  });
