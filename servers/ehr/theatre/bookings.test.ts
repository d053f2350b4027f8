/*
 * Sends booking requests over HTTP to a freshly opened world and checks both the replies and the
 * records they leave behind. Before a test runs, the hook signs in as admin and fills the shared
 * `post` and `patients`. A test then usually shapes the situation by writing records straight
 * through `world.put`, calls a route from `at`, whose entries hold the method first and the path
 * second, and reads bookings, beds or notifications back through `world.records`. Since `patients`
 * is gathered before a test writes anything, steps that need independent bookings take different
 * entries of it.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { THEATRE_ROUTES as at } from '#areas/theatre/services/theatreRoutes';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

interface Named {
  name: string;
}

/**
 * Replaced before every test together with `post` and `patients`, so nothing written in one test
 * can be relied on in the next.
 */
let world: TestWorld;
let post: (
  path: string,
  body: object,
  method?: string,
) => Promise<{ status: number; data: Record<string, never> }>;
let patients: string[];

beforeEach(async () => {
  world = await openWorld({ sample: true });
  // Registered as soon as the world is open, so it is closed after a failed test as well as after
  // a passed one.
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  post = async (path, body, method = 'POST') => {
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    // The HTTP status is spread in last and so replaces a field called `status` in the reply's own
    // body; tests that read `status` from here get the number.
    return { ...(await response.json()), status: response.status };
  };
  // Bookings count whatever their status, because a patient who already has one could be refused
  // an emergency with PATIENT_TAKEN for a reason the test did not set up.
  const booked = new Set((await world.records('ehr', 'theatre-bookings')).map(each => each.patientId));
  patients = (await world.records('ehr', 'patients'))
    .filter(each => each.facilityId === facilityId && !each.isDeceased && !booked.has(each._id))
    .map(each => String(each._id));
});

/**
 * Takes fractions and negative numbers as well: 0 is now, -1 is this time yesterday, and -0.05 is
 * 72 minutes ago.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

test('emergencies that come one after the other never get the same theatre at the same time', async () => {
  const given: { theatre: string; start: number }[] = [];
  // The requests are awaited in turn, so each booking is stored before the next theatre is chosen.
  // Sent together they would test something else.
  for (const patientId of patients.slice(0, 8)) {
    const { data } = await post(at.emergencyBook[1], { patientId, procedureNameSnapshot: 'Laparotomy' });
    const { theatre, slottedAt } = data as unknown as { theatre: { id: string }; slottedAt: string };
    given.push({ theatre: theatre.id, start: Date.parse(slottedAt) });
  }
  const small = (await world.records('ehr', 'operating-theatres')).find(
    ({ category }) => category === 'eye',
  )!;
  expect(given.map(({ theatre }) => theatre)).not.toContain(small._id);
  // Each booking is compared with the earlier ones alone, which covers every pair once. Two starts
  // in one theatre at 10:00 and 10:59 clash, while 10:00 and 11:00 do not.
  const clashes = given.filter((one, index) =>
    given
      .slice(0, index)
      .some(other => other.theatre === one.theatre && Math.abs(other.start - one.start) < 60 * 60_000),
  );
  expect(clashes).toEqual([]);
});

test('an injured eye does not wait for a large theatre while that for eyes is free, and nothing else goes there', async () => {
  // With every booking cancelled no theatre is taken, so the choices below follow from the name of
  // the procedure and not from what happens to be free.
  await world.put(
    'ehr',
    'theatre-bookings',
    (await world.records('ehr', 'theatre-bookings')).map(each => ({ ...each, status: 'cancelled' })),
  );
  // Two patients are needed, since a second emergency for the same one is refused while the first
  // is open.
  const [one, two] = patients;
  const theatreFor = async (patientId: string | undefined, procedureNameSnapshot: string) => {
    const { data } = await post(at.emergencyBook[1], { patientId, procedureNameSnapshot });
    return (data as unknown as { theatre: Named }).theatre.name;
  };
  // The word "eye" is not enough to choose the small theatre: a laparotomy in the same name calls
  // for a large one. The next name lacks the word and must still lead to the eye theatre.
  expect(await theatreFor(one, 'Laparotomy and repair of the left eye')).toBe('Theatre 1');
  expect(await theatreFor(two, 'Globe repair, left')).toBe('Eye Theatre');
});

test('an emergency for which nobody is chosen gets the surgeon who is on call', async () => {
  const bookings = await world.records('ehr', 'theatre-bookings');
  // Frees the surgeons from their sample operations, so that whoever is on call is also available.
  await world.put(
    'ehr',
    'theatre-bookings',
    bookings.map(({ _id }) => ({ _id, status: 'cancelled' })),
  );
  const surgeons = (await world.records('ehr', 'staff')).filter(({ title }) => title === 'Surgeon');
  const ladder = (await world.records('ehr', 'roster-on-call')).filter(({ tier }) => tier === 1);
  const found: unknown[] = [];
  // Every first-tier row is pointed at the same surgeon in each round, so it doesn't matter which
  // of the rows covers the present hour. The rounds must run in turn because they overwrite the
  // same rows.
  for (const [index, { _id: staffId }] of surgeons.entries()) {
    await world.put(
      'ehr',
      'roster-on-call',
      ladder.map(({ _id }) => ({ _id, staffId, status: 'scheduled', releasedAt: undefined })),
    );
    // A new patient for each round; this needs at least as many free patients as there are
    // surgeons.
    const body = { patientId: patients[index], procedureNameSnapshot: 'Laparotomy' };
    const { data } = await post(at.emergencyBook[1], body);
    found.push((data as unknown as { team: { surgeon: Named } }).team.surgeon.name);
  }
  // Names were collected in the order of the rounds, so the lists agree only if each round gave
  // the surgeon just put on call.
  expect(found).toEqual(surgeons.map(({ name }) => name));
});

test('an operation is planned only in a theatre that exists, and on a day to come', async () => {
  const [, theatre] = await world.records('ehr', 'operating-theatres');
  const closed = { ...theatre!, _id: 'closed', id: 'closed', name: 'Theatre 9', status: 'closed' };
  await world.put('ehr', 'operating-theatres', [closed]);
  // Keeps the start of the latest attempt. After the four calls below that is the one accepted
  // booking, from which `next` counts its minutes.
  let begun = '';
  const book = async (theatreId: string, days: number) => {
    const body = { patientId: patients[0], procedureNameSnapshot: 'Hernia repair' };
    begun = inDays(days);
    return (await post(at.createBooking[1], { ...body, theatreId, scheduledStart: begun })).status;
  };
  expect(await book('gone', 30)).toBe(409);
  // The same closed theatre gives 422 for yesterday but 409 for today, so the day is judged before
  // the theatre is.
  expect(await book('closed', -1)).toBe(422);
  expect(await book('closed', 0)).toBe(409);
  // Being closed now does not rule out a date 30 days ahead; the theatre is refused for today
  // alone.
  expect(await book('closed', 30)).toBeLessThan(300);
  // An hour later it is being cleaned.
  const next = (minutes: number) => {
    // A second patient, so that a refusal can come from the theatre being taken and not from the
    // patient's own booking.
    const [, patientId] = patients;
    const scheduledStart = new Date(Date.parse(begun) + minutes * 60_000).toISOString();
    const body = { patientId, procedureNameSnapshot: 'Hernia repair', theatreId: 'closed', scheduledStart };
    return post(at.createBooking[1], body);
  };
  // The theatre for eyes is free, and none for a hernia.
  expect(await next(70)).toMatchObject({
    status: 409,
    message: expect.stringMatching(/^Theatre 9 is booked .*\. Free at that time: (?!.*Eye).*Theatre \d/),
  });
  // Starting 70 minutes after the first operation was refused, and 100 minutes is accepted. The
  // time a theatre stays taken therefore ends somewhere between the two, although neither request
  // gives a duration.
  expect((await next(100)).status).toBeLessThan(300);
});

test('one patient gets one theatre, people stand in one emergency at a time, and all of them hear of it', async () => {
  // Nobody stands in an operation that was planned for this hour.
  const planned = await world.records('ehr', 'theatre-bookings');
  await world.put(
    'ehr',
    'theatre-bookings',
    planned.map(each => ({ ...each, status: 'cancelled' })),
  );
  const slot = (patientId: string) =>
    post(at.emergencyBook[1], { patientId, procedureNameSnapshot: 'Laparotomy' });
  const [one, other, third, fourth] = patients as [string, string, string, string];
  const first = await slot(one);
  // The repeated request must fail because of the patient, hence the check of the code: a bare 409
  // is also what a taken theatre gives.
  expect(await slot(one)).toMatchObject({ status: 409, code: 'PATIENT_TAKEN' });
  const second = await slot(other);
  // A team may lack a surgeon, and `flatMap` drops whoever has no name, so an unstaffed operation
  // yields an empty list instead of one with undefined in it.
  const peopleOf = ({ data }: typeof first) => {
    const { surgeon, nurses } = (data as unknown as { team: { surgeon?: Named; nurses: Named[] } }).team;
    return [surgeon, ...nurses].flatMap(person => person?.name ?? []);
  };
  // Guards the next check, which would pass without proving anything if the first team were empty.
  expect(peopleOf(first).length).toBeGreaterThan(1);
  expect(peopleOf(first).filter(name => peopleOf(second).includes(name))).toEqual([]);
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.title === 'Emergency operation' && each.patientId === one,
  );
  // A lower bound, because people outside the team may be told of the emergency too.
  expect(told.length).toBeGreaterThanOrEqual(peopleOf(first).length);
  const staff = await world.records('ehr', 'staff');
  await world.put(
    'ehr',
    'staff',
    staff.map(each => ({ ...each, isActive: false })),
  );
  expect(peopleOf(await slot(third)), 'of those who have left').toEqual([]);
  // Everyone is made active again before leave is recorded. Otherwise the last check would still
  // find an empty team because of the step before it.
  await world.put(
    'ehr',
    'staff',
    staff.map(each => ({ ...each, isActive: true })),
  );
  // The span is wide enough to hold the day of the test run, whenever that is within these years.
  const leave = { status: 'approved', startDate: '2020-01-01', endDate: '2099-12-31' };
  await world.put(
    'ehr',
    'leave-requests',
    staff.map(({ _id }) => ({ staffId: _id, ...leave })),
  );
  expect(peopleOf(await slot(fourth)), 'of those on leave').toEqual([]);
});

test('where every surgeon and anaesthetist operates, they hear of the next emergency', async () => {
  const staff = await world.records('ehr', 'staff');
  // Obstetricians are included because the emergency below is a Caesarean section, which one of
  // them could otherwise be free to take.
  const surgeons = staff.filter(({ title }) => /surgeon|obstetric/i.test(String(title)));
  const anaesthetist = staff.find(({ title }) => title === 'Anaesthetist');
  const anesthetistId = anaesthetist!.userId;
  const bookings = await world.records('ehr', 'theatre-bookings');
  const now = { status: 'confirmed', scheduledStart: new Date().toISOString(), durationMinutes: 240 };
  // Pairs bookings with surgeons by position: the first booking occupies the first surgeon, and
  // those beyond the last surgeon are cancelled. There must be at least as many bookings as
  // surgeons, or one stays free. Inside this callback `at` is the position and hides the route
  // table.
  await world.put(
    'ehr',
    'theatre-bookings',
    bookings.map(({ _id }, at) => ({
      _id,
      status: 'cancelled',
      ...(surgeons[at] && { ...now, surgeonId: surgeons[at].userId, anesthetistId }),
    })),
  );
  // The title changes to the other spelling after the person was looked up, so the notice must
  // reach an anaesthetist under either one.
  await world.put('ehr', 'staff', [{ _id: anaesthetist!._id, title: 'Anesthesiologist' }]);
  const [onCall] = surgeons;
  const duty = { staffId: onCall!._id, tier: 1, status: 'scheduled', facilityId: bookings[0]!.facilityId };
  // `inDays` gives the date in UTC, which may differ from the hospital's. With yesterday, today
  // and tomorrow all covered, the surgeon is on call by either reckoning.
  await world.put(
    'ehr',
    'roster-on-call',
    [-1, 0, 1].map(days => ({ ...duty, onCallDate: inDays(days).slice(0, 10) })),
  );
  const [patientId] = patients;
  const { data } = await post(at.emergencyBook[1], { patientId, procedureNameSnapshot: 'Caesarean section' });
  expect(data).not.toHaveProperty('team.surgeon');
  const notices = await world.records('ehr', 'notifications');
  expect(notices).toContainEqual(
    expect.objectContaining({ title: 'An emergency has no anaesthetist', recipientUserId: anesthetistId }),
  );
  const told = notices.filter(({ title }) => title === 'An emergency has no surgeon');
  const others = surgeons.flatMap(({ userId }) => (userId === onCall!.userId ? [] : userId));
  // The surgeon on call is left out of `others`, so this holds only if the notice goes beyond that
  // one person.
  expect(told.some(({ recipientUserId }) => others.includes(recipientUserId))).toBe(true);
  expect(told[0], 'opens the bookings, not the chart').not.toHaveProperty('patientId');
});

test.each<[string, boolean]>([
  ['a bed', true],
  ['no bed', false],
])(
  'whom nobody has been given yet gets %s after theatre under the eyes of those who have them',
  async (_, getsBed) => {
    const [accounts, beds, known] = await Promise.all(
      ['accounts', 'beds', 'patients'].map(table => world.records('ehr', table)),
    );
    const nurse = accounts!.find(each => each.username === 'nurse')!;
    const bed = beds!.find(each => each.status === 'available' && each.wardName === 'Intensive Care Unit')!;
    const { facilityId } = known!.find(each => each._id === patients[0])!;
    // A patient written by the test itself, with no bed and nobody in charge. The triage below is
    // what ties the nurse to this child, so a notice to the nurse has to be found through it.
    const [patientId, emergencyVisitId] = ['child', 'visit'];
    const startedAt = inDays(0);
    await world.put('ehr', 'patients', [{ _id: patientId, fullName: 'Unknown 1', facilityId }]);
    const visit = { _id: emergencyVisitId, patientId, facilityId, type: 'ED', status: 'active', startedAt };
    await world.put('ehr', 'encounters', [visit]);
    const triage = { emergencyVisitId, patientId, recordedAt: startedAt, recordedBy: { id: nurse._id } };
    await world.put('ehr', 'emergency-triages', [{ ...triage, vitals: {} }]);
    const hearersOf = async (title: string) =>
      (await world.records('ehr', 'notifications'))
        .filter(each => each.title === title && each.patientId === patientId)
        .map(each => each.recipientUserId);

    const { data } = await post(at.emergencyBook[1], { patientId, procedureNameSnapshot: 'Craniotomy' });
    expect(await hearersOf('Emergency operation')).toContain(nurse._id);
    const { booking } = data as unknown as { booking: { _id: string; theatreId: string } };
    // An emergency may be given a theatre in which another operation is still running. That one is
    // completed first, so that it cannot stand in the way when this booking goes to `in_progress`.
    const running = (await world.records('ehr', 'theatre-bookings')).filter(
      each => each.theatreId === booking.theatreId && each.status === 'in_progress',
    );
    await world.put(
      'ehr',
      'theatre-bookings',
      running.map(each => ({ ...each, status: 'completed' })),
    );
    const become = (status: string, more = {}) =>
      post(at.updateBookingStatus[1].replace(':id', booking._id), { status, ...more }, 'PATCH');
    // The booking has to be begun before it is completed, so the two changes of status are awaited
    // in this order.
    await become('in_progress');
    // Without a new bed the request says so expressly through `keepSameBed`; the completion is
    // expected to succeed, and somebody to be told, either way.
    const place = getsBed ? { postOpBedId: bed._id } : { keepSameBed: true };
    expect((await become('completed', { outcome: 'successful', ...place })).status).toBe(200);
    expect(await hearersOf('Patient comes from theatre')).not.toEqual([]);
  },
);

test.each([
  ['available', 'an hour ago, so that nobody has lain in it', 0.05],
  ['cleaning', 'hours ago, which nobody has completed', 0.4],
])('a bed is %s after another was given, where the operation began %s', async (state, _, daysAgo) => {
  const beds = async () => world.records('ehr', 'beds');
  // Two free beds: the first is turned into the one the patient already holds, the second is asked
  // for after the operation.
  const [given, chosen] = (await beds()).filter(({ status }) => status === 'available');
  const { _id: bedId, facilityId } = given!;
  const patientId = 'child';
  const stay = { _id: 'stay', patientId, facilityId, type: 'IPD', status: 'active', bedId };
  await world.put('ehr', 'patients', [{ _id: patientId, facilityId }]);
  // `bedSince` is now, which is later than both starts of the operation. The bed was thus given
  // while the patient was in theatre.
  await world.put('ehr', 'encounters', [{ ...stay, startedAt: inDays(-1), bedSince: inDays(0) }]);
  await world.put('ehr', 'beds', [{ ...given, status: 'occupied', patientId, encounterId: 'stay' }]);
  // Planned for 60 minutes, the operation began 72 minutes ago with 0.05 and 9.6 hours ago with
  // 0.4. In the first case the patient counts as still in theatre, so the old bed is unused and
  // available. In the second the operation is long past its plan, and the bed goes to cleaning.
  const times = { scheduledStart: inDays(-daysAgo), actualStartTime: inDays(-daysAgo), durationMinutes: 60 };
  const operation = { _id: 'operation', patientId, facilityId, status: 'in_progress', nursingStaff: [] };
  await world.put('ehr', 'theatre-bookings', [{ ...operation, ...times }]);
  const done = { status: 'completed', outcome: 'successful', postOpBedId: chosen!._id };
  await post(at.updateBookingStatus[1].replace(':id', 'operation'), done, 'PATCH');
  // The beds are read again after the change, since `given` and `chosen` still hold the state from
  // before.
  const states = [given, chosen].map(async bed => (await beds()).find(each => each._id === bed!._id)?.status);
  expect(await Promise.all(states)).toEqual([state, 'occupied']);
});

test.each([
  ['at the same time', 0, true],
  ['one after the other', 3, undefined],
])('two operations of one surgeon %s', async (_, hours, staff) => {
  // The eye and ENT theatres are left out so that the choice of theatre does not disturb a hernia
  // repair; two others must be active.
  const large = (await world.records('ehr', 'operating-theatres')).filter(
    each => each.status === 'active' && !['eye', 'ent'].includes(String(each.category)),
  );
  // The anaesthetist has a name but no id, and the surgeon has both. The message checked below
  // begins with A, the surgeon.
  const people = { surgeonId: 's1', surgeonNameSnapshot: 'A', anesthetistNameSnapshot: 'B' };
  const book = (index: number, days: number) =>
    post(at.createBooking[1], {
      ...people,
      theatreId: large[index]!._id,
      patientId: patients[index],
      procedureNameSnapshot: 'Hernia repair',
      scheduledStart: inDays(days),
    });
  await book(0, 90);
  // With 3 hours the second start is at day 90.125, after the first operation; with 0 both begin
  // at practically the same moment.
  const { data } = await book(1, 90 + hours / 24);
  const shown = data as unknown as { blockers: object; missingStaff: string };
  // Where `staff` is undefined the spread adds nothing, so consent must then be the sole blocker.
  // A clash of staff is reported on the booking, which is still made.
  expect(shown.blockers).toEqual({ consent: true, ...(staff && { staff }) });
  const whereUntil = new RegExp(`^A: ${large[0]!.name} until \\d`);
  expect(shown.missingStaff).toMatch(staff ? whereUntil : /^$/);
});

test.each([
  ['should have begun', -5, 'A: the other theatre longer than planned'],
  ['is begun too early', 120, ''],
])(
  'a surgeon who still operates is missing at the next operation that %s',
  async (_, minutes, missingStaff) => {
    const { facilityId } = await world.signIn('admin');
    const people = { surgeonId: 's1', surgeonNameSnapshot: 'A', anesthetistNameSnapshot: 'B' };
    const booking = { ...people, facilityId, durationMinutes: 60, nursingStaff: [] };
    // A day has 1440 minutes, so -70 becomes a moment 70 minutes ago.
    const inMinutes = (from: number) => inDays(from / 1440);
    await world.put('ehr', 'operating-theatres', [{ _id: 'there', facilityId, name: 'the other theatre' }]);
    // The running operation began 70 minutes ago and was planned for 60, so it is 10 minutes over.
    // A next one due 5 minutes ago lacks its surgeon; one due in 120 minutes does not yet.
    await world.put('ehr', 'theatre-bookings', [
      {
        ...booking,
        _id: 'running',
        status: 'in_progress',
        theatreId: 'there',
        scheduledStart: inMinutes(-70),
      },
      {
        ...booking,
        _id: 'next',
        status: 'scheduled',
        patientId: patients[0],
        scheduledStart: inMinutes(minutes),
      },
    ]);
    const { data } = await post(
      at.updateBookingStatus[1].replace(':id', 'next'),
      { status: 'confirmed' },
      'PATCH',
    );
    // `surgeonNow` is the same in both cases, because it tells where the surgeon is at this
    // moment, while `missingStaff` depends on the planned start.
    expect(data).toMatchObject({ missingStaff, surgeonNow: 'A: the other theatre longer than planned' });
  },
);

test('the clinic that has asked for an operation hears that it was called off, without the reason of an earlier day', async () => {
  const { facilityId } = await world.signIn('admin');
  const [patientId] = patients;
  const booking = { patientId, facilityId, status: 'scheduled', procedureNameSnapshot: 'Hernia repair' };
  const more = { requestedBy: 'the clinic', scheduledStart: inDays(3), nursingStaff: [] };
  // Postponed once before, for want of a bed.
  const earlier = { cancellationCode: 'no_bed', cancellationSource: 'hospital' };
  // Two equal bookings, as there are two ways to call one off: a change of status and the
  // cancelling route. Both carry the old code and source, so that a leftover would show.
  await world.put(
    'ehr',
    'theatre-bookings',
    ['planned', 'withdrawn'].map(_id => ({ _id, ...booking, ...more, ...earlier })),
  );
  await post(at.updateBookingStatus[1].replace(':id', 'planned'), { status: 'cancelled' }, 'PATCH');
  await post(at.cancelBooking[1].replace(':id', 'withdrawn'), { reason: 'She went home' }, 'DELETE');
  const called = (await world.records('ehr', 'theatre-bookings')).filter(({ _id }) =>
    ['planned', 'withdrawn'].includes(_id),
  );
  // Neither request gives a code, so null is right for both, even though the second comes with a
  // reason in words.
  expect(called.map(each => [each.status, each.cancellationCode, each.cancellationSource])).toEqual([
    ['cancelled', null, null],
    ['cancelled', null, null],
  ]);
  const heard = (await world.records('ehr', 'notifications')).filter(each => each.patientId === patientId);
  expect(heard.map(each => [each.recipientUserId, each.title])).toContainEqual([
    'the clinic',
    'Operation cancelled',
  ]);
});

test('whoever is planned into an operation hears of it, and whoever is taken out again', async () => {
  const { facilityId } = await world.signIn('admin');
  // The one who asked is also the surgeon. Approval is expected to tell the anaesthetist alone
  // about the team, not this person.
  const asked = { _id: 'asked', status: 'requested', requestedBy: 'surgeon', surgeonId: 'surgeon' };
  const theatre = (await world.records('ehr', 'operating-theatres')).find(
    ({ category }) => category === 'general',
  );
  const day = {
    scheduledStart: inDays(90),
    durationMinutes: 60,
    nursingStaff: [],
    theatreId: theatre!._id,
  };
  const what = { facilityId, patientId: patients[0], procedureNameSnapshot: 'Hernia repair' };
  await world.put('ehr', 'theatre-bookings', [{ ...asked, ...what, ...day, anesthetistId: 'anaesthetist' }]);
  // `fetch` does not turn a lower-case "patch" into capitals as it does "post", hence
  // `toUpperCase`.
  const step = ([method, path]: readonly [string, string], body: object) =>
    post(path.replace(':id', 'asked'), body, method.toUpperCase());
  // Gives pairs of the recipient and whether the notice is about being taken out, so true stands
  // for "no longer in the team".
  const told = async () =>
    (await world.records('ehr', 'notifications'))
      .filter(each => String(each.title).includes('in the team'))
      .map(each => [each.recipientUserId, String(each.title).includes('no longer')]);
  await step(at.approveBooking, {});
  expect(await told()).toEqual([['anaesthetist', false]]);
  await step(at.updateBookingStaff, { nursingStaff: [{ id: 'nurse', name: 'Ana' }], anesthetistId: null });
  // The first notice came from the approval and is skipped. This counts on the records coming back
  // in the order in which they were written.
  expect((await told()).slice(1)).toEqual([
    ['nurse', false],
    ['anaesthetist', true],
  ]);
});

test('colleagues read the hour of an operation on the hospital’s clock, not on that of whoever planned it', async () => {
  const { facilityId } = await world.signIn('admin');
  // The Marquesas lie nine and a half hours behind UTC and have no summer time, so 18:30 UTC is
  // 09:00 there on any date. The odd half hour also exposes an offset rounded to whole hours.
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  const theatre = (await world.records('ehr', 'operating-theatres')).find(
    ({ category }) => category === 'general',
  );
  const scheduledStart = `${inDays(90).slice(0, 10)}T18:30:00.000Z`;
  const operation = { theatreId: theatre!._id, scheduledStart, procedureNameSnapshot: 'Hernia repair' };
  const plan = (patientId?: string) => post(at.createBooking[1], { ...operation, patientId });
  expect((await plan(patients[0])).status).toBeLessThan(300);
  expect(await plan(patients[1])).toMatchObject({
    status: 409,
    message: expect.stringContaining('is booked from 09:00 AM until'),
  });
});

test('whoever waits for a new day is still among what is to come when the old one has passed', async () => {
  const { facilityId, token } = await world.signIn('admin');
  // Both rows start 20 days ago and differ in status alone, so that status decides which of them
  // is listed.
  const row = { facilityId, patientId: patients[0], scheduledStart: inDays(-20), nursingStaff: [] };
  await world.put('ehr', 'theatre-bookings', [
    { ...row, _id: 'waits', status: 'postponed' },
    { ...row, _id: 'done', status: 'completed' },
  ]);
  const listed = async (from: number, to: number) => {
    const period = { fromDate: inDays(from).slice(0, 10), toDate: inDays(to).slice(0, 10) };
    const query = new URLSearchParams({ ...period, patientId: patients[0]! });
    // Fetched directly, since `post` always sends a body and a GET request may not have one.
    const response = await fetch(`${world.settings.apiBaseUrl}${at.searchBookings[1]}?${query}`, {
      headers: { authorization: `Bearer ${token}` },
    });
    const { data } = (await response.json()) as { data: { _id: string }[] };
    return data.map(({ _id }) => _id);
  };
  // The postponed booking shows up in a period that begins today, despite its old start. The past
  // period from 5 to 3 days ago stays empty, so it isn't simply added to every search.
  expect([await listed(0, 30), await listed(-5, -3)]).toEqual([['waits'], []]);
});

test('an operation that nobody has completed keeps no patient from the next emergency', async () => {
  const [patientId = ''] = patients;
  const slot = () => post(at.emergencyBook[1], { patientId, procedureNameSnapshot: 'Laparotomy' });
  // In the morning every theatre may be taken.
  const running = (await world.records('ehr', 'theatre-bookings')).filter(
    ({ status }) => status === 'in_progress',
  );
  await world.put(
    'ehr',
    'theatre-bookings',
    running.map(each => ({ ...each, status: 'completed' })),
  );
  await slot();
  const [booking] = (await world.records('ehr', 'theatre-bookings')).filter(
    each => each.patientId === patientId,
  );
  const began = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  // Keeps the id of the booking, so the two writes below set the same operation running from
  // different hours and add no second one.
  const run = { ...booking, status: 'in_progress', durationMinutes: 60 };
  await world.put('ehr', 'theatre-bookings', [{ ...run, actualStartTime: began(1) }]);
  expect(await slot()).toMatchObject({ status: 409, code: 'PATIENT_TAKEN' });
  // For an operation planned for 60 minutes, one hour since its start still holds the patient and
  // three hours no longer do. The limit lies between them.
  await world.put('ehr', 'theatre-bookings', [{ ...run, actualStartTime: began(3) }]);
  const again = await slot();
  expect(again.status).toBeLessThan(300);
  const { booking: next } = again.data as unknown as { booking: { _id: string } };
  const status = at.updateBookingStatus[1].replace(':id', next._id);
  // The old operation is still `in_progress` in the records, so beginning the new one shows that
  // it doesn't block this step either.
  const started = await post(status, { status: 'in_progress' }, 'PATCH');
  expect(started.status).toBeLessThan(300);
});

test('who has to wait for emergencies hears when the theatre is free again, with the time for cleaning', async () => {
  const [theatre] = await world.records('ehr', 'operating-theatres');
  // A theatre of its own keeps the sample bookings out of the reckoning, and its 30 minutes of
  // cleaning are fixed here because the times below depend on them.
  await world.put('ehr', 'operating-theatres', [{ ...theatre!, _id: 'own', id: 'own', bufferMinutes: 30 }]);
  const { user, facilityId } = await world.signIn('doctor');
  const same = { theatreId: 'own', facilityId, procedureNameSnapshot: 'Hernia repair', nursingStaff: [] };
  const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
  const booked = (_id: string, at: number, minutes: number, durationMinutes: number, more: object) => ({
    ...same,
    _id,
    patientId: patients[at],
    durationMinutes,
    scheduledStart: inMinutes(minutes),
    ...more,
  });
  const emergency = { status: 'confirmed', isEmergency: true };
  // In minutes from now, the first emergency takes 60 to 120, the planned operation 90 to 240 and
  // the second emergency 260 to 320. The planned one needs the theatre until 270 with cleaning, so
  // both emergencies are in its way.
  await world.put('ehr', 'theatre-bookings', [
    booked('first', 0, 60, 60, emergency),
    // Between it and the planned one there is no time for cleaning.
    booked('second', 1, 260, 60, emergency),
    booked('planned', 2, 90, 150, { status: 'scheduled', surgeonId: user.id }),
  ]);
  // Picks the notices to this doctor, who is the surgeon of the planned operation, and ignores
  // those about other matters.
  const told = async () =>
    (await world.records('ehr', 'notifications')).flatMap(each =>
      each.recipientUserId === user.id && String(each.title).startsWith('The emergency') ? each.title : [],
    );
  const change = { status: 'cancelled', cancelledReason: 'Better' };
  await post(at.updateBookingStatus[1].replace(':id', 'first'), change, 'PATCH');
  // Cancelling the first emergency is not enough: the second still begins 10 minutes before
  // cleaning would be done, so telling the surgeon now would be premature.
  expect(await told()).toEqual([]);
  // Three days on, the second emergency is clear of the planned operation, and the surgeon hears
  // of it just once.
  const later = { scheduledStart: inMinutes(3 * 1_440), durationMinutes: 60 };
  const moved = await post(at.rescheduleBooking[1].replace(':id', 'second'), later, 'PATCH');
  expect(moved.status).toBe(200);
  expect(await told()).toEqual(['The emergency was moved']);
});
