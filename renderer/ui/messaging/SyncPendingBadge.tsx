/*
 * Renders a small mark for a record that isWaiting reports as not yet on the server, and nothing
 * for other records. A refused record gets a red tag with the reason; one still on its way gets a
 * cloud icon with an optional label.
 */
import { IconCloudUpload } from '@tabler/icons-react';
import type { CSSProperties } from 'react';
import { Tag } from '../badges/Tag';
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
/**
 * Stands in as the tooltip when a refused record carries no error text, or an empty one.
 */
const REFUSED = 'Its server did not take it. Whoever entered it finds it under "Not saved".';

/** Marks what so far exists only on this device. */
export function SyncPendingBadge(props: SyncPendingBadgeProps) {
  const { item, label = 'Sync Pending', showText = true, className, style } = props;
  if (!isWaiting(item)) return null;
  const { _syncFailed, _syncError } = item as { _syncFailed?: boolean; _syncError?: string };
  // Refusal comes before the waiting look, and label, showText, className and style have no effect
  // on it.
  if (_syncFailed)
    return (
      <Tag color="critical" title={_syncError || REFUSED}>
        Not saved
      </Tag>
    );
  // With visible text the icon is hidden from screen readers, so the label isn't read twice;
  // without text the icon carries the label itself.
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
