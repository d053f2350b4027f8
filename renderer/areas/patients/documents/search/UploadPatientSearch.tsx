/*
 * Searches registered patients as the user types and hands the chosen one to the parent. The typed
 * text goes through useSearch to findPatients, which picks the source by the user's role and turns
 * the rows into matches that tell namesakes apart. The parent holds the choice: once it passes a
 * match back as the selected one, a summary with a button for changing it takes the place of the
 * search. A patient recorded as deceased is still listed, but a click on that hit chooses nobody.
 */
import { Button, Group, Loader, Stack, Text, TextInput, Tooltip, UnstyledButton } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { isDoctorWithoutAdmin } from '#core/access/accessControl';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser, getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { useSearch } from '#ui/inputs/useSearch';
import { patientOf } from '../../services/patient';
import { patientService } from '../../services/patientService';
import { hasSharedName, matchDetails, matchesIn, type PatientMatch, sharedNames } from './patientMatchRules';
import './patient-search.css';

const BETTER_BY_ID = 'Search by Velto ID or national ID when you have it — names are often shared.';
const NONE = 'No registered patient found. If they are not registered, choose “No — new patient”.';
/**
 * A doctor's search covers only their own patients, so an empty result does not prove that
 * somebody is unregistered. The text therefore names the other doctor's care first.
 */
const NONE_OF_YOURS =
  'None of your patients match. A patient under another doctor’s care can only be uploaded by their doctor or an admin. If they are not registered, choose “No — new patient” — they will be added to your patients.';

/** Doctors upload for their own patients only. */
async function findPatients(search: string, signal: AbortSignal): Promise<PatientMatch[]> {
  const user = getCurrentUser();
  // An empty facility becomes undefined, and the spread below then leaves the key out of the query
  // altogether.
  const facilityId = getFacilityId() || undefined;
  const query = { page: 1, limit: 15, search, ...(facilityId && { facilityId }) };
  // Everybody but a doctor without admin rights searches through patientService, whose rows go to
  // matchesIn as they are.
  if (!isDoctorWithoutAdmin(user)) return matchesIn((await patientService.search(query, signal)).rows);
  const own = await encountersService.getDoctorFacilityPatients(idOf(user), query, signal);
  // These rows come from the encounters service, so patientOf has to make patients of them before
  // matchesIn can read their fields.
  return matchesIn(own.rows.map(row => patientOf(row)));
}

/** A patient with everything that tells them from somebody of the same name. */
export const PatientMatchLine = ({ match }: { match: PatientMatch }) => (
  <span className="ps-match">
    <b>{match.name}</b>
    <span>{matchDetails(match)}</span>
  </span>
);

interface UploadPatientSearchProps {
  selected?: PatientMatch;
  /** Called without a patient when the choice is given up. */
  onSelect: (match?: PatientMatch) => void;
  disabled?: boolean;
}

/** Finds the registered patient whom a paper is about. */
export function UploadPatientSearch({ selected, onSelect, disabled }: UploadPatientSearchProps) {
  // Kept while a patient is selected, so "Change" brings back the search with the text that was
  // typed before.
  const [typed, setTyped] = useState('');
  const found = useSearch(typed, findPatients);
  // The same test as in findPatients, so that the hint and the text for an empty result fit the
  // list that was searched.
  const isDoctorOnly = isDoctorWithoutAdmin(getCurrentUser());

  // Has to stay below the hooks, since React needs the same hooks in the same order on each
  // render.
  if (selected) {
    return (
      <Group justify="space-between" wrap="nowrap" className="ps-selected">
        <div>
          <Text size="xs" c="dimmed">
            Patient
          </Text>
          <PatientMatchLine match={selected} />
        </div>
        <Button variant="default" size="xs" disabled={disabled} onClick={() => onSelect()}>
          Change
        </Button>
      </Group>
    );
  }
  // Compares only the hits in this list: "Ada Low" and "ada low" both get the warning, but a
  // namesake beyond the 15 asked for does not count.
  const shared = sharedNames(found.items);
  return (
    <Stack gap="xs">
      <TextInput
        label="Find the patient"
        placeholder="Velto ID, national ID, phone or name"
        description={isDoctorOnly ? `Only your patients are shown. ${BETTER_BY_ID}` : BETTER_BY_ID}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        autoComplete="off"
        leftSection={<IconSearch size={16} />}
        rightSection={found.searching && <Loader size={14} />}
        disabled={disabled}
        value={typed}
        error={found.error ? apiErrorMessage(found.error, 'Search failed. Try again.') : undefined}
        onChange={event => setTyped(event.currentTarget.value)}
      />
      {found.searching && (
        <Text size="sm" c="dimmed" role="status">
          Searching…
        </Text>
      )}
      {found.items.length > 0 && (
        <ul className="ps-hits" aria-label="Patients found">
          {found.items.map(match => (
            <li key={match.id}>
              <Tooltip label="This patient is recorded as deceased" disabled={!match.isDeceased}>
                <UnstyledButton
                  className="ps-hit"
                  aria-disabled={match.isDeceased || undefined}
                  disabled={disabled}
                  onClick={() => !match.isDeceased && onSelect(match)}
                >
                  <PatientMatchLine match={match} />
                  {hasSharedName(match, shared) && <Tag color="warning">Same name — check the details</Tag>}
                </UnstyledButton>
              </Tooltip>
            </li>
          ))}
        </ul>
      )}
      {found.none && (
        <Text size="sm" c="gray.7" role="status">
          {isDoctorOnly ? NONE_OF_YOURS : NONE}
        </Text>
      )}
    </Stack>
  );
}
