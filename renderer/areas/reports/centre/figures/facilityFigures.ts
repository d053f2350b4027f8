/*
 * Turns the answer to a report on the whole hospital into tiles and cards. facilityFigures picks
 * the view by the report's id from VIEWS, or boardFigures when there is none. Many answers are
 * made of named parts, such as beds, queue or trend; a view reads each part by itself, so one that
 * did not come costs its own figures and not the whole report, and the `of` on a card names the
 * part it was built from. Figures an answer lacks are in places worked out from its rows by sumOf
 * and similar helpers, which give undefined rather than 0 when there is nothing to work with.
 */
import { asNumber, type Fields, inside } from '#core/kit/answers';
import {
  anyListAt,
  boardFigures,
  type FigureSet,
  type FigureTile,
  firstAt,
  hasFields,
  listAt,
  plainRows,
  summaryIfAny,
  tableIfAny,
  tableOr,
  tile,
} from './figureSet';

type Figures = (data: unknown) => FigureSet;

/**
 * Wraps the tiles as a single row, or as none when the list is empty, which the outcomes view
 * relies on. A view with two rows of tiles writes its set out instead.
 */
const set = (tiles: readonly FigureTile[], ...cards: FigureSet['cards']): FigureSet => ({
  tiles: tiles.length > 0 ? [tiles] : [],
  cards,
});
/**
 * Adds one amount for each row, taken from the first named field that reads as a number, so the
 * order of the fields matters. With amount, balance and total, the rows { amount: 100 } and {
 * balance: 50, total: 70 } give 150; the 70 is not added on top.
 */
const sumOf = (rows: readonly Fields[], ...fields: string[]): number | undefined => {
  // A row with no readable amount yields an empty array, which flatMap drops. An amount of 0 is
  // kept, because the test is against undefined.
  const amounts = rows.flatMap(
    row => fields.map(field => asNumber(row[field])).find(each => each !== undefined) ?? [],
  );
  // No amounts at all gives undefined, so an unknown sum is not shown as a sum of 0.
  return amounts.length > 0 ? amounts.reduce((sum, each) => sum + each, 0) : undefined;
};

/**
 * Some figures have alternatives in different parts: occupancy is sought in the summary and then
 * in the beds, the wait in the summary and then in the wait times. The briefing and revenue cards
 * appear when their part came, each without regard to the other.
 */
const overview: Figures = data => ({
  tiles: [
    [
      tile(data, 'Total Patients', 'summary.activePatients › summary.totalPatients › summary.patients', {
        time: 'now',
        tone: 'blue',
      }),
      tile(data, 'IPD', 'summary.ipdCount › summary.ipd', { time: 'now' }),
      tile(data, 'OPD', 'summary.opdCount › summary.opd', { time: 'now' }),
      tile(data, 'ED', 'summary.edCount › summary.ed', { time: 'now' }),
    ],
    [
      tile(data, 'Bed Occupancy', 'summary.bedOccupancyPercent › beds.occupancyRate', {
        as: 'percent',
        tone: 'blue',
      }),
      tile(
        data,
        'Avg ED Wait (min)',
        'summary.avgEdWaitMinutes › waitTimes.avgWaitMinutes › waitTimes.average',
      ),
      tile(data, 'Available Beds', 'beds.availableBeds › beds.available', { time: 'now', tone: 'green' }),
      tile(data, 'Critical', 'summary.criticalCount › summary.critical', { time: 'now', tone: 'red' }),
    ],
  ],
  cards: [
    ...(inside(data).briefing
      ? [{ title: 'Briefing Summary', summary: inside(data).briefing, of: 'briefing' }]
      : []),
    ...(inside(data).revenue
      ? [
          tableOr(
            'Revenue Mix',
            listAt(data, 'revenue.breakdown › revenue.items › revenue'),
            inside(data).revenue,
            'revenue',
          ),
        ]
      : []),
  ],
});

const census: Figures = data => {
  // Label and places stand together because they serve both the tiles and the sum; a place added
  // here reaches both.
  const present = [
    ['IPD Count', 'census.ipd › census.ipdCount › census.ipdPatients.count'],
    ['OPD Count', 'census.opd › census.opdCount › census.opdPatients.count'],
    ['ED Count', 'census.ed › census.edCount › census.edPatients.count'],
  ] as const;
  // A count that is not there adds 0: 40 inpatients and 25 outpatients without an emergency count
  // give 65.
  const sum = present.reduce((all, [, places]) => all + (asNumber(firstAt(data, places)) ?? 0), 0);
  const { admissionsDischarges } = inside(data);
  // The sum is handed over when the census part came. Without it the sum would be 0 for want of
  // data, so undefined goes to the tile instead.
  return set(
    [
      ...present.map(([label, places], at) =>
        tile(data, label, places, { tone: at === 0 ? 'blue' : undefined }),
      ),
      tile(data, 'Total', 'census.total', { or: inside(data).census ? sum : undefined }),
    ],
    tableOr(
      'Admissions vs Discharges',
      listAt(admissionsDischarges, 'trend › data › '),
      admissionsDischarges ?? {},
      'admissionsDischarges',
    ),
  );
};

const capacity: Figures = data => {
  const { ward, queue } = inside(data);
  // The ward card needs the ward part to be there, the queue card needs it to have fields as well,
  // so an empty queue record adds no card. The queue is cut to its first 20 patients.
  return set(
    [
      tile(data, 'Total Beds', 'beds.totalBeds › beds.total', { time: 'now', tone: 'blue' }),
      tile(data, 'Occupied', 'beds.occupiedBeds › beds.occupied', { time: 'now' }),
      tile(data, 'Available', 'beds.availableBeds › beds.available', { time: 'now', tone: 'green' }),
      tile(data, 'Occupancy %', 'beds.occupancyRate › beds.occupancyPercent', { time: 'now', as: 'percent' }),
    ],
    ...(ward ? [tableOr('Ward Occupancy', listAt(ward, 'wards › data › '), ward, 'ward')] : []),
    ...(hasFields(queue)
      ? [tableOr('Discharge Queue', listAt(queue, 'patients › items › ').slice(0, 20), queue, 'queue')]
      : []),
  );
};

/**
 * Each figure names its part in front, so wait times, theatre and transfers can be absent
 * independently. The two summaries follow the same rule through their own part of the answer.
 */
const flow: Figures = data =>
  set(
    [
      tile(data, 'Avg ED Wait (min)', 'waitTimes.avgWaitMinutes › waitTimes.average', { tone: 'blue' }),
      tile(data, 'P90 Wait (min)', 'waitTimes.p90', { tone: 'red' }),
      tile(data, 'Theatre Utilisation', 'theatre.utilisationRate › theatre.utilisationPercent', {
        as: 'percent',
      }),
      tile(data, 'Transfers', 'transfers.total'),
    ],
    ...summaryIfAny('ED Flow Statistics', inside(data).flow, 'flow'),
    ...summaryIfAny('Transfer Summary', inside(data).transfers, 'transfers'),
  );

const outcomes: Figures = data => {
  const { encounters, critical } = inside(data);
  // The name of the part is used twice, to find the rows and to mark the card, so the two cannot
  // drift apart. The first 20 rows are taken as they came; the order is left to the server.
  const top = (title: string, part: string) =>
    tableIfAny(title, listAt(inside(data)[part], 'items › ').slice(0, 20), part);
  return set(
    [],
    ...(hasFields(encounters)
      ? [tableOr('Encounters by Type', listAt(encounters, 'breakdown › data › '), encounters, 'encounters')]
      : []),
    ...top('Top Diagnoses', 'diagnoses'),
    ...top('Top Procedures', 'procedures'),
    ...summaryIfAny('Critical Trend', critical, 'critical'),
  );
};

/**
 * The tiles all read the staffing part, while the cards read the caseload and the roster, so
 * either side can be filled without the other. The caseload is cut to 20 doctors.
 */
const workforce: Figures = data =>
  set(
    [
      tile(data, 'Total Staff', 'staffing.totalStaff › staffing.total', { tone: 'blue' }),
      tile(data, 'On Duty', 'staffing.onDuty › staffing.activeStaff', { tone: 'green' }),
      tile(data, 'Patient:Nurse', 'staffing.patientNurseRatio'),
      tile(data, 'On Leave', 'staffing.onLeave'),
    ],
    ...tableIfAny(
      'Doctor Caseload',
      listAt(inside(data).caseload, 'doctors › data › ').slice(0, 20),
      'caseload',
    ),
    ...summaryIfAny('Roster Coverage', inside(data).roster, 'roster'),
  );

const referrals: Figures = data => {
  // The key figures may stand under kpis or directly in the answer. The tiles read from whichever
  // was found, whereas the breakdown and the trend are read from the answer itself.
  const figures = inside(data).kpis ?? data;
  const breakdown = anyListAt(data, 'recordsRequests › byType › breakdown');
  const trend = inside(data).trend;
  const rated = (places: string) => firstAt(figures, places);
  // There are two shapes of figures, flat ones and ones grouped under volume, triage and so on. A
  // volume.total marks the grouped shape, for which a dash is handed over as Pending. A trend has
  // to be an array to become a table, but any trend that is there, like a breakdown with rows,
  // keeps the summary card away.
  return set(
    [
      tile(figures, 'Total Referrals', 'totalReferrals › total', { or: rated('volume.total'), tone: 'blue' }),
      // A server that tells only the rate says so in its own figure below.
      tile(figures, 'Accepted', 'accepted', {
        or: percentOf(rated('triage.acceptanceRate › acceptance.rate')),
        tone: 'green',
      }),
      tile(figures, 'Pending', 'pending', { or: rated('volume.total') === undefined ? undefined : '—' }),
      tile(figures, 'Closed-Loop %', 'closedLoopRate › closedLoop.rate', { as: 'percent' }),
    ],
    ...tableIfAny('Referral Breakdown', breakdown),
    ...(Array.isArray(trend) ? tableIfAny('Referral Trend', trend) : []),
    ...(breakdown.length === 0 && !trend ? [{ title: 'Referral Summary', summary: figures }] : []),
  );
};

/**
 * Adds the sign without scaling: 82 gives "82%". The result is text, which lets a rate stand in
 * the Accepted tile without being read as a number of referrals. An unreadable rate gives
 * undefined.
 */
const percentOf = (rate: unknown): string | undefined =>
  asNumber(rate) === undefined ? undefined : `${asNumber(rate)}%`;

const registers: Figures = data => {
  // Births may come nested, with the totals two levels inside the births part. These readings
  // serve as `or` for the tiles, whose own places are the flat names.
  const total = firstAt(data, 'births.births.totals.total');
  const live = firstAt(data, 'births.births.totals.live');
  // Stillbirths are worked out when both figures are numbers: 120 births with 117 live give 3. If
  // either is missing the difference would mean nothing, so it stays undefined.
  const lost = typeof total === 'number' && typeof live === 'number' ? total - live : undefined;
  const causes = anyListAt(inside(data).causeBreakdown, 'causes › ');
  // The births are flattened for their summary because their figures can stand several levels
  // deep; the deaths are passed on as they came.
  return set(
    [
      tile(data, 'Total Births', 'births.totalBirths › births.total', { or: total, tone: 'blue' }),
      tile(data, 'Live Births', 'births.liveBirths', { or: live, tone: 'green' }),
      tile(data, 'Stillbirths', 'births.stillbirths', { or: lost, tone: 'red' }),
      tile(data, 'Total Deaths', 'deaths.totalDeaths › deaths.total'),
    ],
    ...summaryIfAny('Birth Statistics', flat(inside(data).births), 'births'),
    ...summaryIfAny('Death Statistics', inside(data).deaths, 'deaths'),
    ...tableIfAny('Cause of Death Breakdown', causes, 'causeBreakdown'),
  );
};

/** The plain figures of a record however deep they stand, under the names of their parts. */
function flat(value: unknown, before = ''): Fields {
  // Calls itself for each inner record and joins the names on the way down: { births: { totals: {
  // total: 120, live: 117 } } } becomes births_total 120 and births_live 117. If two paths end in
  // the same name, the later one wins.
  return Object.fromEntries(
    Object.entries(inside(value)).flatMap(([key, each]): [string, unknown][] => {
      // A level called totals adds nothing to the name, as what stands above it already says what
      // is totalled. At the top there is nothing above it, so there it keeps its own name.
      const name =
        before && key !== 'totals' ? `${before}_${key}` : before && key === 'totals' ? before : key;
      // null has the type "object" too, so it is tested apart and kept as a plain value; without
      // that test it would be treated as a record.
      if (typeof each !== 'object' || each === null) return [[name, each]];
      // Lists are left out, since their entries are rows and have no single figure to show under a
      // name.
      return Array.isArray(each) ? [] : Object.entries(flat(each, name));
    }),
  );
}

const revenue: Figures = data => {
  const { trend, mix } = inside(data);
  const months = listAt(trend, 'months › data › series › ');
  // Unreadable amounts stay in the list as undefined, so that the positions still match the
  // months; dropping them would make an older month pass for a recent one.
  const amounts = months.map(({ revenue: amount }) => asNumber(amount));
  // Counts from the end, so the series must run from the oldest month to the newest. With a single
  // month, last is undefined and current is that month.
  const [last, current] = [amounts.at(-2), amounts.at(-1)];
  // From 200 to 250 gives 25. A last month of 0 or without an amount gives no growth, which also
  // avoids dividing by zero, while a current month of 0 is valid and gives -100.
  const growth = last && current !== undefined ? ((current - last) / last) * 100 : undefined;
  // The figures of the trend part come first, with those worked out above as `or`. The total adds
  // up all the months that came, and also accepts total or amount where a row has no revenue.
  return set(
    [
      tile(data, 'Total Revenue', 'trend.totalRevenue › trend.total', {
        as: 'money',
        tone: 'blue',
        or: sumOf(months, 'revenue', 'total', 'amount'),
      }),
      tile(data, 'This Month', 'trend.currentMonth', { as: 'money', tone: 'green', or: current }),
      tile(data, 'Last Month', 'trend.lastMonth', { as: 'money', or: last }),
      tile(data, 'Growth', 'trend.growthRate', { as: 'percentDecimal', or: growth }),
    ],
    ...tableIfAny('Monthly Revenue Trend', months, 'trend'),
    ...(hasFields(mix) ? [tableOr('Revenue Mix', listAt(mix, 'breakdown › items › '), mix, 'mix')] : []),
  );
};

const dailyRevenue: Figures = data =>
  set(
    [
      tile(data, 'Total Collections', 'totalCollections › totalRevenue › totalCollected', {
        as: 'money',
        tone: 'blue',
      }),
      tile(data, 'Invoices', 'totalInvoices › invoiceCount'),
      tile(data, 'Pending', 'pendingAmount › pending', { as: 'money' }),
      tile(data, 'Overdue', 'overdueAmount › overdue › pastDueTotal', { as: 'money', tone: 'red' }),
    ],
    { title: 'Revenue Summary', summary: data },
  );

const aging: Figures = data => {
  const buckets = listAt(data, 'buckets › aging › breakdown › ');
  // Finds the rows by their label, whichever of the three fields holds it, and adds them up. A row
  // without a label is tested as empty text, which none of the patterns below match. No matching
  // row gives undefined, not 0.
  const inBucket = (name: RegExp) =>
    sumOf(
      buckets.filter(each => name.test(String(each.name ?? each.bucket ?? each.label ?? ''))),
      'amount',
      'balance',
      'total',
    );
  // Without `as const` the format would widen to any string and no longer be the literal "money"
  // when spread into the options.
  const money = { as: 'money' } as const;
  // The patterns allow for different ways to label a bucket: "0-30" or "Current", "30-60" or
  // "31-60", "90+", "91+" or "Over 90". A bucket such as "61-90" matches none of them, so it shows
  // up in the total and in the table but has no tile.
  return set(
    [
      tile(data, 'Total Outstanding', 'totalOutstanding › total', {
        ...money,
        tone: 'blue',
        or: sumOf(buckets, 'amount', 'balance', 'total'),
      }),
      tile(data, 'Current', 'current', { ...money, tone: 'green', or: inBucket(/^(0|current)/i) }),
      tile(data, '30-60 Days', '30-60', { ...money, or: inBucket(/^3[01]/) }),
      tile(data, '90+ Days', '90+', { ...money, tone: 'red', or: inBucket(/^(90|91)\s*\+|^over 90/i) }),
    ],
    buckets.length > 0
      ? { title: 'Aging Buckets', rows: plainRows(buckets) }
      : { title: 'Accounts Receivable', summary: data },
  );
};

const payers: Figures = data => {
  const rows = listAt(data, 'payers › breakdown › items › shares › ');
  // The number of payer types is the number of rows, so it is 0 when the answer has no list and
  // the card falls back to a summary of the whole answer.
  return set(
    [
      tile(data, 'Total Revenue', 'totalRevenue › total › totalThisMonth', { as: 'money', tone: 'blue' }),
      tile(data, 'Payer Types', 'none', { or: rows.length }),
    ],
    rows.length > 0
      ? { title: 'Revenue by Payer Type', rows: plainRows(rows) }
      : { title: 'Payer Mix', summary: data },
  );
};

/**
 * Pending is sought under pendingCount, with pending handed over as `or` after asNumber, so that
 * it is used just when it reads as a number.
 */
const dispatch: Figures = data =>
  set(
    [
      tile(data, 'Generated', 'generated › totalInvoices', { tone: 'blue' }),
      tile(data, 'Dispatched', 'dispatched', { or: sent(data), tone: 'green' }),
      tile(data, 'Pending', 'pendingCount', { or: asNumber(inside(data).pending) }),
      tile(data, 'Collection Rate', 'collectionRate', { as: 'percent' }),
    ],
    { title: 'Billing Summary', summary: data },
  );

/** An invoice has gone out once it is no draft any more. */
const sent = (data: unknown): number | undefined => {
  // 40 invoices with 6 drafts give 34. Both must be numbers: without the draft count, every
  // invoice would pass for one that has gone out.
  const { totalInvoices, draftCount } = inside(data);
  return typeof totalInvoices === 'number' && typeof draftCount === 'number'
    ? totalInvoices - draftCount
    : undefined;
};

/**
 * Revenue, dispensed value and costs come from the metrics, the orders from the dispense part;
 * each of the two also gets a summary of its own.
 */
const medicines: Figures = data =>
  set(
    [
      tile(data, 'Pharmacy Revenue', 'metrics.revenue › metrics.totalRevenue', { as: 'money', tone: 'blue' }),
      tile(data, 'Dispensed Value', 'metrics.dispensedValue', { as: 'money', tone: 'green' }),
      tile(data, 'COGS', 'metrics.cogs', { as: 'money' }),
      tile(data, 'Orders', 'dispense.totalOrders › dispense.total'),
    ],
    ...summaryIfAny('Pharmacy Metrics', inside(data).metrics, 'metrics'),
    ...summaryIfAny('Dispense Summary', inside(data).dispense, 'dispense'),
  );

/**
 * The mark is exclusive: 10 waiting patients leave the tile plain, 11 turn it red.
 */
const MANY_WAITING = 10;

const discharges: Figures = data => {
  const { admissionsDischarges: moves, queue } = inside(data);
  const series = listAt(moves, 'trend › data › daily');
  const waiting = listAt(queue, 'patients › items › ');
  // The tile counts the full waiting list, while the table stops at 50 patients. The count is
  // handed over when a queue came, even as 0; without one it is undefined, so an unknown queue
  // does not look like an empty one. The summary replaces the admissions table when the series has
  // no rows.
  return set(
    [
      tile(data, 'Admissions', 'admissionsDischarges.admissions › admissionsDischarges.totalAdmissions', {
        tone: 'blue',
      }),
      tile(data, 'Discharges', 'admissionsDischarges.discharges › admissionsDischarges.totalDischarges', {
        tone: 'green',
      }),
      tile(data, 'Avg LOS (days)', 'admissionsDischarges.avgLos › admissionsDischarges.averageLengthOfStay', {
        as: 'decimal',
      }),
      tile(data, 'Pending Discharge', 'queue.none', {
        or: queue ? waiting.length : undefined,
        tone: waiting.length > MANY_WAITING ? 'red' : undefined,
      }),
    ],
    ...tableIfAny('Admissions vs Discharges', series, 'admissionsDischarges'),
    ...(series.length === 0 ? summaryIfAny('Summary', moves, 'admissionsDischarges') : []),
    ...tableIfAny('Discharge Queue', waiting.slice(0, 50), 'queue'),
  );
};

/**
 * Has to stand below the views, as their constants are read when the table is built. An id that is
 * not among its own keys gets the general board under the title "Report".
 */
const VIEWS: Readonly<Record<string, Figures>> = {
  'exec-overview': overview,
  'daily-census': census,
  'capacity-summary': capacity,
  'patient-flow': flow,
  'clinical-outcomes': outcomes,
  'workforce-summary': workforce,
  'referrals-report': referrals,
  'registry-births': registers,
  'discharge-register': discharges,
  'revenue-trend': revenue,
  'revenue-daily': dailyRevenue,
  'ar-aging': aging,
  'payer-mix': payers,
  'billing-dispatch': dispatch,
  'medication-revenue': medicines,
};

/** The figures of a report of the whole hospital. */
export const facilityFigures = (id: string, data: unknown): FigureSet =>
  Object.hasOwn(VIEWS, id) ? VIEWS[id]!(data) : boardFigures(data, 'Report');
