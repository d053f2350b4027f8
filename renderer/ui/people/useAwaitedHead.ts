import { useRef } from 'react';
import { type AllergyState, areStillLoading } from '#core/clinical/allergyState';
import { useAllThere } from '../data/useAllThere';
import { useFirstFieldLater } from '../data/useFirstFieldLater';
import '../data/data.css';
import './patient-bar.css';

/**
 * For the element that says at the top of a dialog whom it is about. Allergies come a moment after the name and may take
 * several lines: what is below them in the dialog is seen once it stays where it is.
 */
export function useAwaitedHead(allergies: AllergyState) {
  const data = areStillLoading(allergies) ? undefined : allergies;
  const isThere = useAllThere({ data, error: null, waiting: false });
  const dialog = useRef<HTMLElement>(null);
  useFirstFieldLater(dialog, isThere);
  return {
    ref: (head: HTMLElement | null) => {
      dialog.current = head?.closest<HTMLElement>('[role=dialog]') ?? null;
    },
    'data-awaited-head': !isThere || undefined,
  };
}
