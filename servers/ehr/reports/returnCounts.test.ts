import { afterAll, beforeAll, expect, test } from 'vitest';
import { type GovernmentFormId, readGovernmentForm } from '#areas/reports/services/governmentReportsService';
import type { Fields } from '#core/kit/answers';
import { addDays, ageOf, today, toIsoDay } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';

const days = { start: addDays(today(), -40), end: today() };
let world: TestWorld;
let facilityId = '';
const tables = new Map<string, Fields[]>();

const TABLES =
  'encounters patients deaths orders immunization births hct-records sti-visits tumours department-enrolments ' +
  'eye-exams eye-surgery family-support-cases blood-bank/units theatre-bookings operating-theatres';

beforeAll(async () => {
  ({ world } = await startWork('admin'));
  facilityId = (await world.signIn('admin')).facilityId;
  for (const table of TABLES.split(' ')) tables.set(table, await world.records<Fields>('ehr', table));
});
afterAll(() => world.close());

/** A day is sent alone, or as its midnight in Greenwich. */
const dayOf = (moment: unknown) =>
  /^[\d-]+(T00:00:00\.000Z)?$/.test(String(moment))
    ? String(moment).slice(0, 10)
    : toIsoDay(new Date(String(moment)));
const isThen = (moment: unknown) =>
  Boolean(moment) && dayOf(moment) >= days.start && dayOf(moment) <= days.end;

/** The records of this hospital; those of a clinic belong to whose enrolment they are. */
function rows(table: string): Fields[] {
  const enrolments = new Map(tables.get('department-enrolments')!.map(each => [each._id, each.facilityId]));
  return tables
    .get(table)!
    .filter(each => (each.facilityId ?? enrolments.get(each.enrolmentId)) === facilityId);
}
const count = (table: string, field: string, fits: (row: Fields) => unknown = () => true) =>
  rows(table).filter(row => isThen(row[field]) && fits(row)).length;
/** Of the clinic's list, and of theatres for eyes. */
const eyeOperations = () => {
  const eye = tables.get('operating-theatres')!.filter(({ category }) => category === 'eye');
  const ids = eye.map(({ _id }) => _id);
  return (
    count('eye-surgery', 'doneOn') +
    rows('theatre-bookings')
      .filter(({ status, theatreId }) => status === 'completed' && ids.includes(theatreId))
      // Midnight in Greenwich is an hour like any other here.
      .filter(({ actualEndTime }) => isThen(toIsoDay(new Date(String(actualEndTime))))).length
  );
};
const visits = (type: string, fits?: (row: Fields) => unknown) =>
  count('encounters', 'startedAt', row => row.type === type && (fits?.(row) ?? true));
const ill = (codes: RegExp) => count('encounters', 'startedAt', ({ icdCode }) => codes.test(String(icdCode)));
const isChild = ({ patientId, startedAt }: Fields) => {
  const born = rows('patients').find(({ _id }) => _id === patientId)?.dateOfBirth;
  return (ageOf(born as string, new Date(String(startedAt))) ?? 15) < 15;
};
const dead = (fits?: (row: Fields) => boolean) => count('patients', 'deceasedDate', fits);
const support = () => count('family-support-cases', 'day');
const tested = () => count('hct-records', 'testDate', row => !row.voided && row.finalResult);

const RETURNS: Record<GovernmentFormId, [figure: string, recount: () => number]> = {
  'ae-monthly': ['totalVisits', () => visits('ED')],
  'ae-adult': ['totalVisits', () => visits('ED', row => !isChild(row))],
  'copd-children': ['totalVisits', () => visits('OPD', isChild)],
  'copd-admission': ['totalAdmissions', () => visits('IPD')],
  'consultation-clinic': ['totalConsultations', () => visits('OPD')],
  'nhis-inpatient-monthly': ['totalDeaths', () => dead(({ diedIn }) => diedIn !== 'Emergency')],
  'inpatient-tally': [
    'totalDischarges',
    () =>
      count(
        'encounters',
        'endedAt',
        row => row.type === 'IPD' && row.status === 'discharged' && row.dischargeOutcome !== 'died',
      ),
  ],
  'hospital-wide-data': ['opdTotal', () => visits('OPD')],
  'monthly-deaths': ['totalDeaths', () => dead()],
  'tb-report': ['totalCases', () => ill(/^A1[5-9]/)],
  'tb-monthly-national': ['totals.totalCases', () => ill(/^A1[5-9]/)],
  'leprosy-monthly': ['totals.totalCases', () => ill(/^A30/)],
  'malaria-monthly': ['totals.totalCases', () => ill(/^B5[0-4]/)],
  'cancer-report': ['newCases', () => count('tumours', 'diagnosisDate')],
  'surv3-gov': [
    'totalCases',
    () =>
      rows('sti-visits')
        .filter(row => !row.voided && isThen(row.visitDate))
        .reduce((sum, row) => sum + (row.diagnoses as unknown[]).length, 0),
  ],
  'pharmacy-daily-stats': [
    'totalPrescriptions',
    () => count('orders', 'createdAt', row => row.kind === 'medication' && row.status !== 'cancelled'),
  ],
  'surv1-tally': ['totalTested', tested],
  'surv1-monthly': ['totals.totalTested', tested],
  'immunisation-monthly': [
    'totals.totalDoses',
    () => count('immunization', 'administeredDate', ({ status }) => status === 'completed'),
  ],
  'gbv-monthly': ['totals.totalCases', support],
  'fsc-annual': ['totals.totalCases', support],
  'blood-transfusion-monthly': [
    'totals.totalCollected',
    () => count('blood-bank/units', 'collectionDate', ({ splitFrom }) => !splitFrom),
  ],
  'maternal-indicators': [
    'deliveries.totalBirths',
    () => rows('births').filter(row => isThen(row.dateOfBirth ?? row.dateOfDelivery)).length,
  ],
  'ophthalmology-quarterly': ['totals.totalCases', () => count('eye-exams', 'examinedOn') + eyeOperations()],
  'ophthalmology-annual': ['totals.totalSurgeries', eyeOperations],
};

test('operations of an eye theatre are in the return, once where the clinic has them too', async () => {
  const total = async () =>
    ((await readGovernmentForm('ophthalmology-annual', days)).totals as Fields).cataractSurgeries;
  const before = Number(await total());
  expect(before).toBeGreaterThan(0);
  const theatre = tables.get('operating-theatres')!.find(({ category }) => category === 'eye')!;
  const done = rows('theatre-bookings').find(
    ({ theatreId, status, actualEndTime, procedureNameSnapshot }) =>
      theatreId === theatre._id &&
      status === 'completed' &&
      isThen(actualEndTime) &&
      /cataract/i.test(String(procedureNameSnapshot)),
  )!;
  const enrolment = rows('department-enrolments')[0]!;
  const written = { enrolmentId: enrolment._id, patientId: done.patientId, procedure: 'Cataract' };
  const [operation] = await world.put('ehr', 'eye-surgery', [
    { ...written, doneOn: dayOf(done.actualEndTime) },
  ]);
  expect(await total()).toBe(before);
  await world.put('ehr', 'eye-surgery', [{ _id: operation!._id, patientId: 'somebody else' }]);
  expect(await total()).toBe(before + 1);
  await world.put('ehr', 'eye-surgery', [{ _id: operation!._id, doneOn: '' }]);
});

test('each return says what the records hold', async () => {
  const ids = Object.keys(RETURNS) as GovernmentFormId[];
  const told = await Promise.all(
    ids.map(async id => {
      const answer = await readGovernmentForm(id, days);
      const [figure] = RETURNS[id];
      return [id, figure.split('.').reduce<unknown>((part, name) => (part as Fields)[name], answer)];
    }),
  );
  expect(Object.fromEntries(told)).toEqual(Object.fromEntries(ids.map(id => [id, RETURNS[id][1]()])));
});

test('whoever came back to the clinic for cancer is among the treated', async () => {
  const treated = async () => (await readGovernmentForm('cancer-report', days)).followUpCases;
  const before = Number(await treated());
  const patientId = String(rows('patients').find(({ isDeceased }) => !isDeceased)!._id);
  const [left, now] = await world.put('ehr', 'department-enrolments', [
    { patientId, facilityId, status: 'completed' },
    { patientId, facilityId, status: 'active' },
  ]);
  await world.put('ehr', 'tumours', [
    { enrolmentId: left!._id, topography: 'C50.9', diagnosisDate: addDays(today(), -800) },
  ]);
  await world.put('ehr', 'treatment-cycles', [
    { enrolmentId: now!._id, givenDate: today(), status: 'given' },
  ]);
  expect(await treated()).toBe(before + 1);
});

type Line = Record<
  'admissions' | 'discharges' | 'deaths' | 'transfersIn' | 'transfersOut' | 'census',
  number
> & { ward: string };

const tallyOf = async (start: string, end: string) =>
  (await readGovernmentForm('inpatient-tally', { start, end })).dailyTally as Line[];

test('each ward of a tally adds up from one midnight to the next, whoever moved or died', async () => {
  const [{ _id: id, wardId } = { _id: '' }] = rows('encounters').filter(
    ({ type, status, ward }) => type === 'IPD' && status === 'active' && ward === "Children's Ward",
  );
  await workAs(world, 'headnurse');
  const { token } = await world.signIn('headnurse');
  const send = (address: string, body: object) =>
    fetch(`${world.settings.apiBaseUrl}${address}`, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${token}`,
        'x-facility-id': facilityId,
        'content-type': 'application/json',
        'idempotency-key': crypto.randomUUID(),
      },
      body: JSON.stringify(body),
    });
  const beds = await world.records<Fields>('ehr', 'beds');
  const bed = beds.find(({ status, wardName }) => status === 'available' && wardName === 'Surgical Ward')!;
  const move = { admissionId: id, toWardId: bed.wardId, toBedId: bed._id, isRequest: false, reason: 'Space' };
  expect(wardId).not.toBe(bed.wardId);
  expect((await send('/inpatient/transfers', move)).status).toBe(201);

  await workAs(world, 'admin');
  const [first, second] = [addDays(today(), -20), addDays(today(), -19)];
  const before = new Map((await tallyOf(first, first)).map(line => [line.ward, line]));
  const lines = await tallyOf(second, today());
  expect(lines.find(({ ward }) => ward === 'Surgical Ward')!.transfersIn).toBeGreaterThan(0);
  const known = new Set(
    rows('encounters')
      .filter(({ type }) => type === 'IPD')
      .map(({ patientId }) => patientId),
  );
  const diedIn = new Map(rows('deaths').map(({ deceasedId, placeOfDeath }) => [deceasedId, placeOfDeath]));
  for (const line of lines) {
    // Of some who died no stay is known, so nobody has counted them in.
    const strangers = rows('patients').filter(
      patient =>
        (diedIn.get(patient._id) ?? patient.diedIn) === line.ward &&
        !known.has(patient._id) &&
        isThen(patient.deceasedDate) &&
        dayOf(patient.deceasedDate) >= second,
    ).length;
    const came = line.admissions + line.transfersIn + strangers;
    const left = line.discharges + line.deaths + line.transfersOut;
    expect(`${line.ward} ${(before.get(line.ward)?.census ?? 0) + came - left}`).toBe(
      `${line.ward} ${line.census}`,
    );
  }
});
