/*
 * Edits a list of lines that the caller owns: each change hands a new array to `onChange`, and the
 * rows show what comes back as `lines`. The only state held here is a key for each row, kept in
 * step with the lines by `add` and `remove`. A row reports just the fields that changed, and
 * `change` merges them into the line at its position. The rows' cells lie directly in one grid, so
 * the columns must match what each row draws.
 */
import { Autocomplete, Button, CloseButton, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { Tag } from '../badges/Tag';
import { emptyLine, type LineItem, totalOfLines } from './lineItems';
import { NumberField } from './NumberField';
import './line-items.css';

/** Something that a store keeps. */
export interface KnownItem {
  id: string;
  name: string;
  unit: string;
  /**
   * Where it is missing, choosing the item leaves the price of the line as it was.
   */
  unitPrice?: number;
}

interface LineItemsEditorProps {
  label?: string;
  lines: readonly LineItem[];
  onChange: (lines: LineItem[]) => void;
  /** What can be chosen; its unit and price come along. */
  items?: readonly KnownItem[];
  /** Nothing else than these. */
  onlyItems?: boolean;
  /** Without prices it is a list of what is needed. */
  prices?: boolean;
  /**
   * Only a text beside the amounts; nothing is converted.
   */
  currency?: string;
  /** How many of it the store has; nothing where it keeps none. */
  inStore?: (name: string) => number | undefined;
  /** Said while there is no line. */
  empty?: string;
  /**
   * Also marks the whole fieldset as having a problem.
   */
  error?: string;
}

/** Lines with a quantity, and what each of them costs. */
export function LineItemsEditor(props: LineItemsEditorProps) {
  const { label = 'Items', lines, onChange, items = [], onlyItems, prices = true, currency = 'K' } = props;
  const { inStore, empty, error } = props;
  // Lines are removed from the middle: what is typed must stay with its own one.
  const [keys, setKeys] = useState<{ next: number; of: number[] }>({
    next: lines.length,
    of: lines.map((_, at) => at),
  });
  // Lines that the caller added have no key in the state yet and are named by their position.
  const keyOf = (at: number) => keys.of[at] ?? `new ${at}`;
  // Only the line at this position is copied; the others stay the same objects.
  const change = (at: number, fields: Partial<LineItem>) =>
    onChange(lines.map((line, index) => (index === at ? { ...line, ...fields } : line)));
  const add = () => {
    // Example: three lines have the keys 0, 1, 2 and `next` is 3. Removing the middle one leaves
    // 0, 2; adding one then gives 0, 2, 3 and `next` 4. Since `next` never goes down, the key of a
    // removed line is not handed out again by it.
    setKeys({ next: keys.next + 1, of: [...lines.map((_, at) => keys.of[at] ?? at), keys.next] });
    onChange([...lines, emptyLine()]);
  };
  const remove = (at: number) => {
    // The same position leaves both lists. If only the line went, each row after it would take
    // over the key of the one before.
    setKeys({ ...keys, of: keys.of.filter((_, index) => index !== at) });
    onChange(lines.filter((_, index) => index !== at));
  };
  // Columns that are switched off are `false` or undefined here and fall out when the template is
  // joined. With prices but no stock, five remain: item, quantity, unit, price and the remove
  // button. A cell added to `Line` needs its column here and its heading below.
  const columns = ['minmax(160px, 1fr)', '90px', '110px', prices && '120px', inStore && '90px', '28px'];
  const total = totalOfLines(lines);
  return (
    <fieldset className="ui-items" data-problem={error ? true : undefined}>
      <legend>{label}</legend>
      {lines.length === 0 && empty && (
        <Text size="sm" c="gray.7">
          {empty}
        </Text>
      )}
      <div style={{ gridTemplateColumns: columns.filter(Boolean).join(' ') }}>
        {lines.length > 0 && (
          <>
            <b>Item</b>
            <b>Qty</b>
            <b>Unit</b>
            {prices && <b>Unit price ({currency})</b>}
            {inStore && <b>In store</b>}
            <b />
          </>
        )}
        {lines.map((line, at) => (
          <Line
            key={keyOf(at)}
            line={line}
            name={`line ${at + 1}`}
            items={items}
            onlyItems={onlyItems}
            prices={prices}
            inStore={inStore}
            onChange={fields => change(at, fields)}
            onRemove={() => remove(at)}
          />
        ))}
      </div>
      <footer>
        <Button variant="subtle" size="compact-sm" onClick={add}>
          + Add a line
        </Button>
        {prices && lines.length > 0 && (
          <span>
            Total{' '}
            <b>
              {currency} {total.toLocaleString('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 })}
            </b>
          </span>
        )}
      </footer>
      {error && <p role="alert">{error}</p>}
    </fieldset>
  );
}

interface LineProps extends Pick<LineItemsEditorProps, 'onlyItems' | 'prices' | 'inStore'> {
  line: LineItem;
  /** "line 2", for assistive technology. */
  name: string;
  items: readonly KnownItem[];
  /**
   * Gets only the fields to overwrite; those left out keep their values.
   */
  onChange: (fields: Partial<LineItem>) => void;
  onRemove: () => void;
}

function Line({ line, name, items, onlyItems, prices, inStore, onChange, onRemove }: LineProps) {
  // A known item brings its name, id and unit, and its price if it has one, even a price of 0. For
  // any other text `partId` is set to undefined, so the line no longer points to the item chosen
  // before, while its unit and price stay.
  const choose = (item: KnownItem | undefined, typed = '') =>
    onChange({
      name: item?.name ?? typed,
      partId: item?.id,
      ...(item && { unit: item.unit, ...(item.unitPrice !== undefined && { unitPrice: item.unitPrice }) }),
    });
  // Looked up by name, so typed text can match as well. Undefined draws no tag, whereas 0 draws
  // "None".
  const kept = inStore?.(line.name);
  return (
    <div style={{ display: 'contents' }}>
      {onlyItems ? (
        <Select
          aria-label={`Item, ${name}`}
          placeholder="Choose an item"
          searchable
          data={items.map(item => ({ value: item.id, label: item.name }))}
          value={line.partId ?? null}
          onChange={id => choose(items.find(item => item.id === id))}
        />
      ) : (
        <Autocomplete
          aria-label={`Item, ${name}`}
          placeholder="What is needed"
          data={[...new Set(items.map(item => item.name))]}
          value={line.name}
          onChange={text => {
            // Typing a name out in full counts as choosing it, and it must match exactly, capitals
            // included. Where several items share a name, the first one is taken; the suggestions
            // list such a name once.
            const known = items.find(item => item.name === text);
            choose(known, text);
          }}
        />
      )}
      <NumberField
        aria-label={`Quantity, ${name}`}
        min={0}
        value={line.qty}
        onChange={qty => onChange({ qty })}
      />
      <TextInput
        aria-label={`Unit, ${name}`}
        placeholder="each"
        readOnly={onlyItems}
        value={line.unit}
        onChange={event => onChange({ unit: event.currentTarget.value })}
      />
      {prices && (
        <NumberField
          aria-label={`Unit price, ${name}`}
          min={0}
          decimals={2}
          value={line.unitPrice}
          onChange={unitPrice => onChange({ unitPrice })}
        />
      )}
      {inStore && (
        <span>
          {kept !== undefined && (
            <Tag color={kept > 0 ? 'good' : 'urgent'}>{kept > 0 ? `${kept} in store` : 'None'}</Tag>
          )}
        </span>
      )}
      <CloseButton aria-label={`Remove ${line.name || name}`} onClick={onRemove} />
    </div>
  );
}
