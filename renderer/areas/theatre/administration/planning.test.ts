/*
 * Puts the theatre area's plain rule functions to the test without drawing a screen. Raw records
 * become bookings through one helper, and forms are built by spreading an empty form first, then a
 * shared planned case, then the fields a test is about, so the later ones win. Today, the zone and
 * the present moment are handed in wherever the expected result turns on them, which keeps the
 * outcome apart from the day and the computer it runs on.
 */
import { expect, test } from 'vitest';
import { bookingBody, checkBooking, emptyBooking } from '../bookings/bookingFormRules';
import { awaitsDoctor, isInvolved, teamLines } from '../bookings/bookingRules';
import { checkNewTime } from '../case/rescheduleRules';
import { casesOfDay, heldInPlace } from '../preparation/preparationRules';
import { theatreBookingOf } from '../services/theatreBooking';
import { theatreOf, utilizationOf } from '../services/theatreRecords';
import { startText } from '../shared/caseRules';
import { withYou } from '../shared/surgeons';
import { belongsTo, windowOf } from './bookingWindows';
import { filterOf, formatRequestRequirements, requestsIn } from './requestRules';
import { caseBody, checkCase, emptyCase } from './scheduleRules';
import { checkTheatre, formOf, theatreBody } from './theatreFormRules';
import { percentOf, planText, timeUsed } from './utilizationRules';

/**
 * Raw records pass through theatreBookingOf, so a test writes only the fields it is about and the
 * rules still get a TheatreBooking.
 */
const bookings = (...list: Record<string, unknown>[]) => list.map(theatreBookingOf);
/**
 * Ids of one letter are joined into a word, so that a whole order is compared at once: 'dcba'
 * means d, then c, b and a.
 */
const idsOf = (list: readonly { _id: string }[]) => list.map(each => each._id).join('');
const patient = { _id: 'p', fullName: 'Mere Tavita' };
/**
 * The procedure has a blank at each end, which shows that caseBody trims it to 'Hernia, left'.
 */
const planned = { patient, theatreId: 't', procedure: ' Hernia, left ', date: '2026-03-05', time: '09:00' };

test('a major case needs a bed, which is let go again when the case is no longer major', () => {
  const place = { wardId: 'w', wardType: 'icu', bedId: 'b' };
  const major = { ...emptyCase(planned.date), ...planned, isMajorCase: true };
  // The keys come in the order in which checkCase spreads its checks, and the array is compared in
  // order: moving a check there fails here.
  expect(Object.keys(checkCase(emptyCase(planned.date), planned.date))).toEqual([
    'theatreId',
    'patient',
    'procedure',
    'time',
  ]);
  // The planned date is also today's, so the missing bed is the one problem left.
  expect(Object.keys(checkCase(major, planned.date))).toEqual(['place']);
  expect(checkCase({ ...major, place }, planned.date)).toEqual({});
  // Today is now one day after the planned date, which makes it a past day.
  expect(Object.keys(checkCase({ ...major, place }, '2026-03-06'))).toEqual(['date']);
  expect(caseBody({ ...major, place })).toMatchObject({
    plannedPostOpBedId: 'b',
    patientId: 'p',
    procedureNameSnapshot: 'Hernia, left',
  });
  // The place is still filled in and only the mark is gone, so the body has to drop the bed by
  // itself.
  expect(caseBody({ ...major, place, isMajorCase: false })).not.toHaveProperty('plannedPostOpBedId');
});

test('an operation is planned and shown by the hospital’s clock, whatever the computer is set to', () => {
  const zone = 'Pacific/Marquesas'; // Half an hour beside all others.
  // That zone is nine and a half hours behind UTC: 09:00 there is 18:30 UTC on the same day.
  const scheduledStart = '2026-03-05T18:30:00.000Z';
  expect(caseBody({ ...emptyCase(planned.date), ...planned }, zone)).toMatchObject({ scheduledStart });
  expect(bookingBody({ ...emptyBooking(), ...planned }, {}, zone)).toMatchObject({ scheduledStart });
  // The way back from the sent moment to the planned hour. The blank before AM is a no-break
  // space, so an ordinary one would not match.
  expect(startText(scheduledStart, zone)).toBe('Thu, 05/03/2026 · 09:00\u00a0AM');
  const again = { ...planned, duration: 60 };
  // The third argument is the present moment: a start at this very instant is still accepted, one
  // that lies two minutes (120,000 ms) back is not.
  expect(checkNewTime(again, zone, Date.parse(scheduledStart))).toEqual({});
  expect(checkNewTime(again, zone, Date.parse(scheduledStart) + 120_000)).toHaveProperty('time');
});

test('a surgeon whose name has its title already is not called doctor twice', () => {
  // The list of surgeons is empty, so the only group is the one withYou adds. 'Dr Alice' comes out
  // as 'Dr. Alice', with one title.
  const [you] = withYou([], { _id: 'u', name: 'Dr Alice Namaliu' });
  expect(you?.items).toEqual([{ value: 'u', label: 'Dr. Alice Namaliu' }]);
});

test('nobody who has died is booked, whichever form asks', () => {
  // A patient is chosen here, so the problem comes from the death and not from an empty field.
  const dead = { ...planned, patient: { ...patient, isDeceased: true } };
  expect(checkCase({ ...emptyCase(planned.date), ...dead }, planned.date)).toEqual({
    patient: 'This patient has died.',
  });
  expect(checkBooking({ ...emptyBooking(), ...dead }, planned.date)).toHaveProperty('patient');
});

test('a request says who asks and only what is needed', () => {
  // Without "as const" the 2 would widen to number and no longer be the literal type 2.
  const form = { ...emptyBooking(), ...planned, bloodUnits: 2 as const, team: ' ' };
  expect(checkBooking(form, planned.date)).toEqual({});
  expect(checkBooking(form, '2026-03-06')).toHaveProperty('date');
  // An emptied duration is refused in a request, whereas caseBody turns it into 60 minutes.
  expect(checkBooking({ ...form, duration: '' }, planned.date)).toHaveProperty('duration');
  const body = bookingBody(form, { _id: 'u', name: 'Dr Alice Namaliu' });
  expect(body).toMatchObject({ surgeonId: 'u', requirements: { bloodUnits: 2 } });
  // Lines without text are left out, so two remain. A count above one gets its plural, and the
  // note follows the dash.
  expect(formatRequestRequirements({ bloodUnits: 2, team: { scrub: 2, note: 'one trained' } })).toEqual([
    ['Blood', '2 units'],
    ['Staff needed', '2 scrub nurses — one trained'],
  ]);
});

test('a theatre costs nothing only where somebody has said so', () => {
  const known = theatreOf({ name: 'OT 1', hourlyRate: 200 });
  // A new form lacks only its name: 480 minutes and a buffer of 30 pass, and an empty rate counts
  // as 0 in the check.
  expect(checkTheatre(formOf())).toEqual({ name: expect.any(String) });
  // No available minutes at all are refused, and so is an emptied buffer, although a buffer of 0
  // would pass.
  expect(checkTheatre({ ...formOf(known), dailyAvailableMinutes: 0, bufferMinutes: '' })).toEqual({
    dailyAvailableMinutes: expect.any(String),
    bufferMinutes: expect.any(String),
  });
  // Three cases of the rate: 200 is kept with its currency, an emptied 200 is sent as 0, and a
  // rate that never was leaves no key at all.
  expect(theatreBody(formOf(known), 'PGK', known)).toMatchObject({ hourlyRate: 200, currency: 'PGK' });
  expect(theatreBody({ ...formOf(known), hourlyRate: '' }, 'PGK', known)).toMatchObject({ hourlyRate: 0 });
  expect(theatreBody({ ...formOf(), name: 'OT' }, 'PGK')).not.toHaveProperty('hourlyRate');
});

test('the day begins with what runs, and a case stays under the hand that ticks it', () => {
  const day = casesOfDay(
    bookings(
      { _id: 'a', status: 'completed', scheduledStart: '2026-03-05T07:00' },
      { _id: 'b', status: 'scheduled', scheduledStart: '2026-03-05T12:00' },
      { _id: 'c', status: 'scheduled', scheduledStart: '2026-03-05T10:00' },
      { _id: 'd', status: 'In progress', scheduledStart: '2026-03-05T09:00' },
      { _id: 'e', status: 'cancelled' },
    ),
  );
  // The running case d leads, then the scheduled ones by hour (c at 10:00, b at 12:00), then the
  // completed a. The cancelled e is left out.
  expect(idsOf(day)).toBe('dcba');
  // Case b is held at index 0 and the others keep their order around it. An id that is not in the
  // list changes nothing.
  expect(idsOf(heldInPlace(day, { id: 'b', at: 0 }))).toBe('bdca');
  expect(idsOf(heldInPlace(day, { id: 'gone', at: 0 }))).toBe('dcba');
});

test('requests stand apart from what is booked', () => {
  const list = bookings(
    { _id: 'a', status: 'requested', requestedAt: '2026-03-01' },
    { _id: 'b', status: 'scheduled', requestedAt: '2026-03-02' },
    { _id: 'c', status: 'scheduled' },
    { _id: 'd', status: 'cancelled', requestedBy: 'u', cancellationSource: 'patient' },
    { _id: 'f', status: 'requested', requestedAt: '2026-03-03' },
  );
  // The first row is added a second time, to show that requestsIn gives it back once.
  const shown = (id: Parameters<typeof filterOf>[0]) => idsOf(requestsIn(filterOf(id), [...list, list[0]!]));
  // Request f is newer than a. Case c was booked directly, so it is not under approved, and d was
  // called off by the patient, so it is not under declined.
  expect([shown('pending'), shown('approved'), shown('declined')]).toEqual(['fa', 'b', '']);
  // With no view given, only the requests a and f fall out.
  expect(idsOf(list.filter(belongsTo()))).toBe('bcd');
  const [later, over] = bookings(
    { status: 'confirmed', scheduledStart: '2026-03-05T15:00' },
    { status: 'completed', scheduledStart: '2026-03-05T15:00' },
  );
  // At noon the confirmed case of 15:00 is still to come. The completed one has the same hour but
  // is history already, since its status decides.
  const noon = Date.parse('2026-03-05T12:00');
  expect([later, over].map(row => belongsTo('history', noon)(row!))).toEqual([false, true]);
  expect([later, over].map(row => belongsTo('upcoming', noon)(row!))).toEqual([true, false]);
  // Thirty days on: one to 28 February, then 29 into March.
  expect(windowOf('upcoming', '2026-02-27')).toEqual({ from: '2026-02-27', to: '2026-03-29' });
});

test('a team is read leads first, and nobody without an account belongs to every case', () => {
  const [full, older] = bookings(
    {
      team: [
        { role: 'nurse', name: 'B' },
        { role: 'nurse', name: 'A', isLead: true },
        { role: 'new', name: 'C' },
      ],
    },
    { anesthetistName: 'Ruth Temu', nursingStaff: ['Ana'], assistingSurgeons: [{ id: 'u' }] },
  );
  // The last letter of each line is the name. A stands before B as the lead, though B was written
  // first.
  expect(teamLines(full!).map(line => line.slice(-1))).toEqual(['C', 'A', 'B']);
  // A record without a team list is read from its separate fields, and an assistant known only by
  // id leaves the name blank.
  expect(teamLines(older!)).toEqual(['Anaesthetic: Ruth Temu', 'Nurse: Ana', 'Assistant: ']);
  // An empty user id must match nobody, even where a record names people without ids.
  expect([isInvolved(older!, 'u'), isInvolved(older!, '')]).toEqual([true, false]);
});

test('an emergency without surgeon or anaesthetist is open to whoever comes, and another list is not', () => {
  const rows = bookings(
    { isEmergency: true, status: 'confirmed' },
    { isEmergency: true, status: 'in_progress', surgeonName: 'Ada Low' },
    { isEmergency: true, status: 'confirmed', surgeonName: 'Ada Low', anesthetistName: 'Ruth Temu' },
    { status: 'scheduled', surgeonName: 'Ada Low' },
    { status: 'requested' },
  );
  // The second case has a surgeon but no anaesthetist, so it still waits for a doctor while it
  // runs. The last two are no emergencies.
  expect(rows.map(awaitsDoctor)).toEqual([true, true, false, false, false]);
});

test('figures of use come from the server, or from the minutes', () => {
  const minutes = { theatreId: 't', bookedMinutes: 300, availableMinutes: 480 };
  const summary = utilizationOf({ perTheatre: [minutes, { ...minutes, bookedMinutes: 600 }] });
  // Booked are 300 + 600 = 900 of 960 minutes, which is 93.75 and rounds to 93.8.
  expect(timeUsed(summary)).toMatchObject({ booked: 900, available: 960, idle: 60, percent: 93.8 });
  // With no available time the share is unknown, so percent stays undefined, while the width of
  // the bar needs a number and gets 0.
  expect(timeUsed(utilizationOf({}))).toMatchObject({ percent: undefined, bookedPercent: 0 });
  // 300 of 480 is 62.5 and rounds to 63. 600 of 480 gives 125: overbooking is not cut off at 100.
  expect(summary.perTheatre.map(percentOf)).toEqual([63, 125]);
  expect([12, 0, -3].map(planText)).toEqual([
    ...['Avg case runs 12 min over plan', 'Avg case runs on plan', 'Avg case runs 3 min under plan'],
  ]);
});
