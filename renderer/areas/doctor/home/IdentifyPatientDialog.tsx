import { Select, Text, TextInput } from '@mantine/core';
import { type Duplicate, recordIdOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { patientBirth, patientMrn } from '#ui/people/patientIdentity';
import type { DoctorPatient } from '../services/worklistRow';

const EMPTY = { firstName: '', lastName: '', dateOfBirth: '', gender: '', nationalId: '' };
type Identity = typeof EMPTY;

const NAMES_NEEDED = 'First and last name are required to identify a patient.';

const checkIdentity = ({ firstName, lastName }: Identity): Problems<Identity> => ({
  ...(!firstName.trim() && { firstName: 'Enter the first name.' }),
  ...(!lastName.trim() && { lastName: 'Enter the last name.' }),
});

/** Only what was entered: an empty field says nothing about the person. */
const identityFields = (identity: Identity): Partial<Identity> =>
  Object.fromEntries(
    Object.entries(identity)
      .map(([name, value]) => [name, value.trim()])
      .filter(([, value]) => value),
  );

/** A server may leave them out for whom it finds: that is not "none". */
function Allergies({ of: { allergies } }: { of: Duplicate }) {
  if (!allergies) return 'Allergies are not shown here';
  return allergies.length > 0 ? <b>Allergies: {allergies.join(', ')}</b> : 'No allergies in that record';
}

const SHOWN_RECORDS = 3;

/**
 * Whoever gets a name may have a record from before. Nothing joins the two, so its allergies have to be known here.
 */
async function isMeant(own: string, identity: Identity): Promise<boolean> {
  const { firstName, lastName, dateOfBirth, gender, nationalId: identifier } = identity;
  const query = identityFields({ firstName, lastName, dateOfBirth, gender, nationalId: '' });
  const found = await patientService
    .findDuplicates({ ...query, ...(identifier.trim() && { identifier: identifier.trim() }) })
    .catch(() => []);
  const known = found.filter(({ _id }) => _id !== own);
  if (known.length === 0) return true;
  return askPerson({
    title: 'This may be somebody who has a record',
    message: (
      <>
        {known.slice(0, SHOWN_RECORDS).map(each => (
          <Text key={each._id} size="sm" mb={6}>
            <b>{each.name}</b> · {[patientBirth(each), patientMrn(each)].filter(Boolean).join(' · ')}
            <br />
            <Allergies of={each} />
          </Text>
        ))}
        {known.length > SHOWN_RECORDS && (
          <Text size="sm" mb={6}>
            {known.length - SHOWN_RECORDS} more may be this person: ask for a date of birth or a number.
          </Text>
        )}
        <Text size="sm">The two records stay apart. Open the other one before you treat the patient.</Text>
      </>
    ),
    confirmLabel: 'Save identity',
    cancelLabel: 'Go back',
  });
}

/** Somebody who came without a name gets one. */
export function IdentifyPatientDialog({ row, onClose }: { row: DoctorPatient; onClose: () => void }) {
  const patientId = recordIdOf({ ...row });
  const draft = useDraft({
    first: EMPTY,
    check: checkIdentity,
    wrong: NAMES_NEEDED,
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
