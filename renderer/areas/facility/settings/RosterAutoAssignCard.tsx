/*
 * Shows and changes one switch: whether generating a roster also fills its shifts. What is loaded
 * passes through `useEdits`, whose saved state feeds the switch, the hint and the note on where
 * the setting comes from. There is no Save button: a click sends the opposite of the saved state
 * at once, and the switch moves when the server has accepted it.
 */
import { Switch } from '@mantine/core';
import { rosterService } from '#areas/staff/services/rosterService';
import { useLoaded } from '#ui/data/useLoaded';
import { useEdits } from '#ui/settings/useEdits';
import { ConfiguredTag } from './FacilityTimezoneCard';
import { NotLoaded, Setting, useSettingSave } from './Setting';
import { AUTO_ASSIGN_SOURCES } from './settingsRules';

/** Whether a new roster fills itself, or waits for somebody to fill it. */
export function RosterAutoAssignCard({ facilityId }: { facilityId: string }) {
  const loaded = useLoaded({
    choice: [facilityId],
    load: signal => rosterService.getAutoAssign({ facilityId }, signal),
    changes: ['rosters'],
  });
  const { data } = loaded;
  // Undefined until the setting has been loaded. Until then `known` is empty too, and the switch
  // stands at off but disabled, so nobody can toggle a state that is not known.
  const form = useEdits(data && { enabled: data.enabled, source: data.source, configured: data.configured });
  const known = form.saved;
  const save = useSettingSave(
    async (enabled: boolean) => {
      // Checked before the request, so that the person reads the real reason. Nothing has been
      // kept by then, and the switch stays where it was.
      if (!navigator.onLine) throw new Error('You are offline. Changing this needs a connection.');
      await rosterService.setAutoAssign(enabled, facilityId);
      // Only reached once the server has accepted the change. A choice made here is the facility's
      // own whatever held before, so the note below turns to "Set for this facility." without
      // another load.
      form.keep({ enabled, source: 'facility', configured: true });
      return enabled
        ? 'Auto-assign is on. New roster generations will apply standing patterns and run the optimiser.'
        : 'Auto-assign is off. New roster generations leave every slot OPEN — assign each staff member by hand on the roster board.';
    },
    { failed: 'Failed to save the setting' },
  );
  return (
    <Setting
      name="Fill shifts automatically on generate"
      about={
        <>
          <b>Roster auto-assign</b>
          <br />
          How the Roster Board fills a new period. When on, the generator applies the standing patterns first,
          then runs the optimiser on whatever the patterns do not reach. When off, every slot is created OPEN
          and waits for an admin to pick the staff member by hand.
        </>
      }
      hint={
        known ? (
          <>
            {known.enabled ? 'Automatic' : 'Manual'} <ConfiguredTag configured={known.configured} />
          </>
        ) : (
          loaded.loading && 'Loading auto-assign setting…'
        )
      }
      save={save}
      below={
        <>
          {!known && !loaded.loading && (
            <NotLoaded of={loaded}>Could not load the auto-assign setting.</NotLoaded>
          )}
          {known && <p className="fs-note">{AUTO_ASSIGN_SOURCES[known.source]}</p>}
          <p className="fs-note">
            Keep off to require every shift to be assigned by hand. Changes take effect on the next roster
            generation — periods that already exist keep whatever assignments they have.
          </p>
        </>
      }
    >
      <Switch
        aria-label="Toggle roster auto-assign"
        checked={known?.enabled ?? false}
        disabled={!known || save.busy}
        onChange={() => save.run(!known?.enabled)}
      />
    </Setting>
  );
}
