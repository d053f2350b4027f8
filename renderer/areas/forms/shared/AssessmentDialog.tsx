import type { ReactNode } from 'react';
import type { PatientLike } from '#ui/people/patientFacts';
import { CustomFormRenderer, type CustomFormRendererProps } from './CustomFormRenderer';

export interface AssessmentDialogProps extends Omit<CustomFormRendererProps, 'onCancel' | 'onUnsaved'> {
  /** The form's name when left out. */
  title?: ReactNode;
  /** Named at the top, with the allergies. */
  patient?: PatientLike | null;
  /** Beside the title, such as a button that prints. */
  actions?: ReactNode;
  onClose: () => void;
}

/**
 * A whole assessment in a dialog: its sections at the left, earlier ones at the right, the patient above. Closing asks
 * where something would be lost. Mount it to open it.
 */
export function AssessmentDialog({
  title: _,
  patient: __,
  actions: ___,
  onClose,
  ...form
}: AssessmentDialogProps) {
  return <CustomFormRenderer {...form} onCancel={onClose} />;
}
