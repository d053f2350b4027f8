/*
 * Turns the server's answers about patients, which come in several shapes, into the plain rows
 * that the cards and charts draw. A reader unwraps the answer, looks for a list or record in
 * several places, and takes a field under the first of its names that fits. The order of places
 * matters, as an empty list also counts as found. Null is kept where a day without reports must
 * differ from a count of 0. Incidence takes two steps, incidencePoints and then incidenceLines.
 * Nothing is stored between calls, and placeholders stand ready for when no answer has come.
 */
import { asNumber, asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { furtherDiseases } from '../shared/furtherDiseases';
import type { ChartValue } from '../shared/indexChartRules';
import { PATIENT_ACTIVITY_SERIES, severityTone } from '../vocabulary';

/**
 * Unwraps { data: ... } by one level. An answer without data, or with null there, is taken for the
 * body itself, so callers can read both shapes alike.
 */
const bodyOf = (answer: unknown): unknown => {
  const root = inside(answer);
  return isRecord(answer) && root.data !== undefined && root.data !== null ? root.data : answer;
};
/** The first of some places that holds a list. */
const firstList = (...places: unknown[]): Fields[] =>
  (places.find(Array.isArray) as unknown[] | undefined)?.filter(isRecord) ?? [];

/** A count that was sent, `null` where the server says that nobody reported, 0 where it leaves the field out. */
const countOf = (row: Fields, ...names: string[]): number | null => {
  // Numbers win over nulls whatever their order: { opd: null, opdVisits: 8 } gives 8.
  const value = names.map(name => asNumber(row[name])).find(each => each !== undefined);
  // Reached only when no name held a number. One explicit null among the names is enough for null;
  // { opd: null } gives null and an empty row gives 0.
  return value ?? (names.some(name => row[name] === null) ? null : 0);
};

export interface StatCard {
  title: string;
  value: string;
  /**
   * Empty where the server sent none; the card then leaves its badge out.
   */
  trend: string;
  trendLabel: string;
  icon: 'patients' | 'admitted' | 'emergency' | 'births' | 'deaths';
  color: string;
}

/**
 * The order is that of the cards on the screen, and the names of a figure are tried from left to
 * right.
 */
const CARDS = [
  ['Total Patients', ['total', 'totalPatients'], 'patients', '#3B82F6'],
  ['Admitted', ['admitted', 'ipd', 'totalAdmitted'], 'admitted', '#14B8A6'],
  ['Emergency Visits', ['emergencies', 'ed', 'edVisits'], 'emergency', '#8B5CF6'],
  ['Births', ['births', 'totalBirths'], 'births', '#F97316'],
  ['Deaths', ['deaths', 'totalDeaths'], 'deaths', '#EF4444'],
] as const;

/** The headline figures; none of a figure that the server does not tell. */
export function statCards(answer: unknown, days: string): StatCard[] {
  const summary = inside(bodyOf(answer));
  const trends = inside(summary.trends);
  const fatality = asNumber(summary.caseFatalityPercent);
  return CARDS.flatMap(([title, names, icon, color]) => {
    // Compared with undefined, so a figure of 0 is found and keeps its card.
    const value = names.map(name => asNumber(summary[name])).find(each => each !== undefined);
    if (value === undefined) return [];
    // Looked up under the same names as the figure, though not necessarily under the one that the
    // figure was found by.
    const trend = asText(firstOf(...names.map(name => trends[name])));
    // Deaths show their fatality instead of the period, but only when it was sent.
    const trendLabel = icon === 'deaths' && fatality !== undefined ? `CFR ${fatality}%` : days;
    return [{ title, value: value.toLocaleString('en'), trend, trendLabel, icon, color }];
  });
}

export type ActivityKey = (typeof PATIENT_ACTIVITY_SERIES)[number]['key'];

/**
 * Every list runs parallel to labels: place 3 of each belongs to the same row of the answer.
 */
export interface ActivitySeries {
  series: Record<ActivityKey, (number | null)[]>;
  labels: string[];
}

/**
 * Made once and used for every label, as building a formatter is costly. It is fixed to British
 * English, so a label reads like '1 May' whatever the language of the system.
 */
const dayFormat = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short' });
const shortDay = (date: string): string => {
  const day = parseMoment(date);
  return day ? dayFormat.format(day) : date;
};

/**
 * In order of preference. A new key in the vocabulary needs its names here, or activitySeries has
 * nothing to look for.
 */
const ACTIVITY_NAMES: Record<ActivityKey, string[]> = {
  opd: ['opd', 'opdVisits', 'totalOpd'],
  ipd: ['ipd', 'ipdVisits', 'totalIpd', 'admitted'],
  ed: ['ed', 'edVisits', 'totalEd'],
  births: ['births', 'totalBirths'],
  deaths: ['deaths', 'totalDeaths'],
};

export function activitySeries(answer: unknown): ActivitySeries {
  const body = bodyOf(answer);
  const fields = inside(body);
  // The body itself comes first, for answers that are a bare list of days.
  const rows = firstList(body, fields.series, fields.points, fields.days);
  // Goes over all the rows for each key, so a day that lacks a field still takes its place and the
  // lists keep the same length.
  const values = (key: ActivityKey) => rows.map(row => countOf(row, ...ACTIVITY_NAMES[key]));
  return {
    labels: rows.map(row => shortDay(asText(row.date))),
    series: Object.fromEntries(
      PATIENT_ACTIVITY_SERIES.map(({ key }) => [key, values(key)]),
    ) as ActivitySeries['series'],
  };
}

/** The smallest multiple of five that no value is above. */
export const axisTop = (values: readonly ChartValue[]): number =>
  5 * Math.ceil(Math.max(1, ...values.map(value => value ?? 0)) / 5);

export type StagePicture =
  'people' | 'registered' | 'alert' | 'prescription' | 'bed' | 'flask' | 'discharged';

export interface FlowStageCard {
  label: string;
  value: string;
  /**
   * The parts by kind of visit, such as '5 OPD · 2 IPD'; absent when there are none.
   */
  breakdown?: string;
  icon: StagePicture;
  color: string;
}

/**
 * Searched from the top for a word that the key of the stage contains, so 'patients_admitted' gets
 * the bed. A key with none of these words, such as 'referred', gets the people.
 */
const PICTURES: [word: string, picture: StagePicture][] = [
  ['presenting', 'people'],
  ['registered', 'registered'],
  ['triaged', 'alert'],
  ['diagnosed', 'prescription'],
  ['admitted', 'bed'],
  ['treatment', 'flask'],
  ['discharged', 'discharged'],
];
/**
 * Given out by place, not by stage, and used again from the start: the seventh stage has the
 * colour of the first.
 */
const STAGE_COLORS = ['#3B82F6', '#14B8A6', '#F59E0B', '#8B5CF6', '#F97316', '#10B981'];
/**
 * The order in which stages stand when they are read from single fields, since the order of fields
 * in an answer is not relied on.
 */
const STAGES = [
  'presenting',
  'registered',
  'triaged',
  'diagnosed',
  'admitted',
  'discharged',
  'treated',
  'referred',
];

/**
 * Takes either a list of stages or a record with one count for each stage. NO_FLOW sends its zeros
 * through here as well, to get the same labels, pictures and colours, and then puts a dash over
 * each value.
 */
export function flowStages(answer: unknown): FlowStageCard[] {
  const root = inside(answer);
  const body = inside(bodyOf(answer));
  const listed = firstList(root.stages, root.data, root.flow, answer, body.stages, body.flow);
  // Looks for each known stage in small letters and with a capital, so 'presenting' and
  // 'Presenting' both count. What is built has the fields of a listed stage, and the code below
  // need not tell them apart.
  const counted = STAGES.filter(name => firstOf(body[name], body[capital(name)]) !== undefined).map(name => ({
    code: name,
    label: capital(name),
    count: firstOf(body[name], body[capital(name)]),
  }));
  // An empty list does not hide counts that were sent beside it.
  const stages: Fields[] = listed.length > 0 ? listed : counted;
  return stages.map((stage, at) => {
    // In small letters because the words in PICTURES are. The code is preferred to the label,
    // which may be worded for readers.
    const key = asText(firstOf(stage.code, stage.stage, stage.label)).toLowerCase();
    // Leaves out kinds of visit that are missing or 0, so the card does not fill up with empty
    // parts.
    const parts = (['opd', 'ed', 'ipd'] as const)
      .filter(name => stage[name])
      .map(name => `${asText(stage[name])} ${name.toUpperCase()}`);
    // A number gets separators, so 1200 becomes '1,200'. Text is shown as it came, and only an
    // empty one turns into a dash.
    const value = firstOf(stage.count, stage.value, stage.total);
    return {
      label: asText(firstOf(stage.label, stage.stage, stage.code)) || `Stage ${at + 1}`,
      value: typeof value === 'number' ? value.toLocaleString('en') : asText(value) || '—',
      breakdown: parts.join(' · ') || undefined,
      icon: PICTURES.find(([word]) => key.includes(word))?.[1] ?? 'people',
      color: STAGE_COLORS[at % STAGE_COLORS.length]!,
    };
  });
}

/** What stands there until somebody has told of the patients' way. */
export const NO_FLOW: readonly FlowStageCard[] = flowStages({
  presenting: 0,
  registered: 0,
  triaged: 0,
  diagnosed: 0,
  admitted: 0,
}).map(stage => ({ ...stage, value: '—' }));

/** The day of which a flow is, where the server tells it. */
export const flowDay = (answer: unknown): string =>
  asText(firstOf(inside(answer).to, inside(answer).date, inside(bodyOf(answer)).to));

/**
 * The date is text as the server sent it, possibly only the name of a day; the value is null when
 * nobody reported.
 */
export interface FlowPoint {
  date: string;
  value: number | null;
}

export function flowSeries(answer: unknown): FlowPoint[] {
  const root = inside(answer);
  const data = inside(root.data);
  // Lists within data are tried before data itself, and the bare answer comes last.
  const rows = firstList(data.series, data.points, root.data, root.series, root.points, root.periods, answer);
  // A total is preferred to the count of a single stage. Rows keep their order, which the chart
  // takes as the order of time.
  return rows.map(row => ({
    date: asText(firstOf(row.date, row.label, row.day, row.period)),
    value: countOf(row, 'total', 'count', 'value', 'presenting', 'registered', 'admitted'),
  }));
}

/**
 * Used for points that bring neither a category nor a label. The values have to match the labels
 * of INCIDENCE_LEGEND, as incidenceLines compares them.
 */
const INCIDENCE_CATEGORIES: Readonly<Record<string, string>> = {
  NCD: 'NCDs',
  COMMUNICABLE: 'Communicable',
  DENGUE: 'Communicable',
  ILI: 'Communicable',
  FLU: 'Communicable',
  TB: 'Communicable',
  MCH: 'Maternal',
  ANC: 'Maternal',
};

/**
 * Its order is that of the lines. The codes catch points whose category is not one of the labels:
 * malaria has no entry above, so its category becomes 'MALARIA', and it reaches its line by code.
 */
export const INCIDENCE_LEGEND = [
  { label: 'Communicable', color: '#3B82F6', codes: ['DENGUE', 'ILI', 'FLU', 'TB', 'MALARIA'] },
  { label: 'NCDs', color: '#10B981', codes: ['NCD'] },
  { label: 'Maternal', color: '#6366F1', codes: ['MCH', 'ANC'] },
] as const;

export interface IncidencePoint {
  category: string;
  label: string;
  code: string;
  programCode: string;
  date: string;
  value: number | null;
}

/**
 * Brings two shapes to one flat list: programmes that each have points, or points on their own.
 * The result is sorted into lines by incidenceLines.
 */
export function incidencePoints(answer: unknown): IncidencePoint[] {
  const root = inside(answer);
  const data = inside(root.data);
  const programs = firstList(root.programs, data.programs);
  // A point within a programme does not say whose it is, so the programme's code is copied onto it
  // before the lists are joined. That code replaces one that the point may have had.
  const points: Fields[] =
    programs.length > 0
      ? programs.flatMap(program =>
          firstList(program.points).map(point => ({ ...point, programCode: program.programCode })),
        )
      : firstList(
          data.incidence,
          data.trends,
          data.series,
          root.data,
          root.incidence,
          root.trends,
          root.series,
          answer,
        );
  return points.map(point => {
    // Taken out first because both serve twice, as fields of the result and as keys into the
    // categories.
    const [code, programCode] = [asText(point.code), asText(point.programCode)];
    return {
      code,
      programCode,
      label: asText(point.label),
      category:
        asText(
          firstOf(
            point.category,
            point.label,
            INCIDENCE_CATEGORIES[programCode],
            INCIDENCE_CATEGORIES[code],
            programCode,
            code,
          ),
        ) || 'Other',
      date: asText(firstOf(point.date, point.period, point.week, point.month)),
      value: countOf(point, 'value', 'count', 'cases', 'newCases'),
    };
  });
}

interface IncidenceLine {
  label: string;
  color: string;
  /** A value for each date: `null` where nobody reported, `undefined` where this line has none. */
  values: ChartValue[];
}

/** The lines of the legend over the dates that any of them has. */
export function incidenceLines(
  points: readonly IncidencePoint[],
  legend: readonly { label: string; color: string; codes: readonly string[] }[] = INCIDENCE_LEGEND,
): { dates: string[]; lines: IncidenceLine[]; most: number } {
  // Collects the points of each line by category, label or either code. A point that fits no line
  // is dropped here, and its date does not reach the axis.
  const own = legend.map(({ label, codes }) =>
    points.filter(
      point =>
        point.category === label ||
        point.label === label ||
        codes.includes(point.programCode) ||
        codes.includes(point.code),
    ),
  );
  // Each date once, sorted as text. For ISO dates that is also the order of time.
  const dates = [...new Set(own.flat().map(({ date }) => date))].sort();
  const lines = legend.map(({ label, color }, at) => {
    // A date that the line lacks comes out of the map as undefined, while a null that was sent
    // stays null. The chart needs the two apart.
    const values = new Map(own[at]!.map(({ date, value }) => [date, value]));
    return { label, color, values: dates.map(date => values.get(date)) };
  });
  // The floor of 10 keeps a handful of cases from filling the whole height; gaps count as 0 for
  // the scale.
  return {
    dates,
    lines,
    most: Math.max(10, ...lines.flatMap(({ values }) => values.map(value => value ?? 0))),
  };
}

export interface RiskScoreRow {
  label: string;
  programme: string;
  /** What else there is in the district. */
  further?: string;
  /**
   * Cases, not per cent; 0 where none were sent.
   */
  total: number;
  /**
   * The score as a whole number, rounded from whichever field brought it: '31.6' becomes 32.
   */
  value: number;
  trend?: string;
  zScore?: number;
  baselineMean?: number;
  alertMethod?: string;
  /** Stands there where nobody told any risk: no band of its own. */
  isUntold?: boolean;
}

/**
 * One row for each district or disease, in the order of the answer. Optional texts become
 * undefined when empty, so a reader can test for them simply.
 */
export function riskRows(answer: unknown): RiskScoreRow[] {
  const root = inside(answer);
  const data = inside(root.data);
  // Districts go before risks, so an answer with both is shown by district.
  const rows = firstList(root.districts, data.districts, answer, data.risks, root.risks, root.data);
  return rows.map((row, at) => ({
    label:
      asText(firstOf(row.districtCode, row.district, row.disease, row.label, row.name)) || `Risk ${at + 1}`,
    programme: asText(firstOf(row.leadingProgramme, row.programme, row.program)),
    further: furtherDiseases(row) || undefined,
    total: asNumber(firstOf(row.total, row.currentWeekCases)) ?? 0,
    value: Math.round(
      asNumber(firstOf(row.riskScorePercent, row.riskScore, row.score, row.value, row.percentage)) ?? 0,
    ),
    trend: asText(row.trend) || undefined,
    zScore: asNumber(row.zScore),
    baselineMean: asNumber(row.baselineMean),
    alertMethod: asText(row.alertMethod) || undefined,
  }));
}

export interface CauseRow {
  label: string;
  value: number;
  color: string;
}

/**
 * Five colours for five placeholder causes; a sixth cause starts again with the first.
 */
const CAUSE_COLORS = ['#EF4444', '#F97316', '#8B5CF6', '#3B82F6', '#64748B'];
/**
 * Shared by causeRows and NO_CAUSES, so that a place in the list has the same colour before and
 * after the answer arrives.
 */
const coloured = (label: string, value: number, at: number): CauseRow => ({
  label,
  value,
  color: CAUSE_COLORS[at % CAUSE_COLORS.length]!,
});

/**
 * A cause without a name is numbered from 1 by its place, and one without a count stands at 0.
 */
export function causeRows(answer: unknown): CauseRow[] {
  const root = inside(answer);
  const data = inside(root.data);
  return firstList(answer, root.breakdown, data.breakdown, data.causes, root.causes, root.data).map(
    (row, at) =>
      coloured(
        asText(firstOf(row.cause, row.label)) || `Cause ${at + 1}`,
        asNumber(firstOf(row.total, row.count, row.value)) ?? 0,
        at,
      ),
  );
}

export const NO_CAUSES: readonly CauseRow[] = [
  'Cardiovascular',
  'Diabetes compl',
  'Dengue',
  'Respiratory',
  'Other',
].map((label, at) => coloured(label, 0, at));

export interface Slice {
  label: string;
  /** In per cent. */
  value: number;
  color: string;
}

const MIX_COLORS = ['#A23FC5', '#15B4B2', '#D83067', '#FF9225', '#165CA9', '#64748B'];

/**
 * Shares that the server sent are used as they are. Otherwise they are worked out from the counts,
 * to one decimal: counts of 1 and 2 give 33.3 and 66.7.
 */
export function mixSlices(answer: unknown): Slice[] {
  const body = inside(bodyOf(answer));
  const rows = firstList(
    bodyOf(answer),
    body.breakdown,
    body.categories,
    body.mix,
    body.diseases,
    body.items,
    body.results,
  );
  const count = (row: Fields) => asNumber(firstOf(row.total, row.count, row.value)) ?? 0;
  // Summed over all rows before any share is taken. When it is 0 the shares are set to 0, as
  // dividing by it would give NaN.
  const total = rows.reduce((sum, row) => sum + count(row), 0);
  return rows.map((row, at) => ({
    label: asText(firstOf(row.category, row.name, row.label, row.disease)) || 'Other',
    value:
      asNumber(firstOf(row.percent, row.percentage)) ??
      (total ? Math.round((count(row) / total) * 1000) / 10 : 0),
    color: MIX_COLORS[at % MIX_COLORS.length]!,
  }));
}

/**
 * Lists that run parallel to groups, except that the raw ones are empty when no rows were sent.
 */
export interface Demographics {
  groups: string[];
  maleValues: number[];
  femaleValues: number[];
  maleRaw: number[];
  femaleRaw: number[];
  /**
   * Heights in per cent, like maleValues, and not counts.
   */
  unknownRaw: number[];
  /**
   * The counts that belong to unknownRaw.
   */
  unknownRawValues: number[];
}

const AGE_GROUPS = ['0-14', '15-24', '25-34', '35-44', '45-54', '55-64', '65+'];

/** Patients by age and sex, as counts and as heights in per cent of the largest one. */
export function demographicsOf(answer: unknown): Demographics {
  const { demographics } = inside(bodyOf(answer));
  const rows = firstList(demographics, inside(demographics).groups);
  // Days without reports have no meaning here, so null becomes 0 and every group has a bar.
  const counts = (...names: string[]) => rows.map(row => countOf(row, ...names) ?? 0);
  const [male, female, others] = [
    counts('male', 'males'),
    counts('female', 'females'),
    counts('unknown', 'other', 'others'),
  ];
  // One measure for both sexes and the unknown, so that the bars can be compared. With 50 men, 20
  // women and 5 unknown in one group the heights are 100, 40 and 10. The floor of 1 avoids
  // dividing by 0.
  const most = Math.max(1, ...male, ...female, ...others);
  const heights = (values: number[]) => values.map(value => Math.round((value / most) * 100));
  const none = AGE_GROUPS.map(() => 0);
  // Keeps the usual age groups on the axis with flat bars. Both sexes share the same array of
  // zeros, so it must not be changed in place.
  if (rows.length === 0)
    return {
      groups: AGE_GROUPS,
      maleValues: none,
      femaleValues: none,
      maleRaw: [],
      femaleRaw: [],
      unknownRaw: [],
      unknownRawValues: [],
    };
  return {
    groups: rows.map(row => asText(firstOf(row.group, row.ageGroup, row.label))),
    maleValues: heights(male),
    femaleValues: heights(female),
    maleRaw: male,
    femaleRaw: female,
    unknownRaw: heights(others),
    unknownRawValues: others,
  };
}

export interface DiseaseWeek {
  label: string;
  /** `null` of a week in which nobody reported. */
  total: number | null;
  dengue: number;
  influenza: number;
  other: number;
}

/**
 * Spellings of one disease, of which a week is expected to use one. They are tried in turn and not
 * added up.
 */
const DENGUE = ['DENGUE', 'dengue', 'DENGUE-FEVER', 'dengue_fever', 'Dengue'];
const INFLUENZA = [
  'FLU',
  'flu',
  'ILI',
  'ili',
  'INFLUENZA',
  'influenza',
  'Influenza',
  'INFLUENZA-LIKE-ILLNESS',
];

/**
 * Splits the total of each week into dengue, influenza and the rest, so the three parts can be
 * stacked.
 */
export function diseaseWeeks(answer: unknown): DiseaseWeek[] {
  const body = inside(bodyOf(answer));
  return firstList(body.communicableWeeks, body.weeks, inside(body.communicable).weeks).map((week, at) => {
    const values = inside(week.values);
    // Takes the first count that is not 0, so a 0 under one spelling does not hide a number under
    // another.
    const count = (names: string[]) => names.map(name => asNumber(values[name])).find(Boolean) ?? 0;
    const total = countOf(week, 'total');
    // Both are subtracted from the total to get the rest, which stops at 0 when they exceed it. A
    // week with a null total also has a rest of 0, and its total stays null to mark the gap.
    const [dengue, influenza] = [count(DENGUE), count(INFLUENZA)];
    return {
      label: asText(week.label) || shortDay(asText(week.date)) || `W${at + 1}`,
      total,
      dengue,
      influenza,
      other: Math.max(0, (total ?? 0) - dengue - influenza),
    };
  });
}

export interface ActiveAlert {
  color: string;
  severity: string;
  title: string;
  /** Where, how many cases and on which day: alerts of one outbreak share the rest. */
  description?: string;
  /**
   * A geography comes before a programme, because ActiveAlertsCard looks this up among the names
   * of districts when there is no description.
   */
  code: string;
  time: string;
  cat?: string;
}

/**
 * From the tone that severityTone returns to the name of a colour in the Mantine theme, which is
 * then built into a CSS variable.
 */
const ALERT_COLORS = { critical: 'critical', high: 'urgent', watch: 'warning', info: 'info' };

/** Alerts in short, the most serious first as the server sends them. */
export function activeAlerts(answer: unknown): ActiveAlert[] {
  const body = bodyOf(answer);
  const fields = inside(body);
  return firstList(fields.cards, body, fields.alerts, fields.items).map(alert => {
    // Without a moment that can be parsed the alert is shown as 'Just now'.
    const at = parseMoment(asText(alert.createdAt));
    return {
      color: `var(--mantine-color-${ALERT_COLORS[severityTone(asText(alert.severity))]}-6)`,
      severity: capital(asText(alert.severity)),
      title: asText(firstOf(alert.title, alert.name)) || 'Alert',
      description: asText(alert.description) || undefined,
      code: asText(firstOf(alert.geographyCode, alert.programCode, alert.code)),
      time:
        at?.toLocaleString('en-GB', { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' }) ??
        'Just now',
      cat: asText(firstOf(alert.programCode, alert.category)) || undefined,
    };
  });
}
