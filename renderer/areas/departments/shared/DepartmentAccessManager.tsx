/*
 * Shows who has access to one department and lets that be changed: pending requests, Department
 * Admins and the other members. Two loads, one for members and one for requests, feed the cards,
 * and the members are split by role into two of them. Approvals, role changes, suspensions and
 * removals are each wrapped as a Change and run by one shared action, which reloads both lists
 * afterwards. While it runs, the controls in the cards are disabled together. New people are asked
 * for in two dialogs that stand apart from that action.
 */
import { Alert, Button, Checkbox, Select, Stack, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { type Action, useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { askPerson } from '#ui/dialogs/usePrompt';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { DepartmentMember, MemberChange } from '../services/workspace/people';
import { DEPARTMENT_MEMBER_ROLES, ENROLMENT_RECORD_TABS, TAB_ACCESS_LEVELS } from '../vocabulary';
import { AccessRequestRow, PRESETS, requesterName } from './AccessRequestRow';
import { AppointDepartmentAdminDialog } from './AppointDepartmentAdminDialog';
import { RequestMemberDialog } from './RequestMemberDialog';
import { isRemovalMeant } from './removal';
import './access-manager.css';

interface DepartmentAccessManagerProps {
  departmentId: string;
  departmentName: string;
  /** May take the role of a Department Admin away. */
  canAppointAdmins: boolean;
  /** The signed-in person, who can't remove themselves. */
  userId: string;
  /** After each change: the rights of whoever made it may have changed too. */
  onChanged?: () => void;
}

/**
 * One write held as data, so that a single action can run approvals, access changes and removals
 * alike. Nothing goes to the server until the action calls `send`; `done` is the sentence to
 * report once that has succeeded.
 */
interface Change {
  /** The person or request that it is about: their controls wait. */
  of: string;
  send: () => Promise<unknown>;
  done: string;
}

/** Who runs a department, who may use its workspace and how, and who asks to. */
export function DepartmentAccessManager(props: DepartmentAccessManagerProps) {
  const { departmentId, departmentName, canAppointAdmins, onChanged } = props;
  // Which dialog is open, or undefined for none. As it is one value and not two flags, the two
  // dialogs can't stand open together.
  const [asking, setAsking] = useState<'admin' | 'member'>();
  // Both the admins and the other members are taken from this one load, so somebody who loses the
  // admin role moves from one card to the other in a single reload.
  const members = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.listMembers(departmentId, signal),
    changes: ['enrolments'],
  });
  // Loaded apart from the members, so that a failure of one list leaves the other usable. The
  // first answer also decides where the requests card stands.
  const requests = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.listRequests(departmentId, signal),
    changes: ['enrolments'],
  });
  // The only action of the cards. Its busy state reaches the request rows, the admin buttons and
  // the member table, so none of them starts a second write while one is under way. If `send`
  // throws, the success text is never returned and the error goes to ActionError at the top.
  const change = useAction(
    async ({ send, done }: Change) => {
      await send();
      return done;
    },
    { reload: [members, requests], done: done => done, onDone: onChanged },
  );
  // Both lists are empty as long as the members haven't loaded, so an empty list alone doesn't
  // prove that nobody is there. That is why the Members count looks at `members.data` first, and
  // why the notice about a missing admin stands inside Loaded.
  const admins = members.data?.filter(({ memberRole }) => memberRole === 'department_admin') ?? [];
  const others = members.data?.filter(({ memberRole }) => memberRole !== 'department_admin') ?? [];

  // Asks first and sends nothing unless the answer is yes. The name is worked out once, so the
  // question and the success message speak of the person in the same words.
  const removeAdmin = async (person: DepartmentMember) => {
    const name = staffDisplayName(person);
    const isMeant = await askPerson({
      title: `Take the admin role from ${name}?`,
      message: `Only the hospital admin can give it back. ${name} stays a member of ${departmentName}.`,
      confirmLabel: 'Remove admin role',
      cancelLabel: 'Keep admin',
      danger: true,
    });
    if (!isMeant) return;
    await change.run({
      of: person.userId,
      // `keepAsMember` carries out what the question has just promised, that the person stays a
      // member. Change the wording and this flag together.
      send: () =>
        departmentWorkspaceService.removeAdmin(departmentId, person.userId, {
          reason: 'Removed from the Access tab',
          keepAsMember: true,
        }),
      done: `${name} is no longer a Department Admin (still a member).`,
    });
  };

  // Somebody who waits for an answer stands before what nobody has to do anything about. Decided once, and awaited there:
  // a card that comes or goes above the members would push them away under somebody's pointer.
  const [isAsked, setAsked] = useState<boolean>();
  // State is set during rendering here, which React allows when a condition stops it from
  // repeating: after the first answer `isAsked` is no longer undefined. If two requests were
  // waiting it becomes true, and stays true after both are answered, so the card keeps its place.
  if (isAsked === undefined && requests.data) setAsked(requests.data.length > 0);
  // Built once and placed at one of two spots below. While the requests are loading, or if their
  // first load fails, `isAsked` is undefined and the card stands on top, where its error is seen;
  // only an answer without requests moves it under the members.
  const asked = (
    <PageCard title="Access requests" count={requests.data?.length} flush>
      <Text size="sm" c="dimmed" px="md" py="xs">
        People asking to use this workspace. Requests lapse after 14 days.
      </Text>
      <Loaded from={requests} failed="The requests could not be loaded." empty="No pending requests.">
        {all => (
          <Rows label="Access requests" rows={all}>
            {request => (
              <AccessRequestRow
                key={request._id}
                request={request}
                busy={change.running?.[0].of === request._id}
                waits={change.busy}
                onApprove={preset =>
                  void change.run({
                    of: request._id,
                    // The change is filed under the request's id and not under a person's, because
                    // the row compares that id with the running change to show itself as busy. The
                    // other rows only wait.
                    send: () => departmentWorkspaceService.approveRequest(departmentId, request._id, preset),
                    done: `${requesterName(request)} can now use ${departmentName}.`,
                  })
                }
                onReject={note =>
                  void change.run({
                    of: request._id,
                    send: () => departmentWorkspaceService.rejectRequest(departmentId, request._id, note),
                    done: 'Request rejected.',
                  })
                }
              />
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );

  // Each dialog is mounted only while it is asked for, so it starts afresh whenever it is opened.
  // The member dialog is told the ids of admins and members alike as `known`; before the members
  // have loaded, that list is empty.
  return (
    <Stack gap="md">
      <ActionError of={change} />
      {isAsked !== false && asked}
      <PageCard
        title="Department Admins"
        count={admins.length || undefined}
        flush
        tools={
          <Button size="xs" variant="default" onClick={() => setAsking('admin')}>
            Request an admin
          </Button>
        }
      >
        <Text size="sm" c="dimmed" px="md" py="xs">
          They decide who can use the {departmentName} workspace. The hospital admin appoints them.
        </Text>
        <Loaded from={members} failed="The members could not be loaded.">
          {() =>
            admins.length === 0 ? (
              <Alert color="yellow" m="md">
                This department has no Department Admin. The facility Super Admin manages its access until one
                is appointed.
              </Alert>
            ) : (
              <Rows label="Department Admins" rows={admins}>
                {person => (
                  <Row
                    key={person.userId}
                    icon={<PersonAvatar name={staffDisplayName(person)} />}
                    title={
                      <>
                        {staffDisplayName(person)} {person.isPrimaryAdmin && <Tag color="blue">Primary</Tag>}
                      </>
                    }
                    detail={person.roles || 'Department Admin'}
                  >
                    <Text size="sm" c="dimmed">
                      {person.expiresAt ? `Until ${formatDay(person.expiresAt)}` : 'No end date'}
                    </Text>
                    {canAppointAdmins && (
                      <Button
                        size="xs"
                        variant="default"
                        c="red.7"
                        disabled={change.busy}
                        onClick={() => void removeAdmin(person)}
                      >
                        Remove admin role
                      </Button>
                    )}
                  </Row>
                )}
              </Rows>
            )
          }
        </Loaded>
      </PageCard>

      <PageCard
        title="Members"
        count={members.data && others.length}
        flush
        tools={
          <Button size="xs" variant="default" onClick={() => setAsking('member')}>
            Request a member
          </Button>
        }
      >
        <Text size="sm" c="dimmed" px="md" py="xs">
          What each person can see or change in each tab. Membership never goes beyond their role's
          permissions.
        </Text>
        <Loaded from={members} failed="The members could not be loaded.">
          {() => <Members {...props} members={others} change={change} />}
        </Loaded>
      </PageCard>

      {isAsked === false && asked}

      {asking === 'admin' && (
        <AppointDepartmentAdminDialog
          mode="request"
          department={{ _id: departmentId, name: departmentName }}
          onClose={() => setAsking(undefined)}
          onSuccess={onChanged}
        />
      )}
      {asking === 'member' && (
        <RequestMemberDialog
          departmentId={departmentId}
          departmentName={departmentName}
          known={members.data?.map(({ userId }) => userId) ?? []}
          onClose={() => setAsking(undefined)}
        />
      )}
    </Stack>
  );
}

/**
 * `members` comes without the Department Admins, who have their own card. `change` is the action
 * of the whole screen, passed down so that a write started elsewhere also disables the controls in
 * this table.
 */
interface MembersProps extends DepartmentAccessManagerProps {
  members: readonly DepartmentMember[];
  change: Action<[Change]>;
}

/**
 * These two stand outside the component because they need nothing from it, and so the table
 * receives the same functions at every render.
 */
const keyOf = ({ userId }: DepartmentMember) => userId;
const isSuspended = ({ status }: DepartmentMember) => status === 'suspended';

/** What each member may do; each change is sent by itself, so that two admins don't undo each other. */
function Members({ members, change, departmentId, departmentName, userId }: MembersProps) {
  const { busy, run } = change;
  // The cells read `busy` for their disabled state, so it has to be a dependency: without it the
  // controls would keep the state they had when the columns were built. Otherwise the columns stay
  // the same between renders.
  const columns = useMemo((): Column<DepartmentMember>[] => {
    // The way that the preset, tab and export cells share. `done` is only the end of the sentence,
    // put straight after the name, so it brings its own colon and space.
    const send = (person: DepartmentMember, changed: MemberChange, done: string) =>
      void run({
        of: person.userId,
        send: () => departmentWorkspaceService.updateMember(departmentId, person.userId, changed),
        done: `${staffDisplayName(person)}${done}`,
      });
    return [
      personColumn(
        'name',
        'Member',
        person => [
          staffDisplayName(person),
          person.status === 'suspended' && 'Suspended',
          person.roles,
          person.expiresAt && `until ${formatDay(person.expiresAt)}`,
        ],
        { width: 190 },
      ),
      {
        id: 'preset',
        title: 'Preset',
        width: 120,
        // A preset that isn't among the known roles, an empty one included, reads "Custom". The
        // cell does the same for an empty preset by passing null, which makes the Select show its
        // placeholder.
        value: person => DEPARTMENT_MEMBER_ROLES[person.preset]?.label ?? 'Custom',
        cell: person => (
          <Select
            className="da-select"
            aria-label={`Preset of ${staffDisplayName(person)}`}
            placeholder="Custom"
            data={PRESETS}
            value={person.preset || null}
            disabled={busy}
            onChange={preset =>
              preset && send(person, { preset }, `: access set to ${DEPARTMENT_MEMBER_ROLES[preset]?.label}.`)
            }
            allowDeselect={false}
            comboboxProps={{ width: 160 }}
          />
        ),
      },
      ...ENROLMENT_RECORD_TABS.options.map(
        (tab): Column<DepartmentMember> => ({
          id: tab.value,
          title: tab.label,
          // A tab that is missing from `tabAccess` counts as 'none'. The cell uses the same
          // fallback; if the two differed, the column's value would contradict what the control
          // shows.
          value: person => TAB_ACCESS_LEVELS.label(person.tabAccess[tab.value] ?? 'none'),
          // Only the tab that was touched is sent, for example one key with its new level, and not
          // the whole `tabAccess`. String() is needed because that object also holds the export
          // flag, so a value in it isn't certain to be text.
          cell: person => (
            <Select
              className="da-select"
              aria-label={`${tab.label} for ${staffDisplayName(person)}`}
              data={TAB_ACCESS_LEVELS.options}
              value={String(person.tabAccess[tab.value] ?? 'none')}
              disabled={busy}
              onChange={level =>
                level &&
                send(person, { tabAccess: { [tab.value]: level } }, `: ${tab.label} set to ${level}.`)
              }
              allowDeselect={false}
            />
          ),
        }),
      ),
      {
        id: 'export',
        title: 'Export',
        // Only a real `true` counts as allowed, so a member without the flag is shown as not
        // allowed to export.
        value: person => person.tabAccess.export === true,
        cell: person => (
          <Checkbox
            aria-label={`Export for ${staffDisplayName(person)}`}
            checked={person.tabAccess.export === true}
            disabled={busy}
            onChange={event => {
              // The new state of the box, needed both for the change and for its wording: clearing
              // it sends `export: false` and ends the message with "export not allowed."
              const allowed = event.currentTarget.checked;
              send(person, { tabAccess: { export: allowed } }, `: export ${allowed ? '' : 'not '}allowed.`);
            }}
          />
        ),
      },
    ];
  }, [busy, run, departmentId]);

  // Waits for the confirmation in `isRemovalMeant` and stops without a message if it is declined.
  // Nothing is taken out of the table here: the row goes when the action reloads the members.
  const remove = async (person: DepartmentMember) => {
    const name = staffDisplayName(person);
    if (!(await isRemovalMeant({ departmentId, departmentName, userId: person.userId, name }))) return;
    await run({
      of: person.userId,
      send: () =>
        departmentWorkspaceService.removeMember(departmentId, person.userId, 'Removed from the Access tab'),
      done: `${name} removed.`,
    });
  };
  // Switches between two states: 'suspended' becomes 'active', and whatever else the status is
  // becomes 'suspended'. No question comes first, unlike a removal, and the same menu entry turns
  // it back.
  const suspend = (person: DepartmentMember) => {
    const status = person.status === 'suspended' ? 'active' : 'suspended';
    const word = status === 'active' ? 'reactivated' : 'suspended';
    return run({
      of: person.userId,
      send: () => departmentWorkspaceService.updateMember(departmentId, person.userId, { status }),
      done: `${staffDisplayName(person)} ${word}.`,
    });
  };
  return (
    <DataTable
      label="Members"
      rows={members}
      columns={columns}
      rowKey={keyOf}
      people
      done={isSuspended}
      pageSize={10}
      empty="No members yet. Ask the hospital admin for someone — they appear here once approved."
      actions={person => [
        {
          label: person.status === 'suspended' ? 'Reactivate' : 'Suspend',
          disabled: busy,
          onClick: () => void suspend(person),
        },
        person.userId !== userId && { label: 'Remove', disabled: busy, onClick: () => void remove(person) },
      ]}
    />
  );
}
