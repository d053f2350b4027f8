/*
 * Shows one setting of the facility as a switch and saves it the moment it is flipped; the button
 * in the foot only closes the dialog. The setting is loaded first, and `save` names that load as
 * the one to repeat after a change. While a save runs, the switch shows the value being sent
 * instead of the loaded one and takes no further clicks.
 */
import { Button, Group, Switch, Text } from '@mantine/core';
import { facilitySettingsService } from '#areas/facility/services/facilitySettingsService';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';

/** Which tasks the system makes by itself. */
export function TaskAutomationDialog({ onClose }: { onClose: () => void }) {
  const facilityId = getFacilityId() ?? '';
  const flag = useLoaded({
    choice: [facilityId],
    load: signal => facilitySettingsService.getAutoWardRoundTasks(facilityId, signal),
  });
  // Resolves to the value that was sent, whatever the service answers, because the message in
  // `done` is worded by it.
  const save = useAction(
    (on: boolean) => facilitySettingsService.setAutoWardRoundTasks(facilityId, on).then(() => on),
    {
      reload: flag,
      done: on => (on ? 'Auto ward-round tasks turned on' : 'Auto ward-round tasks turned off'),
      failed: 'Could not update the setting',
    },
  );
  // The new value shows at once; after a failure the old one is back.
  const wanted = save.running?.[0];
  // The switch takes `wanted ?? isOn`, and `||` would not do. While the setting is being turned
  // off, `wanted` is false and has to win over a loaded true; only undefined, when no save runs,
  // lets the loaded value through.
  return (
    <Dialog
      title="Task automation"
      sub="Control which tasks the system creates on its own."
      onClose={onClose}
      foot={<Button onClick={onClose}>Done</Button>}
    >
      <ActionError of={save} />
      <Loaded from={flag} failed="The setting could not be loaded.">
        {isOn => (
          <Group justify="space-between" align="flex-start" wrap="nowrap" gap="lg" mb="lg">
            <div>
              <Text fw={600}>Auto-create daily ward-round tasks</Text>
              <Text size="sm" c="gray.7">
                When ON, every admitted patient gets a daily “Ward Visit” task for their attending doctor.
                When OFF (recommended), you assign round / vitals tasks yourself — nothing appears
                automatically.
              </Text>
            </div>
            <Switch
              aria-label="Auto-create daily ward-round tasks"
              onLabel="On"
              offLabel="Off"
              size="md"
              checked={wanted ?? isOn}
              disabled={save.busy}
              onChange={event => save.run(event.currentTarget.checked)}
            />
          </Group>
        )}
      </Loaded>
    </Dialog>
  );
}
