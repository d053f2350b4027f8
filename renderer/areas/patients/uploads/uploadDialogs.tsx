import { Anchor, Button, Checkbox, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import {
  type PreviousUpload,
  previousUploadsService,
  type UploadAssignment,
  type UploadChanges,
} from '../services/previousUploadsService';
import { previousUploadLabel } from '../shared/previousUploadCategories';
import { CategorySelect } from './PreviousUploadForm';
import { categoryOf, groupStaffByRole, uploadErrorText } from './uploadRules';
import { useUploadAction } from './useUploadAction';

interface UploadDialogProps {
  patientId: string;
  upload: PreviousUpload;
  onClose: () => void;
}

interface ChangingDialogProps extends UploadDialogProps {
  onDone: () => void;
}

export function EditPreviousUploadDialog({ patientId, upload, onClose, onDone }: ChangingDialogProps) {
  const first = { category: categoryOf(upload), caption: upload.caption ?? '' };
  const draft = useDraft({
    first,
    check: ({ category }) => (category ? {} : { category: 'Choose a category.' }),
    save: ({ category, caption }) => {
      const note = caption.trim();
      const changes: UploadChanges = {
        ...(category !== upload.category && { category }),
        ...(note !== first.caption && { caption: note || null }),
      };
      return previousUploadsService.update(patientId, upload.id, changes).catch(error => {
        throw inOtherWords(error, uploadErrorText(error, 'Could not save the change.'));
      });
    },
    onDone,
  });
  return (
    <FormDialog title={`Edit “${upload.fileName}”`} size={480} draft={draft} submit="Save" onClose={onClose}>
      <CategorySelect {...draft.field('category')} />
      <Textarea label="Note" autosize minRows={3} maxLength={1000} my="md" {...draft.field('caption')} />
    </FormDialog>
  );
}

export function RemovePreviousUploadDialog({ patientId, upload, onClose, onDone }: ChangingDialogProps) {
  const [reason, setReason] = useState('');
  const given = reason.trim();
  const remove = useUploadAction(() => previousUploadsService.remove(patientId, upload.id, given), {
    failed: 'Could not remove the file.',
    onDone,
  });
  return (
    <Dialog
      title="Remove file"
      closeLabel="Close"
      size={480}
      onClose={onClose}
      onSubmit={() => given && remove.run()}
      unsaved={given !== ''}
      busy={remove.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={remove.busy}>
            Cancel
          </Button>
          <Button type="submit" color="red" disabled={remove.busy || !given}>
            {remove.busy ? 'Removing…' : 'Remove'}
          </Button>
        </>
      }
    >
      <ActionError of={remove} />
      <Text size="sm">
        Remove {upload.fileName} ({previousUploadLabel(upload.category)}) from this patient? It is kept for
        audit and hidden from everyone, the patient included.
      </Text>
      <Textarea
        label="Reason"
        placeholder="e.g. Uploaded to the wrong patient"
        data-autofocus
        autosize
        minRows={2}
        maxLength={500}
        my="md"
        value={reason}
        onChange={event => setReason(event.currentTarget.value)}
        disabled={remove.busy}
      />
    </Dialog>
  );
}

export function SharePreviousUploadDialog({ patientId, upload, onClose }: UploadDialogProps) {
  const [chosen, setChosen] = useState<string[]>([]);
  const people = useLoaded({
    choice: [patientId, upload.id],
    load: async signal => {
      const [assigned, staff] = await Promise.all([
        previousUploadsService.assignments(patientId, upload.id, signal),
        previousUploadsService.assignableStaff(patientId, upload.id, signal),
      ]);
      return { assigned, staff };
    },
  });
  const share = useUploadAction(() => previousUploadsService.assign(patientId, upload.id, chosen), {
    failed: 'Could not share the file.',
    reload: people,
    onDone: () => setChosen([]),
  });
  const revoke = useUploadAction(
    (person: UploadAssignment) => previousUploadsService.revoke(patientId, upload.id, person.userId),
    { failed: 'Could not remove access.', reload: people },
  );
  const busy = share.busy || revoke.busy;
  return (
    <Dialog
      title={`Share “${upload.fileName}”`}
      closeLabel="Close"
      size={520}
      onClose={onClose}
      unsaved={chosen.length > 0}
      busy={busy}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={busy}>
            Done
          </Button>
          <Button disabled={busy || chosen.length === 0} onClick={() => share.run()}>
            {share.busy ? 'Saving…' : `Share with ${chosen.length}`}
          </Button>
        </>
      }
    >
      <ActionError of={share} />
      <ActionError of={revoke} />
      <Text size="sm">
        People you share with can edit and remove this file. Everyone who can open the patient can already see
        it.
      </Text>
      <Loaded from={people} failed="Could not load staff." skeleton={<p role="status">Loading…</p>}>
        {({ assigned, staff }) => (
          <div className="pu-people">
            <h4>Can edit now</h4>
            {assigned.length === 0 && <p>Only the uploader and admins so far.</p>}
            <ul>
              {assigned.map(person => (
                <li key={person.userId}>
                  <span>
                    {person.name} <small>{person.roles?.join(', ')}</small>
                  </span>
                  <Anchor
                    component="button"
                    type="button"
                    size="sm"
                    disabled={busy}
                    aria-label={`Remove ${person.name}`}
                    onClick={() => revoke.run(person)}
                  >
                    Remove
                  </Anchor>
                </li>
              ))}
            </ul>
            <h4>Add people</h4>
            {staff.length === 0 && <p>No one else to add.</p>}
            <Checkbox.Group value={chosen} onChange={setChosen} aria-label="Add people">
              {groupStaffByRole(staff).map(group => (
                <fieldset key={group.role}>
                  <legend>{group.role}</legend>
                  {group.staff.map(({ userId, name }) => (
                    <Checkbox key={userId} size="xs" value={userId} label={name} disabled={busy} />
                  ))}
                </fieldset>
              ))}
            </Checkbox.Group>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}
