import { listed, refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import {
  type BirthRow,
  births,
  type DeathRow,
  deaths,
  patients,
  type SurveillancePatient,
} from '#servers/sample/surveillance/people';
import { groupsOf } from '#servers/shared/reports/days';
import { cases, dailySums, totalsOf } from '#servers/shared/surveillance/figures';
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
  const page = Math.max(1, Number(call.query.page) || 1);
  const limit = Math.max(1, Number(call.query.limit) || 10);
  return listed(found.slice((page - 1) * limit, page * limit).map(show), {
    total: found.length,
    page,
    limit,
  });
}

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

/** The people behind the figures. Whoever opens one of them stands in the audit log. */
export default surveillance((serve, server) => {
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
    const patient =
      (newborn && newbornOf(newborn)) ??
      (dead && deceasedOf(dead)) ??
      call.table<SurveillancePatient>('patients').need(id);
    const isSeen = facilitiesOf(call, {}).some(each => each._id === patient.facilityId);
    if (!isSeen) refuse(404, 'There is no such patient in your area');
    logAct(call, 'PATIENT_VIEWED', {
      module: 'Patients',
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
    const { opd, ipd, ed, births: born, deaths: died, discharged } = totalsOf(call, period);
    const before = totalsOf(call, {
      from: addDays(period.from, -daysOf(call, period).length),
      to: addDays(period.from, -1),
    });
    const change = (now: number, was: number) => {
      const percent = was === 0 ? 0 : Math.round(((now - was) * 1000) / was) / 10;
      return `${percent >= 0 ? '+' : ''}${percent}%`;
    };
    const [young, grown] = [ipd + ed, opd];
    const share = (part: number, of: number) => Math.round(part * of);
    const groups: [string, number, number][] = [
      ['0-14', 0.24, 0.22],
      ['15-24', 0.13, 0.17],
      ['25-34', 0.16, 0.21],
      ['35-44', 0.14, 0.14],
      ['45-54', 0.13, 0.11],
      ['55-64', 0.11, 0.08],
      ['65+', 0.09, 0.07],
    ];
    const all = (young + grown) / 2;
    const weeks = Array.from({ length: 12 }, (_, at) => {
      const { to } = period;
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
    return {
      ...period,
      total: opd + ipd + ed,
      admitted: ipd,
      active: Math.max(0, ipd - discharged) + share(ipd, 0.3),
      newPatients: share(opd, 0.31),
      critical: share(ed, 0.04),
      discharged,
      births: born,
      deaths: died,
      emergencies: ed,
      caseFatalityPercent: Math.round((died * 1000) / Math.max(ipd, 1)) / 10,
      trends: {
        total: change(opd + ipd + ed, before.opd + before.ipd + before.ed),
        admitted: change(ipd, before.ipd),
        emergencies: change(ed, before.ed),
        births: change(born, before.births),
        deaths: change(died, before.deaths),
      },
      demographics: groups.map(([group, male, female]) => ({
        group,
        male: share(all, male),
        female: share(all, female),
        unknown: share(all, 0.004),
      })),
      communicableWeeks: weeks,
    };
  });
  serve('getPatientFlow', call => {
    const period = periodOf(call, 1);
    const { opd, ipd, ed, discharged } = totalsOf(call, period);
    const came = opd + ed;
    // Of a day without any report nobody knows how many came.
    const isTold = dailySums(call, period).some(({ sums }) => sums);
    return {
      stages: [
        { code: 'presenting', label: 'Presenting', count: came, opd, ed },
        { code: 'registered', label: 'Registered', count: Math.round(came * 0.97) },
        { code: 'triaged', label: 'Triaged', count: Math.round(ed + opd * 0.86) },
        { code: 'diagnosed', label: 'Diagnosed', count: Math.round(came * 0.78) },
        { code: 'admitted', label: 'Admitted', count: ipd, ipd },
        { code: 'discharged', label: 'Discharged', count: discharged },
      ].map(stage => (isTold ? stage : { code: stage.code, label: stage.label, count: null })),
    };
  });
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
    const wanted = (call.query.programCodes ?? '').split(',').filter(Boolean);
    const rows = groupsOf(eventsOf(call, period.from, period.to), row => row.programCode);
    const told = new Set(dailySums(call, period).flatMap(({ date, sums }) => (sums ? date : [])));
    // Dengue and tuberculosis are communicable diseases with a programme of their own.
    const partsOf = (code: string) => (code === 'COMMUNICABLE' ? ['COMMUNICABLE', 'DENGUE', 'TB'] : [code]);
    const programs = programmesOf(call)
      .filter(({ code }) => wanted.length === 0 || wanted.includes(code))
      .map(({ code }) => {
        const days = groupsOf(
          partsOf(code).flatMap(part => rows.get(part) ?? []),
          row => row.eventDate,
        );
        const points = daysOf(call, period).map(({ date }) => ({
          date,
          count: told.has(date) ? cases(days.get(date) ?? []) : null,
        }));
        return { programCode: code, points };
      });
    return { programs };
  });
});
