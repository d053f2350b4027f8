/*
 * Shows the warning a prescriber overrode on one prescription and, where it is still open, takes
 * the acknowledgement. needsAcknowledging picks the frame: a form with a note, or a plain dialog
 * to read and close. Both frames hold the same patient title and the same body, so the reader sees
 * the same facts either way. The form sends one note to each order behind the row, while the body
 * gathers the notes of those same orders and merges them into one list.
 */
import { Button, Text, Textarea } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { inOtherWords } from '#core/http/ApiError';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PatientTitle } from '#ui/people/PatientBar';
import { CdsBadge } from '../prescriptions/CdsBadge';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { orderIdsOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { needsAcknowledging } from './queueRules';

interface OverrideReviewProps {
  row: PharmacyPrescriptionRow;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const noteOf = (entry: Fields) => asText(firstOf(entry.note, entry.reason));
/**
 * Empty parts are dropped before joining, so an entry with no name leaves no stray space. An
 * action "override_acknowledged" by "Ann" reads "Ann override acknowledged".
 */
const entryText = (entry: Fields) =>
  [firstOf(entry.byName, entry.userName), asText(entry.action).replaceAll('_', ' ')]
    .map(asText)
    .filter(Boolean)
    .join(' ');

/** The prescriber went on against a warning: a pharmacist reads why before anything is handed out. */
export const OverrideReview = (props: OverrideReviewProps) =>
  needsAcknowledging(props.row) ? <Acknowledgement {...props} /> : <Acknowledged {...props} />;

function Acknowledgement({ row, reload, onClose }: OverrideReviewProps) {
  const orderIds = orderIdsOf(row);
  const draft = useDraft({
    first: { note: '' },
    save: async ({ note }) => {
      // With no order id the loop below would run zero times and the save would end as a success
      // with nothing recorded.
      if (orderIds.length === 0) throw new Error('Unable to identify this order.');
      try {
        // One after another, and the first failure ends the loop: with orders a, b and c and a
        // failure at b, a is already recorded and c is not tried. The dialog then holds the error,
        // and a second attempt starts again at a.
        for (const id of orderIds) await pharmacyService.acknowledgeOverride(id, note.trim());
      } catch (error) {
        throw inOtherWords(
          error,
          pharmacyErrorMessage(error, 'Failed to record acknowledgement. Please try again.'),
        );
      }
    },
    done: 'Override acknowledged',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={<Whose row={row} title="Acknowledge the override" />}
      draft={draft}
      submit="Acknowledge override"
      onClose={onClose}
    >
      <Override row={row} />
      <Textarea
        label="Your note"
        placeholder="What was clarified, and with whom"
        mb="md"
        {...draft.field('note')}
      />
    </FormDialog>
  );
}

/** For a colleague who hands it out later. */
const Acknowledged = ({ row, onClose }: OverrideReviewProps) => (
  <Dialog
    title={<Whose row={row} title="Override acknowledged" />}
    onClose={onClose}
    foot={<Button onClick={onClose}>Close</Button>}
  >
    <Override row={row} />
  </Dialog>
);

function Whose({ row, title }: { row: PharmacyPrescriptionRow; title: string }) {
  // The id is set after the spread, so the row's patientId wins over an _id that person may carry.
  const patient: Fields = { ...row.person, _id: row.patientId };
  const { allergies } = usePatientAllergies(patient);
  return <PatientTitle title={title} patient={patient} allergies={allergies} />;
}

/** What was warned of, why the prescriber went on, and what was noted about it since. */
function Override({ row }: { row: PharmacyPrescriptionRow }) {
  const orderIds = orderIdsOf(row);
  const history = useLoaded({
    choice: [row.id],
    when: orderIds.length > 0,
    // The orders are asked at once, and one failed request fails the whole list. The map key is
    // the shown text plus the note, without the time: the same words from two orders become one
    // entry, which keeps the first one's place but the last one's data.
    load: async signal => {
      const all = await Promise.all(orderIds.map(id => pharmacyService.getOverrideHistory(id, signal)));
      // What was said of the whole prescription stands at each of its medicines.
      return [...new Map(all.flat().map(entry => [`${entryText(entry)} ${noteOf(entry)}`, entry])).values()];
    },
  });
  return (
    <>
      <Text fw={600}>{row.lines.map(line => line.name).join(', ')}</Text>
      <Text my="xs">
        <CdsBadge of={row} /> {row.detectedIssues.map(issue => issue.detail).join(' ')}
      </Text>
      <Text mb="md">
        {row.overrideReason ? `“${row.overrideReason}” — ${row.doctor}` : 'The prescriber gave no reason.'}
      </Text>
      <Loaded
        from={history}
        failed="The earlier notes could not be loaded."
        empty="Nobody has noted anything yet"
      >
        {entries => (
          <ul className="dq-history">
            {entries.map((entry, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: what was noted never changes its place
              <li key={at}>
                <b>{entryText(entry)}</b> {formatDateTime(firstOf(entry.at, entry.createdAt) as DateValue)}
                <p>{noteOf(entry)}</p>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </>
  );
}
