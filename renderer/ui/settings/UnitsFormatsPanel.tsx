import { Button, SegmentedControl, Text, Title } from '@mantine/core';
import { useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import {
  CLINICAL_DISPLAY_PREFERENCES,
  getClinicalPreferences,
  updateClinicalPreferences,
  withDefaults,
} from './clinicalPreferences';
import { type OnBar, useSettingsBar } from './useSettingsBar';
import './settings.css';

/** The settings tab in which people choose how clinical values are shown to them. */
export function UnitsFormatsPanel({ onBar }: { onBar?: OnBar }) {
  const loaded = useLoaded({ load: getClinicalPreferences });
  const [stored, setStored] = useState<Fields>();
  const [changes, setChanges] = useState<Record<string, string>>({});
  const [done, setDone] = useState(false);

  const answer = stored ?? loaded.data;
  const saved = withDefaults(answer ?? {});
  const edited = { ...saved, ...changes };
  const dirty = CLINICAL_DISPLAY_PREFERENCES.filter(({ key }) => edited[key] !== saved[key]).length;

  const save = useAction(updateClinicalPreferences, {
    failed: 'Failed to save preferences.',
    onDone: preferences => {
      setStored(preferences);
      setChanges({});
      setDone(true);
    },
  });
  const clearMessage = () => {
    setDone(false);
    save.clearError();
  };
  useSettingsBar(onBar, {
    dirty,
    saving: save.busy,
    save: () => {
      clearMessage();
      return save.run(edited);
    },
    discard: () => {
      setChanges({});
      clearMessage();
    },
  });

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
            // Saving sends all of them: without the stored ones it would undo earlier choices.
            disabled={!answer || save.busy}
            data={choices}
            value={edited[key]}
            onChange={value => setChanges({ ...changes, [key]: value })}
          />
        </div>
      ))}
      <Text size="xs" c="dimmed" mt="sm">
        Written dates are the default because 25/07 and 07/25 are indistinguishable to a reader.
      </Text>
      {!answer && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          Failed to load preferences.{' '}
          <Button variant="subtle" size="compact-sm" loading={loaded.refreshing} onClick={loaded.reload}>
            Try again
          </Button>
        </Text>
      )}
      {save.error && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          {save.error}
        </Text>
      )}
      {done && (
        <Text role="status" size="sm" c="green.8" mt="sm">
          Preferences saved.
        </Text>
      )}
    </section>
  );
}
