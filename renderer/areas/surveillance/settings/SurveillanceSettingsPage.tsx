/*
 * Puts the settings tabs together and decides which of them are visible. The own profile is loaded
 * here once and handed to the three tabs that need it, while the other tabs are given no data. A
 * tab is drawn by looking up its id in a table of render functions.
 */
import type { ReactNode } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import type { SectionId, ShellContext } from '../shared/sections';
import { AccountTab } from './AccountTab';
import { DistributionTab } from './DistributionTab';
import { ProfileTab } from './ProfileTab';
import { SecurityPolicyTab } from './SecurityPolicyTab';
import { ServiceConnectionsTab } from './ServiceConnectionsTab';
import { ShapefilesTab } from './ShapefilesTab';
import { ownProfileOf, SETTINGS_TABS, type SettingsTabId } from './settingsRules';
import { MinistryUsersTab } from './users/MinistryUsersTab';

interface SurveillanceSettingsPageProps extends Pick<ShellContext, 'user' | 'onLogout' | 'onUserUpdate'> {
  onNavigate: (section: SectionId) => void;
  /** Where somebody is led who has something to do there. */
  firstTab?: string;
}

/** These look after the server and the people of the authority, not after whoever is signed in. */
const FOR_ADMINISTRATORS: readonly SettingsTabId[] = [
  'ministry',
  'security-policy',
  'gis',
  'service-connections',
];

/** The own account, who gets reports, and, for administrators, people and server. */
export function SurveillanceSettingsPage({ user, firstTab, onUserUpdate }: SurveillanceSettingsPageProps) {
  // The signed-in user goes into the reading as well, next to the server's answer. The result is
  // the whole loading state, so each tab can deal with waiting and failure itself.
  const profile = useLoaded({
    load: async signal => ownProfileOf(await surveillanceApiClient.getProfile({ signal }), user),
  });
  // The Record type demands an entry for each tab id, so a new id without a drawing does not
  // compile. Only the profile and the security policy receive the bar; the others do without it.
  const draw: Record<SettingsTabId, (onBar: OnBar) => ReactNode> = {
    profile: onBar => <ProfileTab onBar={onBar} profile={profile} user={user} onUserUpdate={onUserUpdate} />,
    account: () => <AccountTab profile={profile} />,
    notifications: () => <DistributionTab profile={profile} />,
    ministry: () => <MinistryUsersTab />,
    'security-policy': onBar => <SecurityPolicyTab onBar={onBar} />,
    gis: () => <ShapefilesTab />,
    'service-connections': () => <ServiceConnectionsTab />,
  };
  // Without this right the four tabs listed above are hidden, and profile, account and
  // notifications remain.
  const administers = maySurveillance('administer');
  // The key makes React build the tabs anew when firstTab changes; otherwise a new initial tab
  // would meet state that is already set.
  return (
    <>
      <PageHeader title="Settings" />
      <SettingsTabs
        key={firstTab}
        initialTab={firstTab}
        tabs={SETTINGS_TABS.map(({ id, label }) => ({
          id,
          label,
          visible: administers || !FOR_ADMINISTRATORS.includes(id),
          render: ({ onBar }) => draw[id](onBar),
        }))}
      />
    </>
  );
}
