import { ProfileCredentialsPanel, userSettingsTabs } from '#areas/auth/shared/userSettingsTabs';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { ScreenProps } from '#ui/shell/screen';

interface RadiologySettingsSectionProps extends ScreenProps {
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
}

/** What the imaging staff set for themselves; they hold no consulting hours. */
export const RadiologySettingsSection = ({ onUserUpdate }: RadiologySettingsSectionProps) => (
  <div className="us-page">
    <PageHeader title="Settings" />
    <SettingsTabs
      tabs={[
        {
          id: 'profile',
          label: 'Profile & credentials',
          render: tools => (
            <ProfileCredentialsPanel
              {...tools}
              subtitle="How you appear to referring clinicians and colleagues."
              onUserUpdate={onUserUpdate}
            />
          ),
        },
        ...userSettingsTabs({ only: ['security', 'notifications', 'clinical'] }),
      ]}
    />
  </div>
);
