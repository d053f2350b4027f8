import { asText, type Fields, isRecord } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

const figures = ({ bedOccupancy }: Fields) => (isRecord(bedOccupancy) ? bedOccupancy : undefined);

/** A department as its administrators know it. What everybody else picks from a list is a `DepartmentRecord`. */
export const departmentOf = recordReader('department', {
  name: text('name'),
  code: text('code'),
  /** "active" also where the server says nothing. */
  status: record => asText(record.status).toLowerCase() || 'active',
  /** A code of `DEPARTMENT_MODULE_STATES`. */
  state: code('state'),
  stateReason: text('stateReason'),
  /** Made from the catalogue of the facility's level, and switched only there. */
  templateCode: text('templateCode'),
  /** A word of `CARE_SETTINGS`; without one the name decides. */
  careSetting: text('careSetting'),
  description: text('description'),
  specialtyCode: text('specialtyCode'),
  requiredIntakeForms: texts('requiredIntakeForms'),
  optionalIntakeForms: texts('optionalIntakeForms'),
  acceptsConsultations: record => record.acceptsConsultations !== false,
  consultationInstructions: text('consultationInstructions'),
  /** The account of the Department Admin who runs it. */
  headOfDepartmentId: reference('headOfDepartmentDoctorId', 'headOfDepartmentId', 'head'),
  headDoctorId: reference('headDoctorDoctorId', 'headDoctorId'),
  headDoctorName: text('headDoctorName', 'headDoctor'),
  /** Whoever leads it, by the first name that the server gives. */
  headName: text('headOfDepartmentName', 'head.name', 'headDoctorName', 'headDoctor', 'head'),
  confidential: flag('confidential'),
  deletedAt: text('deletedAt'),
  staffCount: number('staffCount', 'staff'),
  patientsToday: number('patientsToday', 'patients_today'),
  bedOccupancy: figures,
  avgWaitTimeMinutes: number('avgWaitTimeMinutes'),
});

/** With what this device notes in it while the server does not have it. */
export type Department = RecordBy<typeof departmentOf> & {
  _isLocal?: boolean;
  _syncFailed?: boolean;
  _syncError?: string;
};

export const isSwitchedOff = ({ status, state, deletedAt }: Department): boolean =>
  status === 'inactive' || ['disabled', 'locked_off'].includes(state) || deletedAt !== '';
