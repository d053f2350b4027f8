import { Select, SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { PhoneField } from '#areas/auth/shared/accountPieces';
import { asText } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { LoadFailed } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { IssuedPassword } from '#ui/dialogs/TemporaryPasswordDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { PhotoField } from '#ui/inputs/PhotoField';
import { type LabStaffMember, labStaffService } from '../services/labStaffService';
import {
  changesOf,
  checkStaff,
  formOf,
  fullNameOf,
  invitationOf,
  invitedId,
  joinPhone,
  roleChoices,
  roleLabel,
  type StaffForm,
} from './staffRules';

interface StaffDialogProps {
  /** Who is edited; without somebody a new member is invited. */
  member?: LabStaffMember;
  /** Those that may be given. */
  roles: LoadedState<unknown[]>;
  departments: { value: string; label: string }[];
  /** With which a new number begins. */
  dialCode: string;
  staff: { reload: () => Promise<void> };
  onPassword: (issued: IssuedPassword) => void;
  onClose: () => void;
}

/** What somebody has stays in sight, also where it is none of the choices or they could not be loaded. */
const withOwn = (choices: { value: string; label: string }[], value: string, label: string) =>
  value && !choices.some(each => each.value === value)
    ? [{ value, label: label || value }, ...choices]
    : choices;

interface Saved {
  firstName: string;
  name: string;
  /** The new member's, where the server made one. */
  password?: string;
}

/** The account stands whatever becomes of its picture; the failure is told beside the success. */
async function sendPhoto(id: string, file: File | null, what: string): Promise<void> {
  if (!file || !id) return;
  try {
    await labStaffService.uploadAvatar(id, file);
  } catch (error) {
    Toast.error(`${what}, but photo upload failed: ${apiErrorMessage(error, 'error')}`, 8000);
  }
}

/** Invites somebody to the laboratory, or changes what is known of them. */
export function StaffDialog({ member, roles, departments, dialCode, staff, ...props }: StaffDialogProps) {
  const { onPassword, onClose } = props;
  const [photo, setPhoto] = useState<File | null>(null);

  const save = async (form: StaffForm, before = formOf(member)): Promise<Saved> => {
    const saved = { firstName: form.firstName.trim(), name: fullNameOf(form) };
    if (member) {
      const changes = changesOf(before, form);
      if (Object.keys(changes).length > 0) await labStaffService.update(member._id, changes);
      await sendPhoto(member._id, photo, 'Saved');
      return saved;
    }
    const answer = await labStaffService.invite(invitationOf(form));
    await sendPhoto(invitedId(answer), photo, 'Staff added');
    return { ...saved, password: asText(answer.temporaryPassword) };
  };
  const draft = useDraft<StaffForm, Saved>({
    first: member ? formOf(member) : { ...formOf(), countryCode: dialCode },
    check: checkStaff(!member),
    meanwhile: member && {
      read: async () => {
        const now = await labStaffService.list({ limit: 500, status: 'all' });
        return formOf(now.find(each => each._id === member._id) ?? member);
      },
      parts: [
        { label: 'Role', fields: ['role'], text: ({ role }) => roleLabel(role) },
        {
          label: 'Department',
          fields: ['departmentId'],
          text: ({ departmentId }) => departments.find(({ value }) => value === departmentId)?.label ?? '',
        },
        { label: 'Phone', fields: ['countryCode', 'phoneNumber'], text: form => joinPhone(form) ?? '' },
      ],
      onlyClashes: true,
    },
    save,
    reload: staff,
    done: ({ firstName }) => (member ? `${firstName} updated.` : 'Staff member added.'),
    failed: 'Save failed.',
    onDone: ({ name, password }) => {
      onClose();
      if (password) onPassword({ name, password });
    },
  });
  const { values } = draft;
  const own = { role: member?.role ?? '', department: member?.departmentId ?? '' };
  return (
    <FormDialog
      title={member ? 'Edit staff member' : 'Add staff member'}
      sub={member && [fullNameOf(member), member.email].filter(Boolean).join(' · ')}
      size={640}
      draft={draft}
      submit={member ? 'Save changes' : 'Send invitation'}
      onClose={onClose}
    >
      {Boolean(roles.error) && !roles.data && (
        <LoadFailed
          error={roles.error}
          what="The roles could not be loaded."
          onRetry={roles.reload}
          busy={roles.refreshing}
        />
      )}
      <PhotoField
        name={fullNameOf(values) || values.email}
        stored={member?.avatarUrl}
        photo={photo}
        onPhoto={setPhoto}
      />
      <SimpleGrid cols={2} spacing="sm">
        <TextInput label="First name" withAsterisk data-autofocus {...draft.field('firstName')} />
        <TextInput label="Last name" {...draft.field('lastName')} />
        {!member && (
          <>
            <TextInput label="Email" type="email" withAsterisk {...draft.field('email')} />
            <TextInput
              label="Username"
              placeholder="Made from the email address"
              autoComplete="off"
              {...draft.field('username')}
            />
          </>
        )}
        <Select
          label="Role"
          withAsterisk
          placeholder="Choose a role"
          data={withOwn(roleChoices(roles.data ?? []), own.role, roleLabel(own.role))}
          {...draft.field('role')}
        />
        <Select
          label="Department"
          placeholder="None"
          clearable
          data={withOwn(departments, own.department, member?.departmentName ?? '')}
          {...draft.field('departmentId')}
          value={values.departmentId || null}
        />
        <PhoneField
          label="Phone"
          dialCode={values.countryCode}
          number={values.phoneNumber}
          onDialCode={countryCode => draft.change({ countryCode })}
          onNumber={phoneNumber => draft.change({ phoneNumber })}
        />
      </SimpleGrid>
    </FormDialog>
  );
}
