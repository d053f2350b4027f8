import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { isLabAdmin } from '../shared/requests/labRoles';
import { LabNotificationsPanel } from './LabNotificationsPanel';
import { LaboratoryBillingPanel } from './LaboratoryBillingPanel';
import { LabProfilePanel } from './LabProfilePanel';
import { LabSecurityPanel } from './LabSecurityPanel';

interface LaboratorySettingsPageProps extends ScreenProps {
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
}

/** What people of the laboratory set for themselves, and their administrators for the laboratory. */
export const LaboratorySettingsPage = ({ user, onNavigate, onUserUpdate }: LaboratorySettingsPageProps) => (
  <>
    <PageHeader title="Settings" />
    <SettingsTabs
      tabs={[
        {
          id: 'profile',
          label: 'Profile & credentials',
          render: ({ onBar }) => <LabProfilePanel onBar={onBar} onUserUpdate={onUserUpdate} />,
        },
        { id: 'security', label: 'Account & security', render: () => <LabSecurityPanel /> },
        {
          id: 'notifications',
          label: 'Notifications',
          render: ({ onBar }) => <LabNotificationsPanel onBar={onBar} />,
        },
        {
          id: 'facility',
          label: 'Laboratory & billing',
          visible: isLabAdmin(user),
          render: ({ onBar }) => <LaboratoryBillingPanel onBar={onBar} onNavigate={onNavigate} />,
        },
      ]}
    />
  </>
);
