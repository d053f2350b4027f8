import { Text } from '@mantine/core';
import { useState } from 'react';
import { isOfflineError, isRefusal, statusOf } from '#core/http/ApiError';
import { useUnanswered } from '../dialogs/unsaved';

/**
 * After something that nobody answered: whether it arrived is unknown, and pressing again is the same once more. Give
 * `onFailed` to the draft and draw `hint` above its buttons.
 */
export function useUnclear() {
  const [isUnclear, setUnclear] = useState(false);
  useUnanswered(isUnclear);
  return {
    /** True where nobody knows. */
    onFailed: (error: unknown): boolean => {
      const isOpen =
        // Without a line nothing has left this device.
        (isOfflineError(error) && (error.mayHaveArrived || error.isTimeout) === true) ||
        (statusOf(error) ?? 0) >= 500 ||
        // A busy server or an ended session tells nothing of what was sent before.
        (isUnclear && !isRefusal(error));
      setUnclear(isOpen);
      return isOpen;
    },
    /** After a later try has come through, where the page stays open. */
    onDone: () => setUnclear(false),
    hint: isUnclear && (
      <Text size="sm" c="yellow.8" mb="md" role="status">
        It may have arrived anyway. Pressed again here without a change, it is counted only once.
      </Text>
    ),
  };
}
