/*
 * Searches the whole hospital for a patient as the nurse types, and offers a way into each record
 * found. Typed text settles for 350 ms before it is asked for, and the answer decides the buttons:
 * a patient already in her care opens directly, while another needs a takeover or emergency
 * access. A takeover reloads the search and, inside an overview provider, her own list too.
 * Emergency access goes through a dialog that demands a reason and hands the patient to
 * `onOpenPatient` only through the draft's `onDone`.
 */
import { Alert, Box, Button, Group, Text, Textarea, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconSearch } from '@tabler/icons-react';
import { type FormEvent, useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { FormerRows } from '#ui/data/FormerRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { patientBirth, patientDeath } from '#ui/people/patientIdentity';
import { type FoundAnywhere, nurseOverviewService } from '../services/nurseOverviewService';
import { useNurseOverview } from './NurseOverviewProvider';

const LEAST = 2;
/**
 * Counted in characters after trimming, so spaces cannot fill up a reason.
 */
const LEAST_REASON = 10;
const LABEL = 'Find any patient in this hospital';

const nameOf = (found: FoundAnywhere) => getUserDisplayName(found, 'Unknown patient');

/**
 * Joins what is known into one line and drops the gaps, so no separator stands alone. With ward
 * "A", bed "4" and three doctors the end reads "A · Bed 4 · Name (3 doctors)"; with a count of one
 * or none given, the name stands without a number.
 */
function placeOf(found: FoundAnywhere): string {
  const { mrn, wardName, bedNumber, attendingName, attendingCount = 0 } = found;
  const doctor =
    attendingName && (attendingCount > 1 ? `${attendingName} (${attendingCount} doctors)` : attendingName);
  const facts = [
    patientDeath(found),
    patientBirth(found),
    mrn,
    wardName,
    bedNumber && `Bed ${bedNumber}`,
    doctor,
  ].filter(Boolean);
  return facts.join(' · ') || 'No ward or bed recorded';
}

/** Nobody is locked away: she can take over anybody's care, or open a record in an emergency. */
export function FindAnyPatient({ onOpenPatient }: { onOpenPatient: (patient: FoundAnywhere) => void }) {
  // Null outside a provider; the search works there too, and only the refresh of her list falls
  // away.
  const overview = useNurseOverview();
  const [typed, setTyped] = useState('');
  const [settled] = useDebouncedValue(typed.trim(), 350);
  // Both the live and the settled text must have two characters. With "mary" settled and the field
  // cut back to "m", the smaller length is 1 and the search is dropped at once instead of 350 ms
  // later; when typing starts, it waits until the settled text is long enough.
  const wanted = Math.min(typed.trim().length, settled.length) < LEAST ? '' : settled;
  // The patient whose emergency dialog is open; undefined keeps the dialog closed.
  const [urgent, setUrgent] = useState<FoundAnywhere>();
  const found = useLoaded({
    choice: [wanted],
    behind: typed.trim() !== settled,
    when: wanted !== '',
    load: signal => nurseOverviewService.findAnywhere(wanted, signal),
  });
  // The name returned here becomes the argument of `done`. The search is reloaded because its rows
  // carry `alreadyMine`, which decides between "Open" and the two other buttons.
  const takeOver = useAction(
    async (patient: FoundAnywhere) => {
      await nurseOverviewService.takeOverCare(patient.patientId);
      return patient.firstName || 'That patient';
    },
    {
      done: name => `${name} is now on your list.`,
      failed: 'Could not take over that patient.',
      reload: overview ? [found, { reload: overview.refresh }] : found,
    },
  );
  const search = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Asks again for the settled words, which is also how a failed search is retried; letters
    // typed within the last 350 ms are not in it yet.
    await found.reload();
  };
  const { data } = found;
  return (
    <>
      <form onSubmit={search}>
        <Group gap="xs" wrap="nowrap" mb="md">
          <TextInput
            type="search"
            flex={1}
            maw={520}
            aria-label={LABEL}
            placeholder={`${LABEL} — name or Velto ID`}
            leftSection={<IconSearch size={16} />}
            value={typed}
            onChange={event => setTyped(event.currentTarget.value)}
          />
          <Button type="submit" variant="default" disabled={wanted === '' || found.loading}>
            {found.loading ? 'Searching…' : 'Search'}
          </Button>
        </Group>
      </form>
      <ActionError of={takeOver} />
      {wanted !== '' && found.error !== null && !found.loading && (
        <Alert role="alert" color="red" mb="md" title="Could not search just now. Press Search to try again.">
          {apiErrorMessage(found.error, '')}
        </Alert>
      )}
      {data && !found.error && (
        <Box mb="md">
          <FormerRows former={found.former}>
            <PageCard flush>
              {data.results.length === 0 ? (
                <Text size="sm" p="md">{`No patient here matches “${data.query}”.`}</Text>
              ) : (
                <Rows label="Patients found" rows={data.results}>
                  {patient => (
                    <Row key={patient.patientId} title={nameOf(patient)} detail={placeOf(patient)}>
                      {patient.alreadyMine ? (
                        <Button size="xs" onClick={() => onOpenPatient(patient)}>
                          Open
                        </Button>
                      ) : (
                        <Group gap="xs" wrap="nowrap">
                          {!patientDeath(patient) && (
                            <Button size="xs" disabled={takeOver.busy} onClick={() => takeOver.run(patient)}>
                              Take over care
                            </Button>
                          )}
                          <Button
                            size="xs"
                            variant="default"
                            disabled={takeOver.busy}
                            onClick={() => setUrgent(patient)}
                          >
                            Emergency access
                          </Button>
                        </Group>
                      )}
                    </Row>
                  )}
                </Rows>
              )}
              {data.truncated && (
                <Text size="sm" c="dimmed" p="md">
                  Showing the first {data.results.length}. Narrow the search to see more.
                </Text>
              )}
            </PageCard>
          </FormerRows>
        </Box>
      )}
      {urgent && (
        <EmergencyAccessDialog
          patient={urgent}
          onClose={() => setUrgent(undefined)}
          onOpen={() => {
            // The dialog is closed before the record opens. `urgent` on the next line is still the
            // patient of this render, since setting state does not change the variable already
            // captured.
            setUrgent(undefined);
            onOpenPatient(urgent);
          }}
        />
      )}
    </>
  );
}

interface AccessProps {
  patient: FoundAnywhere;
  onClose: () => void;
  onOpen: () => void;
}

/**
 * Asks for a reason and sends it with the request for access. `onOpen` hangs on `onDone` and not
 * on the button, so a request that fails leaves the nurse in the dialog with its error instead of
 * in the record.
 */
function EmergencyAccessDialog({ patient, onClose, onOpen }: AccessProps) {
  const draft = useDraft({
    first: { reason: '' },
    // An empty object means that nothing is wrong. "collapsed" with spaces around it trims to 9
    // characters and is turned down; "collapsed!" has 10 and passes.
    check: ({ reason }) =>
      reason.trim().length < LEAST_REASON
        ? { reason: 'Please give a fuller reason — this is reviewed.' }
        : {},
    // Trimmed as in the check, so the text that is sent is the one that was measured.
    save: ({ reason }) => nurseOverviewService.openInEmergency(patient.patientId, reason.trim()),
    failed: 'Could not grant emergency access.',
    done: 'Emergency access granted. This has been recorded.',
    onDone: onOpen,
  });
  return (
    <FormDialog
      title="Emergency access"
      sub={[nameOf(patient), patient.mrn].filter(Boolean).join(' · ')}
      draft={draft}
      submit="Open record"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        This opens a patient who is not in your care. It is recorded against your name and reviewed.
        {!patientDeath(patient) && (
          <>
            {' '}
            If you are taking over their care, use <strong>Take over care</strong> instead — that is the
            normal way in.
          </>
        )}
      </Text>
      <Textarea
        label="Why do you need this?"
        placeholder="e.g. Patient collapsed in the corridor and I am first on scene"
        rows={3}
        withAsterisk
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
