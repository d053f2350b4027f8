import { Timeline as MantineTimeline, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import './timeline.css';

export interface TimelineEvent {
  /** Where the record has none, its place in the list serves. */
  id?: string;
  title: ReactNode;
  /** When it happened, not when it was typed. */
  at?: DateValue;
  who?: ReactNode;
  /** What exactly: the new date, the number of the document. */
  detail?: ReactNode;
  /** Somebody's own words. */
  note?: ReactNode;
  /** Marks what matters, such as "critical". */
  color?: string;
}

interface TimelineProps {
  /** In the order in which they are shown. */
  events: readonly TimelineEvent[];
  empty?: string;
  /** More than these open on request. */
  first?: number;
}

/** What happened to a record, step by step. */
export function Timeline({ events, empty = 'Nothing has happened yet.', first = 20 }: TimelineProps) {
  const [all, setAll] = useState(false);
  if (events.length === 0) {
    return (
      <Text size="sm" c="dimmed">
        {empty}
      </Text>
    );
  }
  const shown = all ? events : events.slice(0, first);
  return (
    <>
      <MantineTimeline
        className="ui-timeline"
        component="ol"
        bulletSize={12}
        lineWidth={2}
        active={shown.length - 1}
      >
        {shown.map((event, index) => (
          <MantineTimeline.Item
            key={event.id ?? index}
            component="li"
            title={event.title}
            color={event.color}
          >
            <span>
              {[event.at && formatDateTime(event.at, 'short'), event.who, event.detail]
                .filter(Boolean)
                .flatMap((part, place) => (place > 0 ? [' · ', part] : [part]))}
            </span>
            {event.note && <q>{event.note}</q>}
          </MantineTimeline.Item>
        ))}
      </MantineTimeline>
      {shown.length < events.length && (
        <button type="button" className="ui-timeline-more" onClick={() => setAll(true)}>
          Show all {events.length}
        </button>
      )}
    </>
  );
}
