/*
 * Collects a name, an e-mail address, a role and an area, and sends them as an invitation. The
 * draft checks the three required fields before `sendMinistryInvite` runs; what that returns is
 * kept in `invited`. Once that is set, a confirmation takes the place of the form, and closing it
 * closes the whole dialog.
 */
import { Button, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { typedList } from '#core/kit/words';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { useGeoScope } from '../../shared/useGeoScope';
import { AreaFields } from './AreaFields';
import { type AreaNames, ROLE_OPTIONS } from './ministryRules';

/**
 * Also the source of the form's type, so a field added here must be handled in
 * `sendMinistryInvite` too.
 */
const EMPTY = { email: '', first_name: '', last_name: '', role: 'Viewer', geoLevel: 'country', geoCodes: '' };
export type MinistryInviteForm = typeof EMPTY;

const MISSING = 'Email, first name and last name are required';

async function sendMinistryInvite(form: MinistryInviteForm) {
  // Both parts are trimmed before they are joined: " Ana " and "Kila " become "Ana Kila".
  const fullName = `${form.first_name.trim()} ${form.last_name.trim()}`.trim();
  // Where no code was typed, the request leaves `geoCodes` out altogether and sends no empty list.
  const geoCodes = typedList(form.geoCodes);
  await surveillanceApiClient.inviteMinistryUser({
    email: form.email,
    fullName,
    roles: [form.role],
    geoLevel: form.geoLevel,
    ...(geoCodes.length > 0 && { geoCodes }),
  });
  // The confirmation is written from this, so it names the person and address that were really
  // sent.
  return { fullName, email: form.email };
}

interface InviteDialogProps {
  names: AreaNames;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Invites somebody by e-mail. What they will see stands above the button that lets them in. */
export function InviteDialog({ names, reload, onClose }: InviteDialogProps) {
  const [invited, setInvited] = useState<{ fullName: string; email: string }>();
  // Somebody without national scope starts at district, because `AreaFields` leaves the country
  // out of the levels it offers them.
  const { isNationalScope } = useGeoScope();
  const draft = useDraft({
    first: { ...EMPTY, geoLevel: isNationalScope ? 'country' : 'district' },
    wrong: MISSING,
    // Each missing field adds its own entry, so all of them are marked at once; an empty object
    // means that nothing is missing.
    check: ({ email, first_name, last_name }) => ({
      ...(email === '' && { email: 'Required' }),
      ...(first_name === '' && { first_name: 'Required' }),
      ...(last_name === '' && { last_name: 'Required' }),
    }),
    save: sendMinistryInvite,
    done: false,
    failed: 'Failed to send invitation',
    reload,
    onDone: setInvited,
  });
  // This return has to stay below the hooks, which React needs to run in the same order on each
  // render.
  if (invited)
    return (
      <Dialog
        title="Invitation sent"
        size={480}
        onClose={onClose}
        foot={<Button onClick={onClose}>Close</Button>}
      >
        <Text role="status">
          <b>{invited.fullName}</b> gets a letter at {invited.email}, with which they set up their account.
        </Text>
      </Dialog>
    );
  return (
    <FormDialog title="Invite somebody" size={640} draft={draft} submit="Send invitation" onClose={onClose}>
      <SimpleGrid cols={2} mb="sm">
        <TextInput label="First name" withAsterisk {...draft.field('first_name')} />
        <TextInput label="Last name" withAsterisk {...draft.field('last_name')} />
        <TextInput label="E-mail" type="email" withAsterisk {...draft.field('email')} />
        <Select label="Role" data={ROLE_OPTIONS} allowDeselect={false} {...draft.field('role')} />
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
