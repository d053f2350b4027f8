import { isAtTarget, isGlucoseInMmol } from '#core/clinical/chronicCare';
import { formatDay } from '#core/kit/dates';
import type {
  NcdCatalogue,
  NcdCondition,
  NcdControlBasis,
  NcdMedicine,
  NcdTrends,
  PastReview,
} from './ncdRecords';
import { ASSESSED, GINA_LEVELS, PROTOCOL_STEPS, READING_SOURCES } from './ncdWords';

const BASIS: Readonly<Record<string, (value: string) => string>> = {
  bp: value => `BP ${value}`,
  hba1c: value => `HbA1c ${value}`,
  fasting_glucose: value => `Fasting glucose ${value}`,
  asthma_control: value => GINA_LEVELS.label(value),
  assessment: value => `Assessed ${ASSESSED.label(value).toLowerCase()}`,
};

/** "BP 152/94 · 18 Nov 2026 (clinic review)": what a verdict rests on. */
export function controlBasisText(basis: NcdControlBasis | undefined): string {
  if (!basis) return '';
  const { kind, value, at, source } = basis;
  const said = BASIS[kind]?.(value) ?? value;
  return `${said} · ${formatDay(at)}${source ? ` (${READING_SOURCES.label(source)})` : ''}`;
}

/** What a condition is treated to. */
export function targetText({ effectiveTargets: targets }: NcdCondition, measured: string): string {
  const { systolic, diastolic, hba1c } = targets;
  if (measured === 'bp' && systolic) return `below ${systolic}/${diastolic ?? '—'}`;
  return measured === 'glycaemia' && hba1c ? `HbA1c below ${hba1c} %` : '';
}

export interface ReadingPoint {
  at: string;
  source: string;
  text: string;
  /** Null where this kind of reading decides nothing, or nobody has set a target. */
  ok: boolean | null;
}
export interface NcdReadingsRow {
  condition: string;
  label: string;
  points: ReadingPoint[];
}

type Judge = (condition: NcdCondition, trends: NcdTrends, reviews: readonly PastReview[]) => ReadingPoint[];

const JUDGES: Readonly<Record<string, Judge>> = {
  bp: ({ effectiveTargets: { systolic, diastolic } }, { bp }) =>
    bp.map(reading => ({
      ...reading,
      text: `${reading.systolic}/${reading.diastolic}`,
      ok: systolic
        ? isAtTarget('systolic', reading.systolic, systolic) &&
          (!diastolic || isAtTarget('diastolic', reading.diastolic, diastolic))
        : null,
    })),
  glycaemia: ({ effectiveTargets: { hba1c: most, fastingGlucose } }, { hba1c, glucose }) => [
    ...hba1c.map(reading => ({
      ...reading,
      text: `HbA1c ${reading.value} %`,
      ok: most ? isAtTarget('hba1c', reading.value, most) : null,
    })),
    ...glucose.map(reading => {
      const isFasting = reading.type === 'fasting';
      // Typed in the wrong unit: a value of which nobody knows what it was decides nothing.
      const isJudged = isFasting && fastingGlucose && !isGlucoseInMmol(reading.value);
      return {
        ...reading,
        text: `${isFasting ? 'Fasting' : 'Random'} glucose ${reading.value} mg/dL`,
        ok: isJudged ? isAtTarget('fastingGlucose', reading.value, fastingGlucose) : null,
      };
    }),
  ],
  asthma: (_condition, _trends, reviews) =>
    reviews.flatMap(({ asthmaControl, reviewedAt }) =>
      asthmaControl
        ? [{ at: reviewedAt, source: 'review', text: `GINA ${asthmaControl}`, ok: asthmaControl === 'well' }]
        : [],
    ),
};

const assessed: Judge = ({ condition }, _trends, reviews) =>
  reviews.flatMap(({ conditionControl, reviewedAt }) => {
    const status = conditionControl[condition];
    return status
      ? [{ at: reviewedAt, source: 'review', text: `assessed ${status}`, ok: status === 'controlled' }]
      : [];
  });

/** Every reading of the active conditions against its target, oldest first. */
export function readingRows(
  conditions: readonly NcdCondition[],
  catalogue: NcdCatalogue,
  trends: NcdTrends,
  reviews: readonly PastReview[],
): NcdReadingsRow[] {
  return conditions
    .filter(({ status }) => status === 'active')
    .map(condition => {
      const known = catalogue.conditions.find(({ code }) => code === condition.condition);
      const judge = JUDGES[known?.measured ?? ''] ?? assessed;
      const points = judge(condition, trends, reviews).filter(({ at }) => at);
      points.sort((a, b) => a.at.localeCompare(b.at));
      return { condition: condition.condition, label: known?.label || condition.condition, points };
    })
    .filter(({ points }) => points.length > 0);
}

export interface TreatmentStep {
  /** The condition beside which it is drawn. */
  condition: string;
  /** A treatment target. */
  target: string;
  /** How many kinds of medicine are prescribed for it; 0 for none. */
  step: number;
  /** Undefined where no reading decides it. */
  isAbove: boolean | undefined;
  /** Medicines from elsewhere are noted: nobody knows on which step the patient really is. */
  takesMore: boolean;
}

/** What is measured of a condition decides one target; a judgement by hand of the whole condition decides none. */
const DECIDES: Readonly<Record<string, string>> = {
  bp: 'blood_pressure',
  glycaemia: 'glucose',
  asthma: 'airways',
};

/** How far the treatment of each target has gone, and whether the protocol goes on. Conditions share their targets. */
export function treatmentSteps(
  conditions: readonly NcdCondition[],
  catalogue: NcdCatalogue,
  medicines: readonly NcdMedicine[],
): TreatmentStep[] {
  const active = conditions.filter(({ status }) => status === 'active');
  const targetsOf = ({ condition }: NcdCondition) => catalogue.conditionTargets[condition] ?? [];
  const taken = new Set(medicines.filter(({ stoppedAt }) => !stoppedAt).map(({ drugClass }) => drugClass));
  return [...new Set(active.flatMap(targetsOf))].map(target => {
    const own = active.filter(each => targetsOf(each).includes(target));
    const verdicts = own
      .filter(({ condition }) => {
        const { measured = '' } = catalogue.conditions.find(({ code }) => code === condition) ?? {};
        return DECIDES[measured] === target;
      })
      .map(({ controlStatus }) => controlStatus);
    const classes = catalogue.drugClasses.filter(each => each.target === target).map(({ code }) => code);
    return {
      condition: own[0]!.condition,
      target,
      step: Math.min(PROTOCOL_STEPS, classes.filter(each => taken.has(each)).length),
      isAbove: verdicts.includes('uncontrolled') || (verdicts.includes('controlled') ? false : undefined),
      takesMore: own.some(({ medications }) => medications.trim() !== ''),
    };
  });
}
