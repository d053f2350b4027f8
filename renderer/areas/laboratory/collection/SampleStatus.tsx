/*
 * Shows in one table cell how far a sample is. The status is first brought to a key of the badge
 * vocabulary, so several server states can share one label, and a state the vocabulary lacks is
 * still written out in words. The small line below depends on whether the row still waits for its
 * sample.
 */
import { vocabulary } from '#ui/badges/vocabulary';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { conditionText, inWords } from '../shared/samples/specimenChoices';
import { isCompleted, type SampleRow } from './sampleRules';

const statuses = vocabulary({
  awaiting: ['Awaiting'],
  pending: ['Awaiting'],
  approved: ['Awaiting'],
  recollect: ['Recollect', 'warning'],
  collected: ['Collected', 'good'],
  sample_collected: ['Collected', 'good'],
  labeled: ['Labeled', 'info'],
  in_progress: ['In Progress'],
  completed: ['Completed'],
  rejected: ['Rejected'],
  cancelled: ['Cancelled'],
});

const raised = (text: string) => text.replace(/\b[a-z]/g, letter => letter.toUpperCase());

/** How far a sample is; under it where the patient is, or the tube's code, when and by whom it was taken. */
export function SampleStatus({ of }: { of: SampleRow }) {
  const { status, place, timeSlot, doctor, barcode, isWaiting, whose } = of;
  // A dash or an empty status both become "Unknown"; anything else is lowered, because the keys of
  // the vocabulary are lower case.
  const word = status === '—' || !status ? 'Unknown' : status.toLowerCase();
  const condition = status === 'recollect' && conditionText(whose.sampleCondition);
  // The condition is false unless the status is "recollect", and a doctor of "—" becomes empty, so
  // the later filter drops both without leaving a stray dot.
  const detail = isWaiting ? [condition, place] : [barcode, timeSlot, doctor === '—' ? '' : doctor];
  return (
    <span className="lab-two sc-status">
      <statuses.Badge of={statuses.has(word) ? word : raised(inWords(word))} dot />
      {/* No line begins with the dot. */}
      <small>{detail.filter(Boolean).join(' · ').replaceAll(' ·', '\u00a0·')}</small>
      {isCompleted(of) && <span className="sc-done">Results entered</span>}
      <SyncPendingBadge item={of} />
    </span>
  );
}
