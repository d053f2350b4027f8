/** Who works with the pharmacy's dashboard, by normalised role names. */
const PHARMACY_ROLE_GATE: ReadonlySet<string> = new Set([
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

/** They sell at a pharmacy's counter, while those of a hospital work with its own accounts. */
const CASHIERS: ReadonlySet<string> = new Set(['billing_officer', 'billing', 'cashier']);

export const worksInPharmacy = (roles: readonly string[], facilityType = ''): boolean =>
  roles.some(
    role => PHARMACY_ROLE_GATE.has(role) || (facilityType.toLowerCase() === 'pharmacy' && CASHIERS.has(role)),
  );

export const PHARMACY_REFUSAL =
  'Your account does not have access to the Pharmacy dashboard. Contact your administrator.';
