/*
 * Lets an administrator find a member of staff and opens the editor for that person's rights. Only
 * the account id is kept as the choice; the person is looked up in the loaded staff on each
 * render. That lookup decides what is drawn: the editor, a skeleton while a chosen id waits for
 * the list, or the table of staff. The search in the header and the table both choose through the
 * same function, which asks about leaving before the person changes.
 */
import { Alert } from '@mantine/core';
import { useState } from 'react';
import { accountOf, staffMemberOf } from '#areas/staff/services/staffMember';
import { accessControlService } from '#core/access/accessService';
import { expectList, type Fields } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { getFacilityId } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { PersonCell } from '#ui/people/PersonCell';
import { StoredPersonCell } from '#ui/people/StoredPersonCell';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { PersonAccess } from './PersonAccess';
import type { AccessPerson } from './usePersonAccess';
import './access.css';

export interface AccessOptions {
  /** Opens with this account. */
  userId?: string;
}

const rolesOf = ({ roles }: AccessPerson) => roles.map(inWords).join(', ');
/**
 * Both searches match against this text, so a person can be looked for by email or role as well as
 * by name.
 */
const textOf = (person: AccessPerson) => [person.name, person.email, rolesOf(person)].join(' ');

const columns: Column<AccessPerson>[] = [
  {
    id: 'name',
    title: 'Name',
    value: person => person.name,
    cell: person => <StoredPersonCell name={person.name} detail={person.email} picture={person.picture} />,
  },
  { id: 'role', title: 'Role', value: rolesOf },
];

async function loadStaff(): Promise<AccessPerson[]> {
  // Read at each load and not once for the module, so that a reload asks for the facility of that
  // moment.
  const facilityId = getFacilityId();
  const answer = await accessControlService.getStaffList(facilityId);
  return expectList<Fields>(answer, 'staff', 'users').map(row => {
    const person = staffMemberOf(row);
    const { name, email, roles, profilePicture } = person;
    // The id is the one that accountOf yields for the staff member, because rights are looked up
    // and changed by account. An empty picture becomes undefined and so counts as none.
    return { userId: accountOf(person), name, email, roles, picture: profilePicture || undefined };
  });
}

interface StaffAccessEditorProps extends ScreenProps {
  initialOptions?: AccessOptions | null;
}

/** What single people may do beyond their roles, or less. */
export function StaffAccessEditor({ initialOptions, ...frame }: StaffAccessEditorProps) {
  const staff = useLoaded({ load: loadStaff, changes: ['staff'] });
  // The option sets only the first choice; a later change of initialOptions does not move it. An
  // empty string means that nobody is chosen.
  const [userId, setUserId] = useState(initialOptions?.userId ?? '');
  const [typed, setTyped] = useState('');
  const people = staff.data ?? [];
  // Undefined while the list loads, when nobody is chosen, and when the id is not in the list. The
  // markup tells these apart: a chosen id that is still absent after loading brings the notice
  // above the table.
  const person = people.find(each => each.userId === userId);
  // Choosing the person who is already open does nothing and asks nothing. For another one,
  // mayLeave has to agree before the id is set, because the new key mounts PersonAccess afresh and
  // the state held in the old one is gone. With 'u1' open, 'u2' therefore asks first, and a
  // refusal leaves 'u1' in place.
  const choose = async (next: AccessPerson | null) => {
    if (next?.userId !== userId && (await mayLeave())) setUserId(next?.userId ?? '');
  };
  // The header search exists only while a person is open, since the table has its own box. It
  // offers at most 20 matches, and its value stays null so that the field never holds the chosen
  // person, whom the card below already names.
  return (
    <AdminDashboardShell
      {...frame}
      activePage="staff"
      breadcrumbItems={['Staff Management', 'Access Control']}
    >
      <PageHeader title="Access Control">
        {person && (
          <RecordSearch<AccessPerson>
            what="staff"
            placeholder="Find a staff member"
            w={280}
            search={async text => searchRows(people, text, textOf).slice(0, 20)}
            itemKey={each => each.userId}
            itemName={each => each.name}
            drawItem={each => <PersonCell name={each.name} detail={rolesOf(each)} />}
            value={null}
            onChange={next => next && void choose(next)}
          />
        )}
      </PageHeader>
      {person ? (
        // Nothing of one person's rights, and no late answer, may stand under another's name.
        <PersonAccess key={person.userId} person={person} />
      ) : userId && staff.loading ? (
        <SkeletonRows />
      ) : (
        <PageCard flush>
          {userId && staff.data && (
            <Alert color="info" m="md">
              This member of staff has no account at this facility, so there are no rights to change.
            </Alert>
          )}
          <Toolbar>
            <SearchBox value={typed} onChange={setTyped} placeholder="Find a staff member" />
          </Toolbar>
          <Loaded from={staff} failed="The staff could not be loaded." empty="Nobody works here yet">
            {rows => (
              <DataTable
                label="Staff"
                name="access-control"
                people
                rows={searchRows(rows, typed, textOf)}
                rowKey={each => each.userId}
                columns={columns}
                filtered={typed.trim() !== ''}
                onClearFilters={() => setTyped('')}
                onOpen={each => void choose(each)}
                openLabel="Change access"
              />
            )}
          </Loaded>
        </PageCard>
      )}
    </AdminDashboardShell>
  );
}
