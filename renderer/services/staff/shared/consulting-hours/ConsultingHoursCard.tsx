/*
 * Shows the weekly consulting hours, lets them be edited and saves them. `useLoaded` reads the
 * availability, `hoursOf` turns it into hours by day, and `useEdits` holds the changes until they
 * are kept or discarded. Saving and discarding are not buttons of this card: they are handed to
 * the settings bar through `useSettingsBar`. A failed read leaves the days visible but locked,
 * with a way to try again.
 */
import { Button, Switch, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { type Availability, userSettingsService } from '#auth/services/userSettingsService';
import { isRecord } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { useEdits } from '#ui/settings/useEdits';
import { type OnBar, useSettingsBar } from '#ui/settings/useSettingsBar';
import { type ConsultingHours, hoursOf, USUAL_ZONE, WEEK } from './consultingHours';
import './consulting-hours.css';

interface ConsultingHoursCardProps {
  onBar?: OnBar;
  subtitle?: string;
}

async function load(): Promise<Availability> {
  const answer: unknown = await userSettingsService.getAvailability();
  // An answer that isn't a record counts as a failed read; otherwise it would pass for a week to
  // be edited.
  if (!isRecord(answer)) throw new Error('Failed to load availability.');
  return answer;
}

const named = (day: string) => day.charAt(0).toUpperCase() + day.slice(1);

/** The settings tab with the hours at which patients can book with the person signed in. */
export function ConsultingHoursCard({ onBar, subtitle }: ConsultingHoursCardProps) {
  const loaded = useLoaded({ load });
  // Before there is data, undefined goes in rather than an empty week, which could be taken for
  // the server's hours.
  const hours = useEdits<ConsultingHours>(loaded.data && hoursOf(loaded.data));
  const [done, setDone] = useState(false);
  // An empty zone falls back too, because of `||`. The same value is shown in the subtitle and
  // sent with each save.
  const timezone = loaded.data?.timezone || USUAL_ZONE;

  // A null or undefined answer is replaced by an empty record, and the days just sent go to
  // `hoursOf` beside it.
  const save = useAction(
    async (days: ConsultingHours) =>
      hoursOf((await userSettingsService.updateAvailability({ days, timezone })) ?? {}, days),
    {
      failed: 'Failed to save availability.',
      onDone: stored => {
        // What is kept comes from the server's answer, so the card goes on from the stored hours
        // and not from what was typed.
        hours.keep(stored);
        setDone(true);
      },
    },
  );
  const clearMessage = () => {
    setDone(false);
    save.clearError();
  };
  useSettingsBar(onBar, {
    dirty: hours.dirty,
    saving: save.busy,
    save: () => {
      // Cleared first, so that an earlier "saved" or error doesn't stand beside the new attempt.
      // Without edited hours nothing is sent.
      clearMessage();
      if (hours.edited) return save.run(hours.edited);
    },
    discard: () => {
      hours.discard();
      clearMessage();
    },
  });

  if (loaded.loading) return <Text role="status">Loading availability…</Text>;
  // Days that were never read can be looked at, but not saved over those that the server has.
  const shown = hours.edited ?? hoursOf({});
  // Also locked during a save, since its answer replaces the hours and would take changes made
  // meanwhile with it.
  const locked = !hours.edited || save.busy;
  return (
    <PageCard title="Consulting hours">
      <Text size="sm" c="dimmed" mb="sm">
        {subtitle ?? `When patients can book with you. All times ${timezone}.`}
      </Text>
      {WEEK.map(day => {
        // `shown` needs an entry for each day of `WEEK`, also when it comes from `hoursOf({})`, or
        // this line throws.
        const { enabled, start, end } = shown[day];
        // A change carries the whole day, with the edited end written last. On a day from 08:00 to
        // 16:00, typing 09:00 as start passes on `enabled`, 09:00 and 16:00.
        const time = (which: 'start' | 'end', value: string) => (
          <TextInput
            type="time"
            aria-label={`${named(day)} ${which}`}
            value={value}
            disabled={locked}
            onChange={event =>
              hours.change({ [day]: { enabled, start, end, [which]: event.currentTarget.value } })
            }
          />
        );
        return (
          <div key={day} className="hours-day">
            <Switch
              label={named(day)}
              aria-label={`Toggle ${named(day)}`}
              checked={enabled}
              disabled={locked}
              onChange={event =>
                hours.change({ [day]: { start, end, enabled: event.currentTarget.checked } })
              }
            />
            {enabled ? (
              <span className="hours-times">
                {time('start', start)}
                <span>to</span>
                {time('end', end)}
              </span>
            ) : (
              <Text size="sm" c="dimmed">
                Closed
              </Text>
            )}
          </div>
        );
      })}
      {!loaded.data && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          Failed to load availability.{' '}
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
          Availability saved.
        </Text>
      )}
    </PageCard>
  );
}
