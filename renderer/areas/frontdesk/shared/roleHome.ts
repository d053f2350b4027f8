import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

export type RoleHomeKind =
  'nurse' | 'receptionist' | 'radiologist' | 'pharmacist' | 'admin' | 'lab' | 'support' | 'generic';

export interface HomePanel {
  icon: string;
  title: string;
  note: string;
  columns: readonly string[];
  /** Of the placeholder. */
  rows: number;
}

export interface RoleHome {
  icon: string;
  label: string;
  panels: readonly HomePanel[];
}

const panel = (icon: string, title: string, note: string, columns: string, rows: number): HomePanel => ({
  icon,
  title,
  note,
  columns: columns.split(', '),
  rows,
});

/** What a member of staff has in front of them, by the kind of their role. */
export const ROLE_HOME_PANELS: Record<RoleHomeKind, RoleHome> = {
  nurse: { icon: '🩺', label: 'Nurse', panels: [] },
  receptionist: {
    icon: '📇',
    label: 'Receptionist',
    panels: [
      panel(
        '🗂',
        'Front Desk Queue',
        'Patients waiting to be checked in.',
        'Patient, Appointment, Doctor, Status',
        4,
      ),
      panel(
        '📅',
        "Today's Appointments",
        'Booked and managed at this desk.',
        'Time, Patient, Department, Status',
        3,
      ),
    ],
  },
  radiologist: {
    icon: '🩻',
    label: 'Radiologist',
    panels: [
      panel(
        '🩻',
        'Imaging Worklist',
        'Studies awaiting a report.',
        'Patient, Modality, Body Part, Priority',
        4,
      ),
      panel('📄', 'Recent Reports', 'Finalised reads.', 'Patient, Study, Finding, Date', 3),
    ],
  },
  pharmacist: {
    icon: '💊',
    label: 'Pharmacist',
    panels: [
      panel(
        '💊',
        'Dispensing Queue',
        'Prescriptions to verify and dispense.',
        'Patient, Medication, Qty, Status',
        4,
      ),
      panel('🔒', 'Controlled Drugs Log', 'Schedule 2-4 movements.', 'Drug, Qty, Patient, Time', 3),
    ],
  },
  admin: {
    icon: '🛡️',
    label: 'Administrator',
    panels: [
      panel(
        '👥',
        'Staff Overview',
        'Team members managed by this administrator.',
        'Name, Role, Department, Status',
        4,
      ),
      panel(
        '✅',
        'Pending Approvals',
        'Leave, access and configuration requests.',
        'Request, Type, From, Status',
        3,
      ),
    ],
  },
  lab: {
    icon: '🔬',
    label: 'Lab Technician',
    panels: [
      panel(
        '🧪',
        'Sample Worklist',
        'Specimens awaiting processing.',
        'Sample ID, Test, Patient, Priority',
        4,
      ),
      panel('📊', 'Results to Verify', 'Completed, pending sign-off.', 'Test, Patient, Value, Status', 3),
    ],
  },
  support: {
    icon: '🧰',
    label: 'Support Staff',
    panels: [
      panel('🧹', 'Assigned Duties', 'Tasks scheduled for the shift.', 'Task, Location, Priority, Status', 4),
      panel('📦', 'Requests', 'Supplies and maintenance requests.', 'Item, Area, Requested, Status', 3),
    ],
  },
  generic: {
    icon: '👤',
    label: 'Staff',
    panels: [
      panel('📋', 'Work Items', 'Items assigned to this staff member.', 'Item, Type, Priority, Status', 4),
    ],
  },
};

/** The first word that occurs decides: a front-desk nurse is a nurse, and who runs a laboratory works in it. */
const WORDS: readonly [word: string, kind: RoleHomeKind][] = [
  ['nurse', 'nurse'],
  ['reception', 'receptionist'],
  ['front', 'receptionist'],
  ['radio', 'radiologist'],
  ['pharmac', 'pharmacist'],
  ['lab', 'lab'],
  ['admin', 'admin'],
  ['support', 'support'],
  ['clean', 'support'],
  ['porter', 'support'],
];

export function roleHomeKind(role: unknown): RoleHomeKind {
  const { name, role: inner, title, label, value, displayName } = isRecord(role) ? role : ({} as Fields);
  const text = asText(isRecord(role) ? firstOf(name, inner, title, label, value, displayName) : role);
  return WORDS.find(([word]) => text.toLowerCase().includes(word))?.[1] ?? 'generic';
}
