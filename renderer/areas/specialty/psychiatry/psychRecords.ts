import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, text } from '#core/kit/records';

const textsIn = (list: unknown): string[] =>
  listOf<unknown>(list).map(each => asText(isRecord(each) ? (each.text ?? each.label) : each));

const instrumentOf = (record: Fields) => ({
  code: asText(record.code).toLowerCase(),
  label: asText(record.label),
  max: asNumber(record.max) ?? 0,
  items: textsIn(record.items),
  /** From which total on each severity begins. */
  bands: listOf<unknown>(record.bands).flatMap(band => {
    const from = asNumber(isRecord(band) ? (band.from ?? band.min) : Array.isArray(band) ? band[0] : band);
    return from === undefined ? [] : [from];
  }),
});
export type Instrument = ReturnType<typeof instrumentOf>;

export const psychCatalogueOf = (answer: Fields) => ({
  instruments: listOf<Fields>(answer.instruments).map(instrumentOf),
  riskLevels: textsIn(answer.riskLevels),
  /** What the answers 0 to 3 mean. */
  answers: textsIn(answer.answers),
});

const riskOf = recordReader('assessment', {
  overall: code('overall'),
  assessedOn: text('assessedOn', 'createdAt'),
  riskToSelf: code('riskToSelf'),
  riskToOthers: code('riskToOthers'),
  selfNeglect: code('selfNeglect'),
  suicidalIdeation: flag('suicidalIdeation'),
  suicidePlan: flag('suicidePlan'),
  suicideIntent: flag('suicideIntent'),
  previousAttempt: flag('previousAttempt'),
  accessToMeans: flag('accessToMeans'),
  safetyPlan: flag('safetyPlan'),
  protectiveFactors: text('protectiveFactors'),
  actionsTaken: text('actionsTaken'),
  nextReviewOn: text('nextReviewOn'),
});
export type RiskAssessment = RecordBy<typeof riskOf>;

const courseOf = (value: unknown) => {
  const { scores, course } = inside(value);
  const found = inside(course);
  return {
    scores: listOf<Fields>(scores).map(each => ({
      total: asNumber(each.total) ?? 0,
      severity: asText(each.severity),
      administeredOn: asText(each.administeredOn),
      /** 0 to 3 for each question, where the server tells them. */
      answers: listOf<unknown>(each.answers).map(answer => asNumber(answer)),
    })),
    baseline: asNumber(found.baseline),
    latest: asNumber(found.latest),
    changePercent: asNumber(found.changePercent),
    response: found.response === true,
    remission: found.remission === true,
  };
};
export type Course = ReturnType<typeof courseOf>;

export const psychPatientOf = (answer: Fields) => {
  const { latest, earlier } = inside(answer.risk);
  return {
    needsRiskAssessment: isRecord(answer.needsRiskAssessment)
      ? { since: asText(answer.needsRiskAssessment.since) }
      : undefined,
    /** Thoughts of suicide that a form or another clinic tells of. */
    notedElsewhere: isRecord(answer.notedElsewhere)
      ? { since: asText(answer.notedElsewhere.since) }
      : undefined,
    risk: isRecord(latest) ? riskOf(latest) : undefined,
    earlierRisks: listOf<Fields>(earlier).map(riskOf),
    phq9: courseOf(answer.phq9),
    gad7: courseOf(answer.gad7),
  };
};
export type PsychPatient = ReturnType<typeof psychPatientOf>;
