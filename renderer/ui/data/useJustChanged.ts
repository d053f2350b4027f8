import { createContext, useEffect, useState } from 'react';

const MOMENT_MS = 600;

/** Which row of its list something stands in; a `SteadyList` says so to what it draws. */
export const RowPlace = createContext(0);

/**
 * True for a moment after a row's buttons have changed or moved: the second press of a double click was meant for
 * the button that stood there before. `offered` tells what they are, and where.
 */
export function useJustChanged(offered: string, moment = MOMENT_MS): boolean {
  const [settled, setSettled] = useState(offered);
  useEffect(() => {
    if (settled === offered) return;
    const timer = setTimeout(() => setSettled(offered), moment);
    return () => clearTimeout(timer);
  }, [offered, settled, moment]);
  return settled !== offered;
}

/**
 * For buttons that take their row out of a list, so that the next one comes to stand under the pointer:
 * `<Button {...steady(() => note(row))}>`.
 */
export function useSteadyButtons(rows: readonly { key: string }[] = []) {
  const hasMoved = useJustChanged(rows.map(({ key }) => key).join());
  return (press: () => unknown) => ({
    'aria-disabled': hasMoved || undefined,
    onClick: () => {
      if (!hasMoved) press();
    },
  });
}
