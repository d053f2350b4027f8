/*
 * Edits the facility's name in a small form of its own. The typed text lives in useEdits until it
 * is submitted; the save then trims it, sends it, and brings the session and the form into line
 * with what was stored.
 */
import { Button, TextInput } from '@mantine/core';
import { setFacilityName } from '#core/session/sessionStore';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { useEdits } from '#ui/settings/useEdits';
import { facilitySettingsService } from '../services/facilitySettingsService';
import { Setting, useSettingSave } from './Setting';

interface FacilityNameSettingProps {
  facilityId: string;
  /** Missing until it is known: what nobody has read is not written over. */
  name: string | undefined;
}

export function FacilityNameSetting({ facilityId, name }: FacilityNameSettingProps) {
  // An undefined name gives the form nothing to edit, which keeps the input disabled. An empty
  // string would be a known name and could be edited.
  const form = useEdits(name === undefined ? undefined : { name });
  useUnsaved(form.dirty > 0);
  const save = useSettingSave(
    async (typed: string) => {
      // Trimmed before the check, so a name of spaces alone is refused without a request.
      const name = typed.trim();
      if (!name) throw new Error('Facility name is required');
      await facilitySettingsService.rename(facilityId, name);
      // Comes after the request, so a refused rename leaves the session's name as it was.
      setFacilityName(name);
      // Both calls are needed for the trimmed text: after " North Clinic " the field shows "North
      // Clinic", and the saved value equals it, so nothing counts as unsaved.
      form.change({ name });
      form.keep({ name });
      return 'Facility name updated';
    },
    { failed: 'Failed to update facility name' },
  );
  return (
    <Setting name="Facility name" hint="On every paper that leaves the facility" save={save}>
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          if (form.dirty && form.edited) void save.run(form.edited.name);
        }}
      >
        <TextInput
          aria-label="Facility name"
          w={224}
          disabled={!form.edited || save.busy}
          value={form.edited?.name ?? ''}
          onChange={event => {
            form.change({ name: event.currentTarget.value });
            save.clear();
          }}
        />
        <Button type="submit" size="xs" variant="default" disabled={!form.dirty} loading={save.busy}>
          Save
        </Button>
      </form>
    </Setting>
  );
}
