/*
 * Shows which rows are on view and lets the user change the page size or go to a page, by steps or
 * by typing its number. It holds no page itself and reports each wish to its caller.
 */
import { NumberInput, Select, Text } from '@mantine/core';
import { PageSteps } from '#ui/table/PageSteps';
import { pageCount, pageText } from '#ui/table/tableRules';

interface DirectoryPagerProps {
  page: number;
  size: number;
  total: number;
  onPage: (page: number) => void;
  onSize: (size: number) => void;
}

/** The pages of the directory, how long each is, and a way straight to one of a hundred. */
export function DirectoryPager({ page, size, total, onPage, onSize }: DirectoryPagerProps) {
  const pages = pageCount(total, size);
  const shown = Math.min(page, pages);
  // Whatever is typed ends within the pages: of 7, 99 gives 7, 2.8 gives 2, and 0, -4 or an empty
  // field give 1.
  const go = (wanted: number) => onPage(Math.min(pages, Math.max(1, Math.trunc(wanted) || 1)));
  // The number field keeps its own text; its key makes it anew when the page changes, so that it
  // shows the new number.
  return (
    <div className="dir-pager">
      <Text size="sm" c="dimmed" role="status">
        {pageText(shown, size, total)}
      </Text>
      <Select
        aria-label="Rows"
        size="xs"
        w={96}
        allowDeselect={false}
        data={['20', '50', '100'].map(value => ({ value, label: `${value} rows` }))}
        value={String(size)}
        onChange={value => onSize(Number(value))}
      />
      {pages > 1 && (
        <>
          <PageSteps page={shown} pages={pages} onPage={go} />
          <NumberInput
            key={shown}
            aria-label="Go to page"
            size="xs"
            w={72}
            hideControls
            allowDecimal={false}
            defaultValue={shown}
            onKeyDown={event => {
              if (event.key === 'Enter') go(Number(event.currentTarget.value));
            }}
            onBlur={event => {
              const wanted = Number(event.currentTarget.value);
              // Leaving the field empty or unchanged is no wish to move, unlike Enter, which takes
              // an empty field to page 1.
              if (wanted && wanted !== shown) go(wanted);
            }}
          />
          <Text size="sm">{`/ ${pages.toLocaleString('en')}`}</Text>
        </>
      )}
    </div>
  );
}
