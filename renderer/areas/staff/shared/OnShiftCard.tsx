/*
 * Draws one person at work as a card: who and where, their hours, how full their hands are, and
 * buttons for what the caller allows. The roster row supplies the facts of the shift, while the
 * staff record fills in a missing name or picture and is what every action but messaging hands
 * back. PatientLoad and PresenceTag read nothing but their props, so they can also be drawn
 * outside the card. Nothing is loaded or kept here; each press goes straight to the caller's
 * handler.
 */
import { ActionIcon, Button } from '@mantine/core';
import { IconTrash } from '@tabler/icons-react';
import { formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import type { OnShiftRow } from '../services/onShift';
import type { StaffMember } from '../services/staffMember';
import { STAFF_PRESENCE, titleCaseCode } from '../vocabulary';
import './on-shift-card.css';

interface OnShiftCardProps {
  row: OnShiftRow;
  /** Their staff record; without it only a message can be written. */
  member?: StaffMember;
  /** Nobody knows whether they came: it is reckoned from their usual hours. */
  isByHours?: boolean;
  /**
   * Takes no staff record, unlike the handlers below, so the message button also works for a row
   * without one. Any handler left out takes its button off the card.
   */
  onMessage?: () => void;
  onProfile?: (member: StaffMember) => void;
  onAssignTask?: (member: StaffMember) => void;
  onEdit?: (member: StaffMember) => void;
  onDelete?: (member: StaffMember) => void;
}

/**
 * The order matters: loadOf takes the first bound that lies above the percentage, so the bounds
 * must rise. A bound itself belongs to the next colour: 2 of 4 patients is 50, which is not below
 * 50 and becomes "warning".
 */
const LOADS: readonly [below: number, color: string][] = [
  [25, 'good'],
  [50, 'info'],
  [75, 'warning'],
  [100, 'urgent'],
];

/** How full somebody's hands are, in percent, and the colour that says so. */
function loadOf(load: number, capacity: number): { pct: number; color: string } {
  // A capacity of 0 counts as 1, which avoids dividing by zero. The result is held within 0 to 100
  // because it is also the width of the bar: 6 patients for 4 places is 150, cut to 100. No bound
  // in LOADS lies above 100, so that load falls through to "critical".
  const pct = Math.min(100, Math.max(0, (load / (capacity || 1)) * 100));
  if (pct === 0) return { pct, color: 'neutral' };
  return { pct, color: LOADS.find(([below]) => pct < below)?.[1] ?? 'critical' };
}

export function PatientLoad({ row }: { row: Pick<OnShiftRow, 'patientLoad' | 'patientCapacity'> }) {
  const { patientLoad, patientCapacity } = row;
  // Only a missing number counts as no metric. A load of 0 goes on and is drawn as an empty,
  // neutral bar.
  if (patientLoad === undefined || patientCapacity === undefined)
    return <p className="osc-none">No patient-load metric for this role</p>;
  const { pct, color } = loadOf(patientLoad, patientCapacity);
  return (
    <div className="osc-load">
      <span>Patient load</span>
      <b data-full={pct === 100 || undefined}>{`${patientLoad}/${patientCapacity || 1}`}</b>
      <span className="osc-bar">
        <span style={{ width: `${pct}%`, background: `var(--mantine-color-${color}-6)` }} />
      </span>
    </div>
  );
}

export function PresenceTag({ status, isByHours }: { status: string; isByHours?: boolean }) {
  // Goes before the status, because a presence reckoned from usual hours must not be shown as if
  // it had been reported.
  if (isByHours) return <Tag color="neutral">by usual hours</Tag>;
  // An empty status is read as on shift. A word that STAFF_PRESENCE doesn't know still gets a tag,
  // made from the word itself.
  const word = status || 'on_shift';
  return STAFF_PRESENCE.has(word) ? (
    <STAFF_PRESENCE.Badge of={word} />
  ) : (
    <Tag color="good">{titleCaseCode(word)}</Tag>
  );
}

/** Somebody who is at work: where, until when, how many patients they have, and what can be done about them. */
export function OnShiftCard(props: OnShiftCardProps) {
  const { row, member, isByHours, onMessage, onProfile, onAssignTask, onEdit, onDelete } = props;
  const name = row.name || member?.name || 'Unknown';
  // One word: no line ends with half of it.
  const hours = `${formatTime(row.startTime, '??:??')}–\u2060${formatTime(row.endTime, '??:??')}`;
  // Gives nothing without a handler, so the button is left out altogether. With a handler but no
  // staff record the button stays visible and disabled, since there is nobody to hand to `run`.
  const act = (label: string, run: ((member: StaffMember) => void) | undefined) =>
    run && (
      <Button
        size="compact-sm"
        variant="default"
        aria-label={`${label}: ${name}`}
        disabled={!member}
        onClick={() => member && run(member)}
      >
        {label}
      </Button>
    );
  return (
    <article className="osc" aria-label={name}>
      <header>
        <StoredAvatar name={name} src={row.profilePicture || member?.profilePicture} size={40} />
        <span>
          <b>{name}</b>
          <small>{row.role}</small>
        </span>
        <PresenceTag status={row.status} isByHours={isByHours} />
      </header>
      <p>{`${row.department || 'General'} · ${hours}`}</p>
      <PatientLoad row={row} />
      <footer>
        {onMessage && (
          <Button size="compact-sm" variant="outline" aria-label={`Message: ${name}`} onClick={onMessage}>
            Message
          </Button>
        )}
        {act('Profile', onProfile)}
        {member?.hasTask ? <Tag color="neutral">Assigned</Tag> : act('Assign Task', onAssignTask)}
        {act('Edit', onEdit)}
        {onDelete && (
          <ActionIcon
            size="sm"
            ml="auto"
            variant="subtle"
            color="red"
            title="Delete"
            aria-label={`Delete: ${name}`}
            disabled={!member}
            onClick={() => member && onDelete(member)}
          >
            <IconTrash size={16} />
          </ActionIcon>
        )}
      </footer>
    </article>
  );
}
