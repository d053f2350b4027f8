/*
 * Answers the dashboard's questions: totals, trends, beds, facility activity, comparison of areas,
 * programmes, diseases, outbreak risk and causes of death. Most routes turn the query into a
 * period, take the events and facilities in the caller's scope, group them and add them up. The
 * helpers above the routes judge a change against chance, find open alerts and build rows for
 * tables. Throughout, a day without reports is kept apart from a day with zero, mostly by giving
 * null or leaving the field out.
 */
import { answer } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import { AREAS, REGIONS } from '#servers/sample/surveillance/areas';
import { dispensingsOf, figuresOf, testsOf } from '#servers/sample/surveillance/days';
import { events, type SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import type { DeathRow } from '#servers/sample/surveillance/people';
import { groupsOf } from '#servers/shared/reports/days';
import {
  AT_RISK,
  bedsInUse,
  besideUsual,
  cases,
  changeFrom,
  changesOf,
  dailySums,
  diseaseOf,
  freshnessOf,
  INDICATORS,
  outbreakRisks,
  sum,
  totalsOf,
} from '#servers/shared/surveillance/figures';
import { narrowed } from '#servers/shared/surveillance/narrowed';
import {
  addDays,
  daysOf,
  greenwichToday,
  periodOf,
  sampleDay,
  wholeDays,
} from '#servers/shared/surveillance/period';
import { indicatorsOf, programmesOf } from '#servers/shared/surveillance/programmes';
import { surveillance } from '#servers/shared/surveillance/routes';
import { districtsOf, eventsOf, facilitiesOf, levelOf } from '#servers/shared/surveillance/scope';
import { staffOf } from '#servers/shared/surveillance/staff';

/**
 * The order here is the order of the tabs. A type without facilities still gets its tab, with
 * count 0.
 */
const TYPES = [
  { code: 'hospital', label: 'Hospitals' },
  { code: 'clinic', label: 'Clinics' },
  { code: 'lab', label: 'Labs' },
  { code: 'pharmacy', label: 'Pharmacies' },
];

/** Beds that people lie in, of all beds; nobody knows how many where nobody has reported. */
function bedsOf(call: Call) {
  // The share is taken over three days, from two days before the end of the period up to its end.
  // 45 occupied of 60 beds give 75. The total counts the beds of all facilities in scope, so it
  // can differ from the number the share was divided by.
  const { to } = periodOf(call);
  const { occupied, beds } = bedsInUse(call, { from: addDays(to, -2), to });
  return {
    total: sum(facilitiesOf(call), each => each.beds),
    utilizationPercent: beds > 0 ? Math.round((occupied * 100) / beds) : null,
  };
}

function activityRow(call: Call, facility: ReportingFacility, date: string) {
  const day = sampleDay(call, date);
  const figures = figuresOf(call.world.sample, facility, day);
  // Without figures for the day this is undefined, and the spread below then leaves visits,
  // referrals, new patients and appointments out of the row altogether.
  const visits = figures && figures.opd + figures.ed + figures.ipd;
  const { newPatients, appointments } = figures ?? {};
  const dispensings = dispensingsOf(call.world.sample, facility, day);
  const testsDone = testsOf(call.world.sample, facility, day)?.completed;
  // The ratio is new patients per appointment: 12 of 48 give "25%". It is left out when either
  // number is 0, which also avoids dividing by zero. The status tells how fresh the facility's
  // reports are, whatever the date of the row.
  return {
    facilityId: facility._id,
    facilityName: facility.name,
    facilityType: facility.facilityType,
    date,
    ...staffOf(facility),
    ...(figures && { visits, referrals: figures.referrals, newPatients, appointments }),
    ...(appointments && newPatients && { ratio: `${Math.round((newPatients * 100) / appointments)}%` }),
    dispensings,
    testsDone,
    status: { fresh: 'normal', stale: 'warning', offline: 'critical' }[freshnessOf(facility)],
  };
}

/** Two cases where one is usual are twice as many, and no outbreak. */
const isByChance = (now: number, usual: number) => now - usual <= 2 * Math.sqrt(usual + 1);

/**
 * The chance test comes first, so small numbers don't raise a status. 3 after 1 differ by 2,
 * within 2 × √2 ≈ 2.8, and stay normal. 12 after 4 differ by 8, beyond 2 × √5 ≈ 4.5, and the ratio
 * 3 is critical. 130 after 100 is beyond chance too, and 1.3 means watch. A previous 0 is divided
 * as 1.
 */
const statusOf = (now: number, before: number) => {
  const ratio = isByChance(now, before) ? 1 : now / Math.max(before, 1);
  return ratio > 1.6 ? 'critical' : ratio > 1.15 ? 'watch' : 'normal';
};

/** What is not settled yet, and has cases where these facilities are. */
function openAlertsOf(call: Call, facilities: ReportingFacility[]): AlertRow[] {
  // Alerts are matched by district, and one shared district is enough. A list of a single facility
  // therefore finds the alerts of its whole district.
  const districts = new Set(facilities.map(each => each.districtCode));
  return call
    .table<AlertRow>('alerts')
    .all()
    .filter(alert => alert.status !== 'resolved' && districtsOf(alert).some(code => districts.has(code)));
}

const isCritical = ({ severity }: AlertRow) => severity === 'critical';

/** One row of a comparison: how the programmes of an area stand on a day. */
function comparisonRow(
  call: Call,
  facilities: ReportingFacility[],
  rows: SurveillanceEventRow[],
  day: number,
) {
  // An event on the day counts as a report, even when reportedUntil hasn't reached that day. The
  // caller must hand over rows of that day alone, or older events would count too.
  const reporting = facilities.filter(
    each => each.reportedUntil >= day || rows.some(row => row.facilityId === each._id),
  ).length;
  const of = (code: string) => cases(rows.filter(row => row.programCode === code));
  const communicable = of('COMMUNICABLE') + of('DENGUE') + of('TB');
  const dengue = of('DENGUE');
  const measles = cases(rows.filter(row => row.indicatorCode === 'MEASLES'));
  // Dengue is mentioned from 5 cases on, measles from the first. With 6 and 1 the note reads "6
  // dengue, 1 measles"; with 4 and 0 it is empty and the status stays normal unless there is an
  // outbreak.
  const told = [dengue > 4 && `${dengue} dengue`, measles > 0 && `${measles} measles`].filter(Boolean);
  const tests = facilities.flatMap(each => testsOf(call.world.sample, each, day) ?? []);
  const open = openAlertsOf(call, facilities);
  const alertCount = open.length;
  // Either 13 dengue cases or one open critical alert is enough, and both the communicable status
  // and that of the row become critical.
  const isOutbreak = dengue > 12 || open.some(isCritical);
  const coverage = facilities.length === 0 ? 0 : Math.round((reporting * 100) / facilities.length);
  // A day of which nobody has told is no day without cases.
  if (reporting === 0)
    return {
      facilities: { reporting, total: facilities.length },
      coverage,
      alertCount,
      status: 'no reports',
    };
  // The overall status takes the gravest reason first: outbreak, then any open alert, then
  // coverage below 80. With 7 of 9 facilities reporting the coverage is 78, so a row without
  // alerts is on watch. Pending tests are those asked for less those completed, and null when no
  // facility has told of tests.
  return {
    facilities: { reporting, total: facilities.length },
    coverage,
    ncd: { consults: of('NCD'), status: 'normal' },
    communicable: {
      activeCases: communicable,
      status: isOutbreak ? 'critical' : told.length > 0 ? 'watch' : 'normal',
      note: told.join(', '),
    },
    // Doses are reported, and not how many children live there.
    immunization: { coverage: null },
    mch: { ancVisits: of('MCH'), status: 'normal' },
    lab:
      tests.length > 0
        ? { pending: sum(tests, each => each.totalTests - each.completed), status: 'normal' }
        : { pending: null },
    alertCount,
    status: isOutbreak ? 'critical' : alertCount > 0 ? 'alert' : coverage < 80 ? 'watch' : 'normal',
  };
}

/** The country, or a part of it, at a glance. */
export default surveillance((serve, server) => {
  server.sample('events', events);

  serve('getOverview', call => {
    const period = periodOf(call);
    const rows = eventsOf(call, period.from, period.to);
    // Active cases leave out events without a disease, while the totals beside them come from the
    // daily figures.
    const diseases = rows.filter(row => diseaseOf(row));
    return { ...period, ...totalsOf(call, period), activeCases: cases(diseases), coverage: coverageOf(call) };
  });
  serve('getPatientActivityChart', call => {
    const period = periodOf(call, 30);
    const ncd = groupsOf(
      eventsOf(call, period.from, period.to).filter(row => row.programCode === 'NCD'),
      row => row.eventDate,
    );
    return dailySums(call, period).map(({ date, sums }) => {
      // A day without sums keeps its place in the series with null values, so a chart shows a gap
      // there and not a drop to zero.
      const { opd = null, ipd = null, ed = null, births = null, deaths = null } = sums ?? {};
      // Cases of NCD come from events and not from the daily sums. On a day with sums but no such
      // event the value is 0.
      return { date, opd, ipd, ed, births, deaths, ncd: sums && cases(ncd.get(date) ?? []) };
    });
  });
  serve('getBirthsDeathsTrend', call => ({
    series: dailySums(call, wholeDays(periodOf(call))).map(({ date, sums }) => ({
      date,
      births: sums?.births ?? null,
      deaths: sums?.deaths ?? null,
    })),
  }));
  serve('getDailyCensus', call => {
    const period = periodOf(call, 1);
    // One told day is enough to use the totals. If there is none, the numbers become null, because
    // totals of nothing would look like a day without patients.
    const isTold = dailySums(call, period).some(({ sums }) => sums);
    const { ipd = null, discharged = null, opd = null, ed = null } = isTold ? totalsOf(call, period) : {};
    return {
      ipd: { admitted: ipd, discharged },
      opd: { total: opd },
      ed: { total: ed },
      beds: bedsOf(call),
    };
  });

  // The handler of getOverview, further up, uses this constant as well. That works as long as no
  // handler runs before this setup function has finished.
  const coverageOf = (call: Call) => {
    const states = groupsOf(facilitiesOf(call), (each): string => freshnessOf(each));
    const count = (state: string) => states.get(state)?.length ?? 0;
    return {
      totalFacilities: facilitiesOf(call).length,
      syncedFacilities: count('fresh'),
      staleFacilities: count('stale'),
      offlineFacilities: count('offline'),
    };
  };
  serve('getFacilityCoverage', call => ({ summary: coverageOf(call) }));
  // Grouping once and then walking through TYPES keeps the tabs complete and in order. A facility
  // of a type not listed there is in no tab.
  const tabsOf = (call: Call) => {
    const types = groupsOf(facilitiesOf(call), (each): string => each.facilityType);
    return TYPES.map(({ code, label }) => ({ code, label, type: code, count: types.get(code)?.length ?? 0 }));
  };
  serve('getFacilityTabs', call => ({ tabs: tabsOf(call) }));
  serve('getFacilityTypeCounts', call => ({ tabs: tabsOf(call) }));

  serve('getFacilityActivity', call => {
    const { from, to } = periodOf(call, 1);
    const { search = '', page = '1', limit = '10' } = call.query;
    const facilities = facilitiesOf(call).filter(each => holdsTyped(each.name, search));
    // The newest day first, every facility of it.
    const days = daysOf(call, { from, to }).reverse();
    // The table is days times facilities, and only the rows of the wanted page are built. With 12
    // facilities, 3 days and a limit of 10 there are 36 rows: page 2 starts at place 10, and place
    // 12 is the first facility of the second newest day. Page 4 gets the last 6 rows, and page 5
    // comes out below zero and is cut to none.
    const total = days.length * facilities.length;
    const first = (Number(page) - 1) * Number(limit);
    const rows = Array.from({ length: Math.max(0, Math.min(Number(limit), total - first)) }, (_, at) => {
      const place = first + at;
      const facility = facilities[place % facilities.length]!;
      return activityRow(call, facility, days[Math.floor(place / facilities.length)]!.date);
    });
    const sums = totalsOf(call, { from, to });
    const visits = (figures: typeof sums) => figures.opd + figures.ipd + figures.ed;
    // Staff are counted over the facilities that match the search, across all pages and not just
    // the rows shown.
    const staff = facilities.map(staffOf);
    // A day without reports, such as the one that has just begun, is no day without patients.
    const told = dailySums(call, { from, to }).filter(day => day.sums).length;
    // The divisor is the number of told days: 30 referrals in a week with 6 told days average 5.
    // Without a told day the average is null.
    const average = (value: number) => (told > 0 ? Math.round(value / told) : null);
    // Pending referrals aren't reported; they are what is left after approved and declined ones,
    // so 50 referrals with 30 approved and 5 declined leave 15.
    return answer({
      success: true,
      data: {
        tiles: {
          totalVisits: { current: visits(sums), deltaPercent: changesOf(call, { from, to })(visits) },
          doctors: { current: sum(staff, each => each.doctors) },
          nurses: { current: sum(staff, each => each.nurses) },
          supportStaff: { current: sum(staff, each => each.supportStaff) },
          hospitals: { current: facilitiesOf(call, { ...call.query, facilityType: 'hospital' }).length },
          labs: { current: facilitiesOf(call, { ...call.query, facilityType: 'lab' }).length },
        },
        facilities: rows,
        summary: {
          referrals: sums.referrals,
          approved: sums.approved,
          declined: sums.declined,
          pending: sums.referrals - sums.approved - sums.declined,
          diagnosed: sums.diagnosed,
          admitted: sums.ipd,
          discharged: sums.discharged,
          doctors: sum(staff, each => each.doctors),
          nurses: sum(staff, each => each.nurses),
          supportStaff: sum(staff, each => each.supportStaff),
          labStaff: sum(staff, each => each.labTechs),
        },
        dailyAverages: {
          referrals: average(sums.referrals),
          approved: average(sums.approved),
          declined: average(sums.declined),
          diagnosed: average(sums.diagnosed),
          pending: average(sums.referrals - sums.approved - sums.declined),
          admitted: average(sums.ipd),
          discharged: average(sums.discharged),
        },
        pagination: {
          total,
          page: Number(page),
          limit: Number(limit),
          totalPages: Math.ceil(total / Number(limit)),
        },
      },
    });
  });

  serve('getRegionalComparison', call => {
    const date = periodOf(call, 1).to;
    const day = sampleDay(call, date);
    const { groupBy = 'region', programCode } = call.query;
    const by = levelOf(call, groupBy);
    // Events and facilities must be grouped by the same code, or the rows wouldn't find their area
    // below. An event names its facility in facilityId and a facility in _id, hence the special
    // case in the grouping.
    const field = by === 'facility' ? '_id' : by === 'district' ? 'districtCode' : 'regionCode';
    const rows = groupsOf(
      eventsOf(call, date, date).filter(row => !programCode || row.programCode === programCode),
      row => (field === '_id' ? row.facilityId : row[field]),
    );
    return [...groupsOf(facilitiesOf(call), each => each[field])].map(([code, facilities]) => {
      // A group has at least one facility, and its members share the code they were grouped by, so
      // the first can supply the names for all.
      const [first] = facilities;
      const area = AREAS.find(each => each.code === first!.districtCode);
      const region = REGIONS.find(each => each.code === first!.regionCode)?.name;
      const place = {
        region: { regionCode: code, regionName: region },
        district: {
          districtCode: code,
          regionCode: first!.regionCode,
          districtName: area?.name,
          subRegion: region,
        },
        facility: {
          facilityId: code,
          districtCode: first!.districtCode,
          facilityName: first!.name,
          subDistrict: area?.name,
        },
      }[by as 'region'];
      // An area whose facilities have no events on the day still gets its row, made from an empty
      // list.
      return { ...place, ...comparisonRow(call, facilities, rows.get(code) ?? [], day) };
    });
  });

  serve('getProgrammePerformance', call => {
    const { query } = call;
    // Without dates it is this month so far, beside the same days of the last one.
    const isOfMonth = ![query.dateFrom, query.from, query.fromDate, query.period].some(Boolean);
    const period = periodOf(isOfMonth ? narrowed(call, { period: 'this_month' }) : call);
    const days = daysOf(call, period).length;
    // With dates given, the period before is as long and ends the day before: 8 to 14 March has 7
    // days and is set beside 1 to 7 March. Without dates it starts on the first of the previous
    // month, so 1 to 10 March stands beside 1 to 10 February.
    const first = isOfMonth ? `${addDays(period.from, -1).slice(0, 7)}-01` : addDays(period.from, -days);
    const before = { from: first, to: isOfMonth ? addDays(first, days - 1) : addDays(period.from, -1) };
    const now = groupsOf(eventsOf(call, period.from, period.to), row => row.programCode);
    const earlier = groupsOf(eventsOf(call, before.from, before.to), row => row.programCode);
    // Coverage looks at hospitals and clinics only; laboratories and pharmacies don't enter into
    // it. The same coverage is given to each programme.
    const treating = facilitiesOf(call).filter(({ facilityType }) =>
      ['hospital', 'clinic'].includes(facilityType),
    );
    const total = treating.length;
    const reporting = treating.filter(each => freshnessOf(each) === 'fresh').length;
    // Both are functions that take a way of counting and give the present number beside the usual
    // one. They are prepared once, before the loop, and then asked with the count of each
    // programme.
    const soFar = besideUsual(call, period, before, true);
    const over = besideUsual(call, period, before);
    const alerts = openAlertsOf(call, facilitiesOf(call));
    const watched = programmesOf(call).filter(each => each.status !== 'inactive');
    const programmes = watched.map(({ _id, code, name, description, metricLabel, category }) => {
      const own = now.get(code) ?? [];
      const value = cases(own);
      const was = cases(earlier.get(code) ?? []);
      // Looking cases up by facility and date saves going through the events again for each day.
      // Both periods go in, because the comparison asks for days of either.
      const byDay = groupsOf(
        [...own, ...(earlier.get(code) ?? [])],
        row => `${row.facilityId} ${row.eventDate}`,
      );
      // The names _id and days mean something else here than outside: the facility and a list of
      // dates, not the programme and the number of days.
      const count = ({ _id }: ReportingFacility, days: { date: string }[]) =>
        sum(days, ({ date }) => cases(byDay.get(`${_id} ${date}`) ?? []));
      // On the running day there can only be more: it may show a rise, and no fall.
      const [risen, fallen] = [soFar(count), over(count)];
      // Equal values are settled first, which also covers 0 beside 0. A change that can't be told
      // may be null, and then neither percentage nor direction is given.
      const change = value === was ? 0 : changeFrom({ now: value, usual: was });
      // A change in the plain sums is shown only if the like-for-like comparison points the same
      // way. If the sum fell from 10 to 8 but the facilities compared show no fall, the percentage
      // is left out and just the two values remain.
      const isSo = change && (change > 0 ? risen.now > risen.usual : fallen.now < fallen.usual);
      const open = alerts.filter(each => each.programCode === code);
      // For these programmes more cases mean more people reached, so a rise is no warning. A fall
      // beyond 15 percent is: -16 gives watch, -15 stays normal. The other programmes are judged
      // by how far they rose.
      const isGood = ['MCH', 'IMMUNIZATION', 'NCD'].includes(code);
      const counted = isGood
        ? (changeFrom(fallen) ?? 0) < -15
          ? 'watch'
          : 'normal'
        : statusOf(risen.now, risen.usual);
      // A sum that stays level may hide an outbreak that has raised its alert.
      const status = open.some(isCritical) ? 'critical' : counted;
      // What is "watch" inside goes out as "alert", and the status filter at the end compares with
      // that outgoing word.
      return {
        id: code,
        code,
        name,
        description,
        category,
        metricLabel,
        performanceStatus: status === 'watch' ? 'alert' : status,
        activeAlerts: open.length,
        indicatorCount: indicatorsOf(call).filter(each => each.programId === _id).length,
        primaryMetric: {
          value,
          label: metricLabel ?? 'Cases',
          lastMonthValue: was,
          ...((change === 0 || isSo) && {
            momChangePct: change,
            momDirection: value < was ? 'down' : 'up',
          }),
        },
        coverage: { percent: Math.round((reporting * 100) / Math.max(1, total)), reporting, total },
      };
    });
    return {
      programmes: programmes.filter(each => !query.status || each.performanceStatus === query.status),
    };
  });

  serve('getDiseaseMix', call => {
    const { from, to } = periodOf(call);
    const rows = eventsOf(call, from, to).filter(row => diseaseOf(row));
    const all = cases(rows);
    // Multiplying by 1000 and dividing by 10 after rounding keeps one decimal: 1 of 3 gives 33.3.
    // Because each share is rounded alone, three such shares add up to 99.9.
    const categories = [...groupsOf(rows, row => diseaseOf(row)!)]
      .map(([category, group]) => ({
        category,
        total: cases(group),
        percent: Math.round((cases(group) * 1000) / Math.max(all, 1)) / 10,
      }))
      .sort((a, b) => b.total - a.total);
    return { from, to, categories };
  });

  serve('getOutbreakRisk', call => {
    const period = periodOf(call);
    const districts = outbreakRisks(call, period).map(risk => {
      const { riskScorePercent: score, total, baselineMean } = risk;
      const days = daysOf(call, period);
      // Two averages are kept because today may still grow. With a usual 10 and 54 cases in 7 days
      // including today, the average is 7.7, but over the 6 finished days it is 9, not below 8, so
      // the trend is stable. If today is the only day, the second one divides by zero and gives
      // Infinity or NaN, which never counts as declining.
      const perDay = total / days.length;
      // A day that is not over is no decline.
      const perWholeDay = total / days.filter(({ date }) => date < greenwichToday()).length;
      // The levels are checked from the top, so each bound belongs to the higher level: 70 is very
      // high, 69 is high and 40 is still high. A rise is tested before a decline.
      return {
        ...risk,
        region: AREAS.find(each => each.code === risk.districtCode)?.name,
        leadingProgramme: risk.indicatorCode,
        disease: risk.indicatorCodes.map(code => INDICATORS.get(code)?.name ?? code).join(', '),
        riskLevel: score >= 70 ? 'very_high' : score >= 40 ? 'high' : score >= AT_RISK ? 'moderate' : 'low',
        trend:
          perDay > baselineMean * 1.2 ? 'rising' : perWholeDay < baselineMean * 0.8 ? 'declining' : 'stable',
        alertMethod: 'moving_average',
      };
    });
    return { ...period, districts };
  });

  serve('getCauseOfDeath', call => {
    const period = periodOf(call);
    const places = new Set(facilitiesOf(call).map(each => each._id));
    const registered = call
      .table<DeathRow>('deaths')
      .all()
      .filter(({ facilityId, dateOfDeath }) => {
        // Cutting to ten characters leaves the date alone, so a death late on the last day is
        // still within the period. Both ends count.
        const date = dateOfDeath.slice(0, 10);
        return places.has(facilityId) && date >= period.from && date <= period.to;
      });
    const breakdown = [...groupsOf(registered, each => each.causeOfDeath)]
      .map(([cause, rows]) => ({ cause, total: rows.length }))
      .sort((a, b) => b.total - a.total);
    // Facilities count their dead each day, and certify the cause later.
    const unknown = totalsOf(call, period).deaths - registered.length;
    // If 20 deaths were counted and 14 are registered, a row of 6 follows; if more are registered
    // than counted, there is none. It is added after sorting and so stays last, however large it
    // is.
    return {
      ...period,
      breakdown: [...breakdown, ...(unknown > 0 ? [{ cause: 'Not certified yet', total: unknown }] : [])],
    };
  });
});
