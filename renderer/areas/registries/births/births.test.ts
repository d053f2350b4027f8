/*
 * Checks the rules for births and newborns, first as plain functions on small records and then as
 * whole flows against a test server. The flows open a world, sign somebody in, open a page for
 * that session, put records into the server's store and call the real services. Failures are
 * switched on with world.fail and lifted with world.heal, and a forced pass of the sync queue then
 * sends what was waiting. Each flow ends by closing the page, clearing the device and closing the
 * world, since the same identifiers return in other tests.
 */
import { expect, test, vi } from 'vitest';
import { nicuAdmissionOf } from '#areas/inpatient/services/nicuAdmission';
import { babyMark } from '#core/display/babies';
import { addDays, today, toIsoDay } from '#core/kit/dates';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';
import { birthOf } from '../services/birth';
import { canActOnBirthRecord } from '../services/birthRights';
import { dayInUnit, fitsNicuFilter, newbornState } from './newborns/newbornRules';
import { conditionOf, fitsFilters, needsReassessment } from './register/registerRules';

// Each row gives the fields of a stay, the text expected and the level, undefined where nothing
// has been judged. The rows also fix what outranks what: a five-minute score of 8 counts over a
// one-minute score of 3, a set status of warning over a score of 9, and critical results or vitals
// over a severity of stable.
test.each([
  [{ severity: 'CRITICAL', status: 'active' }, 'Critical', 'critical'],
  [{ status: 'active', nicuStatus: 'warning', apgarScore5: 9 }, 'Warning', 'warning'],
  [{ status: 'active', apgarScore1: 3, apgarScore5: 8 }, 'Stable at birth', 'stable'],
  [{ status: 'active' }, 'Not judged yet', undefined],
  [
    { apgarScore5: 9, patient: { condition: 'critical', conditionAt: '2026-03-05T04:00:00Z' } },
    'Critical',
    'critical',
  ],
  // Nobody has set it: servers begin with "stable".
  [{ apgarScore5: 5, patient: { condition: 'stable' } }, 'Warning at birth', 'warning'],
  [{ severity: 'stable', criticalResults: ['Glucose 1.4 mmol/L'] }, 'Critical result', 'critical'],
  [
    {
      status: 'active',
      apgarScore5: 9,
      latestVitals: { heartRateBpm: 190, recordedAt: '2026-03-05T04:00:00Z' },
    },
    'Critical values',
    'critical',
  ],
  [
    {
      severity: 'stable',
      latestVitals: { oxygenSaturationPercent: 62, recordedAt: '2026-03-05T04:00:00Z' },
    },
    'Critical values',
    'critical',
  ],
])('a baby in the unit with %o reads "%s"', (fields, text, level) => {
  const stay = nicuAdmissionOf(fields);
  // Without a level the spread adds nothing, so only the text is compared for a baby that is not
  // judged yet.
  expect(newbornState(stay)).toMatchObject({ text, ...(level && { level }) });
  // The filter has to agree with the level, and a baby without any judgement must not pass as
  // stable.
  expect(fitsNicuFilter(stay, 'stable')).toBe(level === 'stable');
});

test('the first day in the unit lasts 24 hours, and one that is still to come is none', () => {
  const now = Date.parse('2026-03-05T12:00:00Z');
  // Seen from noon on 5 March, these lie 6 hours back, 30 hours back and 18 hours ahead, and the
  // last has no date. 6 hours are within the first 24 and give Day 1, 30 hours give Day 2, and the
  // other two give an empty text.
  const days = ['2026-03-05T06:00:00Z', '2026-03-04T06:00:00Z', '2026-03-06T06:00:00Z', ''];
  expect(days.map(admissionDate => dayInUnit(nicuAdmissionOf({ admissionDate }), now))).toEqual([
    'Day 1',
    'Day 2',
    '',
    '',
  ]);
});

test('the register is narrowed by what the server does not know', () => {
  const birth = (fields: object) => birthOf({ _id: 'b', registrationNumber: 'BR-1', ...fields });
  // The two scores differ on purpose. A limit of 6 must turn this birth away, which holds only if
  // the five-minute score of 7 is compared; the one-minute score of 5 would let it through.
  const low = birth({
    apgarScore1: 5,
    apgarScore5: 7,
    deliveryMode: 'C-Section (Emergency)',
    childGender: 'female',
  });
  const fits = (filters: Parameters<typeof fitsFilters>[1]) => fitsFilters(low, filters);
  expect([6, 7].map(maxApgar => fits({ maxApgar }))).toEqual([false, true]);
  // An emergency section fits both the filter for any caesarean and the one for emergencies, but
  // not the one for assisted births.
  expect(
    ['caesarean_any', 'assisted_any', 'caesarean_emergency'].map(deliveryMode => fits({ deliveryMode })),
  ).toEqual([...[true, false, true]]);
  // A missing value fits no filter: a birth without a score is not found even with the highest
  // limit, nor one without a delivery mode under normal.
  expect(fitsFilters(birth({}), { maxApgar: 10 })).toBe(false);
  expect(fitsFilters(birth({}), { deliveryMode: 'normal' })).toBe(false);
  expect(conditionOf(birth({ nicuAdmission: { id: 'n1' } }))).toBe('nicu');
  // A five-minute score decides before the flag: 6 calls for another look, while 7 does not
  // although the flag is set. The flag counts only where that score is missing. The last two rows
  // share a score of 6 and differ in the date alone: a birth of just now still needs it, one from
  // 1 January no longer does.
  expect(
    [
      { apgarScore5: 6 },
      { apgarScore5: 7, apgarReassessmentRequired: true },
      { apgarReassessmentRequired: true },
      { apgarScore5: 6, dateOfBirth: new Date().toISOString() },
      { apgarScore5: 6, dateOfBirth: '2026-01-01T08:00:00Z' },
    ].map(each => needsReassessment(birth(each))),
  ).toEqual([true, false, true, true, false]);
});

test('a baby is called as its own record calls it by now, and newborns are no mothers', async () => {
  const known = { _id: 'b1', motherName: 'Mere Vuli' };
  const childPatient = { id: 'c1', firstName: 'Ana', lastName: 'Vuli' };
  // The name on the child's patient record comes first. A change still held on this device
  // (_isLocal) goes before it, so Anna replaces Ana, and with no name for the child the mother's
  // is used.
  expect(birthOf({ ...known, childPatient }).name).toBe('Ana Vuli');
  expect(birthOf({ ...known, childPatient, childFirstName: 'Anna', _isLocal: true }).name).toBe('Anna');
  expect(birthOf(known).name).toBe('Baby of Mere Vuli');
  const { mayBeMother } = await import('./registration/birthForm');
  // Only what is known rules somebody out: a girl born today and a man are refused, whereas an
  // empty record may still be a mother.
  expect(
    [
      { gender: 'female', dateOfBirth: toIsoDay(new Date()) },
      { gender: 'Male', dateOfBirth: '1990-01-01' },
      { gender: 'female', dateOfBirth: '1990-01-01' },
      {},
    ].map(mayBeMother),
  ).toEqual([false, false, true, true]);
});

test('a nurse changes only whom her coverage names; without one nobody', () => {
  // The baby belongs to another nurse, so in the two checks with patientIds only the coverage list
  // can give the right to act.
  const baby = { birthId: 'b1', childId: 'c1', nurseId: 'other' };
  // Being the assigned nurse is not enough where no coverage is given.
  expect(canActOnBirthRecord(undefined, 'me', { ...baby, nurseId: 'me' })).toBe(false);
  expect(canActOnBirthRecord({ patientIds: ['c2'] }, 'me', baby)).toBe(false);
  expect(canActOnBirthRecord({ patientIds: ['c1'] }, 'me', baby)).toBe(true);
  // A record without a number is not somebody whose number is missing too.
  expect(canActOnBirthRecord({ patientIds: ['', undefined] }, '', { childId: '', nurseId: '' })).toBe(false);
});

test('a doctor reads what a child was seen for since its birth', async () => {
  const world = await openWorld();
  const { facilityId, ...doctor } = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn({ facilityId, ...doctor });
  const child = '5b1f1a52-0000-4000-a000-000000000001';
  const here = { facilityId, currentFacilityIds: [facilityId] };
  await world.put('ehr', 'patients', [{ _id: child, ...here, chronicConditions: 'Asthma, Epilepsy' }]);
  const visit = { patientId: child, type: 'OPD', status: 'completed', facilityId };
  // Stored with the older visit first, so the order expected below has to come from the summary
  // itself and not from the store.
  await world.put('ehr', 'encounters', [
    { _id: 'v1', ...visit, startedAt: '2026-11-02T08:00:00Z', reasonForVisit: 'Cough', diagnosis: 'Croup' },
    { _id: 'v2', ...visit, startedAt: '2026-12-02T08:00:00Z', reasonForVisit: 'Rash', diagnosis: 'Measles' },
  ]);
  const { loadClinicalSummary } = await import('./record/clinicalSummary');
  // Diagnoses, complaints and visits all run from the newest to the oldest: the December visit for
  // a rash stands before the November one for a cough.
  expect(await loadClinicalSummary(child)).toMatchObject({
    diagnosis: 'Measles, Croup',
    complaints: 'Rash, Cough',
    history: 'Asthma, Epilepsy',
    visits: ['2 Dec 2026: Rash', '2 Nov 2026: Cough'],
  });
  page.close();
  await device.clear();
  await world.close();
});

test('a registration takes the child’s record along at the front desk alone, and only once it is gone', async () => {
  const world = await openWorld();
  const desk = await world.signIn('receptionist');
  const page = await openPage(world.settings);
  page.signIn(desk);
  const { facilityId } = desk;
  const child = '5b1f1a52-0000-4000-a000-000000000001';
  const entry = {
    registrationNumber: 'BR-1',
    recordType: 'birth',
    childPatientId: child,
    facilityId,
    createdAt: '2026',
  };
  await world.put('ehr', 'births', [{ _id: 'b1', ...entry }]);
  await world.put('ehr', 'patients', [
    { _id: child, fullName: 'Ana Vuli', facilityId, currentFacilityIds: [facilityId] },
  ]);
  const { deleteRegistration, deletionText } = await import('./deleteBirth');
  const birth = birthOf({ _id: 'b1', ...entry, childFirstName: 'Ana' });
  // A patient marked inactive counts as gone, so the checks hold whether the record is removed or
  // only switched off.
  const isThere = async () =>
    (await world.records('ehr', 'patients')).some(each => each._id === child && each.isActive !== false);

  // The text shown before deleting depends on the desk, and has to match what deletion will do to
  // the patient record there.
  expect(deletionText('frontdesk', birth)).toContain('patient record goes with it');
  expect(deletionText('doctor', birth)).toContain('record stays');
  // With the server down the deletion must fail outright instead of waiting in the queue. The
  // forced pass after the line is back shows this: a deletion left waiting would be sent then, and
  // the patient or the birth would be missing.
  await world.fail({ mode: 'down' });
  await expect(deleteRegistration('frontdesk', birth, [])).rejects.toThrow();
  await world.heal();
  await page.processSyncQueue({ force: true });
  expect(await isThere()).toBe(true);
  expect(await world.records('ehr', 'births')).toHaveLength(1);

  // Whoever may not send a baby home leaves its record to those who have to free the cot.
  const stay = { _id: 'n1', patientId: child, status: 'active', facilityId, admissionDate: '2026-01-01' };
  // An active stay of the same child blocks the front desk, and the refusal must come before the
  // patient record is touched.
  await world.put('ehr', 'nicu-admissions', [stay]);
  await expect(deleteRegistration('frontdesk', birth, [nicuAdmissionOf(stay)])).rejects.toThrow(
    /still lies in the newborn unit/,
  );
  expect(await isThere()).toBe(true);

  // The stays handed in decide. The one above is still in the server's store, yet with an empty
  // list the deletion goes through and takes both the birth and the patient.
  await deleteRegistration('frontdesk', birth, []);
  expect(await world.records('ehr', 'births')).toHaveLength(0);
  expect(await isThere()).toBe(false);
  page.close();
  await device.clear();
  await world.close();
});

test('the second twin joins the first of a colleague, also where its number was taken at first', async () => {
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const { facilityId } = doctor;
  const motherId = '5b1f1a52-0000-4000-a000-000000000001';
  const born = new Date(Date.now() - 3 * 3_600_000);
  await world.put('ehr', 'patients', [
    { _id: motherId, fullName: 'Mere Vuli', lastName: 'Vuli', facilityId },
  ]);
  // The colleague's twin already has a group, theirs, while the registration below brings its own,
  // ours. The result shows which of them wins.
  await world.put('ehr', 'births', [
    {
      _id: 'b1',
      motherId,
      facilityId,
      recordType: 'birth',
      registrationNumber: 'BR-1',
      isMultipleBirth: true,
      birthOrderInSet: 1,
      multipleDeliveryGroupId: 'theirs',
      dateOfBirth: born.toISOString(),
      createdAt: born.toISOString(),
    },
  ]);
  const { createBirthFormDefaults } = await import('./registration/birthForm');
  const { registerBaby } = await import('./registration/registerBirth');
  // The time is cut from the local clock text, so 14:05:09 becomes 14:05. Day and time are both
  // taken from born, to match the first twin's time of birth.
  const form = {
    ...createBirthFormDefaults(),
    babies: 2,
    outcome: 'live_birth',
    sex: 'male',
    deliveryMode: 'normal',
    birthDate: toIsoDay(born),
    birthTime: born.toTimeString().slice(0, 5),
  };
  const clash = { message: 'duplicate key: registrationNumber' };
  // Fails once only: the first attempt is told that its registration number is taken, and the next
  // one can succeed.
  await world.fail({ mode: 'status', status: 409, path: '/registry/births', body: clash, times: 1 });
  const registered = await registerBaby(form, {
    desk: 'doctor',
    motherId,
    motherName: 'Mere Vuli',
    userId: doctor.user.id,
    order: 2,
    groupId: 'ours',
    joinsOthers: true,
  });
  // The second twin takes over the group that already exists, and waits is false because the birth
  // has reached the server despite the first refusal.
  expect(registered).toMatchObject({ groupId: 'theirs', waits: false });
  expect(await world.records('ehr', 'births')).toMatchObject([
    { birthOrderInSet: 1 },
    { birthOrderInSet: 2, multipleDeliveryGroupId: 'theirs' },
  ]);

  // One that somebody has taken for the only one is one of them, too.
  const alone = '5b1f1a52-0000-4000-a000-000000000002';
  await world.put('ehr', 'patients', [
    { _id: alone, fullName: 'Ana Kila', lastName: 'Kila', firstName: 'Ana', facilityId },
  ]);
  const first = { ...form, babies: 1, sex: 'female' };
  const ofAna = { desk: 'doctor' as const, motherId: alone, motherName: 'Ana Kila', userId: doctor.user.id };
  // Registered as an only child, in a group called first; the twin that follows has to bring this
  // record into a common group.
  await registerBaby(first, { ...ofAna, order: 1, groupId: 'first' });
  // The same birth again, with order 1 and without joinsOthers, is refused, so a repeated entry
  // cannot make a second child.
  await expect(registerBaby(first, { ...ofAna, order: 1, groupId: 'again' })).rejects.toThrow(/Begin here/);
  await registerBaby(form, { ...ofAna, order: 2, groupId: 'ours', joinsOthers: true });
  const twins = (await world.records('ehr', 'births')).filter(each => each.motherId === alone);
  // The earlier record has moved from first to ours. Both twins must share one group, or they
  // would not be recognised as belonging together.
  expect(twins.map(each => each.multipleDeliveryGroupId)).toEqual(['ours', 'ours']);
  const babies = (await world.records('ehr', 'patients')).filter(each => each.linkedMotherId === alone);
  expect(babies.map(babyMark)).toEqual([
    expect.stringContaining('1st twin'),
    expect.stringContaining('2nd twin'),
  ]);

  // Nobody knows then whether a colleague has registered it.
  const { Toast } = await import('#ui/feedback/Toast');
  // Replaces the warning with a stub, so that the call can be checked without a message being
  // shown.
  const warned = vi.spyOn(Toast, 'warning').mockReturnValue(undefined as never);
  const third = { ...form, babies: 3, birthTime: '00:01' };
  // Only reading fails here. The look-up for siblings gets a 500, while the registration itself
  // can still be sent and must not be held up; the user is warned instead.
  await world.fail({ mode: 'status', status: 500, method: 'GET', path: '/registry' });
  await registerBaby(third, { ...ofAna, order: 3, groupId: 'ours', joinsOthers: true });
  expect(warned).toHaveBeenCalledWith(expect.stringContaining('could not be looked up'), expect.anything());
  warned.mockRestore();
  page.close();
  await device.clear();
  await world.close();
});

test('a birth registered late asks about a child who was treated here before, and about nobody else', async () => {
  // Every question is answered with no. A result of false below therefore means that somebody was
  // asked, and true that no question was needed. doMock is not hoisted, so it has to stand before
  // the imports that lead to the dialog.
  vi.doMock('#ui/dialogs/usePrompt', () => ({ askPerson: async () => false }));
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const { createBirthFormDefaults } = await import('./registration/birthForm');
  const { isNewHere } = await import('./registration/registerBirth');
  const birthDate = addDays(today(), -200);
  const late = {
    ...createBirthFormDefaults(),
    firstName: 'Mere',
    sex: 'female',
    birthDate,
    birthTime: '08:00',
  };
  // Puts one known patient with the given birth date under the same identifier p1 each time, so
  // that each call is judged against that patient alone.
  const isNewBeside = async (dateOfBirth: string, form = late) => {
    const known = { firstName: 'Mere', lastName: 'Vuli', gender: 'female', facilityId: doctor.facilityId };
    await world.put('ehr', 'patients', [
      { _id: 'p1', ...known, dateOfBirth: `${dateOfBirth}T00:00:00.000Z` },
    ]);
    return isNewHere({ ...form, outcome: 'live_birth' }, { id: 'mother', lastName: 'Vuli' });
  };
  // The same name and the same day of birth lead to the question. A namesake born in 1990 does
  // not, and neither does another first name on the same day.
  expect(await isNewBeside(birthDate)).toBe(false);
  expect(await isNewBeside('1990-03-05')).toBe(true);
  expect(await isNewBeside(birthDate, { ...late, firstName: 'Ana' })).toBe(true);
  // Nobody has named the child so far, and its twin stands in the register.
  const nameless = { ...late, firstName: '' };
  // Without a first name, the surname, sex and day of birth are enough to ask.
  expect(await isNewBeside(birthDate, nameless)).toBe(false);
  const twin = { _id: 'b1', recordType: 'birth', motherId: 'mother', facilityId: doctor.facilityId };
  const dateOfBirth = new Date(`${birthDate}T08:00`).toISOString();
  // Once p1 is registered as another child of the same mother, the likeness is explained by the
  // twin, and nobody is asked.
  await world.put('ehr', 'births', [{ ...twin, dateOfBirth, childPatientId: 'p1' }]);
  expect(await isNewBeside(birthDate, nameless)).toBe(true);
  page.close();
  await device.clear();
  await world.close();
  // Gives later imports the real dialog back.
  vi.doUnmock('#ui/dialogs/usePrompt');
});

test('a baby admitted with a registration that waits here stands in the newborn unit, until the server has it', async () => {
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const { facilityId } = doctor;
  const motherId = '5b1f1a52-0000-4000-a000-000000000001';
  await world.put('ehr', 'patients', [{ _id: motherId, fullName: 'Mere Vuli', facilityId }]);
  const { registryService } = await import('../services/registryService');
  const { isUnsentStay, waitingAdmissions } = await import('../services/unsentStays');
  await world.fail({ mode: 'down' });
  const born = new Date(Date.now() - 3_600_000).toISOString();
  // The mother's name is given as a local field beside the data of the birth. It is what lets the
  // waiting baby be called Baby of Mere Vuli while no server can be asked.
  await registryService.createBirth(
    { motherId, dateOfBirth: born, nicuAdmission: { admissionReason: 'jaundice' } },
    { localOnlyFields: { motherName: 'Mere Vuli' } },
  );
  const waiting = await waitingAdmissions();
  expect(waiting).toMatchObject([{ patient: { name: 'Baby of Mere Vuli' }, admissionReason: 'jaundice' }]);
  expect(waiting.every(isUnsentStay)).toBe(true);
  await world.heal();
  // Each poll forces another pass of the queue, so the check goes on until the birth is sent and
  // the stay made up on this device is gone.
  const stillWaiting = async () => {
    await page.processSyncQueue({ force: true });
    return waitingAdmissions();
  };
  await expect.poll(stillWaiting).toEqual([]);
  page.close();
  await device.clear();
  await world.close();
});

test('a blood group that was entered as the line broke is there once the birth has arrived', async () => {
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const motherId = '5b1f1a52-0000-4000-a000-000000000001';
  await world.put('ehr', 'patients', [
    { _id: motherId, fullName: 'Mere Vuli', facilityId: doctor.facilityId },
  ]);
  const { createBirthFormDefaults } = await import('./registration/birthForm');
  const { registerBaby } = await import('./registration/registerBirth');
  const born = new Date(Date.now() - 3_600_000);
  // The line is dead before the registration begins, so the birth and the child's blood group both
  // have to wait on this device.
  await world.fail({ mode: 'down' });
  const registered = await registerBaby(
    {
      ...createBirthFormDefaults(),
      babies: 1,
      outcome: 'live_birth',
      sex: 'female',
      deliveryMode: 'normal',
      bloodGroup: 'O-',
      birthDate: toIsoDay(born),
      birthTime: born.toTimeString().slice(0, 5),
    },
    {
      desk: 'doctor',
      motherId,
      motherName: 'Mere Vuli',
      userId: doctor.user.id,
      order: 1,
      groupId: 'own',
    },
  );
  expect(registered.waits).toBe(true);
  await world.heal();
  // The child is looked up through its mother, as the test does not know the identifier that the
  // server gives the child.
  const groupOfChild = async () => {
    await page.processSyncQueue({ force: true });
    const patients = await world.records('ehr', 'patients');
    return patients.find(each => each.linkedMotherId === motherId)?.bloodGroup;
  };
  // A pass may have begun while the line was still dead.
  await expect.poll(groupOfChild).toBe('O-');
  // The list must hold exactly one request with a body, so the birth is sent once, and that body
  // must be free of the temporary identifier.
  const sent = (await world.requests('ehr')).filter(each => each.path === '/registry/births' && each.body);
  // No server knows the name that the child has on this device.
  expect(sent.map(({ body }) => JSON.stringify(body))).toEqual([expect.not.stringContaining('TEMP-')]);
  page.close();
  await device.clear();
  await world.close();
});

test('a baby comes into the newborn unit with the weight that a colleague has corrected meanwhile', async () => {
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const { facilityId } = doctor;
  const child = '5b1f1a52-0000-4000-a000-000000000001';
  const born = new Date(Date.now() - 3 * 3_600_000).toISOString();
  await world.put('ehr', 'patients', [{ _id: child, fullName: 'Ben Korua', facilityId, dateOfBirth: born }]);
  // This is the birth as the screen has read it, with 1530 grams. The server gets the same record
  // with 1350, as if somebody had corrected two swapped digits since.
  const entry = {
    _id: 'b1',
    recordType: 'birth',
    registrationNumber: 'BR-1',
    facilityId,
    childPatientId: child,
    dateOfBirth: born,
    createdAt: born,
    birthWeightGrams: 1530,
    apgarScore1: 4,
  };
  await world.put('ehr', 'births', [{ ...entry, birthWeightGrams: 1350 }]);
  const { formOfBirth } = await import('./registration/birthForm');
  const { changeBirth } = await import('./registration/registerBirth');
  const birth = birthOf(entry);
  const before = formOfBirth(birth);
  // Between before and after only the one-minute score and the admission differ. The weight is
  // unchanged in the form, so its old 1530 must not count as an entry of this user.
  await changeBirth(birth, {
    before,
    after: { ...before, apgar1: 5, admitToNicu: true, nicuAdmissionReason: 'prematurity' },
    delivery: { desk: 'nurse', motherId: '', order: 1, groupId: '', userId: doctor.user.id },
  });
  // The stay joins both sources: 1350 grams from the server's current record and the score of 5
  // from the form, which replaces the 4 stored before.
  expect(await world.records('ehr', 'nicu-admissions')).toMatchObject([
    { patientId: child, admissionWeightGrams: 1350, apgarScore1: 5 },
  ]);
  page.close();
  await device.clear();
  await world.close();
});
