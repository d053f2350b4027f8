/*
 * Gives a name to a patient who was registered without one, by updating the record that already
 * exists. On saving, the draft passes through checkIdentity, then isMeant asks about other records
 * of the same person, and only after a yes does patientService.update write. The question and the
 * update both take their fields from identityFields, so a blank field is neither searched for nor
 * overwritten.
 */
import { Select, TextInput } from '@mantine/core';
import { recordIdOf } from '#areas/patients/services/patient';
import { storedText } from '#areas/patients/services/patientRecord';
import { patientService } from '#areas/patients/services/patientService';
import { isNobodyElse } from '#areas/patients/shared/OtherRecords';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import type { DoctorPatient } from '../services/worklistRow';

/**
 * Holds the start values and, through typeof, the shape of the draft. A field added here also goes
 * into the search and the update once it is filled in.
 */
const EMPTY = { firstName: '', lastName: '', dateOfBirth: '', gender: '', nationalId: '' };
type Identity = typeof EMPTY;

const NAMES_NEEDED = 'First and last name are required to identify a patient.';

/**
 * Names are trimmed for the check, so one made of spaces counts as missing. Spreading false adds
 * nothing, which makes the result {} when both names are there; the other fields are optional.
 */
const checkIdentity = ({ firstName, lastName }: Identity): Problems<Identity> => ({
  ...(!firstName.trim() && { firstName: 'Enter the first name.' }),
  ...(!lastName.trim() && { lastName: 'Enter the last name.' }),
});

/** Only what was entered: an empty field says nothing about the person. */
const identityFields = (identity: Identity): Partial<Identity> =>
  Object.fromEntries(
    Object.entries(identity)
      .map(([name, value]) => [name, storedText(name, value)])
      .filter(([, value]) => value),
  );

/** Whoever gets a name may have a record from before. */
function isMeant(own: string, identity: Identity): Promise<boolean> {
  // The national ID is searched under the name identifier and left out when blank. With only the
  // two names entered, the query holds firstName and lastName alone.
  const { nationalId: identifier, ...person } = identityFields(identity);
  return isNobodyElse({
    queries: [{ ...person, ...(identifier && { identifier }) }],
    own,
    confirmLabel: 'Save identity',
  });
}

/** Somebody who came without a name gets one. */
export function IdentifyPatientDialog({ row, onClose }: { row: DoctorPatient; onClose: () => void }) {
  // The update goes to the id that recordIdOf finds in the row; row.patientId is the text shown
  // under the title.
  const patientId = recordIdOf({ ...row });
  const draft = useDraft({
    first: EMPTY,
    check: checkIdentity,
    wrong: NAMES_NEEDED,
    // Throwing after a no leaves before the update, so nothing is written. The flag for an
    // estimated birth date is sent only along with a date; without one, the stored estimate keeps
    // its mark.
    save: async identity => {
      if (!(await isMeant(patientId, identity))) throw new Error('The identity is not saved yet.');
      return patientService.update(patientId, {
        ...identityFields(identity),
        isUnknownPatient: false,
        // The day takes the place of the age that triage had guessed.
        ...(identity.dateOfBirth && { dateOfBirthEstimated: false }),
      });
    },
    done: 'Patient identified',
    failed: 'Failed to identify the patient.',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Identify patient"
      sub={`${row.name} · ${row.patientId}`}
      draft={draft}
      submit="Save identity"
      onClose={onClose}
    >
      <div className="dr-fields">
        <TextInput label="First name" withAsterisk data-autofocus {...draft.field('firstName')} />
        <TextInput label="Last name" withAsterisk {...draft.field('lastName')} />
        <DateInput label="Date of birth" {...draft.field('dateOfBirth')} />
        <Select
          label="Sex"
          placeholder="Not known"
          clearable
          data={[
            { value: 'female', label: 'Female' },
            { value: 'male', label: 'Male' },
            { value: 'other', label: 'Other' },
          ]}
          {...draft.field('gender')}
        />
        <TextInput label="National ID" {...draft.field('nationalId')} />
      </div>
    </FormDialog>
  );
}
