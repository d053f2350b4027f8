/*
 * Binds the e-mail settings page to one service, one set of areas and one wording. It keeps no
 * state of its own: the screen's props pass straight through, and loading, editing and saving
 * happen in the components below it.
 */
import type { ScreenProps } from '../../shell/screen';
import { emailSettingsService } from '../services/emailSettingsService';
import { EmailSettingsPage } from './EmailSettingsPage';
import { groupsOf } from './emailSettingsRules';

const ABOUT =
  'Control which automated emails this facility sends. Tier 1 security and life-safety alerts (Welcome, OTP, Password Reset, ICU/Emergency) ignore these settings by design.';
const WORDS = {
  noFacility: 'No facility selected.',
  bypassed: [
    'Email toggles are currently bypassed at the platform level.',
    'Your saved preferences are preserved but not enforced. Contact your Velto operator to re-enable.',
  ],
  master:
    'When off, all manageable emails are silenced for this facility. Security and life-safety alerts always send.',
  alwaysSent: [
    'Welcome, OTP / MFA, Password Reset, Password Changed, PIN Changed',
    'ICU & Emergency capacity alerts',
  ],
  reset: 'Reset all email toggles to defaults? All emails will resume sending.',
  saved: 'Saved.',
} as const;
/**
 * Built once, outside the component. The order of these names is the order of the cards, and a
 * catalog entry whose group is none of them gets no switch here.
 */
const groups = groupsOf('Appointments', 'Laboratory', 'Pharmacy', 'Hospital');

/** A facility's administrators choose which automated e-mails it sends. */
export const EmailNotificationSettingsPage = (props: ScreenProps) => (
  <EmailSettingsPage
    {...props}
    about={ABOUT}
    service={emailSettingsService}
    groupsOf={groups}
    words={WORDS}
  />
);
