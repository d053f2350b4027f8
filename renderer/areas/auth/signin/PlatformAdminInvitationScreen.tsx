import { ActionIcon, Button, Group, Stack, Text, TextInput } from '@mantine/core';
import { IconEye, IconEyeOff } from '@tabler/icons-react';
import { useState } from 'react';
import {
  checkPlatformAdminPassword,
  type InvitationDetails,
  platformAdminsService,
} from '#areas/facility/services/platformAdmins';
import { describePolicyError } from '#core/access/policyErrors';
import { AuthAlert, AuthFrame } from '../shared/AuthFrame';

interface PlatformAdminInvitationScreenProps {
  onBack: () => void;
  onAccepted: (email: string, message: string) => void;
}

const HINT =
  '12+ characters with upper- and lower-case letters, a digit and a symbol. Two-step verification by email is always on for Platform Admins.';

function welcomeText({ email, existingAccount }: InvitationDetails): string {
  return existingAccount
    ? `${email} already has a Velto account. Enter its current password to add the Platform Admin role to it.`
    : `Set a password for your new Platform Admin account (${email}).`;
}

/** Turns the one-time code of an invitation into the role of a platform administrator. */
export function PlatformAdminInvitationScreen({ onBack, onAccepted }: PlatformAdminInvitationScreenProps) {
  const [code, setCode] = useState('');
  const [invitation, setInvitation] = useState<InvitationDetails>();
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [shown, setShown] = useState(false);
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const isNew = invitation && !invitation.existingAccount;

  const back = () => {
    if (!invitation) return onBack();
    setInvitation(undefined);
    setPassword('');
    setConfirmation('');
    setError('');
  };

  const validate = async () => {
    const details = await platformAdminsService.validateInvitation(code.trim());
    if (!details?.email)
      throw new Error('The server sent an answer that could not be read. Please try again.');
    setInvitation(details);
  };

  const accept = async ({ email }: InvitationDetails) => {
    const answer = await platformAdminsService.acceptInvitation(code.trim(), password);
    onAccepted(email, answer?.message || 'Invitation accepted. Sign in to continue.');
  };

  const submit = async () => {
    if (busy) return;
    const different = password === confirmation ? '' : 'The passwords do not match.';
    const problem = isNew ? (checkPlatformAdminPassword(password) ?? different) : '';
    setError(problem);
    if (problem) return;
    setBusy(true);
    try {
      await (invitation ? accept(invitation) : validate());
    } catch (caught) {
      setError(describePolicyError(caught));
    } finally {
      setBusy(false);
    }
  };

  const Eye = shown ? IconEyeOff : IconEye;
  const passwordField = {
    size: 'md',
    required: true,
    withAsterisk: false,
    type: shown ? 'text' : 'password',
    autoComplete: isNew ? 'new-password' : 'current-password',
    rightSection: (
      <ActionIcon aria-label="Toggle password visibility" onClick={() => setShown(!shown)}>
        <Eye size={18} role="img" aria-label={shown ? 'Hide password' : 'Show password'} />
      </ActionIcon>
    ),
  } as const;

  return (
    <AuthFrame
      brand="Platform Admin invitation"
      title={invitation ? `Welcome, ${invitation.firstName || invitation.email}` : 'Accept your invitation'}
      text={invitation ? welcomeText(invitation) : 'Enter the one-time code from your invitation email.'}
    >
      <form
        onSubmit={event => {
          event.preventDefault();
          void submit();
        }}
      >
        <Stack gap="md">
          <AuthAlert kind="error">{error}</AuthAlert>
          {!invitation && (
            <TextInput
              size="md"
              label="Invitation code"
              placeholder="XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XXXX"
              // So that the whole code is seen.
              styles={{ input: { fontSize: 13 } }}
              required
              withAsterisk={false}
              autoFocus
              autoComplete="off"
              spellCheck={false}
              value={code}
              onChange={event => setCode(event.currentTarget.value)}
            />
          )}
          {invitation && (
            <TextInput
              key="password"
              {...passwordField}
              label={isNew ? 'New password' : 'Current password'}
              placeholder={isNew ? 'At least 12 characters' : 'Your current Velto password'}
              autoFocus
              value={password}
              onChange={event => setPassword(event.currentTarget.value)}
            />
          )}
          {isNew && (
            <>
              <TextInput
                {...passwordField}
                label="Confirm password"
                placeholder="Repeat the password"
                value={confirmation}
                onChange={event => setConfirmation(event.currentTarget.value)}
              />
              <Text size="xs" c="dimmed">
                {HINT}
              </Text>
            </>
          )}
          <Group grow>
            <Button variant="default" size="md" onClick={back}>
              Back
            </Button>
            <Button type="submit" size="md" disabled={busy}>
              {busy ? 'Please wait…' : invitation ? 'Accept invitation' : 'Continue'}
            </Button>
          </Group>
        </Stack>
      </form>
    </AuthFrame>
  );
}
