/*
 * Asks which pharmacy or laboratory to link and for the email and password of an account there,
 * then hands both to the link function it was given. useDraft holds the typed values, checks them,
 * runs the save and closes the dialog when it succeeds. The list comes from the caller as a loaded
 * state, so the dialog can show its loading, failure and emptiness itself. The party that is
 * linked now is left out of the choices.
 */
import { Select, Text, TextInput } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import type { LaboratoryRef, PartnerAccount } from '../services/facilitySettingsService';

/** What is to be linked: a pharmacy or a laboratory. */
export interface FacilityLinkTarget extends LaboratoryRef {
  kind: 'pharmacy' | 'laboratory';
}

interface LinkPartnerDialogProps {
  kind: FacilityLinkTarget['kind'];
  /** Those that can be linked. */
  offered: LoadedState<LaboratoryRef[]>;
  /** The one that is linked now. */
  linked?: LaboratoryRef;
  /**
   * Must reject when linking fails: the dialog closes after a save that resolves, so a swallowed
   * error would look like success.
   */
  link: (target: FacilityLinkTarget, account: PartnerAccount) => Promise<unknown>;
  onClose: () => void;
}

/** Another party is linked with the word of somebody who signs in there. */
export function LinkPartnerDialog({ kind, offered, linked, link, onClose }: LinkPartnerDialogProps) {
  // Empty until the list has loaded, so a save attempted before that finds no target and is
  // refused.
  const list = offered.data ?? [];
  const draft = useDraft({
    first: { id: '', email: '', password: '' },
    // Adds a key just for what is wrong; an empty object means the draft may be saved. The message
    // about the account goes to one field: to the email if that is blank, otherwise to the
    // password. With both missing, the email alone is marked.
    check: ({ id, email, password }) => ({
      ...(!id && { id: `Choose the ${kind}.` }),
      ...((!email.trim() || !password) && {
        [email.trim() ? 'password' : 'email']: 'Email and password are required.',
      }),
    }),
    wrong: '',
    save: async ({ id, email, password }) => {
      // The draft keeps the id alone. The name is taken from the list here because the caller
      // shows it as soon as the link is made.
      const target = list.find(each => each.id === id);
      if (!target) throw new Error(`Choose the ${kind}.`);
      // Spaces around the email are dropped, but the password is passed on exactly as typed, since
      // spaces may be part of it.
      await link({ kind, ...target }, { email: email.trim(), password });
    },
    failed: kind === 'pharmacy' ? 'Failed to link pharmacy.' : 'Failed to link laboratory.',
    done: false,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={kind === 'pharmacy' ? 'Link a pharmacy' : 'Choose the default laboratory'}
      sub={linked && `Takes the place of ${linked.name}`}
      draft={draft}
      submit={kind === 'pharmacy' ? 'Link pharmacy' : 'Link laboratory'}
      onClose={onClose}
    >
      <Loaded
        from={offered}
        failed={
          kind === 'pharmacy'
            ? 'The pharmacies could not be loaded.'
            : 'The laboratories could not be loaded.'
        }
        empty={kind === 'pharmacy' ? 'There is no pharmacy to link' : 'There is no laboratory to link'}
      >
        {rows => (
          <Select
            label={kind === 'pharmacy' ? 'Pharmacy' : 'Laboratory'}
            withAsterisk
            searchable
            mb="md"
            data={rows
              .filter(({ id }) => id !== linked?.id)
              .map(({ id, name }) => ({ value: id, label: name }))}
            {...draft.field('id')}
            value={draft.values.id || null}
          />
        )}
      </Loaded>
      <Text size="sm" c="gray.7" mb="sm">
        Somebody who administers the {kind} confirms the link with their own account there. The password is
        not kept.
      </Text>
      <TextInput
        label="Email"
        type="email"
        withAsterisk
        autoComplete="off"
        mb="md"
        {...draft.field('email')}
      />
      <PasswordInput
        label="Password"
        withAsterisk
        autoComplete="new-password"
        mb="md"
        {...draft.field('password')}
      />
    </FormDialog>
  );
}
