import {
  type Announcements,
  type CollisionDetection,
  closestCenter,
  closestCorners,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  PointerSensor,
  pointerWithin,
  useDraggable,
  useDroppable,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  type AnimateLayoutChanges,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { ActionIcon } from '@mantine/core';
import { IconGripVertical } from '@tabler/icons-react';
import {
  type CSSProperties,
  memo,
  type PointerEventHandler,
  type ReactNode,
  useCallback,
  useMemo,
  useState,
} from 'react';
import './sortable.css';

/** What is carried, or what it is put on. */
export interface SortItem {
  id: string;
  data: Readonly<Record<string, unknown>>;
}

interface SortAreaProps {
  /** What a thing is called, for the chip under the pointer and for screen readers. */
  nameOf: (item: SortItem) => string;
  /** Which things one may be put on; all others when left out. */
  takes?: (carried: SortItem, target: SortItem) => boolean;
  onDrop: (carried: SortItem, target: SortItem) => void;
  children: ReactNode;
}

const HOW =
  'Press Space to pick it up, the arrow keys to move it, Space again to put it down, Escape to leave it.';

// Made once: new ones would draw every thing of every list again. A click still presses what stands there.
const pointer = { activationConstraint: { distance: 5 } };
const keyboard = {
  coordinateGetter: sortableKeyboardCoordinates,
  keyboardCodes: { start: ['Space', 'Enter'], cancel: ['Escape'], end: ['Space', 'Enter'] },
};

const itemOf = ({ id, data }: { id: string | number; data: { current?: Record<string, unknown> } }) => ({
  id: String(id),
  data: data.current ?? {},
});

/**
 * Lists within it are sorted by dragging, and by the keyboard. Things may also be carried from one list to another:
 * `onDrop` says what was put on what. For a single list take `SortableRows`.
 */
export function SortArea({ nameOf, takes, onDrop, children }: SortAreaProps) {
  const [carried, setCarried] = useState<SortItem>();
  const sensors = useSensors(useSensor(PointerSensor, pointer), useSensor(KeyboardSensor, keyboard));

  const underPointer: CollisionDetection = useCallback(
    args => {
      const active = itemOf(args.active);
      const droppableContainers = args.droppableContainers.filter(
        // Over its own place it stays there.
        ({ id, data }) => id === active.id || (takes?.(active, itemOf({ id, data })) ?? true),
      );
      const those = { ...args, droppableContainers };
      const hit = pointerWithin(those);
      if (hit.length === 0) return args.pointerCoordinates ? closestCenter(those) : closestCorners(those);
      // A list lies around its rows: the smallest thing under the pointer is meant.
      const areaOf = (id: string | number) => {
        const rect = args.droppableRects.get(id);
        return rect ? rect.width * rect.height : Infinity;
      };
      return hit.sort((a, b) => areaOf(a.id) - areaOf(b.id)).slice(0, 1);
    },
    [takes],
  );

  const announcements = useMemo((): Announcements => {
    const named = (item: Parameters<typeof itemOf>[0]) => nameOf(itemOf(item));
    return {
      onDragStart: ({ active }) => `${named(active)} picked up.`,
      onDragOver: ({ active, over }) => (over && over.id !== active.id ? `On ${named(over)}.` : undefined),
      onDragEnd: ({ active, over }) =>
        over ? `${named(active)} put on ${named(over)}.` : `${named(active)} stays where it was.`,
      onDragCancel: ({ active }) => `${named(active)} stays where it was.`,
    };
  }, [nameOf]);

  const drop = ({ active, over }: DragEndEvent) => {
    setCarried(undefined);
    if (over && over.id !== active.id) onDrop(itemOf(active), itemOf(over));
  };
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={underPointer}
      accessibility={{ announcements, screenReaderInstructions: { draggable: HOW } }}
      onDragStart={({ active }) => setCarried(itemOf(active))}
      onDragEnd={drop}
      onDragCancel={() => setCarried(undefined)}
    >
      {children}
      <DragOverlay dropAnimation={null}>
        {carried && <div className="ui-carried">{nameOf(carried)}</div>}
      </DragOverlay>
    </DndContext>
  );
}

/** The things of one list, in their order. */
export function SortList({ ids, children }: { ids: readonly string[]; children: ReactNode }) {
  const key = ids.join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same names in another list change nothing
  const items = useMemo(() => [...ids], [key]);
  return (
    <SortableContext items={items} strategy={verticalListSortingStrategy}>
      {children}
    </SortableContext>
  );
}

const still: AnimateLayoutChanges = () => false;

/** One thing of a `SortList`: give `ref` and `style` to its element, and `handle` to a `SortHandle` in it. */
export function useSortItem(id: string, data: SortItem['data'], disabled = false) {
  const item = useSortable({ id, data, disabled, animateLayoutChanges: still });
  const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition } = item;
  const style: CSSProperties | undefined = transform
    ? { transform: CSS.Translate.toString(transform), transition }
    : undefined;
  return {
    ref: setNodeRef,
    style,
    carried: item.isDragging,
    /** Something is held over it. */
    over: item.isOver && !item.isDragging,
    handle: { ref: setActivatorNodeRef, ...attributes, ...listeners, disabled },
  };
}

/** A thing that is carried into a list from elsewhere. Its own button does the same by keyboard. */
export function useCarriable(id: string, data: SortItem['data'], disabled = false) {
  const { setNodeRef, listeners } = useDraggable({ id, data, disabled });
  return {
    ref: setNodeRef,
    onPointerDown: listeners?.onPointerDown as PointerEventHandler<HTMLElement> | undefined,
  };
}

/** A place that takes things, such as a list without any. */
export function useDropZone(id: string, data: SortItem['data']) {
  const { setNodeRef, isOver } = useDroppable({ id, data });
  return { ref: setNodeRef, over: isOver };
}

type SortHandleProps = ReturnType<typeof useSortItem>['handle'] & { label: string };

/** By which a thing is carried; it works by keyboard too. */
export const SortHandle = ({ label, ...handle }: SortHandleProps) => (
  <ActionIcon size="sm" className="ui-sort-handle" aria-label={label} {...handle}>
    <IconGripVertical size={16} />
  </ActionIcon>
);

interface SortableRowsProps<Row> {
  /** What the list holds: "Operations of the day". */
  label: string;
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  nameOf: (row: Row) => string;
  /** The row at `from` is to stand at `to`. */
  onMove: (from: number, to: number) => void;
  children: (row: Row, index: number) => ReactNode;
}

/** A list that people put in order. */
export function SortableRows<Row>(props: SortableRowsProps<Row>) {
  const { label, rows, keyOf, nameOf, onMove, children } = props;
  const keys = rows.map(keyOf);
  const placeOf = ({ id }: SortItem) => keys.indexOf(id);
  return (
    <SortArea
      nameOf={item => {
        const row = rows[placeOf(item)];
        return row ? nameOf(row) : '';
      }}
      onDrop={(carried, target) => onMove(placeOf(carried), placeOf(target))}
    >
      <SortList ids={keys}>
        <ol className="ui-sortable" aria-label={label}>
          {rows.map((row, index) => (
            <SortableRow key={keys[index]} id={keys[index]!} name={nameOf(row)}>
              {children(row, index)}
            </SortableRow>
          ))}
        </ol>
      </SortList>
    </SortArea>
  );
}

const NOTHING = {};

const SortableRow = memo(function SortableRow(props: { id: string; name: string; children: ReactNode }) {
  const { ref, style, carried, handle } = useSortItem(props.id, NOTHING);
  return (
    <li ref={ref} style={style} data-carried={carried || undefined}>
      <SortHandle label={`Move ${props.name}`} {...handle} />
      {props.children}
    </li>
  );
});
