/** A questionnaire as it was answered: each item 0 to 3. */
export interface PsychMeasure {
  _id: string;
  enrolmentId: string;
  patientId: string;
  /** phq9, gad7 */
  instrument: string;
  answers: number[];
  administeredOn: string;
  createdAt?: string;
  [more: string]: unknown;
}

export interface RiskAssessment {
  _id: string;
  enrolmentId: string;
  patientId: string;
  assessedOn: string;
  /** none, low, medium, high: the highest of its parts. */
  overall: string;
  riskToSelf: string;
  riskToOthers: string;
  selfNeglect: string;
  nextReviewOn?: string;
  createdAt: string;
  [more: string]: unknown;
}

export const INSTRUMENTS: Readonly<
  Record<string, { label: string; max: number; bands: readonly [from: number, severity: string][] }>
> = {
  phq9: {
    label: 'PHQ-9',
    max: 27,
    bands: [
      [0, 'minimal'],
      [5, 'mild'],
      [10, 'moderate'],
      [15, 'moderately_severe'],
      [20, 'severe'],
    ],
  },
  gad7: {
    label: 'GAD-7',
    max: 21,
    bands: [
      [0, 'minimal'],
      [5, 'mild'],
      [10, 'moderate'],
      [15, 'severe'],
    ],
  },
};

export const totalOf = ({ answers }: Pick<PsychMeasure, 'answers'>): number =>
  answers.reduce((sum, each) => sum + each, 0);

export const severityOf = (instrument: string, total: number): string =>
  INSTRUMENTS[instrument]?.bands.filter(([from]) => total >= from).at(-1)?.[1] ?? '';

const byDay = (a: PsychMeasure, b: PsychMeasure) => a.administeredOn.localeCompare(b.administeredOn);

/** The scores of one questionnaire in their order, with how far the last is from the first. */
export function courseOf(measures: readonly PsychMeasure[], instrument: string) {
  const own = measures.filter(each => each.instrument === instrument).sort(byDay);
  const scores = own.map(each => ({
    total: totalOf(each),
    severity: severityOf(instrument, totalOf(each)),
    administeredOn: each.administeredOn,
    answers: each.answers,
  }));
  const [baseline, latest] = [scores[0]?.total, scores.at(-1)?.total];
  const changePercent =
    scores.length > 1 && baseline ? Math.round((100 * (baseline - latest!)) / baseline) : undefined;
  return {
    scores,
    course: {
      baseline,
      latest,
      changePercent,
      response: changePercent !== undefined && changePercent >= 50,
      remission: scores.length > 1 && baseline! >= 10 && latest! < 5,
    },
  };
}

/** The latest first. */
export const risksInOrder = (assessments: readonly RiskAssessment[]): RiskAssessment[] =>
  [...assessments].sort(
    (a, b) => b.assessedOn.localeCompare(a.assessedOn) || b.createdAt.localeCompare(a.createdAt),
  );

export const latestRisk = (assessments: readonly RiskAssessment[]): RiskAssessment | undefined =>
  risksInOrder(assessments)[0];

/** Thoughts of self-harm (item 9) that nobody has assessed since. */
export function unassessedSelfHarm(
  measures: readonly PsychMeasure[],
  assessments: readonly RiskAssessment[],
): { since: string } | undefined {
  const positive = measures
    .filter(({ instrument, answers }) => instrument === 'phq9' && (answers[8] ?? 0) > 0)
    .sort(byDay)
    .at(-1);
  const latest = latestRisk(assessments);
  if (!positive) return undefined;
  const { administeredOn } = positive;
  // Of one day the hour counts: an assessment before the questions knew nothing of their answers.
  const isAssessed =
    latest !== undefined &&
    (latest.assessedOn > administeredOn ||
      (latest.assessedOn === administeredOn && latest.createdAt >= (positive.createdAt ?? '')));
  return isAssessed ? undefined : { since: administeredOn };
}
