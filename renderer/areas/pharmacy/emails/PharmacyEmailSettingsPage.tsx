import { Button } from '@mantine/core';
import { getFacilityId } from '#core/session/sessionStore';
import { EmailSettings } from '#ui/messaging/emails/EmailSettings';
import { groupsOf } from '#ui/messaging/emails/emailSettingsRules';
import { emailSettingsService } from '#ui/messaging/services/emailSettingsService';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';

const ABOUT =
  'Control which automated emails this pharmacy sends. Security alerts (OTP, Password Reset) always send regardless of these settings.';
const WORDS = {
  noFacility: 'No facility selected.',
  bypassed: [
    'Email toggles are currently bypassed at the platform level.',
    'Your saved preferences are preserved but not enforced. Contact your Velto operator to re-enable.',
  ],
  master: 'When off, all manageable emails are silenced for this pharmacy. Security alerts always send.',
  alwaysSent: ['OTP / MFA, Password Reset, Password Changed'],
  reset: 'Reset all email toggles to defaults? All emails will resume sending.',
  saved: 'Saved.',
} as const;
const groups = groupsOf('Pharmacy');

/** Which automated e-mails a pharmacy sends; its settings lead here. */
export function PharmacyEmailSettingsPage(props: ScreenProps) {
  const facilityId = getFacilityId();
  return (
    <AdminDashboardShell
      {...props}
      activePage="settings"
      breadcrumbItems={['Settings', 'Email Notifications']}
    >
      <PageHeader title="Email Notifications" detail={ABOUT}>
        <Button variant="default" onClick={() => props.onNavigate('settings')}>
          ← Back to Settings
        </Button>
      </PageHeader>
      <EmailSettings
        key={facilityId}
        facilityId={facilityId}
        service={emailSettingsService}
        groupsOf={groups}
        words={WORDS}
      />
    </AdminDashboardShell>
  );
}
