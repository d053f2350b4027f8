/*
 * Shows a table of notification categories against channels and saves it as one matrix. The
 * server's answer is turned into complete rows by `rowsOf`, both on loading and after a save, so
 * the table does not depend on what the answer leaves out. The settings form holds the edited rows
 * and the saving, and `onBar` is passed on to it. A click hands the form one whole changed row,
 * and `SettingsOutcome` reports how loading and saving went.
 */
import { Checkbox, Table, Text, Title } from '@mantine/core';
import { Tag } from '../../badges/Tag';
import { useLoaded } from '../../data/useLoaded';
import {
  getNotificationMatrix,
  type NotificationChannel,
  updateNotificationMatrix,
} from '../../settings/notificationMatrix';
import { SettingsOutcome } from '../../settings/SettingsOutcome';
import type { OnBar } from '../../settings/useSettingsBar';
import { useSettingsForm } from '../../settings/useSettingsForm';
import { CHANNELS, NOTIFICATION_CATEGORIES, type Rows, rowsOf } from './notificationCategories';
import './preferences.css';

/**
 * Throws instead of returning empty rows, so that the failure reaches `loaded` and is told to the
 * person.
 */
async function load(): Promise<Rows> {
  const matrix = await getNotificationMatrix();
  // Shown as "all off", what could not be read would be stored so by the next save.
  if (!matrix.categories) throw new Error('Failed to load notification preferences.');
  // Categories that the answer does not name are off here, as no earlier rows exist to fall back
  // on.
  return rowsOf(matrix);
}

/** The settings tab in which people choose how each kind of notification reaches them. */
export function NotificationPreferencesPanel({ onBar }: { onBar?: OnBar }) {
  const loaded = useLoaded({ load });
  const form = useSettingsForm<Rows>({
    onBar,
    loaded,
    form: loaded.data,
    // The rows just sent are the fallback: a category missing from the answer keeps the choice
    // that was saved instead of turning off.
    save: async rows => rowsOf(await updateNotificationMatrix({ categories: rows }), rows),
    failed: 'Failed to save preferences.',
  });
  // Before the form has any rows, each category is drawn with its boxes unchecked.
  const shown = form.edited ?? rowsOf({});
  const toggle = (category: string, channel: NotificationChannel) => {
    const row = shown[category];
    // The whole row is passed, not the one channel, so the other three stay: from in-app and push
    // on, a click on SMS gives in-app, push and SMS on, e-mail off. The rule for categories that
    // are always on is kept by the disabled boxes, not here.
    if (row) form.change({ [category]: { ...row, [channel]: !row[channel] } });
  };

  // Only the waiting state replaces the table; a failed load still draws it, with the message
  // below.
  if (loaded.loading) return <Text role="status">Loading notification preferences…</Text>;
  return (
    <section className="notify-card" aria-labelledby="notify-title">
      <Title order={3} id="notify-title">
        What you get told, and where
      </Title>
      <Text size="sm" c="dimmed" mb="sm">
        Choose a channel per category. Clinically critical alerts cannot be switched off.
      </Text>
      <Table aria-labelledby="notify-title" className="notify-table">
        <Table.Thead>
          <Table.Tr>
            <Table.Td />
            {CHANNELS.map(({ key, label }) => (
              <Table.Th key={key} scope="col">
                {label}
              </Table.Th>
            ))}
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {NOTIFICATION_CATEGORIES.map(({ key, label, description, alwaysOn = false }) => (
            <Table.Tr key={key} data-critical={alwaysOn || undefined}>
              <Table.Th scope="row">
                <span className="notify-name">
                  {label} {alwaysOn && <Tag color="critical">Always on</Tag>}
                </span>
                <span className="notify-about">{description}</span>
              </Table.Th>
              {CHANNELS.map(channel => (
                <Table.Td key={channel.key}>
                  <Checkbox
                    aria-label={`${label}: ${channel.label}`}
                    checked={shown[key]?.[channel.key] ?? false}
                    disabled={form.locked || (alwaysOn && channel.key !== 'email')}
                    onChange={() => toggle(key, channel.key)}
                  />
                </Table.Td>
              ))}
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
      <SettingsOutcome
        of={form}
        failed="Failed to load notification preferences."
        saved="Notification preferences saved."
      />
    </section>
  );
}
