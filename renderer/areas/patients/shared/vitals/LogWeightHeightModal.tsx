import type { NamedPerson } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { Awaited, screen } from '#ui/shell/screen';
import type { EncounterLink } from '../../services/vitalTypes';

/** What was saved; null for a value that was not entered. */
export interface LoggedBodyMetrics {
  weight: number | null;
  weightUnit: string;
  height: number | null;
  heightUnit: string;
  bmi: number | null;
}

export interface LogWeightHeightModalProps {
  patient: NamedPerson & { _id?: unknown; id?: unknown; dateOfBirth?: unknown; dob?: unknown; age?: unknown };
  onClose: () => void;
  onSuccess?: (values: LoggedBodyMetrics) => void;
  /** The visit during which it is measured. */
  visitLink?: EncounterLink;
}

const LogWeightHeight = screen(() =>
  import('../../vitals/LogWeightHeight').then(module => module.LogWeightHeight),
);

/** Logs a patient's weight, height or both: mount it to open it. */
export const LogWeightHeightModal = (props: LogWeightHeightModalProps) => (
  <Awaited fallback={null}>
    <LogWeightHeight key={idOf(props.patient)} {...props} />
  </Awaited>
);
