import { ActionIcon, Button, Group, Text } from '@mantine/core';
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import {
  type CSSProperties,
  Fragment,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { partable } from '#core/display/names';
import { formatDay, formatTime, MONTHS, parseDay, timeNow, today, weekdayName } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { useToday } from '../data/useToday';
import { ViewTabs } from '../page/ViewTabs';
import {
  belongsTo,
  daysOfView,
  entriesOn,
  minutesOn,
  type Placed,
  placeEntries,
  type ScheduleBand,
  type ScheduleEntry,
  type ScheduleView,
  stepView,
  touchesDay,
} from './scheduleRules';
import './schedule.css';

const VIEWS: readonly { value: ScheduleView; label: string }[] = [
  { value: 'day', label: 'Day' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'agenda', label: 'Agenda' },
];

interface ScheduleBarProps {
  view: ScheduleView;
  onView: (view: ScheduleView) => void;
  /** "YYYY-MM-DD" */
  day: string;
  onDay: (day: string) => void;
  firstWeekday?: number;
  views?: readonly ScheduleView[];
  /** Today by the hospital's clock, where this computer may have another day. */
  present?: string;
}

function rangeText(view: ScheduleView, day: string, firstWeekday?: number): string {
  const date = parseDay(day);
  if (!date) return '';
  if (view === 'day') return `${weekdayName(date)}, ${formatDay(day)}`;
  if (view === 'month') return `${MONTHS[date.getMonth()]} ${date.getFullYear()}`;
  const days = daysOfView(view, day, firstWeekday);
  return `${formatDay(days[0])} to ${formatDay(days.at(-1))}`;
}

/** Which days a `Schedule` shows, and the way to others. */
export function ScheduleBar(props: ScheduleBarProps) {
  const { view, onView, day, onDay, firstWeekday, views, present } = props;
  return (
    <Group justify="space-between" gap="sm">
      <Group gap={6}>
        <Button variant="default" size="xs" onClick={() => onDay(present ?? today())}>
          Today
        </Button>
        <ActionIcon aria-label="Earlier" onClick={() => onDay(stepView(view, day, -1))}>
          <IconChevronLeft size={18} />
        </ActionIcon>
        <ActionIcon aria-label="Later" onClick={() => onDay(stepView(view, day, 1))}>
          <IconChevronRight size={18} />
        </ActionIcon>
        <Text fw={600} role="status">
          {rangeText(view, day, firstWeekday)}
        </Text>
      </Group>
      <ViewTabs
        label="View"
        value={view}
        onChange={onView}
        options={VIEWS.filter(({ value }) => !views || views.includes(value))}
      />
    </Group>
  );
}

export interface ScheduleProps<Entry extends ScheduleEntry> {
  view: ScheduleView;
  /** "YYYY-MM-DD"; the view shows the days around it. */
  day: string;
  onDay: (day: string) => void;
  /** For what a month has no room for, and a click on a day's number. */
  onView: (view: ScheduleView) => void;
  entries: readonly Entry[];
  bands?: readonly ScheduleBand[];
  onOpen: (entry: Entry) => void;
  /** Several that stand in one place; without it they open the day. */
  onMore?: (entries: readonly Entry[]) => void;
  /** What a month has no room for; without it the day opens. */
  onMoreOfDay?: (entries: readonly Entry[]) => void;
  /** Beside the number of a day: a shift, a holiday. */
  header?: (day: string) => ReactNode;
  /** Before the title of an entry. */
  mark?: (entry: Entry) => ReactNode;
  /** 0 is Sunday. */
  firstWeekday?: number;
  /** How the hours of a day are written; "09:00" when left out. */
  hourText?: (hour: number) => string;
  /** Said where the days shown hold nothing. */
  empty?: string;
}

/** Days with what takes place on them: hour by hour, as a month, or as a list. */
export function Schedule<Entry extends ScheduleEntry>(props: ScheduleProps<Entry>) {
  if (props.view === 'agenda') return <Agenda {...props} />;
  return (
    <div className="sc-frame" data-view={props.view}>
      {props.view === 'month' ? <Month {...props} /> : <Hours {...props} />}
      <Legend of={props.entries} />
    </div>
  );
}

const FADED = 'var(--mantine-color-gray-4)';

/** What the colours of the shown entries stand for; kinds that share one are named together. */
function Legend({ of: entries }: { of: readonly ScheduleEntry[] }) {
  const kinds = new Map<string, Set<string>>();
  for (const { color, kindName } of entries) {
    if (color && kindName) kinds.set(color, (kinds.get(color) ?? new Set()).add(kindName));
  }
  if (kinds.size === 0) return null;
  const faded = entries.filter(entry => entry.faded);
  // An offer is pale, too, and says itself what it is.
  if (faded.length > 0 && faded.every(({ kindName }) => kindName))
    kinds.set(FADED, new Set(['Over or cancelled']));
  return (
    <ul className="sc-legend" aria-label="Colours">
      {[...kinds].map(([color, names]) => (
        <li key={color} style={colorOf(color)}>
          {[...names].join(', ')}
        </li>
      ))}
    </ul>
  );
}

const colorOf = (color: string | undefined) =>
  ({ '--sc-color': color ?? 'var(--mantine-color-blue-6)' }) as CSSProperties;

const syllables = (text: string) => partable(text, 11);

/** "Ana Gande · High Dependency Unit": where room is short, each name stands whole or not at all. */
const Detail = ({ of: detail }: { of: string }) => (
  <small>
    {detail.split(' · ').map((part, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two parts may be called the same, and none ever moves
      <Fragment key={at}>
        {at > 0 && <i> · </i>}
        <span>{syllables(part)}</span>
      </Fragment>
    ))}
  </small>
);

interface EntryButtonProps<Entry extends ScheduleEntry>
  extends Pick<ScheduleProps<Entry>, 'onOpen' | 'mark'> {
  entry: Entry;
  style?: CSSProperties;
  /** Shorter than half an hour. */
  brief?: boolean;
  /** What there is too little of for all its texts. */
  lacks?: 'height' | 'width';
  /** Says what its colour stands for, where no legend does. */
  isNamed?: boolean;
}

function EntryButton<Entry extends ScheduleEntry>(props: EntryButtonProps<Entry>) {
  const { entry, onOpen, mark, style, brief, lacks, isNamed } = props;
  // "Review on the evening round" would leave no room for whose.
  const person = lacks && entry.patientName !== entry.title && entry.patientName;
  const kind = entry.kindName !== entry.title && entry.kindName;
  const detail = [isNamed && kind, entry.detail].filter(Boolean).join(' · ');
  return (
    <button
      type="button"
      className="sc-entry"
      data-faded={entry.faded || undefined}
      data-brief={brief || undefined}
      style={{ ...colorOf(entry.color), ...style }}
      title={[`${formatTime(entry.start)} to ${formatTime(entry.end)}`, entry.title, kind, entry.detail]
        .filter(Boolean)
        .join(' · ')}
      onClick={() => onOpen(entry)}
    >
      <span className="sc-words">
        <time>{entry.time ?? formatTime(entry.start)}</time> {mark?.(entry)}
        <b>{syllables(person || entry.title)}</b>
        {person ? (
          <small>{syllables(entry.title)}</small>
        ) : (
          detail && lacks !== 'height' && <Detail of={detail} />
        )}
      </span>
    </button>
  );
}

const HOUR = 64;
/** The number of an hour stands on its line: half of it needs room above. */
const HEAD_ROOM = 8;
/** Below so many minutes there is room for the title alone, or for whom it is about. */
const ROOMY = 45;
const HOURS = Array.from({ length: 24 }, (_, hour) => hour);
const usualHour = (hour: number) => `${twoDigits(hour)}:00`;
const top = (minutes: number) => (minutes / 60) * HOUR;

/** One day or a week, hour by hour; it opens at the present hour. */
function Hours<Entry extends ScheduleEntry>(props: ScheduleProps<Entry>) {
  const { view, day, firstWeekday, hourText = usualHour } = props;
  const days = daysOfView(view, day, firstWeekday);
  const now = useToday();
  const scroller = useRef<HTMLDivElement>(null);
  const shownDays = days.join();
  useEffect(() => {
    const isNow = shownDays.includes(today());
    const hour = isNow ? timeNow().getHours() : 8;
    scroller.current?.scrollTo({ top: Math.max(0, top((hour - 2) * 60) - HEAD_ROOM) });
  }, [shownDays]);

  return (
    <div ref={scroller} className="sc-hours" style={{ '--sc-days': days.length } as CSSProperties}>
      <div className="sc-heads">
        <span />
        {days.map(each => (
          <DayHead key={each} {...props} day={each} />
        ))}
      </div>
      <div className="sc-grid" style={{ height: HOUR * 24 }}>
        <div className="sc-axis" aria-hidden>
          {HOURS.map(hour => (
            <span key={hour} style={{ top: hour * HOUR }}>
              {hour > 0 && hourText(hour)}
            </span>
          ))}
        </div>
        {days.map(each => (
          <HoursOfDay
            key={each}
            {...props}
            day={each}
            isToday={each === now}
            most={days.length === 1 ? 6 : 2}
          />
        ))}
      </div>
    </div>
  );
}

interface HoursOfDayProps<Entry extends ScheduleEntry> extends ScheduleProps<Entry> {
  isToday: boolean;
  /** So many entries have room side by side. */
  most: number;
}

function HoursOfDay<Entry extends ScheduleEntry>(props: HoursOfDayProps<Entry>) {
  const { day, isToday, entries, bands = [], most, onOpen, onMore, onDay, onView, mark } = props;
  const openAll = (rows: readonly Entry[]) => {
    if (onMore) return onMore(rows);
    onDay(day);
    onView('day');
  };
  const draw = ({ entries: rows, from, to, lane, lanes }: Placed<Entry>) => {
    const [entry] = rows;
    const style = {
      top: top(from),
      height: top(to - from) - 2,
      left: `${(lane / lanes) * 100}%`,
      width: `calc(${100 / lanes}% - 3px)`,
    };
    if (rows.length === 1 && entry)
      return (
        <EntryButton
          key={entry.id}
          entry={entry}
          onOpen={() => onOpen(entry)}
          mark={mark}
          style={style}
          brief={to - from < 30}
          lacks={to - from < ROOMY ? 'height' : lanes > 1 && most === 2 ? 'width' : undefined}
        />
      );
    return (
      <button
        key={`more ${entry?.id}`}
        type="button"
        className="sc-entry"
        data-many
        style={{ ...colorOf(undefined), ...style }}
        onClick={() => openAll(rows)}
      >
        <b>{rows.length} more</b>
      </button>
    );
  };

  return (
    <section className="sc-day" aria-label={formatDay(day)} data-today={isToday || undefined}>
      {bands
        .filter(band => touchesDay(band, day))
        .map(band => {
          const [from, to] = minutesOn(band, day);
          return (
            <i
              key={band.id}
              className="sc-band"
              title={band.label}
              style={{ ...colorOf(band.color), top: top(from), height: top(to - from) }}
            />
          );
        })}
      {isToday && <Now />}
      {placeEntries(entries, day, most).map(draw)}
    </section>
  );
}

function Now() {
  const now = timeNow();
  return <i className="sc-now" style={{ top: top(now.getHours() * 60 + now.getMinutes()) }} />;
}

type DayHeadProps<Entry extends ScheduleEntry> = Pick<
  ScheduleProps<Entry>,
  'onDay' | 'onView' | 'header' | 'view'
> & { day: string };

function DayHead<Entry extends ScheduleEntry>({ day, onDay, onView, header, view }: DayHeadProps<Entry>) {
  const date = parseDay(day);
  const name = date ? weekdayName(date).slice(0, 3).toUpperCase() : '';
  return (
    <div className="sc-head" data-today={day === today() || undefined}>
      <button
        type="button"
        aria-label={`${name} ${date?.getDate()}, open ${formatDay(day)}`}
        disabled={view === 'day'}
        onClick={() => {
          onDay(day);
          onView('day');
        }}
      >
        {name} <b>{date?.getDate()}</b>
      </button>
      {header?.(day)}
    </div>
  );
}

/** No day of a month has room for more. */
const MOST_IN_MONTH = 8;
/** "3 more" at the foot of a day. */
const MORE_LINE = 18;

/** How many of its entries a day has room for, with the line that counts the others. */
function countFitting(list: HTMLElement, all: number): number {
  const { bottom } = list.getBoundingClientRect();
  const bottoms = [...list.children].map(entry => entry.getBoundingClientRect().bottom);
  const above = (line: number) => bottoms.filter(each => each <= line + 1).length;
  return above(bottom) === all ? all : Math.max(1, above(bottom - MORE_LINE));
}

/** All weeks are as high as they are without entries: the days stay where they are when those come. */
function Month<Entry extends ScheduleEntry>(props: ScheduleProps<Entry>) {
  const { day, entries, onOpen, onMoreOfDay, mark, firstWeekday } = props;
  const days = useMemo(
    () =>
      daysOfView('month', day, firstWeekday).map(each => {
        const all = entriesOn(entries, each).filter(entry => belongsTo(entry, each));
        return { each, rows: [...all.filter(entry => entry.first), ...all.filter(entry => !entry.first)] };
      }),
    [day, firstWeekday, entries],
  );
  const grid = useRef<HTMLDivElement>(null);
  const [fitting, setFitting] = useState<readonly number[]>([]);
  useLayoutEffect(() => {
    const look = () => {
      const lists = [...(grid.current?.querySelectorAll<HTMLElement>('.sc-in-day') ?? [])];
      const counts = lists.map((list, at) => countFitting(list, days[at]?.rows.length ?? 0));
      setFitting(before => (before.join() === counts.join() ? before : counts));
    };
    look();
    const sizes = new ResizeObserver(look);
    if (grid.current) sizes.observe(grid.current);
    return () => sizes.disconnect();
  }, [days]);
  const openDay = (each: string) => {
    props.onDay(each);
    props.onView('day');
  };
  return (
    <div ref={grid} className="sc-month" style={{ '--sc-weeks': days.length / 7 } as CSSProperties}>
      {days.map(({ each, rows }, at) => {
        const shown = Math.min(rows.length, fitting[at] ?? 0);
        return (
          <section
            key={each}
            aria-label={formatDay(each)}
            data-other={each.slice(0, 7) !== day.slice(0, 7) || undefined}
          >
            <DayHead {...props} day={each} />
            <div className="sc-in-day">
              {rows.slice(0, MOST_IN_MONTH).map((entry, place) => (
                <EntryButton
                  key={entry.id}
                  entry={entry}
                  onOpen={onOpen}
                  mark={mark}
                  style={place < shown ? undefined : { visibility: 'hidden' }}
                />
              ))}
            </div>
            {rows.length > shown && (
              <button
                type="button"
                className="sc-more"
                onClick={() => (onMoreOfDay ? onMoreOfDay(rows) : openDay(each))}
              >
                {rows.length - shown} more
              </button>
            )}
          </section>
        );
      })}
    </div>
  );
}

function Agenda<Entry extends ScheduleEntry>(props: ScheduleProps<Entry>) {
  const { day, entries, onOpen, mark, header, empty = 'Nothing on these days' } = props;
  const rowsOf = (each: string) => entriesOn(entries, each).filter(entry => belongsTo(entry, each));
  const days = daysOfView('agenda', day).filter(each => rowsOf(each).length > 0);
  if (days.length === 0) return <p className="sc-none">{empty}</p>;
  return (
    <div className="sc-agenda">
      {days.map(each => {
        const date = parseDay(each);
        return (
          <section key={each} aria-label={formatDay(each)}>
            <h3>
              {date && weekdayName(date)}, {formatDay(each)} {header?.(each)}
            </h3>
            {rowsOf(each).map(entry => (
              <EntryButton key={entry.id} entry={entry} onOpen={onOpen} mark={mark} isNamed />
            ))}
          </section>
        );
      })}
    </div>
  );
}
