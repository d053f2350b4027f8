/*
 * Renders the computed effect of a scheme change as a summary sentence and, if facilities are
 * touched, a table of them. It keeps no state and only displays the preview it is given, with the
 * worst affected facilities on top.
 */
import type { SchemePreview } from '#core/access/policyRecords';
import { schemeChangeLine, schemeEffectLine } from './levelRules';

/**
 * One entry of the preview's facility list, derived from SchemePreview so that the two can't drift
 * apart.
 */
type Touched = SchemePreview['facilities'][number];
/** Those who can lose something stand first: nobody reads the fortieth row. */
const byLoss = (one: Touched, other: Touched) =>
  other.blockers.length - one.blockers.length || other.lost.length - one.lost.length;

/** What a changed scheme does, with the names of those whom it touches. */
export function SchemeChangePreview({ preview }: { preview: SchemePreview }) {
  // Re-tiered levels without touched facilities get a sentence saying so; with both lists empty,
  // only the summary line remains.
  const { retiered, facilities } = preview;
  // The rows are sorted into a copy, so the preview's own order stays as it was. Blockers outrank
  // losses: a facility with 2 blockers and 1 lost module comes before one with none and 5 lost.
  return (
    <div className="la-stack">
      <p>
        {schemeChangeLine(preview)}
        {facilities.length > 0 && (
          <>
            {'. '}
            <b>{schemeEffectLine(preview)}</b>
          </>
        )}
      </p>
      {retiered.length > 0 && facilities.length === 0 && (
        <p>No facility is on a re-tiered level, so no facility's modules change.</p>
      )}
      {facilities.length > 0 && (
        <table className="la-table" aria-label="Facilities that change">
          <thead>
            <tr>
              <th>Facility</th>
              <th>Tier</th>
              <th>Gains</th>
              <th>Loses</th>
            </tr>
          </thead>
          <tbody>
            {facilities
              .toSorted(byLoss)
              .map(({ _id, facilityId, facilityName, fromTier, toTier, gained, lost, blockers }) => (
                <tr key={facilityId || _id || facilityName} data-blocked={blockers.length > 0 || undefined}>
                  <th scope="row">{facilityName}</th>
                  <td>
                    {fromTier} → {toTier}
                  </td>
                  <td>{gained.join(', ') || '—'}</td>
                  <td>
                    {lost.join(', ') || '—'}
                    {blockers.length > 0 && (
                      <strong>
                        Has live records: {blockers.map(({ count, label }) => `${count} ${label}`).join(', ')}
                      </strong>
                    )}
                  </td>
                </tr>
              ))}
          </tbody>
        </table>
      )}
    </div>
  );
}
