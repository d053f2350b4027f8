import { LAB_STAFF_ROLES } from '../vocabulary';

/** The roles by which the directory is narrowed, and which of the servers' own each stands for. */
export const DIRECTORY_ROLE_QUERY: Readonly<Record<string, string>> = {
  Doctor: 'Doctor',
  Nurse: 'Nurse,Head Nurse',
  Pharmacist: 'Pharmacist',
  Radiologist: 'Radiologist',
  'Lab Admin': 'Lab Admin',
  'Lab Scientist': 'Lab Scientist',
  Pathologist: 'Pathologist',
  'Lab Technician': 'Lab Technician',
  Phlebotomist: 'Phlebotomist',
  // Only the laboratory's own server knows them.
  'Lab Receptionist': '',
  Admin: 'Administrative,Admin,Department Admin',
  Receptionist: 'Receptionist',
  'Support Staff': 'Support Staff,Billing Officer',
  Catering: 'Catering Supervisor,Catering Staff',
  Maintenance: 'Maintenance Supervisor,Maintenance Technician',
};
export const DIRECTORY_ROLES = Object.keys(DIRECTORY_ROLE_QUERY);

/** Kinds of facility with the roles that belong there. */
export const DIRECTORY_ROLE_GROUPS: Readonly<Record<string, readonly string[]>> = {
  Hospital: ['Doctor', 'Nurse', 'Radiologist', 'Admin', 'Receptionist', 'Support Staff'],
  Laboratory: LAB_STAFF_ROLES,
  Pharmacy: ['Pharmacist'],
};

/** "Nurses"; some words name a group already. */
export const roleGroupLabel = (role: string): string =>
  ['Support Staff', 'Catering', 'Maintenance'].includes(role) ? role : `${role}s`;

/** The `role` of the request; `null` where no server has to be asked. */
export function roleQuery(role: string, group: string): string | undefined | null {
  if (role) return DIRECTORY_ROLE_QUERY[role] || null;
  const roles = DIRECTORY_ROLE_GROUPS[group];
  if (!roles) return undefined;
  return roles
    .map(each => DIRECTORY_ROLE_QUERY[each])
    .filter(Boolean)
    .join(',');
}

/** Accounts of the laboratory's own server, by what they are called here. */
export const LIS_ROLE_LABELS: Readonly<Record<string, string>> = {
  LAB_ADMIN: 'Lab Admin',
  LAB_SCIENTIST: 'Lab Scientist',
  PATHOLOGIST: 'Pathologist',
  LAB_TECH: 'Lab Technician',
  LAB_TECHNICIAN: 'Lab Technician',
  PHLEBOTOMIST: 'Phlebotomist',
  RECEPTIONIST: 'Lab Receptionist',
  ADMIN: 'Lab Admin',
};

const LABELS: readonly [test: RegExp, label: string][] = [
  [/doctor|physician|dr/, 'Doctor'],
  [/nurse/, 'Nurse'],
  [/pharmacist|pharmacy/, 'Pharmacist'],
  [/radiolog/, 'Radiologist'],
  [/^lab[_ ]admin$/, 'Lab Admin'],
  [/^lab[_ ]scientist$/, 'Lab Scientist'],
  [/patholog/, 'Pathologist'],
  [/phlebotom/, 'Phlebotomist'],
  [/^(lab[_ ]tech|lab technician)$/, 'Lab Technician'],
  [/^lab[_ ]receptionist$/, 'Lab Receptionist'],
  [/lab/, 'Lab Technician'],
  [/catering/, 'Catering'],
  [/maintenance/, 'Maintenance'],
  [/admin/, 'Admin'],
  [/reception|front/, 'Receptionist'],
];

/** What a card calls somebody, however their server writes it. */
export const normalizeStaffRole = (role: string): string =>
  LABELS.find(([test]) => test.test(role.trim().toLowerCase()))?.[1] ?? 'Support Staff';
