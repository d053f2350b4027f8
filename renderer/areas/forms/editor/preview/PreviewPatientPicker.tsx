/*
 * Looks up one patient and hands the choice to the caller. The dialog keeps no selection of its
 * own: the search box is held at `null`, so a pick goes straight out through `onPick`, and a
 * cleared value is ignored. Closing, too, is only reported through `onCancel`; the caller takes
 * the dialog away.
 */
import { Button } from '@mantine/core';
import { dateOnly, formatDay } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import type { PreviewPatient } from '../../services/formBuilding';

interface PreviewPatientPickerProps {
  search: (text: string, signal?: AbortSignal) => Promise<PreviewPatient[]>;
  onPick: (patient: PreviewPatient) => void;
  onCancel: () => void;
}

/**
 * Missing parts drop out together with their separator: a patient with number H12 and neither
 * gender nor birth date gives just "H12". The `&&` keeps a missing date away from `dateOnly`.
 */
const detail = ({ hospitalNumber, gender, dateOfBirth }: PreviewPatient) =>
  [hospitalNumber, gender, dateOfBirth && formatDay(dateOnly(dateOfBirth), 'short')]
    .filter(Boolean)
    .join(' · ');

/** With whose record a draft is tried out. */
export function PreviewPatientPicker({ search, onPick, onCancel }: PreviewPatientPickerProps) {
  return (
    <Dialog
      title="Choose a patient"
      sub="Searches and previews with a real patient are recorded in the audit log."
      size={480}
      onClose={onCancel}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Cancel
        </Button>
      )}
    >
      <RecordSearch
        what="patients of this facility"
        label="Patient"
        placeholder="Name or hospital number of a patient of this facility"
        autoFocus
        value={null}
        onChange={patient => patient && onPick(patient)}
        search={search}
        itemKey={({ _id }) => _id}
        itemName={({ fullName }) => fullName || 'Unnamed patient'}
        drawItem={patient => (
          <>
            {patient.fullName || 'Unnamed patient'}
            <br />
            <small>{detail(patient)}</small>
          </>
        )}
        none="No patient of this facility matches."
      />
    </Dialog>
  );
}
