/*
 * Draws the controls under a long list and reports each wish as a whole `ListPage`; the page
 * itself is held by the caller. The row count, the steps and the typed number all pass through
 * `change`, which also brings the top of the list back into view. Only the typed text is state of
 * its own.
 */
import { Group, NativeSelect, NumberInput, Text } from '@mantine/core';
import { type RefObject, useEffect, useState } from 'react';
import { PageSteps } from '#ui/table/PageSteps';
import { pageText } from '#ui/table/tableRules';
import { pageWithin } from './pagerRules';

export interface ListPage {
  page: number;
  size: number;
}

interface AppointmentListPaginationProps extends ListPage {
  total: number;
  /** Where the server counts them. */
  pages?: number;
  onChange: (page: ListPage) => void;
  /** The top of the list, shown again after a jump. */
  top: RefObject<HTMLElement | null>;
}

const edge = { borderTop: '1px solid var(--velto-line)' };

/** Pages of a long list: by number, by step, or straight to one. */
export function AppointmentListPagination(props: AppointmentListPaginationProps) {
  const { size, total, onChange, top } = props;
  // 45 rows at 20 a page make 3 pages. An empty list still has one, so the page below is never
  // clamped to 0.
  const pages = props.pages ?? Math.max(1, Math.ceil(total / size));
  // With 3 pages left, a wanted page 4 already shows as 3 in this render, before the effect has
  // told the caller.
  const page = Math.min(props.page, pages);
  // Undefined means that nobody is typing and the box shows the current page; an empty string is a
  // box that was cleared.
  const [typed, setTyped] = useState<string | number>();

  // The last row of the last page may have gone.
  const isGone = props.page > pages;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page that is gone
  useEffect(() => {
    // Calls `onChange` directly and not `change`, so this correction does not scroll the list.
    if (isGone) onChange({ page: pages, size });
  }, [isGone, pages]);

  // Choosing another number of rows comes here with page 1, since the old page number would point
  // at other rows.
  const change = (next: ListPage) => {
    onChange(next);
    const list = top.current;
    // A negative top means that the list begins above the window; if its start is still in sight,
    // nothing moves.
    if (list && list.getBoundingClientRect().top < 0)
      list.scrollIntoView({ behavior: 'smooth', block: 'start' });
  };
  const goTo = (wanted: unknown) => change({ page: pageWithin(wanted, pages), size });
  // Runs on Enter and on leaving the box. Enter clears the typed value, so leaving afterwards does
  // not jump again, and typing the current page changes nothing.
  const take = () => {
    if (typed !== undefined && typed !== '' && Number(typed) !== page) goTo(typed);
    setTyped(undefined);
  };

  return (
    <Group component="nav" aria-label="Pages" justify="space-between" px="md" py={10} style={edge}>
      <Group gap="sm">
        <NativeSelect
          size="xs"
          aria-label="Rows"
          leftSection={<Text size="xs">Rows</Text>}
          leftSectionWidth={44}
          w={104}
          data={['20', '50', '100']}
          value={String(size)}
          onChange={event => change({ page: 1, size: Number(event.currentTarget.value) })}
        />
        <Text size="sm" c="dimmed" role="status">
          {pageText(page, size, total)}
        </Text>
      </Group>
      {pages > 1 && (
        <Group gap={4}>
          <PageSteps page={page} pages={pages} onPage={goTo} />
          <Text size="xs" c="dimmed" ml={8}>
            Go to
          </Text>
          <NumberInput
            size="xs"
            w={52}
            hideControls
            aria-label="Go to page"
            min={1}
            max={pages}
            clampBehavior="none"
            value={typed ?? page}
            onChange={setTyped}
            onBlur={take}
            onKeyDown={event => event.key === 'Enter' && take()}
          />
          <Text size="xs" c="dimmed">
            / {pages.toLocaleString()}
          </Text>
        </Group>
      )}
    </Group>
  );
}
