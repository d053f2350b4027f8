/*
 * Ties each report id to the calls that fetch its figures and to the time those figures cover. The
 * entries of `LINES` are made by small builders: one call, a department's board, a page of a list,
 * a return, or several calls at once. Each answer goes through `told`, so that a record without
 * figures becomes an error and not a report full of zeros. `REPORT_LOADERS` hands out the loading
 * half of the table, while `followsPeriod` and `reportTime` read the time half. The only state is
 * a WeakMap from loaded data to its failed parts, so `unloadedParts` needs the very object that
 * the loader returned.
 */
import { invoicingService } from '#areas/billing/services/invoicingService';
import { departmentWorkspaceService as departments } from '#areas/departments/services/departmentWorkspaceService';
import { bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { referralReportsService } from '#areas/referrals/services/referralReportsService';
import { registryService } from '#areas/registries/services/registryService';
import { readAllPages } from '#core/kit/allPages';
import { expectKnown, isRecord, type Page } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import type { ReportRange } from './catalogue/reportDefinition';
import { dashboardAnalyticsService } from './dashboardAnalyticsService';
import { governmentReportsService as returns } from './governmentReportsService';
import { type ReportQuery, reportsApi } from './reportsApi';

/**
 * Both arguments may be left out, and a loader that has no use for one ignores it. A board without
 * a department resolves to null instead of failing.
 */
export type ReportLoader = (departmentId?: string, range?: ReportRange) => Promise<unknown>;

/**
 * Keeps the call and its time side by side, so that a change to one is made in sight of the other.
 * In the record form of `time` the keys are the same as those of the loaded data.
 */
interface LoaderLine {
  load: ReportLoader;
  /** Of which time the figures are, or those of each part: most servers choose it by themselves. */
  time: string | Readonly<Record<string, string>>;
}

/**
 * `reportTime` returns these texts as they stand, so they are wording for the reader. Only
 * `CHOSEN_TIME` is compared with and replaced.
 */
const NOW = 'now';
const MONTH = 'last 30 days';
const EVER = 'since the beginning';
/** The time that is chosen above the report. */
const CHOSEN_TIME = 'chosen';

/** What an answer holds: its `data`, else itself. Fails where this device has no copy: that says nothing of a hospital. */
export function unwrapAnswer(answer: unknown): unknown {
  // A `data` of null counts as present and is returned; only a missing one falls back to the whole
  // answer. Whatever stands beside `data` is lost: `{ data: [1], total: 9 }` gives `[1]`.
  const known = expectKnown(answer);
  return isRecord(known) && known.data !== undefined ? known.data : known;
}

/** A record without a field says nothing of a hospital: its figures would all read 0. */
function told(answer: unknown): unknown {
  // Unwrapped first, so that `{ data: {} }` fails just as `{}` does.
  const data = unwrapAnswer(answer);
  // A list without rows is a real answer, "there are none", and passes.
  if (isRecord(data) && !Array.isArray(data) && Object.keys(data).length === 0)
    throw new Error('The server sent an answer without any figures.');
  return data;
}

/** A board that is a bare list is handed on as the `items` of a record. */
export async function loadAsItems(
  getter: (departmentId: string) => Promise<unknown>,
  departmentId: string,
): Promise<unknown> {
  // An empty list becomes `{ items: [] }`, which a view can tell from the null of a board that was
  // never asked.
  const data = told(await getter(departmentId));
  return Array.isArray(data) ? { items: data } : data;
}

/**
 * The wrapper is async, so an `ask` that throws at once also ends as a rejected promise.
 */
const one = (time: string, ask: ReportLoader): LoaderLine => ({
  time,
  load: async (departmentId, range) => told(await ask(departmentId, range)),
});

/** Without a department of its kind the hospital has no such board, and there is nobody to ask. */
const ofDepartment = (time: string, ask: (departmentId: string) => Promise<unknown>): LoaderLine => ({
  time,
  // An empty id counts as no department. The range is not taken at all, so these boards stay the
  // same whatever period is chosen.
  load: async departmentId => (departmentId ? loadAsItems(ask, departmentId) : null),
});

const board = (ask: (departmentId: string) => Promise<unknown>): LoaderLine => ofDepartment(NOW, ask);

/**
 * The same pair that `one` takes as its arguments, so a part can also be a report of its own:
 * `one(...waits)`.
 */
type Part = readonly [time: string, ask: ReportLoader];

/**
 * Kept beside the data and not in it, so that code walking over the parts meets no extra key. The
 * entry goes when the data does, and a copy of the data has none.
 */
const failures = new WeakMap<object, readonly string[]>();

/** Which parts of a report could not be loaded, by their keys: what is missing there is not zero. */
export const unloadedParts = (data: unknown): readonly string[] =>
  (isRecord(data) && failures.get(data)) || [];

/** Several calls side by side. One that fails leaves null under its key, and the rest of the report stands. */
function combined(parts: Readonly<Record<string, Part>>): LoaderLine {
  // This one list gives the order for everything below: `names[i]`, `settled[i]` and `values[i]`
  // belong to the same part.
  const names = Object.keys(parts);
  return {
    time: Object.fromEntries(names.map(name => [name, parts[name]![0]])),
    // Resolves even when all parts fail, so a caller learns of failures from `unloadedParts` and
    // not from a rejection. If `waitTimes` of "ed-stats" fails, the data is `{ board: …,
    // waitTimes: null }` and the failures are `['waitTimes']`.
    load: async (departmentId, range) => {
      // `Promise.all` would drop the parts that did arrive as soon as one failed. `told` runs
      // inside of each part, so an answer without figures counts as a failure of that part alone.
      const settled = await Promise.allSettled(
        names.map(async name => told(await parts[name]![1](departmentId, range))),
      );
      // A part that succeeded with undefined also becomes null, so null by itself does not mean
      // failure; the list of failures decides.
      const values = settled.map(each => (each.status === 'fulfilled' ? (each.value ?? null) : null));
      const data = Object.fromEntries(names.map((name, at) => [name, values[at]]));
      const failed = names.filter((_, at) => settled[at]!.status === 'rejected');
      // Without an entry `unloadedParts` falls back to an empty list.
      if (failed.length > 0) failures.set(data, failed);
      return data;
    },
  };
}

/**
 * For a board that is a part of a combined report. Unlike `ofDepartment` it leaves a bare list as
 * it is, without `items`.
 */
const onBoard =
  (ask: (departmentId: string) => Promise<unknown>): ReportLoader =>
  async departmentId =>
    departmentId ? ask(departmentId) : null;

/** A page of a longer list, under the name by which the views look for it. */
const pageOf =
  (name: string, ask: () => Promise<Page<unknown>>): ReportLoader =>
  async () => {
    // `total` is left out where the server gives none. The named key is there even for an empty
    // page, so `told` does not take `{ donors: [] }` for an answer without figures.
    const { rows, total } = await ask();
    return { [name]: rows, ...(total !== undefined && { total }) };
  };

const latest = (count: number) => `latest ${count}`;
/**
 * The label and the limit are two separate numbers here and have to be changed together.
 */
const imaging = one(
  latest(100),
  pageOf('requests', () => imagingRequestsService.getRequests({ limit: 100 })),
);
/** Counted here, so every request has to be there. */
const everyImaging = one(EVER, async () => {
  // Each page hands over its rows as `requests`, the name listed in `keys`. The result uses that
  // name too, so its shape matches the single page of `imaging`.
  const { rows } = await readAllPages(
    async (page, limit) => {
      const { rows: requests, total } = await imagingRequestsService.getRequests({ page, limit });
      return { requests, total };
    },
    { keys: ['requests'] },
  );
  return { requests: rows };
});
/**
 * One `limit` feeds both the label and the request, so the two cannot drift apart.
 */
const donors = (limit: number) =>
  one(
    latest(limit),
    pageOf('donors', () => bloodBankService.getDonors({ limit })),
  );
/**
 * Only the loader, without a time: whoever uses it adds `latest(…)` with the same number, 50 for
 * the report of its own and 100 as a part of "blood-usage-register".
 */
const transfusions = (limit: number) => pageOf('requests', () => bloodBankService.getRequests({ limit }));

const thisMonth = () => {
  // "2024-03-09" gives year 2024 and month 3: months count from 1 here, not from 0 as in `Date`.
  // It is worked out at each load, so an app left open overnight moves on to the new month.
  const [year, month] = today().split('-').map(Number) as [number, number];
  return { year, month };
};

/** The returns are counted for the chosen days; most of them for one department. */
const ofReturn = (getter: (typeof returns)['getNOPSMonthly'], sendsDepartment = true): LoaderLine =>
  one(CHOSEN_TIME, (departmentId, range) =>
    getter({ ...(sendsDepartment && departmentId && { departmentId }), ...range }),
  );

/** Figures of the chosen days, so that they agree with the records below them. */
const chosen = (ask: (query: ReportQuery) => Promise<unknown>, more: ReportQuery = {}): Part => [
  CHOSEN_TIME,
  (_, { startDate: from, endDate: to } = {}) => ask({ ...more, from, to }),
];

/**
 * One line for several ids. Only the recipe is shared: each load sends its own request.
 */
const summary = board(id => departments.summary(id));
const occupancy = chosen(reportsApi.getBedOccupancyTrend);
const waits = chosen(reportsApi.getEdWaitTimes);
const revenueMix = chosen(reportsApi.getRevenueMix);
const admissions = chosen(reportsApi.getAdmissionsVsDischarges);
/**
 * `getDischargeQueue` sends the facility but no days, so its time cannot be the chosen one.
 */
const discharges: Part = [NOW, () => reportsApi.getDischargeQueue()];
const theatres = chosen(reportsApi.getTheatreUtilisation);
const dispensing: Part = [NOW, () => pharmacyService.getDispenseDashboard()];
/**
 * Fixes the unit first and takes the department id later, which gives the shape that both `board`
 * and `onBoard` expect.
 */
const criticalUnit = (unit: string) => (id: string) => departments.criticalBoard(id, { unit });
const billing = one(EVER, () => invoicingService.getDashboardStats());

/**
 * The keys of a combined entry are the field names of the loaded data and also the part names that
 * `reportTime` accepts, so renaming one affects both. Methods passed by name, such as
 * `departments.eyeBoard`, are called without their object and must not rely on `this`.
 */
const LINES: Readonly<Record<string, LoaderLine>> = {
  'physio-sessions': summary,
  'dental-procedures': summary,
  'maternity-safety': summary,
  'physio-register': summary,
  'dental-register': summary,
  'eye-procedures': board(departments.eyeBoard),
  'eye-register': board(departments.eyeBoard),
  'oncology-registry': board(departments.oncologyRegistry),
  'mental-health': board(departments.psychBoard),
  'psych-register': board(departments.psychBoard),
  'ent-procedures': board(departments.entBoard),
  'ent-register': board(departments.entBoard),
  'hiv-art': board(departments.hivBoard),
  'sti-report': board(departments.stiBoard),
  'general-ncd': board(departments.ncdRegister),
  'maternity-delivery': board(departments.obstetricsBoard),
  'maternity-antenatal': board(departments.obstetricsBoard),

  'ed-wait-analysis': one(...waits),
  'icu-outcomes': board(criticalUnit('icu')),
  'nicu-admissions': board(criticalUnit('nicu')),
  'ed-triage-tally': board(departments.emergencyBoard),
  'surgery-outcomes': board(departments.surgeryBoard),
  'paed-admissions': board(departments.pediatricsBoard),
  'lab-volume': ofDepartment(MONTH, id => departments.summary(id, 30)),
  'sti-monthly': ofDepartment('this month', id => departments.stiMonthly(id, thisMonth())),
  'hiv-monthly': ofDepartment('this month', id => departments.hivMonthly(id, thisMonth())),
  'oncology-monthly': ofDepartment('this month', id => departments.oncologyMonthly(id, thisMonth())),
  'lab-tat': one(...chosen(reportsApi.getLabTurnaround)),
  'surgery-utilisation': one(...theatres),
  'radiology-volume': everyImaging,
  'radiology-register': imaging,
  'blood-donors': donors(50),
  'blood-donor-register': donors(100),
  'blood-inventory': one(NOW, () => bloodBankService.getInventorySummary()),
  'blood-transfusions': one(latest(50), transfusions(50)),
  'pharmacy-dispense-log': one(...dispensing),
  'referrals-report': one(EVER, () => referralReportsService.getReport()),
  'revenue-daily': billing,
  'billing-dispatch': billing,
  'ar-aging': one(NOW, () => invoicingService.getArAging()),
  'payer-mix': one('this month', () => invoicingService.getPayerMix()),

  'ed-stats': combined({ board: [NOW, onBoard(departments.emergencyBoard)], waitTimes: waits }),
  'icu-occupancy': combined({ board: [NOW, onBoard(criticalUnit('icu'))], beds: occupancy }),
  'pharmacy-safety': combined({
    safety: [MONTH, () => pharmacyService.getAnalyticsSafety()],
    interventions: [MONTH, () => pharmacyService.getInterventionStats()],
    issues: [MONTH, () => pharmacyService.getMedicationIssueStats()],
  }),
  'pharmacy-service': combined({
    service: [MONTH, () => pharmacyService.getAnalyticsService()],
    dispense: dispensing,
  }),
  'pharmacy-stock': combined({
    inventory: [NOW, () => pharmacyService.getStockInventoryDashboard()],
    breakdown: [NOW, () => pharmacyService.getStockBreakdown()],
  }),
  'pharmacy-cd-register': combined({
    dashboard: [NOW, () => pharmacyService.getControlledLogsDashboard()],
    logs: [latest(50), pageOf('logs', () => pharmacyService.getControlledLogs({ limit: 50 }))],
  }),
  'medication-revenue': combined({
    metrics: [MONTH, () => pharmacyService.getAnalyticsMetrics()],
    dispense: dispensing,
  }),
  'exec-overview': combined({
    summary: chosen(reportsApi.getReportSummary),
    briefing: chosen(reportsApi.getBriefing),
    beds: occupancy,
    waitTimes: waits,
    revenue: revenueMix,
  }),
  'daily-census': combined({
    census: ['today', () => dashboardAnalyticsService.getHospitalCensus()],
    admissionsDischarges: admissions,
  }),
  'capacity-summary': combined({
    beds: occupancy,
    ward: chosen(reportsApi.getWardOccupancyPeriod),
    heatmap: chosen(reportsApi.getWardHeatmap),
    queue: discharges,
  }),
  'patient-flow': combined({
    waitTimes: waits,
    flow: chosen(reportsApi.getEdFlowStats),
    theatre: theatres,
    transfers: chosen(reportsApi.getTransferSummary),
  }),
  'clinical-outcomes': combined({
    encounters: chosen(reportsApi.getEncountersByType),
    diagnoses: chosen(reportsApi.getTopDiagnoses, { limit: 20 }),
    procedures: chosen(reportsApi.getTopProcedures, { limit: 20 }),
    critical: chosen(reportsApi.getCriticalTrend),
  }),
  'workforce-summary': combined({
    staffing: [NOW, () => reportsApi.getStaffingLoad()],
    caseload: [NOW, () => reportsApi.getDoctorCaseload()],
    roster: chosen(reportsApi.getRosterCoverage),
  }),
  'registry-births': combined({
    births: [EVER, () => registryService.getBirthDashboardStats()],
    deaths: [EVER, () => registryService.getDeathDashboardStats()],
    causeBreakdown: [EVER, () => registryService.getDeathCauseBreakdown()],
  }),
  'revenue-trend': combined({
    trend: ['last 6 months', () => invoicingService.getRevenueTrend(6)],
    mix: revenueMix,
  }),
  'discharge-register': combined({ admissionsDischarges: admissions, queue: discharges }),
  'blood-usage-register': combined({
    requests: [latest(100), transfusions(100)],
    inventory: [NOW, () => bloodBankService.getInventorySummary()],
  }),

  'social-work-monthly': ofReturn(returns.getSocialWorkMonthly),
  'nops-monthly': ofReturn(returns.getNOPSMonthly),
  'dental-monthly-stats': ofReturn(returns.getDentalMonthlyStats),
  'eye-activity-summary': ofReturn(returns.getEyeActivitySummary),
  'physio-monthly-stats': ofReturn(returns.getPhysioMonthlyStats),
  'tb-leprosy-register': ofReturn(returns.getTBLeprosyRegister, false),
  'surgery-audit-stats': ofReturn(returns.getSurgeryAuditStats, false),
  'histopathology-stats': ofReturn(returns.getHistopathologyStats),
};

/** Which data makes up the figures of each report, by its id. */
export const REPORT_LOADERS: Readonly<Record<string, ReportLoader>> = Object.fromEntries(
  Object.entries(LINES).map(([id, { load }]) => [id, load]),
);

const timesOf = (id: string): string[] => {
  // An unknown id gives an empty text, so it follows no period and shows no time.
  const time = LINES[id]?.time ?? '';
  // Equal times are named once: the three parts of "pharmacy-safety" give just "last 30 days".
  return typeof time === 'string' ? [time] : [...new Set(Object.values(time))];
};

/** Whether anything in a report changes with the time that is chosen above it. */
export const followsPeriod = (id: string): boolean => timesOf(id).includes(CHOSEN_TIME);

/** Of which time the figures of a report are, or those of one of its parts; `period` is how the chosen one is called. */
export function reportTime(id: string, part: string | undefined, period: string): string {
  const time = LINES[id]?.time;
  // Stays undefined for a report with a single time or a part it does not have; the times of the
  // whole report are used then.
  const own = part && typeof time === 'object' ? time[part] : undefined;
  // With the period "March", "ed-stats" reads "now, March", and its part `board` alone reads
  // "now".
  return (own ? [own] : timesOf(id)).map(each => (each === CHOSEN_TIME ? period : each)).join(', ');
}
