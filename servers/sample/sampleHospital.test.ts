/*
 * Opens one sample world for the whole run and checks that its records agree with each other:
 * times with lives, stays with beds, treatments with sex and age, doses with weight, bills with
 * their sums. `beforeAll` fills the shared patients, stays and beds, and the tests read further
 * tables as they need them. They mostly collect the rows that break a rule and expect that list to
 * be empty, so a failure shows the offending rows. Times are largely compared as ISO text, where
 * '' sorts before any date and '~' after any date, which makes them stand for a missing start or
 * end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { tooMuchForChild } from '#core/clinical/medicineChecks';
import { type Held, openWorld } from '#servers/kit/testWorld';
import type { BedNight } from './bedNights';
import type { Bed } from './beds';
import type { Encounter } from './encounters';
import { type Patient, yearsOf } from './patients';

/**
 * Filled once in `beforeAll` and only read afterwards, so a test that changed these would change
 * what the later ones see.
 */
let world: Awaited<ReturnType<typeof openWorld>>;
let patients: Map<string, Patient>;
let stays: Encounter[];
let beds: Map<string, Bed>;

/**
 * The type is the caller's word alone: the cast checks nothing, so a misspelt field simply reads
 * as undefined.
 */
const table = async <T>(name: string, server: 'ehr' | 'lis' = 'ehr') =>
  (await world.records(server, name)) as unknown as T[];
const byId = <T extends { _id: string }>(rows: readonly T[]) => new Map(rows.map(row => [row._id, row]));

// The world must be open before the first `table` call, which reads from it.
beforeAll(async () => {
  world = await openWorld({ sample: true });
  patients = byId(await table<Patient>('patients'));
  stays = await table<Encounter>('encounters');
  beds = byId(await table<Bed>('beds'));
});
afterAll(() => world.close());

/**
 * The `!` hides that an unknown patient gives undefined. Tests over tables with such rows filter
 * them out first.
 */
const patientOf = ({ patientId }: { patientId: string }) => patients.get(patientId)!;
const wordsOf = ({ _id, type, status, startedAt, ward }: Encounter) =>
  [_id, type, status, startedAt, ward].join(' ');

/** What happened to somebody, and when. What is paid or looked at may follow a death, so that stands in no list here. */
const HAPPENED: readonly [server: 'ehr' | 'lis', table: string, time: string][] = [
  ['ehr', 'encounters', 'startedAt'],
  ['ehr', 'appointments', 'checkedInAt'],
  ['ehr', 'orders', 'createdAt'],
  ['ehr', 'dispensings', 'dispensedAt'],
  ['ehr', 'immunization', 'administeredDate'],
  ['ehr', 'patient-vitals', 'recordedAt'],
  ['ehr', 'clinical-tasks', 'completedAt'],
  ['ehr', 'clinical-form-entries', 'entryDate'],
  ['ehr', 'department-enrolments', 'enrolledAt'],
  ['ehr', 'invoices', 'createdAt'],
  ['lis', 'requests', 'requestDate'],
];

// Rows without the time, or of a patient who is not in the table, are left out before the
// comparison.
test.each(HAPPENED)('%s %s: nothing happens before a birth or after a death', async (server, name, time) => {
  const rows = (await table<Held & { patientId: string }>(name, server)).filter(
    row => row[time] && patients.has(row.patientId),
  );
  // Without this a renamed table or field would leave no rows, and the test would pass without
  // having compared anything.
  expect(rows.length).toBeGreaterThan(0);
  const wrong = rows.filter(row => {
    const { bornAt, dateOfBirth, deceasedDate } = patientOf(row);
    // A date of birth without `bornAt` counts from local midnight, since a date and time without a
    // zone is read as local time.
    const [at, born] = [Date.parse(String(row[time])), new Date(`${dateOfBirth.slice(0, 10)}T00:00:00`)];
    return (
      at < Date.parse(String(bornAt ?? born.toISOString())) || at > Date.parse(String(deceasedDate ?? ''))
    );
  });
  // For the living, `Date.parse('')` gives NaN, and no time is greater than NaN, so the check for
  // death never catches them.
  expect(wrong.map(row => `${row._id} ${String(row[time])} ${patientOf(row).fullName}`)).toEqual([]);
});

test('nothing that has happened lies ahead, early in the day either', async () => {
  const others = [
    ['ehr', 'appointments', 'startedAt'],
    ['ehr', 'body-maps', 'recordedAt'],
    ['ehr', 'clinical-photos', 'uploadedAt'],
    ['ehr', 'deaths', 'releasedAt'],
    ['ehr', 'portal-items', 'createdAt'],
    ['ehr', 'previous-uploads', 'uploadedAt'],
    ['ehr', 'schedule-events', 'createdAt'],
  ] as const;
  for (const [server, name, time] of [...HAPPENED, ...others]) {
    const rows = await table<Held>(name, server);
    // Taken after the rows are read, so that a time stamped while the table was loading does not
    // count as ahead.
    const now = new Date().toISOString();
    // A missing time becomes '' and passes. A bare date equal to the day in `now` passes too, as
    // the shorter text sorts first.
    const ahead = rows.filter(row => String(row[time] ?? '') > now);
    expect(
      ahead.map(row => row[time]),
      `${name} ${time}`,
    ).toEqual([]);
  }
  const appointments = await table<{ startTime: string; endTime: string }>('appointments');
  expect(appointments.filter(({ startTime, endTime }) => endTime < startTime)).toEqual([]);
});

test('each stay has a bed of its ward, nobody has two, and no bed has two people', () => {
  // The facility of the first bed decides which hospital is checked; inpatients of other
  // facilities are left out.
  const hospital = [...beds.values()][0]!.facilityId;
  const inWards = stays.filter(each => each.type === 'IPD' && each.facilityId === hospital);
  // `!each.wardId` is needed because an unknown bed and a stay without a ward would both give
  // undefined and look equal.
  const homeless = inWards.filter(each => beds.get(each.bedId ?? '')?.wardId !== each.wardId || !each.wardId);
  expect(homeless.map(wordsOf)).toEqual([]);
  // Two stays clash when each begins before the other ends. One that ends at 10:00 and one that
  // begins at 10:00 in the same bed do not. `before < at` compares a pair once and reports the
  // later row, and a stay without an end runs on to '~'.
  const doubles = (of: (stay: Encounter) => string | undefined) =>
    inWards.filter((stay, at) =>
      inWards.some(
        (other, before) =>
          before < at &&
          of(other) === of(stay) &&
          other.startedAt < (stay.endedAt ?? '~') &&
          stay.startedAt < (other.endedAt ?? '~'),
      ),
    );
  expect(doubles(each => each.bedId).map(wordsOf)).toEqual([]);
  expect(doubles(each => each.patientId).map(wordsOf)).toEqual([]);
});

test('people lie where they belong', () => {
  // A ward named in the first table is settled there, as `??` passes on only undefined and not
  // false. A ward in neither table gives undefined and is accepted. Age 12 still fits Maternity,
  // and 17 the Children's Ward.
  const wrong = stays.filter(stay => {
    const { gender } = patientOf(stay);
    const years = yearsOf(patientOf(stay));
    return (
      { "Women's Ward": gender !== 'female', "Men's Ward": gender !== 'male' }[stay.ward ?? ''] ??
      { 'Maternity Ward': gender !== 'female' || years < 12, "Children's Ward": years > 17 }[stay.ward ?? '']
    );
  });
  expect(wrong.map(wordsOf)).toEqual([]);
});

/** Where it stands what was done for somebody, and why. */
const TREATED: readonly [server: 'ehr' | 'lis', table: string, ...fields: string[]][] = [
  ['ehr', 'encounters', 'reasonForVisit', 'diagnosis'],
  ['ehr', 'appointments', 'reasonForVisit'],
  ['ehr', 'invoices', 'lineItems'],
  ['ehr', 'charge-items', 'description'],
  ['ehr', 'estimates', 'lineItems'],
  ['ehr', 'orders', 'medicationName'],
  ['ehr', 'theatre-bookings', 'procedureNameSnapshot'],
  ['ehr', 'surgical-waitlist', 'procedureLabel'],
  ['ehr', 'imaging-requests', 'clinicalIndication'],
  ['lis', 'requests', 'clinicalIndication'],
];

test.each(TREATED)(
  '%s %s: nobody is treated for what their body can’t have',
  async (server, name, ...fields) => {
    const rows = (await table<Held & { patientId: string }>(name, server)).filter(each => patientOf(each));
    expect(rows.length).toBeGreaterThan(0);
    const wrong = rows.flatMap(row => {
      const { gender } = patientOf(row);
      const years = yearsOf(patientOf(row));
      // A field may hold plain text or a list of lines; `flatMap` opens the list, and a line
      // counts by its description. Whatever has neither becomes '' and matches no pattern.
      const words = fields
        .flatMap(field => row[field])
        .map(each =>
          typeof each === 'string' ? each : String((each as Held | undefined)?.description ?? ''),
        );
      // The patterns match parts of words in any case, so "ovar" finds "Ovarian" as well. A new
      // procedure or medicine in the sample is only covered if one of these fragments occurs in
      // its name.
      return words
        .filter(
          each =>
            (gender !== 'female' &&
              /ovar|hyster|caesar|antenatal|delivery|vagin|obstetric|pregnan/i.test(each)) ||
            (gender !== 'male' && /prostat|hydrocele|circumcision/i.test(each)) ||
            ((years < 12 || years > 52) && /caesar|antenatal|normal delivery|pregnan/i.test(each)) ||
            (years < 12 && /prostat|hip replac|metformin|amlodipine|aspirin/i.test(each)) ||
            (years > 15 && /child (vacc|health)/i.test(each)),
        )
        .map(each => `${each}: ${gender}, ${Math.floor(years)}`);
    });
    expect(wrong).toEqual([]);
  },
);

test('no child is ordered more than its weight allows', async () => {
  // Sorted from oldest to newest, because the map below keeps the last entry of a patient and so
  // ends with the latest weight.
  const weighings = [
    ...(await table<Held & { patientId: string }>('patient-vitals')),
    ...(await table<Held & { patientId: string }>('growth-patient-vitals')),
  ]
    .filter(({ weight }) => weight)
    .sort((a, b) => String(a.recordedAt).localeCompare(String(b.recordedAt)));
  const weights = new Map(weighings.map(({ patientId, weight }) => [patientId, Number(weight)]));
  const wrong = (await table<Held & { patientId: string }>('orders')).flatMap(order => {
    const weightKg = weights.get(order.patientId);
    const ageDays = 365.25 * yearsOf(patientOf(order));
    // Orders without a known weight can't be judged. The limit is 14 * 365 = 5110 days, so a
    // patient of 14 years, at about 5113 days, is already left out.
    if (order.kind !== 'medication' || !weightKg || ageDays > 14 * 365) return [];
    return tooMuchForChild(order, { ageDays, weightKg }) || [];
  });
  expect(wrong).toEqual([]);
});

test('what was ordered, measured and written of a visit follows its beginning', async () => {
  const visits = byId(stays);
  for (const name of ['orders', 'patient-vitals', 'patient-notes', 'lab-results', 'consultation-requests']) {
    const rows = await table<{ _id: string; encounterId: string; createdAt: string }>(name);
    // A row whose visit is unknown is compared with '', and nothing sorts before that, so it
    // passes.
    const early = rows.filter(row => row.createdAt < (visits.get(row.encounterId)?.startedAt ?? ''));
    expect(early, name).toEqual([]);
  }
});

test('a result follows its request, and leaves the laboratory when it is there', async () => {
  const requests = await table<Record<string, string>>('requests', 'lis');
  // A request still in work has '~' as its completion, and the second comparison is skipped for
  // it. One that is completed but not yet dispatched passes, as '~' sorts after its date.
  const wrong = requests.filter(({ requestDate = '', completedAt = '~', dispatchedAt = '~' }) => {
    return requestDate > completedAt || (completedAt !== '~' && completedAt > dispatchedAt);
  });
  expect(wrong).toEqual([]);
});

test('the lines of a bill make its sum, and what was paid and what is owed the whole', async () => {
  interface Bill {
    status: string;
    lineItems: { netAmount: number }[];
    [amount: string]: unknown;
  }
  // Each amount is rounded to whole cents before it is added, since sums of fractions such as 0.1
  // + 0.2 are not exactly 0.3. A missing amount counts as 0.
  const cents = (...amounts: unknown[]) =>
    amounts.reduce<number>((all, each) => all + Math.round(Number(each ?? 0) * 100), 0);
  const wrong = (await table<Bill>('invoices')).filter(bill => {
    // Bills in these states need not be settled in full, but their lines, tax and discount must
    // still add up.
    const isOwed = !['cancelled', 'superseded', 'refunded'].includes(bill.status);
    const settled = cents(bill.paidAmount, bill.writtenOffAmount, bill.balanceAmount);
    // With a subtotal of 100, tax of 10 and discount of 5 the total must be 105; paid 60, written
    // off 5 and a balance of 40 settle it.
    return (
      cents(...bill.lineItems.map(line => line.netAmount)) !== cents(bill.subtotal) ||
      cents(bill.subtotal, bill.taxAmount) - cents(bill.discountAmount) !== cents(bill.totalAmount) ||
      (isOwed && settled !== cents(bill.totalAmount))
    );
  });
  expect(wrong).toEqual([]);
});

test('the wards were as full at midnight as the stays of that night tell', async () => {
  const counted = new Map<string, number>();
  // A day can have several rows, whose numbers are added before they are compared with the stays.
  for (const { day, occupied } of await table<BedNight>('bed-nights'))
    counted.set(day, (counted.get(day) ?? 0) + occupied);
  const inBeds = stays.filter(({ bedId }) => bedId);
  for (const [day, occupied] of [...counted].slice(0, 60)) {
    // `T24:00:00` is the local midnight at which the day ends: for 1 March it is the first moment
    // of 2 March.
    const midnight = new Date(`${day}T24:00:00`).toISOString();
    // Who leaves exactly at midnight still counts for the night, who arrives exactly then does
    // not.
    const present = inBeds.filter(
      ({ startedAt, endedAt = '~' }) => startedAt < midnight && endedAt >= midnight,
    );
    expect(`${day}: ${occupied}`).toBe(`${day}: ${present.length}`);
  }
});

test('whoever is followed by the ART clinic was enrolled before the first visit, and missed no appointment before it', async () => {
  const enrolled = byId(await table<Held & { enrolledAt: string }>('department-enrolments'));
  const visits = await table<{ enrolmentId: string; visitDate: string }>('hiv-visits');
  const followUps = await table<{ enrolmentId: string; dueAt: string }>('enrolment-follow-ups');
  const first = new Map<string, string>();
  // Keeps the earliest visit of an enrolment, whatever the order of the rows.
  for (const { enrolmentId, visitDate } of visits)
    if (visitDate < (first.get(enrolmentId) ?? '~')) first.set(enrolmentId, visitDate);
  expect(first.size).toBeGreaterThan(0);
  // Enrolment or a follow-up on the very day of the first visit is fine, as only the ten
  // characters of the date are compared.
  const wrong = [...first].filter(
    ([id, day]) =>
      enrolled.get(id)!.enrolledAt.slice(0, 10) > day ||
      followUps.some(({ enrolmentId, dueAt }) => enrolmentId === id && dueAt.slice(0, 10) < day),
  );
  expect(wrong).toEqual([]);
});
