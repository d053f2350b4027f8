/*
 * Shows what became of the birth doses once a birth is saved: those waiting for a connection,
 * those given and those not recorded. Each part appears only when the outcome has something for
 * it. Closing the dialog calls the same callback as Done, so the caller goes on either way.
 */
import { Button } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { Dialog } from '#ui/dialogs/Dialog';
import { type BirthDoseOutcome, doseName } from '../../services/birthVaccinations';

interface BirthDoseOutcomePanelProps {
  outcome: BirthDoseOutcome;
  onDone: () => void;
}

/**
 * An error may be a list of messages; they are joined with spaces, so ['Lot expired.', 'Pick
 * another.'] reads as two sentences in one line.
 */
const reason = (error: unknown) => (Array.isArray(error) ? error.map(asText).join(' ') : asText(error));

/** What has become of the doses, where it is not simply all well. */
export function BirthDoseOutcomePanel({ outcome, onDone }: BirthDoseOutcomePanelProps) {
  const { given, failed, offline, sent } = outcome;
  return (
    <Dialog
      title={offline ? 'Birth saved offline.' : 'Birth registered.'}
      onClose={onDone}
      foot={
        <Button onClick={onDone} data-autofocus>
          Done
        </Button>
      }
    >
      {offline && (
        <p>
          The {sent} birth {sent === 1 ? 'dose' : 'doses'} will be recorded with the birth when the connection
          is back. Check the baby’s vaccine plan afterwards.
        </p>
      )}
      {given.length > 0 && (
        <p>
          Given:{' '}
          {given.map(row => `${doseName(row)}${row.stockWarning ? ' (stock not taken)' : ''}`).join(', ')}.
        </p>
      )}
      {failed.map((row, index) => (
        <p key={idOf(row.scheduleTemplateId) || index} role="alert">
          {asText(row.vaccineName) || 'A dose'} was not recorded: {reason(row.error)} Record it from the
          baby’s vaccine plan.
        </p>
      ))}
    </Dialog>
  );
}
