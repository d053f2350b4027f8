import type { MouseEvent } from 'react';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';

/**
 * For the button of a form inside a row: a day that was refused as it was typed is none, and without it a level would
 * change at once, or an exception stay for good.
 */
export const whenEntered = (act: () => unknown) => (event: MouseEvent<HTMLElement>) => {
  const form = event.currentTarget.closest<HTMLElement>('.la-stack, .la-row');
  if (!form || !holdsRefusedEntry(form)) void act();
};
