/*
 * Builds the words for the audit trail: the actions that can be named, the parts of the system and
 * the kinds of visit. ACTIONS is put together once, when the module loads, from plain actions,
 * from the creations listed in CREATED and from a few entries tied to one resource. MODULES and
 * EVENT_TYPES are tables from keys to labels, made by vocabulary.
 */
import { inWords } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import { CREATED } from './auditRules';

const PLAIN_ACTIONS = [
  ...['view', 'update', 'delete', 'login', 'logout', 'export', 'print', 'breakglass_view', 'refer_out'],
];
const nameOfAction = (action: string) =>
  action === 'breakglass_view' ? 'Emergency access' : inWords(action);
/**
 * A value is an action alone, or an action narrowed after a bar: `create|` plus a module key, or
 * `res:` plus a resource name. An entry of CREATED under the key `k` becomes `create|k`, while
 * keys that end in `-registry` are left out.
 */
export const ACTIONS = [
  { value: 'create', label: 'Create' },
  ...PLAIN_ACTIONS.map(value => ({ value, label: nameOfAction(value) })),
  ...Object.entries(CREATED)
    .filter(([module]) => !module.endsWith('-registry'))
    .map(([module, label]) => ({ value: `create|${module}`, label })),
  { value: 'create|res:Care Team', label: 'Care team: assigned' },
  { value: 'delete|res:Care Team', label: 'Care team: unassigned' },
  { value: 'update|res:Staff access', label: 'Staff access changed' },
];

/** The parts of the system, as events name them. */
export const MODULES = vocabulary({
  patient: ['Patients'],
  outpatient: ['Outpatients'],
  inpatient: ['Inpatients'],
  emergency: ['Emergency'],
  appointment: ['Appointments'],
  nursing: ['Nursing'],
  doctor: ['Doctors'],
  consultation: ['Consultations'],
  medication: ['Medicines'],
  pharmacy: ['Pharmacy'],
  laboratory: ['Laboratory'],
  billing: ['Billing'],
  staff: ['Staff'],
  leave: ['Leave'],
  'access-control': ['Access control'],
  department: ['Departments'],
  facility: ['Facility settings'],
  code_sets: ['Code sets'],
  sync: ['Sync conflicts'],
  auth: ['Sign-in'],
  system: ['System'],
});

/** Kinds of visit, as events name them. */
export const EVENT_TYPES = vocabulary({
  outpatient: ['OPD'],
  inpatient: ['IPD'],
  emergency: ['ED'],
});
