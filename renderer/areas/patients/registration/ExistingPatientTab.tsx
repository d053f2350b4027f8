/*
 * Searches for a patient by free text, by the details of the registration form, or by scanning a
 * card. One source at a time fills the list: a scanned person first, then the details search while
 * that mode is open, then the free text. Changing the text, switching the mode or running a
 * details search clears both the scan and the choice held by the caller, so that nobody stays
 * chosen who is no longer on show.
 */
import {
  Alert,
  Button,
  Collapse,
  Loader,
  Select,
  SimpleGrid,
  Text,
  TextInput,
  UnstyledButton,
} from '@mantine/core';
import { IconQrcode, IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { DateInput } from '#ui/inputs/DateInput';
import { useSearch } from '#ui/inputs/useSearch';
import type { Duplicate } from '../services/patient';
import { patientService } from '../services/patientService';
import type { FoundPatient } from '../shared/MatchBadge';
import { gender } from '../vocabulary';
import { CandidateRow } from './CandidateRow';
import { detailsQuery, type RegistrationForm } from './registrationRules';

/**
 * The import sits inside a function, so the scanner's code is not pulled in merely by loading this
 * module.
 */
const HealthIdScanner = lazyDialog(() =>
  import('../identity/HealthIdScanner').then(module => module.HealthIdScanner),
);

interface ExistingPatientTabProps {
  form: RegistrationForm;
  onForm: (changes: Partial<RegistrationForm>) => void;
  /**
   * Compared by identity with the rows, so it has to be the very object taken from `results`. An
   * equal copy would leave every radio button unchecked.
   */
  chosen: FoundPatient | null;
  onChoose: (patient: FoundPatient | null) => void;
}

/**
 * One field serves for numbers and names alike, so the same text is sent as both. Being defined
 * outside the component, it stays the same function from render to render.
 */
const lookUp = (text: string, signal?: AbortSignal) =>
  patientService.globalLookup({ identifier: text, name: text }, signal);

/** Finds somebody who is a patient anywhere on the platform. */
export function ExistingPatientTab({ form, onForm, chosen, onChoose }: ExistingPatientTabProps) {
  const [text, setText] = useState('');
  const [byDetails, setByDetails] = useState(false);
  // Undefined until a details search has answered, and again while a new one runs or after one
  // failed. An empty array means that it ran and found nobody; `missing` relies on this
  // difference.
  const [detailed, setDetailed] = useState<Duplicate[]>();
  const found = useSearch(text, lookUp, { atLeast: 1 });
  // The old results, scan and choice are dropped before the request, so a failed search cannot
  // leave earlier people looking like its answer.
  const search = useAction(async () => {
    setDetailed(undefined);
    setScanned(undefined);
    onChoose(null);
    const query = detailsQuery(form);
    // Thrown inside the action, before any request is made, so that it is reported under the
    // fields in the same way as a failed lookup.
    if (!query) throw new Error('Please enter at least a first name, last name, or phone number to search');
    setDetailed(await patientService.globalLookup(query));
  });
  const [isScanning, setIsScanning] = useState(false);
  const [scanned, setScanned] = useState<FoundPatient>();
  const results = scanned ? [scanned] : byDetails ? (detailed ?? []) : found.items;
  // The message for free text waits for three characters after trimming, although the search is
  // set up to begin at one: 'Al' without a match says nothing, 'Ali' does. In details mode an
  // undefined `detailed` is not equal to 0, so nothing is said before a search has answered.
  const missing = scanned
    ? undefined
    : byDetails
      ? detailed?.length === 0 &&
        'No patient found matching those details anywhere in Velto. Check the spelling, or enter their exact Velto ID in the field above.'
      : found.none &&
        text.trim().length >= 3 &&
        `No patient found matching "${text.trim()}" anywhere in Velto.`;

  return (
    <>
      <div className="reg-search">
        <TextInput
          label="Velto ID, government ID, phone or name"
          placeholder="VEL-100042 or Maria Kila"
          leftSection={<IconSearch size={16} />}
          rightSection={found.searching && <Loader size={14} />}
          value={text}
          data-autofocus
          onChange={event => {
            setText(event.currentTarget.value);
            // Typing closes the details, so the list belongs to the field in use.
            setByDetails(false);
            setScanned(undefined);
            onChoose(null);
          }}
          onKeyDown={event => {
            // People and scanners end with it what they look for: nobody is chosen by that.
            if (event.key === 'Enter' && !chosen) event.preventDefault();
          }}
        />
        <Button variant="default" leftSection={<IconQrcode size={16} />} onClick={() => setIsScanning(true)}>
          Scan card
        </Button>
      </div>
      <UnstyledButton
        className="reg-more"
        aria-expanded={byDetails}
        onClick={() => {
          // `detailed` is kept, so opening the details again shows the last answer until a new
          // search is run.
          setByDetails(before => !before);
          setScanned(undefined);
          onChoose(null);
        }}
      >
        {byDetails ? 'Search by one field instead' : 'Search by details instead'}
      </UnstyledButton>
      <Collapse expanded={byDetails}>
        <SimpleGrid cols={3} spacing="sm">
          <TextInput
            label="First name"
            value={form.firstName}
            onChange={event => onForm({ firstName: event.currentTarget.value })}
          />
          <TextInput
            label="Last name"
            value={form.lastName}
            onChange={event => onForm({ lastName: event.currentTarget.value })}
          />
          <DateInput
            label="Date of birth"
            value={form.dateOfBirth}
            onChange={event =>
              onForm({ dateOfBirth: event.target.value, dateOfBirthEstimated: false, statedAge: '' })
            }
          />
          <Select
            label="Gender"
            placeholder="Any"
            data={gender.options}
            value={form.gender || null}
            clearable
            onChange={value => onForm({ gender: value ?? '' })}
          />
          <TextInput
            label="Phone"
            type="tel"
            value={form.phoneNumber}
            onChange={event => onForm({ phoneNumber: event.currentTarget.value })}
          />
          <Button variant="default" mt={26} loading={search.busy} onClick={() => search.run()}>
            Search
          </Button>
        </SimpleGrid>
        <ActionError of={search} mt="sm" mb={0} />
      </Collapse>

      {!byDetails && Boolean(found.error) && (
        <Alert color="critical" mt="md" role="alert">
          {apiErrorMessage(found.error, 'The search could not be carried out.')}{' '}
          <UnstyledButton fz="sm" fw={600} td="underline" onClick={found.again}>
            Try again
          </UnstyledButton>
        </Alert>
      )}
      <fieldset
        className="reg-candidates"
        aria-label="Patients found"
        data-empty={!results.length || undefined}
      >
        {results.map(patient => (
          <label key={patient._id} className="reg-choice" data-chosen={patient === chosen || undefined}>
            <input
              type="radio"
              name="existing-patient"
              checked={patient === chosen}
              onChange={() => onChoose(patient)}
            />
            <CandidateRow patient={patient} />
          </label>
        ))}
      </fieldset>
      {isScanning && (
        <HealthIdScanner
          onUse={patient => {
            // Setting the state does not fire the field's `onChange`, so the scan and the choice
            // made here are not cleared again.
            setText('');
            setScanned(patient);
            // The same object goes to `scanned` and to the caller, which is why the single row
            // comes up checked.
            onChoose(patient);
          }}
          onClose={() => setIsScanning(false)}
        />
      )}
      {missing && (
        <Text size="sm" c="dimmed" mt="md" role="status">
          {missing}
        </Text>
      )}
    </>
  );
}
