import type { Fields } from '#core/kit/answers';
import type { BirthDesk } from '../births/birthDesks';
import type { Birth } from '../services/birth';

/** What a case record in theatre knows of a birth by operation. */
export interface BirthByOperation {
  theatreBookingId?: string;
  pregnancyId?: string;
  deliveryIndication?: string;
}

export interface BirthRegistrationDialogProps {
  desk: BirthDesk;
  /** The registration that is changed; without it a birth is registered. */
  birth?: Birth;
  /** The record of whoever gave birth, where the screen knows her. */
  mother?: Fields;
  operation?: BirthByOperation;
  /** After each baby; with the blood group that was saved for the child. */
  onSaved?: (bloodGroup?: string) => void;
  onClose: () => void;
}

export function BirthRegistrationDialog(_: BirthRegistrationDialogProps) {
  return null;
}
