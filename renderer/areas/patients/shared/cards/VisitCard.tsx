import { IconCalendarEvent } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { isOver } from '../orders/orderTab';
import { firstRaised, keyOf } from './cardVocabulary';
import './cards.css';

interface VisitCardProps {
  /** The record itself: one that waits on this device says so. */
  item?: object;
  /** As it is shown. */
  date: string;
  /** How far it is, at the right. */
  chip?: ReactNode;
  /** A colour of the theme for the left edge, where the whole card must be noticed. */
  edge?: string;
  title: ReactNode;
  /** Said before the button: whether there is a report. */
  foot?: ReactNode;
  /** What the card opens; the whole card is then a target. */
  open?: { label: string; onClick: () => void };
  children?: ReactNode;
}

/** One thing that was ordered, given or planned for a patient. */
export function VisitCard({ item, date, chip, edge, title, foot, open, children }: VisitCardProps) {
  return (
    <article
      className="pc-card"
      data-edge={edge ? true : undefined}
      style={edge ? { borderLeftColor: `var(--mantine-color-${edge}-6)` } : undefined}
    >
      <header className="pc-head">
        <span className="pc-date">
          <IconCalendarEvent size={14} aria-hidden="true" />
          {date}
        </span>
        <span>
          <SyncPendingBadge item={item} /> {chip}
        </span>
      </header>
      <p className="pc-title">{title}</p>
      {children}
      {(foot || open) && (
        <footer className="pc-foot">
          <span>{foot}</span>
          {open && (
            <button type="button" className="pc-open" onClick={open.onClick}>
              {open.label}
            </button>
          )}
        </footer>
      )}
    </article>
  );
}

interface PriorityTagProps {
  of: unknown;
  /** Of what was ordered: once it is done nobody has to hurry. */
  status: unknown;
  critical: readonly string[];
}

/** Named only when it is not the usual one. */
export function PriorityTag({ of, status, critical }: PriorityTagProps) {
  const priority = keyOf(of);
  if (!priority || priority === 'routine') return null;
  const urgency = critical.includes(priority) ? 'critical' : (usualColor(priority) ?? 'warning');
  return (
    <div className="pc-tags">
      <Tag color={isOver(status) ? 'neutral' : urgency}>{firstRaised(of)} Priority</Tag>
    </div>
  );
}
