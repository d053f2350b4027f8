import { formatDay } from '#core/kit/dates';
import { PageCard } from '#ui/page/PageCard';
import type { HivClientSummary } from '../services/hivRecords';
import { formatViralLoad } from '../services/viralLoad';
import { ladderStep, SUPPRESSION_LADDER, VIRAL_LOAD_ACTIONS } from './hivWords';

/** Where somebody stands between undetectable and a failure of the treatment, and what comes next. */
export function SuppressionStatusLadder({ viralLoad }: Pick<HivClientSummary, 'viralLoad'>) {
  if (!viralLoad) return null;
  const { action, last, message } = viralLoad;
  const here = ladderStep(viralLoad);
  const next = VIRAL_LOAD_ACTIONS.label(action);
  // Servers may begin their sentence with the same words.
  const isSaid = message.toLowerCase().startsWith(next.toLowerCase());
  return (
    <PageCard
      title="Suppression status"
      tools={last && <small className="gc-hint">{formatDay(last.sampleDate)}</small>}
    >
      {last && (
        <p className="hv-load" data-color={here?.color}>
          <strong>{formatViralLoad(last).replace(' copies/mL', '')}</strong>
          {last.valueNum !== undefined && ' copies/mL'}
        </p>
      )}
      <ol className="hv-ladder" aria-label={`Suppression status: ${here?.label ?? 'no viral load yet'}.`}>
        {SUPPRESSION_LADDER.map(({ key, label, band, color }) => (
          <li key={key} data-here={key === here?.key || undefined} data-color={color}>
            {label} <span>{band}</span>
          </li>
        ))}
      </ol>
      <p className="hv-next">
        {!isSaid && next && <b>{next}. </b>}
        {message}
      </p>
    </PageCard>
  );
}
