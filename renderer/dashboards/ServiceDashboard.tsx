import { Alert, Button, Group } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type Context, createContext, type ReactNode, useContext } from 'react';
import { SignedInRoot } from '#areas/auth/shared/SignedInRoot';
import { ApiError } from '#core/http/ApiError';
import type { SessionScope } from '#core/session/sessionStore';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import type { ShellNavItem } from '#ui/shell/navItems';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { useIsServerAvailable } from '#ui/shell/usePresence';
import type { ViewName } from '#ui/shell/views';
import type { AroundViewsProps, DashboardViews } from '#ui/shell/viewTable';

interface ServiceDashboardProps<Start> {
  page: SessionScope;
  roleLabel: string;
  /** What opens first. */
  home: ViewName;
  dashboard: DashboardViews;
  /** What the server says of the person and the subsystem as they sign in. */
  load: (signal: AbortSignal) => Promise<Start>;
  /** Collections that change it, such as the settings. */
  changes: readonly string[];
  /** Where the views find it. */
  context: Context<LoadedState<Start> | undefined>;
  /** The entries of this person; without a record nobody knows yet who is a supervisor. */
  entries: (start: Start | undefined) => ShellNavItem[];
  /** What goes on without a connection, and what does not. */
  offline: string;
}

interface Standing {
  start: LoadedState<unknown>;
  roleLabel: string;
  isOff: boolean;
  onLogout: () => Promise<void>;
}

const StandingContext = createContext<Standing | undefined>(undefined);

/** These need nothing of the subsystem. */
const ALWAYS_OPEN: readonly ViewName[] = ['settings', 'messages', 'myAssignedDocuments'];

/** The facility has the module switched off, or the account has no part in it. */
const isSwitchedOff = (error: unknown): boolean =>
  error instanceof ApiError &&
  (error.status === 403 || /not (turned|switched) on|\bfeature\b/i.test(error.message));

function OnceStarted({ view, onNavigate, children }: AroundViewsProps): ReactNode {
  const { start, roleLabel, isOff, onLogout } = useContext(StandingContext)!;
  if (ALWAYS_OPEN.includes(view)) return children;
  if (isOff)
    return (
      <>
        <PageHeader title={`${roleLabel} is not available here`} />
        <PageCard>
          {roleLabel} is not switched on for this facility, or your account has no part in it. An
          administrator can change both.
          <Group mt="md" gap="xs">
            <Button variant="default" onClick={() => onNavigate('settings')}>
              Settings
            </Button>
            <Button variant="default" onClick={onLogout}>
              Log out
            </Button>
          </Group>
        </PageCard>
      </>
    );
  if (start.data) return children;
  if (!start.error) return <SkeletonRows />;
  return (
    <LoadFailed
      what={`${roleLabel} could not be loaded.`}
      error={start.error}
      onRetry={start.reload}
      busy={start.loading}
    />
  );
}

/** The page of a team that serves the facility: what its server says at the start stands around every view. */
export const ServiceDashboard = <Start,>(props: ServiceDashboardProps<Start>) => (
  <SignedInRoot page={props.page}>
    {signedIn => <Dashboard key={signedIn.user.id} {...props} {...signedIn} />}
  </SignedInRoot>
);

function Dashboard<Start>(props: ServiceDashboardProps<Start> & SignedInPerson) {
  const { roleLabel, home, dashboard, load, changes, context: StartContext, entries, offline } = props;
  const { user, onLogout, onUserUpdate } = props;
  const start = useLoaded({ load, changes });
  const isOnline = useIsServerAvailable('ehr');
  const isOff = isSwitchedOff(start.error);
  return (
    <StandingContext value={{ start, roleLabel, isOff, onLogout }}>
      <StartContext value={start}>
        <RoleViews
          user={user}
          onLogout={onLogout}
          onUserUpdate={onUserUpdate}
          roleLabel={roleLabel}
          home={home}
          dashboard={dashboard}
          navItems={isOff ? [] : entries(start.data)}
          around={OnceStarted}
          frame={{
            collapsible: true,
            containerClassName: 'admin-dashboard-container',
            offlineBanner: !isOnline && (
              <Alert color="yellow" radius={0} py="xs" icon={<IconAlertTriangle size={18} />}>
                You are offline. {offline}
              </Alert>
            ),
          }}
        />
      </StartContext>
    </StandingContext>
  );
}
