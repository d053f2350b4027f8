import { useState } from 'react';

/**
 * A key for a form that stands open all the time: what a colleague saves appears in it, as long as nobody types there.
 * The form tells through the second part whether somebody does.
 */
export function useFormKey(newest: string) {
  const [typed, setTyped] = useState(false);
  const [shown, setShown] = useState(newest);
  if (!typed && shown !== newest) setShown(newest);
  return [shown, setTyped] as const;
}
