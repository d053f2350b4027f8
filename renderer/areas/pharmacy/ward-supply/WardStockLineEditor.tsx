/*
 * Edits the item lines of a ward form: choosing medicines, giving amounts, adding and removing
 * lines. It keeps no lines itself; each change builds a new array for onChange, and the parent has
 * to pass that array back before anything changes on the screen. The layout decides which columns
 * there are and what the medicine search offers. Usable stock is looked up only for an issue.
 */
import { Button, CloseButton, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import { StockMedicineSearch } from './StockMedicineSearch';
import { useUsableStock } from './useUsableStock';
import { blankLine, type WardStockFormLine, withMedicine } from './wardSupplyRules';

export type WardLineLayout = 'request' | 'issue' | 'count' | 'list';

/**
 * The titles stand in the order in which the cells are drawn. The quantity field also takes its
 * spoken name from here by position: the last title, or the last but one for 'list', where the
 * reorder point follows it. A title that is added or moved must keep to that.
 */
const TITLES: Record<WardLineLayout, readonly string[]> = {
  request: ['Medicine', 'Drug code', 'Qty'],
  issue: ['Medicine', 'Drug code', 'Batch #', 'Qty'],
  count: ['Medicine', 'Drug code', 'Counted qty'],
  list: ['Medicine', 'Drug code', 'Par level', 'Reorder point'],
};

interface WardStockLineEditorProps {
  lines: readonly WardStockFormLine[];
  onChange: (lines: WardStockFormLine[]) => void;
  /** Only what is issued has a batch; a count never shows what is expected. */
  layout: WardLineLayout;
  error?: ReactNode;
}

/** What there is of it beside what is wanted: all that is short is seen at once. */
function Usable({ left, wanted }: { left: number | undefined; wanted: number | '' }) {
  // Undefined means that no figure is there, which must not read like 'none usable'.
  if (left === undefined) return null;
  // React would write false out as data-less="false", which a selector for the bare attribute
  // still matches; undefined leaves the attribute out. With 10 left, 12 wanted marks the line and
  // 10 does not. An empty quantity counts as 0.
  return (
    <small className="ws-usable" data-less={Number(wanted) > left || undefined}>
      {left > 0 ? `${left.toLocaleString('en')} usable` : 'none usable'}
    </small>
  );
}

/** The items of a ward's form, one line a medicine. */
export function WardStockLineEditor({ lines, onChange, layout, error }: WardStockLineEditorProps) {
  const titles = TITLES[layout];
  // A hook has to run at each render, so the other layouts call it with an empty list instead of
  // skipping it. Lines without a medicine give an empty code.
  const usable = useUsableStock(layout === 'issue' ? lines.map(line => line.of?.drugCode ?? '') : []);
  // The line is found by identity, not by its place or key: `line` must be an object out of the
  // current `lines`, as a copy would match nothing and the change would be lost. The other lines
  // are handed on as the same objects.
  const replace = (line: WardStockFormLine, next: WardStockFormLine) =>
    onChange(lines.map(each => (each === line ? next : each)));
  return (
    <fieldset className="ws-items" aria-label="Items">
      {lines.length === 0 ? (
        <p className="ws-none">No items added yet.</p>
      ) : (
        <div className="ws-line ws-line-head" data-layout={layout} aria-hidden>
          {titles.map(title => (
            <span key={title}>{title}</span>
          ))}
        </div>
      )}
      {lines.map((line, at) => {
        // Used only in the spoken labels. The fallback counts from 1, so the first line without a
        // medicine is 'item 1'.
        const name = line.of?.medicineName ?? `item ${at + 1}`;
        // Kept by drug code, so two lines of one drug read the same entry. The batch cell takes
        // the picked batch first, then what the entry's from() gives for this quantity, and only
        // then the words 'First to expire'.
        const stock = usable[line.of?.drugCode ?? ''];
        // The key is the line's own and not its index. When a line is removed from the middle, the
        // rows after it keep their fields and whatever was typed into the search.
        return (
          <div className="ws-line" data-layout={layout} key={line.key}>
            <StockMedicineSearch
              withoutBatch={layout !== 'issue'}
              onlyUsable={layout === 'issue'}
              withoutQuantity={layout === 'count'}
              value={line.of}
              onChange={picked => replace(line, withMedicine(line, picked))}
            />
            <span>{line.of?.drugCode || '—'}</span>
            {layout === 'issue' && (
              <span>
                {line.of?.batchNumber ||
                  stock?.from(Number(line.quantity)) ||
                  (line.of ? 'First to expire' : '—')}
              </span>
            )}
            <span>
              <NumberField
                aria-label={`${titles.at(layout === 'list' ? -2 : -1)} of ${name}`}
                min={0}
                decimals={0}
                value={line.quantity}
                onChange={quantity => replace(line, { ...line, quantity })}
              />
              <Usable left={stock?.left} wanted={line.quantity} />
            </span>
            {layout === 'list' && (
              <NumberField
                aria-label={`Reorder point of ${name}`}
                placeholder="Reorder pt"
                min={0}
                decimals={0}
                value={line.reorderPoint}
                onChange={reorderPoint => replace(line, { ...line, reorderPoint })}
              />
            )}
            <CloseButton
              aria-label={`Remove ${name}`}
              onClick={() => onChange(lines.filter(each => each !== line))}
            />
          </div>
        );
      })}
      {error && (
        <Text data-problem size="sm" c="red.7" mb="xs">
          {error}
        </Text>
      )}
      <Button variant="subtle" size="xs" onClick={() => onChange([...lines, blankLine()])}>
        + Add item
      </Button>
    </fieldset>
  );
}
