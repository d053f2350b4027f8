/*
 * Checks the rules behind the access editor on plain values, with no server and no screen. The
 * fixtures take roles and screens from the real permission tables, so a change there can alter
 * what these tests expect. Most cases follow the path of an edit: a saved state with decided
 * overrides and role rights gives edits, applyEdits turns these into new decisions, and
 * changesInWords compares before and after.
 */
import { expect, test } from 'vitest';
import { ROLE_SCREENS } from '#core/access/permissionMatrix';
import { SCREEN_ACCESS_RULES } from '#core/access/screenRules';
import {
  alsoAffected,
  applyEdits,
  catalogueOf,
  changesInWords,
  editOperation,
  editorRows,
  editRights,
  isOn,
  isOperationOn,
  operationsOfPerson,
  permissionsOfPerson,
  rebase,
  rightsGiven,
  rightsOfRow,
} from './accessRules';

const grants = Object.values(SCREEN_ACCESS_RULES).flatMap(({ view, tasks = [] }) => [
  ...(view ? [view] : []),
  ...tasks,
]);
/**
 * Screens share rights, so the Set drops the repeats. An id such as 'appointment:read' is split
 * again into resource and action for the catalogue.
 */
const all = [...new Set(grants.map(each => `${each.resource}:${each.action}`))];
const catalogue = catalogueOf(all.map(id => ({ id, resource: id.split(':')[0], action: id.split(':')[1] })));
/**
 * Sensitive and dependent on task:assign, so the tests can tell holding the right apart from being
 * allowed the operation.
 */
const publish = {
  opId: 'beds.roster.publish',
  label: 'Publish rosters',
  sensitive: true,
  permissions: [{ resource: 'task', action: 'assign' }],
};
const screens = [
  { screenId: 'beds', label: 'Beds', operations: [publish] },
  { screenId: 'patients', label: 'Patients', operations: [{ opId: 'counts', label: 'See counts' }] },
];
const rows = editorRows(['nurse'], catalogue, screens);
/**
 * Searches in navIds because one row can govern several screens.
 */
const row = (id: string) => rows.find(({ navIds }) => navIds.includes(id))!;
/**
 * Collects what the role brings by itself: the view right of each of its screens and the tasks,
 * except those marked isAlone.
 */
const ofNurse = new Set(
  ROLE_SCREENS.nurse!.flatMap(id => {
    const { view, tasks = [] } = SCREEN_ACCESS_RULES[id]!;
    return [...(view ? [view] : []), ...tasks.filter(({ isAlone }) => !isAlone)].map(
      each => `${each.resource}:${each.action}`,
    );
  }),
);
const nurse = { decided: {}, ofRole: ofNurse };
const none = { decided: {}, ofRole: new Set<string>() };
/**
 * Builds the full state that the rules compare. With no arguments it is a nurse without any
 * override.
 */
const rights = (permissions = nurse, operations = none) => ({ permissions, operations, catalogue });

test('a screen takes its tasks along, and comes back without a trace', () => {
  const ids = rightsOfRow(row('appointments'));
  // The role grants these four rights, so taking them away needs four explicit denials.
  const off = editRights(nurse, {}, ids, false);
  expect(applyEdits({}, off)).toEqual({
    'appointment:read': false,
    'appointment:create': false,
    'appointment:update': false,
    'appointment:delete': false,
  });
  // Turning back on starts from the pending denials and ends with no edits, not with four grants,
  // because the result equals what is saved.
  expect(editRights(nurse, off, ids, true)).toEqual({});
  // Four changed rights make a single line: the view right gives the title, and the three tasks
  // follow in more.
  const changed = changesInWords(rows, rights(), rights({ ...nurse, decided: applyEdits({}, off) }));
  expect(changed.map(each => [each.title, each.more])).toEqual([
    ['Open Appointments', 'Nor book appointments, change appointments, cancel appointments'],
  ]);
});

test('whoever gets her patients back does not run operations', () => {
  const off = { ...nurse, decided: { 'patient:read': false, 'patient:update': false } };
  // Both saved denials vanish and nothing is added, so the nurse is back at her role, without a
  // grant for procedure:update.
  const edits = editRights(off, {}, rightsGiven(row('patients'), off), true);
  expect(applyEdits(off.decided, edits)).toEqual({});
  // Once procedure:update has been granted to her and saved, turning the screen on includes it.
  const assists = { ...nurse, decided: { 'procedure:update': true } };
  expect(rightsGiven(row('patients'), assists)).toContain('procedure:update');
});

test('going back to the role drops what was decided, and leaves alone what nobody touched', () => {
  const saved = { ...nurse, decided: { 'appointment:read': false, 'staff:read': true, 'task:read': true } };
  // The role already gives appointment:read, so its denial is removed and not replaced by true.
  // The two grants that the edit does not name stay.
  const edits = editRights(saved, {}, ['appointment:read'], true);
  expect(applyEdits(saved.decided, edits)).toEqual({ 'staff:read': true, 'task:read': true });
});

test('a sensitive operation never comes with its screen, and follows its rights only in sight', () => {
  const beds = row('beds');
  // Holding task:assign is not enough: the sensitive operation stays off until the role or an
  // override names it.
  const given = { ...nurse, decided: { 'task:assign': true } };
  expect(isOperationOn(beds, ['beds', publish], rights(given))).toBe(false);
  const headNurse = { ...none, ofRole: new Set([publish.opId]) };
  expect(isOperationOn(beds, ['beds', publish], rights(given, headNurse))).toBe(true);
  // An override carries the screen before the operation id, whereas the set of the role above
  // holds the bare id.
  const granted = { ...none, decided: { 'beds beds.roster.publish': true } };
  const without = { ...nurse, decided: { 'task:assign': false } };
  // Only the operation differs between the two states. It counts as a gain, yet the line says that
  // it cannot work while task:assign is denied.
  const [change] = changesInWords(rows, rights(without), rights(without, granted));
  expect(change).toMatchObject({ gives: true, more: 'Won’t work yet: needs “Assign tasks”' });
  const key = 'beds x';
  // Off is the default here, so going on and off again leaves no edit behind.
  const once = editOperation(none, {}, key, { wanted: true, usual: false });
  expect(editOperation(none, once, key, { wanted: false, usual: false })).toEqual({});
});

test('screens that share a right are named', () => {
  const desk = editorRows(['admin'], catalogue, []);
  const patients = desk.find(({ navIds }) => navIds.includes('patients'))!;
  expect(alsoAffected(patients, desk)).toEqual(['External Diagnostics']);
  // The role holds every right in this case, so each one of the row has to be denied.
  const off = editRights({ decided: {}, ofRole: new Set(all) }, {}, rightsOfRow(patients), false);
  const admin = { decided: {}, ofRole: new Set(all) };
  const [change] = changesInWords(desk, rights(admin), rights({ ...admin, decided: applyEdits({}, off) }));
  expect(change?.more).toContain('Also concerns External Diagnostics');
});

test('a colleague’s decisions are never written over', () => {
  // The arguments are the decisions known at loading, yours after editing, and those now stored.
  // You left a alone, so its removal stands; you turned b to false and added d, so both are kept;
  // e is new in the store and stays.
  const known = { a: true, b: true, c: false };
  const yours = { a: true, b: false, c: false, d: true };
  // Taken away meanwhile, given meanwhile, and the same one changed by both.
  expect(rebase(known, yours, { b: true, c: false, e: true })).toEqual({
    b: false,
    c: false,
    d: true,
    e: true,
  });
});

test('the role’s own rights follow from what is in force where no server tells them', () => {
  // p3 is in force without an override, so it comes from the role. p1 is denied, which is taken as
  // a sign that the role gives it. p2 is in force through its own grant and is not counted for the
  // role.
  const read = permissionsOfPerson({
    data: {
      overrides: [
        { permissionId: 'p1', granted: false },
        { permissionId: 'p2', granted: true },
      ],
      effectivePermissions: [{ id: 'p2' }, { id: 'p3' }],
    },
  });
  expect([...read.ofRole].sort()).toEqual(['p1', 'p3']);
  expect(isOn(read, 'p1')).toBe(false);
  // An answer without the expected lists throws, so that it is not mistaken for a person who has
  // no overrides.
  expect(() => permissionsOfPerson({ success: true, data: { id: 'x' } })).toThrow();
  expect(
    operationsOfPerson({ data: { operations: [{ screenId: 's', opId: 'o.1', granted: true }] } }).decided,
  ).toEqual({
    's o.1': true,
  });
});
