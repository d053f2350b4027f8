import { Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { isOfflineError, isRefusal, statusOf } from '#core/http/ApiError';
import { Toast } from '#ui/feedback/Toast';

const COUNTS_ONCE =
  'The same was tried before without an answer, and both count as one. If this was a second one, record it again.';

/**
 * After a payment that nobody answered: whether it arrived is unknown, and pressing again is the same payment once
 * more. Give `onFailed` to the draft and draw `hint` above its buttons.
 */
export function useUnclearPayment() {
  const [isUnclear, setUnclear] = useState(false);
  const [openedAt] = useState(Date.now);
  useEffect(
    () =>
      listen('velto:write-repeated', ({ savedAt }) => {
        // Who opened the form anew may have taken money a second time, which would be missing without a word.
        if (savedAt < openedAt) Toast.warning(COUNTS_ONCE, 0);
      }),
    [openedAt],
  );
  return {
    /** True where nobody knows. */
    onFailed: (error: unknown): boolean => {
      const isOpen =
        isOfflineError(error) ||
        (statusOf(error) ?? 0) >= 500 ||
        // A busy server or an ended session tells nothing of what was sent before.
        (isUnclear && !isRefusal(error));
      setUnclear(isOpen);
      return isOpen;
    },
    hint: isUnclear && (
      <Text size="sm" c="yellow.8" mb="md" role="status">
        It may have arrived all the same. Press again without changing anything: it is counted only once.
      </Text>
    ),
  };
}
