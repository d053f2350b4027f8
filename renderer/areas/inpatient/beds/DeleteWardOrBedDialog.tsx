/*
 * Deletes a ward or a bed after asking for the user's password. The draft refuses an empty
 * password and then saves through confirmDeletion, which works in a fixed order: turn away an
 * occupied target, check the password, delete. An error thrown at one step keeps the later ones
 * from running.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { postAuthJson } from '#core/session/authCalls';
import { getCurrentUser } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { bedManagementService } from '../services/bedManagementService';

/** What is to be deleted. */
export interface DeletionTarget {
  kind: 'ward' | 'bed';
  id: string;
  /** "Medical Ward", "MW-03". */
  name: string;
  /** Somebody lies there. */
  holdsPatients: boolean;
}

/**
 * Used twice: as the warning in the dialog and as the error when the deletion is tried all the
 * same.
 */
const HELD = {
  ward: 'Cannot delete a ward with occupied beds. Discharge or transfer all patients first.',
  bed: 'Cannot delete an occupied bed. Discharge or transfer the patient first.',
};

/** Signs in beside the session, which goes on: the answer is not used. */
async function checkPassword(password: string): Promise<void> {
  // The password is checked against the account of the current session, so the user types no name.
  // Without an email there is nothing to check against, and the deletion stops before a request is
  // made.
  const email = getCurrentUser()?.email;
  if (!email) throw new Error('Unable to verify identity. Please log out and back in.');
  await postAuthJson('/auth/login', { email, password }).catch(() => {
    throw new Error('Password verification failed. Please enter your current password.');
  });
}

export async function confirmDeletion(target: DeletionTarget, password: string): Promise<void> {
  // The dialog only warns about an occupied target and its form can still be submitted, so the
  // refusal happens here, before the password is sent. The flag is as old as the target that was
  // handed in.
  if (target.holdsPatients) throw new Error(HELD[target.kind]);
  await checkPassword(password);
  // The kind decides which call gets the id, so `kind` and `id` must belong together.
  await (target.kind === 'ward'
    ? bedManagementService.deleteWard(target.id)
    : bedManagementService.delete(target.id));
}

interface DeleteWardOrBedDialogProps {
  target: DeletionTarget;
  reload: () => Promise<void>;
  onClose: () => void;
}

/** Deletes a ward or a bed, once whoever is signed in has typed their password again. */
export function DeleteWardOrBedDialog({ target, reload, onClose }: DeleteWardOrBedDialogProps) {
  const { kind, name, holdsPatients } = target;
  const draft = useDraft({
    first: { password: '' },
    // An empty object means that nothing is wrong; a key names the field that its message belongs
    // to.
    check: ({ password }) => (password ? {} : { password: 'Please enter your password.' }),
    save: ({ password }) => confirmDeletion(target, password),
    reload: { reload },
    done: `${name} was deleted`,
    failed: 'Delete failed',
    onDone: onClose,
  });
  return (
    <FormDialog
      title={kind === 'ward' ? `Delete ${name}?` : `Delete bed ${name}?`}
      draft={draft}
      submit={kind === 'ward' ? 'Delete ward' : 'Delete bed'}
      danger
      onClose={onClose}
    >
      <Alert color="red" icon={<IconAlertTriangle size={18} />} mb="md">
        {holdsPatients
          ? HELD[kind]
          : kind === 'ward'
            ? 'The ward disappears with all its beds. This cannot be undone.'
            : 'Nobody can be admitted to this bed any more. This cannot be undone.'}
      </Alert>
      <PasswordInput
        label="Your password"
        description="Only you can confirm this."
        autoComplete="current-password"
        data-autofocus
        mb="md"
        {...draft.field('password')}
      />
    </FormDialog>
  );
}
