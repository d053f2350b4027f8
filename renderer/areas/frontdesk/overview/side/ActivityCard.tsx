/*
 * Shows the latest activity in a card and, on request, the whole feed in a dialog with search and
 * kind filter. One load serves both: the card cuts it to its first rows and the dialog receives
 * the same loaded state, so the two can't disagree. Opening an event's patient is handed up to the
 * caller, and both places draw their events through Events.
 */
import { Select, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewAll } from '../ViewAll';
import {
  type ActivityEvent,
  activityColor,
  activityKind,
  loadActivity,
  matchingEvents,
  patientLine,
} from './activityFeed';

const SHOWN = 5;

interface ActivityCardProps {
  every: number;
  onOpenPatient: (patientId: string) => void;
}

/** What happened in the facility: who came, who was admitted, who went home. */
export function ActivityCard({ every, onOpenPatient }: ActivityCardProps) {
  // The dialog is mounted only while this is true, so its search and kind start afresh at each
  // opening.
  const [showsAll, setShowsAll] = useState(false);
  // A change to patients, admissions or encounters concerns this feed, as its events tell of them.
  const feed = useLoaded({ load: loadActivity, changes: ['patients', 'admissions', 'encounters'], every });
  return (
    <PageCard title="Activity" flush tools={<ViewAll onClick={() => setShowsAll(true)} />}>
      <Loaded
        from={feed}
        failed="The activity could not be loaded."
        empty={<EmptyState size="small" title="Nothing has happened yet" />}
      >
        {events => <Events rows={events.slice(0, SHOWN)} onOpenPatient={onOpenPatient} />}
      </Loaded>
      {showsAll && (
        <AllActivityDialog
          from={feed}
          onClose={() => setShowsAll(false)}
          onOpenPatient={id => {
            // The dialog is closed before the patient is opened, so it does not stay over the view
            // that follows.
            setShowsAll(false);
            onOpenPatient(id);
          }}
        />
      )}
    </PageCard>
  );
}

/**
 * Events without an id are told apart by type, time and patient together. Two that agree in all
 * three would share a key.
 */
const keyOf = ({ id, type, timestamp, patient }: ActivityEvent) =>
  asText(id) || `${type} ${timestamp} ${patient?.id}`;

function Events({
  rows,
  onOpenPatient,
}: { rows: ActivityEvent[] } & Pick<ActivityCardProps, 'onOpenPatient'>) {
  return rows.map(event => {
    // An event may have no patient; its row is then still shown, but disabled.
    const patientId = event.patient?.id;
    // Empty parts are dropped before joining, so a lone actor appears without a dangling dot.
    const more = [event.actor, event.details].filter(Boolean).join(' · ');
    return (
      <UnstyledButton
        key={keyOf(event)}
        className="ov-item ov-event"
        disabled={!patientId}
        onClick={() => patientId && onOpenPatient(patientId)}
        style={{ '--ov-kind': activityColor(event) } as React.CSSProperties}
      >
        <span className="ov-item-head">
          <span className="ov-kind">{event.label}</span>
          <time dateTime={event.timestamp}>{momentText(event.timestamp)}</time>
        </span>
        <span>{patientLine(event)}</span>
        {more && <span className="ov-second">{more}</span>}
      </UnstyledButton>
    );
  });
}

interface AllActivityDialogProps {
  from: LoadedState<ActivityEvent[]>;
  onOpenPatient: (patientId: string) => void;
  onClose: () => void;
}

/**
 * 'all' is put in front of the real kinds and is also the value that matchingEvents takes as no
 * restriction.
 */
const kinds = [{ value: 'all', label: 'All activity' }, ...activityKind.options];

function AllActivityDialog({ from, onOpenPatient, onClose }: AllActivityDialogProps) {
  const [kind, setKind] = useState('all');
  const [search, setSearch] = useState('');
  return (
    <Dialog title="Activity" onClose={onClose}>
      <div className="ov-search">
        <SearchBox value={search} onChange={setSearch} placeholder="Patient, number or event" width={270} />
        <Select
          aria-label="Kind"
          w={190}
          data={kinds}
          allowDeselect={false}
          value={kind}
          onChange={value => setKind(value ?? 'all')}
        />
      </div>
      <Loaded from={from} failed="The activity could not be loaded.">
        {events => {
          // Filters what is already loaded, so typing sends no request and a reloaded feed is
          // filtered by the same choice.
          const rows = matchingEvents(events, kind, search);
          // This empty text concerns the search and filter, unlike the card's, which says that
          // nothing has happened yet.
          return rows.length > 0 ? (
            <div className="ov-list">
              <Events rows={rows} onOpenPatient={onOpenPatient} />
            </div>
          ) : (
            <EmptyState type="search" size="small" title="No matching activity found" />
          );
        }}
      </Loaded>
    </Dialog>
  );
}
