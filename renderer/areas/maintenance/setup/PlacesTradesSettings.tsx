/*
 * Edits the workshop's own places and its trades, and shows the facility's wards and departments
 * beside them for reading only. The form is filled from the settings in the start context; a save
 * sends what differs, marks the "places" setup step as done and reloads the boot data.
 */
import { TagsInput } from '@mantine/core';
import { useContext } from 'react';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import { changedFields } from '#ui/settings/useEdits';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { maintenanceService } from '../services/maintenanceService';
import { MaintenanceStart, useWorkshop } from '../shared/workshop';
import '../maintenance.css';

interface Lists {
  locations: string[];
  trades: string[];
}

/** What the workshop looks after, and by which kinds of work it sorts. */
export function PlacesTradesSettings({ onBar }: { onBar: OnBar }) {
  // The `!` makes the context a precondition: this has to be rendered below its provider.
  const start = useContext(MaintenanceStart)!;
  const { places, reloadBoot } = useWorkshop();
  // Undefined until the settings have arrived, which leaves the form without values as well.
  const settings = start.data?.settings;
  const form = useSettingsForm({
    onBar,
    loaded: start,
    form: settings && ({ locations: settings.locations, trades: settings.trades } as Lists),
    save: async (edited: Lists) => {
      // Compares with what was last saved, so a list nobody touched is not written back over
      // someone else's change. If only the trades were edited, the request holds `trades` and
      // `markDone`, and no `locations`.
      const changed = changedFields(form.saved ?? edited, edited);
      await maintenanceService.updateSettings({
        ...Object.fromEntries(changed.map(name => [name, edited[name]])),
        markDone: ['places'],
      });
      // The places and setup steps that other screens use come from the boot data, so they would
      // stay as they were without this.
      await reloadBoot();
      return edited;
    },
    failed: 'The places could not be saved.',
  });
  const outcome = (
    <SettingsOutcome of={form} failed="The settings could not be loaded." saved="Changes saved." />
  );
  // Before there is anything to edit, the outcome stands alone, so that a failed load has a place
  // to be told. Later the same element sits below the cards.
  if (!form.edited) return outcome;
  // These names are not part of the form and so are never sent with a save.
  const own = [...places.wards, ...places.departments];
  return (
    <div className="mt-side">
      <PageCard title="Wards and departments">
        <p className="mt-quiet">
          These come from the facility's own lists, so requests and reports use the same names. Change them in
          Beds and Wards, and Departments.
        </p>
        <div className="mt-chips">
          {own.map(name => (
            <Tag key={name} color="gray">
              {name}
            </Tag>
          ))}
          {own.length === 0 && 'No wards or departments yet.'}
        </div>
      </PageCard>
      <PageCard title="Other places">
        <TagsInput
          label="Plant rooms, grounds, staff housing and anything else maintenance looks after."
          placeholder="Add a place"
          splitChars={[]}
          disabled={form.locked}
          value={form.edited.locations}
          onChange={locations => form.change({ locations })}
        />
      </PageCard>
      <PageCard title="Trades">
        <TagsInput
          label="Used to sort requests and jobs, and in the monthly report."
          placeholder="Add a trade"
          splitChars={[]}
          disabled={form.locked}
          value={form.edited.trades}
          onChange={trades => form.change({ trades })}
        />
      </PageCard>
      {outcome}
    </div>
  );
}
