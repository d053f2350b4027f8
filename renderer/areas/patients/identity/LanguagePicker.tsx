import { Select } from '@mantine/core';
import type { CSSProperties } from 'react';
import { LANGUAGES, languageLabel } from '../shared/languages';

interface LanguagePickerProps {
  label?: string;
  /** The record's field, handed back with the choice. */
  field?: string;
  /** A language code. */
  value?: string | null;
  onChange: (field: string, code: string) => void;
  inputStyle?: CSSProperties;
}

const OPTIONS = LANGUAGES.map(({ code, name }) => ({ value: code, label: `${name} (${code})` }));

/** The language that a patient prefers, found by its name or code. */
export function LanguagePicker(props: LanguagePickerProps) {
  const { label = 'Preferred Language', field = 'preferredLanguage', value, onChange } = props;
  const code = value?.trim() ?? '';
  const known = LANGUAGES.find(language => language.code === code.toLowerCase());
  // Older records name languages that the list lacks: they stay until somebody chooses another.
  const data =
    code && !known ? [{ value: code, label: `${languageLabel(code)} (${code})` }, ...OPTIONS] : OPTIONS;
  return (
    <Select
      label={label}
      data={data}
      value={known?.code ?? (code || null)}
      onChange={next => onChange(field, next ?? '')}
      searchable
      clearable
      maxDropdownHeight={240}
      placeholder="Select Language"
      nothingFoundMessage="No languages found"
      clearButtonProps={{ title: 'Clear selection', 'aria-label': 'Clear selection' }}
      styles={props.inputStyle && { input: props.inputStyle }}
    />
  );
}
