/*
 * Draws one day as 24 rows of hours crossed by a column for each doctor, and lets a card be
 * dragged to another hour. The rows are grouped into columns that keep their former order, and
 * each hour row is both a drop target and a line of cells. A cell offers a booking button, a
 * single card or a summary of several, and each reports through its own callback. Dropping only
 * reports the id and the hour: the grid changes when the caller passes new rows.
 */
import {
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useDraggable,
  useDroppable,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { Text } from '@mantine/core';
import { type CSSProperties, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { idOf } from '#core/kit/answers';
import { timeNow, today } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { Appointment } from '../../services/appointment';
import { hourText, namesakesIn, resolvePatientName } from '../appointmentNames';
import { boardStatusOf, type QueueFilter } from '../queue/queueRules';
import { announcementsFor, HOW_TO_DRAG, hourByHour, hourUnderCard, upAndDown } from './dragRules';
import {
  condensedNames,
  type GridColumn,
  gridColumns,
  inFormerOrder,
  isMovable,
  trafficOf,
} from './scheduleGridRules';
import { useSidewaysWheel } from './useSidewaysWheel';
import './schedule-grid.css';

/**
 * The grid owns no appointments. It remembers just the order of the columns and the card being
 * dragged.
 */
interface ScheduleGridProps {
  rows: readonly Appointment[];
  day: string;
  onOpen: (appointment: Appointment) => void;
  onMove: (id: string, hour: number) => void;
  /** Somebody wants to book on this hour; the doctor's key is empty while nobody is booked. */
  onBook: (hour: number, doctorKey: string) => void;
  /** More than one appointment in an hour: the queue shows them all. */
  onCrowd: (filter: QueueFilter) => void;
}

const HOURS = Array.from({ length: 24 }, (_, hour) => hour);
const clock = (hour: number) => `${twoDigits(hour)}:00`;

/** A day by hours and doctors. */
export function ScheduleGrid(props: ScheduleGridProps) {
  const { rows, day, onMove } = props;
  const box = useRef<HTMLDivElement>(null);
  const head = useRef<HTMLDivElement>(null);
  // The id of the dragged card, empty when none is. Drop and cancel must both clear it.
  const [moving, setMoving] = useState('');
  useSidewaysWheel(box);
  const sensors = useSensors(
    // A click opens the card; only a movement drags it.
    useSensor(PointerSensor, { activationConstraint: { distance: 6 } }),
    useSensor(KeyboardSensor, {
      coordinateGetter: hourByHour,
      keyboardCodes: { start: ['Space'], cancel: ['Escape'], end: ['Space', 'Enter'] },
    }),
  );
  // The columns as last shown. If the order was A, B and a move makes B appear first in the rows,
  // A still stands first, and a new doctor C joins at the end. For another day the memory is not
  // used.
  const [former, setFormer] = useState<{ day: string; keys: string[] }>({ day, keys: [] });
  const columns = inFormerOrder(gridColumns(rows, day), former.day === day ? former.keys : []);
  const keys = columns.map(({ key }) => key);
  // Set while rendering, so React renders again at once with the new order. The comparison is what
  // stops the loop: sorting by the stored keys gives the same keys back.
  if (former.day !== day || former.keys.join() !== keys.join()) setFormer({ day, keys });
  const nameOf = (id: string) => {
    const row = rows.find(each => idOf(each) === id);
    return row ? resolvePatientName(row) : 'The appointment';
  };
  // Without a row under the card nothing is reported. Ids come back from the drag library as
  // strings or numbers, hence the conversions.
  const drop = ({ active, over }: DragEndEvent) => {
    setMoving('');
    if (over) onMove(String(active.id), Number(over.id));
  };
  // Up to three doctors share the width. From four on each column is fixed, so four need 56 + 4 ×
  // 220 = 936 pixels and may have to scroll sideways.
  const width = columns.length > 3 ? '220px' : 'minmax(0, 1fr)';
  const layout = { '--sg-columns': `56px repeat(${columns.length}, ${width})` } as CSSProperties;
  const numberOf = namesakesIn(rows);
  // Hours 7 to 18 keep their full height even when empty. Hour 19 is quiet only while no column
  // has anybody in it.
  const isQuiet = (hour: number) =>
    (hour < 7 || hour > 18) && columns.every(column => !column.cells.get(hour));

  return (
    <div className="sg" style={layout}>
      <div className="sg-legend">
        <span data-traffic="low">Low</span>
        <span data-traffic="moderate">Moderate</span>
        <span data-traffic="high">High traffic</span>
      </div>
      <div className="sg-head" ref={head}>
        <div className="sg-row">
          <span className="sg-time" />
          {columns.map(column => (
            <Heading key={column.key} column={column} />
          ))}
        </div>
      </div>
      <DndContext
        sensors={sensors}
        collisionDetection={hourUnderCard}
        modifiers={[upAndDown]}
        accessibility={{
          announcements: announcementsFor(nameOf),
          screenReaderInstructions: { draggable: HOW_TO_DRAG },
        }}
        onDragStart={({ active }) => setMoving(String(active.id))}
        onDragEnd={drop}
        onDragCancel={() => setMoving('')}
      >
        <div
          className="sg-body"
          ref={box}
          onScroll={event => {
            // The head lies outside the scrolling box, so it has to be moved along or the names
            // would stand over the wrong columns.
            if (head.current) head.current.scrollLeft = event.currentTarget.scrollLeft;
          }}
        >
          {HOURS.map(hour => (
            <HourRow
              key={hour}
              hour={hour}
              columns={columns}
              quiet={isQuiet(hour)}
              moving={moving}
              numberOf={numberOf}
              {...props}
            />
          ))}
        </div>
      </DndContext>
      <Text size="xs" c="dimmed" className="ap-hint">
        24-hour timeline · column color = each doctor's traffic (green→yellow→red) · drag a card to reschedule
        · click an empty slot to book · click a multi-patient card to view that range in Queue
      </Text>
    </div>
  );
}

function Heading({ column: { key, name, count } }: { column: GridColumn }) {
  return (
    <span
      className="sg-doctor"
      data-traffic={trafficOf(count)}
      title={`${name} — ${counted(count, 'appointment')}`}
    >
      <b>{name}</b>
      {key && <small>{counted(count, 'appt')}</small>}
    </span>
  );
}

interface HourRowProps extends ScheduleGridProps {
  hour: number;
  columns: readonly GridColumn[];
  /** An hour of the night without anybody takes little room. */
  quiet: boolean;
  /**
   * Id of the card being dragged, or empty.
   */
  moving: string;
  /** Of somebody whose name is not theirs alone. */
  numberOf: (appointment: Appointment) => string;
}

function HourRow(props: HourRowProps) {
  const { hour, columns, quiet, moving, numberOf, day, onOpen, onBook, onCrowd } = props;
  // The whole row is one target, named by its number. The arrow keys rely on this, since they find
  // the neighbouring row by adding or subtracting one.
  const { setNodeRef, isOver } = useDroppable({ id: hour });
  // Read at rendering; no timer here moves the mark to the next hour.
  const isNow = day === today() && timeNow().getHours() === hour;
  return (
    <div className="sg-row" ref={setNodeRef} data-quiet={quiet || undefined} data-now={isNow || undefined}>
      <span className="sg-time">{clock(hour)}</span>
      {columns.map(column => {
        const { key, name } = column;
        const own = column.cells.get(hour) ?? [];
        // The row spans all doctors, but a card keeps its own, so only the cell in the column that
        // holds the dragged card is marked.
        const isTarget =
          isOver && [...column.cells.values()].some(cell => cell.some(row => idOf(row) === moving));
        // None, one or several decides what the cell shows. Only a card standing alone can be
        // dragged; several in one hour are reached through the queue.
        const [first, ...others] = own;
        return (
          <span
            key={key}
            className="sg-cell"
            data-traffic={trafficOf(own.length)}
            data-target={isTarget || undefined}
          >
            {!first && (
              <button
                type="button"
                className="sg-free"
                // There are hundreds; "Book appointment" above is the keyboard's way.
                tabIndex={-1}
                aria-label={key ? `Book ${name} at ${clock(hour)}` : `Book at ${clock(hour)}`}
                onClick={() => onBook(hour, key)}
              />
            )}
            {first && others.length === 0 && (
              <Card appointment={first} number={numberOf(first)} onOpen={onOpen} />
            )}
            {others.length > 0 && (
              <button
                type="button"
                className="sg-card"
                title={`${own.length} appointments at ${clock(hour)} — click to view in Queue`}
                onClick={() => onCrowd({ doctorKey: key, doctorName: name, hour, day })}
              >
                <span>{condensedNames(own)}</span>
                <small>{own.length} appts</small>
              </button>
            )}
          </span>
        );
      })}
    </div>
  );
}

type CardProps = { appointment: Appointment; number: string } & Pick<ScheduleGridProps, 'onOpen'>;

function Card({ appointment, number, onOpen }: CardProps) {
  // The id must be the one that the drop handler and the target mark compare with. A card that may
  // not move is disabled here, which also leaves it without drag listeners.
  const { attributes, listeners, setNodeRef, transform, isDragging } = useDraggable({
    id: idOf(appointment),
    disabled: !isMovable(appointment),
  });
  const { label, color } = boardStatusOf(appointment);
  const name = [resolvePatientName(appointment), number].filter(Boolean).join(' · ');
  // The tints follow the status colour. Just the vertical shift is applied, so the card stays in
  // its column while it is dragged.
  const style = {
    '--sg-tint': `var(--mantine-color-${color}-light)`,
    '--sg-ink': `var(--mantine-color-${color}-light-color)`,
    ...(transform && { transform: `translateY(${transform.y}px)` }),
  } as CSSProperties;
  // The drag attributes are left off an immovable card, or a screen reader would present it as
  // draggable. Its click still opens the appointment.
  return (
    <button
      type="button"
      ref={setNodeRef}
      className="sg-card"
      data-movable={isMovable(appointment) || undefined}
      data-dragging={isDragging || undefined}
      style={style}
      title={`${name} · ${label}`}
      {...(isMovable(appointment) && attributes)}
      {...listeners}
      onClick={() => onOpen(appointment)}
    >
      <time>{hourText(appointment)}</time>
      <span>{name}</span>
    </button>
  );
}
