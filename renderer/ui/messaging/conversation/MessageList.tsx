/*
 * Shows the loaded messages grouped by day, filters them by the search text and manages the scroll
 * position. The ref `place` remembers between renders whether the reader was at the end, how high
 * the list was and which messages came first and last. The layout effect compares this with the
 * new messages to decide where to scroll, and onScroll keeps the atEnd part current. Older
 * messages are asked for near the top or by the button.
 */
import { Button, Loader } from '@mantine/core';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { EmptyState } from '../../feedback/EmptyState';
import { Skeleton, SkeletonRepeat } from '../../feedback/Skeleton';
import { plainTextOf } from '../messageText';
import type { ChatMessage } from '../services/chatTypes';
import { groupByDay } from './conversationRules';

interface MessageListProps {
  messages: readonly ChatMessage[];
  me: string;
  search: string;
  hasMore: boolean;
  loadingOlder: boolean;
  onOlder: () => void;
  children: (message: ChatMessage) => ReactNode;
}

/**
 * Distance in pixels from the top or the end that still counts as being there.
 */
const NEAR = 60;

/**
 * Expects `text` in lower case already, as only the message's side is lowered here.
 */
function matches({ content, attachmentFileName }: ChatMessage, text: string): boolean {
  return [plainTextOf(content), attachmentFileName ?? ''].some(each => each.toLowerCase().includes(text));
}

/** The messages of a conversation, by day. Stays at the end while new ones come, and in place for older ones. */
export function MessageList(props: MessageListProps) {
  const { messages, me, hasMore, loadingOlder, onOlder } = props;
  const box = useRef<HTMLDivElement>(null);
  const place = useRef({ atEnd: true, height: 0, first: '', last: '' });
  const text = props.search.trim().toLowerCase();
  const shown = text ? messages.filter(each => matches(each, text)) : messages;

  // Runs before the browser paints, so the reader sees no jump. At the end, or after a new message
  // of one's own, the list goes to the end. If older messages were put in front, the growth is
  // added: from 1000 to 1600 high, a scrollTop of 40 becomes 640 and the same message stays in
  // view.
  useLayoutEffect(() => {
    const list = box.current;
    if (!list) return;
    const { atEnd, height, first, last } = place.current;
    const newest = messages.at(-1);
    const sent = newest && newest.id !== last && newest.senderId === me;
    const oldest = messages[0]?.id ?? '';
    if (atEnd || sent) list.scrollTop = list.scrollHeight;
    else if (oldest !== first) list.scrollTop += list.scrollHeight - height;
    place.current = {
      atEnd: atEnd || Boolean(sent),
      height: list.scrollHeight,
      first: oldest,
      last: newest?.id ?? '',
    };
  }, [messages, me]);

  // An answer above the field takes room from the list: its end must stay in sight.
  const isShown = shown.length > 0;
  // The list element exists only while something is shown, so the observer must be attached anew
  // when messages appear again, for instance after a search without matches.
  useEffect(() => {
    const list = box.current;
    if (!isShown || !list) return;
    const watch = new ResizeObserver(() => {
      if (place.current.atEnd) list.scrollTop = list.scrollHeight;
    });
    watch.observe(list);
    return () => watch.disconnect();
  }, [isShown]);

  const onScroll = () => {
    const list = box.current;
    if (!list) return;
    // With a height of 2000, a scrollTop of 1350 and 600 visible, 50 remain, which is below 60 and
    // counts as the end.
    place.current.atEnd = list.scrollHeight - list.scrollTop - list.clientHeight < NEAR;
    // A list too short to scroll is near both ends; the last condition keeps it from loading page
    // after page by itself, and the button remains for that.
    if (list.scrollTop < NEAR && hasMore && !place.current.atEnd) onOlder();
  };

  if (messages.length === 0) {
    return (
      <EmptyState type="messages" title="No Messages" description="No messages in this conversation yet." />
    );
  }
  // There are messages, but none of those loaded so far match. The text is repeated as typed, not
  // in lower case.
  if (shown.length === 0) {
    const typed = props.search.trim();
    return <EmptyState type="messages" title="No matches" description={`No messages match "${typed}".`} />;
  }
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached with the keyboard
    <div ref={box} className="msg-list" role="log" aria-label="Messages" tabIndex={0} onScroll={onScroll}>
      {loadingOlder && <Loader size="sm" mx="auto" my="xs" aria-label="Loading earlier messages" />}
      {hasMore && !loadingOlder && (
        <Button variant="subtle" size="compact-sm" mx="auto" onClick={onOlder}>
          Earlier messages
        </Button>
      )}
      {groupByDay(shown).map(day => (
        <section key={`${day.label} ${day.messages[0]?.id}`} aria-label={day.label}>
          <div className="msg-day">
            <span>{day.label}</span>
          </div>
          {day.messages.map(props.children)}
        </section>
      ))}
    </div>
  );
}

/**
 * Widths vary between 30% and 59% by a fixed rule, so they don't change between renders: index 1
 * gives 47%, index 2 gives 34%. Odd ones stand at the right, like one's own messages.
 */
export const MessageSkeleton = () => (
  <div className="msg-list" aria-busy="true">
    <SkeletonRepeat count={9}>
      {index => (
        <Skeleton
          width={`${30 + ((index * 17) % 30)}%`}
          height={40}
          radius={12}
          style={{ alignSelf: index % 2 ? 'flex-end' : 'flex-start', marginBottom: 12, flexShrink: 0 }}
        />
      )}
    </SkeletonRepeat>
  </div>
);
