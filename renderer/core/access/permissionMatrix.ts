/*
 * Turns role names into the rows of a permission table. Each role leads to its screens, each
 * screen to its access rule, and screens whose rules share one view grant fall into a single row
 * that gathers their labels, tasks and roles. Rows grow in a map keyed by that grant, and get
 * their id and label only at the end, once no further screen can join.
 */
import { normalizeRoleName } from '#core/kit/roles';
import { type Grant, SCREEN_ACCESS_RULES, type ScreenTask } from './screenRules';

const ADMIN_SCREENS = [
  'dashboard',
  'patients',
  'emergency',
  'beds',
  'icuAdmissions',
  'icuRounds',
  'appointments',
  'registry',
  'deceased',
  'staff',
  'billing',
  'drugMaster',
  'departments',
  'operatingTheatres',
  'externalDiagnostics',
  'referrals',
  'researchDashboard',
  'reports',
  'audit',
  'formBuilder',
  'tasks',
];
const NOT_AT_RECEPTION = [
  'icuAdmissions',
  'icuRounds',
  'departments',
  'operatingTheatres',
  'researchDashboard',
  'reports',
  'audit',
  'formBuilder',
];
/**
 * A screen added for admins reaches reception too, unless it is also listed above.
 */
const RECEPTION_SCREENS = ADMIN_SCREENS.filter(screen => !NOT_AT_RECEPTION.includes(screen));
const NURSE_SCREENS = [
  'dashboard',
  'patients',
  'emergency',
  'beds',
  'icuAdmissions',
  'icuRounds',
  'appointments',
  'birth-child',
  'deceased',
  'tasks',
  'theatrePreparation',
];
const PHARMACY_SCREENS = [
  'dashboard',
  'prescriptions',
  'dispensing-queue',
  'referrals',
  'stock',
  'ward-stock',
  'warehouse',
  'controlled-drugs',
  'compounding',
  'stewardship',
  'medication-issues',
  'billing',
  'reports',
];
const RESEARCH_SCREENS = ['researchDashboard'];
const RADIOLOGY_SCREENS = ['imaging-requests', 'appointments', 'result-dispatch', 'tasks'];

/** The screens that each role's dashboard offers. */
export const ROLE_SCREENS: Readonly<Record<string, readonly string[]>> = {
  admin: ADMIN_SCREENS,
  'super admin': ADMIN_SCREENS,
  receptionist: RECEPTION_SCREENS,
  'billing officer': ['dashboard', 'patients', 'billing'],
  'department admin': ['patients', 'appointments'],
  doctor: [
    'dashboard',
    'patients',
    'emergency',
    'appointments',
    'birth-child-management',
    'orders',
    'referrals',
    'tasks',
    'theatreBookings',
    'icuRounds',
    'icuAdmissions',
    'postmortem',
    'beds',
    'researchDashboard',
  ],
  nurse: NURSE_SCREENS,
  'registered nurse': NURSE_SCREENS,
  'head nurse': [...NURSE_SCREENS, 'staff', 'operatingTheatres'],
  pharmacist: PHARMACY_SCREENS,
  'senior pharmacist': PHARMACY_SCREENS,
  'pharmacy technician': PHARMACY_SCREENS,
  'pharmacy assistant': PHARMACY_SCREENS,
  pharmacy: PHARMACY_SCREENS,
  radiologist: RADIOLOGY_SCREENS,
  radiographer: RADIOLOGY_SCREENS,
  'radiology technician': RADIOLOGY_SCREENS,
  radiology: RADIOLOGY_SCREENS,
  'principal investigator': RESEARCH_SCREENS,
  'research coordinator': RESEARCH_SCREENS,
  'sub investigator': RESEARCH_SCREENS,
  'data officer': RESEARCH_SCREENS,
};

export interface PermissionMatrixRow {
  /**
   * Depends on the roles asked for: another role that opens one more screen with the same grant
   * changes it.
   */
  rowId: string;
  /** The screens that this one grant opens. */
  navIds: string[];
  label: string;
  view: Grant;
  tasks: ScreenTask[];
  /**
   * Spelt as the caller passed them, not normalized.
   */
  roles: string[];
}

interface OpenRow extends Omit<PermissionMatrixRow, 'rowId' | 'label'> {
  labels: string[];
}

const grantText = ({ resource, action }: Grant) => `${resource}:${action}`;
const addOnce = <T>(list: T[], value: T) => {
  if (!list.includes(value)) list.push(value);
};

function addTasks(row: OpenRow, navId: string, tasks: readonly ScreenTask[]): void {
  for (const task of tasks) {
    // The same grant from a second screen is dropped, so the first screen's key and wording stay.
    if (row.tasks.some(known => grantText(known) === grantText(task))) continue;
    // A different grant may reuse a key: a second "create", coming from "beds", becomes
    // "beds:create". The spread copies the task, so the shared rules keep their own key.
    const taken = row.tasks.some(({ key }) => key === task.key);
    row.tasks.push({ ...task, key: taken ? `${navId}:${task.key}` : task.key });
  }
}

/** One row for each grant that opens screens of these roles, with everything else that can be granted there. */
export function buildPermissionMatrixRows(roles: string | readonly string[]): PermissionMatrixRow[] {
  const rows = new Map<string, OpenRow>();
  for (const role of [roles].flat().filter(Boolean)) {
    // A role without an entry adds no rows and raises no error.
    for (const navId of ROLE_SCREENS[normalizeRoleName(role)] ?? []) {
      const { view, label, tasks = [] } = SCREEN_ACCESS_RULES[navId] ?? { label: '' };
      // Without a view grant there is nothing to key a row by, so the screen is left out.
      if (!view) continue;
      const key = grantText(view);
      const row = rows.get(key) ?? { navIds: [], labels: [], view, tasks: [], roles: [] };
      // Setting a known key again keeps its place, so rows stand in the order in which their
      // grants were first met.
      rows.set(key, row);
      addOnce(row.navIds, navId);
      if (label) addOnce(row.labels, label);
      addOnce(row.roles, role);
      addTasks(row, navId, tasks);
    }
  }
  // Sorting a copy makes the id independent of the order of roles, while navIds keeps the order
  // found: "patients", "beds" gives "beds+patients".
  return [...rows.values()].map(({ labels, ...row }) => ({
    ...row,
    rowId: row.navIds.toSorted().join('+'),
    label: labels.join(' / '),
  }));
}
