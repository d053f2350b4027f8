/*
 * Words one list twice, as a label on a pill and as the text that opens below it. The list is the
 * part of the queue count that belongs to others; while it is empty nothing is drawn.
 */
import { Popover, Text, UnstyledButton } from '@mantine/core';
import { IconUserExclamation } from '@tabler/icons-react';
import { useQueueCount } from './useQueueCount';
import { waitingLabel, waitingText } from './waitingTexts';

/** Colleagues' work that this computer cannot send without them: somebody may call them. */
export function OthersWork() {
  const { others } = useQueueCount();
  if (others.length === 0) return null;
  return (
    <Popover width={320} withArrow withinPortal>
      <Popover.Target>
        <UnstyledButton className="sh-pill">
          <IconUserExclamation size={16} aria-hidden />
          {waitingLabel(others)}
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown>
        <Text size="sm">{waitingText(others)}</Text>
      </Popover.Dropdown>
    </Popover>
  );
}
