/*
 * Edits a list of addresses that the parent holds: every change goes out through `onChange` as a
 * new array, and only the half-typed text is kept here. A press on a chip toggles its address,
 * while typed text joins the list on Enter or when the field loses focus, once it looks like an
 * address.
 */
import { Chip, Group, Input, TextInput } from '@mantine/core';
import { useState } from 'react';
import { looksLikeEmail } from '#core/kit/words';
import type { ReportContact } from './schedules';

interface RecipientChipInputProps {
  label?: string;
  /** Addresses that the settings know. */
  contacts: readonly ReportContact[];
  value: readonly string[];
  onChange: (addresses: string[]) => void;
  error?: string;
}

/** To whom an e-mail goes: known addresses by one press, others by typing. */
export function RecipientChipInput(props: RecipientChipInputProps) {
  const { label = 'To', contacts, value, onChange, error } = props;
  const [typed, setTyped] = useState('');
  // Addresses typed by hand have no contact to show them, so they get chips of their own. The
  // match is letter for letter.
  const others = value.filter(address => !contacts.some(({ email }) => email === address));
  const toggle = (address: string) =>
    onChange(value.includes(address) ? value.filter(each => each !== address) : [...value, address]);
  const isUnfinished = typed.trim() !== '' && !looksLikeEmail(typed.trim());
  // Text that fails the check stays in the field, where `isUnfinished` marks it; nothing is passed
  // on.
  const add = () => {
    const address = typed.trim();
    if (!looksLikeEmail(address)) return;
    setTyped('');
    // The field is emptied even when the address is already chosen, so a duplicate vanishes
    // without a second entry.
    if (!value.includes(address)) onChange([...value, address]);
  };
  return (
    <Input.Wrapper label={label} error={error} labelElement="div" data-problem={error ? true : undefined}>
      <Group gap={6} my={6} role="group" aria-label={label}>
        {contacts.map(({ label: name, email }) => (
          <Chip key={email} size="xs" checked={value.includes(email)} onChange={() => toggle(email)}>
            {name}, {email}
          </Chip>
        ))}
        {others.map(address => (
          <Chip key={address} size="xs" checked title="Remove" onChange={() => toggle(address)}>
            {address} ✕
          </Chip>
        ))}
      </Group>
      <TextInput
        aria-label="Add an email address"
        placeholder="Add an email address"
        type="email"
        w={260}
        value={typed}
        onChange={event => setTyped(event.currentTarget.value)}
        onBlur={add}
        onKeyDown={event => {
          if (event.key !== 'Enter') return;
          // The form around it is not sent by it.
          event.preventDefault();
          add();
        }}
        // Nothing is sent without somebody who was meant to get it.
        {...(isUnfinished && { 'data-unread': true })}
        error={isUnfinished && 'Not an email address yet'}
      />
    </Input.Wrapper>
  );
}
