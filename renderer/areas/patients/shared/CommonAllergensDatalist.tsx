import { TagsInput, type TagsInputProps } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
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
  /** Not those that were on record before. */
  const typed = useRef<readonly string[]>([]);
  return (
    <TagsInput
      {...field}
      value={value}
      onChange={names => {
        const isTyped = (name: string) => !value.includes(name) || typed.current.includes(name);
        const others = names.filter(name => !isTyped(name));
        // A comma ends an entry, and many write "penicillin, rash": that is one allergy.
        typed.current = withReactions(names.filter(isTyped));
        onChange([...others, ...typed.current]);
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
