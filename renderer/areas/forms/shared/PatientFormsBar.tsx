import type { FormPlaceContext } from '../services/formPlaces';

export interface PatientFormsBarProps extends FormPlaceContext {
  admissionId?: string;
  title?: string;
  className?: string;
  /** After something was saved, signed or withdrawn. */
  onChange?: () => void;
}

/** The forms that a place offers for a patient; one click fills one in. Nothing where there is none. */
export function PatientFormsBar(_props: PatientFormsBarProps) {
  return null;
}
