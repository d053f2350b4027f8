import { CloseButton, Group, TextInput } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import './page.css';

/** The tools of a list: search and filters at the left, what concerns the whole list at the right. */
export function Toolbar({ children, right }: { children?: ReactNode; right?: ReactNode }) {
  return (
    <Group
      justify="space-between"
      align="flex-start"
      gap="sm"
      px="md"
      py="sm"
      style={{ borderBottom: '1px solid var(--velto-line)' }}
    >
      <Group className="ui-tools" gap="sm" flex={1} mih={36}>
        {children}
      </Group>
      {right && (
        <Group gap="xs" mih={36}>
          {right}
        </Group>
      )}
    </Group>
  );
}

interface SearchBoxProps {
  value: string;
  onChange: (text: string) => void;
  /** Names what is searched: "Name, patient number or phone". */
  placeholder: string;
  width?: number;
}

/** Filters the list beside it while the person types. */
export function SearchBox({ value, onChange, placeholder, width }: SearchBoxProps) {
  // Wide enough to read what is searched.
  const readable = Math.min(400, 55 + 6.7 * placeholder.length);
  const widest = width ?? Math.max(300, readable);
  return (
    <TextInput
      className="ui-search"
      style={{ '--search-least': `${Math.min(readable, widest)}px` }}
      type="search"
      aria-label={placeholder}
      placeholder={placeholder}
      w={widest}
      maw={widest}
      value={value}
      onChange={event => onChange(event.currentTarget.value)}
      onKeyDown={event => {
        // The list follows each letter already; a form around it must not be sent half chosen.
        if (event.key === 'Enter') event.preventDefault();
        if (event.key === 'Escape' && value) {
          event.stopPropagation();
          onChange('');
        }
      }}
      leftSection={<IconSearch size={16} />}
      rightSection={value && <CloseButton size="sm" aria-label="Clear search" onClick={() => onChange('')} />}
    />
  );
}
