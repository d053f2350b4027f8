import { Checkbox, Switch, Text } from '@mantine/core';
import { lisAuthService } from '#core/lab/labSignIn';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import {
  type ChannelChoice,
  categoryLabel,
  channelsOf,
  LAB_CHANNELS,
  type NotificationChoices,
} from './settingsRules';
import './settings.css';

/** How the laboratory tells somebody of what concerns them. */
export function LabNotificationsPanel({ onBar }: { onBar?: OnBar }) {
  const loaded = useLoaded({
    load: async () => channelsOf(await lisAuthService.getNotificationPreferences()),
  });
  const form = useSettingsForm<NotificationChoices>({
    onBar,
    loaded,
    form: loaded.data,
    save: async choices => {
      const answer = await lisAuthService.updateNotificationPreferences({ ...choices });
      const kept = channelsOf(answer);
      // An answer that says nothing of them leaves what was sent.
      return Object.values(kept).some(({ enabled }) => enabled) ? kept : choices;
    },
    failed: 'Failed to save preferences.',
  });
  if (loaded.loading) return <Text role="status">Loading notification preferences…</Text>;
  const { edited } = form;
  if (!edited) {
    return (
      <LoadFailed
        error={loaded.error}
        what="Failed to load notification preferences."
        onRetry={loaded.reload}
      />
    );
  }
  const change = (key: string, fields: ChannelChoice) =>
    form.change({ [key]: { ...edited[key], ...fields } });
  return (
    <PageCard title="How you get notified">
      <Text size="sm" c="dimmed" mb="md">
        Turn a channel on, then choose what it alerts you about.
      </Text>
      <Oldness from={loaded} />
      {LAB_CHANNELS.map(({ key, label, categories }) => {
        const choice = edited[key] ?? {};
        return (
          <section key={key} className="lset-channel" aria-label={label}>
            <div>
              <strong>{label}</strong>
              <small>Deliver notifications by {label.toLowerCase()}.</small>
            </div>
            <Switch
              aria-label={label}
              disabled={form.locked}
              checked={choice.enabled === true}
              onChange={event => change(key, { enabled: event.currentTarget.checked })}
            />
            {choice.enabled && (
              <div className="lset-categories">
                {categories.map(category => (
                  <Checkbox
                    key={category}
                    label={categoryLabel(category)}
                    disabled={form.locked}
                    checked={choice[category] === true}
                    onChange={event => change(key, { [category]: event.currentTarget.checked })}
                  />
                ))}
              </div>
            )}
          </section>
        );
      })}
      <SettingsOutcome
        of={form}
        failed="Failed to load notification preferences."
        saved="Notification preferences saved."
      />
    </PageCard>
  );
}
