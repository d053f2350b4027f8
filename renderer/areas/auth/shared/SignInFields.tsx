/*
 * Keeps the typed name and password and hands them to the parent, which does the signing in and
 * reports back through `loading`, `error` and `successMessage`. Above the fields stand the notice
 * left for this form, a text about other people's waiting entries, and the outcome of the last
 * attempt. The parent can follow the name as it is typed, but the password leaves only on submit.
 */
import { Button, Stack, TextInput } from '@mantine/core';
import { IconLock, IconUserCircle } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { useQueueCount } from '#ui/shell/useQueueCount';
import { waitingText } from '#ui/shell/waitingTexts';
import { AuthAlert } from './AuthFrame';
import { useSignInNotice } from './signInNotice';
import type { Credentials } from './usePageSignIn';
import { useSlowServer } from './useSlowServer';

export interface SignInFieldsProps {
  /**
   * The result isn't awaited here, so a failure has to come back as `error`.
   */
  onLogin: (credentials: Credentials) => Promise<void> | void;
  error?: string;
  loading?: boolean;
  successMessage?: string;
  /** Who signs in, where the page knows it already. */
  identifier?: string;
  /**
   * Gets the raw text on each change, blanks included. A parent that stores it can give it back as
   * `identifier` when the form is mounted again.
   */
  onIdentifier?: (identifier: string) => void;
  /** Between the fields and the button, such as the link for a forgotten password. */
  children?: ReactNode;
}

/** Name, password and button, alike on every page that signs people in. */
export function SignInFields({ onLogin, loading = false, ...props }: SignInFieldsProps) {
  // Read at mounting only; a later `identifier` doesn't change the field. With a name given, the
  // focus starts in the password.
  const [typed, setTyped] = useState(props.identifier ?? '');
  const [password, setPassword] = useState('');
  const notice = useSignInNotice();
  // The person whom the notice is about is filtered out below, so the second notice speaks of
  // others only.
  const { others } = useQueueCount();
  // While signing in, its text replaces 'Signing in...' on the button as soon as there is one.
  const slow = useSlowServer(loading);
  // Removes blanks inside the name as well as around it: 'dr ana' is sent as 'drana'. The password
  // goes out exactly as typed.
  const submit = () => {
    if (loading) return;
    // Names are pasted with line ends and blanks from letters and lists.
    void onLogin({ emailOrUsername: typed.replace(/\s/g, ''), password });
  };
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        submit();
      }}
    >
      <Stack gap="md">
        <AuthAlert kind="notice">{notice.text}</AuthAlert>
        <AuthAlert kind="notice">
          {waitingText(others.filter(({ userId }) => userId !== notice.userId))}
        </AuthAlert>
        <AuthAlert kind="success">{props.successMessage}</AuthAlert>
        <AuthAlert kind="error">{props.error}</AuthAlert>
        <TextInput
          size="md"
          label="Email or username"
          placeholder="Enter email or username"
          autoComplete="username"
          autoCapitalize="none"
          spellCheck={false}
          autoFocus={!typed}
          leftSection={<IconUserCircle size={18} />}
          value={typed}
          onChange={event => {
            setTyped(event.currentTarget.value);
            props.onIdentifier?.(event.currentTarget.value);
          }}
        />
        <PasswordInput
          size="md"
          label="Password"
          placeholder="Enter password"
          what="password"
          autoComplete="current-password"
          autoFocus={Boolean(typed)}
          leftSection={<IconLock size={18} />}
          value={password}
          onChange={event => setPassword(event.currentTarget.value)}
        />
        {props.children}
        <Button type="submit" size="md" fullWidth disabled={loading}>
          {loading ? slow || 'Signing in...' : 'Sign in'}
        </Button>
      </Stack>
    </form>
  );
}
