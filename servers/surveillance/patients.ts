/*
 * Serves the records of patients, births and deaths, and the figures drawn from them, for the
 * facilities that a request covers. The lists share one path: a table getter yields rows, a
 * handler may narrow them, and pageOf drops those of other facilities, searches, cuts out a page
 * and shapes it. Summary, flow and incidence handlers instead take a period from the request and
 * work on shared totals and events. Several of them keep a day without a report apart from a day
 * with no cases, giving null for the former and 0 for the latter.
 */
import { ageOf, parseDay } from '#core/kit/dates';
import { listed, refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { DayFigures } from '#servers/sample/surveillance/days';
import {
  type BirthRow,
  births,
  type DeathRow,
  deaths,
  patients,
  type SurveillancePatient,
} from '#servers/sample/surveillance/people';
import { groupsOf } from '#servers/shared/reports/days';
import { bedsInUse, cases, changesOf, dailySums, totalsOf } from '#servers/shared/surveillance/figures';
import { addDays, daysOf, periodOf } from '#servers/shared/surveillance/period';
import { programmesOf } from '#servers/shared/surveillance/programmes';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { eventsOf, facilitiesOf } from '#servers/shared/surveillance/scope';

type Placed = { facilityId: string };

/** One page of the records of the facilities that a request is about, whose texts hold what was typed. */
function pageOf<T extends Placed>(
  call: Call,
  rows: readonly T[],
  textOf: (row: T) => string,
  show = (row: T) => row as object,
) {
  const places = new Set(facilitiesOf(call).map(each => each._id));
  const { search } = call.query;
  const found = rows.filter(row => places.has(row.facilityId) && holdsTyped(textOf(row), search));
  // Missing, zero and non-numeric values fall back to 1 and 10, and negative ones are raised to 1.
  // Page 3 with a limit of 10 then takes the rows at indexes 20 to 29. A page past the end is
  // empty, while total still counts every match.
  const page = Math.max(1, Number(call.query.page) || 1);
  const limit = Math.max(1, Number(call.query.limit) || 10);
  return listed(found.slice((page - 1) * limit, page * limit).map(show), {
    total: found.length,
    page,
    limit,
  });
}

/**
 * Lifts the unit's details to the top level and takes nicu and childPatient out of the rest, so
 * neither appears twice. A child without a patient record has null as childPatientId.
 */
const nicuRow = ({ nicu, childPatient, ...birth }: BirthRow) => ({
  ...birth,
  childPatientId: childPatient?.id ?? null,
  patient: childPatient,
  admittedAt: nicu?.admittedAt,
  ward: nicu?.ward,
  bedNumber: nicu?.bedNumber,
  nicuStatus: nicu?.status,
  latestVitals: nicu?.latestVitals,
});

/**
 * Gives a birth the shape of a patient record. The status has three cases: without nicu the child
 * is with_mother, with nicu but no status in it in_newborn_unit, and otherwise the status from
 * nicu stands. admittedAt is the date of birth, even for a child in the unit.
 */
const newbornOf = ({ childPatient, nicu, ...birth }: BirthRow) => ({
  id: childPatient?.id,
  mrn: childPatient?.mrn,
  firstName: birth.childFirstName,
  lastName: birth.childLastName,
  gender: birth.childGender,
  dateOfBirth: birth.dateOfBirth,
  type: 'IPD',
  status: nicu ? (nicu.status ?? 'in_newborn_unit') : 'with_mother',
  ward: nicu?.ward ?? 'Maternity ward',
  admittedAt: birth.dateOfBirth,
  doctorName: birth.attendingClinicianName,
  facilityId: birth.facilityId,
  facilityName: birth.facilityName,
});

/**
 * The person's own fields are spread first, so type, status and facility of the death win over
 * fields of the same name.
 */
const deceasedOf = ({ deceased, ...death }: DeathRow) => ({
  ...deceased,
  type: death.type,
  status: 'deceased',
  isDeceased: true,
  deceasedDate: death.dateOfDeath,
  causeOfDeath: death.causeOfDeath,
  placeOfDeath: death.placeOfDeath,
  facilityId: death.facilityId,
  facilityName: death.facilityName,
});

/**
 * The second value is the first age that no longer belongs to the group. Order matters, because
 * byAge takes the first group whose limit lies above the age: 15 fails 15 < 15 and lands in 15-24.
 */
const AGES: [group: string, until: number][] = [
  ['0-14', 15],
  ['15-24', 25],
  ['25-34', 35],
  ['35-44', 45],
  ['45-54', 55],
  ['55-64', 65],
  ['65+', 200],
];

/** The registered patients by age and sex. */
function byAge(people: readonly SurveillancePatient[], on: string) {
  const day = parseDay(on);
  // Groups under a joint key such as "25-34 female", which must be spelled the same way when it is
  // read back below. An age that ageOf leaves undefined or null counts as 0 and falls into 0-14.
  const groups = groupsOf(people, each => {
    const age = ageOf(each.dateOfBirth, day) ?? 0;
    return `${AGES.find(([, until]) => age < until)?.[0]} ${each.gender}`;
  });
  // Walks AGES and not the groups found, so the answer has all bands in order, with 0 where nobody
  // belongs.
  return AGES.map(([group]) => ({
    group,
    male: groups.get(`${group} male`)?.length ?? 0,
    female: groups.get(`${group} female`)?.length ?? 0,
  }));
}

/** The people behind the figures. Whoever opens one of them stands in the audit log. */
export default surveillance((serve, server) => {
  // The table getters below read by these same names, so a renamed sample needs its getter renamed
  // too.
  server.sample('patients', patients);
  server.sample('births', births);
  server.sample('deaths', deaths);
  const patientsOf = (call: Call) => call.table<SurveillancePatient>('patients').all();
  const birthsOf = (call: Call) => call.table<BirthRow>('births').all();
  const deathsOf = (call: Call) => call.table<DeathRow>('deaths').all();

  serve('getPatients', call => {
    const { type } = call.query;
    const rows = patientsOf(call).filter(each => !type || each.type === type);
    return pageOf(call, rows, each => `${each.patientName} ${each.veltoId} ${each.mrn}`);
  });
  serve('getPatient', call => {
    const { id } = call.params;
    const newborn = birthsOf(call).find(each => each.childPatient?.id === id);
    const dead = deathsOf(call).find(each => each.deceased.id === id);
    // The first hit wins: a birth, then a death, then the table of registered patients. The first
    // two are reshaped, so that the facility check and the log find the same fields whichever
    // source answered.
    const patient =
      (newborn && newbornOf(newborn)) ??
      (dead && deceasedOf(dead)) ??
      call.table<SurveillancePatient>('patients').need(id);
    // The check needs the record first, since the facility is known only from it. It stands before
    // logAct, so PATIENT_VIEWED is written just for a record that is handed out.
    const isSeen = facilitiesOf(call, {}).some(each => each._id === patient.facilityId);
    if (!isSeen) refuse(404, 'There is no such patient in your area');
    logAct(call, 'PATIENT_VIEWED', {
      module: 'Patient Management',
      resourceType: 'SurveillancePatient',
      resourceId: id,
      patientId: id,
      patientName: [patient.firstName, patient.lastName].join(' '),
      facilityName: patient.facilityName,
    });
    return patient;
  });
  serve('getBirthRegistry', call =>
    pageOf(
      call,
      birthsOf(call),
      each =>
        `${each.childFirstName} ${each.childLastName} ${each.registrationNumber} ${each.childPatient?.mrn}`,
    ),
  );
  serve('getDeathRegistry', call => {
    const { type } = call.query;
    const rows = deathsOf(call).filter(each => !type || each.type === type);
    return pageOf(
      call,
      rows,
      each =>
        `${each.deceased.firstName} ${each.deceased.lastName} ${each.deceased.mrn} ${each.registrationNumber}`,
    );
  });
  // Births without nicu go before paging, so total counts just the children with an entry there.
  serve('getNicuDashboard', call =>
    pageOf(
      call,
      birthsOf(call).filter(each => each.nicu),
      () => '',
      nicuRow,
    ),
  );

  serve('getPatientSummary', call => {
    const period = periodOf(call, 30);
    const { opd, ipd, ed, births: born, deaths: died, discharged, ...others } = totalsOf(call, period);
    const changeOf = changesOf(call, period);
    // Puts a plus before zero and positive changes: 12 becomes +12%, 0 becomes +0% and -5 stays
    // -5%. An undefined change is passed on as such and not shown as zero.
    const change = (of: (figures: DayFigures) => number) => {
      const percent = changeOf(of);
      return percent === undefined ? undefined : `${percent >= 0 ? '+' : ''}${percent}%`;
    };
    const seen = new Set(facilitiesOf(call).map(each => each._id));
    const people = patientsOf(call).filter(each => seen.has(each.facilityId));
    // Twelve windows of seven days, oldest first, counted back from the end of the period whatever
    // its length. The first ends 77 days before that end and the last ends on it.
    const weeks = Array.from({ length: 12 }, (_, at) => {
      const { to } = period;
      // A plain day is parsed as UTC and written back as UTC, so steps of 86,400,000 ms never slip
      // a day when clocks change.
      const end = new Date(Date.parse(to) - (11 - at) * 7 * 86_400_000).toISOString().slice(0, 10);
      const start = new Date(Date.parse(end) - 6 * 86_400_000).toISOString().slice(0, 10);
      const rows = eventsOf(call, start, end).filter(row =>
        ['DENGUE', 'COMMUNICABLE', 'TB'].includes(row.programCode),
      );
      const values = Object.fromEntries(
        [...groupsOf(rows, row => row.indicatorCode)].map(([code, group]) => [code, cases(group)]),
      );
      return { date: start, total: cases(rows), values };
    });
    // active looks at the last three days of the period alone. The fatality is rounded to one
    // decimal: 7 deaths among 320 admissions give 21.875, then 22, then 2.2. Math.max keeps the
    // divisor at 1 or more when nobody was admitted.
    return {
      ...period,
      total: opd + ipd + ed,
      admitted: ipd,
      active: bedsInUse(call, { from: addDays(period.to, -2), to: period.to }).occupied,
      newPatients: others.newPatients,
      critical: others.critical,
      discharged,
      births: born,
      deaths: died,
      emergencies: ed,
      caseFatalityPercent: Math.round((died * 1000) / Math.max(ipd, 1)) / 10,
      trends: {
        total: change(day => day.opd + day.ipd + day.ed),
        admitted: change(day => day.ipd),
        emergencies: change(day => day.ed),
        births: change(day => day.births),
        deaths: change(day => day.deaths),
      },
      demographics: byAge(people, period.to),
      communicableWeeks: weeks,
    };
  });
  serve('getPatientFlow', call => {
    const period = periodOf(call, 1);
    const { opd, ipd, ed, discharged, registered, triaged, diagnosed } = totalsOf(call, period);
    // Of a day without any report nobody knows how many came.
    const isTold = dailySums(call, period).some(({ sums }) => sums);
    // One reported day in the period is enough to show the counts. Without any, each stage keeps
    // code and label and gets null, and the parts opd, ed and ipd are left out as well.
    return {
      ...period,
      stages: [
        { code: 'presenting', label: 'Presenting', count: opd + ed, opd, ed },
        { code: 'registered', label: 'Registered', count: registered },
        { code: 'triaged', label: 'Triaged', count: triaged },
        { code: 'diagnosed', label: 'Diagnosed', count: diagnosed },
        { code: 'admitted', label: 'Admitted', count: ipd, ipd },
        { code: 'discharged', label: 'Discharged', count: discharged },
      ].map(stage => (isTold ? stage : { code: stage.code, label: stage.label, count: null })),
    };
  });
  // A day without sums stays in the series with null values, so the dates run on without a gap.
  serve('getPatientFlowSeries', call => ({
    points: dailySums(call, periodOf(call, 30)).map(({ date, sums }) => ({
      date,
      presenting: sums && sums.opd + sums.ed,
      admitted: sums?.ipd ?? null,
      discharged: sums?.discharged ?? null,
    })),
  }));
  serve('getDiseaseIncidence', call => {
    const period = periodOf(call, 30);
    // Blank pieces of the comma-separated list are dropped, so a missing parameter gives an empty
    // list, which below means all programmes.
    const wanted = (call.query.programCodes ?? '').split(',').filter(Boolean);
    const rows = groupsOf(eventsOf(call, period.from, period.to), row => row.programCode);
    const told = new Set(dailySums(call, period).flatMap(({ date, sums }) => (sums ? date : [])));
    // Dengue and tuberculosis are communicable diseases with a programme of their own.
    const partsOf = (code: string) => (code === 'COMMUNICABLE' ? ['COMMUNICABLE', 'DENGUE', 'TB'] : [code]);
    const programs = programmesOf(call)
      .filter(({ code }) => wanted.length === 0 || wanted.includes(code))
      .map(({ code }) => {
        // Events are grouped by programme first and by day here. A dengue event counts under
        // DENGUE and again under COMMUNICABLE, so the series of the programmes must not be added
        // up.
        const days = groupsOf(
          partsOf(code).flatMap(part => rows.get(part) ?? []),
          row => row.eventDate,
        );
        // A reported day without events counts 0. A day missing from told gives null, even if
        // single events exist for it.
        const points = daysOf(call, period).map(({ date }) => ({
          date,
          count: told.has(date) ? cases(days.get(date) ?? []) : null,
        }));
        return { programCode: code, points };
      });
    return { programs };
  });
});
