import { Text } from '@mantine/core';
import { useState } from 'react';
import { SwitchRow } from '#areas/auth/shared/accountPieces';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import type { AccountToggles, OwnProfile } from './settingsRules';

const SEND: Record<keyof AccountToggles, (fields: object) => Promise<unknown>> = {
  notifications: surveillanceApiClient.toggleNotifications,
  twoFactor: surveillanceApiClient.toggle2FA,
  loginAlerts: surveillanceApiClient.toggleLoginAlerts,
};

interface AccountSwitchProps {
  of: keyof AccountToggles;
  profile: LoadedState<OwnProfile>;
  label: string;
  detail: string;
}

/** One switch of the own account: it moves at once, and back where the server did not take it. */
export function AccountSwitch({ of, profile, label, detail }: AccountSwitchProps) {
  const [stored, setStored] = useState<boolean>();
  const toggleAccountSetting = useAction(
    async (on: boolean) => {
      await SEND[of]({ enabled: on });
      setStored(on);
    },
    { done: false, failed: 'This could not be changed.' },
  );
  const known = stored ?? profile.data?.toggles[of];
  return (
    <>
      <SwitchRow
        label={label}
        detail={detail}
        name={label}
        on={toggleAccountSetting.running?.[0] ?? known ?? false}
        // Shown as off, what could not be read would be switched the wrong way.
        disabled={known === undefined || toggleAccountSetting.busy}
        onChange={on => void toggleAccountSetting.run(on)}
      />
      {toggleAccountSetting.error && (
        <Text role="alert" size="sm" c="red.7">
          {toggleAccountSetting.error}
        </Text>
      )}
    </>
  );
}
