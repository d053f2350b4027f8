import { type MouseEvent, useState } from 'react';

/** Nobody has read a dialog sooner. */
const READ_MS = 600;

/**
 * For the main button of a dialog that comes up by itself: tells an Enter too many, meant for the form before, from an answer.
 * `const isUnread = useUnread(); <Button data-autofocus onClick={event => isUnread(event) || onClose()}>`
 */
export function useUnread(): (event: MouseEvent) => boolean {
  const [shownAt] = useState(() => performance.now());
  // A press of the mouse counts its clicks, one of a key has none.
  return ({ detail }) => detail === 0 && performance.now() - shownAt < READ_MS;
}
