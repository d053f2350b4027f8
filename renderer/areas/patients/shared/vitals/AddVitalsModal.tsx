import { idOf } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';
import { Awaited, screen } from '#ui/shell/screen';
import type { EncounterLink, VitalsReading, VitalType } from '../../services/vitalTypes';

export type RecordedVital = VitalsReading & { patientId: string };

export interface AddVitalsModalProps {
  /** Whose vitals: the record as the screen has it. */
  patient: PatientLike & { _id?: unknown; id?: unknown; photo?: unknown; avatar?: unknown };
  /** The vital that is open at first; of the chart's cards, their `tab`. */
  type?: Exclude<VitalType, 'multiVitals'>;
  /** The visit during which it is measured. */
  visitLink?: EncounterLink;
  onClose: () => void;
  /** Called once for each reading that was saved. */
  onSaved?: (reading: RecordedVital) => void;
}

const RecordVitals = screen(() =>
  import('../../vitals/RecordVitalsDialog').then(module => module.RecordVitalsDialog),
);

/** The dialog in which somebody records vital signs of one patient: mount it to open it. */
export const AddVitalsModal = (props: AddVitalsModalProps) => (
  <Awaited fallback={null}>
    {/* What was typed for one patient must never be saved for the next. */}
    <RecordVitals key={idOf(props.patient)} {...props} />
  </Awaited>
);
