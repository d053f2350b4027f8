/*
 * Draws a text box with a dropdown from which one item is chosen by its id. The typed query either
 * filters a fixed list or goes through `useSearch` to `fetchOptions`, and the pinned items that
 * match it are put in front. The chosen item is not kept here: the caller's `value` is looked up
 * in the lists at hand, and its label is shown while the list is closed. The query lives only
 * while the list is open; picking and leaving the box both clear it.
 */
import { Combobox, Text, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { IconCheck, IconChevronDown } from '@tabler/icons-react';
import { useCallback, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { holdsTyped } from '#core/kit/searchText';
import { ListMessage } from './ListMessage';
import { defaultLabel } from './staffDirectory';
import { useSearch } from './useSearch';
import './inputs.css';

type FieldProps = Pick<
  TextInputProps,
  'label' | 'description' | 'error' | 'required' | 'id' | 'aria-label' | 'w' | 'mb'
>;

interface StaffComboboxProps<Item> extends FieldProps {
  /** The identifier of the chosen item. */
  value: string | number | null | undefined;
  onChange: (id: string, item: Item) => void;
  /** A fixed list; with `fetchOptions` it only helps to name the chosen item. */
  options?: readonly Item[];
  /**
   * Once this is given, `options` is no longer listed, and the answers are shown as they come,
   * without being filtered again by label.
   */
  fetchOptions?: (text: string) => Promise<readonly Item[]>;
  getId?: (item: Item) => string;
  getLabel?: (item: Item) => string;
  getSublabel?: (item: Item) => string | null | undefined;
  /** Always listed first. */
  pinnedOptions?: readonly Item[];
  placeholder?: string;
  disabled?: boolean;
  maxVisibleRows?: number;
  className?: string;
  /** The list floats over the page either way, so that no dialog cuts it off. */
  dropdownMode?: 'inline' | 'portal';
  dropdownZIndex?: number;
}

/**
 * Height in pixels reckoned for one row, to limit the list: with 5 visible rows it grows to 190
 * and scrolls beyond that.
 */
const ROW = 38;
const none: readonly never[] = [];

/** Chooses one person of a list, given or fetched while typing. */
export function StaffCombobox<Item>(props: StaffComboboxProps<Item>) {
  const { value, onChange, options = none, fetchOptions, pinnedOptions = none, getSublabel } = props;
  const { getId = idOf, getLabel = defaultLabel, placeholder = 'Search…', disabled = false } = props;
  const { maxVisibleRows = 5, className, dropdownZIndex = 1100 } = props;
  const [query, setQuery] = useState('');
  const [fetched, setFetched] = useState<readonly Item[]>([]);
  const store = useCombobox({ loop: false, onDropdownClose: () => store.resetSelectedOption() });
  const opened = store.dropdownOpened;

  // The signal does not reach `fetchOptions`, so an outdated request runs on; it is only kept from
  // replacing `fetched`. An answer that is no array counts as an empty list. `fetched` is held
  // beside the search's own items so that the chosen one can still be named from the last list.
  const fetchList = async (text: string, signal: AbortSignal) => {
    const answer = await fetchOptions?.(text);
    const list = Array.isArray(answer) ? answer : [];
    if (!signal.aborted) setFetched(list);
    return list;
  };
  // A fetched list is asked for even with an empty query, but only while it is open. Infinity is a
  // length no text reaches, so a closed box or a fixed list starts no search.
  const found = useSearch(query, fetchList, {
    atLeast: fetchOptions && opened ? 0 : Number.POSITIVE_INFINITY,
  });

  const matches = useCallback((item: Item) => holdsTyped(getLabel(item), query), [getLabel, query]);
  // Ids have to differ across the pinned and the other items, as each id serves as the row's key
  // and as the value `pick` looks up.
  const shown = [...pinnedOptions.filter(matches), ...(fetchOptions ? found.items : options.filter(matches))];
  // Null, undefined and an empty string mean that nothing is chosen, while 0 is an id like others.
  // The value is compared as text, so 7 matches the id "7".
  const isChosen = (item: Item) => value != null && value !== '' && getId(item) === String(value);
  // Searches the unfiltered lists, so the name does not depend on the query. An id found in none
  // of them leaves the label empty, and the box shows the placeholder.
  const chosen = [...pinnedOptions, ...options, ...fetched].find(isChosen);
  const chosenLabel = chosen === undefined ? '' : getLabel(chosen);

  // Takes the item from the rows now shown; an id that is not among them closes the list without
  // telling the caller.
  const pick = (id: string) => {
    const item = shown.find(each => getId(each) === id);
    setQuery('');
    store.closeDropdown();
    if (item !== undefined) onChange(id, item);
  };
  // Runs on focus, on a click and on each change of the text. The highlight is dropped first, so
  // that Enter can't take a row that was highlighted for the former query.
  const open = () => {
    store.resetSelectedOption();
    store.openDropdown();
  };
  const message = () => {
    if (found.error) return apiErrorMessage(found.error, 'The list could not be loaded.');
    return query ? 'No matches' : 'No options';
  };

  return (
    <Combobox
      store={store}
      onOptionSubmit={pick}
      disabled={disabled}
      zIndex={dropdownZIndex}
      keepMounted={false}
    >
      <Combobox.Target withExpandedAttribute>
        <TextInput
          label={props.label}
          description={props.description}
          error={props.error}
          required={props.required}
          id={props.id}
          w={props.w}
          mb={props.mb}
          aria-label={props['aria-label'] ?? (props.label ? undefined : placeholder)}
          className={['staff-combobox', className].filter(Boolean).join(' ')}
          data-chosen={(chosenLabel && !opened) || undefined}
          value={opened ? query : ''}
          placeholder={chosenLabel || placeholder}
          disabled={disabled}
          rightSection={<IconChevronDown size={16} />}
          rightSectionPointerEvents="none"
          leftSection={chosenLabel && !opened && <span className="staff-combobox-chosen">{chosenLabel}</span>}
          leftSectionPointerEvents="none"
          onFocus={open}
          onClick={open}
          onBlur={() => {
            // Typed text is only a filter and never becomes the value, so nothing of it is left
            // for the next opening.
            setQuery('');
            store.closeDropdown();
          }}
          onChange={event => {
            setQuery(event.currentTarget.value);
            open();
          }}
          onKeyDown={event => {
            // On a closed list Enter opens it instead of sending the form around it. On an open
            // one the key is left to Combobox, which takes the highlighted row.
            if (event.key !== 'Enter' || opened) return;
            event.preventDefault();
            open();
          }}
        />
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Options mah={ROW * maxVisibleRows} style={{ overflowY: 'auto' }} aria-label={placeholder}>
          {found.searching && <ListMessage>Searching…</ListMessage>}
          {!found.searching && shown.length === 0 && <ListMessage>{message()}</ListMessage>}
          {!found.searching &&
            shown.map(item => (
              <Combobox.Option
                key={getId(item)}
                value={getId(item)}
                aria-selected={isChosen(item)}
                active={isChosen(item)}
                className="staff-combobox-row"
              >
                <span>
                  {getLabel(item)}
                  {getSublabel?.(item) && (
                    <Text component="span" display="block" size="xs" c="dimmed">
                      {getSublabel(item)}
                    </Text>
                  )}
                </span>
                {isChosen(item) && <IconCheck size={16} />}
              </Combobox.Option>
            ))}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}
