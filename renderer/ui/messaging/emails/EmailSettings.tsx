/*
 * Draws the e-mail switches of one facility from what `useEmailSettings` returns, and sends each
 * click back to that hook. A load error or the waiting state replaces the whole view; after that
 * the master switch, the cards by area and the footer share one set of edited switches. Nothing is
 * sent on a toggle: changes gather until Save, and Discard drops them. The catalog decides which
 * switches exist, while the stored types only say which of them are off.
 */
import { Alert, Button, Switch, Text, Title } from '@mantine/core';
import { IconAlertTriangle, IconLock } from '@tabler/icons-react';
import { SkeletonRows } from '../../data/SkeletonRows';
import { PageCard } from '../../page/PageCard';
import type { EmailCatalogEntry, EmailSettingsCalls } from '../services/emailSettingsService';
import { type EmailGroup, effectiveToggle } from './emailSettingsRules';
import { type EmailSettingsWords, useEmailSettings } from './useEmailSettings';
import '../../settings/settings.css';
import './emails.css';

export interface EmailSettingsProps {
  /** Whose e-mails; give it as `key` too, or one facility's unsaved switches are saved into another. */
  facilityId: string | undefined;
  /**
   * Handed on to the hook, so the same view works with any service that offers these calls.
   */
  service: EmailSettingsCalls;
  /**
   * Picks and orders the entries to show. It may return areas without entries; they are dropped
   * before drawing.
   */
  groupsOf: (catalog: readonly EmailCatalogEntry[]) => EmailGroup[];
  words: EmailSettingsWords & {
    /** Said where the platform's operator has switched the choices off: in bold, and the rest. */
    bypassed: readonly [string, string];
    /** What the master switch does. */
    master: string;
    /** What no switch stops. */
    alwaysSent: readonly string[];
  };
}

/** Which automated e-mails go out: a switch for each kind, and one above them all. */
export function EmailSettings({ facilityId, service, groupsOf, words }: EmailSettingsProps) {
  // One hook owns the switches, the messages and the busy flags, so that the switches and the
  // footer buttons agree about what is unsaved or under way.
  const email = useEmailSettings(facilityId, service, words);
  const { switches, settings, status, dirty, saving, resetting } = email;

  // Asked before the waiting state: without a facility nothing is loaded and `settings` stays
  // undefined, so the other order would show "Loading…" for good instead of the reason.
  if (email.loadError) {
    return (
      <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />}>
        {email.loadError}
      </Alert>
    );
  }
  // Both are needed below: `settings` for the catalog and the platform's flag, `switches` for what
  // is on.
  if (!settings || !switches) {
    return (
      <PageCard>
        <Text role="status" size="sm" mb="md">
          Loading email settings…
        </Text>
        <SkeletonRows />
      </PageCard>
    );
  }
  // `types` keeps its values while the master is off. A kind that was on still shows as on, but
  // dimmed by `data-off` and disabled, and comes back unchanged with the master.
  const { master, types } = switches;
  // An area without entries would leave a card with a title and nothing in it. If the catalog
  // holds two Pharmacy entries and nothing else, one card is drawn.
  const groups = groupsOf(settings.catalog).filter(({ entries }) => entries.length > 0);
  return (
    <div className="email-page">
      {!settings.adminTogglesEnabledAtPlatform && (
        <Alert role="status" color="yellow" icon={<IconAlertTriangle size={18} />}>
          <strong>{words.bypassed[0]}</strong> {words.bypassed[1]}
        </Alert>
      )}
      <PageCard>
        <div className="email-row">
          <div>
            <Title order={3}>Master switch</Title>
            <span>{words.master}</span>
          </div>
          <Switch
            size="md"
            aria-label="Master email toggle"
            checked={master}
            disabled={saving || resetting}
            onChange={email.toggleMaster}
          />
        </div>
      </PageCard>
      <div className="email-groups">
        {groups.map(({ name, entries }) => (
          <PageCard key={name} title={name} flush>
            {entries.map(({ key, label, recipient, description }) => (
              <div key={key} className="email-row" data-off={!master || undefined}>
                <div>
                  <strong>
                    {label} {recipient && <small>→ {recipient}</small>}
                  </strong>
                  {description && <span>{description}</span>}
                </div>
                <Switch
                  aria-label={`Toggle ${label}`}
                  checked={effectiveToggle(types, key)}
                  disabled={!master || saving || resetting}
                  onChange={() => email.toggle(key)}
                />
              </div>
            ))}
          </PageCard>
        ))}
      </div>
      <section className="email-always" aria-label="Always sent">
        <IconLock size={16} aria-hidden="true" />
        <div>
          <strong>Always sent (cannot be disabled):</strong>
          <ul>
            {words.alwaysSent.map(each => (
              <li key={each}>{each}</li>
            ))}
          </ul>
        </div>
      </section>
      <footer className="settings-footer email-footer">
        <span role="status" data-type={status?.type}>
          {status?.text ?? (dirty && 'Unsaved changes')}
        </span>
        <Button variant="subtle" color="gray" disabled={resetting || saving} onClick={email.reset}>
          {resetting ? 'Resetting…' : 'Reset to defaults'}
        </Button>
        <Button variant="default" disabled={!dirty || saving} onClick={email.discard}>
          Discard
        </Button>
        <Button disabled={!dirty || saving} onClick={email.save}>
          {saving ? 'Saving…' : 'Save changes'}
        </Button>
      </footer>
    </div>
  );
}
