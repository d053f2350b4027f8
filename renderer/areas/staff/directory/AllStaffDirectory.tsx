/*
 * Shows the staff of the facility, or of one department, as cards with tabs, a role filter, a
 * search box and a pager, and a side panel for the person opened. The filters make one query: the
 * server answers it with a page of rows, while the laboratory's accounts come whole and are sieved
 * here by the same query. The week and the laboratory wait for the first answer or its failure.
 * useStaffSteps supplies the actions of cards and panel and reports back, so that the list is
 * reloaded after a change and the panel closed when its person is gone.
 */
import { ActionIcon, Button, Select } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconArrowLeft, IconPlus } from '@tabler/icons-react';
import { useMemo } from 'react';
import { getFacilityId } from '#core/session/sessionStore';
import { FormerRows } from '#ui/data/FormerRows';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { usePresence } from '../management/useStaff';
import { useStaffRights } from '../management/useStaffRights';
import { StaffPanel } from '../profile/StaffPanel';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson } from '../services/staffService';
import { loadWeek } from '../services/weeklyOverview';
import { useStaffSteps } from '../steps/useStaffSteps';
import { DirectoryCard } from './DirectoryCard';
import { DirectoryPager } from './DirectoryPager';
import { DIRECTORY_ROLE_GROUPS, DIRECTORY_ROLES, roleGroupLabel } from './directoryRules';
import { laboratoryAccountsFor, loadDirectoryPage, loadLaboratoryAccounts } from './loadDirectory';
import './directory.css';

/** One department only. */
export interface AllStaffOptions {
  /**
   * Names the department in the headings and in the keys of the kept filters; it is sent to the
   * server only when there is no departmentId.
   */
  department?: string;
  departmentId?: string;
}

interface AllStaffDirectoryProps extends ScreenProps {
  initialOptions?: AllStaffOptions | null;
}

const GROUPS = ['All', ...Object.keys(DIRECTORY_ROLE_GROUPS)];

/** Everybody who works at the facility, page by page, also those whom only the laboratory's server knows. */
export function AllStaffDirectory(props: AllStaffDirectoryProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  const { department, departmentId } = initialOptions ?? {};
  const facilityId = getFacilityId();
  const rights = useStaffRights(user);
  // With the department in the key, a filter set within one department does not turn up in
  // another: the page is kept under "staff.directory.page Cardiology" there. The number of rows,
  // below, has one key for all.
  const kept = (what: string) => `staff.directory.${what} ${department ?? ''}`;
  const [group, setGroup] = useKept(kept('group'), 'All');
  const [role, setRole] = useKept(kept('role'), '');
  const [text, setText] = useKept(kept('search'), '');
  // The box shows what is typed at once, but the search changes only after 300 ms without typing,
  // so a name typed quickly is searched for once and not letter by letter.
  const [search] = useDebouncedValue(text.trim(), 300);
  const [page, setPage] = useKept(kept('page'), 1);
  const [limit, setLimit] = useKept('staff.directory.size', 20);
  // This object is new at each drawing, so the loader below is given the single values to go by. A
  // filter added here has to be added to choice or view too, or changing it would not ask again.
  const query = { page, limit, search: search || undefined, role, group, department, departmentId };

  const people = useLoaded({
    choice: [facilityId, department, departmentId],
    view: [page, limit, search, role, group],
    load: signal => loadDirectoryPage(query, signal),
    changes: ['staff'],
    remember: 'staff.directory',
  });
  // The week of two thousand people would hold up the twenty that are seen.
  const when = people.data !== undefined || Boolean(people.error);
  // A failed staff list makes when true as well, so the laboratory's accounts can still be shown
  // then.
  const laboratory = useLoaded({ choice: [facilityId], when, load: loadLaboratoryAccounts });
  const week = useLoaded({
    choice: [facilityId],
    when,
    load: signal => loadWeek(undefined, signal),
    remember: 'staff.week',
  });
  const panel = useSidePanel<StaffMember>();
  const presence = usePresence(people.data?.rows, { when: panel.open !== undefined });
  const steps = useStaffSteps({
    rights,
    onNavigate,
    returnTo: 'allStaff',
    onOpen: panel.show,
    onChanged: () => void people.reload(),
    onGone: panel.close,
  });
  // The map finds a person's week by id without going through the whole list for each card; those
  // whose id differs between the two answers are looked for with isSamePerson. Until the week has
  // come both ways give undefined, and the card does without.
  const weekOf = useMemo(() => {
    const found = new Map((week.data ?? []).map(row => [row.staffId, row]));
    return (person: StaffMember) =>
      found.get(person._id) ?? week.data?.find(row => isSamePerson(row, person));
  }, [week.data]);

  /** What narrows the list begins at its first page. */
  const narrowing =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      // Page 7 of 140 people at 20 a page is past the end once the size is 100, which leaves two
      // pages. So tabs, role, search and size all go through here, and only the pager's own steps
      // set the page directly.
      set(value);
      setPage(1);
    };
  // The laboratory's accounts are not part of the server's pages, so they are shown beside the
  // first one only and do not count in its total.
  const accounts = page === 1 && laboratory.data ? laboratoryAccountsFor(laboratory.data, query) : [];
  // The department is no filter here: an empty department says "No staff here yet", while an
  // unmatched search says "Nobody matches".
  const isFiltered = Boolean(search || role || group !== 'All');
  const roles = DIRECTORY_ROLE_GROUPS[group] ?? DIRECTORY_ROLES;

  // A form of the steps takes the place of header, list and panel, while the dialogs are drawn
  // with either. The card of the user's own person gets no remove action. The empty notice needs
  // both lists empty, and a failed laboratory still shows its card on the first page so that the
  // error is seen.
  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={['Staff Management', department ? `All Staff: ${department}` : 'All Staff']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {steps.form ?? (
        <>
          <PageHeader
            title="All Staff"
            detail={department ?? ''}
            back={
              <ActionIcon
                variant="default"
                size="lg"
                aria-label="Back to Staff Management"
                onClick={() => onNavigate('staff')}
              >
                <IconArrowLeft size={18} />
              </ActionIcon>
            }
          >
            {department && (
              <Button variant="default" onClick={() => onNavigate('allStaff', {})}>
                All departments
              </Button>
            )}
            {rights.canAdd && (
              <Button leftSection={<IconPlus size={16} />} onClick={steps.add}>
                Add staff
              </Button>
            )}
          </PageHeader>
          <WithSidePanel
            panel={
              panel.open && (
                <StaffPanel
                  key={panel.open._id}
                  person={panel.open}
                  presence={presence.data}
                  canChange={rights.canChange}
                  actions={steps.actions}
                  onClose={panel.close}
                />
              )
            }
          >
            <PageCard flush>
              <Toolbar>
                <ViewTabs
                  label="Kind of facility"
                  value={group}
                  onChange={narrowing((next: string) => {
                    setGroup(next);
                    // roleQuery puts the role before the group: a Doctor left over from Hospital
                    // would go on deciding the list under the Laboratory tab.
                    setRole('');
                  })}
                  options={GROUPS.map(value => ({ value, label: value }))}
                />
                <Select
                  aria-label="Role"
                  placeholder="All roles"
                  w={180}
                  clearable
                  searchable
                  data={roles.map(value => ({ value, label: roleGroupLabel(value) }))}
                  value={role || null}
                  onChange={narrowing((next: string | null) => setRole(next ?? ''))}
                />
                <SearchBox
                  value={text}
                  onChange={narrowing(setText)}
                  placeholder="Name, employee ID or email"
                />
              </Toolbar>
              <Loaded from={people} failed="The staff could not be loaded.">
                {({ rows, total = rows.length }) => (
                  <FormerRows former={people.former}>
                    {rows.length === 0 && accounts.length === 0 ? (
                      <EmptyState type="search" title={isFiltered ? 'Nobody matches' : 'No staff here yet'} />
                    ) : (
                      <ul className="dir-cards ui-cards" aria-label="Staff">
                        {rows.map(person => (
                          <DirectoryCard
                            key={person._id}
                            person={person}
                            week={weekOf(person)}
                            isOpen={panel.open?._id === person._id}
                            actions={{
                              ...steps.actions,
                              profile: steps.actions.open,
                              remove: rights.isSelf(person) ? undefined : steps.actions.remove,
                            }}
                          />
                        ))}
                      </ul>
                    )}
                    <DirectoryPager
                      page={page}
                      size={limit}
                      total={total}
                      onPage={setPage}
                      onSize={narrowing(setLimit)}
                    />
                  </FormerRows>
                )}
              </Loaded>
            </PageCard>
            {page === 1 && (accounts.length > 0 || Boolean(laboratory.error)) && (
              <div className="dir-laboratory">
                <PageCard title="Laboratory system accounts" count={laboratory.data && accounts.length} flush>
                  <Loaded from={laboratory} failed="The laboratory’s accounts could not be loaded.">
                    {() => (
                      <ul className="dir-cards ui-cards" aria-label="Laboratory accounts">
                        {accounts.map(person => (
                          <DirectoryCard key={person._id} person={person} />
                        ))}
                      </ul>
                    )}
                  </Loaded>
                </PageCard>
              </div>
            )}
          </WithSidePanel>
        </>
      )}
      {steps.dialogs}
    </AdminDashboardShell>
  );
}
