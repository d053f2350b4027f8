/*
 * Shows the rights of one person as rows, next to the panel of unsaved changes. Rows and panel
 * share the one access object from usePersonAccess: a switch in a row alters its edits, and the
 * panel words, undoes or saves them. The reset takes another path, since it calls the access
 * object directly after a confirmation with a reason and never appears among the edits.
 */
import { Alert, Button } from '@mantine/core';
import { useState } from 'react';
import { inWords } from '#core/kit/words';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StoredPersonCell } from '#ui/people/StoredPersonCell';
import { ChangesPanel } from './ChangesPanel';
import { ScreenRow } from './ScreenRow';
import { type AccessPerson, usePersonAccess } from './usePersonAccess';

/** What one person may do. Nothing is saved before the list at the right has said it in words. */
export function PersonAccess({ person }: { person: AccessPerson }) {
  const access = usePersonAccess(person);
  // isOwn only brings up the notice. What locks the controls is isFixed, here for the reset and in
  // the rows for their switches.
  const { rows, catalogue, screens, ofPermissions, ofOperations, isOwn, isFixed } = access;
  const [isResetting, setResetting] = useState(false);
  // An empty name falls through to the email, and an empty email to the general words, because
  // this text is also put into whole sentences below.
  const who = person.name || person.email || 'this staff member';
  // A source counts as failed only when it has no data and is not loading, so one that still has
  // its earlier data brings no notice. Each has its own retry. If only ofOperations fails, one
  // notice appears and the switches of operations stay locked, while permissions can still be
  // changed.
  const failed = [
    { from: catalogue, what: 'The list of permissions could not be loaded.' },
    { from: screens, what: 'The single operations of the screens could not be loaded.' },
    { from: ofPermissions, what: `${who}’s permissions could not be loaded, so they cannot be changed now.` },
    {
      from: ofOperations,
      what: `${who}’s single operations could not be loaded, so they cannot be changed now.`,
    },
  ].filter(({ from }) => !from.data && !from.loading);
  return (
    <div className="ac-work">
      <PageCard
        flush
        title={
          <StoredPersonCell
            name={who}
            picture={person.picture}
            detail={[person.roles.map(inWords).join(', '), person.email].filter(Boolean).join(' · ')}
          />
        }
        tools={
          <Button
            variant="default"
            size="xs"
            disabled={isFixed || !ofPermissions.data}
            onClick={() => setResetting(true)}
          >
            Reset to role defaults
          </Button>
        }
      >
        {isOwn && (
          <Alert color="info" m="md">
            These are your own rights. Another administrator can change them.
          </Alert>
        )}
        {failed.map(({ from, what }) => (
          <LoadFailed
            key={what}
            what={what}
            error={from.error}
            onRetry={from.reload}
            busy={from.refreshing}
          />
        ))}
        {access.loading ? (
          <SkeletonRows />
        ) : rows.length === 0 ? (
          <EmptyState
            size="small"
            title="This role has no rights to change"
            description="Its dashboard does not ask for any."
          />
        ) : (
          <ul>
            {rows.map(row => (
              <ScreenRow key={row.rowId} row={row} access={access} />
            ))}
          </ul>
        )}
      </PageCard>
      <ChangesPanel name={who} access={access} />
      {isResetting && (
        <ConfirmModal
          title="Reset to role defaults?"
          message={`This removes every individual permission override AND every per-operation override for ${who}, and cannot be undone. They will be left with exactly their role defaults.`}
          confirmLabel="Reset permissions"
          cancelLabel="Cancel"
          danger
          reasonLabel="Reason for reset"
          reasonPlaceholder="e.g. role change, offboarding, mistaken grant"
          reasonRequired
          onConfirm={reason => {
            // Closes the dialog before the reset starts, so it does not stay open over the page
            // while the request runs.
            setResetting(false);
            return access.reset(reason);
          }}
          onCancel={() => setResetting(false)}
        />
      )}
    </div>
  );
}
