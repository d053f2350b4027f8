/** What settings and accounts of other servers are made of too. */

export { PhoneField } from '../settings/profile/ContactFields';
export { PHONE_DIAL_CODES, USUAL_DIAL_CODE } from '../settings/profile/dialCodes';
export { DeviceSignInRows } from '../settings/security/DeviceSignInRows';
export { PasswordCard } from '../settings/security/PasswordCard';
export { SessionsCard } from '../settings/security/SessionsCard';
export { SwitchRow } from '../settings/security/SettingRow';

import '../settings/user-settings.css';
