import { IconCloudUpload } from '@tabler/icons-react';
import type { CSSProperties } from 'react';
import { isWaiting } from './conversation/conversationRules';
import './sync-badge.css';

interface SyncPendingBadgeProps {
  /** Any record; the badge shows only on one that the server doesn't have yet. */
  item: object | null | undefined;
  label?: string;
  showText?: boolean;
  className?: string;
  style?: CSSProperties;
}

const HINT = 'Saved locally on device. Will automatically sync to the server when connected.';

/** Marks what so far exists only on this device. */
export function SyncPendingBadge(props: SyncPendingBadgeProps) {
  const { item, label = 'Sync Pending', showText = true, className, style } = props;
  if (!isWaiting(item)) return null;
  return (
    <span
      className={['sync-badge sync-pending', className].filter(Boolean).join(' ')}
      style={style}
      title={HINT}
    >
      <IconCloudUpload
        size={13}
        aria-hidden={showText || undefined}
        aria-label={showText ? undefined : label}
      />
      {showText && label}
    </span>
  );
}
