/*
 * Draws the switch for either birth or death management, with the texts, request, storage key and
 * event of each taken from one table. Switching off is confirmed first; switching on is not. The
 * switch moves at once, and the save then stores the choice on the server, writes it to the
 * session keys of this computer and raises an event for the open window. A failed save puts the
 * switch back.
 */
import { Switch } from '@mantine/core';
import { raise } from '#core/events/windowEvents';
import { type SessionKey, writeKey } from '#core/session/sessionKeys';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { useEdits } from '#ui/settings/useEdits';
import { facilitySettingsService } from '../services/facilitySettingsService';
import { Setting, useSettingSave } from './Setting';

interface Management {
  name: string;
  hint: string;
  /** What goes from the menus of all staff when it is switched off. */
  goes: string;
  /** What somebody may be in the middle of. */
  entry: string;
  /**
   * Called as a property of this table's entry and not of the service, so the function must not
   * depend on `this` being the service.
   */
  save: (facilityId: string, enabled: boolean) => Promise<unknown>;
  key: SessionKey;
  event: 'velto:birth-management-changed' | 'velto:death-management-changed';
  done: (enabled: boolean) => string;
  failed: string;
}

/**
 * Checked with satisfies instead of a type annotation, so the keys stay the literal "births" and
 * "deaths" and the `of` prop accepts nothing else.
 */
const MANAGED = {
  births: {
    name: 'Birth management',
    hint: 'Births, children and their vaccines, for all staff',
    goes: 'Births, children and their vaccines',
    entry: 'a birth',
    save: facilitySettingsService.setBirthManagement,
    key: 'velto_birth_management',
    event: 'velto:birth-management-changed',
    done: enabled => (enabled ? 'Birth management enabled' : 'Birth management disabled'),
    failed: 'Failed to update birth management',
  },
  deaths: {
    name: 'Death management',
    hint: 'Deaths, certificates and the morgue, for all staff',
    goes: 'Deaths, certificates and the morgue',
    entry: 'a death',
    save: facilitySettingsService.setDeathManagement,
    key: 'velto_death_management',
    event: 'velto:death-management-changed',
    done: enabled => (enabled ? 'Death management enabled' : 'Death management disabled'),
    failed: 'Failed to update death management',
  },
} satisfies Record<string, Management>;

/** The dashboards of this computer that keep what they know of the facility. */
const SCOPES = ['admin', 'doctor', 'nurse'];

interface ManagementSettingProps {
  of: keyof typeof MANAGED;
  facilityId: string;
  enabled: boolean | undefined;
}

/** Whether the facility registers births, or deaths. */
export function ManagementSetting({ of, facilityId, enabled }: ManagementSettingProps) {
  // Typed as Management so that the two entries are handled alike, without the literal types of
  // either one.
  const { name, hint, goes, entry, ...managed }: Management = MANAGED[of];
  const prompt = usePrompt();
  // While the record is not known there is nothing to edit: the switch shows as off but is
  // disabled, so that state cannot be saved by mistake.
  const form = useEdits(enabled === undefined ? undefined : { enabled });
  const save = useSettingSave(
    async (next: boolean) => {
      await managed.save(facilityId, next);
      form.keep({ enabled: next });
      // Stored as the text "true" or "false", once for each dashboard. This comes after the
      // request, so a refused change is not remembered, and before the event, so a listener that
      // reads the key finds the new value.
      for (const scope of SCOPES) writeKey(managed.key, String(next), scope);
      raise(managed.event, { enabled: next });
      return managed.done(next);
    },
    { failed: managed.failed, onFailed: form.discard },
  );
  const change = async (next: boolean) => {
    // The prompt is skipped when next is true, because the test stops at the first true operand.
    // If the user declines, the form has not been touched and the switch stays on.
    const isAgreed =
      next ||
      (await prompt.confirm({
        title: `Switch off ${name.toLowerCase()}?`,
        message: `${goes} go from the menus of all staff, on every computer. Whoever is registering ${entry} now can finish it. No record is deleted.`,
        confirmLabel: 'Switch off',
        danger: true,
      }));
    if (!isAgreed) return;
    // Moves the switch before the request is answered. The save marks the value as kept on
    // success, and onFailed discards it otherwise.
    form.change({ enabled: next });
    await save.run(next);
  };
  return (
    <Setting name={name} hint={hint} save={save}>
      <Switch
        aria-label={name}
        checked={form.edited?.enabled ?? false}
        disabled={!form.edited || save.busy}
        onChange={event => void change(event.currentTarget.checked)}
      />
    </Setting>
  );
}
