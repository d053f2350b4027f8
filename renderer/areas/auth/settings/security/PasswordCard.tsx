/*
 * Offers a password change in a form that opens inside the card. The card holds only whether the
 * form is open; the typed words live in the form, so cancelling throws them away. A submit is
 * checked here for missing and differing words, then handed to `change`, whose failure is shown in
 * the same place as these problems. After success the fields are emptied and locked, and the form
 * closes by itself.
 */
import { Button, Group, SimpleGrid, Text } from '@mantine/core';
import { type FormEvent, useEffect, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { PageCard } from '#ui/page/PageCard';
import { userSettingsService } from '../../services/userSettingsService';
import { SettingRow } from './SettingRow';

const EMPTY = { current: '', next: '', again: '' };
/** Long enough to read that it worked. */
const CLOSES_AFTER_MS = 1_200;

interface PasswordCardProps {
  /** The account's own server, where that is not the health records'. */
  change?: (words: { oldPassword: string; newPassword: string }) => Promise<unknown>;
  /** What its passwords need. */
  rules?: string;
}

/**
 * Without props this changes the password of the health records account. A caller with another
 * server gives `change` and `rules` together, as the text must fit what that server demands.
 */
export function PasswordCard({
  change = userSettingsService.changePasswordSettings,
  rules = 'Uppercase, lowercase, a number and a symbol; at least 8 characters.',
}: PasswordCardProps) {
  const [open, setOpen] = useState(false);
  return (
    <PageCard title="Password">
      <Text className="us-about" size="sm" c="dimmed">
        Use a strong password you don’t reuse elsewhere.
      </Text>
      <SettingRow label="Account password" detail={rules}>
        <Button variant="default" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? 'Cancel' : 'Change password'}
        </Button>
      </SettingRow>
      {open && <PasswordForm change={change} onClose={() => setOpen(false)} />}
    </PageCard>
  );
}

type PasswordFormProps = Required<Pick<PasswordCardProps, 'change'>> & { onClose: () => void };

function PasswordForm({ change, onClose }: PasswordFormProps) {
  const [words, setWords] = useState(EMPTY);
  const [problem, setProblem] = useState('');
  const [done, setDone] = useState(false);
  const save = useAction(change, {
    failed: 'Failed to change password.',
    // Emptying the words here keeps the passwords from staying in state while the success message
    // is shown.
    onDone: () => {
      setWords(EMPTY);
      setDone(true);
    },
  });
  // The cleanup stops the timer if the form is closed by hand first, so `onClose` isn't called for
  // a form that is gone.
  useEffect(() => {
    if (!done) return;
    const timer = setTimeout(onClose, CLOSES_AFTER_MS);
    return () => clearTimeout(timer);
  }, [done, onClose]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    save.clearError();
    const { current, next, again } = words;
    // Emptiness comes first, or two empty new passwords would pass as equal. An empty confirmation
    // is caught by the comparison below. The strength told in `rules` is not checked here.
    if (!current || !next) return setProblem('Enter your current and new password.');
    if (next !== again) return setProblem('New passwords do not match.');
    setProblem('');
    void save.run({ oldPassword: current, newPassword: next });
  };
  // Gives the three inputs their shared props; `autoComplete` tells password managers which field
  // takes the stored password and which take a new one.
  const field = (name: keyof typeof EMPTY, label: string) => ({
    label,
    what: label.toLowerCase(),
    value: words[name],
    disabled: save.busy || done,
    autoComplete: name === 'current' ? 'current-password' : 'new-password',
    onChange: (event: { currentTarget: { value: string } }) =>
      setWords({ ...words, [name]: event.currentTarget.value }),
  });
  // A problem found here goes before the server's message; `submit` clears the latter on each try,
  // so an old refusal doesn't linger.
  const error = problem || save.error;
  return (
    <form onSubmit={submit}>
      <SimpleGrid cols={{ base: 1, '640px': 3 }} type="container" spacing="md">
        <PasswordInput {...field('current', 'Current password')} data-autofocus />
        <PasswordInput {...field('next', 'New password')} />
        <PasswordInput {...field('again', 'Confirm new password')} />
      </SimpleGrid>
      <Group justify="flex-end" mt="md">
        {error && (
          <Text role="alert" size="sm" c="red.7" flex={1}>
            {error}
          </Text>
        )}
        {done && (
          <Text role="status" size="sm" c="green.8" flex={1}>
            Password changed successfully.
          </Text>
        )}
        <Button type="submit" disabled={save.busy || done}>
          {save.busy ? 'Saving…' : 'Update password'}
        </Button>
      </Group>
    </form>
  );
}
