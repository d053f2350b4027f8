import type { CustomFormEntry } from '../services/customFormsService';

export interface CustomFormEntryRecorderProps {
  formCode: string;
  formName: string;
  /** Opens this entry; without it a new one is filled. */
  entryId?: string;
  readOnly?: boolean;
  patientId: string;
  ctx?: Omit<CustomFormEntry, 'patientId' | 'version' | 'data'>;
  onClose: () => void;
  /** After a save, a signature or a withdrawal, with what the server or the queue has. */
  onSaved?: (entry: unknown) => void;
}

/** One own form of a patient in a dialog: filled, corrected, signed, withdrawn or printed, online and offline. */
export function CustomFormEntryRecorder({ formName, onClose }: CustomFormEntryRecorderProps) {
  return (
    <button type="button" onClick={onClose}>
      {formName} cannot be shown yet.
    </button>
  );
}
