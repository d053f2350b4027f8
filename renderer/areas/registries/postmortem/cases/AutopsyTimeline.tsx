/*
 * Turns the history of a case into timeline events, in the order in which the entries arrive. Each
 * entry gets a title from its action, a detail line composed from its loosely typed details, and
 * the color of the status it led to. An action without a title of its own appears under its raw
 * code, so new kinds of entries still show up.
 */
import { asText, inside } from '#core/kit/answers';
import { Timeline } from '#ui/page/Timeline';
import type { PostmortemHistoryEntry } from '../../services/postmortem';
import { POSTMORTEM_STATUSES } from '../../vocabulary';

const TITLES: Readonly<Record<string, string>> = {
  created: 'Autopsy ordered',
  assigned: 'Doctor assigned',
  reassigned: 'Reassigned',
  priority_changed: 'Priority changed',
  started: 'Examination started',
  submitted: 'Examination submitted',
  reviewed: 'Findings reviewed',
  death_record_updated: 'Death record updated',
  attached_to_profile: 'Attached to patient profile',
  finalized: 'Finalized',
  cancelled: 'Cancelled',
  report_generated: 'Report generated',
  returned: 'Returned to doctor for revision',
};

const RELEASED = 'Death certificate hold released';

/** What exactly a step has done. */
function historyDetail({ action, details }: PostmortemHistoryEntry): string {
  // The details have no fixed shape, so each value is turned into text before it is joined or
  // tested.
  const said = (name: string) => asText(details[name]);
  switch (action) {
    case 'priority_changed':
      // Shows the codes in capitals, old before new: a change away from 'routine' starts with
      // "ROUTINE →".
      return [said('from'), said('to')].map(code => code.toUpperCase()).join(' → ');
    case 'death_record_updated': {
      // Both sides are nested records of which only the cause of death is used.
      const [before, after] = [details.before, details.after].map(side => asText(inside(side).causeOfDeath));
      // One known side is enough, the other becomes a dash; if both are empty there is no detail
      // line.
      return before || after ? `Cause: ${after || '—'}. Recorded before: ${before || '—'}` : '';
    }
    case 'created':
      return details.certificateHoldPlaced ? 'Death certificate withheld pending autopsy' : '';
    case 'report_generated':
      // A first report shows just its number, a later one also the number it replaces, as in "B
      // (replaces A)".
      return said('documentNumber') + (said('replaced') && ` (replaces ${said('replaced')})`);
    case 'returned':
      return said('reportVoided') && `Report ${said('reportVoided')} voided`;
    case 'finalized':
    // Finalizing and cancelling can both end the hold, so they share the text, shown only if the
    // entry records the release.
    case 'cancelled':
      return details.certificateHoldReleased ? RELEASED : '';
    default:
      return '';
  }
}

/** What happened to a case, from the order on. */
export const AutopsyTimeline = ({ history }: { history: readonly PostmortemHistoryEntry[] }) => (
  <Timeline
    empty="No activity yet."
    events={history.map(entry => ({
      id: entry.id,
      title: TITLES[entry.action] ?? entry.action,
      at: entry.changedAt,
      who: entry.changedByName || entry.changedByRole,
      detail: historyDetail(entry),
      note: entry.note,
      color: POSTMORTEM_STATUSES.color(entry.toStatus),
    }))}
  />
);
