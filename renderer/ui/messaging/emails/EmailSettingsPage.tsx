import { Button } from '@mantine/core';
import { getFacilityId } from '#core/session/sessionStore';
import { PageHeader } from '../../page/PageHeader';
import { AdminDashboardShell } from '../../shell/AdminDashboardShell';
import type { ScreenProps } from '../../shell/screen';
import { EmailSettings, type EmailSettingsProps } from './EmailSettings';

interface EmailSettingsPageProps extends ScreenProps, Omit<EmailSettingsProps, 'facilityId'> {
  /** What is chosen here, and what is not. */
  about: string;
  /** Where the settings are no view of the dashboard. */
  onBack?: () => void;
}

/** Which automated e-mails the facility sends, as a page of its settings. */
export function EmailSettingsPage({
  about,
  service,
  groupsOf,
  words,
  onBack,
  ...props
}: EmailSettingsPageProps) {
  const facilityId = getFacilityId();
  return (
    <AdminDashboardShell
      {...props}
      activePage="settings"
      breadcrumbItems={['Settings', 'Email Notifications']}
    >
      <PageHeader title="Email Notifications" detail={about}>
        <Button variant="default" onClick={onBack ?? (() => props.onNavigate('settings'))}>
          ← Back to Settings
        </Button>
      </PageHeader>
      <EmailSettings
        key={facilityId}
        facilityId={facilityId}
        service={service}
        groupsOf={groupsOf}
        words={words}
      />
    </AdminDashboardShell>
  );
}
