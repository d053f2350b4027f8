import { TagsInput, type TagsInputProps } from '@mantine/core';
import { useEffect, useState } from 'react';
import { withReactions } from '#core/clinical/allergyState';
import { knownAllergenOptions, loadCommonAllergens, loadNoKnownAllergyOptions } from './allergenLists';
import { allergenSuggestions } from './allergenRules';

function useAllergenOptions() {
  const [options, setOptions] = useState(knownAllergenOptions);
  useEffect(() => {
    let isShown = true;
    Promise.all([loadNoKnownAllergyOptions(), loadCommonAllergens()]).then(([noKnown, common]) => {
      if (isShown) setOptions([...noKnown, ...common]);
    });
    return () => {
      isShown = false;
    };
  }, []);
  return options;
}

interface CommonAllergensDatalistProps {
  /** Named by the text field as its `list`. */
  id: string;
  value?: string;
  commaList?: boolean;
  exclude?: readonly string[];
}

/** Suggestions for a plain text field, so that an allergy is spelled alike everywhere. */
export function CommonAllergensDatalist({ id, ...input }: CommonAllergensDatalistProps) {
  const options = useAllergenOptions();
  return (
    <datalist id={id}>
      {allergenSuggestions(options, input).map(name => (
        <option key={name} value={name} />
      ))}
    </datalist>
  );
}

interface AllergiesInputProps extends Pick<TagsInputProps, 'label' | 'description' | 'disabled' | 'error'> {
  value: string[];
  onChange: (names: string[]) => void;
}

/** A person's allergies, each an entry of its own, with the same suggestions. */
export function AllergiesInput({ value, onChange, ...field }: AllergiesInputProps) {
  const options = useAllergenOptions();
  // The server's list comes while somebody reads the built-in one: a press must not reach another substance.
  const [offered, offer] = useState<typeof options>();
  const [before] = useState(value);
  return (
    <TagsInput
      {...field}
      value={value}
      onChange={names => {
        const own = names.filter(name => before.includes(name));
        // A comma ends an entry, and many write "penicillin, rash": that is one allergy.
        onChange([...own, ...withReactions(names.filter(name => !own.includes(name)))]);
      }}
      data={allergenSuggestions(offered ?? options, { exclude: value })}
      onDropdownOpen={() => offer(options)}
      onDropdownClose={() => offer(undefined)}
      placeholder={value.length === 0 ? 'Penicillin, peanut …' : undefined}
      maxDropdownHeight={240}
      acceptValueOnBlur
    />
  );
}
