/*
 * Shows trial alerts for one patient as a row of buttons, and opens one at a time so the doctor
 * can notify the coordinator, call the patient unsuitable with a reason, or dismiss it. The list
 * is loaded from the service, while the answers given here are remembered locally and filtered out
 * of it. The opened alert sends the response itself and reports back once that worked, which hides
 * its button and may leave a notice. All of this state belongs to one patient, because the
 * exported component is keyed by patient.
 */
import { Alert, Button, Group, Text, TextInput } from '@mantine/core';
import { IconChevronDown, IconChevronUp, IconFlask } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import type { TrialAlert } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { useResearchContext } from '../shared/useResearchContext';
import '../research.css';

export interface TrialAlertProps {
  patientId: string;
  department?: string;
  encounterType?: string;
}

/** Trials that the patient in hand might fit, for the doctor to answer. Each patient has alerts of their own. */
export const ClinicalTrialAlertBanner = (props: TrialAlertProps) => (
  <Alerts key={props.patientId} {...props} />
);

function Alerts({ patientId, department, encounterType }: TrialAlertProps) {
  const { active } = useResearchContext();
  // Studies answered since this patient was opened. They are hidden from this list right away,
  // without waiting for the alerts to be loaded again.
  const [answered, setAnswered] = useState<readonly string[]>([]);
  // Protocol number of the trial whose coordinator was last notified; empty when there is no
  // notice to show. A second notification replaces the first.
  const [notified, setNotified] = useState('');
  const [openId, setOpenId] = useState('');
  // Without an answer there is nothing to ask the doctor: a failure is not worth a word above the chart.
  const alerts = useLoaded({
    choice: [patientId, department, encounterType],
    when: active && patientId !== '',
    // Nothing is asked while research is inactive or no patient is chosen; the condition above
    // guards this call.
    load: signal => researchService.trialAlerts(patientId, { department, encounterType }, signal),
  });
  const open = (alerts.data ?? []).filter(({ studyId }) => !answered.includes(studyId));
  // Looked up among the open alerts, so an answered one closes by itself even though openId still
  // holds its study.
  const shown = open.find(({ studyId }) => studyId === openId);
  // After the last alert is answered the section must stay for the notice; it disappears once the
  // notice is closed with OK.
  if (open.length === 0 && !notified) return null;
  return (
    <section aria-label="Clinical trial alert">
      <div className="rs-alert-line">
        {notified && (
          <span role="status">
            The research coordinator for {notified} has been notified.{' '}
            <Button variant="default" size="compact-xs" onClick={() => setNotified('')}>
              OK
            </Button>
          </span>
        )}
        {open.map(({ studyId, message }) => (
          <Button
            key={studyId}
            size="compact-sm"
            variant="light"
            leftSection={<IconFlask size={16} />}
            rightSection={studyId === openId ? <IconChevronUp size={14} /> : <IconChevronDown size={14} />}
            aria-expanded={studyId === openId}
            onClick={() => setOpenId(studyId === openId ? '' : studyId)}
          >
            {message}
          </Button>
        ))}
      </div>
      {shown && (
        <OneAlert
          key={shown.studyId}
          patientId={patientId}
          alert={shown}
          onAnswered={response => {
            // The functional form adds to the newest list, so an answer that arrives late doesn't
            // wipe out another one.
            setAnswered(before => [...before, shown.studyId]);
            if (response === 'notify') setNotified(shown.protocolNumber);
          }}
        />
      )}
    </section>
  );
}

/**
 * Taken from the service method, so the buttons below can't offer a response that the service's
 * type doesn't accept.
 */
type Response = Parameters<typeof researchService.respondToAlert>[2];

interface OneAlertProps {
  patientId: string;
  alert: TrialAlert;
  onAnswered: (response: Response) => void;
}

function OneAlert({ patientId, alert, onAnswered }: OneAlertProps) {
  const { studyId, matched, toConfirm } = alert;
  // Undefined shows the three buttons, while an empty string already means that the form is open
  // with nothing typed. Testing for falsiness instead would close the form whenever the field is
  // cleared.
  const [reason, setReason] = useState<string>();
  const answer = useAction(
    async (response: Response, why: string) => {
      // Waits for the service before returning the response, so a failed call leaves the alert in
      // place with its error, and the parent hears of the answer only after success.
      await researchService.respondToAlert(patientId, studyId, response, why);
      return response;
    },
    { done: false, failed: 'Could not send. Try again.', onDone: onAnswered },
  );
  return (
    <Alert role="note" color="blue" my="xs">
      <ul className="rs-matched">
        {matched.map(criterion => (
          <li key={criterion}>{criterion}</li>
        ))}
      </ul>
      {toConfirm.length > 0 && (
        <p className="rs-confirm">To confirm with the patient: {toConfirm.join('; ')}</p>
      )}
      <ActionError of={answer} my="xs" />
      {reason === undefined ? (
        <Group gap="xs" mt="xs">
          <Button size="xs" disabled={answer.busy} onClick={() => answer.run('notify', '')}>
            Notify coordinator
          </Button>
          <Button size="xs" variant="default" disabled={answer.busy} onClick={() => setReason('')}>
            Not suitable
          </Button>
          <Button
            size="xs"
            variant="default"
            disabled={answer.busy}
            onClick={() => answer.run('dismiss', '')}
          >
            Dismiss
          </Button>
        </Group>
      ) : (
        <>
          <form
            className="rs-inline"
            onSubmit={event => {
              event.preventDefault();
              // Repeats the check of the Send button, as a form can also be submitted with Enter.
              // A reason of spaces alone sends nothing, and other reasons go out trimmed.
              if (reason.trim()) void answer.run('not_suitable', reason.trim());
            }}
          >
            <TextInput
              aria-label="Reason not suitable"
              placeholder="Why is the patient not suitable?"
              maxLength={1000}
              autoFocus
              flex={1}
              value={reason}
              onChange={event => setReason(event.currentTarget.value)}
            />
            <Button type="submit" size="xs" disabled={!reason.trim() || answer.busy}>
              Send
            </Button>
            <Button size="xs" variant="default" onClick={() => setReason(undefined)}>
              Cancel
            </Button>
          </form>
          <Text size="xs" c="dimmed" mt={4}>
            The study team reads it: no names, numbers or addresses.
          </Text>
        </>
      )}
    </Alert>
  );
}
