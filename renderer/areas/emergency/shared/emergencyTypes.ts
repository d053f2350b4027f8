import type { Fields } from '#core/kit/answers';

/** What a registration in the emergency department tells its caller. */
export interface AddedEmergency extends Fields {
  patientId?: string;
  veltoId?: string;
  doctor?: string;
  department?: string;
}

export interface EmergencyRegistrationModalProps {
  /** Mounting it opens it, unless this is false. */
  isOpen?: boolean;
  /** Closed, or finished after a registration. */
  onClose: () => void;
  /** Nothing is told of a quick registration. */
  onEmergencyAdded?: (added?: AddedEmergency) => void;
}

export interface TriagedPatient extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  firstName?: string;
  lastName?: string;
}

export interface TriageAssessmentModalProps {
  patient: TriagedPatient;
  emergencyVisitId: string;
  onClose: () => void;
  onSuccess?: () => void;
}

/** Somebody who leaves the hospital or the emergency department, as lists know them. */
export interface LeavingPatient extends Fields {
  /** "IPD" or "ED". */
  type?: string;
  patientUUID?: string;
  _id?: string;
  id?: string;
  name?: string;
  admissionId?: string;
  emergencyVisitId?: string;
  encounterId?: string;
  arrivalDate?: string;
  arrivalTime?: string;
  createdAt?: string;
  admissionDate?: string;
}

export interface PatientDischargeModalProps {
  isOpen?: boolean;
  patient: LeavingPatient;
  onClose: () => void;
  onDischarged?: () => void;
}
