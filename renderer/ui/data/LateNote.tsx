import { type ReactNode, useRef } from 'react';
import { useAllThere } from './useAllThere';
import { useFirstFieldLater } from './useFirstFieldLater';
import type { LoadedState } from './useLoaded';
import './data.css';

interface LateNoteProps {
  /** What decides whether there is a note. */
  of: readonly Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>[];
  /** Nothing where there is none. */
  children: ReactNode;
}

/** A note among the fields of a dialog that comes a moment later, if at all: what is below it, and the buttons, are seen then. */
export function LateNote({ of, children }: LateNoteProps) {
  const isThere = useAllThere(...of);
  const dialog = useRef<HTMLElement>(null);
  useFirstFieldLater(dialog, isThere);
  const find = (mark: HTMLElement | null) => {
    if (mark) dialog.current = mark.closest<HTMLElement>('[role=dialog]');
  };
  return (
    <>
      {children}
      {!isThere && <span ref={find} data-awaited-head />}
    </>
  );
}
