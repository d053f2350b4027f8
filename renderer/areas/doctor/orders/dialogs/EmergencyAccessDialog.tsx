/*
 * Asks for a written clinical justification before a patient's record is opened, and passes it on
 * trimmed. The length of the trimmed text decides whether confirming is possible, and one count
 * drives the button, the submit handler and the hint below the field. While the confirmation runs,
 * both buttons are disabled.
 */
import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';

const SHORTEST = 10;
/**
 * Limits the raw text through `maxLength`, so surrounding spaces use up room here although they do
 * not count towards the minimum.
 */
const LONGEST = 500;

interface EmergencyAccessDialogProps {
  patientName?: string;
  /** Opens the record; it must fail where the access could not be logged. */
  onConfirm: (justification: string) => Promise<unknown> | unknown;
  onCancel: () => void;
}

/** Stands between a clinician and a record outside their assigned care. */
export function EmergencyAccessDialog({ patientName, onConfirm, onCancel }: EmergencyAccessDialogProps) {
  const [text, setText] = useState('');
  const reason = text.trim();
  // Zero or less means enough: five letters between spaces leave 5 missing, twelve letters give
  // -2. Hence the comparisons with 0 and not a test for exactly 0.
  const missing = SHORTEST - reason.length;
  // The async wrapper turns a plain return value or a synchronous throw of `onConfirm` into a
  // promise. Nothing here closes the dialog after a success; that is left to whoever renders it.
  const opening = useAction(async () => onConfirm(reason), {
    done: false,
    failed: 'The access could not be logged, so the record stays closed. Please try again.',
  });
  return (
    <Dialog
      title="Emergency Access Required"
      onClose={onCancel}
      busy={opening.busy}
      onSubmit={() => {
        if (missing <= 0) void opening.run();
      }}
      foot={
        <>
          <Button variant="default" disabled={opening.busy} onClick={onCancel}>
            Cancel — Go Back
          </Button>
          <Button type="submit" color="red" disabled={missing > 0 || opening.busy}>
            {opening.busy ? 'Logging access…' : 'Confirm Emergency Access'}
          </Button>
        </>
      }
    >
      <ActionError of={opening} />
      <p>
        <strong>This patient record is outside your assigned care.</strong>
        {patientName && (
          <>
            {' '}
            You are attempting to access <b>{patientName}</b>'s record.
          </>
        )}
      </p>
      <p>
        This access will be logged and audited for HIPAA compliance. Emergency access is only permitted for
        patient safety. You must provide a clinical justification before proceeding.
      </p>
      <Textarea
        label="Clinical justification"
        withAsterisk
        data-autofocus
        rows={4}
        maxLength={LONGEST}
        placeholder="e.g. Patient presented as emergency, attending physician unavailable"
        value={text}
        onChange={event => setText(event.currentTarget.value)}
        description={
          missing > 0 ? `${counted(missing, 'more character')} required` : `${reason.length} / ${LONGEST}`
        }
        inputWrapperOrder={['label', 'input', 'description']}
      />
    </Dialog>
  );
}
