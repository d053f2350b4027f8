/*
 * Leads from a person at the counter to a patient record, by search or by registration. The search
 * form lives here, while usePatientLookup holds the requests, the registration draft and their
 * results. A search fills matches, from which one is taken; a registration may first bring up
 * possible duplicates, to be taken or passed over. Once registered is set, a confirmation replaces
 * both tabs.
 */
import { Alert, Button, Group, SimpleGrid, Text, TextInput } from '@mantine/core';
import { IconCircleCheck, IconSearch } from '@tabler/icons-react';
import { type FormEvent, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { DateInput } from '#ui/inputs/DateInput';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { LabPatient } from '../services/labPatientsService';
import { EMPTY_SEARCH, matchName } from './lookupRules';
import { PatientMatches } from './PatientMatches';
import { RegisterPatientForm } from './RegisterPatientForm';
import { usePatientLookup } from './usePatientLookup';

interface LabPatientLookupModalProps {
  onPatient: (patient: LabPatient) => void;
  onClose: () => void;
}

/** Finds the patient who stands at the counter, or registers them. */
export function LabPatientLookupModal({ onPatient, onClose }: LabPatientLookupModalProps) {
  // Only the chosen tab is drawn. What was typed is kept outside the tabs, in form and in draft,
  // so going from one to the other loses nothing.
  const [tab, setTab] = useState<'find' | 'register'>('find');
  const [form, setForm] = useState(EMPTY_SEARCH);
  const lookup = usePatientLookup({ onPatient, onClose });
  const { matches, notAsked, search, take, draft, duplicates, registered } = lookup;
  // Gives an input its value and its change handler by field name. DateInput is served by the same
  // handler as the text inputs, so its onChange has to deliver an object with target.value too.
  const field = (name: keyof typeof EMPTY_SEARCH) => ({
    value: form[name],
    onChange: (event: { target: { value: string } }) => setForm({ ...form, [name]: event.target.value }),
  });
  // Without preventDefault the browser would send the form itself and load the page anew. The
  // promise is not awaited; the button shows search.busy, and a failure is shown through
  // ActionError.
  const find = (event: FormEvent) => {
    event.preventDefault();
    void search.run(form);
  };
  // Carries the searched name, birth date and phone number into the registration, so they need not
  // be typed twice. This happens only from the "Register New" button of an empty result; a click
  // on the tab itself switches without copying.
  const toRegister = () => {
    draft.change(form);
    setTab('register');
  };

  // This return has to stay below the hooks, because React needs the same hooks called in each
  // render. The warning appears only if allergiesHereOnly names something, and a patient without a
  // number is shown as having no platform ID yet.
  if (registered) {
    return (
      <Dialog title="Patient registered" onClose={onClose} foot={<Button onClick={onClose}>Continue</Button>}>
        <Group gap="sm" role="status">
          <IconCircleCheck size={28} color="var(--mantine-color-green-7)" />
          <div>
            <Text fw={600}>{matchName(registered.patient)}</Text>
            <Text size="sm">
              {registered.number ? `Platform ID ${registered.number}` : 'No platform ID yet'}
            </Text>
          </div>
        </Group>
        {registered.allergiesHereOnly.length > 0 && (
          <Alert role="alert" color="warning" mt="md">
            The health records have not taken this patient yet. Only this laboratory knows of the allergy to{' '}
            <b>{registered.allergiesHereOnly.join(', ')}</b>: tell whoever treats the patient.
          </Alert>
        )}
      </Dialog>
    );
  }
  // Before the first search matches is not set, so neither the empty state nor the list appears;
  // an empty array means that a search found nobody. When a duplicate is taken, the allergies
  // typed in the draft go along with it, so they are not lost with the unfinished registration.
  // The "register anyway" button does not submit the form, as a Mantine button is of type "button"
  // unless told otherwise; it calls registerAnyway instead. The error of take is placed in both
  // tabs, since either can start it.
  return (
    <Dialog
      title="Find or register a patient"
      size={720}
      onClose={onClose}
      onLeave={draft.leave}
      busy={draft.busy}
    >
      <ViewTabs
        label="Patient"
        value={tab}
        onChange={setTab}
        options={[
          { value: 'find', label: 'Find Patient' },
          { value: 'register', label: 'Register New' },
        ]}
      />
      {tab === 'find' ? (
        <form onSubmit={find}>
          <SimpleGrid cols={{ base: 2, sm: 4 }} spacing="sm" my="md">
            <TextInput label="First name" data-autofocus {...field('firstName')} />
            <TextInput label="Last name" {...field('lastName')} />
            <DateInput label="Date of birth" {...field('dateOfBirth')} />
            <TextInput label="Phone" type="tel" {...field('phoneNumber')} />
          </SimpleGrid>
          <Group justify="space-between" mb="md">
            <Text size="xs" c="dimmed">
              With the whole name and birth date, or a phone number, other hospitals are searched too.
            </Text>
            <Button type="submit" leftSection={<IconSearch size={16} />} loading={search.busy}>
              Search
            </Button>
          </Group>
          <ActionError of={search} />
          <ActionError of={take} />
          {matches && notAsked && (
            <Alert role="alert" color="warning" mb="sm">
              {notAsked} could not be searched. Somebody who is missing here may be registered anyway.
            </Alert>
          )}
          {matches?.length === 0 && (
            <EmptyState
              size="small"
              type="patients"
              title="No matching patient"
              description="No such patient is known here."
              action={{ label: 'Register New', onClick: toRegister }}
            />
          )}
          {matches && matches.length > 0 && (
            <PatientMatches label="Matches" matches={matches} busy={take.busy} onTake={take.run} />
          )}
        </form>
      ) : (
        <form onSubmit={draft.submit} noValidate style={{ marginTop: 16 }}>
          <ActionError of={draft} />
          {duplicates.length > 0 && (
            <>
              <PatientMatches
                label="Possible duplicates"
                matches={duplicates}
                busy={take.busy}
                onTake={match => take.run(match, draft.values.allergies)}
              />
              <ActionError of={take} />
              <Group justify="flex-end" my="sm">
                <Button variant="default" loading={draft.busy} onClick={lookup.registerAnyway}>
                  None of them: register anyway
                </Button>
              </Group>
            </>
          )}
          <RegisterPatientForm draft={draft} />
          <Group justify="flex-end" mt="md">
            <Button type="submit" loading={draft.busy}>
              Register patient
            </Button>
          </Group>
        </form>
      )}
    </Dialog>
  );
}
