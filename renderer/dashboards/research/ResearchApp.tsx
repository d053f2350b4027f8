import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { createContext, useContext, useState } from 'react';
import { SignedInRoot } from '#areas/auth/shared/SignedInRoot';
import type { ResearchProfile } from '#areas/research/services/researchRecords';
import { researchService } from '#areas/research/services/researchService';
import { NOBODY, ResearchProfileContext } from '#areas/research/shared/researchProfile';
import { ApiError } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { mayLeavePage } from '#ui/dialogs/unsaved';
import { hasResearchRole } from '#ui/shell/adminNavRules';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { getResearchReturnDashboard, returnFromResearchDashboard } from '#ui/shell/researchHandover';
import { MayNamePeople } from '#ui/shell/standingFrame';
import { useIsServerAvailable } from '#ui/shell/usePresence';
import type { AroundViewsProps } from '#ui/shell/viewTable';
import { notificationsWithoutNames } from './notificationsWithoutNames';
import { RESEARCH_NAV_ITEMS, researchViews } from './researchNav';

const BACK = { doctor: 'Doctor dashboard', admin: 'Admin dashboard' };
const goBack = async () => {
  if (await mayLeavePage()) returnFromResearchDashboard();
};

const ADMINISTRATORS = ['admin', 'super_admin', 'superadmin'];

/** The research unit's page: for its own people, and for whoever came over from their dashboard. */
export const ResearchApp = () => (
  <SignedInRoot
    page="research"
    admits={roles =>
      hasResearchRole({ roles }) ||
      roles.some(role => ADMINISTRATORS.includes(role)) ||
      getResearchReturnDashboard() !== null
    }
  >
    {signedIn => <ResearchDashboard key={signedIn.user.id} {...signedIn} />}
  </SignedInRoot>
);

const ProfileState = createContext<LoadedState<ResearchProfile> | undefined>(undefined);

/** No view is shown before the server has said what this person may do in research. */
function OnceKnown({ children }: AroundViewsProps) {
  const profile = useContext(ProfileState);
  if (!profile || profile.data) return children;
  const { error, loading, reload } = profile;
  if (!error) return <SkeletonRows />;
  const isRefused = error instanceof ApiError && error.isForbidden;
  return (
    <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />}>
      {isRefused
        ? 'Research is not switched on for this facility, or your account has no research role.'
        : apiErrorMessage(error, 'Your research profile could not be loaded.')}{' '}
      <Button variant="default" size="xs" loading={loading} onClick={() => void reload()}>
        Try again
      </Button>
    </Alert>
  );
}

/** These say a study ID; what was entered in other dashboards names patients. */
const isOfCandidate = ({ collection }: { collection: string }) =>
  /^research-(candidate|consent)/.test(collection);

const Offline = () => (
  <Alert color="yellow" radius={0} py="xs" icon={<IconAlertTriangle size={18} />}>
    You are offline. Research screens need a connection; stage changes, notes and consent records you save
    will sync when you reconnect.
  </Alert>
);

function ResearchDashboard(signedIn: SignedInPerson) {
  const profile = useLoaded({ load: researchService.me, changes: ['research'] });
  const isOnline = useIsServerAvailable('ehr');
  const [back] = useState(getResearchReturnDashboard);
  const { data } = profile;
  const [notifications] = useState(() => notificationsWithoutNames(signedIn.user));
  return (
    <ProfileState value={profile}>
      <MayNamePeople value={isOfCandidate}>
        <ResearchProfileContext value={data ?? NOBODY}>
          <RoleViews
            {...signedIn}
            roleLabel="Research"
            navItems={RESEARCH_NAV_ITEMS.filter(({ can }) => data?.can[can])}
            dashboard={researchViews}
            around={OnceKnown}
            frame={{
              collapsible: true,
              containerClassName: 'admin-dashboard-container',
              notificationFetchFn: notifications,
              offlineBanner: !isOnline && <Offline />,
              headerActions: back && (
                <Button variant="default" size="xs" onClick={() => void goBack()}>
                  ← {BACK[back]}
                </Button>
              ),
            }}
          />
        </ResearchProfileContext>
      </MayNamePeople>
    </ProfileState>
  );
}
