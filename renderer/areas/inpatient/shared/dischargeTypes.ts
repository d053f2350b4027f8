import type { Discharge } from '../services/inpatientAdmissionsService';
import type { Stay } from '../services/stay';
import type { InpatientPerson } from './admissionTypes';

/** Whose stay ends, as far as the caller knows; the rest is looked up. */
export interface StayToEnd {
  patient: InpatientPerson;
  /** The patient's record, never a number that people read out. */
  patientId: string;
  /** Where the patient is: "IPD", "ED" or "OPD"; a ward when left out. */
  type?: string;
  admissionId?: string;
  /** The patient leaves the emergency department: this visit ends, not a stay in a ward. */
  emergencyVisitId?: string;
  /** Who treats the patient. */
  doctorId?: string;
  /** The hold on the bed, where somebody releases it: that needs a connection, since others wait for the bed. */
  allocationId?: string;
  /** The bed that is released: nothing happens when somebody else lies there by now. */
  bedId?: string;
  /** The bed in which they were as somebody decided to send them home. */
  bedNumber?: string;
  /** "MW-03, Medical Ward": named in the question. */
  place?: string;
}

export interface EndedStay {
  admissionId: string;
  /** It is in the queue of this device, and nobody else knows of it yet. */
  waits: boolean;
}

export interface DischargeDialogProps {
  stay: StayToEnd;
  /** Asks what only a clinician can say: final diagnosis, infection, care as an outpatient. */
  isClinical?: boolean;
  /** Opened from a bed among many: one wrong press must not say how somebody's stay ended. */
  asksOutcome?: boolean;
  onDischarged?: (ended: EndedStay) => void;
  onClose: () => void;
}

/** What a person enters when a stay ends. */
export type DischargeForm = Required<
  Pick<Discharge, 'dischargeOutcome' | 'dischargeSummary' | 'followUpInstructions'>
> &
  Pick<
    Discharge,
    | 'finalDiagnosis'
    | 'finalDiagnosisCode'
    | 'finalDiagnosisCodeSet'
    | 'isInfectious'
    | 'continueAsOutpatient'
  >;

export interface DischargeSummaryEditorProps {
  admissionId: string;
  /** The row as the caller has it. */
  admission?: Stay;
  patientId?: string;
  canPublish?: boolean;
  onPublished?: () => void;
  onClose: () => void;
}
