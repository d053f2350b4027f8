import type { Fields } from '#core/kit/answers';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';

/** For whom something is ordered: a patient's record, or the row of a list that was opened. */
export type OrderPatient = IdentifiedPatient & Fields & { _id?: string; id?: string };

/** The visit or stay during which an order screen was opened; what is ordered there belongs to it. */
export interface VisitLink {
  encounterId: string;
  encounterType: string;
}

/** What every order dialog is given. */
export interface OrderDialogProps {
  patient: OrderPatient;
  visitLink?: VisitLink;
  /** The order has been sent, or waits on this device. */
  onSuccess?: () => void;
  onClose: () => void;
}
