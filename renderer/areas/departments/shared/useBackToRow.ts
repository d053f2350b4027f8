import { useEffect, useRef } from 'react';

/**
 * Closing a patient draws the wide list anew, and with the narrow one goes the button that opened them: whoever works by
 * keyboard goes on at their row.
 */
export function useBackToRow(openId: string | undefined, rows: readonly { _id: string }[]): void {
  const former = useRef(openId);
  useEffect(() => {
    const closed = former.current;
    former.current = openId;
    if (openId || !closed || document.activeElement !== document.body) return;
    const at = rows.findIndex(({ _id }) => _id === closed);
    const row = document.querySelector<HTMLElement>(`.ui-beside-main tr[data-index="${at}"]`);
    (row ?? document.querySelector<HTMLElement>('[data-shell-main]'))?.focus();
  }, [openId, rows]);
}
