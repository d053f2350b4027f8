import { CloseButton, Popover, ScrollArea, UnstyledButton } from '@mantine/core';
import { IconBell } from '@tabler/icons-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { notificationsService } from '../messaging/services/notificationsService';
import { type BellNotification, bellItems, unreadCount } from './notificationRules';

export type { BellNotification };

interface NotificationBellProps {
  userId?: string;
  isLab?: boolean;
  fetchFn?: () => Promise<unknown>;
  markAllReadFn?: (ids: string[]) => Promise<unknown>;
  onNotificationClick?: (item: BellNotification) => void;
  onIconClick?: () => void;
}

function seenOnDevice(key: string): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(stored) ? stored.map(String) : [];
  } catch {
    return [];
  }
}

function serverUnread(answer: unknown): number | undefined {
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  return typeof meta.unreadCount === 'number' && Number.isFinite(meta.unreadCount)
    ? meta.unreadCount
    : undefined;
}

const ehrSource = {
  list: (userId: string) => notificationsService.getByUser(userId, { limit: 30 }),
  markAll: () => notificationsService.markAllAsRead(),
};
const labSource = {
  list: (userId: string) => lisClient.get(path`/notifications/user/${userId}`),
  markAll: () => lisClient.post('/notifications/mark-all-read', {}, { collection: 'lab-notifications' }),
};

export function NotificationBell(props: NotificationBellProps) {
  const { userId, isLab = false, fetchFn } = props;
  const [open, setOpen] = useState(false);
  const [items, setItems] = useState<BellNotification[]>([]);
  const [serverCount, setServerCount] = useState<number>();
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('ready');
  const newest = useRef(0);
  const key = `notif_read_${isLab ? 'lab_' : ''}${userId || 'surveillance'}`;
  const source = isLab ? labSource : ehrSource;

  const load = useCallback(async () => {
    if (!fetchFn && !userId) return;
    newest.current += 1;
    const asked = newest.current;
    setState('loading');
    try {
      const answer = fetchFn ? await fetchFn() : await source.list(userId!);
      if (asked !== newest.current) return;
      setItems(bellItems(answer, seenOnDevice(key)));
      setServerCount(serverUnread(answer));
      setState('ready');
    } catch {
      if (asked !== newest.current) return;
      setItems([]);
      setServerCount(undefined);
      setState('failed');
    }
  }, [userId, fetchFn, source, key]);

  useEffect(() => {
    void load();
    return () => {
      // An answer that arrives for the former person must not show under the next one.
      newest.current += 1;
    };
  }, [load]);

  const unread = unreadCount(items, serverCount);
  const markAll = async () => {
    const ids = items.map(item => item.id).filter(Boolean);
    try {
      localStorage.setItem(key, JSON.stringify([...new Set([...seenOnDevice(key), ...ids])]));
    } catch {
      // They then stay read until the next load.
    }
    setItems(items.map(item => ({ ...item, read: true })));
    await (props.markAllReadFn ? props.markAllReadFn(ids) : source.markAll()).catch(() => undefined);
  };
  const toggle = () => {
    if (props.onIconClick) return props.onIconClick();
    if (!open) void load();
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
            <UnstyledButton className="sh-pill-action" onClick={() => void markAll()}>
              Mark all as read
            </UnstyledButton>
          )}
          <CloseButton aria-label="Close notifications" onClick={() => setOpen(false)} />
        </div>
        <ScrollArea.Autosize mah={420}>
          {items.map(item => (
            <UnstyledButton
              key={item.id}
              className="sh-note"
              data-unread={!item.read || undefined}
              onClick={() => {
                setOpen(false);
                props.onNotificationClick?.(item);
              }}
            >
              <strong>{item.title}</strong>
              {item.message && <span>{item.message}</span>}
              <small>{item.time}</small>
            </UnstyledButton>
          ))}
          {items.length === 0 && (
            <p className="sh-notes-empty" role="status">
              {state === 'loading' && 'Loading...'}
              {state === 'ready' && 'No notifications'}
              {state === 'failed' && 'Notifications could not be loaded.'}
            </p>
          )}
        </ScrollArea.Autosize>
      </Popover.Dropdown>
    </Popover>
  );
}
