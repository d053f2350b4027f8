/*
 * Shows one medical document in a dialog, either as a form to fill in or as the paper it will
 * become. The answers, notes, signature and mode live in the hook useMedicalDocument, so switching
 * between the two views unmounts the fields without losing what the hook holds. Print, PDF, save
 * and the change of view first pass a check for entries that the fields refused. Which document it
 * is comes in as data, and formOf binds that data to make a dialog for one kind.
 */
import { Button, SegmentedControl, Textarea, Title } from '@mantine/core';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { useRef } from 'react';
import type { Fields } from '#core/kit/answers';
import { SignaturePad } from '#ui/inputs/SignaturePad';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { ActionError } from '../../data/ActionError';
import { Dialog } from '../../dialogs/Dialog';
import { patientName } from '../../people/patientFacts';
import { identityFacts } from '../../people/patientIdentity';
import { DocumentFields } from './DocumentFields';
import { DocumentPaper } from './DocumentPaper';
import type { DocumentStay, MedicalDocument } from './medicalDocument';
import { useMedicalDocument } from './useMedicalDocument';
import './medical-documents.css';

export interface MedicalDocumentProps {
  patient: Fields;
  /** The visit or admission that it belongs to, where there is one. */
  encounter?: Fields | null;
  /**
   * The medical bill starts from it: the day of admission, the ward and the diagnosis are filled
   * in where they are known.
   */
  admission?: DocumentStay | null;
  /** Called once the server, or the queue on this device, has the report. */
  onSaved?: () => void;
  onClose: () => void;
}

interface MedicalDocumentDialogProps extends MedicalDocumentProps {
  /**
   * Sets the title, the fields and whether there is a save button: a document without a save part
   * can be printed or exported but not kept as a report.
   */
  document: MedicalDocument;
}

/** A medical document to fill in, sign, look at, print and keep. Mount it to open it. */
export function MedicalDocumentDialog({
  document,
  onSaved,
  onClose,
  ...subject
}: MedicalDocumentDialogProps) {
  const about = { ...subject, patientName: patientName(subject.patient) };
  // Runs after a successful save. The caller hears of the report before the dialog closes; a
  // refused save reaches neither callback, so the form stays open with its answers.
  const form = useMedicalDocument(document, about, () => {
    onSaved?.();
    onClose();
  });
  const { output, save } = form;
  // Printing, exporting and saving lock each other's buttons, so that no two of them run at once
  // on the same document.
  const busy = output.busy || save.busy;
  // Filled while the form is shown and null in preview, where the fields are not mounted.
  const fields = useRef<HTMLDivElement>(null);
  /** What was typed and refused has to be seen, before a paper without it is saved, printed or looked at. */
  const whole = (go: () => unknown) => {
    // In preview there are no inputs left to hold a refused entry, so the action goes ahead. In
    // the form, one refused entry stops it, and go is not called.
    if (!fields.current || !holdsRefusedEntry(fields.current)) go();
  };
  // The paper is mounted in preview mode alone, so form.paper is empty while somebody edits.
  // Whatever prints or exports through that ref needs the preview on screen first.
  return (
    <Dialog
      title={document.title}
      sub={[about.patientName, ...identityFacts(subject.patient)].join(' · ')}
      size={960}
      unsaved={form.unsaved}
      busy={save.busy}
      onClose={onClose}
      foot={
        <>
          {/* Beside the buttons: the top of a long form is out of sight. */}
          <ActionError of={output} w="100%" mb={0} />
          <ActionError of={save} w="100%" mb={0} />
          <Button
            variant="default"
            leftSection={<IconPrinter size={16} />}
            disabled={busy}
            onClick={() => whole(() => output.run('print'))}
          >
            Print
          </Button>
          <Button
            variant={document.save ? 'default' : 'filled'}
            leftSection={<IconDownload size={16} />}
            disabled={busy}
            onClick={() => whole(() => output.run('pdf'))}
          >
            Save as PDF
          </Button>
          {document.save && (
            <Button disabled={busy || !form.canSave} onClick={() => whole(() => save.run())}>
              {save.busy ? 'Saving…' : 'Save report'}
            </Button>
          )}
        </>
      }
    >
      <SegmentedControl
        aria-label="View"
        mb="md"
        data={[
          { value: 'edit', label: 'Edit' },
          { value: 'preview', label: 'Preview' },
        ]}
        value={form.mode}
        onChange={value => whole(() => form.setMode(value === 'preview' ? 'preview' : 'edit'))}
      />
      {form.mode === 'preview' ? (
        <div className="md-desk">
          <DocumentPaper
            ref={form.paper}
            document={document}
            about={about}
            values={form.values}
            notes={form.notes}
            signature={form.signature}
            clinician={form.clinician}
          />
        </div>
      ) : (
        <div ref={fields}>
          <DocumentFields sections={document.sections} values={form.values} onChange={form.change} />
          <section className="md-section">
            <Title order={3}>Notes and signature</Title>
            <Textarea
              label="Notes"
              autosize
              minRows={2}
              mb="md"
              value={form.notes}
              onChange={event => form.setNotes(event.currentTarget.value)}
            />
            <SignaturePad label="Signature" value={form.signature} onChange={form.setSignature} />
          </section>
        </div>
      )}
    </Dialog>
  );
}

/** The dialog of one kind of document. */
export const formOf = (document: MedicalDocument) => (props: MedicalDocumentProps) => (
  <MedicalDocumentDialog document={document} {...props} />
);
