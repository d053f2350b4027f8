import { type Sample, sampleId } from '../kit/sample';
import type { Fields } from '../kit/table';
import { harbour } from './facilities';
import { type Patient, whoLived } from './patients';
import { sampleStaffAccounts } from './people';

/** Something that somebody did, as the audit trail keeps it. */
export interface Activity {
  facilityId: string;
  createdAt: string;
  userId: string;
  user: Fields;
  action: string;
  module?: string;
  resource?: string;
  resourceType?: string;
  resourceId?: string;
  patientId?: string;
  summary?: string;
  reason?: string;
  isBreakglass?: boolean;
  flagged?: boolean;
  flagReason?: string;
  changes?: unknown;
  oldValue?: unknown;
  newValue?: unknown;
  metadata?: Fields;
  [more: string]: unknown;
}

const PROFILES: readonly [profile: string, word: string][] = [
  ['doctor', 'doctor'],
  ['nurse', 'nurse'],
  ['pharmacist', 'pharmac'],
];

interface Actor {
  _id: string;
  firstName: string;
  lastName: string;
  username: string;
  email: string;
  roles: string[];
  avatar?: unknown;
}

/** Who did it, as the trail will show them also when they have left. */
export function actorOf({ _id, firstName, lastName, username, email, roles, avatar }: Actor): Fields {
  const role = (roles[0] ?? '').toLowerCase();
  const [profile] = PROFILES.find(([, word]) => role.includes(word)) ?? ['admin'];
  return {
    id: _id,
    username,
    email,
    role,
    profilePicture: avatar,
    name: `${firstName} ${lastName}`,
    [profile]: { firstName, lastName },
  };
}

type Kind = Partial<Activity> & { by: string; aboutPatient?: boolean };

/** What happens on an ordinary day. */
const EVERY_DAY: Kind[] = [
  { by: 'frontdesk', action: 'create', module: 'outpatient', resource: 'Visit', aboutPatient: true },
  { by: 'frontdesk', action: 'create', module: 'appointment', resource: 'Appointment', aboutPatient: true },
  { by: 'frontdesk', action: 'create', module: 'inpatient', resource: 'Admission', aboutPatient: true },
  { by: 'doctor', action: 'view', module: 'patient', resource: 'Patient record', aboutPatient: true },
  { by: 'doctor', action: 'create', module: 'medication', resource: 'Medication order', aboutPatient: true },
  { by: 'doctor', action: 'create', module: 'laboratory', resource: 'Laboratory order', aboutPatient: true },
  { by: 'nurse', action: 'create', module: 'nursing', resource: 'Vital signs', aboutPatient: true },
  { by: 'nurse', action: 'view', module: 'patient', resource: 'Patient record', aboutPatient: true },
  { by: 'pharmacist', action: 'pharmacy_dispense', module: 'pharmacy', resource: 'Dispensing' },
  { by: 'billing', action: 'PRINT', module: 'billing', resource: 'Invoice', aboutPatient: true },
  { by: 'doctor', action: 'login', module: 'auth', resource: 'Session' },
  { by: 'nurse', action: 'logout', module: 'auth', resource: 'Session' },
];

const UNUSUAL: Kind[] = [
  {
    by: 'doctor',
    action: 'update',
    module: 'patient',
    resource: 'Allergy',
    aboutPatient: true,
    summary: 'penicillin',
    changes: [
      { field: 'reaction', oldValue: 'rash', newValue: 'anaphylaxis' },
      { field: 'severity', oldValue: 'moderate', newValue: 'severe' },
      { field: 'confirmedBy', oldValue: null, newValue: 'Daniel Okuk' },
    ],
  },
  {
    by: 'nurse',
    action: 'breakglass_view',
    module: 'patient',
    resource: 'Patient record',
    aboutPatient: true,
    isBreakglass: true,
    flagged: true,
    flagReason: 'Outside own ward',
    reason: 'Collapsed in the corridor, own nurse in theatre',
  },
  {
    by: 'frontdesk',
    action: 'update',
    module: 'patient',
    resource: 'Patient',
    aboutPatient: true,
    changes: { phone: ['+675 7000 1111', '+675 7000 2222'], village: { from: 'Hanuabada', to: 'Koki' } },
  },
  {
    by: 'admin',
    action: 'update',
    module: 'staff',
    resource: 'User account',
    summary: 'Paul Tau',
    changes: { password: ['a1b2', 'c3d4'], signingPin: ['1111', '2222'], title: ['Nurse', 'Head nurse'] },
  },
  {
    by: 'admin',
    action: 'create',
    module: 'staff',
    resource: 'Staff',
    summary: 'Lucy Ganai',
    newValue: { firstName: 'Lucy', lastName: 'Ganai', role: 'radiographer', status: 'active' },
  },
  {
    by: 'admin',
    action: 'delete',
    module: 'department',
    resource: 'Department',
    oldValue: { name: 'Old outpatients', code: 'OPD-2', status: 'closed' },
  },
  {
    by: 'headnurse',
    action: 'create',
    module: 'patient',
    resource: 'Care Team',
    aboutPatient: true,
    metadata: { assignedDoctorName: 'Daniel Okuk' },
  },
  {
    by: 'admin',
    action: 'update',
    module: 'department',
    resource: 'DepartmentStaff',
    metadata: {
      departmentStaffAction: 'approved',
      departmentStaffName: 'Anna Wari',
      departmentName: 'Medical outpatients',
    },
  },
  {
    by: 'admin',
    action: 'export',
    module: 'system',
    resource: 'AuditLog',
    flagged: true,
    flagReason: 'Unusually large export',
  },
];

const DEVICES = [
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 velto-ehr/3.4.1 Chrome/142.0.0.0',
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/142.0.0.0 Safari/537.36',
];
const DAYS = 40;

/** Forty days of an ordinary hospital, and what an administrator looks for in them. */
export function sampleActivity(sample: Sample): (Activity & { _id: string })[] {
  const dice = sample.dice('activity');
  const staff = new Map(sampleStaffAccounts().map(account => [account.username, account]));
  const patients = sample.rows<Patient>('ehr/patients').slice(0, 60);
  const now = Date.now();
  let count = 0;
  const event = ({ by, aboutPatient, ...kind }: Kind, createdAt: string) => {
    const account = staff.get(by)!;
    const patient =
      aboutPatient && patients.length > 0 ? whoLived(patients, dice.pick(patients), createdAt) : undefined;
    const number = count++;
    return {
      _id: sampleId('activity', number),
      facilityId: harbour._id,
      createdAt,
      userId: account._id,
      user: actorOf(account),
      action: '',
      ...kind,
      ...(patient && { patientId: patient._id, resourceId: patient._id }),
      userAgent: DEVICES[number % DEVICES.length],
      ipAddress: `10.20.4.${10 + (number % 40)}`,
      sessionId: String(88_000 + (number % 300)),
      location: by === 'nurse' ? 'Medical ward' : undefined,
    };
  };
  const events = [];
  for (let day = -DAYS; day <= 0; day++) {
    const kinds = [...EVERY_DAY, ...(day % 3 === 0 ? UNUSUAL : [])];
    for (const kind of kinds) events.push(event(kind, sample.time(day, dice.int(0, 23), dice.int(0, 59))));
  }
  // Of today only what has happened already.
  return events.filter(({ createdAt }) => Date.parse(createdAt) <= now);
}
