import type { ReactNode } from 'react';
import { ConsultingHoursCard } from '#areas/staff/shared/consulting-hours/ConsultingHoursCard';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { NotificationPreferencesPanel } from '#ui/messaging/preferences/NotificationPreferencesPanel';
import type { SettingsTab } from '#ui/settings/SettingsTabs';
import { UnitsFormatsPanel } from '#ui/settings/UnitsFormatsPanel';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { FacilitySwitchPanel } from '../settings/FacilitySwitchPanel';
import { ProfileCredentialsPanel } from '../settings/profile/ProfileCredentialsPanel';
import { AccountSecurityPanel } from '../settings/security/AccountSecurityPanel';

export { AccountSecurityPanel, ProfileCredentialsPanel };

interface UserSettingsTab {
  id: 'profile' | 'security' | 'availability' | 'notifications' | 'clinical' | 'facility';
  label: string;
  render: (tools: {
    onBar: OnBar;
    /** Told of a new picture, so that the frame around the page shows it. */
    onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
    /** What is said of the profile, where others than usual see it. */
    subtitle?: string;
  }) => ReactNode;
}

/** What everybody sets for themselves. */
const USER_SETTINGS_TABS: readonly UserSettingsTab[] = [
  { id: 'profile', label: 'Profile & credentials', render: tools => <ProfileCredentialsPanel {...tools} /> },
  { id: 'security', label: 'Account & security', render: () => <AccountSecurityPanel /> },
  { id: 'availability', label: 'Availability', render: ({ onBar }) => <ConsultingHoursCard onBar={onBar} /> },
  {
    id: 'notifications',
    label: 'Notifications',
    render: ({ onBar }) => <NotificationPreferencesPanel onBar={onBar} />,
  },
  {
    id: 'clinical',
    label: 'Clinical preferences',
    render: ({ onBar }) => <UnitsFormatsPanel onBar={onBar} />,
  },
  { id: 'facility', label: 'Facility', render: () => <FacilitySwitchPanel /> },
];

interface TabsWanted extends Pick<Parameters<UserSettingsTab['render']>[0], 'onUserUpdate' | 'subtitle'> {
  /** Those of a dashboard that has settings of its own beside them; all when left out. */
  only?: UserSettingsTab['id'][];
}

/** The personal tabs for a settings page: `<SettingsTabs tabs={[...userSettingsTabs({ only: ['profile'] }), …]} />`. */
export const userSettingsTabs = ({ only, ...more }: TabsWanted = {}): SettingsTab[] =>
  USER_SETTINGS_TABS.filter(({ id }) => !only || only.includes(id)).map(({ render, ...tab }) => ({
    ...tab,
    render: tools => render({ ...tools, ...more }),
  }));
