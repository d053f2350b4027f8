/*
 * Reports in one place how reading and saving a settings form went. Until the form has a saved
 * state, the reader sees either the loading line or the load failure with its retry button; the
 * save error and the success line follow from `outcome` independently of that.
 */
import { Button, Text } from '@mantine/core';
import '../data/data.css';
import { useInSight } from '../data/useInSight';
import type { SettingsForm } from './useSettingsForm';

interface SettingsOutcomeProps {
  of: SettingsForm;
  /** What could not be loaded, as a sentence. */
  failed: string;
  saved: string;
}

/** How loading and saving a settings tab went; stands below its fields. */
export function SettingsOutcome({ of: { saved: known, outcome }, failed, saved }: SettingsOutcomeProps) {
  const { loaded, error, done } = outcome;
  // The key is the save error or the `done` flag. Loading and a failed load leave it false, so
  // they do not count as news here.
  const place = useInSight<HTMLDivElement>(error || done);
  return (
    <div ref={place} className="ui-in-sight">
      {!known && loaded.loading && (
        <Text role="status" size="sm" c="dimmed" mt="sm">
          Loading…
        </Text>
      )}
      {!known && !loaded.loading && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          {failed}{' '}
          <Button variant="subtle" size="compact-sm" loading={loaded.refreshing} onClick={loaded.reload}>
            Try again
          </Button>
        </Text>
      )}
      {error && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          {error}
        </Text>
      )}
      {done && (
        <Text role="status" size="sm" c="green.8" mt="sm">
          {saved}
        </Text>
      )}
    </div>
  );
}
