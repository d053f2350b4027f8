/*
 * Lays the preview of a level change out in three blocks, what is gained, lost and kept read-only,
 * each with its count in the heading and a tone only when its list has entries.
 */
import type { LevelChangePreview } from '#core/access/policyRecords';
import { moduleWords } from '../vocabulary';
import './level-change-diff.css';

interface LevelChangeDiffProps {
  preview: LevelChangePreview;
}

/** What a facility gains and loses by another level, and what stays because patients depend on it. */
export function LevelChangeDiff({ preview: { gained, lost, keptReadOnly } }: LevelChangeDiffProps) {
  // In a kept entry `label` follows the count, so the module's own name is taken from the lost
  // entry of the same key; without one, the key itself is put into words, "ipd" as "IPD".
  const nameOf = (key: string) => lost.find(each => each.featureKey === key)?.label ?? moduleWords(key);
  // An empty list joins to an empty string, which `||` turns into the dash.
  const labels = (modules: LevelChangePreview['gained']) =>
    modules.map(({ label }) => label).join(', ') || '—';
  return (
    <div className="fac-diff">
      <div data-tone={gained.length > 0 ? 'good' : undefined}>
        <h3>Gains ({gained.length})</h3>
        {labels(gained)}
      </div>
      <div data-tone={lost.length > 0 ? 'critical' : undefined}>
        <h3>Loses ({lost.length})</h3>
        {labels(lost)}
      </div>
      <div data-tone={keptReadOnly.length > 0 ? 'warning' : undefined}>
        <h3>Kept read-only ({keptReadOnly.length})</h3>
        {keptReadOnly.length === 0 && '—'}
        {keptReadOnly.map(({ featureKey, count, label }) => (
          <p key={featureKey}>
            {nameOf(featureKey)}: {count ?? '?'} {label}
          </p>
        ))}
        {keptReadOnly.length > 0 && (
          <small>No records are deleted; these stay viewable. Nothing new can be recorded there.</small>
        )}
      </div>
    </div>
  );
}
