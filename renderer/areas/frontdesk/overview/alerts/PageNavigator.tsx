import { Button, Group, TextInput } from '@mantine/core';
import { useState } from 'react';
import { PageSteps } from '#ui/table/PageSteps';

interface PageNavigatorProps {
  page: number;
  pages: number;
  onPage: (page: number) => void;
}

/** The page that a typed text names; nothing when there is no such page. */
export function typedPage(text: string, pages: number): number | undefined {
  const wanted = Number(text);
  return Number.isInteger(wanted) && wanted >= 1 && wanted <= pages ? wanted : undefined;
}

/** Pages of a dialog's list: by number, by step, or straight to one. */
export function PageNavigator({ page, pages, onPage }: PageNavigatorProps) {
  const [typed, setTyped] = useState('');
  if (pages < 2) return null;
  const go = () => {
    const wanted = typedPage(typed, pages);
    if (wanted === undefined) return;
    onPage(wanted);
    setTyped('');
  };
  return (
    <Group component="nav" aria-label="Pages" gap={4} justify="center" mt="md">
      <PageSteps page={page} pages={pages} onPage={onPage} first="First" last="Last" />
      <TextInput
        size="xs"
        w={64}
        ml={8}
        placeholder="Go to"
        aria-label="Go to page"
        inputMode="numeric"
        value={typed}
        onChange={event => setTyped(event.currentTarget.value.replace(/\D/g, ''))}
        onKeyDown={event => event.key === 'Enter' && go()}
      />
      <Button size="xs" variant="default" onClick={go}>
        Go
      </Button>
    </Group>
  );
}
