import { Text } from '@mantine/core';
import { useState } from 'react';
import { DeviceSignInRows, PasswordCard, SessionsCard, SwitchRow } from '#areas/auth/shared/accountPieces';
import { asText, expectList, firstOf, idOf } from '#core/kit/answers';
import { lisAuthService } from '#core/lab/labSignIn';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { profileOf } from './settingsRules';

/** The laboratory's server names its sessions in its own way. */
async function loadSessions() {
  return expectList(await lisAuthService.getSessions(), 'sessions').map(session => {
    const device = [session.deviceName, session.browserName, session.osName].map(asText).filter(Boolean);
    return {
      id: idOf(session),
      device: device.join(' · ') || asText(firstOf(session.userAgent, session.device)),
      ipAddress: asText(session.ipAddress),
      lastActive: asText(firstOf(session.createdAt, session.lastActive)),
      isCurrentSession: session.isCurrent === true || session.isCurrentSession === true,
    };
  });
}

const changePassword = ({ oldPassword, newPassword }: { oldPassword: string; newPassword: string }) =>
  lisAuthService.changePassword(oldPassword, newPassword, newPassword);

/** The password, the second step at sign-in, and where the account is signed in. */
export function LabSecurityPanel() {
  const profile = useLoaded({ load: async () => profileOf(await lisAuthService.getProfile()) });
  const [flipped, setFlipped] = useState<boolean>();
  const isOn = flipped ?? profile.data?.twoFactorEnabled ?? false;
  const flip = useAction(
    async (on: boolean) => {
      setFlipped(on);
      try {
        await (on ? lisAuthService.enable2FA() : lisAuthService.disable2FA());
      } catch (error) {
        setFlipped(!on);
        throw error;
      }
    },
    { done: false, failed: 'Failed to update two-factor.' },
  );
  const [said, say] = useState('');
  const change = async (on: boolean) => {
    say('');
    if (!(await flip.run(on))) return;
    say(
      on
        ? 'Two-factor enabled. A verification code is emailed at each sign-in.'
        : 'Two-factor authentication disabled.',
    );
  };
  return (
    <div className="us-cards">
      <PasswordCard
        change={changePassword}
        rules="At least 8 characters with a mix of letters, a number and a symbol."
      />
      <PageCard title="Two-factor authentication">
        <Text className="us-about" size="sm" c="dimmed">
          Adds a second step at sign-in — a code sent to your email.
        </Text>
        {Boolean(profile.error) && !profile.data && (
          <LoadFailed
            error={profile.error}
            what="Whether it is on could not be read."
            onRetry={profile.reload}
          />
        )}
        <SwitchRow
          label="Two-factor authentication"
          detail="Recommended for anyone who can view or verify results."
          name="Toggle two-factor authentication"
          on={isOn}
          // Shown as off, what could not be read would be switched the wrong way.
          disabled={!profile.data || flip.busy}
          onChange={on => void change(on)}
        />
        {flip.error ? (
          <Text role="alert" size="sm" c="red.7">
            {flip.error}
          </Text>
        ) : (
          said && (
            <Text role="status" size="sm" c="green.8">
              {said}
            </Text>
          )
        )}
      </PageCard>
      <SessionsCard load={loadSessions} end={lisAuthService.revokeSession} empty="No active sessions found.">
        <PageCard title="Sign-in preferences">
          <DeviceSignInRows records="lab workstations" />
        </PageCard>
      </SessionsCard>
    </div>
  );
}
