/*
 * Lists the people who may use the dashboard, with counts above, and changes their accounts. The
 * filters feed one load that fetches a single page; a second load brings the counts and ignores
 * the filters. A step from a row's menu asks first if it takes access away, then sends its request
 * and reloads both. While it runs, `during` lays the expected outcome over the loaded rows.
 * Inviting, editing and viewing sessions happen in dialogs that share one state, so at most one is
 * open.
 */
import { Button, Select, Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconUserPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { asText, expectPage, type Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionUser';
import { vocabulary } from '#ui/badges/vocabulary';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import type { Column } from '#ui/table/tableRules';
import { type MinistryUser, normalizeMinistryUser } from '../../services/ministryUser';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { EditUserDialog } from './EditUserDialog';
import { InviteDialog } from './InviteDialog';
import {
  type AreaNames,
  initialsOf,
  ministryCountsOf,
  ROLE_OPTIONS,
  roleFilterCode,
  seesText,
  userSessionsOf,
  whoIs,
} from './ministryRules';
import { useAreaNames } from './useAreaNames';
import '../surveillance-settings.css';

/**
 * These words are also compared with `user.status` to choose a row's actions, so renaming one here
 * means changing it there.
 */
const accountStatus = vocabulary({
  Active: ['Active'],
  Pending: ['Pending', 'warning'],
  Suspended: ['Suspended', 'neutral'],
});
/**
 * Only the first page is ever fetched. With 120 matches the list shows 50, and a line above it
 * says "The first 50 of 120".
 */
const LIMIT = 50;

/** Somebody of the list, with the country that they work for. */
type Person = MinistryUser & { country: string };
/**
 * The country is read from the raw record and laid over the normalized user; `areasOf` needs it
 * for each row.
 */
const personOf = (user: Fields): Person => ({
  ...normalizeMinistryUser(user),
  country: asText(user.country),
});

type Step = 'suspend' | 'reactivate' | 'resend' | 'delete';

/**
 * The client's methods are handed over as bare references and called through this record, so they
 * must not depend on `this` being the client.
 */
const SEND: Record<Step, (id: string) => Promise<unknown>> = {
  // Suspending is an ordinary update of the status, while the other steps have calls of their own.
  suspend: id => surveillanceApiClient.updateMinistryUser(id, { status: 'Suspended' }),
  reactivate: surveillanceApiClient.reactivateMinistryUser,
  resend: surveillanceApiClient.resendMinistryInvite,
  delete: surveillanceApiClient.deleteMinistryUser,
};
/**
 * Each text finishes a sentence that begins with `whoIs`, such as "Ana Kila is suspended".
 */
const DONE: Record<Step, string> = {
  suspend: 'is suspended',
  reactivate: 'can sign in again',
  resend: 'gets the invitation again',
  delete: 'is deleted',
};

/** What a row shows while a step of it is under way. */
function during(users: Person[], step?: Step, id?: string): Person[] {
  // The loaded rows themselves are never altered, here or below. As soon as no step is given, they
  // show again as the server sent them, also after a step that failed.
  if (step === 'delete') return users.filter(user => user.id !== id);
  // Sending the invitation again changes no status, so it leaves the rows as they are.
  const status = step === 'suspend' ? 'Suspended' : step === 'reactivate' ? 'Active' : undefined;
  return status ? users.map(user => (user.id === id ? { ...user, status } : user)) : users;
}

/**
 * The person's own country comes before the general one, which steps in only when theirs is empty.
 * The area codes are looked up in the same map for everybody.
 */
const areasOf = (names: AreaNames, { country }: Person): AreaNames => ({
  ...names,
  country: country || names.country,
});

/**
 * The area column holds on to `names`, so the list has to be built again when they change.
 */
const columnsWith = (names: AreaNames): Column<Person>[] => [
  {
    id: 'name',
    title: 'Name',
    value: user => user.name,
    cell: user => (
      <span className="st-person">
        <i aria-hidden>{initialsOf(user.name)}</i>
        <span>
          {user.name}
          <small>{user.email}</small>
        </span>
      </span>
    ),
  },
  { id: 'role', title: 'Role', value: user => user.role },
  {
    id: 'dept',
    title: 'Department',
    value: user => user.dept,
    cell: ({ dept }) => <CellLines>{dept}</CellLines>,
  },
  {
    id: 'area',
    title: 'Area',
    whole: true,
    // The column's title already says what this is, so "Sees Atua only" becomes "Atua only". The
    // warning "Without a code this may open all of …" does not begin that way and stays whole.
    value: user => seesText(user.geoLevel, user.geoCodes, areasOf(names, user)).text.replace(/^Sees /, ''),
  },
  { id: 'tfa', title: 'Two-step', value: user => (user.tfa ? 'On' : 'Off') },
  { id: 'lastLogin', title: 'Last sign-in', value: user => user.lastLogin },
  { id: 'status', title: 'Status', cell: user => <accountStatus.Badge of={user.status} /> },
];

function SessionsDialog({ user, onClose }: { user: MinistryUser; onClose: () => void }) {
  const sessions = useLoaded({
    choice: [user.id],
    // The signal is passed on so that the request can be called off when its answer is no longer
    // wanted.
    load: async signal => userSessionsOf(await surveillanceApiClient.getUserSessions(user.id, { signal })),
  });
  return (
    <Dialog
      title={`Sessions of ${whoIs(user)}`}
      size={560}
      onClose={onClose}
      foot={<Button onClick={onClose}>Close</Button>}
    >
      <Loaded from={sessions} failed="The sessions could not be loaded." empty="Not signed in anywhere">
        {rows => (
          <Rows label="Sessions" rows={rows}>
            {({ id, device, ipAddress, at }) => (
              <Row
                key={id}
                title={device}
                detail={[ipAddress, at && formatDateTime(at)].filter(Boolean).join(' · ')}
              />
            )}
          </Rows>
        )}
      </Loaded>
    </Dialog>
  );
}

/** Who may use the surveillance dashboard, and how much of the country each of them sees. */
export function MinistryUsersTab() {
  const prompt = usePrompt();
  const names = useAreaNames();
  // An empty role means no filter; the clearable Select reports null for that, which is turned
  // into an empty text.
  const [filters, setFilters] = useState({ status: 'All', role: '', search: '' });
  // The box follows the typing at once, but the list waits for 300 ms of quiet. Trimming comes
  // first, so a space at the end starts no new search.
  const [search] = useDebouncedValue(filters.search.trim(), 300);
  // The type ties a user to editing and sessions, so neither can be opened without one.
  const [dialog, setDialog] = useState<{ kind: 'invite' } | { kind: 'edit' | 'sessions'; user: Person }>();
  const close = () => setDialog(undefined);

  // Whatever `load` reads from the filters must stand here too, or a change of it would not fetch
  // the list again. It takes the delayed search, not the typed one.
  const users = useLoaded({
    view: [filters.status, filters.role, search],
    // Unset filters become undefined and so narrow nothing. The others are put in the server's
    // form: "Pending" goes as "pending", "Super Admin" as "super_admin".
    load: async signal => {
      const query = {
        limit: LIMIT,
        page: 1,
        search: search || undefined,
        status: filters.status === 'All' ? undefined : filters.status.toLowerCase(),
        role: filters.role ? roleFilterCode(filters.role) : undefined,
      };
      const page = expectPage(await surveillanceApiClient.listMinistryUsers(query, { signal }), 'users');
      // Where the server gives no total, the rows at hand are counted, and the line about a
      // shortened list then stays away.
      return { rows: page.rows.map(personOf), total: page.total ?? page.rows.length };
    },
  });
  // No filter is passed, so the tiles do not change with a search.
  const counts = useLoaded({
    load: async signal => ministryCountsOf(await surveillanceApiClient.getMinistryUserStats({}, { signal })),
  });
  // Steps and invitations can change the counts as well as the list, so both are fetched side by
  // side and awaited together. The edit dialog gets only `users`, as it sends no status.
  const both = { reload: async () => void (await Promise.all([users.reload(), counts.reload()])) };

  const act = useAction(
    async (step: Step, user: MinistryUser) => {
      // The sentence is made only after the request has succeeded; a failure leaves the function
      // here and no success is announced.
      await SEND[step](user.id);
      return `${whoIs(user)} ${DONE[step]}`;
    },
    { done: text => text, reload: both },
  );
  const handleMinistryUserAction = async (step: Step, user: MinistryUser) => {
    // An empty question means that none is asked. Reactivating and sending an invitation again
    // take nothing away, so they run straight from the menu.
    const question = {
      suspend: `Revoke access for ${whoIs(user)}? They will be suspended and unable to log in.`,
      delete: `Permanently delete ${whoIs(user)}? This cannot be undone.`,
      reactivate: '',
      resend: '',
    }[step];
    // Only deleting and suspending get as far as the prompt, which is why its wording tells just
    // these two apart.
    const agreed =
      !question ||
      (await prompt.confirm({
        title: step === 'delete' ? 'Delete this person?' : 'Suspend this person?',
        message: question,
        confirmLabel: step === 'delete' ? 'Delete' : 'Revoke access',
        danger: true,
      }));
    if (agreed) await act.run(step, user);
  };
  // Each of these items is disabled while `act` is busy, whichever row it is working on, so a
  // second step cannot be started from the menu meanwhile.
  const step = (label: string, name: Step, user: MinistryUser, danger?: boolean): RowAction => ({
    label,
    danger,
    disabled: act.busy,
    onClick: () => void handleMinistryUserAction(name, user),
  });
  // Compared with each row's id, so that people are not offered to suspend or delete themselves.
  const ownId = getCurrentUser()?.id;
  // Kept in state so that the table gets the same array on each render, until the names change.
  const [columns, setColumns] = useState(() => ({ names, list: columnsWith(names) }));
  // Setting state while rendering makes React start over with the new columns before the table is
  // drawn. The comparison ends this after one round, provided that `useAreaNames` returns the same
  // object until its content changes.
  if (columns.names !== names) setColumns({ names, list: columnsWith(names) });
  // A count of 0 is shown as "0". Without data the tile gets null after a failure and undefined
  // before an answer, so the two can be told apart.
  const tile = (name: 'total' | 'active' | 'pending') =>
    counts.data?.[name].toLocaleString() ?? (counts.error ? null : undefined);

  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'People', value: tile('total') },
          { label: 'Active', value: tile('active') },
          { label: 'Pending', value: tile('pending') },
        ]}
      />
      <ActionError of={act} />
      <PageCard flush>
        <Toolbar
          right={
            <Button leftSection={<IconUserPlus size={16} />} onClick={() => setDialog({ kind: 'invite' })}>
              Invite somebody
            </Button>
          }
        >
          <SearchBox
            placeholder="Name or e-mail"
            value={filters.search}
            onChange={text => setFilters({ ...filters, search: text })}
          />
          <Select
            aria-label="Status"
            w={140}
            data={['All', ...accountStatus.codes]}
            allowDeselect={false}
            value={filters.status}
            onChange={status => status && setFilters({ ...filters, status })}
          />
          <Select
            aria-label="Role"
            placeholder="Role"
            w={150}
            clearable
            data={ROLE_OPTIONS}
            value={filters.role || null}
            onChange={role => setFilters({ ...filters, role: role ?? '' })}
          />
        </Toolbar>
        <Loaded from={users} named={names.isThere} failed="The people could not be loaded.">
          {({ rows, total }) => (
            <>
              {total > rows.length && (
                <Text role="status" size="xs" px="md" py={6} bg="yellow.0" c="yellow.8">
                  The first {rows.length} of {total.toLocaleString('en')}. Search for the others.
                </Text>
              )}
              <DataTable
                label="Ministry users"
                people
                rows={during(rows, act.running?.[0], act.running?.[1].id)}
                columns={columns.list}
                rowKey={user => user.id}
                onOpen={user => setDialog({ kind: 'edit', user })}
                openLabel="Edit"
                actions={user => [
                  { label: 'Sessions', onClick: () => setDialog({ kind: 'sessions', user }) },
                  user.status === 'Pending' && step('Send the invitation again', 'resend', user),
                  user.status === 'Suspended' && step('Reactivate', 'reactivate', user),
                  user.status === 'Active' && user.id !== ownId && step('Suspend', 'suspend', user, true),
                  user.id !== ownId && step('Delete', 'delete', user, true),
                ]}
                filtered={search !== '' || filters.status !== 'All' || filters.role !== ''}
                onClearFilters={() => setFilters({ status: 'All', role: '', search: '' })}
                empty="Nobody here yet"
              />
            </>
          )}
        </Loaded>
      </PageCard>
      {dialog?.kind === 'invite' && <InviteDialog names={names} reload={both} onClose={close} />}
      {dialog?.kind === 'edit' && (
        <EditUserDialog
          key={dialog.user.id}
          user={dialog.user}
          names={areasOf(names, dialog.user)}
          reload={users}
          onClose={close}
        />
      )}
      {dialog?.kind === 'sessions' && <SessionsDialog user={dialog.user} onClose={close} />}
    </>
  );
}
