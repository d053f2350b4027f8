/*
 * Edits the role, department and area of one person. `formOf` turns the user into form values, the
 * draft holds them while they are edited, and `saveMinistryUserEdit` turns them back into a
 * request. The draft is also given a way to read the person afresh, so that changes made in the
 * meantime can be compared by part.
 */
import { Select, SimpleGrid, TextInput } from '@mantine/core';
import { typedList } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type MinistryUser, normalizeMinistryUser } from '../../services/ministryUser';
import { recordInList } from '../../services/recordInList';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { AreaFields } from './AreaFields';
import { type AreaNames, ROLE_OPTIONS, whoIs, withStored } from './ministryRules';

interface EditUserDialogProps {
  user: MinistryUser;
  names: AreaNames;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export interface MinistryUserEditForm {
  role: string;
  dept: string;
  geoLevel: string;
  geoCodes: string;
}

/**
 * The codes become one text for the input, so D01 and D02 read "D01, D02"; saving splits it again
 * with `typedList`. An empty role starts as Viewer and an empty level as country.
 */
const formOf = ({ role, dept, geoLevel, geoCodes }: MinistryUser): MinistryUserEditForm => ({
  role: role || 'Viewer',
  // The list's word for "none" is no department.
  dept: dept === 'N/A' ? '' : dept,
  geoLevel: geoLevel || 'country',
  geoCodes: geoCodes.join(', '),
});

/**
 * All the form's fields go out with each save, touched or not, so stale values would overwrite
 * newer ones. The single role is sent as a list of one.
 */
const saveMinistryUserEdit = (id: string, { role, dept, geoLevel, geoCodes }: MinistryUserEditForm) =>
  surveillanceApiClient.updateMinistryUser(id, {
    roles: [role],
    department: dept,
    geoLevel,
    geoCodes: typedList(geoCodes),
  });

/**
 * The e-mail narrows the search and the id names the person wanted. An offline copy is refused,
 * since it could not show what a colleague has just changed.
 */
const userNow = ({ id, email }: MinistryUser) =>
  recordInList(
    id,
    paging => surveillanceApiClient.listMinistryUsers({ search: email, ...paging }, { noOffline: true }),
    normalizeMinistryUser,
    'users',
  );

/** What somebody of the authority may do, and how much they see. */
export function EditUserDialog({ user, names, reload, onClose }: EditUserDialogProps) {
  const draft = useDraft({
    first: formOf(user),
    save: form => saveMinistryUserEdit(user.id, form),
    // A department entered here must not open the country again that a colleague has narrowed.
    meanwhile: {
      read: async () => {
        const now = await userNow(user);
        // Somebody who is no longer found is passed on as missing, because `formOf` cannot read a
        // user that is not there.
        return now && formOf(now);
      },
      parts: [
        { label: 'Department', fields: ['dept'] },
        { label: 'Area', fields: ['geoLevel', 'geoCodes'] },
      ],
    },
    done: 'User updated successfully',
    failed: 'Update failed',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title={whoIs(user)} sub={user.email} size={640} draft={draft} submit="Save" onClose={onClose}>
      <SimpleGrid cols={2} mb="sm">
        <Select
          label="Role"
          data={withStored(ROLE_OPTIONS, draft.values.role)}
          allowDeselect={false}
          {...draft.field('role')}
        />
        <TextInput label="Department" {...draft.field('dept')} />
      </SimpleGrid>
      <AreaFields
        geoLevel={draft.values.geoLevel}
        geoCodes={draft.values.geoCodes}
        names={names}
        onChange={draft.change}
      />
    </FormDialog>
  );
}
