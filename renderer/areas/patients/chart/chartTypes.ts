import type { Fields } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';

/** The row of a dashboard's list from which a chart is opened. */
export interface ChartPatient extends PatientLike {
  _id?: string;
  id?: string;
  type?: string;
  condition?: string;
  avatar?: string | null;
  gender?: string;
  /** The present stay in a ward. */
  admissionId?: string;
  /** The present visit of any kind. */
  encounterId?: string;
  /** When the present stay or visit began. */
  admissionDate?: string;
  startedAt?: string;
  ward?: string;
  bed?: unknown;
  isDeceased?: boolean;
  allergies?: unknown;
  /** What everybody has to know, as it stands beside the name. */
  warnings?: unknown;
  chronicConditions?: unknown;
  bloodGroup?: string;
  motherName?: string;
  guardianName?: string;
  emergencyContactName?: string;
  clinical?: Fields;
}
