import { useState } from 'react';
import { countUnsaved, mayLeave } from '#ui/dialogs/unsaved';

/** `onLeave` of a dialog that holds forms of its own: it asks about them, not about what lies under the dialog. */
export function useInnerForms() {
  const [under] = useState(countUnsaved);
  return async (close: () => void) => {
    if (countUnsaved() <= under || (await mayLeave())) close();
  };
}
