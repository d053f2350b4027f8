import {
  CloseButton,
  Combobox,
  Loader,
  Text,
  TextInput,
  type TextInputProps,
  UnstyledButton,
  useCombobox,
} from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { type SearchFunction, useSearch } from './useSearch';

type FieldProps = Pick<
  TextInputProps,
  | 'label'
  | 'placeholder'
  | 'description'
  | 'error'
  | 'required'
  | 'disabled'
  | 'autoFocus'
  | 'w'
  | 'mb'
  | 'size'
>;

export interface RecordSearchProps<Item> extends FieldProps {
  /** The chosen record, or null. */
  value: Item | null;
  onChange: (item: Item | null) => void;
  search: SearchFunction<Item>;
  itemKey: (item: Item) => string;
  /** What stands in the field once the record is chosen. */
  itemName: (item: Item) => string;
  /** How it looks in the list; default its name. */
  drawItem?: (item: Item) => ReactNode;
  /** Plural, for the messages: "patients". */
  what: string;
  atLeast?: number;
  /** Lists what there is as soon as the field is clicked, for short lists such as one patient's invoices. */
  atOnce?: boolean;
  /** At the right of the empty field: another way to find one. */
  aside?: ReactNode;
  /** Said when there is none: "No invoices found". */
  none?: string;
}

/**
 * Chooses one record by searching for it. What stands in the field is either the chosen record or a search
 * under way: changing the text gives the choice up, and leaving the field drops a text that chose nothing.
 */
export function RecordSearch<Item>(props: RecordSearchProps<Item>) {
  const {
    value,
    onChange,
    search,
    itemKey,
    itemName,
    drawItem = itemName,
    what,
    atLeast = 2,
    atOnce = false,
    none,
    aside,
    ...field
  } = props;
  const [typed, setTyped] = useState<string>();
  const [entered, setEntered] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const combobox = useCombobox({ onDropdownClose: () => combobox.resetSelectedOption() });
  const lists = atOnce && entered && !value;
  const found = useSearch(typed ?? '', search, {
    atLeast: !atOnce ? atLeast : lists ? 0 : Number.POSITIVE_INFINITY,
  });
  const text = typed ?? (value ? itemName(value) : '');

  const choose = (item: Item | null) => {
    setTyped(undefined);
    onChange(item);
    combobox.closeDropdown();
  };
  const type = (next: string) => {
    setTyped(next);
    if (value) onChange(null);
    combobox.openDropdown();
    // Enter takes only what the arrows chose: the first answer may be another patient.
    combobox.resetSelectedOption();
  };

  const options = found.items.map(item => (
    <Combobox.Option key={itemKey(item)} value={itemKey(item)}>
      {drawItem(item)}
    </Combobox.Option>
  ));

  return (
    <Combobox
      store={combobox}
      onOptionSubmit={key => choose(found.items.find(item => itemKey(item) === key) ?? null)}
    >
      <Combobox.Target withExpandedAttribute>
        <TextInput
          ref={input}
          {...field}
          aria-label={typeof field.label === 'string' ? undefined : field.placeholder}
          value={text}
          leftSection={<IconSearch size={16} />}
          rightSection={
            found.searching ? (
              <Loader size={14} />
            ) : !text ? (
              aside
            ) : (
              !field.disabled && (
                <CloseButton
                  size="sm"
                  aria-label="Clear"
                  // For the pointer: on the way to the next field, Enter would take the choice back.
                  tabIndex={-1}
                  onMouseDown={event => event.preventDefault()}
                  onClick={() => {
                    choose(null);
                    input.current?.focus();
                  }}
                />
              )
            )
          }
          onChange={event => type(event.currentTarget.value)}
          onKeyDown={event => {
            if (event.key !== 'Enter') return;
            // The form around it would be sent without what somebody is still searching for.
            if (found.error || typed?.trim()) event.preventDefault();
            // The keyboard cannot reach the button below without leaving the field.
            if (found.error) found.again();
          }}
          onFocus={() => {
            setEntered(true);
            if (typed) combobox.openDropdown();
          }}
          // Not on focus: a dialog that opens with its list down hides its own fields.
          onClick={() => {
            if (atOnce && !value) combobox.openDropdown();
          }}
          onBlur={() => {
            setEntered(false);
            setTyped(undefined);
            combobox.closeDropdown();
          }}
        />
      </Combobox.Target>
      <Combobox.Dropdown hidden={!lists && (typed === undefined || typed.trim() === '')}>
        {options.length > 0 ? (
          <Combobox.Options mah={320} style={{ overflowY: 'auto' }} aria-label={what}>
            {options}
          </Combobox.Options>
        ) : (
          // A list holds entries only: a button among them could not be reached.
          <Combobox.Empty role="status">
            <Message
              found={found}
              text={typed?.trim() ?? ''}
              what={what}
              atLeast={atOnce ? 0 : atLeast}
              none={none}
            />
          </Combobox.Empty>
        )}
      </Combobox.Dropdown>
    </Combobox>
  );
}

interface MessageProps {
  found: { searching: boolean; error: unknown; again: () => void };
  text: string;
  what: string;
  atLeast: number;
  none?: string;
}

function Message({ found, text, what, atLeast, none }: MessageProps) {
  if (found.error) {
    return (
      <Text size="sm" c="red.7" component="div">
        {apiErrorMessage(found.error, `The ${what} could not be searched.`)}{' '}
        <UnstyledButton
          fz="sm"
          fw={600}
          td="underline"
          // Pressing must not take the focus: leaving the field ends the search.
          onMouseDown={event => event.preventDefault()}
          onClick={found.again}
        >
          Try again
        </UnstyledButton>
      </Text>
    );
  }
  if (text.length < atLeast) return `Type at least ${atLeast} characters`;
  if (found.searching) return 'Searching…';
  return none ?? (text ? `No ${what} match “${text}”` : `No ${what}`);
}
