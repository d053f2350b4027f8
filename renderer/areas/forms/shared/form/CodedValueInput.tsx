/*
 * Takes a coded answer, either an ICD-10 diagnosis or a pharmacy item, by search or, for
 * diagnoses, by typing the code itself. It has two faces: a chosen value stands in a read-only box
 * with a button to clear it, and without one there is a search box with a list. Typed text is kept
 * here and reaches the caller only once it has become a code. Picking from the list, pressing
 * Enter and leaving the box all end in the same step, which reports the value and empties the
 * search.
 */
import { CloseButton, Combobox, Text, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { useState } from 'react';
import { ApiError } from '#core/http/ApiError';
import { asText, isRecord } from '#core/kit/answers';
import { noteRefusal } from '#ui/inputs/typedEntry';
import { useSearch } from '#ui/inputs/useSearch';
import { customFormsService } from '../../services/customFormsService';
import type { CodedValue } from '../../services/formDefinition';
import { ICD10_CODE_PATTERN, searchDiagnoses } from '../../services/formLookups';

interface CodedValueInputProps
  extends Pick<TextInputProps, 'id' | 'label' | 'description' | 'error' | 'required'> {
  value: unknown;
  codeSystem?: string;
  placeholder?: string;
  disabled?: boolean;
  ariaLabel?: string;
  /** A coded value, or an empty text once it is taken back. */
  onChange: (value: CodedValue | '') => void;
}

/**
 * Both searches are brought into this one shape, so the list need not know where an entry came
 * from.
 */
interface Choice {
  key: string;
  /** Without a code it cannot be chosen. */
  code: string;
  name: string;
}

const MOST = 12;
const CANNOT_SEARCH = 'You cannot search the diagnosis list; type an ICD-10 code instead.';

const wording = {
  icd10: {
    placeholder: 'Search a diagnosis or type an ICD-10 code',
    clear: 'Clear diagnosis',
    unchosen: 'Not entered yet: choose a diagnosis from the list, or type its ICD-10 code.',
  },
  supply_item: {
    placeholder: 'Search the pharmacy items',
    clear: 'Clear item',
    unchosen: 'Not entered yet: choose an item from the list.',
  },
};

/**
 * Cuts the result to the first 12. An entry without an id takes its place in the list as its key;
 * one without a code is kept, and is listed but disabled.
 */
async function diagnoses(text: string, signal: AbortSignal): Promise<Choice[]> {
  const found = await searchDiagnoses(text, signal);
  return found.slice(0, MOST).map(({ id, icdCode, name }, place) => ({
    key: `${id ?? place}`,
    code: asText(icdCode),
    name: asText(name),
  }));
}

async function items(text: string, signal: AbortSignal): Promise<Choice[]> {
  const found = await customFormsService.supplyItems(text, 15, signal);
  // The strength is joined to the name, so it also becomes part of the display that is saved;
  // filtering first avoids a stray space where either is missing.
  return found.map(({ code, display, strength }) => ({
    key: code,
    code,
    name: [display, strength].filter(Boolean).join(' '),
  }));
}

/** A diagnosis of the ICD-10 or an item of the pharmacy: searched for, or its code typed. */
export function CodedValueInput(props: CodedValueInputProps) {
  const { value, codeSystem, placeholder, disabled, ariaLabel, onChange, ...field } = props;
  // Any other code system, or none, is treated as ICD-10.
  const system = codeSystem === 'supply_item' ? 'supply_item' : 'icd10';
  const words = wording[system];
  const [text, setText] = useState('');
  const [isLeft, setIsLeft] = useState(false);
  const list = useCombobox({ onDropdownClose: () => list.resetSelectedOption() });
  // Only a record with a code counts as chosen; an empty text or anything else brings up the
  // search box.
  const chosen = isRecord(value) && value.code ? value : undefined;

  // Trimmed and put in capitals before it is tested, so " e11.9 " is tried as "E11.9".
  const typed = text.trim().toUpperCase();
  // Stays empty for pharmacy items, which therefore can only be chosen from the list.
  const typedCode = system === 'icd10' && ICD10_CODE_PATTERN.test(typed) ? typed : '';
  // The box is emptied as well, so that old search words do not reappear when the value is cleared
  // later.
  const take = (code: string, display: string) => {
    // Only ICD-10 codes are put in capitals; an item's code must stay as the pharmacy writes it.
    onChange({ system, code: system === 'icd10' ? code.toUpperCase() : code, display });
    setText('');
    setIsLeft(false);
    list.closeDropdown();
  };

  // All hooks stand above this return, because the component changes between its two faces from
  // one render to the next.
  if (chosen) {
    return (
      <TextInput
        {...field}
        aria-label={ariaLabel}
        value={[chosen.code, chosen.display].map(asText).filter(Boolean).join(' ')}
        readOnly
        disabled={disabled}
        rightSection={
          !disabled && <CloseButton size="sm" aria-label={words.clear} onClick={() => onChange('')} />
        }
      />
    );
  }
  return (
    <Combobox
      store={list}
      onOptionSubmit={picked => {
        // The pair of code and name that the list below wrote as JSON into the option's value. The
        // typed code's own option has an empty name.
        const [code = '', display = ''] = JSON.parse(picked) as [string, string];
        take(code, display);
      }}
    >
      <Combobox.Target withExpandedAttribute>
        <TextInput
          {...field}
          error={isLeft && typed ? words.unchosen : field.error}
          aria-label={ariaLabel}
          value={text}
          placeholder={placeholder || words.placeholder}
          disabled={disabled}
          autoComplete="off"
          onFocus={() => list.openDropdown()}
          onBlur={event => {
            list.closeDropdown();
            // What stands in the box looks like an answer: a code becomes one, other words must not vanish unseen.
            if (typedCode) take(typedCode, '');
            else if (typed) {
              // Brings up the "not entered yet" words for as long as the text stands there
              // unchanged; the text itself is kept for correction.
              setIsLeft(true);
              noteRefusal(event.currentTarget);
            }
          }}
          onChange={event => {
            setText(event.currentTarget.value);
            // Whoever types again is no longer told off for the unfinished entry.
            setIsLeft(false);
            list.openDropdown();
            // Drops a highlight that belonged to the former text; left standing, it would keep
            // Enter from taking a typed code.
            list.resetSelectedOption();
          }}
          onKeyDown={event => {
            if (event.key !== 'Enter') return;
            // Enter saves no half-done search.
            event.preventDefault();
            // A highlighted option goes first and is left to the combobox, which submits it on
            // Enter; the typed code is taken only where none is highlighted.
            if (typedCode && list.getSelectedOptionIndex() < 0) take(typedCode, '');
          }}
        />
      </Combobox.Target>
      {list.dropdownOpened && <Choices text={text} typedCode={typedCode} system={system} />}
    </Combobox>
  );
}

interface ChoicesProps {
  text: string;
  typedCode: string;
  system: 'icd10' | 'supply_item';
}

/** Mounted while the list is open: only then is anything searched for. */
function Choices({ text, typedCode, system }: ChoicesProps) {
  const isItems = system === 'supply_item';
  // Diagnoses need two letters before a search, while items are listed for an empty box too.
  const found = useSearch(text, isItems ? items : diagnoses, { atLeast: isItems ? 0 : 2 });
  // Conditions that do not hold leave false behind, which the filter removes. For items an empty
  // result reads differently with and without typed words: no match, or no items at this facility.
  const notes = [
    isItems && found.none && (text.trim() ? 'No item matches.' : 'No pharmacy items at this facility.'),
    !isItems && found.error instanceof ApiError && found.error.isForbidden && CANNOT_SEARCH,
    isItems && Boolean(found.error) && 'The pharmacy items could not be searched.',
  ].filter(Boolean);
  // Avoids an empty dropdown, for instance after the first letter of a diagnosis.
  if (!typedCode && found.items.length === 0 && notes.length === 0) return null;
  return (
    <Combobox.Dropdown>
      <Combobox.Options
        mah={280}
        style={{ overflowY: 'auto' }}
        aria-label={isItems ? 'Pharmacy items' : 'Diagnoses'}
      >
        {typedCode && (
          <Combobox.Option value={JSON.stringify([typedCode, ''])}>Use code {typedCode}</Combobox.Option>
        )}
        {found.items.map(({ key, code, name }) => (
          <Combobox.Option
            key={key}
            value={JSON.stringify([code, name])}
            disabled={!code}
            title={code ? undefined : 'No ICD-10 code on file for this diagnosis'}
          >
            {code && <b>{code}</b>} {name}
            {!code && ' (no ICD-10 code)'}
          </Combobox.Option>
        ))}
      </Combobox.Options>
      {notes.map(note => (
        <Text key={String(note)} size="sm" c="dimmed" p="xs" role="status">
          {note}
        </Text>
      ))}
    </Combobox.Dropdown>
  );
}
