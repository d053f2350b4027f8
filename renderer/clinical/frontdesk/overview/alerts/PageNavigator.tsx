import { ActionIcon, Button, Group, TextInput } from '@mantine/core';
import { useState } from 'react';
import { pageNumbers } from '../../appointments/pagerRules';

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
  const arrow = (sign: string, title: string, target: number, disabled: boolean) => (
    <ActionIcon
      variant="default"
      title={title}
      aria-label={title}
      disabled={disabled}
      onClick={() => onPage(target)}
    >
      {sign}
    </ActionIcon>
  );
  const go = () => {
    const wanted = typedPage(typed, pages);
    if (wanted === undefined) return;
    onPage(wanted);
    setTyped('');
  };
  return (
    <Group component="nav" aria-label="Pages" gap={4} justify="center" mt="md">
      {arrow('«', 'First', 1, page <= 1)}
      {arrow('‹', 'Previous', page - 1, page <= 1)}
      {pageNumbers(page, pages).map((number, index) =>
        number === 'gap' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a gap is known by its place only
          <span key={`gap ${index}`}>…</span>
        ) : (
          <ActionIcon
            key={number}
            color="blue"
            variant={number === page ? 'filled' : 'default'}
            aria-label={`Page ${number}`}
            aria-current={number === page ? 'page' : undefined}
            onClick={() => onPage(number)}
          >
            {number}
          </ActionIcon>
        ),
      )}
      {arrow('›', 'Next', page + 1, page >= pages)}
      {arrow('»', 'Last', pages, page >= pages)}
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
