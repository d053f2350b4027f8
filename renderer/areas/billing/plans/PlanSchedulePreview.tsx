/*
 * Renders the state of a schedule calculation that its parent has loaded: an error, a waiting
 * line, or the totals with a shortened list of due dates. It fetches and calculates nothing
 * itself; the amounts come from the preview, and only the wording is chosen here.
 */
import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { apiErrorMessage } from '#core/kit/errors';
import type { LoadedState } from '#ui/data/useLoaded';
import type { PlanPreview } from '../services/paymentPlansService';
import { type Figure, Figures } from '../shared/Figures';
import { frequencyWords, planDay, shortSchedule } from './planRules';
import './plans.css';

/** What a plan would ask for, as the server reckons it. */
export function PlanSchedulePreview({
  from,
  frequency,
}: {
  from: LoadedState<PlanPreview>;
  frequency: string;
}) {
  const { data: preview, error, loading, former } = from;
  const [adjective, unit] = frequencyWords(frequency);
  // Tested before the data, so a failure is shown even if an earlier preview is still in hand.
  if (error)
    return (
      <div className="pp-preview" role="alert">
        <Text size="sm" c="red.7">
          {apiErrorMessage(error, 'Could not calculate the schedule.')}
        </Text>
      </div>
    );
  // Figures marked as loading or former are held back too, so that old amounts are not read as the
  // answer to the current terms.
  if (!preview || loading || former) return <div className="pp-preview">Calculating schedule…</div>;
  const { installmentCount: count, interestAmount, interestRate } = preview;
  // With interest of 0 the row reads "Interest-free"; above 0 it carries the rate in its label and
  // the amount beside it.
  const rows: Figure[] = [
    ['Outstanding balance', preview.principalAmount],
    interestAmount > 0 ? [`Interest (${interestRate}% p.a.)`, interestAmount] : ['Interest', 'Interest-free'],
    ['Total payable', preview.totalAmount, 'sum'],
    ['Per installment', `${formatMoney(preview.perInstallment)} / ${unit}`],
  ];
  return (
    <div className="pp-preview">
      <b>
        Plan preview — {count} {adjective} {count === 1 ? 'installment' : 'installments'}
      </b>
      <Figures rows={rows} />
      <ol>
        {shortSchedule(preview.schedule).map(row =>
          row === 'gap' ? (
            <li key="gap">⋯</li>
          ) : (
            <li key={row.installmentNumber}>
              <span>
                #{row.installmentNumber} · {planDay(row.dueDate)}
              </span>
              <span>{formatMoney(row.amount)}</span>
            </li>
          ),
        )}
      </ol>
    </div>
  );
}
