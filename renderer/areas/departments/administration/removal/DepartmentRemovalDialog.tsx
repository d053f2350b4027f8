/*
 * Offers deactivation, reactivation or permanent deletion of a department, depending on an
 * assessment loaded when the dialog opens. The assessment lists the records held, the open items
 * in the way and which steps are allowed, and the sections below only follow its flags. All three
 * actions share their error display, their busy state and the same ending: the parent is told,
 * then the dialog closes. Deletion has an extra step in which the name must be typed.
 */
import { Alert, Button, Group, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Department } from '../../services/department';
import { departmentsService } from '../../services/departmentsService';
import { admissionText, appointmentText, assessmentOf, type DeletionAssessment } from './assessment';

interface DepartmentRemovalDialogProps {
  department: Department;
  onClose: () => void;
  /**
   * Called after an action has succeeded, before `onClose`; closing the dialog without acting
   * doesn't call it.
   */
  onDone: () => void;
}

/** What may become of a department, by what hangs on it: what holds records is switched off, never deleted. */
export function DepartmentRemovalDialog({ department, onClose, onDone }: DepartmentRemovalDialogProps) {
  const { _id } = department;
  // Stands in for an empty name in the title, the messages and the confirmation below.
  const name = department.name || 'this department';
  const [reason, setReason] = useState('');
  // Undefined means the confirmation step is not open; '' means it is open with nothing typed yet.
  // The two must stay distinct: the delete button sets '' and Cancel goes back to undefined, which
  // also discards what was typed.
  const [typed, setTyped] = useState<string>();
  const assessment = useLoaded({
    choice: [_id],
    // Keyed by the identifier, and read through `assessmentOf`, so the rest of the dialog works
    // with its fields and not with the raw answer.
    load: async () => assessmentOf(await departmentsService.deletionAssessment(_id)),
  });
  // Shared by the three actions, which add only their own success message.
  const options = {
    reload: assessment,
    failed: 'Action failed. Please try again.',
    // Runs only on success, so after a failure the dialog stays open with the error shown and the
    // typed reason intact.
    onDone: () => {
      onDone();
      onClose();
    },
  };
  // The reason is optional: "  " gives an empty body, " closing " gives { reason: 'closing' }.
  const body = () => (reason.trim() ? { reason: reason.trim() } : {});
  const deactivate = useAction(() => departmentsService.deactivate(_id, body()), {
    ...options,
    done: `${name} deactivated. You can reactivate it anytime.`,
  });
  // Takes no reason, unlike deactivating.
  const reactivate = useAction(() => departmentsService.reactivate(_id), {
    ...options,
    done: `${name} reactivated.`,
  });
  // The typed name goes along with the request as `confirmName`, besides being compared here
  // before the button is enabled.
  const remove = useAction((confirmName: string) => departmentsService.hardDelete(_id, { confirmName }), {
    ...options,
    done: `${name} permanently deleted.`,
  });
  // One flag for all three, so while any of them runs the dialog counts as busy and both Close and
  // the final delete button are disabled.
  const busy = deactivate.busy || reactivate.busy || remove.busy;
  // `isOff` chooses between reactivating and deactivating, while the delete section stands below
  // either and depends on `canHardDelete` alone. A department that is on but can't be deactivated
  // shows its open items in place of the reason field. Only a typed reason counts as unsaved, not
  // a typed name. The name is compared without outer spaces but with its case: for "Cardiology",
  // "Cardiology " is accepted and "cardiology" is not.
  return (
    <Dialog
      title={`Remove “${name}”`}
      onClose={onClose}
      busy={busy}
      unsaved={reason.trim() !== ''}
      foot={leave => (
        <Button variant="default" onClick={leave} disabled={busy}>
          Close
        </Button>
      )}
    >
      <ActionErrors of={[deactivate, reactivate, remove]} />
      <Loaded from={assessment} failed="Could not load the department’s removal details.">
        {found => (
          <div className="da-removal">
            <Records of={found} />
            {found.isOff ? (
              <Alert color="yellow" title="This department is currently deactivated.">
                Reactivating lets it take patients and appointments again.
                <Group mt="sm">
                  <Button onClick={() => reactivate.run()} loading={reactivate.busy}>
                    Reactivate department
                  </Button>
                </Group>
              </Alert>
            ) : (
              <section>
                <Text fw={600}>Deactivate (recommended)</Text>
                <Text size="sm">
                  The department stops taking new work and disappears from the active lists, but{' '}
                  <b>all records are kept</b> and you can reactivate it anytime.
                </Text>
                {found.canDeactivate ? (
                  <>
                    <Textarea
                      aria-label="Reason"
                      placeholder="Reason (optional) — e.g. created by mistake, department closing"
                      rows={2}
                      my="sm"
                      value={reason}
                      onChange={event => setReason(event.currentTarget.value)}
                    />
                    <Button onClick={() => deactivate.run()} loading={deactivate.busy}>
                      Deactivate department
                    </Button>
                  </>
                ) : (
                  <Blockers of={found} />
                )}
              </section>
            )}
            <section>
              <Text fw={600} c={found.canHardDelete ? 'critical' : 'dimmed'}>
                Permanent delete
              </Text>
              {!found.canHardDelete && (
                <Text size="sm" c="dimmed">
                  Not available — this department has records ({found.dataBlockers.join(', ')}). Deactivate it
                  instead to preserve the clinical history.
                </Text>
              )}
              {found.canHardDelete && typed === undefined && (
                <Group justify="space-between">
                  <Text size="sm">
                    This department is empty. Permanent deletion <b>cannot be undone</b>.
                  </Text>
                  <Button variant="default" c="critical" onClick={() => setTyped('')}>
                    Permanently delete…
                  </Button>
                </Group>
              )}
              {found.canHardDelete && typed !== undefined && (
                <>
                  <Text size="sm">
                    Type the department name <b>{name}</b> to confirm permanent deletion.
                  </Text>
                  <TextInput
                    aria-label="Department name"
                    placeholder={name}
                    data-autofocus
                    autoFocus
                    my="sm"
                    value={typed}
                    onChange={event => setTyped(event.currentTarget.value)}
                  />
                  <Group justify="flex-end">
                    <Button variant="default" onClick={() => setTyped(undefined)}>
                      Cancel
                    </Button>
                    <Button
                      color="red"
                      disabled={typed.trim() !== name.trim() || busy}
                      onClick={() => remove.run(typed.trim())}
                    >
                      {remove.busy ? 'Deleting…' : 'Permanently delete'}
                    </Button>
                  </Group>
                </>
              )}
            </section>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}

/**
 * Shows what the department holds, whichever actions are offered below it.
 */
function Records({ of: { records } }: { of: DeletionAssessment }) {
  if (records.length === 0)
    return (
      <Text size="sm">
        This department has <b>no records</b> — it looks like a test/mistaken entry.
      </Text>
    );
  // Counts are written the English way, 1234 as "1,234", whatever the language of the machine. The
  // label serves as the key, so each kind of record should come only once.
  return (
    <div>
      <Text size="sm">This department holds records that must be kept:</Text>
      <ul className="ui-bullets">
        {records.map(({ count, label }) => (
          <li key={label}>
            {count.toLocaleString('en')} {label}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The plural ending: none for 1, "s" for any other count, as in "1 appointment" and "2
 * appointments".
 */
const many = (count: number) => (count === 1 ? '' : 's');

/**
 * Explains why deactivating is not offered. The three groups are independent and each is left out
 * when empty. Admissions and appointments are listed one by one with the place to settle them; the
 * rest comes as ready phrases joined with "and", so two entries read "still has A and B".
 */
function Blockers({ of: { admissions, appointments, liveBlockers } }: { of: DeletionAssessment }) {
  return (
    <Alert color="yellow" mt="sm" title="Can’t deactivate yet — close these open items first:">
      {admissions.length > 0 && (
        <>
          {admissions.length} open inpatient admission{many(admissions.length)} — discharge or transfer each
          patient (from the ward’s <b>Beds & Wards</b>, or the patient’s record):
          <Items texts={admissions.map(admissionText)} />
        </>
      )}
      {appointments.length > 0 && (
        <>
          {appointments.length} upcoming appointment{many(appointments.length)} — cancel or reschedule from{' '}
          <b>Appointments</b>:
          <Items texts={appointments.map(appointmentText)} />
        </>
      )}
      {liveBlockers.length > 0 &&
        `This department still has ${liveBlockers.join(' and ')}. Reassign or close them first.`}
    </Alert>
  );
}

/**
 * Using the position as key is fine here because the entries are plain text without state of their
 * own. Being a const, it must exist before `Blockers` renders, which it does once the module has
 * loaded.
 */
const Items = ({ texts }: { texts: readonly string[] }) => (
  <ul className="da-open-items">
    {texts.map((text, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two patients may read alike
      <li key={at}>{text}</li>
    ))}
  </ul>
);
