/*
 * Binds the shared e-mail settings screen to the pharmacy. The screen's own props go through
 * unchanged, and beside them go this module's texts, the e-mail groups of the pharmacy and the
 * service. Texts and groups are made once, when the module loads, and hold no state.
 */
import { EmailSettingsPage } from '#ui/messaging/emails/EmailSettingsPage';
import { groupsOf } from '#ui/messaging/emails/emailSettingsRules';
import { emailSettingsService } from '#ui/messaging/services/emailSettingsService';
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
/**
 * Worked out outside the component, so that each render hands over the same value instead of a new
 * one.
 */
const groups = groupsOf('Pharmacy');

/** Which automated e-mails a pharmacy sends; its settings lead here. */
export const PharmacyEmailSettingsPage = (props: ScreenProps) => (
  <EmailSettingsPage
    {...props}
    about={ABOUT}
    service={emailSettingsService}
    groupsOf={groups}
    words={WORDS}
  />
);
