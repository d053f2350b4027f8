/*
 * Shows one maintenance request in a drawer and asks its author whether the work has solved the
 * problem. The row from the list is shown first and gives way to the full request once that is
 * loaded; a request that has not reached the server is shown from the row alone. The answer is
 * held in a draft, which checks it, saves it, reloads the list and closes the drawer. Whether the
 * question is shown depends on the state of the request and on whether an answer has already been
 * begun.
 */
import { Alert, Button, Input, Textarea } from '@mantine/core';
import { formatOpsDay } from '#core/display/facilityTime';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SideDrawer } from '#ui/dialogs/SideDrawer';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { FileList } from './FileList';
import { byWhom } from './times';
import './files.css';

/**
 * The parent supplies the list's own reload, so that the list shows the new state after an answer.
 */
interface MaintenanceRequestDetailProps {
  /** As the list has it; shown until the whole request has come. */
  row: MaintenanceRequest;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The values are compared as text below: yes closes the job, no calls for a note.
 */
const FIXED = [
  { value: 'yes', label: 'Yes, fixed' },
  { value: 'no', label: 'No, still a problem' },
];

/**
 * True for completed work without an answer. An answer that is still waiting on this computer also
 * counts as given, or the same question would be put twice while offline. The list uses this too,
 * so that both agree on when to ask.
 */
export const awaitsConfirmation = (request: MaintenanceRequest): boolean =>
  request.status === 'completed' && !request.confirmedAt && request.savedHere !== 'confirmed';

/** One request as its author follows it: what was done, and the question whether it is fixed. */
export function MaintenanceRequestDetail({ row, reload, onClose }: MaintenanceRequestDetailProps) {
  // Read from the row and not from the loaded request, because it decides whether there is
  // anything to load. Neither a new nor a refused request is on the server yet.
  const isUnsent = row.savedHere === 'new' || row.savedHere === 'refused';
  const loaded = useLoaded({
    choice: [row._id],
    when: !isUnsent,
    load: signal => maintenanceService.getRequest(row._id, signal),
    changes: ['maintenance', 'maintenance-requests'],
  });
  // Everything below reads from this one, so the drawer is filled at once and changes over when
  // the full request arrives.
  const request = loaded.data ?? row;
  const { number, description, progress, withWho, completedAt, confirmedAt, confirmation } = request;
  // The last completed inspection in the order of the list, passing over later ones that are still
  // open. Undefined where none is completed, which leaves out its line and perhaps the whole card.
  const inspected = request.inspections.findLast(({ status }) => status === 'completed');
  // Found in the same way among the orders. The subtitle needs both: with an inspection but no
  // completed order it shows the progress text and does not say that something was fixed.
  const work = request.orders.findLast(({ status }) => status === 'completed');
  const isAsked = awaitsConfirmation(request);
  // The answer starts at yes, so a satisfied author only has to press Confirm.
  const draft = useDraft({
    first: { fixed: 'yes', note: '' },
    // Only a no needs a note, and one of spaces alone counts as empty. An empty object means that
    // nothing is wrong.
    check: ({ fixed, note }) => (fixed === 'no' && !note.trim() ? { note: 'What is still wrong?' } : {}),
    save: async ({ fixed, note }) => {
      const isFixed = fixed === 'yes';
      // A note typed before switching back to yes is left out, so a closed job carries no
      // complaint. The newest request is passed, not the row that the drawer was opened with.
      await maintenanceService.confirm(
        request,
        isFixed ? { fixed: true } : { fixed: false, note },
        `Confirmation for ${number}`,
      );
      // This text is what the draft gets back from saving, and done below passes it on unchanged
      // as the message.
      return isFixed ? 'Thank you. The job is closed.' : 'Maintenance has been told it is still a problem.';
    },
    reload,
    onDone: onClose,
    done: text => text,
  });
  const { fixed } = draft.values;
  // Somebody else of the department may answer while this is typed.
  const isOpen = isAsked || draft.unsaved;
  // Leaving goes through the draft and not straight to onClose, so that a typed answer is not
  // dropped unasked. The button and the question both hang on isOpen, which stays true for an
  // unsaved answer even when the request no longer awaits one.
  return (
    <SideDrawer
      title={[number, description.slice(0, 40).toLowerCase()].filter(Boolean).join(', ')}
      // Where somebody only looked, nothing was fixed: then the server's own words hold.
      sub={
        isAsked && (work || !inspected)
          ? `Fixed by maintenance on ${formatOpsDay(completedAt)}. Please confirm.`
          : progress
      }
      onClose={() => draft.leave(onClose)}
      foot={
        isOpen && (
          <Button loading={draft.busy} onClick={() => draft.submit()}>
            Confirm
          </Button>
        )
      }
    >
      <div className="mt-form">
        {Boolean(loaded.error) && (
          <LoadFailed
            what="The newest state could not be loaded."
            error={loaded.error}
            onRetry={loaded.reload}
            busy={loaded.refreshing}
          />
        )}
        {isUnsent && (
          <Alert color={request.priority === 'emergency' ? 'critical' : 'warning'}>
            {row.savedHere === 'refused'
              ? 'Maintenance did not get this. The reason is listed under "Not saved".'
              : 'Maintenance does not have this yet: it is sent when the connection returns.'}
            {request.priority === 'emergency' && <b> Phone Maintenance now.</b>}
          </Alert>
        )}
        <PageCard title="Your request" tools={<MAINTENANCE_PRIORITY_LABELS.Badge of={request.priority} />}>
          <FactList
            facts={[
              ['Number', number],
              ['Where', request.location, true],
              ['Problem', description, true],
              ['Sent', byWhom(request.requestedByName, request.receivedAt), true],
              ['Now', [progress, withWho].filter(Boolean).join(', '), true],
              ['Cancelled because', request.cancelReason, true],
            ]}
          />
          {request.attachments.length > 0 && <FileList files={request.attachments} />}
        </PageCard>
        {(inspected || work) && (
          <PageCard title="What maintenance did">
            <FactList
              facts={[
                [
                  'Inspected',
                  inspected &&
                    [byWhom(inspected.inspectorName, inspected.doneAt), inspected.findings]
                      .filter(Boolean)
                      .join('. '),
                  true,
                ],
                ['Work done', work?.workDone, true],
                ['Finished', work && byWhom(work.doneByName, work.completedAt), true],
              ]}
            />
          </PageCard>
        )}
        {/* Once all above it has come, so that no answer moves from under the pointer. */}
        {isOpen && !loaded.loading && (
          <form onSubmit={draft.submit} noValidate>
            <ActionError of={draft} />
            <Input.Wrapper label="Is it fixed?" labelElement="div">
              <ChoiceChips
                label="Is it fixed?"
                size="sm"
                options={FIXED}
                value={fixed}
                onChange={next => draft.change({ fixed: next })}
              />
            </Input.Wrapper>
            {fixed === 'no' && (
              <Textarea label="What is still wrong" mt="sm" autosize minRows={2} {...draft.field('note')} />
            )}
          </form>
        )}
        {request.savedHere === 'confirmed' && (
          <Alert color="warning">Saved on this computer, it is sent when the connection returns.</Alert>
        )}
        {confirmedAt && (
          <p className="mt-quiet">
            {confirmation === 'auto'
              ? 'Closed after nobody answered.'
              : `Confirmed fixed by ${byWhom(request.confirmedByName, confirmedAt)}.`}
          </p>
        )}
      </div>
    </SideDrawer>
  );
}
