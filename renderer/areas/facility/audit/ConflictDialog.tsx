/*
 * Shows one sync conflict and lets a permitted user settle it for the server or for the device. A
 * conflict over a deletion gets its own body, others a table of both versions side by side. Both
 * bodies receive the same props, and their choice runs through one action, whose busy state also
 * reaches the dialog. Choosing the device's side takes a second confirmation in either body, while
 * the server's side is settled at once.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PatientTitle } from '#ui/people/PatientBar';
import type { ConflictStrategy } from './resolveSyncConflict';
import {
  APPLY_OUTCOMES,
  fieldName,
  lostValues,
  newerVersion,
  type SyncConflict,
  strategyWords,
  versionRows,
  whoseRecord,
} from './syncConflicts';

/**
 * An empty moment stays empty and is not given to the formatter.
 */
const at = (moment: string) => (moment ? formatDateTime(moment) : '');

interface ConflictDialogProps {
  conflict: SyncConflict;
  /**
   * Only the user's right. Whether the conflict is still open is checked in the dialog.
   */
  mayResolve: boolean;
  /**
   * Its promise must last until the settling is over, because the action stays busy as long as it
   * runs.
   */
  onSettle: (strategy: ConflictStrategy) => Promise<void>;
  onClose: () => void;
}

/**
 * Stands alone when the conflict names no patient, and is otherwise handed to the patient title.
 */
const TITLE = 'Conflict Log Details';

/**
 * A component of its own because hooks may not be called conditionally: the dialog mounts it only
 * when there is a patientId.
 */
function WhoseTitle({ conflict }: { conflict: SyncConflict }) {
  // The memo hands useWholePatient the same object until the patient or the id changes, not a new
  // one at each render. The _id comes after the spread, so patientId wins over an _id inside the
  // patient.
  const row = useMemo(
    () => ({ ...conflict.patient, _id: conflict.patientId }),
    [conflict.patient, conflict.patientId],
  );
  const patient = useWholePatient(row);
  const { allergies } = usePatientAllergies(patient);
  return <PatientTitle title={TITLE} patient={patient} allergies={allergies} />;
}

/**
 * Tells how a settled conflict ended. Only the outcome 'recorded_only' gets the warning colour,
 * and an outcome that APPLY_OUTCOMES lacks adds no line of explanation. Name, time and notes are
 * each left out when empty.
 */
function Resolution({ of: conflict }: { of: SyncConflict }) {
  const { by, label } = strategyWords(conflict);
  const { resolvedByName, resolvedAt, applyOutcome, notes } = conflict;
  return (
    <Alert color={applyOutcome === 'recorded_only' ? 'warning' : 'good'} mb="md">
      {`Resolved ${by} `}
      <b>{label}</b>
      {resolvedByName && (
        <>
          {' by '}
          <b>{resolvedByName}</b>
        </>
      )}
      {resolvedAt && ` on ${at(resolvedAt)}`}
      {APPLY_OUTCOMES[applyOutcome] && <div>{APPLY_OUTCOMES[applyOutcome]}</div>}
      {notes && <div>{notes}</div>}
    </Alert>
  );
}

/**
 * One shape for both bodies, so the dialog can build the choice once and spread it into either.
 * Without mayAct they show the data and no buttons.
 */
interface ChoiceProps {
  conflict: SyncConflict;
  mayAct: boolean;
  busy: boolean;
  settle: (strategy: ConflictStrategy) => unknown;
}

/** A device has deleted what was changed on the server afterwards. */
function OfflineDelete({ conflict, mayAct, busy, settle }: ChoiceProps) {
  // Deleting takes two steps: the first button only sets this, and the second one, in the alert,
  // settles with CLIENT_WINS. Cancel returns to the first step with nothing sent.
  const [isAsked, setAsked] = useState(false);
  const kind = (conflict.entityType || conflict.recordKind || 'record').toLowerCase();
  const { clientTimestamp, serverTimestamp } = conflict;
  // Used only to see whether the server sent any data. The rows come from versionRows with
  // clientData emptied, as a device that deleted the record has no values to compare.
  const fields = Object.keys(conflict.serverData);
  return (
    <>
      <Text size="sm" mb="md">
        <b>The device deleted this {kind}</b> while offline
        {clientTimestamp && ` (${at(clientTimestamp)})`}, but it had been changed on the server afterwards
        {serverTimestamp && ` (${at(serverTimestamp)})`}.
        {mayAct && ' Keep it, or delete it as the device did.'}
      </Text>
      {mayAct && !isAsked && (
        <Group gap="sm" mb="md">
          <Button loading={busy} onClick={() => settle('SERVER_WINS')}>
            Keep record
          </Button>
          <Button variant="default" disabled={busy} onClick={() => setAsked(true)}>
            Delete record
          </Button>
        </Group>
      )}
      {mayAct && isAsked && (
        <Alert color="critical" mb="md" role="alert">
          <Text size="sm">This deletes the {kind}. It can't be undone from here.</Text>
          <Group gap="sm" mt="sm">
            <Button variant="default" disabled={busy} onClick={() => setAsked(false)}>
              Cancel
            </Button>
            <Button color="red" loading={busy} onClick={() => settle('CLIENT_WINS')}>
              Delete record
            </Button>
          </Group>
        </Alert>
      )}
      {fields.length === 0 ? (
        <Text c="gray.7">No server data available</Text>
      ) : (
        <table className="au-changes">
          <thead>
            <tr>
              <th style={{ width: '40%' }}>Field</th>
              <th>Current value</th>
            </tr>
          </thead>
          <tbody>
            {versionRows({ ...conflict, clientData: {} }).map(({ field, server }) => (
              <tr key={field}>
                <th>{fieldName(field)}</th>
                <td>{server}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </>
  );
}

/**
 * Compares the versions field by field and, if the user may act, names under each choice the
 * values that it would cost.
 */
function Versions({ conflict, mayAct, busy, settle }: ChoiceProps) {
  const prompt = usePrompt();
  const rows = versionRows(conflict);
  // May be neither side, and then no version is tagged as newer. The server's button keeps its
  // emphasis unless the device is newer; the device's button is plain in every case.
  const newer = newerVersion(conflict);
  const whose = whoseRecord(conflict);
  const kind = inWords(conflict.entityType || conflict.recordKind) || '--';
  // The two texts are used crosswise: what the server would lose stands under the device's button,
  // and what the device would lose under the server's. Swapping them would warn of the wrong loss.
  const ofServer = lostValues(rows, 'server');
  const ofDevice = lostValues(rows, 'device');
  // Replacing what the server holds is confirmed first. The question names whose record it is,
  // says so if the device's version is the older one, and quotes the values that would be lost.
  const takeDevice = async () => {
    const isAgreed = await prompt.confirm({
      title: `Take the device’s version of this ${kind.toLowerCase()}?`,
      message: (
        <>
          {whose && (
            <>
              It belongs to <b>{whose}</b>.{' '}
            </>
          )}
          {newer === 'server' && <b>The device’s version is the older one. </b>}
          {ofServer
            ? `“${ofServer}” is replaced on the server and lost.`
            : 'The server’s version is replaced.'}
        </>
      ),
      confirmLabel: 'Take the device’s version',
      danger: true,
    });
    // A refusal ends here, with the conflict as it was.
    if (isAgreed) await settle('CLIENT_WINS');
  };
  // This return has to stay below usePrompt: hooks must run in the same order at every render,
  // whether there are rows or not.
  if (rows.length === 0)
    return (
      <Text c="gray.7">
        No server data available
        <br />
        No client data available
      </Text>
    );
  // Builds the head cell of one version. An empty moment drops the time line.
  const version = (title: string, moment: string, isNewer: boolean) => (
    <th>
      {title} {isNewer && <Tag color="good">Newer</Tag>}
      <small>{kind}</small>
      {moment && <small>Time Stamp: {at(moment)}</small>}
    </th>
  );
  return (
    <table className="au-versions">
      <thead>
        <tr>
          <td />
          {version('Server Version (Before)', conflict.serverTimestamp, newer === 'server')}
          {version('Client Version (After)', conflict.clientTimestamp, newer === 'device')}
        </tr>
        <tr>
          <th>Field</th>
          <th>Before</th>
          <th>After</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ field, name, server, device, isChanged }) => (
          <tr key={field} data-changed={isChanged || undefined}>
            <th>{name}</th>
            <td>{server}</td>
            <td>
              {device} {isChanged && <Tag color="warning">Changed</Tag>}
            </td>
          </tr>
        ))}
      </tbody>
      {mayAct && (
        <tfoot>
          <tr>
            <th>If chosen</th>
            <td>
              <p>{ofDevice ? `“${ofDevice}” from the device is lost.` : 'Nothing is lost.'}</p>
              <Button
                fullWidth
                variant={newer === 'device' ? 'default' : undefined}
                aria-label="Choose the server’s version"
                loading={busy}
                onClick={() => settle('SERVER_WINS')}
              >
                Choose
              </Button>
            </td>
            <td>
              <p>
                <b>{ofServer ? `“${ofServer}” is lost.` : 'Nothing is lost.'}</b>
              </p>
              <Button
                fullWidth
                variant="default"
                aria-label="Choose the device’s version"
                disabled={busy}
                onClick={takeDevice}
              >
                Choose
              </Button>
            </td>
          </tr>
        </tfoot>
      )}
    </table>
  );
}

/** Two versions of one record. Whoever chooses one sees first what of the other is lost. */
export function ConflictDialog({ conflict, mayResolve, onSettle, onClose }: ConflictDialogProps) {
  // Both bodies settle through this action, so a running choice also marks the dialog as busy.
  const action = useAction(onSettle, { done: false });
  // A settled conflict offers no choice even to a user with the right. An open one without the
  // right shows the notice about permission instead.
  const mayAct = mayResolve && !conflict.isResolved;
  const choice = { conflict, mayAct, busy: action.busy, settle: action.run };
  return (
    <Dialog
      size={900}
      title={conflict.patientId ? <WhoseTitle conflict={conflict} /> : TITLE}
      onClose={onClose}
      busy={action.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          <Button variant="default" onClick={leave}>
            Done
          </Button>
        </>
      )}
    >
      {!conflict.isResolved && !mayResolve && (
        <Alert color="info" mb="md">
          This conflict is pending. You can view it, but your account doesn't have permission to resolve sync
          conflicts.
        </Alert>
      )}
      {conflict.isResolved && <Resolution of={conflict} />}
      {conflict.isDelete ? <OfflineDelete {...choice} /> : <Versions {...choice} />}
    </Dialog>
  );
}
