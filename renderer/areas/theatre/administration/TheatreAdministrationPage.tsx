/*
 * Draws the administration page for operating theatres: a header with tabs, and below it the part
 * that belongs to the chosen tab. The page itself holds the tab, the register's filters, the
 * theatre being edited and whether the wall board is open, so the filters outlast a change of tab
 * although the parts are mounted afresh. The theatre list is loaded here and handed to the
 * sessions and theatres parts. Saving in the form dialog reloads it.
 */
import { Button } from '@mantine/core';
import { IconDeviceTv } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { counted } from '#core/display/counts';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { TheatreControlTower } from '../board/TheatreControlTower';
import { TheatreWallBoard } from '../board/TheatreWallBoard';
import { BOOKINGS, operatingTheatresService, THEATRES } from '../services/operatingTheatresService';
import type { TheatreRecord } from '../services/theatreRecords';
import { TheatreBookingsTab } from './TheatreBookingsTab';
import { TheatreFormModal } from './TheatreFormModal';
import { ALL_THEATRES, fits, TheatreRegister } from './TheatreRegister';
import { TheatreRequestsTab } from './TheatreRequestsTab';
import { TheatreSessionsTab } from './TheatreSessionsTab';
import { TheatreUtilizationReport } from './TheatreUtilizationReport';

/**
 * `as const` keeps each value as a literal, from which the tab type is derived. A tab added here
 * will not compile until `parts` has an entry for it too.
 */
const THEATRE_ADMIN_TABS = [
  { value: 'board', label: 'Board' },
  { value: 'requests', label: 'Requests' },
  { value: 'bookings', label: 'Bookings' },
  { value: 'sessions', label: 'Sessions' },
  { value: 'utilization', label: 'Utilization' },
  { value: 'theatres', label: 'Theatres' },
] as const;
type TheatreTab = (typeof THEATRE_ADMIN_TABS)[number]['value'];

interface TheatreAdministrationPageProps extends ScreenProps {
  initialTab?: string;
}

/**
 * Tests at run time against the same list the tabs are drawn from. A missing value matches nothing
 * and gives false.
 */
const isTab = (tab: unknown): tab is TheatreTab => THEATRE_ADMIN_TABS.some(({ value }) => value === tab);

/** How many requests wait for somebody, beside their tab. */
const useWaitingRequests = () =>
  useLoaded({
    load: async signal => {
      // Only the total is wanted, so a page of one row is enough: with 7 requests waiting, at most
      // one row comes back while the total still says 7.
      const query = { status: 'requested', page: 1, limit: 1 };
      return (await operatingTheatresService.getBookingsPaged(query, signal)).total;
    },
    changes: [BOOKINGS],
  }).data;

/** The facility's operating theatres: their day, their lists, and what they are. */
export function TheatreAdministrationPage(props: TheatreAdministrationPageProps) {
  const { user, initialTab, onNavigate, onLogout } = props;
  // A missing or unknown name falls back to the board. The prop counts only on the first render;
  // changing it later does not move the tab.
  const [tab, setTab] = useState<TheatreTab>(isTab(initialTab) ? initialTab : 'board');
  const [filters, setFilters] = useState(ALL_THEATRES);
  // Holds three cases in one value: undefined keeps the dialog closed, 'new' opens it empty, and a
  // record opens it for that theatre. 'new' is turned back into undefined before it reaches the
  // form.
  const [editing, setEditing] = useState<TheatreRecord | 'new'>();
  const [isOnWall, setOnWall] = useState(false);
  const { has } = usePermissions();
  // Either right is enough, and the one answer covers adding and editing alike.
  const canManage = has('procedure', 'create') || has('procedure', 'update');
  const requests = useWaitingRequests();
  const theatres = useLoaded({
    load: signal => operatingTheatresService.getTheatres({}, signal),
    changes: [THEATRES],
    remember: 'theatres',
  });
  // Before the list has arrived this is empty, so the header ties its detail to `theatres.data`
  // and does not claim a count of zero meanwhile.
  const all = theatres.data ?? [];
  // Filtering works on the list already loaded, so changing a filter asks the service nothing.
  const shown = all.filter(theatre => fits(theatre, filters));
  // With 8 theatres of which 3 fit the filters, the register's tab shows the count of 3 followed
  // by "(of 8)"; when all fit, the brackets go. Other tabs count all theatres, whatever the
  // filters.
  const detail =
    tab === 'theatres'
      ? `${counted(shown.length, 'theatre')}${shown.length < all.length ? ` (of ${all.length})` : ''}`
      : `${counted(all.length, 'theatre')} configured`;
  // Functions, so that only the chosen part's element is made. They must be called, as
  // `parts[tab]()` does, and not used as components: they are new on each render, and React would
  // then remount the part every time and lose its state.
  const parts: Record<TheatreTab, () => ReactNode> = {
    board: () => <TheatreControlTower onNavigate={onNavigate} />,
    requests: () => <TheatreRequestsTab />,
    bookings: () => <TheatreBookingsTab onNavigate={onNavigate} />,
    sessions: () => <TheatreSessionsTab theatres={theatres} canManage={canManage} />,
    utilization: () => <TheatreUtilizationReport />,
    theatres: () => (
      <TheatreRegister
        theatres={theatres}
        shown={shown}
        filters={filters}
        onFilter={changes => setFilters({ ...filters, ...changes })}
        canManage={canManage}
        onAdd={() => setEditing('new')}
        onEdit={setEditing}
      />
    ),
  };
  return (
    <AdminDashboardShell
      user={user}
      activePage="operatingTheatres"
      breadcrumbItems={['Operating Theatres']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Operating Theatres" detail={theatres.data && detail}>
        {/* The tabs stay last, in their place, whichever button a part has. */}
        {tab === 'board' && (
          <Button variant="default" leftSection={<IconDeviceTv size={16} />} onClick={() => setOnWall(true)}>
            Wall Board
          </Button>
        )}
        {tab === 'theatres' && (
          <Button
            disabled={!canManage}
            title={canManage ? undefined : 'You do not have permission to add theatres'}
            onClick={() => setEditing('new')}
          >
            + Add Theatre
          </Button>
        )}
        <ViewTabs
          label="Part of the page"
          value={tab}
          onChange={setTab}
          options={THEATRE_ADMIN_TABS.map(each =>
            each.value === 'requests'
              ? { ...each, count: requests, color: 'warning', hint: 'Waiting for a decision' }
              : each,
          )}
        />
      </PageHeader>
      {parts[tab]()}
      {isOnWall && <TheatreWallBoard onExit={() => setOnWall(false)} />}
      {editing && (
        <TheatreFormModal
          editTheatre={editing === 'new' ? undefined : editing}
          onSuccess={() => void theatres.reload()}
          onClose={() => setEditing(undefined)}
        />
      )}
    </AdminDashboardShell>
  );
}
