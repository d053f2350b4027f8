import { Skeleton } from '@mantine/core';
import { firstOf } from '#core/kit/answers';
import { Oldness } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import type { VitalCard } from '../../shared/trends/vitalChart';
import { ChartTrouble } from '../ChartTrouble';
import { newestFirst } from '../chartDates';
import {
  cleanText,
  currentMedicationsText,
  latestVitalsText,
  medicationListText,
  primaryDiagnosisText,
  recentProcedureText,
} from '../clinicalTexts';
import type { PatientChartData } from '../usePatientChart';
import { resolveVisitDateTime } from '../visits/visitRows';
import { VitalsSection } from './VitalsSection';

interface ChartOverviewProps {
  chart: PatientChartData;
  onAddVitals?: (tab: VitalCard['tab']) => void;
}

const NOT_LOADED = 'Could not be loaded';

/** The patient in short, and the vitals. */
export function ChartOverview({ chart, onAddVitals }: ChartOverviewProps) {
  const { patient, allergies, conditions, latest, history, visits, medicines, summary, vitals } = chart;
  const records = newestFirst(visits.data?.rows ?? [], resolveVisitDateTime);
  const sources = { orders: medicines.data, summary: summary.data, visits: records };
  const told = (text: unknown) => cleanText(text);
  const isPartly = [visits, summary].some(source => source.error && source.data === undefined);
  const waits = visits.loading || summary.loading;
  const facts: [label: string, value: string, waits: boolean, failed: boolean, title?: string][] = [
    [
      'Primary diagnosis',
      firstOf(
        told(summary.data?.activeDiagnosis),
        primaryDiagnosisText(records),
        told(summary.data?.diagnosis),
      ) ?? '',
      waits,
      isPartly,
    ],
    [
      'Recent procedure',
      firstOf(told(summary.data?.recentProcedure), recentProcedureText(records)) ?? '',
      waits,
      isPartly,
    ],
    [
      'Current medications',
      currentMedicationsText(sources),
      medicines.loading,
      Boolean(medicines.error) && medicines.data === undefined,
      medicationListText(sources),
    ],
  ];
  const vitalsText = latestVitalsText(vitals, summary.data, patient);
  // Readings have tiles of their own below; a text is all that some records have.
  if (Object.keys(vitals).length === 0 && vitalsText !== 'N/A')
    facts.push(['Latest vitals', vitalsText, false, false]);
  const pieces: LoadedState<unknown>[] = [allergies, conditions, latest, history, visits, medicines, summary];
  const old = pieces.find(piece => piece.data !== undefined && (piece.fromCache || piece.error));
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
            ['medicines', medicines],
            ['clinical summary', summary],
          ]}
        />
        <dl className="pd-summary">
          {facts.map(([label, value, isLoading, isFailed, title]) => {
            const isEmpty = !value || value === 'N/A';
            return (
              <div key={label}>
                <dt>{label}</dt>
                <dd title={title || undefined}>
                  {isLoading && isEmpty ? (
                    <Skeleton height={14} width="70%" />
                  ) : isEmpty ? (
                    isFailed ? (
                      NOT_LOADED
                    ) : (
                      'N/A'
                    )
                  ) : (
                    value
                  )}
                </dd>
              </div>
            );
          })}
        </dl>
      </PageCard>
      <VitalsSection chart={chart} onAdd={onAddVitals} />
    </>
  );
}
