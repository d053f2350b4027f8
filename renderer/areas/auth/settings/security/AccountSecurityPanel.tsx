/*
 * Shows the security settings of the account and stores each switch as soon as it is flipped.
 * Loaded settings are the base; `flipped` lies over them, so a switch moves at once and goes back
 * if the server refuses. `switchOf` and `reasonOf` join this state to a row by the name of its
 * setting. The password and session cards load and save on their own, so they stay usable when the
 * settings cannot be read.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type SecuritySettings, userSettingsService } from '../../services/userSettingsService';
import { DeviceSignInRows } from './DeviceSignInRows';
import { PasswordCard } from './PasswordCard';
import { SessionsCard } from './SessionsCard';
import { SwitchRow } from './SettingRow';
import '../user-settings.css';

type SecuritySwitch = keyof SecuritySettings;

/** The settings tab with the password, the second step at sign-in, and where the account is signed in. */
export function AccountSecurityPanel() {
  // An empty answer becomes an empty record, which counts as loaded: the switches then stand at
  // off and can be used.
  const loaded = useLoaded({ load: async () => (await userSettingsService.getSecuritySettings()) ?? {} });
  const [flipped, setFlipped] = useState<SecuritySettings>({});
  // A list, because both settings can be under way at the same time; the updates below build on
  // the latest state for the same reason.
  const [saving, setSaving] = useState<SecuritySwitch[]>([]);
  const [failed, setFailed] = useState<{ field: SecuritySwitch; reason: string }>();

  // Sends only the one field. An earlier failure message goes away first, whichever switch it
  // belonged to.
  async function flip(field: SecuritySwitch, on: boolean): Promise<void> {
    setFailed(undefined);
    setFlipped(now => ({ ...now, [field]: on }));
    setSaving(now => [...now, field]);
    try {
      await userSettingsService.updateSecuritySettings({ [field]: on });
    } catch (error) {
      // `!on` is the former position, since the switch is disabled while its own change is under
      // way.
      setFlipped(now => ({ ...now, [field]: !on }));
      setFailed({ field, reason: apiErrorMessage(error, 'Failed to update setting.') });
    } finally {
      setSaving(now => now.filter(each => each !== field));
    }
  }
  // A flipped value wins over the loaded one even when it is `false`, hence `??`: loaded true and
  // flipped false shows off.
  const switchOf = (field: SecuritySwitch) => ({
    on: Boolean(flipped[field] ?? loaded.data?.[field]),
    // Shown as off, what could not be read would be switched the wrong way.
    disabled: !loaded.data || saving.includes(field),
    onChange: (on: boolean) => void flip(field, on),
  });

  const reasonOf = (field: SecuritySwitch) =>
    failed?.field === field && (
      <Text role="alert" size="sm" c="red.7">
        {failed.reason}
      </Text>
    );

  return (
    <div className="us-cards">
      {!loaded.loading && !loaded.data && (
        <PageCard>
          <LoadFailed
            error={loaded.error}
            what="Your security settings could not be loaded."
            onRetry={loaded.reload}
            busy={loaded.refreshing}
          />
        </PageCard>
      )}
      <PasswordCard />
      <PageCard title="Two-factor authentication">
        <Text className="us-about" size="sm" c="dimmed">
          Adds a second step at sign-in for accounts with access to patient records.
        </Text>
        {loaded.data && <Oldness from={loaded} />}
        <SwitchRow
          label="Two-factor authentication"
          detail="Require a verification code in addition to your password."
          name="Toggle two-factor authentication"
          {...switchOf('twoFactorEnabled')}
        />
        {reasonOf('twoFactorEnabled')}
      </PageCard>
      <SessionsCard>
        <PageCard title="Sign-in preferences">
          <SwitchRow
            label="Alert me to new sign-ins"
            detail="Email whenever your account is used on an unfamiliar device."
            name="Toggle login alerts"
            {...switchOf('loginAlertsEnabled')}
          />
          {reasonOf('loginAlertsEnabled')}
          <DeviceSignInRows records="workstations" />
        </PageCard>
      </SessionsCard>
    </div>
  );
}
