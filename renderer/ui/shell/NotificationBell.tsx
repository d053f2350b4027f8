import { CloseButton, Popover, ScrollArea, UnstyledButton } from '@mantine/core';
import { IconBell } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { warningInWords } from '#core/clinical/patientWarnings';
import { path } from '#core/kit/paths';
import { hasLabSession } from '#core/lab/labSession';
import { lisClient } from '#core/lab/lisClient';
import { Oldness } from '../data/Loaded';
import { useLoaded } from '../data/useLoaded';
import { notificationsService } from '../messaging/services/notificationsService';
import { type BellNotification, bellItems, serverUnread, unreadCount } from './notificationRules';

export type { BellNotification };

interface NotificationBellProps {
  userId?: string;
  isLab?: boolean;
  /** Another source of the list. A new function loads anew, so keep it the same between drawings. */
  fetchFn?: () => Promise<unknown>;
  markAllReadFn?: (ids: string[]) => Promise<unknown>;
  onNotificationClick?: (item: BellNotification) => void;
  /** Takes the place of the panel. */
  onIconClick?: () => void;
}

/** The notifications that were read on this device; some of them the server still counts. */
function seenOnDevice(key: string): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(stored) ? stored.map(String) : [];
  } catch {
    return [];
  }
}

const ehrSource = {
  list: (userId: string) => notificationsService.getByUser(userId, { limit: 30 }),
  markAll: () => notificationsService.markAllAsRead(),
};
const labSource = {
  list: (userId: string) => lisClient.get(path`/notifications/user/${userId}`),
  markAll: () => lisClient.post('/notifications/mark-all-read', {}, { collection: 'lab-notifications' }),
};

const LOOKING_MS = 60_000;

/** What the signed-in person was told, behind a bell that shows when some of it is new. */
export function NotificationBell(props: NotificationBellProps) {
  const { userId = '', isLab = false, fetchFn } = props;
  const [open, setOpen] = useState(false);
  const [marked, setMarked] = useState<string[]>([]);
  const close = useRef<HTMLButtonElement>(null);
  const source = isLab ? labSource : ehrSource;
  const key = `notif_read_${isLab ? 'lab_' : ''}${userId || 'surveillance'}`;

  const isStranger = isLab && !fetchFn && !hasLabSession();
  const notes = useLoaded({
    choice: [isLab, userId, fetchFn !== undefined],
    when: !isStranger && (fetchFn !== undefined || userId !== ''),
    load: () => (fetchFn ? fetchFn() : source.list(userId)),
    // The frame stays all shift long, and some news, such as a critical picture, is told here alone.
    every: LOOKING_MS,
    // Each screen may bring a frame of its own, whose bell must not forget the dot for a moment.
    remember: 'notifications',
  });
  const { data, reload } = notes;
  const asked = useRef(fetchFn);
  useEffect(() => {
    if (asked.current === fetchFn) return;
    asked.current = fetchFn;
    void reload();
  }, [fetchFn, reload]);

  const items = data === undefined ? [] : bellItems(data, [...seenOnDevice(key), ...marked]);
  const unread = unreadCount(items, serverUnread(data));
  const markAll = () => {
    const ids = items.map(item => item.id).filter(Boolean);
    setMarked(ids);
    // The button that was pressed goes away: without the focus the panel would no longer hear the keyboard.
    close.current?.focus();
    try {
      localStorage.setItem(key, JSON.stringify([...new Set([...seenOnDevice(key), ...ids])]));
    } catch {
      // They stay read as long as this bell.
    }
    const atServer = props.markAllReadFn ? props.markAllReadFn(ids) : source.markAll();
    atServer.then(reload, () => undefined);
  };
  const emptyText = isStranger
    ? 'Sign in to the laboratory to see its notifications.'
    : notes.loading
      ? 'Loading...'
      : notes.error
        ? 'Notifications could not be loaded.'
        : 'No notifications';
  const toggle = () => {
    if (props.onIconClick) return props.onIconClick();
    if (!open && !isStranger) void reload();
    setOpen(!open);
  };

  return (
    <Popover
      opened={open}
      onChange={setOpen}
      position="bottom-end"
      offset={8}
      width={360}
      trapFocus
      returnFocus
    >
      <Popover.Target>
        <UnstyledButton
          className="sh-round"
          data-open={open || undefined}
          title="Notifications"
          aria-label={unread > 0 ? 'Notifications, some unread' : 'Notifications'}
          onClick={toggle}
        >
          <IconBell size={20} />
          {unread > 0 && <span className="sh-corner-dot" />}
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown p={0} aria-label="Notifications">
        <div className="sh-notes-head">
          <strong>Notifications</strong>
          {unread > 0 && (
            <UnstyledButton className="sh-pill-action" onClick={markAll}>
              Mark all as read
            </UnstyledButton>
          )}
          <CloseButton ref={close} aria-label="Close notifications" onClick={() => setOpen(false)} />
        </div>
        {data !== undefined && <Oldness from={notes} />}
        <ScrollArea.Autosize mah={420}>
          {items.map((item, index) => (
            <UnstyledButton
              key={item.id || index}
              className="sh-note"
              data-unread={!item.read || undefined}
              onClick={() => {
                setOpen(false);
                props.onNotificationClick?.(item);
              }}
            >
              <strong>{item.title}</strong>
              {item.message && <span>{warningInWords(item.message)}</span>}
              <small>{item.time}</small>
            </UnstyledButton>
          ))}
          {items.length === 0 && (
            <p className="sh-notes-empty" role="status">
              {emptyText}
            </p>
          )}
        </ScrollArea.Autosize>
      </Popover.Dropdown>
    </Popover>
  );
}
