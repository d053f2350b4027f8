import type { Fields } from '#core/kit/answers';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';

/** Somebody who gets, has or leaves a bed: at least the identifier of their record, best a whole row. */
export interface InpatientPerson extends IdentifiedPatient, Fields {
  _id?: string;
  id?: string;
}

/** What the dialog does with the patient; all but sending to the emergency department need a bed. */
export const ADMIT_TRANSFER_MODES = [
  'opd-to-ipd',
  'ed-to-ipd',
  'emergency-admit',
  'opd-to-ed',
  'ipd-transfer',
] as const;
export type AdmitTransferMode = (typeof ADMIT_TRANSFER_MODES)[number];

/** A bed that was decided before the dialog opened. */
export interface ChosenBed {
  wardId: string;
  wardName?: string;
  bedId: string;
  bedNumber?: string;
  /** It is kept for somebody: in the words that stand on the bed. */
  reservation?: string;
}

/** What came of it, once the server or the queue of this device has it. */
export interface AdmissionOutcome {
  patient: InpatientPerson;
  /** Of the new stay; also while it waits on this device, so that what belongs to it waits with it. */
  admissionId: string | null;
  doctorId: string | null;
  doctorName: string | null;
  wardId: string | null;
  wardName: string | null;
  bedId: string | null;
  bedName: string | null;
  transferType: AdmitTransferMode;
}

export interface AdmitTransferModalProps {
  /** Without one, the dialog begins with a search. */
  patient?: InpatientPerson;
  /** Fixed by who opens it; otherwise the person chooses among what fits the patient. */
  mode?: AdmitTransferMode;
  /** The bed that the patient shall have; it can't be changed in the dialog. */
  bed?: ChosenBed;
  onClose: () => void;
  /** The patient is where they shall be. Setting up the care may still be open. */
  onDone?: (outcome: AdmissionOutcome) => void;
}

/** What an `AdmissionOutcome` tells of the admission. */
export interface AdmissionCareSetupDialogProps {
  patient: InpatientPerson;
  admissionId?: string | null;
  doctorId?: string | null;
  doctorName?: string | null;
  wardId?: string | null;
  wardName?: string | null;
  bedId?: string | null;
  bedName?: string | null;
  onClose: () => void;
}

/** A doctor's wish for a bed; administrators decide about it. */
export interface AdmissionRequestModalProps {
  patient: InpatientPerson;
  onClose: () => void;
  onSuccess?: () => unknown;
}

/** A doctor's wish to have an inpatient in another ward. */
export interface TransferRequestModalProps {
  patient: InpatientPerson;
  /** Looked up where it is left out. */
  admissionId?: string;
  onClose: () => void;
  onSuccess?: () => unknown;
}
