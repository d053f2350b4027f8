/*
 * Lists admitted patients who have no bed, each with the ward they are waiting for if a transfer
 * is pending. It joins three loaded lists: the stays give the rows, the transfers tell which wish
 * belongs to a patient, and the wards give that wish its readable target. The card stays hidden
 * until there is something to tell, then remains for as long as the component is mounted.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import { SteadyList } from '#ui/table/SteadyList';
import type { Stay } from '../services/stay';
import { isPending, viewTransfer } from './transferRules';
import type { BedsState } from './useBedsPage';

interface UnplacedProps {
  state: BedsState;
  /** Without it somebody may only see who waits. */
  onPlace?: (stay: Stay) => void;
}

/** Who is admitted and lies in no bed: no ward has them on its list, so they stand here until one does. */
export function Unplaced({ state, onPlace }: UnplacedProps) {
  const { unplaced, transfers, wards } = state;
  const askedFor = ({ patientId }: Stay) => {
    // Matched by patient, not by stay; with several pending wishes the first in the list is used.
    const wish = transfers.data?.find(each => each.patientId === patientId && isPending(each));
    // Undefined without a wish, and the row then falls back to the ward noted in the stay. Wards
    // that have not loaded count as an empty list, so the row need not wait for them.
    return wish && viewTransfer(wish, wards.data ?? []).to.ward;
  };
  // Once it stands there it stays: gone, it would pull the transfers below it under somebody's pointer.
  const [isShown, setShown] = useState(false);
  // With data, one stay is enough. Without data it is false while loading and true afterwards, so
  // a failed request opens the card and its error message can be seen.
  const waits = unplaced.data ? unplaced.data.length > 0 : !unplaced.loading;
  // State set while drawing makes React draw again at once, before anything is painted. The check
  // on isShown is what stops this from repeating without end.
  if (waits && !isShown) setShown(true);
  if (!isShown) return null;
  return (
    <PageCard title="Admitted, without a bed" count={unplaced.data?.length} flush>
      <Loaded from={unplaced} failed="Who waits for a bed could not be loaded.">
        {stays => (
          <SteadyList as="div" className="bw-unplaced">
            {stays.map(stay => (
              <article key={stay._id} className="bw-task bw-transfer-high">
                <div className="bw-task-head">
                  <strong>{stay.patientName || 'Unknown patient'}</strong>
                </div>
                <p className="bw-detail">
                  {[
                    namesakeFacts({ patientId: stay.patientId, patient: stay.patient }),
                    askedFor(stay) ? `waits for ${askedFor(stay)}` : stay.ward,
                    stay.attendingDoctor,
                    stay.admissionDate && `admitted ${formatDateTime(stay.admissionDate)}`,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </p>
                {onPlace && (
                  <div className="bw-task-actions">
                    <Button size="compact-sm" variant="light" onClick={() => onPlace(stay)}>
                      Give a bed
                    </Button>
                  </div>
                )}
              </article>
            ))}
          </SteadyList>
        )}
      </Loaded>
    </PageCard>
  );
}
