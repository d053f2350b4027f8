import type { Announcements, CollisionDetection, KeyboardCoordinateGetter, Modifier } from '@dnd-kit/core';
import { twoDigits } from '#core/kit/words';

/** A card keeps its doctor: it moves through the hours, never into another column. */
export const upAndDown: Modifier = ({ transform }) => ({ ...transform, x: 0 });

/** The hour in which the middle of the card lies. */
export const hourUnderCard: CollisionDetection = ({ collisionRect, droppableRects, droppableContainers }) => {
  const middle = collisionRect.top + collisionRect.height / 2;
  const hour = droppableContainers.find(({ id }) => {
    const rect = droppableRects.get(id);
    return rect !== undefined && rect.top <= middle && middle < rect.bottom;
  });
  return hour ? [{ id: hour.id }] : [];
};

/** The arrow keys move a card from hour to hour, though not all hours are equally high. */
export const hourByHour: KeyboardCoordinateGetter = (event, { currentCoordinates, context }) => {
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.code];
  const { over, droppableRects } = context;
  if (!by || !over) return undefined;
  event.preventDefault();
  const here = droppableRects.get(over.id);
  const there = droppableRects.get(Number(over.id) + by);
  if (!here || !there) return undefined;
  const middleOf = ({ top, height }: { top: number; height: number }) => top + height / 2;
  return { x: currentCoordinates.x, y: currentCoordinates.y + middleOf(there) - middleOf(here) };
};

const clock = (hour: unknown) => `${twoDigits(Number(hour))}:00`;

/** What a screen reader says while a card is moved. */
export const announcementsFor = (nameOf: (id: string) => string): Announcements => ({
  onDragStart: ({ active }) => `${nameOf(String(active.id))} picked up.`,
  onDragOver: ({ over }) => (over ? clock(over.id) : undefined),
  onDragEnd: ({ active, over }) =>
    over ? `${nameOf(String(active.id))} dropped on ${clock(over.id)}.` : 'Dropped outside the schedule.',
  onDragCancel: ({ active }) => `${nameOf(String(active.id))} stays where it was.`,
});

export const HOW_TO_DRAG =
  'Press Space to pick the card up, the arrow keys to change the hour, Space again to drop it, Escape to leave it. Enter opens the appointment.';
