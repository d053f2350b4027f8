import { type ReactNode, useCallback, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Unsaved } from '#ui/dialogs/unsaved';
import { PatientTitle } from '#ui/people/PatientBar';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { CustomFormRenderer, type CustomFormRendererProps } from './CustomFormRenderer';
import './assessment-dialog.css';

export interface AssessmentDialogProps
  extends Omit<CustomFormRendererProps, 'onUnsaved' | 'onGuard' | 'onBusy'> {
  /** The form's name when left out. */
  title?: ReactNode;
  /** Named at the top, with the allergies. */
  patient?: (IdentifiedPatient & { id?: unknown; _id?: unknown; allergies?: unknown }) | null;
  /** Beside the title, such as a button that prints. */
  actions?: ReactNode;
  /** Above the form: what has just happened to it. */
  notice?: ReactNode;
  /** The buttons of a form that is only looked at. */
  foot?: ReactNode;
  /** Another one starts the form anew: another entry, or correcting the one that was looked at. */
  formKey?: string;
  /** In place of the form, while it loads or has failed. */
  children?: ReactNode;
  onClose: () => void;
}

/** Forms come after their dialog: whoever has done nothing since goes on in the first question. */
function focusFirstQuestion(place: HTMLElement | null): void {
  const dialog = place?.closest('[role="dialog"]');
  const isElsewhere = document.activeElement?.matches('input, textarea, select');
  if (!place || !dialog || isElsewhere) return;
  place
    .querySelector<HTMLElement>('.cf-section :is(input, textarea, select)')
    ?.focus({ preventScroll: true });
}

/**
 * A whole assessment in a dialog: its sections at the left, earlier ones at the right, the patient above. Closing asks
 * where something would be lost. Mount it to open it.
 */
export function AssessmentDialog(props: AssessmentDialogProps) {
  const { title, patient, actions, notice, foot, formKey, children, onClose, ...form } = props;
  const leaveForm = useRef<Unsaved['leave']>(undefined);
  const learnLeave = useCallback((leave: Unsaved['leave']) => {
    leaveForm.current = leave;
  }, []);
  const [busy, setBusy] = useState(false);
  // Beside the title, not in it: the dialog would be called "… Print".
  const [head, setHead] = useState<Element | null>(null);
  const findHead = useCallback((place: HTMLElement | null) => {
    const dialog = place?.closest('[role="dialog"]');
    if (dialog) setHead(dialog.querySelector('.mantine-Modal-header'));
  }, []);
  const { allergies } = usePatientAllergies(patient);
  const name = title ?? form.definition?.formName ?? 'Form';
  return (
    <Dialog
      className="cf-dialog"
      title={patient ? <PatientTitle title={name} patient={patient} allergies={allergies} /> : name}
      size={form.earlier ? 1280 : 980}
      onLeave={close => (leaveForm.current ? leaveForm.current(close) : close())}
      busy={busy}
      onClose={onClose}
    >
      <div ref={findHead} />
      {head && actions && createPortal(<span className="cf-dialog-actions">{actions}</span>, head)}
      {notice}
      {children ?? (
        <div key={formKey} ref={form.readOnly ? undefined : focusFirstQuestion}>
          <CustomFormRenderer
            withHeader={false}
            {...form}
            onCancel={form.onCancel ?? onClose}
            onGuard={learnLeave}
            onBusy={setBusy}
          />
        </div>
      )}
      {foot && <div className="cf-dialog-foot">{foot}</div>}
    </Dialog>
  );
}
