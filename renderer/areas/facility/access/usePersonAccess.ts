import { useMemo, useState } from 'react';
import { refreshMyOperations, refreshPermissions } from '#core/access/accessControl';
import {
  accessControlService,
  getCachedScreenCatalog,
  type ScreenCatalogEntry,
} from '#core/access/accessService';
import { expectList } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getSessionOwner } from '#core/session/sessionUser';
import { useAction } from '#ui/data/useAction';
import { useAnswered } from '#ui/data/useAnswered';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import { activityLogService } from '../services/activityLogService';
import {
  applyEdits,
  catalogueOf,
  type Decided,
  type Edits,
  editorRows,
  isSameDecision,
  operationList,
  operationsOfPerson,
  type PersonRights,
  permissionList,
  permissionsOfPerson,
  rebase,
  rightInWords,
} from './accessRules';

export interface AccessPerson {
  /** The account, never the staff record. */
  userId: string;
  name: string;
  email: string;
  roles: string[];
  picture?: string;
}

const NOBODY: PersonRights = { decided: {}, ofRole: new Set() };

/** Somebody's rights with what a save has made of them. */
function useSaved(loaded: LoadedState<PersonRights>) {
  const [rights, answered] = useAnswered(loaded);
  return { rights, keep: (decided: Decided) => answered({ ...(rights ?? NOBODY), decided }) };
}

type Shown = Record<string, string>;
const WORDS = { true: 'On', false: 'Off', undefined: 'As the role has it' };
const shownAs = (decided: Decided): Shown =>
  Object.fromEntries(Object.entries(decided).map(([id, granted]) => [id, String(granted)]));

/**
 * The whole list is replaced by a save, so it is read once more right before: what a colleague has decided meanwhile
 * stays, and where both have changed the same right, the person is asked.
 */
async function settleRights(
  known: Decided,
  yours: Decided,
  { theirs, nameOf }: { theirs: Decided; nameOf: (id: string) => string },
): Promise<Decided> {
  const ids = [...new Set([known, yours, theirs].flatMap(Object.keys))];
  const { chosen, before } = await settleMeanwhile<Shown>(shownAs(known), shownAs(yours), {
    read: async () => shownAs(theirs),
    onlyClashes: true,
    parts: ids.map(id => ({
      label: nameOf(id),
      fields: [id],
      text: form => WORDS[String(form[id]) as keyof typeof WORDS],
    })),
  });
  const decided = (shown: Shown): Decided =>
    Object.fromEntries(
      Object.entries(shown).flatMap(([id, value]) => (value ? [[id, value === 'true'] as const] : [])),
    );
  return rebase(decided(before), decided(chosen), theirs);
}

const followRights = () => Promise.allSettled([refreshPermissions(), refreshMyOperations()]);

/** What is kept of the catalogue is nothing after a failure, too: then the server is asked plainly. */
async function loadScreens(): Promise<ScreenCatalogEntry[]> {
  const kept = await getCachedScreenCatalog();
  return kept.length > 0 ? kept : expectList(await accessControlService.getScreenCatalog(), 'screens');
}

/** One person's rights while somebody changes them. Give the component that uses it the account as its `key`. */
export function usePersonAccess({ userId, name, email, roles }: AccessPerson) {
  const catalogue = useLoaded({
    load: async () => catalogueOf(await accessControlService.getAllPermissions()),
  });
  const screens = useLoaded({ load: loadScreens });
  const ofPermissions = useLoaded({
    choice: [userId],
    load: async () => permissionsOfPerson(await accessControlService.getUserPermissions(userId)),
    changes: ['access-control-overrides'],
  });
  const ofOperations = useLoaded({
    choice: [userId],
    load: async () => operationsOfPerson(await accessControlService.getUserOperations(userId)),
    changes: ['access-control-operations'],
  });
  // Servers let nobody change their own rights: whoever looks at them learns it before the first switch.
  const isOwn = userId === getSessionOwner();
  const permissions = useSaved(ofPermissions);
  const operations = useSaved(ofOperations);
  const [edits, setEdits] = useState<{ permissions: Edits; operations: Edits }>({
    permissions: {},
    operations: {},
  });
  const rows = useMemo(
    () => editorRows(roles, catalogue.data ?? new Map(), screens.data ?? []),
    [roles, catalogue.data, screens.data],
  );
  // A list that failed is asked for again by itself: what stands open by then must not close.
  const isAsking = [catalogue, ofPermissions, ofOperations, screens].some(each => each.loading);
  const [isKnown, setKnown] = useState(false);
  if (!isAsking && !isKnown) setKnown(true);
  const rightsOf = (isEdited: boolean) => {
    const part = (saved: PersonRights | undefined, changes: Edits): PersonRights => {
      const { decided, ofRole } = saved ?? NOBODY;
      return { ofRole, decided: isEdited ? applyEdits(decided, changes) : decided };
    };
    return {
      permissions: part(permissions.rights, edits.permissions),
      operations: part(operations.rights, edits.operations),
      catalogue: catalogue.data ?? new Map<string, string>(),
    };
  };
  const saved = rightsOf(false);
  const edited = rightsOf(true);
  // A colleague may have done the same meanwhile: then nothing is left to save.
  const hasNew = {
    permissions: !isSameDecision(saved.permissions.decided, edited.permissions.decided),
    operations: !isSameDecision(saved.operations.decided, edited.operations.decided),
  };
  const isChanged = hasNew.permissions || hasNew.operations;
  useUnsaved(isChanged);

  const savePermissions = async () => {
    const theirs = permissionsOfPerson(await accessControlService.getUserPermissions(userId)).decided;
    const nameOf = (id: string) => rightInWords(rows, saved.catalogue, id);
    const next = await settleRights(saved.permissions.decided, edited.permissions.decided, {
      theirs,
      nameOf,
    });
    await accessControlService.setUserPermissions(userId, permissionList(next));
    permissions.keep(next);
    setEdits(now => ({ ...now, permissions: {} }));
  };
  const saveOperations = async () => {
    const theirs = operationsOfPerson(await accessControlService.getUserOperations(userId)).decided;
    const all = rows.flatMap(row => row.screens).flatMap(screen => screen.operations);
    const nameOf = (key: string) => all.find(({ opId }) => key.endsWith(` ${opId}`))?.label ?? key;
    const next = await settleRights(saved.operations.decided, edited.operations.decided, { theirs, nameOf });
    await accessControlService.setUserOperations(userId, operationList(next));
    operations.keep(next);
    setEdits(now => ({ ...now, operations: {} }));
  };
  // One half that is refused doesn't take the other one along, and keeps what was chosen.
  const save = useAction(
    async () => {
      const problems: string[] = [];
      if (hasNew.permissions)
        await savePermissions().catch(error =>
          problems.push(apiErrorMessage(error, 'Failed to save permissions.')),
        );
      if (hasNew.operations)
        await saveOperations().catch(error =>
          problems.push(apiErrorMessage(error, 'Failed to save screen operations.')),
        );
      void followRights();
      if (problems.length > 0) throw new Error(problems.join(' '));
    },
    { reload: [ofPermissions, ofOperations], done: 'Access saved.' },
  );

  const reset = async (reason?: string) => {
    try {
      await accessControlService.resetUserPermissions(userId);
    } catch (error) {
      Toast.error(apiErrorMessage(error, 'Failed to reset permissions.'));
      return;
    }
    permissions.keep({});
    setEdits({ permissions: {}, operations: {} });
    void activityLogService.log({
      action: 'RESET_ACCESS',
      module: 'access-control',
      page: 'access-control',
      resourceType: 'User',
      resourceId: userId,
      reason: `${name || email}: ${reason ?? ''}`,
    });
    const left = ofOperations.data
      ? await accessControlService.setUserOperations(userId, []).then(
          () => undefined,
          error => apiErrorMessage(error, 'request failed'),
        )
      : 'their list could not be loaded';
    if (left) Toast.warning(`Permissions were reset, but the per-operation overrides were not: ${left}`);
    else {
      operations.keep({});
      Toast.success('Reset to role defaults.');
    }
    await Promise.all([ofPermissions.reload(), ofOperations.reload(), followRights()]);
  };

  return {
    rows,
    saved,
    edited,
    edits,
    setEdits,
    isChanged,
    save,
    reset,
    loading: !isKnown,
    isOwn,
    /** No switch can be moved now. */
    isFixed: save.busy || isOwn,
    catalogue,
    screens,
    /** The switches of a list that was never read stay locked: a save would replace what nobody has seen. */
    ofPermissions,
    ofOperations,
    hasScreens: (screens.data ?? []).length > 0,
  };
}
export type PersonAccessState = ReturnType<typeof usePersonAccess>;
