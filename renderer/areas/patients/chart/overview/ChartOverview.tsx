/*
 * Draws the overview of a chart from the data in `chart` and loads nothing itself. It first turns
 * the visits, the clinical summary and the present visit into `facts`, a list of label, text and
 * two flags, and one loop then writes them into the summary card. The flags tell apart a fact that
 * is still awaited, one whose source failed and one that nobody recorded. Below the card the same
 * `chart` goes on to `VitalsSection`, held back by `InTurn` while the latest vitals load, and to
 * `ChartNow`.
 */
import { Skeleton } from '@mantine/core';
import { firstOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { InTurn } from '#ui/data/InTurn';
import { Oldness } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { cameWith } from '../../shared/patientState';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import { CHART_HEIGHT, VITAL_CARDS, type VitalCard } from '../../shared/trends/vitalChart';
import {
  cleanText,
  currentMedicationsText,
  latestVitalsText,
  primaryDiagnosisText,
  recentProcedureText,
  visitReasonText,
} from '../clinicalTexts';
import type { PatientChartData } from '../usePatientChart';
import { ChartNow } from './ChartNow';
import { VitalsSection } from './VitalsSection';

interface ChartOverviewProps {
  chart: PatientChartData;
  /**
   * Handed to `VitalsSection` as `onAdd`; when it is left out, the link for recording weight and
   * height is not shown there.
   */
  onAddVitals?: (tab: VitalCard['tab']) => void;
  /** Opens another section. */
  onShow: (section: string) => void;
}

const NOT_LOADED = 'Could not be loaded';

/**
 * Stands in for `VitalsSection` while the latest vitals load: one block for each vital's tile and
 * a tall one for the trend below, so that what follows moves little when the real ones come.
 */
const VITALS_TO_COME = (
  <>
    <div className="pd-vitals">
      {VITAL_CARDS.map(({ id }) => (
        <Skeleton key={id} height={121} radius="lg" />
      ))}
    </div>
    <Skeleton height={CHART_HEIGHT + 133} radius="lg" />
  </>
);

/** The patient in short: why they are here, how they are, and what is done about it. */
export function ChartOverview({ chart, onAddVitals, onShow }: ChartOverviewProps) {
  const { patient, allergies, conditions, latest, history, visits, medicines, summary, vitals, visit } =
    chart;
  // An empty list while visits load and after they failed, so the texts below cannot tell the
  // cases apart; `waits` and `isPartly` do that.
  const records = visits.data?.rows ?? [];
  const told = (text: unknown) => cleanText(text);
  // A source counts as failed when it has an error and nothing to show. If visits fail without
  // data and the summary holds no diagnosis, an empty 'Primary diagnosis' reads 'Could not be
  // loaded', as the visits might have named one. With earlier data still at hand the flag stays
  // false.
  const isPartly = [visits, summary].some(source => source.error && source.data === undefined);
  const waits = visits.loading || summary.loading;
  // The order inside `firstOf` is the order of preference. The label is also the React key further
  // down, so no two facts may share one.
  const facts: [label: string, value: string, waits: boolean, failed: boolean][] = [
    [
      'Primary diagnosis',
      firstOf(
        told(summary.data?.activeDiagnosis),
        primaryDiagnosisText(records),
        told(summary.data?.diagnosis),
        cameWith(patient),
      ) ?? '',
      waits,
      isPartly,
    ],
    ['Reason for the last visit', visitReasonText(records), waits, isPartly],
    [
      'Recent procedure',
      firstOf(told(summary.data?.recentProcedure), recentProcedureText(records)) ?? '',
      waits,
      isPartly,
    ],
  ];
  // Known later than the others, which stay where they are.
  if (visit?.began)
    facts.push([
      visit.type === 'inpatient' ? 'Admitted' : 'Arrived',
      [
        formatDateTime(visit.began, 'short'),
        visit.expectedDischarge && `may leave on ${formatDay(visit.expectedDischarge, 'short')}`,
      ]
        .filter(Boolean)
        .join(', '),
      false,
      false,
    ]);
  // Without the orders, at least what others have written of them.
  if (medicines.error && medicines.data === undefined)
    facts.push([
      'Current medications',
      currentMedicationsText({ summary: summary.data, visits: records }),
      waits,
      true,
    ]);
  // 'N/A' is this text's way of saying that there is nothing, so it must be ruled out before the
  // text becomes a fact.
  const vitalsText = latestVitalsText(vitals, summary.data, patient);
  // Readings have tiles of their own below; a text is all that some records have.
  if (Object.keys(vitals).length === 0 && vitalsText !== 'N/A')
    facts.push(['Latest vitals', vitalsText, false, false]);
  const pieces: LoadedState<unknown>[] = [allergies, conditions, latest, history, visits, medicines, summary];
  // The first match in the order of `pieces` is the one named: with fresh allergies, conditions
  // from the cache and a history that failed but kept its data, the notice speaks of the
  // conditions. A piece without data has nothing old to show and is passed over.
  const old = pieces.find(
    piece => piece.data !== undefined && !piece.onlyOwn && (piece.fromCache || piece.error),
  );
  return (
    <>
      {old && (
        <div className="pd-old">
          <Oldness from={old} />
        </div>
      )}
      <PageCard title="Summary">
        <ChartTrouble
          of={[
            ['visits', visits],
            ['clinical summary', summary],
          ]}
        />
        <dl className="pd-summary">
          {facts.map(([label, value, isLoading, isFailed]) => {
            // Some texts come as 'N/A' instead of empty, and both count as no value. The flags
            // matter just then: 'N/A' becomes a skeleton while waiting, otherwise 'Could not be
            // loaded' after a failure or 'None recorded'. A real value is shown at once, even if
            // another source is still loading.
            const isEmpty = !value || value === 'N/A';
            return (
              <div key={label}>
                <dt>{label}</dt>
                <dd>
                  {isLoading && isEmpty ? (
                    <Skeleton height={14} width="70%" />
                  ) : isEmpty ? (
                    isFailed ? (
                      NOT_LOADED
                    ) : (
                      'None recorded'
                    )
                  ) : (
                    value
                  )}
                </dd>
              </div>
            );
          })}
        </dl>
        {/* They are as long as somebody wrote them: the vital signs below come after them. */}
        <InTurn ready={!chart.admissions.loading}>
          {() =>
            visit?.notes && (
              <dl className="pd-summary pd-ward-notes">
                <dt>Notes for the ward</dt>
                <dd>{visit.notes}</dd>
              </dl>
            )
          }
        </InTurn>
      </PageCard>
      <InTurn ready={!latest.loading} placeholder={VITALS_TO_COME}>
        {() => <VitalsSection chart={chart} onAdd={onAddVitals} />}
      </InTurn>
      <ChartNow chart={chart} onShow={onShow} />
    </>
  );
}
