import { Anchor, Loader, Popover, ScrollArea, Text, TextInput, UnstyledButton } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconSearch } from '@tabler/icons-react';
import { type KeyboardEvent, useState } from 'react';
import { surveillanceApiClient } from '#areas/surveillance/services/surveillanceApiClient';
import type { SectionId } from '#areas/surveillance/shared/sections';
import { useGeoScope } from '#areas/surveillance/shared/useGeoScope';
import type { Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { entryDetail, entryTitle, placeOfEntry, searchGroups } from './searchRules';
import './surveillance-shell.css';

/** The arrows lead from the field to what was found, and back. */
function followArrows(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, .svs-found')];
  const next = stops[stops.indexOf(event.target as HTMLElement) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/** Finds patients, facilities, reports, alerts and programmes from everywhere. */
export function GlobalSearch({ onOpen }: { onOpen: (section: SectionId, options?: Fields) => void }) {
  const { countryCode } = useGeoScope();
  const [typed, setTyped] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const [settled] = useDebouncedValue(typed.trim(), 350);
  const isLongEnough = typed.trim().length >= 2;
  const search = useLoaded({
    choice: [countryCode, settled],
    when: settled.length >= 2,
    load: async signal =>
      searchGroups(await surveillanceApiClient.globalSearch(settled, 'all', 5, { signal })),
  });
  const isAnswered = isLongEnough && settled === typed.trim();
  const groups = isAnswered ? search.data : undefined;
  const isFailed = isAnswered && Boolean(search.error);
  const choose = (key: string, entry: Fields) => {
    setTyped('');
    setIsOpen(false);
    const place = placeOfEntry(key, entry);
    if (place) onOpen(...place);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field and the entries in it take the keys
    <div onKeyDown={followArrows}>
      <Popover
        opened={isOpen && (groups !== undefined || isFailed)}
        onChange={setIsOpen}
        position="bottom-end"
        width={340}
        trapFocus={false}
        // Right behind the field, where the Tab key looks for it.
        withinPortal={false}
      >
        <Popover.Target>
          <TextInput
            type="search"
            role="combobox"
            aria-label="Search anything"
            placeholder="Search anything…"
            w={180}
            leftSection={<IconSearch size={16} />}
            rightSection={isLongEnough && search.loading ? <Loader size={14} /> : undefined}
            value={typed}
            onFocus={() => setIsOpen(true)}
            onChange={event => {
              setTyped(event.currentTarget.value);
              setIsOpen(true);
            }}
          />
        </Popover.Target>
        <Popover.Dropdown p={0} aria-label="Search results">
          <ScrollArea.Autosize mah={420}>
            {groups?.map(({ key, title, entries }) => (
              <section key={key} className="svs-group">
                <h3>{title}</h3>
                {entries.map((entry, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: some groups have no identifiers
                  <UnstyledButton key={at} className="svs-found" onClick={() => choose(key, entry)}>
                    <b>{entryTitle(entry)}</b>
                    {entryDetail(entry) && <small>{entryDetail(entry)}</small>}
                  </UnstyledButton>
                ))}
              </section>
            ))}
            {isFailed && (
              <Text size="sm" p="md" role="alert">
                Nothing could be searched.{' '}
                <Anchor component="button" fz="sm" onClick={() => void search.reload()}>
                  Try again
                </Anchor>
              </Text>
            )}
            {groups?.length === 0 && (
              <Text size="sm" c="dimmed" p="md" role="status">
                No results found
              </Text>
            )}
          </ScrollArea.Autosize>
        </Popover.Dropdown>
      </Popover>
    </div>
  );
}
