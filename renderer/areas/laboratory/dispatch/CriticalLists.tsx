import { Button, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { READING_TIME } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useSteadyButtons } from '#ui/data/useJustChanged';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { labRequestsService } from '../services/labRequestsService';
import { type CriticalEntry, notifyLabel, toCriticalEntry } from './dispatchRules';
import { UnresolvedIdentityChip } from './UnresolvedIdentityChip';

const CHANGES = ['lab-results', 'lab-requests'];
const NOBODY: ReadonlySet<string> = new Set();
const READ = { changes: CHANGES, every: 30_000 };

/** Corrected later, a result is to be told and noted anew: what waits here was about the former value. */
const stateOf = ({ key, value }: CriticalEntry) => `${key} ${value}`;
const statesOf = (id: string, entries: readonly CriticalEntry[] = []) =>
  entries.filter(entry => entry.id === id).map(stateOf);

const Whose = ({ of: { patient, whose, place, reference } }: { of: CriticalEntry }) =>
  patient ? (
    <>
      {patient}
      <div className="lab-dispatch-whose">
        {whose && <span>{whose}</span>}
        {whose && ' · '}
        <span>{reference}</span>
        {place && <div>{place}</div>}
      </div>
    </>
  ) : (
    <>
      <UnresolvedIdentityChip who="patient" hint={`Chase this request: ${reference}`} /> {reference}
    </>
  );

/** What nobody who cares for the patient has taken note of yet. */
export function CriticalResults() {
  const [waiting, setWaiting] = useState(NOBODY);
  const results = useLoaded({
    load: async signal => (await labRequestsService.getCriticalResults(signal)).map(toCriticalEntry),
    ...READ,
  });
  const steady = useSteadyButtons(results.data);
  const prompt = usePrompt();
  const acknowledge = useAction(
    async ({ id, patient, whose, place, reference }: CriticalEntry) => {
      // Of one sample all are noted together, and none may be left out of the call.
      const found = results.data?.filter(each => each.id === id).map(({ test, value }) => `${test} ${value}`);
      const person = whose ? `${patient} (${whose.replaceAll(' · ', ', ')})` : patient || reference;
      const readBackBy = await prompt.ask({
        title: `Who has taken note of ${found?.join(', ')}?`,
        message: `Call whoever looks after ${person}${place && `, ${place}`}, and let them read it back.`,
        label: 'Name of the doctor or nurse',
        confirmLabel: 'Acknowledge',
      });
      if (readBackBy === undefined) return '';
      // A call takes its time: what a colleague has put right meanwhile nobody has read back.
      const shown = statesOf(id, results.data);
      const now = await labRequestsService
        .getCriticalResults(AbortSignal.timeout(3000))
        .then(values => values.map(toCriticalEntry).filter(each => each.id === id))
        .catch(() => undefined);
      const other = now?.find(each => !shown.includes(stateOf(each)));
      // Put right to a harmless value, it has left the list.
      if (other || (now && now.length < shown.length)) {
        await results.reload();
        throw new Error(
          other
            ? `${other.test} is ${other.value} by now. Call again, and let them read that back.`
            : `${found?.join(', ')}: a colleague has corrected or noted this meanwhile. Look at the result, and call again if it was wrong.`,
        );
      }
      const { waits } = await watchQueuedWrites(() => labRequestsService.acknowledgeCritical(id, readBackBy));
      if (waits) setWaiting(before => new Set([...before, ...statesOf(id, results.data)]));
      return 'Critical result acknowledged';
    },
    {
      reload: results,
      done: text => text,
      failed: 'Failed to acknowledge. Please try again.',
    },
  );
  return (
    <PageCard title="Critical results" count={results.data?.length} flush>
      <ActionError of={acknowledge} />
      <Loaded
        from={results}
        failed="The critical results could not be loaded."
        empty="No critical result waits for acknowledgement"
      >
        {rows => (
          <Rows label="Critical results" rows={rows} pageSize={4}>
            {entry => (
              <Row
                key={entry.key}
                critical
                title={<Whose of={entry} />}
                detail={
                  <>
                    {entry.test}{' '}
                    <Text span fw={700} c="red.7" size="sm" className="lab-dispatch-value">
                      {entry.value}
                    </Text>{' '}
                    · {entry.time}
                    {entry.told && (
                      <Text size="xs" c="gray.7">
                        {entry.told}. Not noted yet
                      </Text>
                    )}
                    <div>
                      <Button
                        mt={6}
                        size="compact-sm"
                        variant="light"
                        disabled={acknowledge.busy || waiting.has(stateOf(entry))}
                        {...steady(() => acknowledge.run(entry))}
                      >
                        {waiting.has(stateOf(entry))
                          ? 'Not sent yet'
                          : acknowledge.running?.[0].id === entry.id
                            ? 'Acknowledging...'
                            : 'Acknowledge'}
                      </Button>
                    </div>
                  </>
                }
              />
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}

/** Critical no more: what has to be told is that it ever was. */
const isCorrected = ({ correctedFrom, criticality }: CriticalEntry) => correctedFrom !== '' && !criticality;

/** Critical values whose ordering clinician has not been told, or not that they were wrong. */
export function CriticalValues() {
  const [waiting, setWaiting] = useState(NOBODY);
  const values = useLoaded({
    load: async signal => (await labRequestsService.getCriticalValues({}, signal)).map(toCriticalEntry),
    ...READ,
  });
  const steady = useSteadyButtons(values.data);
  const notify = useAction(
    async (entry: CriticalEntry) => {
      const { waits } = await watchQueuedWrites(() =>
        labRequestsService.notifyDoctorCritical(entry.id, {}, entry),
      );
      // Nobody is told by a note that waits on this device.
      if (waits) setWaiting(before => new Set([...before, ...statesOf(entry.id, values.data)]));
      return waits;
    },
    {
      reload: values,
      done: false,
      onDone: waits =>
        waits
          ? Toast.warning('No connection: the clinician has not been told. Call the ward.', READING_TIME)
          : Toast.success('Message sent. It counts as read once somebody has taken note.', READING_TIME),
      failed: 'Failed to notify doctor. Please try again.',
    },
  );
  return (
    <PageCard title="Clinician to be notified" count={values.data?.length} flush>
      <ActionError of={notify} />
      <Loaded
        from={values}
        failed="The critical values could not be loaded."
        empty="Everybody has been told of their critical values"
      >
        {rows => (
          <Rows label="Clinician to be notified" rows={rows} pageSize={4}>
            {entry => {
              const label = notifyLabel(entry);
              const isQueued = waiting.has(stateOf(entry));
              return (
                <Row
                  key={entry.key}
                  critical
                  icon={<IconAlertTriangle size={18} color="var(--mantine-color-red-6)" />}
                  title={<Whose of={entry} />}
                  detail={
                    <>
                      {entry.test}{' '}
                      <Text
                        span
                        fw={700}
                        c={isCorrected(entry) ? undefined : 'red.7'}
                        size="sm"
                        className="lab-dispatch-value"
                      >
                        {entry.value}
                      </Text>
                      {entry.criticality && ` ← ${entry.criticality}`}
                      {entry.correctedFrom && (
                        <Text size="sm" fw={700}>
                          Corrected: {entry.correctedFrom} was wrong
                        </Text>
                      )}
                      {entry.threshold && <div>Critical threshold: {entry.threshold}</div>}
                      {isQueued && (
                        <Text size="xs" fw={600} c="yellow.8">
                          No connection: nobody has been told yet. Call the ward.
                        </Text>
                      )}
                      {!entry.isNotifiable && <div>Call back the ward manually — ref {entry.reference}.</div>}
                      <Button
                        mt={6}
                        size="compact-sm"
                        variant="light"
                        color="red"
                        title={label}
                        disabled={!entry.isNotifiable || notify.busy || isQueued}
                        {...steady(() => notify.run(entry))}
                      >
                        {notify.running?.[0] === entry ? 'Notifying...' : label}
                      </Button>
                    </>
                  }
                />
              );
            }}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}
