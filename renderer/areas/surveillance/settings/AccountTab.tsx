/*
 * Draws the account settings for the password, two switches for signing in, and the list of
 * sessions. The password card keeps its own form state and sends it through one action, while the
 * switches read the profile that the parent has loaded and hands in. Sessions are fetched and
 * ended by two functions outside the components, which the shared card calls. A profile that
 * failed to load blocks the switches alone: password and sessions work without it.
 */
import { Button, Group, SimpleGrid, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { SessionsCard } from '#areas/auth/shared/accountPieces';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { PageCard } from '#ui/page/PageCard';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { AccountSwitch } from './AccountSwitch';
import { type OwnProfile, type SettingsMessage, securitySessions } from './settingsRules';

/**
 * Both the first state of the form and what it returns to after a success. Its keys are the names
 * that `field` accepts, so another input needs its key here first.
 */
const EMPTY = { current: '', next: '', again: '' };

function PasswordCard() {
  const [words, setWords] = useState(EMPTY);
  const [said, setSaid] = useState<SettingsMessage>();
  const save = useAction(
    () =>
      surveillanceApiClient.changePassword({
        old_password: words.current,
        new_password: words.next,
        confirm_password: words.again,
      }),
    {
      done: false,
      failed: 'Failed to change password',
      // What was typed goes after a success; after a refusal it stays, so that it can be
      // corrected.
      onDone: () => {
        setWords(EMPTY);
        setSaid({ text: 'Password changed successfully!', type: 'success' });
      },
    },
  );
  // Both sources of the message are emptied first. An error left in `save` would otherwise cover
  // the mismatch text, since `message` prefers it.
  const changeOwnPassword = () => {
    setSaid(undefined);
    save.clearError();
    // The server knows what a password needs.
    if (words.next !== words.again) setSaid({ text: 'New passwords do not match', type: 'error' });
    else void save.run();
  };
  // The inputs are locked while the call runs, so the words on screen stay those that were sent.
  const field = (name: keyof typeof EMPTY, label: string) => ({
    label,
    what: label.toLowerCase(),
    value: words[name],
    disabled: save.busy,
    autoComplete: name === 'current' ? 'current-password' : 'new-password',
    // State is replaced whole, so the other two words are copied along.
    onChange: (event: { currentTarget: { value: string } }) =>
      setWords({ ...words, [name]: event.currentTarget.value }),
  });
  const message: SettingsMessage | undefined = save.error ? { text: save.error, type: 'error' } : said;
  return (
    <PageCard title="Password">
      <form
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          changeOwnPassword();
        }}
      >
        <SimpleGrid cols={3}>
          <PasswordInput {...field('current', 'Current password')} />
          <PasswordInput {...field('next', 'New password')} />
          <PasswordInput {...field('again', 'Confirm new password')} />
        </SimpleGrid>
        <Group justify="flex-end" mt="md">
          {message && (
            <Text
              role={message.type === 'error' ? 'alert' : 'status'}
              size="sm"
              flex={1}
              c={message.type === 'error' ? 'red.7' : 'green.8'}
            >
              {message.text}
            </Text>
          )}
          <Button type="submit" loading={save.busy}>
            Change password
          </Button>
        </Group>
      </form>
    </PageCard>
  );
}

/**
 * Asks for one page of at most 20 sessions. Standing outside the component, the function stays the
 * same one from render to render.
 */
const loadSessions = async () =>
  securitySessions(await surveillanceApiClient.listSecuritySessions({ page: 1, limit: 20 }));
const revokeOwnSession = (sessionId: string) => surveillanceApiClient.revokeSession({ sessionId });

/** Password, second step at sign-in, and where the account is signed in. */
export function AccountTab({ profile }: { profile: LoadedState<OwnProfile> }) {
  // The failure takes the place of the switches only while there is no profile at all; after a
  // failed reload that left data behind, they stay.
  return (
    <Stack gap="md">
      <PasswordCard />
      <PageCard title="Signing in">
        {profile.error && !profile.data ? (
          <LoadFailed
            error={profile.error}
            what="Your security settings could not be loaded."
            onRetry={profile.reload}
            busy={profile.refreshing}
          />
        ) : (
          <>
            <AccountSwitch
              of="twoFactor"
              profile={profile}
              label="Two-step verification"
              detail="Ask for a code from your e-mail beside the password."
            />
            <AccountSwitch
              of="loginAlerts"
              profile={profile}
              label="Login alerts"
              detail="E-mail me when my account is used on another device."
            />
          </>
        )}
      </PageCard>
      <SessionsCard load={loadSessions} end={revokeOwnSession} />
    </Stack>
  );
}
