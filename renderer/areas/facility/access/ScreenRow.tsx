/*
 * Draws one row of the access editor: the switch for the right that opens the screen and, once
 * unfolded, the single operations and the permissions beneath them. The switches show the edited
 * state, and moving one passes an updater to setEdits that works out new edits from the saved
 * decisions and the latest edits. Nothing is sent to the server from here. The screen's switch
 * moves its own right together with those of its tasks, whereas the switch of an operation writes
 * an override for that operation alone.
 */
import { Switch, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';
import type { ScreenOperation } from '#core/access/accessService';
import { counted } from '#core/display/counts';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import {
  alsoAffected,
  type EditorRow,
  type EditorTask,
  editOperation,
  editRights,
  grantInWords,
  isOn,
  isOperationOn,
  lackingRights,
  operationDefault,
  operationKey,
  rightsGiven,
  rightsOfRow,
  unprovisioned,
} from './accessRules';
import type { PersonAccessState } from './usePersonAccess';

/**
 * The tooltips below append the missing permissions to this sentence, so it has to end as a
 * complete one.
 */
const NOT_PROVISIONED =
  'The server does not know this permission yet, so nobody can be given it here. Whoever runs the server has to add it.';
/**
 * Takes the place of the source label where a right has no id in the catalogue. The switch beside
 * it is disabled as well.
 */
const UNAVAILABLE = '⚠ Unavailable — permission not provisioned';

/** What checks an operation: the server, or the screen alone. */
const ENFORCEMENT: Readonly<Record<string, { label: string; color: string; hint: string }>> = {
  server: {
    label: 'Server',
    color: 'good',
    hint: 'The server refuses this to everybody who may not do it.',
  },
  partial: {
    label: 'Partly server',
    color: 'warning',
    hint: 'The server checks a part of this; the rest is only hidden on the screen.',
  },
  'ui-only': {
    label: 'Screen only',
    color: 'neutral',
    hint: 'The screen hides this from whoever may not do it; the server does not check it by itself.',
  },
};

/**
 * Tells where a right comes from. Here undefined means that nobody decided, while false is a
 * decision of its own, so the test compares with undefined: false gives “Custom deny”, undefined
 * gives the usual source such as “From role”.
 */
const Source = ({ decided, usual, hint }: { decided?: boolean; usual: string; hint?: string }) =>
  decided === undefined ? (
    <small title={hint}>{usual}</small>
  ) : (
    <Tag color={decided ? 'info' : 'urgent'}>{decided ? 'Custom grant' : 'Custom deny'}</Tag>
  );

interface RowProps {
  row: EditorRow;
  access: PersonAccessState;
}

/**
 * One operation with two separate ways to edit. The switch changes only the operation overrides,
 * and “Turn on too” changes only the permissions that the operation needs.
 */
function OperationLine({
  row,
  access,
  screenId,
  operation,
}: RowProps & { screenId: string; operation: ScreenOperation }) {
  const { edited, saved, setEdits, isFixed, ofOperations, ofPermissions } = access;
  // Joins screen and operation, as in 'beds beds.roster.publish', so that an override counts for
  // the screen on which it was made.
  const key = operationKey(screenId, operation.opId);
  const decided = edited.operations.decided[key];
  // Can be true with no override at all, because an undecided operation takes its state from its
  // defaults. That is why this is kept apart from decided.
  const on = isOperationOn(row, [screenId, operation], edited);
  // Looks at the stored operations alone, so these switches can be locked while those of the
  // tasks, which wait for ofPermissions, still work.
  const isLocked = !ofOperations.data;
  // A missing value becomes '', which has no entry, and an unknown word has none either. Both fall
  // back to “Screen only”, so the tag does not claim a server check that the catalogue has not
  // stated.
  const enforcement = ENFORCEMENT[operation.enforcement ?? ''] ?? ENFORCEMENT['ui-only']!;
  const routes = operation.enforcedRoutes ?? [];
  const missing = unprovisioned(operation, edited.catalogue);
  // Warns only about an explicit grant, since an operation that is off or undecided promises
  // nothing. Without loaded permissions nobody can tell what is lacking, so the list stays empty
  // then. The button that turns the rights on appears only if every lacking one has an id, because
  // a right without an id cannot be edited.
  const lacking = decided === true && ofPermissions.data ? lackingRights(operation, edited) : [];
  const names = lacking.map(({ name }) => grantInWords(name));
  // Decides the wording only: an operation that names no permissions follows the visibility of its
  // screen instead.
  const needs = (operation.permissions ?? []).length > 0;
  const flip = () => {
    // The default goes along so that an override equal to it need not be kept. With a default of
    // off, turning on records an edit, and turning off again removes it instead of recording a
    // denial.
    const usual = operationDefault(row, operation, edited);
    setEdits(now => ({
      ...now,
      operations: editOperation(saved.operations, now.operations, key, { wanted: !on, usual }),
    }));
  };
  // The key alone counts, whatever value the edit holds. Undefined leaves the attribute out,
  // whereas React would write false as data-changed="false", which a plain attribute selector
  // still matches.
  return (
    <li data-changed={key in access.edits.operations || undefined}>
      <div>
        <span className="ac-name">
          {operation.label}{' '}
          <Tag
            color={enforcement.color}
            title={enforcement.hint + (routes.length > 0 ? `\n\nAPI: ${routes.join(', ')}` : '')}
          >
            {enforcement.label}
          </Tag>{' '}
          {operation.sensitive && (
            <Tag
              color="warning"
              title="Sensitive operation. The screen master switch deliberately never grants it — least privilege by default. Turn it on here, on purpose, for this person only."
            >
              🔒 Sensitive
            </Tag>
          )}{' '}
          {missing.length > 0 && (
            <Tag color="warning" title={`${NOT_PROVISIONED} Missing: ${missing.join(', ')}`}>
              ⚠ Partial — {missing.join(', ')} not provisioned
            </Tag>
          )}
        </span>
        <Source
          decided={decided}
          usual={!ofPermissions.data ? 'Not known' : needs ? 'From permissions' : 'From screen access'}
          hint={
            needs
              ? 'Follows the permissions below — no per-operation override recorded.'
              : 'Follows whether this screen is visible — no per-operation override recorded.'
          }
        />
        <Switch
          size="xs"
          aria-label={`${operation.label} (${enforcement.label})`}
          title={
            isLocked
              ? 'Read-only: this staff member’s saved per-operation settings could not be loaded, so an edit here would overwrite settings that are not shown. Retry the load first.'
              : enforcement.hint
          }
          checked={on}
          disabled={isLocked || isFixed}
          onChange={flip}
        />
      </div>
      {lacking.length > 0 && (
        <p className="ac-warning">
          <span
            title={`Granted for this person, but the permissions this action needs (${lacking.map(({ name }) => name).join(', ')}) are currently off, so the server will still refuse it. Turn those on under “Underlying permissions” below for this grant to have any effect.`}
          >
            ⚠ Needs permissions: {names.join(', ')}
          </span>
          {lacking.every(({ id }) => id) && (
            <UnstyledButton
              disabled={isFixed}
              onClick={() =>
                setEdits(now => ({
                  ...now,
                  permissions: editRights(
                    saved.permissions,
                    now.permissions,
                    lacking.map(({ id }) => id!),
                    true,
                  ),
                }))
              }
            >
              Turn on too
            </UnstyledButton>
          )}
        </p>
      )}
    </li>
  );
}

/**
 * One permission beneath a screen. Where perm is undefined the line stays visible, but its switch
 * is off and disabled and the tooltip names what is missing.
 */
function TaskLine({ task, access }: { task: EditorTask; access: PersonAccessState }) {
  const { saved, edited, setEdits, isFixed, ofPermissions } = access;
  const { perm, missing } = task;
  const hint = `${NOT_PROVISIONED} Missing: ${missing.join(', ')}`;
  return (
    <li data-changed={(perm && perm in access.edits.permissions) || undefined}>
      <div>
        <span className="ac-name">{task.label}</span>
        {perm ? (
          <Source
            decided={edited.permissions.decided[perm]}
            usual={ofPermissions.data ? 'From role' : 'Not known'}
          />
        ) : (
          <Tag color="warning" title={hint}>
            {UNAVAILABLE}
          </Tag>
        )}
        <Switch
          size="xs"
          aria-label={task.label}
          checked={perm !== undefined && isOn(edited.permissions, perm)}
          disabled={!perm || !ofPermissions.data || isFixed}
          onChange={event => {
            // The switch is already disabled in this case. The check also narrows perm to a string
            // for the list handed to editRights.
            if (!perm) return;
            // Read before setEdits, because the updater may run after the event is over, when
            // React has cleared currentTarget.
            const { checked } = event.currentTarget;
            // Starts from the latest edits and not from those of this render, so that two quick
            // changes do not lose one another.
            setEdits(now => ({
              ...now,
              permissions: editRights(saved.permissions, now.permissions, [perm], checked),
            }));
          }}
        />
      </div>
    </li>
  );
}

const operationsOf = (count: number) => counted(count, 'operation');

/** One right that opens screens, with all that belongs to them. */
export function ScreenRow({ row, access }: RowProps) {
  const { rows, edited, saved, setEdits, isFixed, ofPermissions, hasScreens } = access;
  const [isOpen, setOpen] = useState(false);
  // Matters only for a row that has operations and tasks. With no operations the tasks are listed
  // at once, without this second fold.
  const [showsRights, setShowsRights] = useState(false);
  // Describes the last move of the screen's switch and is drawn only inside the unfolded part.
  const [note, setNote] = useState('');
  const { label, tasks, screens, viewPerm, viewKey, navIds, roles } = row;
  // A row without a known view permission counts as off, and its switch is disabled too.
  const on = viewPerm !== undefined && isOn(edited.permissions, viewPerm);
  // Screens without operations get no section. With 3, 0 and 2 operations on its screens, a row
  // shows two sections and a count of 5.
  const withOperations = screens.filter(({ operations }) => operations.length > 0);
  const count = withOperations.reduce((sum, { operations }) => sum + operations.length, 0);
  // A row with nothing inside cannot be unfolded. The markup tests this together with isOpen,
  // since the state may still be true when the content has gone.
  const hasContent = tasks.length > 0 || count > 0;
  const affected = alsoAffected(row, rows);
  // Looks at the screen's own right only. A changed task or operation is marked on its own line.
  const isChanged = viewPerm !== undefined && viewPerm in access.edits.permissions;

  // The two directions use different sets. Turning on asks rightsGiven, which also looks at the
  // saved decisions and may leave out a task; turning off takes what rightsOfRow names for the
  // row. The ids are fixed before the update, because the note below counts with the same ones.
  const change = (wanted: boolean) => {
    const ids = wanted ? rightsGiven(row, saved.permissions) : rightsOfRow(row);
    setEdits(now => ({
      ...now,
      permissions: editRights(saved.permissions, now.permissions, ids, wanted),
    }));
    const moved = tasks.filter(({ perm }) => !perm || ids.includes(perm)).length;
    // With four tasks of which three moved, the note reads “3 of its 4 tasks”; when the whole set
    // moved it reads “its 4 tasks”, and for a single one “its task”. If none moved, the note is
    // emptied, so that an earlier one does not remain.
    const all = tasks.length === 1 ? 'its task' : `its ${tasks.length} tasks`;
    const along = moved === tasks.length ? all : `${moved} of ${all}`;
    setNote(
      moved === 0
        ? ''
        : wanted
          ? `Turning the screen on gave ${along} along with it.`
          : `Turning the screen off took ${along} away with it.`,
    );
    // Unfolds the row in both directions, because the note about the tasks would otherwise stay
    // hidden.
    if (tasks.length > 0) setOpen(true);
  };
  // Within a screen the sensitive operations stand last. toSorted is stable, so both groups keep
  // their catalogued order, and it sorts a copy, so the list shared through the row is not
  // rearranged.
  return (
    <li className="ac-screen" data-changed={isChanged || undefined}>
      <div>
        <UnstyledButton
          aria-expanded={isOpen && hasContent}
          disabled={!hasContent}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen && hasContent ? <IconChevronDown size={16} /> : <IconChevronRight size={16} />}
          <b>{label}</b>
          {count > 0 && <small title="Operations this screen provides">{operationsOf(count)}</small>}
          {navIds.length > 1 && (
            <small title={`One permission (${viewKey}) governs all of: ${navIds.join(', ')}`}>
              {navIds.length} screens
            </small>
          )}
          {roles.length > 0 && <small>via {roles.map(inWords).join(', ')}</small>}
        </UnstyledButton>
        {viewPerm ? (
          <Source
            decided={edited.permissions.decided[viewPerm]}
            usual={ofPermissions.data ? 'From role' : 'Not known'}
          />
        ) : (
          <Tag color="warning" title={`${NOT_PROVISIONED} Missing: ${viewKey}`}>
            {UNAVAILABLE}
          </Tag>
        )}
        <Switch
          aria-label={`Access to ${label}`}
          title="Give access to this screen (grants all its tasks; turning it off revokes them)"
          checked={on}
          disabled={!viewPerm || !ofPermissions.data || isFixed}
          onChange={event => change(event.currentTarget.checked)}
        />
      </div>
      {affected.length > 0 && (
        <p className="ac-affects">
          Also affects: {affected.join(', ')} — they share a permission with this row, so both the ON and OFF
          direction apply to them too.
        </p>
      )}
      {isOpen && hasContent && (
        <div className="ac-inside">
          {note && <p role="status">{note}</p>}
          {viewPerm && !on && ofPermissions.data && (
            <p>Turn on the screen above so these operations take effect.</p>
          )}
          {withOperations.map(screen => (
            <section key={screen.screenId}>
              {screens.length > 1 && <h4>{screen.label}</h4>}
              <ul className="ac-operations">
                {screen.operations
                  .toSorted((a, b) => Number(a.sensitive ?? false) - Number(b.sensitive ?? false))
                  .map(operation => (
                    <OperationLine
                      key={operation.opId}
                      row={row}
                      access={access}
                      operation={operation}
                      screenId={screen.screenId}
                    />
                  ))}
              </ul>
            </section>
          ))}
          {count === 0 && hasScreens && (
            <p>
              No operations are catalogued for this screen yet — only the underlying permissions below can be
              edited here.
            </p>
          )}
          {tasks.length > 0 && count > 0 && (
            <UnstyledButton
              className="ac-more"
              aria-expanded={showsRights}
              onClick={() => setShowsRights(!showsRights)}
            >
              {showsRights ? <IconChevronDown size={14} /> : <IconChevronRight size={14} />}
              Underlying permissions ({tasks.length})
            </UnstyledButton>
          )}
          {tasks.length > 0 && (count === 0 || showsRights) && (
            <ul className="ac-operations">
              {tasks.map(task => (
                <TaskLine key={task.key} task={task} access={access} />
              ))}
            </ul>
          )}
        </div>
      )}
    </li>
  );
}
