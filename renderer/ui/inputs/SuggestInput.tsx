import { Combobox, Text, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { ListMessage } from './ListMessage';

type FieldProps = Pick<
  TextInputProps,
  'label' | 'description' | 'error' | 'required' | 'withAsterisk' | 'id' | 'w' | 'mb'
>;

interface SuggestInputProps<Item> extends FieldProps {
  value: string;
  /** Gets the raw text on each keystroke. */
  onChange: (text: string) => void;
  /** Gets the chosen item; the text is the caller's to change. */
  onPick: (item: Item) => void;
  search: (text: string) => Promise<readonly Item[]>;
  itemKey: (item: Item) => string | number;
  itemName: (item: Item) => string;
  itemSub?: (item: Item) => string | null | undefined;
  /** Shown, but not to be chosen; its second line says why. */
  isDisabled?: (item: Item) => boolean;
  placeholder?: string;
  readOnly?: boolean;
  ariaLabel?: string;
  /** The line shown when a search finds nothing; without it an empty answer shows no list. */
  emptyText?: string;
  autoFocus?: boolean;
}

const PAUSE = 300;

const queryOf = (text: string) => (text.trim().length >= 2 ? text.trim() : '');

/** A free text box with suggestions: what is typed stands, whether it was suggested or not. */
export function SuggestInput<Item>(props: SuggestInputProps<Item>) {
  const { value, onChange, onPick, search, itemKey, itemName, itemSub, emptyText, autoFocus } = props;
  const { placeholder, readOnly = false, ariaLabel, ...field } = props;
  const [found, setFound] = useState<{ text: string; items: readonly Item[] }>({ text: '', items: [] });
  const [open, setOpen] = useState(false);
  const turn = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const box = useRef<HTMLInputElement>(null);

  // Until the new answer is there, only what still fits the text may be chosen: a quick click took somebody else.
  const isFormer = found.text !== queryOf(value);
  const items = isFormer
    ? found.items.filter(item => holdsTyped(`${itemName(item)} ${itemSub?.(item) ?? ''}`, value))
    : found.items;
  const opened = open && !readOnly && (found.items.length > 0 || Boolean(emptyText));
  const list = useCombobox({ opened, onOpenedChange: next => !next && setOpen(false), loop: false });

  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => {
    if (autoFocus) box.current?.focus();
  }, [autoFocus]);

  /** Only the answer to the latest search counts. */
  const ask = async (text: string, orEverything = false) => {
    turn.current += 1;
    const own = turn.current;
    let answer: readonly Item[] = [];
    let failed = false;
    try {
      answer = await search(text);
      if (orEverything && text && answer.length === 0 && own === turn.current) answer = await search('');
    } catch {
      failed = true;
    }
    if (own !== turn.current) return;
    setFound({ text, items: failed ? [] : answer });
    setOpen(!failed);
    list.resetSelectedOption();
  };
  const close = () => {
    turn.current += 1;
    clearTimeout(timer.current);
    setOpen(false);
  };
  const type = (text: string) => {
    onChange(text);
    // Enter would take what the arrows had chosen for the text before.
    list.resetSelectedOption();
    clearTimeout(timer.current);
    timer.current = setTimeout(() => ask(queryOf(text)), PAUSE);
  };
  const pick = (key: string) => {
    const item = items.find(each => String(itemKey(each)) === key);
    close();
    setFound({ text: '', items: [] });
    if (item !== undefined) onPick(item);
  };

  return (
    <Combobox store={list} onOptionSubmit={pick} readOnly={readOnly || !opened}>
      <Combobox.Target withExpandedAttribute>
        <TextInput
          label={field.label}
          description={field.description}
          error={field.error}
          required={field.required}
          withAsterisk={field.withAsterisk}
          id={field.id}
          w={field.w}
          mb={field.mb}
          ref={box}
          value={value}
          readOnly={readOnly}
          placeholder={readOnly ? undefined : placeholder}
          aria-label={ariaLabel}
          onChange={event => type(event.currentTarget.value)}
          onFocus={() => !readOnly && ask(queryOf(value), true)}
          onBlur={close}
        />
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Options mah={260} style={{ overflowY: 'auto' }} aria-label="Suggestions">
          {items.map(item => (
            <Combobox.Option
              key={itemKey(item)}
              value={String(itemKey(item))}
              disabled={props.isDisabled?.(item)}
            >
              {itemName(item)}
              {itemSub?.(item) && (
                <Text size="xs" c="dimmed">
                  {itemSub(item)}
                </Text>
              )}
            </Combobox.Option>
          ))}
          {items.length === 0 && <ListMessage>{isFormer ? 'Searching…' : emptyText}</ListMessage>}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}
