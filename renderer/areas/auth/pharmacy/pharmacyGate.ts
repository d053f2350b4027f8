/** Who works with the pharmacy's dashboard, by normalised role names. */
export const PHARMACY_ROLE_GATE: ReadonlySet<string> = new Set([
  'pharmacist',
  'senior_pharmacist',
  'pharmacy_technician',
  'pharmacy_assistant',
  'pharmacy',
  'receptionist',
  'admin',
  'super_admin',
  'superadmin',
]);

export const PHARMACY_REFUSAL =
  'Your account does not have access to the Pharmacy dashboard. Contact your administrator.';
