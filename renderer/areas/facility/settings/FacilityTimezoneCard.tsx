/*
 * Shows the timezone the facility runs on, whether set for it or taken from elsewhere, and lets
 * the user choose and save another. The loaded answer fills both the hint and the form, but the
 * form starts with a zone just when one is configured. After a save the form's saved zone takes
 * precedence over the loaded answer, so the card shows the new zone at once. Times for the zone in
 * force and for the chosen one are worked out from the same current minute.
 */
import { Button, Select } from '@mantine/core';
import { useMemo } from 'react';
import { rosterService } from '#areas/staff/services/rosterService';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { useEdits } from '#ui/settings/useEdits';
import { NotLoaded, Setting, useSettingSave } from './Setting';
import { COMMON_TIMEZONES, formatZoneNow, otherTimezones, TIMEZONE_SOURCES } from './settingsRules';

export const ConfiguredTag = ({ configured }: { configured: boolean }) => (
  <Tag color={configured ? 'good' : 'neutral'}>{configured ? 'Configured' : 'Not configured'}</Tag>
);

/**
 * The second group is left out when there are no further zones, so that the list shows no empty
 * heading.
 */
const zonesOffered = () => {
  const others = otherTimezones();
  return [
    { group: 'Common', items: [...COMMON_TIMEZONES] },
    ...(others.length > 0 ? [{ group: 'All timezones', items: others }] : []),
  ];
};

/** The clock that shifts and rosters of the facility follow. */
export function FacilityTimezoneCard({ facilityId }: { facilityId: string }) {
  const loaded = useLoaded({
    choice: [facilityId],
    load: signal => rosterService.getFacilityTimezone({ facilityId }, signal),
    changes: ['rosters'],
  });
  const { data, error } = loaded;
  // A zone that is in force without being configured is not offered as the facility's own choice.
  // With { timezone: 'UTC', configured: false } the hint names UTC as "Not configured", while the
  // select stays empty and UTC can still be picked and saved.
  const own = data?.configured ? data.timezone : '';
  // Where it could not be read, choosing one sets it all the same.
  const form = useEdits(data || error ? { zone: own } : undefined);
  useUnsaved(form.dirty > 0);
  const now = useMinute();
  // The list does not depend on props or state, so it is built once and not again with each
  // passing minute.
  const offered = useMemo(zonesOffered, []);
  const save = useSettingSave(
    async (zone: string) => {
      // Stops before the request when the browser reports no connection; the message is shown as
      // the outcome of the save.
      if (!navigator.onLine) throw new Error('You are offline. Changing the timezone needs a connection.');
      await rosterService.setFacilityTimezone(zone, facilityId);
      // The chosen zone is already the edited value, so marking it as saved is enough to end the
      // unsaved state and disable the button.
      form.keep({ zone });
      return `Timezone set to ${zone}. New and rescheduled tasks use it from now on.`;
    },
    { failed: 'Failed to save the timezone' },
  );
  const saved = form.saved?.zone;
  // An empty saved zone falls back to the loaded answer, which may be undefined after a failed
  // load. Once "Africa/Lagos" is saved, it is shown as configured by the facility even if the
  // first load never answered.
  const inForce = saved ? { timezone: saved, source: 'facility', configured: true } : data;
  const nowThere = formatZoneNow(inForce?.timezone ?? '', now);
  // Empty while nothing is chosen. The select is then given null, and the save button stays
  // disabled.
  const chosen = form.edited?.zone ?? '';
  const nowChosen = formatZoneNow(chosen, now);
  return (
    <Setting
      name="Facility timezone"
      about="The clock this facility runs on. Task shifts (Morning 06–14, Afternoon 14–22, Night 22–06) and roster times follow it for every user, whatever timezone their own computer is in."
      hint={
        inForce ? (
          <>
            {inForce.timezone} <ConfiguredTag configured={inForce.configured} />
          </>
        ) : (
          loaded.loading && 'Loading timezone…'
        )
      }
      save={save}
      below={
        <>
          {!data && error !== null && !loaded.loading && (
            <NotLoaded of={loaded}>Could not load the facility timezone.</NotLoaded>
          )}
          {inForce && (
            <p className="fs-note">
              {TIMEZONE_SOURCES[inForce.source]}
              {nowThere && ` Now there: ${nowThere}.`}
            </p>
          )}
          {/* The cards below stay where they are when that line comes. */}
          {!inForce && loaded.loading && <p className="fs-note">&nbsp;</p>}
          <p className="fs-note">
            {nowChosen && `Time there now: ${nowChosen}. `}
            Choose where the hospital is, not where you are testing from. Changing it affects new and
            rescheduled tasks; tasks that already exist keep their shift until the server's restamp migration
            is run.
          </p>
        </>
      }
    >
      <Select
        aria-label="Timezone"
        placeholder="Select a timezone…"
        w={200}
        searchable
        allowDeselect={false}
        data={offered}
        disabled={!form.edited || save.busy}
        value={chosen || null}
        onChange={zone => {
          // Mantine's select may report null, whereas the form keeps the zone as a string.
          form.change({ zone: zone ?? '' });
          save.clear();
        }}
      />
      <Button
        size="xs"
        variant="default"
        disabled={!chosen || chosen === saved || save.busy}
        onClick={() => save.run(chosen)}
      >
        {save.busy ? 'Saving…' : 'Save timezone'}
      </Button>
    </Setting>
  );
}
