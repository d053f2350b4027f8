/*
 * Turns server answers of unknown shape into the cards, risks, advice, anomaly points, bed figures
 * and staff figures that the forecast panels show. Answers come in as unknown, lose a data wrapper
 * where there is one, and are then searched through alternative field names in a fixed order, so
 * the order of arguments decides which figure wins. Cards come from the server's summary if it has
 * rows, and otherwise from the forecast, staffing and trend answers. The functions keep no state
 * between calls. Missing figures mostly end as a dash, an empty list or undefined instead of an
 * error.
 */
import { asNumber, asText, type Fields, firstOf, inside, isRecord, numberOf } from '#core/kit/answers';
import { capital, twoDigits } from '#core/kit/words';
import { furtherDiseases } from '../shared/furtherDiseases';
import type { PredictiveCard } from '../shared/PredictiveCards';
import type { InsightLevel } from '../vocabulary';

/** The answer without its wrapper. */
export const bodyOf = (answer: unknown): unknown => (isRecord(answer) && answer.data ? answer.data : answer);
/**
 * Gives undefined when the body is no record, which lets callers tell a missing answer from one
 * with empty fields.
 */
const bodyFields = (answer: unknown): Fields | undefined => {
  const body = bodyOf(answer);
  return isRecord(body) ? body : undefined;
};

/**
 * Takes the first value that is an array, even an empty one, so later values are not consulted
 * after it. Entries that are no records are dropped; undefined means that no array was there at
 * all.
 */
const listIn = (...values: unknown[]): Fields[] | undefined =>
  (values.find(Array.isArray) as unknown[] | undefined)?.filter(isRecord);

/**
 * The position is the meaning: 0 visits, 1 outbreak risk, 2 staff, 3 anomalies. The card functions
 * pick their look by this index, so reordering the slots would mix up icons and colours.
 */
const SLOTS = [
  { icon: 'visits', color: '#3B82F6', badgeBg: '#DCFCE7', badgeText: '#15803D' },
  { icon: 'risk', color: '#EF4444', badgeBg: '#FEE2E2', badgeText: '#B91C1C' },
  { icon: 'staff', color: '#F97316', badgeBg: '#FFEDD5', badgeText: '#C2410C' },
  { icon: 'anomalies', color: '#10B981', badgeBg: '#DCFCE7', badgeText: '#15803D' },
] as const;

const placeholder = (slot: number, desc: string, footer: string): PredictiveCard => ({
  ...SLOTS[slot]!,
  confidence: '—',
  value: '—',
  desc,
  trend: '',
  footer,
});

/** What stands there while the server has told nothing. */
export const NO_CARDS: readonly PredictiveCard[] = [
  placeholder(0, 'Predicted OPD Visits - next 7 days', 'Forecast Horizon: 7 days'),
  placeholder(1, 'Outbreak risk level', 'Based on case velocity'),
  placeholder(2, 'Additional staff needed - next 14 days', 'Demand vs Capacity'),
  placeholder(3, 'Anomalies detected this week', 'Pharmacy + NCD + Reporting'),
];

function cardsOfSummary(answer: unknown): PredictiveCard[] {
  // The rows may stand under data.kpis, under kpis, directly in data, or be the answer itself.
  const outer = inside(answer);
  const rows = listIn(inside(outer.data).kpis, outer.kpis, outer.data, answer) ?? [];
  // Cut to the number of slots, since a fifth row would have no icon or colours. Rows get their
  // look by position, whatever they measure.
  return rows.slice(0, SLOTS.length).map((row, at) => ({
    ...SLOTS[at]!,
    confidence: row.confidence
      ? `${asText(row.confidence)}% Confident`
      : asText(firstOf(row.confidenceLabel)) || '—',
    value: asText(firstOf(row.value, row.predicted, row.count)) || '—',
    desc: asText(firstOf(row.description, row.label)) || '—',
    trend: asText(firstOf(row.trend, row.change, row.delta)),
    footer: asText(firstOf(row.horizon, row.forecastHorizon, row.footer)),
  }));
}

function cardsOfForecast(forecast: Fields): PredictiveCard[] {
  const model = inside(forecast.model);
  const risk = inside(forecast.outbreakRisk);
  // A horizon that is missing or 0 counts as 30 days.
  const horizon = numberOf(model.horizonDays) || 30;
  // Servers may send what they would have expected of past days, too.
  const coming = (listIn(forecast.forecasts) ?? []).filter(({ kind }) => kind !== 'actual');
  const total = coming.reduce((sum, row) => sum + numberOf(row.projectedCount), 0);
  // Divided by the horizon, not by the number of rows: 300 visits over 30 days are 10 a day even
  // if fewer rows came.
  const daily = horizon > 0 ? total / horizon : 0;
  const mean = numberOf(inside(forecast.baseline).mean);
  // Only a plus has to be added, as a negative number brings its own sign. With a mean of 0 this
  // text is meaningless, so the card uses it only for a mean above 0.
  const change = `${daily >= mean ? '+' : ''}${(((daily - mean) / mean) * 100).toFixed(0)}% vs current week`;
  // This confidence is a fraction, 0.85 for 85%, while the one in the staffing summary is already
  // a percentage.
  const level = asNumber(model.confidenceLevel);
  const signal = asText(risk.signal);
  return [
    {
      ...SLOTS[0],
      confidence: level === undefined ? '—' : `${Math.round(100 * level)}% Confident`,
      value: total.toLocaleString(),
      desc: `Predicted OPD Visits — next ${horizon} days`,
      trend: mean > 0 ? change : signal,
      footer: `Forecast Horizon : ${horizon} days`,
    },
    {
      ...SLOTS[1],
      confidence: '—',
      // Nobody has said that it is low.
      value: capital(asText(risk.level)) || '—',
      desc: `Outbreak risk — ${asText(inside(forecast.query).geographyCode) || '—'}`,
      trend: capital(signal),
      footer: 'Based on case velocity',
    },
  ];
}

/** How many people are missing, from whichever part of the answer tells it. */
function shortfallOf(staffing: Fields, summary: Fields): number | undefined {
  // A told figure ends the search even when it is 0, because only undefined counts as untold.
  const told = asNumber(firstOf(summary.shortfall, summary.gap, summary.forecastTotal));
  if (told !== undefined) return told;
  // Here the roles are an object keyed by role; the list form is handled further down.
  const byRole = inside(firstOf(staffing.roleSummary, staffing.roles));
  const missing = Object.values(byRole)
    .filter(isRecord)
    .reduce((sum, role) => {
      const { projected } = role;
      // A projection may be a range, in which case its upper end is what has to be staffed.
      const wanted = isRecord(projected) ? numberOf(projected.max) : numberOf(projected, role.required);
      // Held at 0 for each role, so that spare nurses do not hide missing doctors: 9 wanted with 4
      // there and 1 wanted with 3 there give 5, not 3.
      return sum + Math.max(0, wanted - numberOf(role.current, role.available));
    }, 0);
  // A sum of 0 may also mean that no figures were found, so the search goes on.
  if (missing > 0) return missing;
  const roles = listIn(staffing.roles, staffing.forecasts, staffing.items);
  // This is the first role with a shortage, not the largest one; without a shortage the first row
  // stands in.
  const worst = roles?.find(role => numberOf(role.shortfall, role.gap) > 0) ?? roles?.[0];
  // Rows without a shortfall or gap fall back to their forecast or required number.
  if (worst) return asNumber(firstOf(worst.shortfall, worst.gap, worst.forecast, worst.required));
  const series = listIn(staffing.series, staffing.datasets);
  // Last resort: the latest values of all series added up, so [1, 2] and [3] give 5. Without any
  // series the result is undefined and the card shows a dash.
  return series?.reduce((sum, { data }) => sum + numberOf(Array.isArray(data) ? data.at(-1) : 0), 0);
}

function cardOfStaffing(staffing: Fields): PredictiveCard {
  const summary = inside(firstOf(staffing.summary, staffing.totals, staffing.aggregate));
  const shortfall = shortfallOf(staffing, summary);
  // Several places may tell the period; 14 days apply when none does.
  const days = firstOf(
    inside(staffing.model).totalHorizonDays,
    summary.horizon,
    summary.days,
    staffing.horizonPeriods,
    14,
  );
  const confidence = asNumber(summary.confidence);
  const region = asText(summary.region);
  return {
    ...SLOTS[2],
    confidence: confidence === undefined ? '—' : `${confidence.toFixed(0)}% Confident`,
    value: shortfall === undefined ? '—' : `+${Math.round(shortfall)}`,
    desc: `Additional staff needed — next ${asText(days)} days`,
    trend: region ? `${region} under resourced` : asText(summary.trend),
    footer: 'Demand vs Capacity',
  };
}

function cardOfTrend(trend: Fields): PredictiveCard {
  const signals = listIn(trend.signals) ?? [];
  const anomalies = asNumber(trend.anomalyCount);
  // Signals without a label go by their code, and those with neither are left out so that the
  // joined footer has no gaps.
  const names = signals.map(({ label, code }) => asText(firstOf(label, code))).filter(Boolean);
  return {
    ...SLOTS[3],
    confidence: '—',
    value: anomalies === undefined ? '—' : `+${twoDigits(anomalies)}`,
    desc: 'Anomalies detected this week',
    trend: asText(firstOf(signals[0]?.message, signals[0]?.label)),
    footer: names.join(' + ') || 'Reporting Signals',
  };
}

/**
 * The raw answers, each possibly undefined while it has not arrived or has failed.
 */
interface CardSources {
  summary: unknown;
  forecast: unknown;
  staffing: unknown;
  trend: unknown;
}

/** The server's own figures, or what its forecasts come to. */
export function summaryCards({ summary, forecast, staffing, trend }: CardSources): PredictiveCard[] {
  // The two origins are never mixed: one row from the summary is enough to leave the other three
  // answers unread.
  const told = cardsOfSummary(summary);
  if (told.length > 0) return told;
  const [demand, staff, points] = [forecast, staffing, trend].map(bodyFields);
  // An answer that is missing leaves out its cards without moving the looks of the others, since
  // each card names its slot itself. The forecast alone gives two cards, so four is the most.
  return [
    ...(demand ? cardsOfForecast(demand) : []),
    ...(staff ? [cardOfStaffing(staff)] : []),
    ...(points ? [cardOfTrend(points)] : []),
  ];
}

export interface RiskItem {
  label: string;
  /** What else there is in the district. */
  further?: string;
  /**
   * A rounded score, 0 where the row tells none.
   */
  value: number;
  /**
   * Tells the 0 of NO_RISK from a district whose score really is 0.
   */
  isUnknown?: boolean;
}

/**
 * For callers to show: outbreakRisks itself returns an empty list when it finds no rows.
 */
export const NO_RISK: RiskItem = { label: 'No outbreak data', value: 0, isUnknown: true };

/** Districts are called by their names where these are known. */
type NameOf = (code: string) => string;
const asCode: NameOf = code => code;

export function outbreakRisks(answer: unknown, nameOf = asCode): RiskItem[] {
  const outer = inside(answer);
  const data = inside(outer.data);
  // Lists outside the wrapper come before those inside it. The first array wins, even if it is
  // empty.
  const rows = listIn(outer.districts, outer.data, outer.risks, answer, data.districts, data.risks) ?? [];
  // Programme and district make the label only when both are there. Otherwise one name is used,
  // and at last the position counted from 1, such as "Risk 2".
  return rows.map((row, at) => ({
    label:
      row.leadingProgramme && row.districtCode
        ? `${asText(row.leadingProgramme)} — ${nameOf(asText(row.districtCode))}`
        : asText(firstOf(row.disease, row.label, row.name, row.districtCode)) || `Risk ${at + 1}`,
    further: furtherDiseases(row) || undefined,
    value: Math.round(numberOf(row.riskScorePercent, row.score, row.percentage, row.value)),
  }));
}

export interface Recommendation {
  level: InsightLevel;
  title: string;
  desc: string;
}

export const NO_ADVICE: Recommendation = {
  level: 'blue',
  title: 'No active AI recommendations',
  desc: 'Connect to the API to view live recommendations.',
};

/**
 * Keys are in lower case because the severity is lowered before the lookup; any other word becomes
 * blue.
 */
const SEVERITIES: Readonly<Record<string, InsightLevel>> = {
  critical: 'red',
  warning: 'orange',
  alert: 'orange',
  watch: 'orange',
};

function adviceOf(answer: unknown): Recommendation[] {
  const body = bodyOf(answer);
  // An entry without a title is called by its category, so "stock" gives "Stock Alert".
  return (listIn(inside(body).recommendations, body) ?? []).slice(0, 5).map(row => ({
    level: SEVERITIES[asText(row.severity).toLowerCase()] ?? 'blue',
    title:
      asText(firstOf(row.title, row.headline)) ||
      (row.category ? `${capital(asText(row.category))} Alert` : '—'),
    desc: asText(firstOf(row.description, row.body, row.narrative)),
  }));
}

/** Only the first three districts are looked at: the server names the most endangered first. */
const districtAdvice = (answer: unknown, nameOf: NameOf): Recommendation[] =>
  (listIn(inside(answer).districts, inside(inside(answer).data).districts) ?? []).slice(0, 3).flatMap(row => {
    // Rounded before it is compared, so 14.6 becomes 15 and is still reported, and 69.5 becomes 70
    // and turns red.
    const score = Math.round(numberOf(row.riskScorePercent, row.score, row.riskScore));
    // Drops the district. The cut to three came earlier, so no fourth district moves up in its
    // place.
    if (score < 15) return [];
    const programme = asText(firstOf(row.programCode, row.disease, row.topProgram)) || 'Communicable Disease';
    const code = asText(firstOf(row.districtCode, row.geographyCode, row.district));
    const district = code ? nameOf(code) : 'district';
    return [
      {
        level: score >= 70 ? 'red' : score >= 35 ? 'orange' : 'blue',
        title: `${programme} Risk — ${district}`,
        desc: `Risk score ${score}% in ${district}. Elevated case activity detected. Monitor surveillance reports closely and ensure response capacity is in place.`,
      },
    ];
  });

/**
 * Advice from the insights comes first and the limit of five covers both kinds, so district advice
 * only fills the places left over.
 */
export const recommendations = (insights: unknown, risks: unknown, nameOf = asCode): Recommendation[] =>
  [...adviceOf(insights), ...districtAdvice(risks, nameOf)].slice(0, 5);

export interface AnomalyPoint {
  date?: string;
  /** Null where nobody reported that day. */
  count: number | null;
  /**
   * Taken from residualZ, and 0 where the row has none.
   */
  z: number;
  isFlagged: boolean;
}

const anomalyPoint = (row: Fields): AnomalyPoint => ({
  date: asText(row.date) || undefined,
  count: row.count === null ? null : numberOf(row.count),
  z: numberOf(row.residualZ),
  isFlagged: row.isAnomaly === true,
});

export function anomalyPoints(anomalies: unknown, trend: unknown): AnomalyPoint[] {
  const body = bodyOf(anomalies);
  // Each place is turned into its own list, instead of one listIn call, because an empty array
  // must not stop the search here.
  const lists = [inside(body).points, inside(body).items, inside(body).signals, body].map(list =>
    listIn(list),
  );
  const found = lists.find(list => list && list.length > 0);
  // The trend holds ordinary days too, so only those marked as anomalies are kept.
  const marked = (listIn(inside(bodyOf(trend)).points) ?? []).filter(row => row.isAnomaly === true);
  // Points from the anomaly answer are kept even when they are not marked; isFlagged then tells
  // the difference.
  return (found ?? marked).map(anomalyPoint);
}

export interface BedRecord {
  points: Fields[];
  capacityCeiling?: number;
  daysToCeiling?: unknown;
  utilizationPercent?: unknown;
}

export function bedRecord(answer: unknown): BedRecord | undefined {
  const body = bodyFields(answer);
  if (!body) return undefined;
  // Totals may have a part of their own or stand in the body itself. Below, the body's own fields
  // go before these.
  const totals = inside(firstOf(body.summary, body.overall, body.beds, body));
  return {
    points:
      listIn(firstOf(body.points, body.series, inside(body.forecast).points, inside(body.beds).points)) ?? [],
    capacityCeiling: asNumber(firstOf(body.capacityCeiling, totals.capacityCeiling, totals.totalBeds)),
    daysToCeiling: firstOf(body.daysToCeiling, totals.daysToCeiling),
    utilizationPercent: firstOf(
      body.utilizationPercent,
      totals.utilizationPercent,
      totals.occupancyRate,
      totals.occupancyPercent,
    ),
  };
}

export const STAFF_ROLES = [
  { key: 'doctors', name: 'Doctors', color: '#3B82F6' },
  { key: 'nurses', name: 'Nurses', color: '#A855F7' },
  { key: 'supportStaff', name: 'Support staff', color: '#1E293B' },
] as const;

/** Which of the three roles a server means by its word for it. */
const roleKey = (name: unknown) => {
  // The first five letters of the key decide, so "Doctor" and "doctors" both match "docto", and
  // "Support staff" matches "suppo". Other words give undefined.
  const word = asText(name).toLowerCase();
  return STAFF_ROLES.find(({ key }) => word.startsWith(key.slice(0, 5).toLowerCase()))?.key;
};

/** Answers that list their series by role become periods and roles as the panel reads them. */
export function staffingRecord(answer: unknown): Fields | undefined {
  const body = bodyFields(answer);
  if (!body) return undefined;
  const roles = listIn(body.roles, body.forecasts, body.items);
  const series = roles ?? listIn(body.series, body.datasets);
  // Without a list by role the body is passed on as it came.
  if (!series) return body;
  // One row per role: a later row for the same role replaces the earlier one, and unknown roles
  // share the key undefined.
  const byRole = new Map(series.map(row => [roleKey(firstOf(row.role, row.name)), row]));
  const labels = Array.isArray(body.labels) ? body.labels : [];
  // Periods the server sent are kept. Otherwise the series are turned round: the label at position
  // 1 collects the value at position 1 of each role.
  const periods = Array.isArray(body.periods)
    ? body.periods
    : labels.map((period, at) => ({
        period,
        ...Object.fromEntries(
          [...byRole].map(([key, { data }]) => [key, Array.isArray(data) ? data[at] : undefined]),
        ),
      }));
  // Removes the rows whose role was not recognised.
  const named = [...byRole].filter(([key]) => key);
  return {
    ...body,
    periods,
    roles: Object.fromEntries(
      named.map(([key, row]) => {
        const last = Array.isArray(row.data) ? row.data.at(-1) : undefined;
        // With no direct figure, the last value of the series is what is required.
        const required = asNumber(firstOf(row.projected, row.required, row.forecast, last));
        const current = asNumber(firstOf(row.current, row.available));
        // Used only when nobody tells who is available: 4 required with 1 missing makes 3. Without
        // either figure, available stays undefined.
        const missing = asNumber(firstOf(row.shortfall, row.gap));
        return [
          key,
          { required, available: current ?? (missing === undefined ? undefined : (required ?? 0) - missing) },
        ];
      }),
    ),
  };
}
