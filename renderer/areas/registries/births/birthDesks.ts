import type { Fields } from '#core/kit/answers';
import type { Birth } from '../services/birth';
import type { BirthDesk } from '../services/birthRights';

export type { BirthDesk };

export type BirthsView = 'births' | 'newborns' | 'children' | 'vaccinations';

/** What other screens may ask of the page. */
export interface BirthsOptions {
  view?: BirthsView;
  /** The child whose record opens at once, by the identifier of their patient record. */
  patientId?: string;
}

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
  /** After each baby, and after a change; with the blood group that was saved for the child. */
  onSaved?: (bloodGroup?: string) => void;
  /** Leads to making a newborn ward; left out for whoever may not. */
  onSetupWard?: () => void;
  onClose: () => void;
}
