import { statusOf } from '#core/http/ApiError';
import { EmailSettingsPage } from '#ui/messaging/emails/EmailSettingsPage';
import type { EmailCatalogEntry } from '#ui/messaging/services/emailSettingsService';
import type { ScreenProps } from '#ui/shell/screen';
import { labEmailSettings } from './labEmailSettings';

interface LabEmailSettingsPageProps extends ScreenProps {
  onBack: () => void;
}

const ABOUT =
  'Control which automated lab emails this facility sends. Security, Auth emails and Critical results alerts are always send regardless of these settings.';
const DENIED = 'Access denied. Only Lab Administrators can manage email notification settings.';
const WORDS = {
  noFacility: 'No facility configured. Please complete the laboratory setup first.',
  loadFailed: (error: unknown) => (statusOf(error) === 403 ? DENIED : undefined),
  bypassed: [
    'Email toggles are bypassed at the platform level.',
    'Your preferences are preserved but not enforced. Contact your Velto operator to re-enable.',
  ],
  master: 'When off, all manageable lab emails are silenced for this facility.',
  alwaysSent: [
    'Welcome, OTP / MFA, Password Reset, Password Changed, PIN Changed and Critical result alerts — these bypass all toggles by design.',
  ],
  reset: 'Reset all email toggles to defaults? Master switch will be turned off and all overrides cleared.',
  saved: 'Saved successfully.',
} as const;

/** Other groups are e-mails of whoever shares the server; those without one are the laboratory's. */
const laboratoryEmails = (catalog: readonly EmailCatalogEntry[]) => [
  {
    name: 'Laboratory Emails',
    entries: catalog.filter(({ group }) => !group || group === 'Laboratory'),
  },
];

/** The laboratory's administrators choose which automated e-mails it sends. */
export const LabEmailSettingsPage = (props: LabEmailSettingsPageProps) => (
  <EmailSettingsPage
    {...props}
    about={ABOUT}
    service={labEmailSettings}
    groupsOf={laboratoryEmails}
    words={WORDS}
  />
);
