import { Text, Textarea } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { inOtherWords } from '#core/http/ApiError';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PatientTitle } from '#ui/people/PatientBar';
import { CdsBadge } from '../prescriptions/CdsBadge';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { orderIdsOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';

interface OverrideReviewProps {
  row: PharmacyPrescriptionRow;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const entryText = (entry: Fields) =>
  [firstOf(entry.byName, entry.userName), asText(entry.action).replaceAll('_', ' ')]
    .map(asText)
    .filter(Boolean)
    .join(' ');

/** The prescriber went on against a warning: a pharmacist reads why before anything is handed out. */
export function OverrideReview({ row, reload, onClose }: OverrideReviewProps) {
  const patient: Fields = { ...row.person, _id: row.patientId };
  const { allergies } = usePatientAllergies(patient);
  const orderIds = orderIdsOf(row);
  const history = useLoaded({
    choice: [row.id],
    when: orderIds.length > 0,
    load: async signal =>
      (await Promise.all(orderIds.map(id => pharmacyService.getOverrideHistory(id, signal)))).flat(),
  });
  const draft = useDraft({
    first: { note: '' },
    save: async ({ note }) => {
      if (orderIds.length === 0) throw new Error('Unable to identify this order.');
      try {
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
      title={<PatientTitle title="Acknowledge the override" patient={patient} allergies={allergies} />}
      draft={draft}
      submit="Acknowledge override"
      onClose={onClose}
    >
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
                <p>{asText(firstOf(entry.note, entry.reason))}</p>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
      <Textarea
        label="Your note"
        placeholder="What was clarified, and with whom"
        mb="md"
        {...draft.field('note')}
      />
    </FormDialog>
  );
}
