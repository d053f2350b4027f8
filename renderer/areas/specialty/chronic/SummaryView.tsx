/*
 * Draws the summary of one patient's chronic conditions: a section per active condition, further
 * readings over time, and a side column with what is due, the cardiovascular risk and the
 * medicines. The patient record is there from the start, while the trends load separately, so
 * sections first appear without gauge and chart and gain them once the data arrives. Each kind of
 * evidence is charted once, beside the first condition judged by it; kinds that no active
 * condition uses are charted below without a target. The order of the conditions therefore decides
 * where a chart lands.
 */
import { Alert, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { Enrolment } from '#areas/departments/services/enrolment';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { controlBasisText, readingRows, targetText, treatmentSteps } from './controlRules';
import { BloodPressureTargetGauge, ReadingsAgainstTargetStrip, TreatmentStepLadder } from './figures';
import type { NcdCatalogue, NcdCondition, NcdPatient, NcdTrends } from './ncdRecords';
import { controlWords } from './ncdWords';
import { daysLate } from './reviewRules';
import { CardiovascularRiskCard, riskFactors, riskOf, ScreeningBundleFigure } from './sideFigures';
import {
  BloodPressureTrendChart,
  GlycaemiaTrendChart,
  PeakFlowTrendChart,
  WeightTrendChart,
} from './trendCharts';

interface SummaryViewProps {
  enrolment: Enrolment;
  catalogue: NcdCatalogue;
  patient: NcdPatient;
  /**
   * Still loading, failed or loaded. The sections read its data directly and cope with its
   * absence, whereas the block of further charts leaves waiting and failure to Loaded.
   */
  trends: LoadedState<NcdTrends>;
  /**
   * Receives the code of the check to record. It is optional and handed on as it is to the
   * screening figure.
   */
  onRecordCheck?: (check: string) => void;
}

/**
 * The kinds of evidence that have a chart of their own, in display order. The position in this
 * list is the rank used for sorting.
 */
const CHARTED = ['bp', 'glycaemia', 'asthma'];
/**
 * A glycaemia condition gets rank 1. One that is assessed by hand, or is unknown to the catalogue,
 * is not found, and its -1 becomes 3; left at -1 it would sort before blood pressure. The sort
 * that uses this works on the filtered copy, so the patient's own list keeps its order, and
 * conditions of equal rank stay as they were.
 */
const rankOf = ({ conditions }: NcdCatalogue, { condition }: NcdCondition) => {
  const rank = CHARTED.indexOf(conditions.find(({ code }) => code === condition)?.measured ?? '');
  return rank < 0 ? CHARTED.length : rank;
};

/** How somebody does against their targets, what is due, and what follows from it. */
export function SummaryView({ enrolment, catalogue, patient, trends, onRecordCheck }: SummaryViewProps) {
  // Those with a course over time first.
  const active = patient.conditions
    .filter(({ status }) => status === 'active')
    .sort((a, b) => rankOf(catalogue, a) - rankOf(catalogue, b));
  // A condition missing from the catalogue counts as judged by hand, which gives it no gauge and
  // no chart.
  const measuredBy = (condition: string) =>
    catalogue.conditions.find(({ code }) => code === condition)?.measured ?? 'assessed';
  const labelOf = (condition: string) =>
    catalogue.conditions.find(({ code }) => code === condition)?.label || condition;
  const found = trends.data;
  // Glucose readings whose type was not recorded. This is 0 while the trends are not loaded, and
  // the notice about them needs more than 0.
  const untyped = found?.glucose.filter(({ typeRecorded }) => !typeRecorded).length ?? 0;
  /** Two conditions with one kind of evidence share its chart. */
  const charted = new Set<string>();
  // Has a side effect: it marks the kind as charted, so a second call for the same condition
  // returns null. Call it once per condition, in display order, and keep the result. With two
  // glycaemia conditions the first gets the chart, drawn with its own targets, and the second gets
  // none. The set is created anew in each render, so nothing carries over.
  const chartOf = (condition: NcdCondition): ReactNode => {
    const kind = measuredBy(condition.condition);
    if (!found || charted.has(kind)) return null;
    charted.add(kind);
    if (kind === 'bp') return <BloodPressureTrendChart bp={found.bp} target={condition.effectiveTargets} />;
    if (kind === 'glycaemia')
      return <GlycaemiaTrendChart trends={found} target={condition.effectiveTargets} />;
    return kind === 'asthma' ? <PeakFlowTrendChart peakFlow={found.peakFlow} /> : null;
  };
  // Worked out over all active conditions at once and not per section, because two conditions can
  // share a treatment target and its ladder should stand once. Each section then picks its own
  // steps.
  const steps = treatmentSteps(active, catalogue, patient.medications);
  // Decides which charts the lower block still has to draw. It is taken from the conditions and
  // not from the set above, so it does not depend on the sections having been drawn.
  const kinds = new Set(active.map(({ condition }) => measuredBy(condition)));
  // A medicine without a stop date is still being taken. The ladders above get the full list,
  // stopped ones included.
  const medicines = patient.medications.filter(({ stoppedAt }) => !stoppedAt);
  // Free text noted at the conditions. Trimming comes before the set, so "Aspirin" and "Aspirin "
  // become one line; the text also serves as the React key and must therefore be unique.
  const fromElsewhere = [...new Set(active.map(({ medications }) => medications.trim()).filter(Boolean))];
  return (
    <div className="nc-frame">
      <div className="nc">
        <div className="nc-main">
          {active.length === 0 && (
            <PageCard title="Chronic conditions">
              <Text size="sm">No chronic conditions on this patient’s register yet.</Text>
            </PageCard>
          )}
          {active.map(condition => {
            const { controlBasis: basis } = condition;
            // A condition with an unknown status is not marked as above target; "uncontrolled"
            // alone sets the attribute.
            const isAbove = condition.controlStatus === 'uncontrolled';
            // Without a target there is nothing to draw it against, and its words stand there.
            const hasGauge =
              measuredBy(condition.condition) === 'bp' && condition.effectiveTargets.systolic !== undefined;
            // The last entry is taken as the newest, which needs the readings to run from oldest
            // to newest. With no readings it is undefined and the gauge is left out. When the
            // control basis carries the same time as this reading, the line of text about the
            // basis is dropped, since the gauge already shows it.
            const latest = hasGauge ? found?.bp.at(-1) : undefined;
            // Kept in a variable because it is used twice: to mark a section without a chart as
            // plain, and to draw the chart.
            const chart = chartOf(condition);
            const own = steps.filter(each => each.condition === condition.condition);
            const Words = controlWords(measuredBy(condition.condition));
            return (
              <section
                key={condition._id}
                className="nc-condition"
                data-above={isAbove || undefined}
                data-plain={!chart || undefined}
                aria-label={labelOf(condition.condition)}
              >
                <div>
                  <h3>
                    {labelOf(condition.condition)}{' '}
                    {condition.diagnosedOn && <small>since {condition.diagnosedOn.slice(0, 4)}</small>}
                  </h3>
                  <div>
                    <Words.Badge of={condition.controlStatus} />
                  </div>
                  {latest && (
                    <BloodPressureTargetGauge of={{ ...latest, target: condition.effectiveTargets }} />
                  )}
                  {basis?.kind === 'hba1c' && (
                    <p className="nc-figure">
                      <span>
                        <b>{Number.parseFloat(basis.value)}</b> %
                      </span>
                      <small>{targetText(condition, 'glycaemia').replace(' below', ', target below')}</small>
                    </p>
                  )}
                  {!(latest && basis?.at === latest.at) && (
                    <p className="nc-basis">
                      {controlBasisText(basis) || 'No reading in the last 6 months decides this.'}
                    </p>
                  )}
                  {own.length > 0 && (
                    <div className="nc-ladders">
                      {own.map(each => (
                        <TreatmentStepLadder key={each.target} of={each} />
                      ))}
                    </div>
                  )}
                </div>
                {chart}
              </section>
            );
          })}
          <Loaded from={trends} failed="The readings over time could not be loaded.">
            {readings => (
              <>
                {untyped > 0 && (
                  <Alert color="gray">
                    {counted(untyped, 'glucose reading')} without a type: nobody noted whether it was fasting.
                  </Alert>
                )}
                {/* What was measured is seen, whatever the conditions are judged by. */}
                {!kinds.has('bp') && <BloodPressureTrendChart bp={readings.bp} target={{}} />}
                {!kinds.has('glycaemia') && <GlycaemiaTrendChart trends={readings} target={{}} />}
                {!kinds.has('asthma') && <PeakFlowTrendChart peakFlow={readings.peakFlow} />}
                <WeightTrendChart weight={readings.weight} dateOfBirth={enrolment.dateOfBirth} />
                <ReadingsAgainstTargetStrip
                  rows={readingRows(patient.conditions, catalogue, readings, patient.reviews)}
                />
              </>
            )}
          </Loaded>
        </div>
        <div className="nc-side">
          <PageCard title="Due now" flush>
            <ReviewDue patient={patient} />
            <ScreeningBundleFigure
              patient={patient}
              checks={patient.bundle.items.map(({ check }) => check)}
              onRecord={onRecordCheck}
            />
          </PageCard>
          <CardiovascularRiskCard
            risk={riskOf(patient, found, enrolment.dateOfBirth)}
            factors={riskFactors(patient, enrolment)}
          />
          <PageCard title="Medicines" count={medicines.length}>
            <div className="nc-medicines">
              {medicines.length === 0 && (
                <Text size="sm">No medicine for a chronic condition is prescribed here.</Text>
              )}
              {medicines.map(({ _id, row }) => (
                <MedicineLine key={_id} of={medicineFactsOf(medicationOrderOf(row))} />
              ))}
              {fromElsewhere.map(text => (
                <Text key={text} size="sm">
                  Also takes: {text}
                </Text>
              ))}
            </div>
          </PageCard>
        </div>
      </div>
    </div>
  );
}

function ReviewDue({ patient }: { patient: NcdPatient }) {
  // The earliest day among the active conditions wins: of 2027-01-31 and 2026-11-30 the latter is
  // shown. The plain sort compares text, which equals date order as long as the days are written
  // year first. An empty list gives undefined.
  const due = patient.conditions
    .filter(({ status, nextReviewDue }) => status === 'active' && nextReviewDue)
    .map(({ nextReviewDue }) => nextReviewDue)
    .sort()[0];
  if (!due) return <p className="nc-next">No review is booked.</p>;
  // Counts whole days past the booked one and stays at 0 for a day still to come, so 0 leads to
  // the neutral line and anything else to the warning.
  const late = daysLate(due);
  if (late === 0)
    return (
      <p className="nc-next">
        Next review <b>{formatDay(due)}</b>
      </p>
    );
  return (
    <div className="nc-review">
      <IconAlertTriangle size={18} aria-hidden="true" />
      <p>
        <b>Review overdue by {counted(late, 'day')}</b>
        It was booked for {formatDay(due)}.
      </p>
    </div>
  );
}
