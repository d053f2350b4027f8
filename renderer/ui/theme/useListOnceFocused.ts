import { useState } from 'react';

/**
 * Default props of fields that offer a list: it comes into the page with the field's first focus. Mantine would draw and
 * measure every list along with the page, and most of them are never opened.
 */
export function useListOnceFocused() {
  const [isFocused, setFocused] = useState(false);
  return { comboboxProps: { keepMounted: isFocused }, onFocusCapture: () => setFocused(true) };
}
