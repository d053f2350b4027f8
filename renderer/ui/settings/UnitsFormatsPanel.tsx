/*
 * Loads a person's display preferences, lays them over the defaults and shows one row of choices
 * for each entry of `CLINICAL_DISPLAY_PREFERENCES`. A choice becomes an edit in `useSettingsForm`,
 * which publishes it to the footer through `onBar` and sends the whole form on saving.
 */
import { SegmentedControl, Text, Title } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import {
  CLINICAL_DISPLAY_PREFERENCES,
  getClinicalPreferences,
  updateClinicalPreferences,
  withDefaults,
} from './clinicalPreferences';
import { SettingsOutcome } from './SettingsOutcome';
import type { OnBar } from './useSettingsBar';
import { useSettingsForm } from './useSettingsForm';
import './settings.css';

/** The settings tab in which people choose how clinical values are shown to them. */
export function UnitsFormatsPanel({ onBar }: { onBar?: OnBar }) {
  const loaded = useLoaded({ load: getClinicalPreferences });
  const form = useSettingsForm({
    onBar,
    loaded,
    form: loaded.data && withDefaults(loaded.data),
    // The answer may lack keys, so it gets the defaults too; the form kept as saved then has a
    // value for each row.
    save: async preferences => withDefaults(await updateClinicalPreferences(preferences)),
    failed: 'Failed to save preferences.',
  });
  // Without a loaded form the rows still need values. They show the defaults, such as 'metric' and
  // 'C', but `form.locked` disables them, so these cannot be taken for a choice and saved.
  const shown = form.edited ?? withDefaults({});

  // Stands below the hooks, because React needs the same hooks in each render.
  if (loaded.loading) return <Text role="status">Loading preferences…</Text>;
  return (
    <section className="units-card" aria-labelledby="units-title">
      <Title order={3} id="units-title">
        Units & formats
      </Title>
      <Text size="sm" c="dimmed" mb="sm">
        Applies to how values are shown to you. Stored values never change.
      </Text>
      {CLINICAL_DISPLAY_PREFERENCES.map(({ key, label, choices }) => (
        <div key={key} className="units-row">
          <Text size="sm" fw={500}>
            {label}
          </Text>
          <SegmentedControl
            aria-label={label}
            miw={220}
            disabled={form.locked}
            data={choices}
            value={shown[key]}
            onChange={value => form.change({ [key]: value })}
          />
        </div>
      ))}
      <Text size="xs" c="dimmed" mt="sm">
        Written dates are the default because 25/07 and 07/25 are indistinguishable to a reader.
      </Text>
      <SettingsOutcome of={form} failed="Failed to load preferences." saved="Preferences saved." />
    </section>
  );
}
