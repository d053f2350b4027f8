import type { PatientRecord } from '#areas/patients/services/patientService';
import type { AssignedDoctor } from '#areas/patients/shared/care-team/AssignedDoctorsCell';
import type { Fields } from '#core/kit/answers';

/** The visit or stay of now, as the directory gives it. */
export interface ActiveEncounter extends Fields {
  _id?: string;
  id?: string;
  type?: string;
  status?: string;
  edStatus?: string;
  assignedDoctors?: AssignedDoctor[];
  assignedDoctor?: { name?: string };
  assignedNurse?: { name?: string };
}

/** One patient of the directory. No field is certain. */
export interface DirectoryRow extends PatientRecord {
  primaryDiagnosis?: string;
  lastVisitDate?: string;
  activeEncounter?: ActiveEncounter | null;
  /** Added on this device lately, so that the server's list may not hold the patient yet. */
  isRecent?: boolean;
  /** All that this device knows is who they are: nothing of how or where. */
  isSketch?: boolean;
}
