/** Who works with the pharmacy's dashboard, by normalised role names. */
const PHARMACY_ROLE_GATE: ReadonlySet<string> = new Set([
  'pharmacist',
  'senior_pharmacist',
  'pharmacy_technician',
  'pharmacy_assistant',
  'pharmacy',
  'admin',
  'super_admin',
  'superadmin',
]);

/** They stand at a pharmacy's counter, while those of a hospital have a desk of their own. */
const COUNTER: ReadonlySet<string> = new Set(['receptionist', 'billing_officer', 'billing', 'cashier']);

export const worksInPharmacy = (roles: readonly string[], facilityType = ''): boolean =>
  roles.some(
    role => PHARMACY_ROLE_GATE.has(role) || (facilityType.toLowerCase() === 'pharmacy' && COUNTER.has(role)),
  );

export const PHARMACY_REFUSAL =
  'Your account does not have access to the Pharmacy dashboard. Contact your administrator.';
