/*
 * Lets the person signed in change the hours of each weekday at which patients can book. The
 * server's answer passes through hoursOf, which fills in all seven days, and useSettingsForm holds
 * the result; each switch or time field changes one day of it. Saving sends the days with the time
 * zone and puts the answer through hoursOf once more.
 */
import { Switch, Text } from '@mantine/core';
import { type Availability, userSettingsService } from '#areas/auth/services/userSettingsService';
import { isRecord } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { useLoaded } from '#ui/data/useLoaded';
import { TimeInput } from '#ui/inputs/TimeInput';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { WEEK } from '../../services/weeklyHours';
import { type ConsultingHours, hoursOf, USUAL_ZONE } from './consultingHours';
import './consulting-hours.css';

interface ConsultingHoursCardProps {
  onBar?: OnBar;
  subtitle?: string;
}

/**
 * Anything but a record counts as a failed load: hoursOf could otherwise turn it into seven closed
 * days, as if the server had said so.
 */
async function load(): Promise<Availability> {
  const answer: unknown = await userSettingsService.getAvailability();
  if (!isRecord(answer)) throw new Error('Failed to load availability.');
  return answer;
}

/** The settings tab with the hours at which patients can book with the person signed in. */
export function ConsultingHoursCard({ onBar, subtitle }: ConsultingHoursCardProps) {
  const loaded = useLoaded({ load });
  // An empty zone falls back too, hence || and not ??. The same zone stands in the text and goes
  // out with each save.
  const timezone = loaded.data?.timezone || USUAL_ZONE;
  const hours = useSettingsForm<ConsultingHours>({
    onBar,
    loaded,
    form: loaded.data && hoursOf(loaded.data),
    // Days that the answer leaves out are taken from those just sent. With no answer at all {}
    // stands in, so a sent Monday of 10:00 to 14:00 stays as it is instead of turning into a
    // closed day.
    save: async days =>
      hoursOf((await userSettingsService.updateAvailability({ days, timezone })) ?? {}, days),
    failed: 'Failed to save availability.',
  });

  if (loaded.loading) return <Text role="status">Loading availability…</Text>;
  const shown = hours.edited;
  return (
    <PageCard title="Consulting hours">
      <Text size="sm" c="dimmed" mb="sm">
        {subtitle ?? `When patients can book with you. All times ${timezone}.`}
      </Text>
      {WEEK.map(day => {
        // Hours that nobody has read are not "Closed".
        if (!shown) return null;
        const { enabled, start, end } = shown[day];
        // The computed key comes last and so replaces one time: 'end' with 18:00 on a day of 09:00
        // to 17:00 gives 09:00 to 18:00, with enabled kept.
        const time = (which: 'start' | 'end', value: string) => (
          <TimeInput
            aria-label={`${capital(day)} ${which}`}
            w={96}
            value={value}
            disabled={hours.locked}
            onChange={event => hours.change({ [day]: { enabled, start, end, [which]: event.target.value } })}
          />
        );
        return (
          <div key={day} className="hours-day">
            <Switch
              label={capital(day)}
              aria-label={`Toggle ${capital(day)}`}
              checked={enabled}
              disabled={hours.locked}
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
      <SettingsOutcome of={hours} failed="Failed to load availability." saved="Availability saved." />
    </PageCard>
  );
}
