import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type { PatientLike } from '#ui/people/patientFacts';

export interface TakeBackDialogProps {
  patient: PatientLike & { _id?: unknown; id?: unknown };
  onClose: () => void;
}

/** What somebody has just mistyped among the readings of one patient: mount it to open it. */
export const TakeBackDialog = lazyDialog<TakeBackDialogProps>(() =>
  import('../../vitals/TakeBackReadings').then(module => module.TakeBackReadings),
);
