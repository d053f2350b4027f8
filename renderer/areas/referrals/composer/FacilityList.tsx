/*
 * Shows a searchable list of the network's facilities and reports a choice together with the
 * status computed for it. Two loads feed it: the destinations, which depend on priority and search
 * text, and the preferred ones, which add a tag and a pin button to the rows. Pinning goes to the
 * server and then reloads only the preferred list. The search text lives here, while the choice
 * belongs to the caller.
 */
import { ActionIcon } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconStar, IconStarFilled } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { SearchBox } from '#ui/page/Toolbar';
import type { DestinationEntry } from '../services/destinations';
import { referralsService } from '../services/referralsService';
import { type DestinationStatus, destinationStatus, destinationSubline } from './destinationRules';

interface FacilityListProps {
  priority?: string;
  patientId?: string;
  chosen?: string;
  busy: boolean;
  /**
   * Called only for a selectable row while nothing is being sent. The status goes along because it
   * depends on the enforcing flag of the answer, which the caller does not see.
   */
  onChoose: (facility: DestinationEntry, status: DestinationStatus) => void;
}

/** The list grows shorter once somebody has chosen: what comes next has to be in sight, and the choice too. */
const keepInSight = (row: HTMLElement | null) => row?.scrollIntoView({ block: 'nearest' });

/** The facilities of the network, the nearest first, each with what the rules say of the way. */
export function FacilityList({ priority, patientId, chosen, busy, onChoose }: FacilityListProps) {
  const [search, setSearch] = useState('');
  // Typing "ka" and then "kam" within 300 ms changes q once, to "kam", so the server is not asked
  // for each keystroke.
  const [q] = useDebouncedValue(search.trim(), 300);
  // The behind flag is true while the typed text is ahead of q, that is, while the rows still
  // answer an older search.
  const places = useLoaded({
    choice: [priority],
    view: [q],
    behind: search.trim() !== q,
    // Spreading an empty string adds nothing, so without a search the query has no q key at all.
    load: signal => referralsService.getDestinations({ priority, patientId, ...(q && { q }) }, signal),
  });
  const preferred = useLoaded({ load: signal => referralsService.getPreferredDestinations(signal) });
  // Maps a facility's id to the id of its preference entry, since removal needs the latter. Before
  // the answer arrives the Map is empty and no row counts as pinned.
  const pins = new Map(preferred.data?.preferred.map(each => [each.toFacilityId, each.id]));
  const pin = useAction(
    (facilityId: string) => {
      // One button does both: a known entry is removed, otherwise the facility is added. The
      // reload afterwards is what turns the star.
      const known = pins.get(facilityId);
      return known
        ? referralsService.removePreferredDestination(known)
        : referralsService.addPreferredDestination(facilityId);
    },
    { reload: preferred, done: false, failed: 'Could not update the preferred destination.' },
  );
  const { error } = pin;
  // Tied to the error so that a failure is told once and not again on each render.
  useEffect(() => {
    if (error) Toast.error(error);
  }, [error]);

  // Rows use aria-disabled and not disabled, so that a blocked facility can still take focus and
  // show why. The click handler must therefore check the status and busy itself.
  return (
    <div>
      <SearchBox value={search} onChange={setSearch} placeholder="Facility" width={320} />
      <Loaded
        from={places}
        failed="The facilities could not be loaded."
        isEmpty={({ destinations }) => destinations.length === 0}
        empty={q ? `No facility matches “${q}”` : 'No facility takes referrals.'}
      >
        {({ destinations, enforcing }) => (
          <ul
            className="rf-places rf-gap"
            aria-label="Facilities"
            data-chosen={chosen !== undefined || undefined}
          >
            {destinations.map(entry => {
              const status = destinationStatus(entry, enforcing);
              const isPinned = pins.has(entry.id);
              // The ref is a function defined outside the component, so React calls it when the
              // row becomes the chosen one and not on each render; an inline one would keep
              // pulling the list back while somebody scrolls. It gets null when it is detached.
              return (
                <li
                  key={entry.id}
                  ref={entry.id === chosen ? keepInSight : undefined}
                  className="rf-place"
                  data-chosen={entry.id === chosen || undefined}
                  data-off={!status.selectable || undefined}
                >
                  <button
                    type="button"
                    aria-pressed={entry.id === chosen}
                    aria-disabled={!status.selectable || busy || undefined}
                    title={status.message || undefined}
                    onClick={() => status.selectable && !busy && onChoose(entry, status)}
                  >
                    <b>{entry.name}</b> {isPinned && <Tag color="info">Preferred</Tag>}
                    <span className="rf-second">{destinationSubline(entry)}</span>
                    {status.kind !== 'ok' && status.message && (
                      <span className="rf-second" data-kind={status.kind}>
                        {status.message}
                      </span>
                    )}
                  </button>
                  {preferred.data?.canPin && (
                    <ActionIcon
                      mr="xs"
                      aria-label={`${isPinned ? 'Remove from preferred destinations' : 'Pin as a preferred destination for this facility'}: ${entry.name}`}
                      title={
                        isPinned
                          ? 'Remove from preferred destinations'
                          : 'Pin as a preferred destination for this facility'
                      }
                      disabled={busy || pin.busy}
                      onClick={() => pin.run(entry.id)}
                    >
                      {isPinned ? <IconStarFilled size={16} /> : <IconStar size={16} />}
                    </ActionIcon>
                  )}
                </li>
              );
            })}
          </ul>
        )}
      </Loaded>
    </div>
  );
}
