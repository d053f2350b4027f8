/*
 * Renders one calendar task as a list row: its start time in a coloured box, its title, and a line
 * with kind, status, patient and place. Wording comes from taskRules, and opening the row hands
 * the whole task back through onOpen, so the row keeps no state.
 */
import type { CSSProperties } from 'react';
import { Row } from '#ui/page/Rows';
import { clockText, type LabCalendarEvent, taskTypeLabel } from './taskRules';
import './calendar.css';

interface TaskRowProps {
  task: LabCalendarEvent;
  onOpen: (task: LabCalendarEvent) => void;
  /** Also how far it is. */
  withStatus?: boolean;
}

/** A task in a list: when, what kind, where. */
export function TaskRow({ task, onOpen, withStatus = false }: TaskRowProps) {
  const { title, type, location, status, start, video, patientName, faded } = task;
  // A faded task turns grey in both places that use the colour, the time box and the kind.
  const colorHex = faded ? '#475467' : task.colorHex;
  // "9:10 AM" is split at its space into "9:10" and "AM", which stand in separate elements.
  const [time, half] = clockText(start).split(' ');
  return (
    <Row
      icon={
        <span
          className="lcal-time"
          data-over={faded || undefined}
          style={{ '--lcal': colorHex } as CSSProperties}
        >
          <time>{time}</time>
          <small>{half}</small>
        </span>
      }
      title={
        <>
          {video && '📹 '}
          {title}
        </>
      }
      detail={
        <>
          <b className="lcal-type" style={{ '--lcal': colorHex } as CSSProperties}>
            {taskTypeLabel(type)}
          </b>
          {withStatus && status && ` • ${status.replaceAll('_', ' ')}`}
          {patientName && patientName !== title && ` ${patientName}`}
          {location && ` 📍 ${location}`}
        </>
      }
      onOpen={() => onOpen(task)}
    />
  );
}
