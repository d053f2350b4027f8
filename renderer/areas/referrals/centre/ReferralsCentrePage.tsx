import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { isAdminOrReceptionist } from '#core/access/accessControl';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { NewReferralPatientPicker } from '../composer/NewReferralPatientPicker';
import type { ReferredPatient } from '../composer/ReferralComposer';
import { ReferralInboxPanel } from '../inbox/ReferralInboxPanel';
import { dataSharingService } from '../services/dataSharingService';
import { ReferralCaseDetail, ReferralComposer } from '../shared/referralDialogs';
import { DataSharingRequestsSection } from './DataSharingRequestsSection';
import { InternalReferralsSection } from './InternalReferralsSection';
import { OverseasCasesSection } from './OverseasCasesSection';
import { ReferralNetworkSection } from './ReferralNetworkSection';

export type ReferralsTab = 'inbox' | 'outbox' | 'internal' | 'overseas' | 'network' | 'records';

interface ReferralsCentrePageProps extends ScreenProps {
  /** What the entry of the menu opens. */
  tab?: ReferralsTab;
  /** A referral to open at once. */
  initialOptions?: { referralId?: string } | null;
}

/** All of a facility's referral work: what comes, what goes, who is abroad, where there is room. */
export function ReferralsCentrePage(props: ReferralsCentrePageProps) {
  const { user, onNavigate, onLogout } = props;
  return (
    <AdminDashboardShell
      user={user}
      activePage="referrals"
      breadcrumbItems={['Referrals']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <Centre {...props} />
    </AdminDashboardShell>
  );
}

type Composing = 'choosing' | ReferredPatient | undefined;

function Centre({ user, tab: asked, initialOptions }: ReferralsCentrePageProps) {
  const decides = isAdminOrReceptionist(user);
  const [tab, setTab] = useKept<ReferralsTab>('referrals tab', 'inbox', asked);
  const [composing, compose] = useState<Composing>();
  const [openId, setOpenId] = useState(initialOptions?.referralId);
  const requests = useLoaded({
    when: decides,
    load: signal => dataSharingService.getIncoming({}, signal),
    changes: ['data-sharing'],
  });
  const waiting = requests.data?.filter(each => each.status === 'requested').length;
  const sections: Record<ReferralsTab, (user: StoredSessionUser) => ReactNode> = {
    inbox: person => <ReferralInboxPanel box="inbox" user={person} />,
    outbox: person => <ReferralInboxPanel box="outbox" user={person} />,
    internal: person => <InternalReferralsSection user={person} />,
    overseas: person => <OverseasCasesSection user={person} />,
    network: () => <ReferralNetworkSection />,
    records: () => <DataSharingRequestsSection />,
  };
  const shown = tab === 'records' && !decides ? 'inbox' : tab;
  return (
    <>
      <PageHeader title="Referrals">
        <Button leftSection={<IconPlus size={16} />} onClick={() => compose('choosing')}>
          New referral
        </Button>
      </PageHeader>
      <div className="rf-switch">
        <ViewTabs
          label="Referrals"
          value={shown}
          onChange={setTab}
          options={[
            { value: 'inbox', label: 'Inbox' },
            { value: 'outbox', label: 'Outbox' },
            { value: 'internal', label: 'Between departments' },
            { value: 'overseas', label: 'Overseas' },
            { value: 'network', label: 'Network' },
            ...(decides
              ? [{ value: 'records' as const, label: 'Records requests', count: waiting, color: 'warning' }]
              : []),
          ]}
        />
      </div>
      {sections[shown](user)}
      {composing === 'choosing' && (
        <NewReferralPatientPicker onPick={compose} onClose={() => compose(undefined)} />
      )}
      {typeof composing === 'object' && (
        <ReferralComposer patient={composing} onClose={() => compose(undefined)} />
      )}
      {openId && <ReferralCaseDetail referralId={openId} user={user} onClose={() => setOpenId(undefined)} />}
    </>
  );
}
