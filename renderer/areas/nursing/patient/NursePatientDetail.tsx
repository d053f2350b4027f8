import type { Fields } from '#core/kit/answers';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';

export interface NursePatientDetailProps extends ScreenProps {
  /** As much of the record as the list has that it was opened from. */
  patient: Fields;
  backPage: ViewName;
}

export const NursePatientDetail = (_: NursePatientDetailProps) => (
  <p>The patient's page is being prepared.</p>
);
