/*
 * Shows the state of the running chat as one button, which opens the chat or, after a failure, a
 * popover with the reason. The status comes from `useRunningChat`; the only state kept here is
 * whether somebody has asked for the reason. Every failure except being offline also offers a
 * retry.
 */
import { Button, Popover, Text, UnstyledButton } from '@mantine/core';
import { IconHeadset, IconHeadsetOff } from '@tabler/icons-react';
import { useState } from 'react';
import { settings } from '#core/config/settings';
import { type RunningChat, useRunningChat } from './runningChat';
import './support-chat.css';

/**
 * A status added to `RunningChat` counts as a failure here, and `reasons` does not compile until
 * it has a text.
 */
type Failure = Exclude<RunningChat['status'], 'loading' | 'ready'>;

/**
 * Functions, so that the settings are read when a text is shown and not when the module loads.
 */
const reasons: Record<Failure, () => string> = {
  offline: () =>
    'Offline Mode: Live support chat is unavailable while offline. Your queued data will sync automatically when connectivity is restored.',
  error: () =>
    'The chat page could not be loaded — this build may be missing dist/support-chat-frame/. Run a full rebuild.',
  unreachable: () =>
    `Could not reach the support chat service (${settings.supportChatName}). Check the internet connection, or whether ${settings.supportChatName} is blocked on this network.`,
  timeout: () =>
    'The support chat service did not start within 20 seconds — it may be slow or blocked on this network. Try Retry.',
};

/**
 * The way to the support desk, in the header of every frame. A chat that can't be reached only dims it: whoever
 * wants the chat presses it and reads why. `alone`: on a page without a frame it stands in the window's corner.
 */
export function SupportButton({ alone = false }: { alone?: boolean }) {
  const chat = useRunningChat();
  const [asking, setAsking] = useState(false);
  // Without a chat there is nothing to open, and the button in the corner goes away while the chat
  // is expanded.
  if (!chat || (alone && chat.expanded)) return null;
  const { status, expanded, open, retry } = chat;
  // While the chat loads this is undefined too, so a press then calls `open` and shows no reason.
  const failure = status === 'loading' || status === 'ready' ? undefined : status;
  const name = failure ? 'Support chat, not available' : 'Open support chat';

  // Both are needed: a failure alone opens nothing until somebody presses, and the popover closes
  // by itself once the failure is over.
  return (
    <Popover opened={asking && failure !== undefined} onChange={setAsking} width={320} trapFocus returnFocus>
      <Popover.Target>
        <UnstyledButton
          className={alone ? 'support-alone' : 'sh-round'}
          title={name}
          aria-label={name}
          aria-disabled={status === 'loading' || undefined}
          data-open={expanded || undefined}
          data-quiet={status !== 'ready' || undefined}
          onClick={() => (failure ? setAsking(!asking) : open())}
        >
          {failure ? <IconHeadsetOff size={20} /> : <IconHeadset size={20} />}
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown aria-label="Support chat">
        {failure && failure !== 'offline' && <Text fw={600}>Support chat failed to load.</Text>}
        <Text size="sm">{failure && reasons[failure]()}</Text>
        {failure !== 'offline' && (
          <Button
            size="xs"
            mt="sm"
            onClick={() => {
              // If `asking` stayed true, the popover would open again unasked should the new
              // attempt fail as well.
              setAsking(false);
              retry();
            }}
          >
            Retry
          </Button>
        )}
      </Popover.Dropdown>
    </Popover>
  );
}
