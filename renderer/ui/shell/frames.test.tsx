/*
 * Drives the dashboard frames in a real browser, by mouse and keyboard, against a test world that
 * plays the servers. Before each test the world and an administrator are put into two shared
 * variables, so notices and requests can be tied to the user who is shown. Each group has its own
 * open helper that renders a frame with its defaults; what the frame reads at its start has to be
 * stored, provided or made to fail before that call. Elements are mostly found by role and
 * accessible name, so rewording a label breaks a test just as a lost control does.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { type StoredSessionUser, setFacilityName } from '#core/session/sessionStore';
import '#dashboards/admin/adminNav';
import type { TestWorld } from '#servers/kit/testWorld';
import { Toast } from '../feedback/Toast';
import { seriousFindings } from '../testing/accessibility';
import { startWork } from '../testing/startWork';
import { createQueryClient } from '../theme/queryClient';
import { VeltoProvider } from '../theme/VeltoProvider';
import { AdminDashboardShell, StandingAdminFrame } from './AdminDashboardShell';
import { provideBadge } from './badges';
import { RoleDashboardShell } from './RoleDashboardShell';
import { provideResearchContext } from './shellSlots';
import { useWayBack } from './wayBack';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  // The parentheses are needed: a statement that starts with a brace would be read as a block and
  // not as an assignment to the two variables.
  ({ world, user } = await startWork('admin'));
  localStorage.setItem('velto_facility_name', 'Harbour General Hospital');
});
afterEach(() => {
  // Queries search the whole page, so a message left over from one test could answer a query in
  // the next.
  Toast.getContainer().remove();
});

/**
 * These helpers return locators, not elements. A locator is looked up again at each use, so it
 * still works after the frame was drawn anew.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
const navigation = () => page.getByRole('navigation', { name: 'Main' });
const place = () => page.getByRole('navigation', { name: 'Breadcrumb' });

describe('the administrators’ frame', () => {
  const onNavigate = vi.fn();
  // The spy is shared by the whole group, and several tests compare its complete list of calls;
  // calls left from an earlier test would make them fail.
  beforeEach(() => onNavigate.mockReset());
  // The given props are spread last, so a test can replace any default, such as the user, the
  // active page or the logout handler.
  const open = (props: Partial<Parameters<typeof AdminDashboardShell>[0]> = {}) =>
    render(
      <VeltoProvider>
        <AdminDashboardShell
          user={user}
          activePage="patients"
          breadcrumbItems={['Patients']}
          onNavigate={onNavigate}
          onLogout={() => {}}
          {...props}
        >
          <h1>Patients</h1>
          <button type="button">Register patient</button>
        </AdminDashboardShell>
      </VeltoProvider>,
    );

  // Each row holds type, subtype and the view expected after the click: a maintenance notice with
  // subtype approval must lead to approvals.
  test.each([
    ['maintenance', 'approval', 'approvals'],
    ['administrative', 'registration', 'mpi'],
  ])(
    'a notice (%s, %s) leads to where it is answered, also from the outside laboratories',
    async (type, subtype, view) => {
      const title = 'Something waits for you';
      const notice = { type, data: { subtype }, recipientUserId: user.id };
      // Stored before the frame opens, so that its first request for notifications can already
      // bring the notice.
      await world.put('ehr', 'notifications', [{ ...notice, title, createdAt: new Date().toISOString() }]);
      await open({ activePage: 'externalDiagnostics' });
      await button(/^Notifications/).click();
      await page.getByText(title).click();
      expect(onNavigate).toHaveBeenCalledWith(view);
    },
  );

  test('tells where one is, what is new, and has the keyboard in its content', async () => {
    // A provider receives a function to report its count and returns one that ends the reporting.
    // This one reports 1 at once and has nothing to end. The count is expected in the name of the
    // Form Builder entry.
    provideBadge('formRequests', report => {
      report(1);
      return () => {};
    });
    await open();
    await expect.element(place()).toHaveTextContent(/^Harbour General Hospital.*\/Patients$/);
    await expect.element(button('Form Builder 1 form request waiting')).toBeVisible();
    await expect.element(button(/^Deceased Management & Postmortem/)).toBeVisible();
    expect(await seriousFindings()).toEqual([]);

    // A single Tab reaches the button inside the content, so the keyboard starts behind the
    // sidebar and not at its first entry.
    await userEvent.keyboard('{Tab}');
    await expect.element(button('Register patient')).toHaveFocus();
    await button('Referrals').click();
    expect(onNavigate).toHaveBeenCalledWith('referrals');

    // The frame stays while the settings in it are saved.
    setFacilityName('Harbour Regional Hospital');
    // Nothing is rendered again by the test here: the mounted frame itself has to notice the new
    // name.
    await expect.element(place()).toHaveTextContent(/^Harbour Regional Hospital/);
  });

  test('the entry of an open record leads back to its list', async () => {
    const onBack = vi.fn();
    // The hook runs in a React tree of its own, as the frame is rendered separately. The frame can
    // therefore learn of onBack only through something that both share outside their trees.
    await renderHook(() => useWayBack(onBack));
    await open();
    await button('Patients').click();
    expect(onBack).toHaveBeenCalledOnce();
    expect(onNavigate).not.toHaveBeenCalled();
    await button('Referrals').click();
    expect(onNavigate).toHaveBeenCalledWith('referrals');
    // Still one call after Referrals: the way back belongs to the entry of the active page, and
    // other entries navigate as usual.
    expect(onBack).toHaveBeenCalledOnce();
  });

  test('a double press opens one screen: the menu may have moved under the second', async () => {
    await open();
    await button('Referrals').dblClick();
    // Comparing the whole list of calls proves that the second click of the pair was dropped;
    // toHaveBeenCalledWith would also pass with two calls.
    expect(onNavigate.mock.calls).toEqual([['referrals']]);
  });

  test('stays folded, and scrolled, on the next screen', async () => {
    // Unmounting and opening again imitates a change of screen, where a new frame takes the place
    // of the old one. What survives must have been stored outside the component.
    const { unmount } = await open();
    await button('Collapse sidebar').click();
    navigation().element().scrollTop = 120;
    // The browser sends the scroll event some time after scrollTop was set. Without this wait the
    // frame could be gone before the position is stored.
    await vi.waitFor(() => expect(sessionStorage.getItem('velto_admin_sidebar_scroll')).toBe('120'));
    await unmount();
    await open();
    await expect.element(button('Expand sidebar')).toHaveAttribute('aria-expanded', 'false');
    expect(navigation().element().scrollTop).toBe(120);
    expect(await seriousFindings()).toEqual([]);
    // What the sidebar no longer says is said beside it.
    await button('Referrals').hover();
    await expect.element(page.getByRole('tooltip')).toHaveTextContent('Referrals');
  });

  test('knows the place of a screen that also stands in for the next view', async () => {
    const person = { user, onNavigate, onLogout: () => {} };
    // The outer frame is told the view, while the screen inside keeps calling itself dashboard.
    // After the change to prescriptions the breadcrumb must still read Overview, so it has to
    // follow the screen that is drawn and not the requested view.
    const at = (view: 'dashboard' | 'prescriptions') => (
      <VeltoProvider>
        <StandingAdminFrame {...person} view={view}>
          <AdminDashboardShell {...person} activePage="dashboard" breadcrumbItems={['Overview']}>
            <h1>Overview</h1>
          </AdminDashboardShell>
        </StandingAdminFrame>
      </VeltoProvider>
    );
    const { rerender } = await render(at('dashboard'));
    await expect.element(place()).toHaveTextContent(/\/Overview$/);
    await rerender(at('prescriptions'));
    await expect.element(place()).toHaveTextContent(/\/Overview$/);
  });

  test('the way to the messages leads back from there', async () => {
    const { unmount } = await open();
    await button(/^Messages/).click();
    await unmount();
    // The first frame stood on patients, but this one is given staff as its back page. The second
    // call must be staff, which shows that the prop decides and not a memory of the earlier frame.
    await open({ activePage: 'messages', backPage: 'staff' });
    await button(/^Messages/).click();
    expect(onNavigate.mock.calls).toEqual([['messages'], ['staff']]);
  });

  test('asks before signing out, and says when that failed', async () => {
    // An async function that throws gives a rejected promise, so the frame has to wait for the
    // result before it can show the message.
    const onLogout = vi.fn(async () => {
      throw new Error('The session could not be closed.');
    });
    await open({ onLogout });
    await button('Logout').click();
    await expect.element(button('Yes, Logout')).toHaveFocus();
    expect(await seriousFindings()).toEqual([]);
    await userEvent.keyboard('{Escape}');
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    // The focus has to return to the button that opened the dialog; the Enter further down relies
    // on it to open the dialog again.
    await expect.element(button('Logout')).toHaveFocus();
    expect(onLogout).not.toHaveBeenCalled();

    await userEvent.keyboard('{Enter}');
    await expect.element(button('Yes, Logout')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('alert')).toHaveTextContent('The session could not be closed.');
    // The dialog was opened twice but confirmed once, so only the second round may reach the
    // handler.
    expect(onLogout).toHaveBeenCalledOnce();
  });

  test('research appears as soon as its module says that there is some, and pushes no entry away', async () => {
    const view = await open({ user: { ...user, roles: ['admin', 'Research Coordinator'] } });
    // Waits until the sidebar is drawn. The query on the next line does not wait, and on an empty
    // page it would find nothing for the wrong reason.
    await expect.element(button('Patients')).toBeVisible();
    expect(button('Research').query()).toBeNull();
    const entries = () => navigation().getByRole('button').elements();
    const before = entries();
    provideResearchContext(true);
    await expect.element(button('Research')).toBeVisible();
    // Without its last entry the list must equal the one from before, so a late Research is
    // appended at the end and nothing moves under the pointer.
    expect(entries().slice(0, -1)).toEqual(before);
    await view.unmount();
    await open({ user: { ...user, roles: ['admin', 'Research Coordinator'] } });
    // The context outlives the unmounted frame. A frame that knows of research from the start
    // gives the entry a place further up instead of the end.
    expect(entries().at(-1)).not.toBe(button('Research').element());
    provideResearchContext(false);
    await expect.element(button('Research')).not.toBeInTheDocument();
  });

  test('a switched-off review leaves the list at once', async () => {
    await open();
    await expect.element(button('PRN Interval Review')).toBeInTheDocument();
    localStorage.setItem('velto_feature_prn_interval_review', 'false');
    // A window gets no storage event for its own writes to localStorage, so the change has to be
    // announced by this event.
    raise('velto:prn-interval-review-changed');
    await expect.element(button('PRN Interval Review')).not.toBeInTheDocument();
  });
});

describe('the frame of a role', () => {
  // The entries differ in what decides over them: Tasks is the only one without ungated, and
  // Secret is ungated but hidden, so hidden has to win. The badge of 250 is too large to be drawn
  // in full.
  const navItems = [
    { id: 'dashboard', label: 'Dashboard', icon: 'patient.svg', ungated: true },
    { id: 'orders', label: 'Orders', icon: 'patient.svg', ungated: true, badge: 250, badgeTitle: '250 open' },
    { id: 'tasks', label: 'Tasks', icon: 'patient.svg', taskBadge: true },
    { id: 'secret', label: 'Secret', icon: 'patient.svg', hidden: true, ungated: true },
  ];
  const open = (props: Partial<Parameters<typeof RoleDashboardShell>[0]>) =>
    render(
      <VeltoProvider>
        <RoleDashboardShell
          user={user}
          navItems={navItems}
          selectedNav="dashboard"
          onNavClick={() => {}}
          onLogout={() => {}}
          roleLabel="Doctor"
          {...props}
        >
          <h1>Orders</h1>
        </RoleDashboardShell>
      </VeltoProvider>,
    );

  test('marks the entry that a page stands under, and names the page', async () => {
    localStorage.setItem('velto:sidebar-collapsed:doctor', 'true');
    // The selected page is not among the entries, so activeNavId names the one to mark. The
    // breadcrumb has only the identifier to go by: new-sale becomes New Sale.
    await open({ selectedNav: 'new-sale', activeNavId: 'orders' });
    await expect.element(place()).toHaveTextContent('Harbour General Hospital/New Sale');
    await expect.element(button('Orders 250 open')).toHaveAttribute('aria-current', 'page');
    // The drawn badge stops at 99+, while the accessible name still carries the full 250 from
    // badgeTitle.
    await expect.element(button('Orders 250 open')).toHaveTextContent('99+');
    await expect.element(button('Secret')).not.toBeInTheDocument();
    // Only a frame that can fold heeds the stored choice.
    await expect.element(button(/sidebar/)).not.toBeInTheDocument();
    expect(await seriousFindings()).toEqual([]);
  });

  test('tells of a lost line above everything', async () => {
    await open({});
    window.dispatchEvent(new Event('offline'));
    const bar = page.getByText('You are offline — showing cached data');
    await expect.element(bar).toBeVisible();
    // The bar has to fit into the height of the window; if it were merely added on top, the page
    // would grow and begin to scroll.
    expect(document.documentElement.scrollHeight).toBeLessThanOrEqual(window.innerHeight);
    window.dispatchEvent(new Event('online'));
    await expect.element(bar).not.toBeInTheDocument();
  });

  test('a laboratory shows every entry, and counts its own notifications', async () => {
    // The laboratory has a server and a token of its own, stored before the frame opens so that it
    // can ask there for notifications.
    localStorage.setItem('velto_lis_auth_token', (await world.signIn('laboratory', 'lis')).token);
    await open({ roleLabel: 'Lab' });
    // Tasks is not marked as ungated, so its presence shows that the screen check does not hold it
    // back under this role.
    await expect.element(button('Tasks')).toBeVisible();
    await expect.element(button(/^Messages/)).not.toBeInTheDocument();
    await vi.waitFor(async () => {
      const asked = (await world.requests('lis')).map(request => request.path);
      expect(asked).toContain(`/notifications/user/${user.id}`);
    });
  });
});

describe('the bell', () => {
  // Each call makes a new query client, so notifications cached in one test cannot answer for the
  // servers in the next.
  const open = () =>
    render(
      <VeltoProvider client={createQueryClient()}>
        <RoleDashboardShell
          user={user}
          navItems={[]}
          selectedNav="dashboard"
          onNavClick={() => {}}
          onLogout={() => {}}
          roleLabel="Radiology"
        >
          <h1>Today</h1>
        </RoleDashboardShell>
      </VeltoProvider>,
    );
  const told = (id: string) => ({ _id: id, title: `Result ${id}`, recipientUserId: user.id, isRead: false });
  const panel = () => page.getByRole('dialog', { name: 'Notifications' });

  test('tells what is new until it was read, by keyboard alone', async () => {
    await world.put('ehr', 'notifications', [told('a'), told('b')]);
    await open();
    // The unread state is part of the name. Once all is read this locator no longer matches, which
    // is why the bell is looked up by another name at the end.
    const bell = button('Notifications, some unread');
    await expect.element(bell).toBeVisible();
    (bell.element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
    await expect.element(panel().getByText('Result a')).toBeVisible();
    expect(await seriousFindings()).toEqual([]);
    // Opening the panel moves the focus here, and the next Enter depends on that.
    await expect.element(button('Mark all as read')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(button('Mark all as read')).not.toBeInTheDocument();
    await userEvent.keyboard('{Escape}');
    await expect.element(panel()).not.toBeInTheDocument();
    await expect.element(button(/^Notifications$/)).toHaveFocus();
    // The screen may change before the server has stored it, so the records are read repeatedly
    // until no unread one is left for this user.
    await vi.waitFor(async () => {
      const told = await world.records('ehr', 'notifications');
      expect(told.filter(row => row.recipientUserId === user.id && !row.isRead)).toEqual([]);
    });
  });

  test('what could not be loaded is not "none"', async () => {
    // The failure is arranged before the frame opens, so no earlier answer can be on show in its
    // place.
    await world.fail({ server: 'ehr', mode: 'down', path: 'notifications' });
    await open();
    await button('Notifications').click();
    await expect.element(panel()).toHaveTextContent('Notifications could not be loaded.');
  });
});
