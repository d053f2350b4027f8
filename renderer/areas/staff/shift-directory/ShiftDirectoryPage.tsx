/*
 * Lists the people at work as cards, with a search, pages and a side panel for one person.
 * Presence gives the rows, which are filtered, then cut to one page, and the full staff records
 * are loaded for that page alone. Cards and panel share the actions of useStaffSteps, whose
 * callbacks open or close the panel and reload both sources after a change. What the leading page
 * handed in fills the gap until presence has its own data.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import { usePresence } from '../management/useStaff';
import { useStaffRights } from '../management/useStaffRights';
import { StaffPanel } from '../profile/StaffPanel';
import { isAtWork, type OnShiftRow } from '../services/onShift';
import type { StaffMember } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { OnShiftCards } from '../shared/OnShiftCards';
import { useStaffSteps } from '../steps/useStaffSteps';
import '../management/staff-management.css';

/** Whom the page that leads here knows already. */
export interface ShiftDirectoryOptions {
  /**
   * Gives way as soon as presence has data of its own, even if that holds no rows.
   */
  onShiftData?: readonly OnShiftRow[];
  /**
   * Starts off usePresence and also stands behind the loaded members in the list of people for the
   * cards.
   */
  allStaff?: readonly StaffMember[];
}

interface ShiftDirectoryPageProps extends ScreenProps {
  initialOptions?: ShiftDirectoryOptions | null;
}

/**
 * People on one page, and so also the most ids that one getByIds call asks for.
 */
const CARDS = 24;

/** Everybody who is at work now. It follows the roster: whoever has gone home gets no task any more. */
export function ShiftDirectoryPage(props: ShiftDirectoryPageProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  const known = initialOptions?.allStaff;
  const rights = useStaffRights(user);
  const [search, setSearch] = useState('');
  const presence = usePresence(known);
  const panel = useSidePanel<StaffMember>();
  // The fallback uses ??, so an empty list from presence counts as an answer and does not bring
  // the handed-in rows back. Both sources pass through isAtWork, because handed-in rows may
  // include somebody who is not at work. The search runs over name, role and department joined by
  // spaces.
  const here = useMemo(() => {
    const rows = presence.data?.rows ?? initialOptions?.onShiftData ?? [];
    return rows
      .filter(isAtWork)
      .filter(({ name, role, department }) => holdsTyped([name, role, department].join(' '), search));
  }, [presence.data, initialOptions, search]);
  const { shown, ...pages } = usePageOf(here, CARDS);
  // A row without a staffId still gets its card; it is merely left out of the request for staff
  // records.
  const ids = shown.map(({ staffId }) => staffId).filter(Boolean);
  // The ids array is new on every render, so it is joined into one string, which changes only when
  // the people shown or their order change. With no ids on the page, `when` is false and there is
  // nothing to ask for.
  const members = useLoaded({
    view: [ids.join()],
    when: ids.length > 0,
    load: signal => staffService.getByIds(ids, signal),
    changes: ['staff'],
  });
  const steps = useStaffSteps({
    rights,
    onNavigate,
    returnTo: 'shift-directory',
    onOpen: panel.show,
    // A step may alter the record as well as who is at work, so both are loaded again. Neither is
    // waited for.
    onChanged: () => {
      void members.reload();
      void presence.reload();
    },
    onGone: panel.close,
  });
  const { actions } = steps;
  // Undefined until presence has data, and the header then shows its ordinary text instead of the
  // warning about estimates.
  const isByHours = presence.data?.isByHours;

  // A form from the steps takes the place of header, list and panel alike, while the dialogs are
  // drawn beside either. The panel is keyed by the person's _id, so choosing somebody else starts
  // a new panel without any state left from the one before.
  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={['Staff Management', 'Shift Directory']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {steps.form ?? (
        <>
          <PageHeader
            title="Shift Directory"
            detail={
              isByHours
                ? 'Without the server this is estimated from usual hours: somebody on leave may look present.'
                : 'View all staff currently on shift across the facility.'
            }
          >
            <Button variant="default" onClick={() => onNavigate('staff')}>
              ← Back to Staff Management
            </Button>
          </PageHeader>
          <WithSidePanel
            panel={
              panel.open && (
                <StaffPanel
                  key={panel.open._id}
                  person={panel.open}
                  presence={presence.data}
                  canChange={rights.canChange}
                  actions={actions}
                  onClose={panel.close}
                />
              )
            }
          >
            <PageCard flush>
              <Toolbar>
                <SearchBox value={search} onChange={setSearch} placeholder="Name, role or department" />
              </Toolbar>
              <Loaded from={presence} failed="Who is at work could not be loaded.">
                {() =>
                  here.length === 0 ? (
                    <EmptyState
                      type="search"
                      title={search ? 'Nobody on shift matches' : 'No Staff On Shift'}
                      description={search ? undefined : 'There are currently no staff members on shift.'}
                    />
                  ) : (
                    <div className="smg-directory">
                      <OnShiftCards
                        rows={shown}
                        people={[...(members.data ?? []), ...(known ?? [])]}
                        isSelf={rights.isSelf}
                        isByHours={isByHours}
                        actions={actions}
                      />
                      <ShortPager {...pages} label="Staff on shift" />
                    </div>
                  )
                }
              </Loaded>
            </PageCard>
          </WithSidePanel>
        </>
      )}
      {steps.dialogs}
    </AdminDashboardShell>
  );
}
