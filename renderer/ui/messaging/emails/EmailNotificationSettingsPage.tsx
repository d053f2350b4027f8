import { Alert, Button, Switch, Text, Title } from '@mantine/core';
import { IconAlertTriangle, IconLock } from '@tabler/icons-react';
import { getFacilityId } from '#core/session/sessionStore';
import { SkeletonRows } from '../../data/SkeletonRows';
import { PageCard } from '../../page/PageCard';
import { PageHeader } from '../../page/PageHeader';
import { AdminDashboardShell } from '../../shell/AdminDashboardShell';
import type { ScreenProps } from '../../shell/screen';
import { groupsOf, isOn } from './emailSettingsRules';
import { useEmailSettings } from './useEmailSettings';
import '../../settings/settings.css';
import './emails.css';

const ABOUT =
  'Control which automated emails this facility sends. Tier 1 security and life-safety alerts (Welcome, OTP, Password Reset, ICU/Emergency) ignore these settings by design.';
const ALWAYS_SENT = [
  'Welcome, OTP / MFA, Password Reset, Password Changed, PIN Changed',
  'ICU & Emergency capacity alerts',
];

/** A facility's administrators choose which automated e-mails it sends. */
export function EmailNotificationSettingsPage(props: ScreenProps) {
  const facilityId = getFacilityId();
  return (
    <AdminDashboardShell
      {...props}
      activePage="settings"
      breadcrumbItems={['Settings', 'Email Notifications']}
    >
      <PageHeader title="Email Notifications" detail={ABOUT}>
        <Button variant="default" onClick={() => props.onNavigate('settings')}>
          ← Back to Settings
        </Button>
      </PageHeader>
      {/* Another facility's unsaved switches must not be saved into this one. */}
      <Settings key={facilityId} facilityId={facilityId} />
    </AdminDashboardShell>
  );
}

function Settings({ facilityId }: { facilityId: string | undefined }) {
  const email = useEmailSettings(facilityId);
  const { switches, settings, status, dirty, saving, resetting } = email;

  if (email.loadError) {
    return (
      <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />}>
        {email.loadError}
      </Alert>
    );
  }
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
  const { master, types } = switches;
  return (
    <div className="email-page">
      {!settings.adminTogglesEnabledAtPlatform && (
        <Alert role="status" color="yellow" icon={<IconAlertTriangle size={18} />}>
          <strong>Email toggles are currently bypassed at the platform level.</strong> Your saved preferences
          are preserved but not enforced. Contact your Velto operator to re-enable.
        </Alert>
      )}
      <PageCard>
        <div className="email-row" data-off={!master || undefined}>
          <div>
            <Title order={3}>Master switch</Title>
            <span>
              When off, all manageable emails are silenced for this facility. Security and life-safety alerts
              always send.
            </span>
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
        {groupsOf(settings.catalog).map(({ name, entries }) => (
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
                  checked={isOn(types, key)}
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
            {ALWAYS_SENT.map(each => (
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
