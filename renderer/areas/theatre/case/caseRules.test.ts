/*
 * Checks the rules behind the theatre pages as plain functions, without rendering anything: sides,
 * counts, checklist, completion, doses, recovery, charges, notes and allergies. Most cases build a
 * small literal or fill up a partial record with a function such as `theatreBookingOf`, pass it to
 * a rule and compare the text or request body that comes back. The present moment is passed in
 * wherever a rule takes it, so that those results do not depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { allergyBeside } from '#areas/pharmacy/services/medicineChecks';
import { countsText } from '../report/reportDraft';
import { judgedCounts, MISCOUNTED, openCountTypes } from '../services/surgicalCounts';
import { theatreBookingOf } from '../services/theatreBooking';
import { operativeNoteOf, recoveryObservationOf, type SurgicalCount } from '../services/theatreRecords';
import {
  expectedEnd,
  lateness,
  lateralityOf,
  latestCounts,
  openThings,
  sideQuestion,
  sidesIn,
} from '../shared/caseRules';
import {
  agentsOf,
  clockOfMinutes,
  doseProblem,
  formOf,
  lineProblem,
  NO_AGENT,
  stripOf,
  timeProblem,
} from './anaesthesiaRules';
import { changedLine, chargeTotal, lineTotal, NEW_ITEM } from './chargeRules';
import { itemsOf, mayStart, withKnown } from './checklistRules';
import { checkCompletion, completionBody, NO_COMPLETION } from './completionRules';
import { checkCount, countBody, gapOf, lastCountText, NO_COUNT } from './countRules';
import { hasContent, NO_NOTE, noteBody } from './operativeNotes';
import {
  criticalAtLast,
  lastObserved,
  NO_OBSERVATION,
  observationBody,
  observationProblem,
  vitalsText,
} from './recoveryRules';
import { checkNewTime } from './rescheduleRules';

/**
 * There is no offset in the text, so `Date.parse` reads it as local time.
 */
const at = (time: string) => `2026-03-05T${time}:00`;
const msOf = (time: string) => Date.parse(at(time));
/**
 * `isCorrect` compares only the two numbers of this one count, which lets a test build a count
 * that fits by itself but not with those before it. The cast allows the other fields to be left
 * out.
 */
const count = (countType: string, initial: number, final: number, time: string) =>
  ({
    phase: 'closure',
    countType,
    initialCount: initial,
    addedCount: 0,
    finalCount: final,
    isCorrect: initial === final,
    recordedAt: at(time),
    discrepancy: '',
  }) as unknown as SurgicalCount;

// A single letter counts as a side in "(L)" or "R hip", but not in an abbreviation (R.T.A.), a
// vertebra (L4/5) or a volume (2 L), and "right" does not count inside "Alright". Left and right
// together make bilateral.
test.each([
  ['Hip, RIGHT', 'right'],
  ['Both knees', 'bilateral'],
  ['Left hernia, right hydrocele', 'bilateral'],
  ['Hernia repair (L)', 'left'],
  ['Rt knee', 'right'],
  ['B/L hernia repair', 'bilateral'],
  ['R.T.A., debridement', ''],
  ['R hip replacement', 'right'],
  ['Alright appendectomy', ''],
  ['L4/5 discectomy', ''],
  ['Lavage, 2 L saline', ''],
])('the side of an operation is found in its name: %s', (name, side) => {
  expect(lateralityOf(name)).toBe(side);
  // The pieces must join up to the unchanged name, so that a side can be marked in it without
  // losing a character.
  expect(
    sidesIn(name)
      .map(({ text }) => text)
      .join(''),
  ).toBe(name);
});

test('what is written down of an operation does not contradict its side unseen', () => {
  expect(sideQuestion('Hernia repair, left', 'Mesh, right groin')).toMatch(/^This names the RIGHT side/);
  expect(sideQuestion('Knee, L', 'Both menisci')).toMatch(/^This names both sides/);
  // The same side, no side and no text at all contradict nothing.
  for (const text of ['Left groin', 'Mesh', ''])
    expect(sideQuestion('Hernia repair, left', text)).toBeUndefined();
  // Right is part of bilateral, and an operation without a side in its name has nothing to be
  // contradicted.
  expect(sideQuestion('Bilateral hernia repair', 'Right groin')).toBeUndefined();
  expect(sideQuestion('Appendectomy', 'Right iliac fossa')).toBeUndefined();
});

test('a count is newer than those that were seen when it was made, also on a device whose clock is behind', () => {
  // The known count is dated far ahead of this device's clock. The new one is put one millisecond
  // after it, so that it still sorts as the latest.
  const ahead = { ...count('swab', 30, 29, '10:00'), recordedAt: '2999-01-01T00:00:00.000Z' };
  expect(countBody([ahead], NO_COUNT).recordedAt).toBe('2999-01-01T00:00:00.001Z');
});

test('a case is late from five minutes on, and over once its planned time is', () => {
  const booking = theatreBookingOf({ scheduledStart: at('09:00'), durationMinutes: 60, status: 'scheduled' });
  expect(lateness(booking, msOf('09:04'))).toBeUndefined();
  expect(lateness(booking, msOf('10:30'))).toBe('1 h 30 min late');
  const running = {
    ...booking,
    status: 'in_progress',
    actualStartTime: at('09:30'),
    incisionTime: at('09:45'),
  };
  // The 60 minutes run from the incision at 09:45, not from the start at 09:30 or the planned
  // 09:00. At 10:57 the case is therefore 12 minutes over.
  expect(expectedEnd(running)).toBe(msOf('10:45'));
  expect(lateness(running, msOf('10:44'))).toBeUndefined();
  expect(lateness(running, msOf('10:57'))).toBe('12 min over');
  expect(lateness({ ...running, status: 'completed' }, msOf('23:00'))).toBeUndefined();
});

test('a count that does not fit stays open until the same is counted again', () => {
  const counts = [count('swab', 30, 29, '10:00'), count('needle', 4, 4, '10:00')];
  const booking = theatreBookingOf({ status: 'in_progress' });
  // A function, because a count is pushed further down and the open things must be worked out
  // again.
  const open = () => openThings({ booking, counts, checklist: [] }, 'completed');
  // One entry for each type: 29 of 30 swabs leaves one missing, 4 of 4 needles leaves an empty
  // gap.
  expect(latestCounts(counts).map(({ gap }) => gap)).toEqual(['1 missing', '']);
  expect(openCountTypes(counts)).toEqual(['swab']);
  expect(open()[0]).toMatch(/^Swab.*: 1 missing at 10:00 AM$/);
  counts.push(count('swab', 30, 30, '10:05'));
  expect(open().join()).not.toContain('missing');
  // Counts that are undefined could not be loaded; an empty list means that nobody has counted.
  // The two must not read alike.
  expect(openThings({ booking }, 'completed')[0]).toBe('The surgical counts could not be loaded');
  expect(openThings({ booking, checklist: [], counts: [] }, 'completed')[0]).toMatch(/^No swab, needle/);
});

test('a missing swab stays missing, from whatever number somebody counts on', () => {
  // The third count fits by itself, 29 and 29, but it begins from a number that was already one
  // short.
  const counts = [
    count('swab', 30, 30, '10:00'),
    count('swab', 30, 29, '10:20'),
    count('swab', 29, 29, '10:25'),
  ];
  const gaps = () => judgedCounts(counts).map(({ gap }) => gap);
  expect(gaps()).toEqual(['', '1 missing', '1 missing']);
  const again = {
    ...NO_COUNT,
    phase: 'sign_out',
    countType: 'swab',
    initialCount: 29,
    finalCount: 29,
  } as const;
  expect(gapOf(counts, again)).toBe('1 missing');
  // Equal numbers do not make the count correct while an earlier gap is open, and the empty
  // discrepancy shows that no reason was given.
  expect(countBody(counts, again)).toMatchObject({ isCorrect: false, discrepancy: '' });
  expect(lastCountText(counts, again)).toMatchObject({ differs: '1 fewer than there were' });
  // With one added and 30 at the end the count is back at the 30 of the beginning, so the gap
  // closes.
  expect(gapOf(counts, { ...again, addedCount: 1, finalCount: 30 })).toBe('');

  // Somebody had typed 30 for 29, and says so.
  const said = countBody(
    counts,
    { ...again, wasMiscounted: true, discrepancy: 'one pack was short' },
    at('10:30'),
  );
  // A declared miscount makes the count correct, but the marker and the typed reason stay in the
  // discrepancy, where a reader can find them.
  expect(said).toMatchObject({ isCorrect: true, discrepancy: `${MISCOUNTED}: one pack was short` });
  // `said` is spread last, so that its judgement and reason replace those of the plain count.
  counts.push({ ...count('swab', 29, 29, '10:30'), ...said } as SurgicalCount);
  expect(latestCounts(counts)[0]!.gap).toBe('');
  expect(countsText(counts)).toMatch(/^Discrepancy — .* — resolved/);
  // Without the last count nobody has explained the gap, and the report must say that it is not
  // resolved.
  expect(countsText(counts.slice(0, 3))).toMatch(/NOT RESOLVED: Swab: 1 missing/);
});

test('a count says what fits, and is never half empty', () => {
  const form = {
    ...NO_COUNT,
    phase: 'time_out',
    countType: 'swab',
    initialCount: 30,
    finalCount: 29,
  } as const;
  // The added number is not asked for, only these four, and the errors come in this order.
  expect(Object.keys(checkCount(NO_COUNT))).toEqual(['phase', 'countType', 'initialCount', 'finalCount']);
  // 29 of 30 is no mistake in the form: it can be saved, and is then recorded as incorrect.
  expect(checkCount(form)).toEqual({});
  expect(countBody([], { ...form, discrepancy: ' under the drape ' }, at('10:00'))).toMatchObject({
    isCorrect: false,
    discrepancy: 'under the drape',
    recordedAt: at('10:00'),
  });
  // 30 and 5 added make the 35 that were found, so the body has no discrepancy at all, not even an
  // empty one.
  expect(countBody([], { ...form, addedCount: 5, finalCount: 35 })).not.toHaveProperty('discrepancy');
  expect(lastCountText([], form)).toBeUndefined();
});

test('the phases of the checklist follow each other, with the list of the server where it has one', () => {
  // Only `completedAt` tells a finished phase from one that merely has items. `as never` lets
  // these partial objects pass as checklist entries.
  const done = { phase: 'sign_in', completedAt: at('09:00'), items: [] } as never;
  const own = {
    phase: 'time_out',
    completedAt: '',
    items: [{ key: 'a', label: 'A', checked: true }],
  } as never;
  expect(mayStart([], 'sign_in', 'scheduled')).toBe(true);
  // Time out waits for a completed sign in. A completed phase does not start again, and a
  // cancelled operation starts none.
  expect(mayStart([], 'time_out', 'in_progress')).toBe(false);
  expect(mayStart([done], 'time_out', 'in_progress')).toBe(true);
  expect(mayStart([done], 'sign_in', 'in_progress')).toBe(false);
  expect(mayStart([done], 'time_out', 'cancelled')).toBe(false);
  // The server's items are taken over with their ticks cleared, since each point has to be checked
  // anew; without them a built-in list is used.
  expect(itemsOf([own], 'time_out')).toEqual([{ key: 'a', label: 'A', checked: false }]);
  expect(itemsOf([], 'time_out').length).toBeGreaterThan(3);
});

test('an operation ends with a place for the patient, or with their death', () => {
  const place = { wardId: 'w', wardType: 'high_dependency', bedId: 'b' };
  const moved = { outcome: 'successful', where: 'move', place };
  expect(checkCompletion(NO_COMPLETION)).toHaveProperty('outcome');
  expect(checkCompletion({ ...moved, where: '' })).toHaveProperty('where');
  expect(checkCompletion({ ...moved, place: NO_COMPLETION.place })).toHaveProperty('place');
  // After a death on the table neither a destination nor a bed is required.
  expect(checkCompletion({ ...NO_COMPLETION, outcome: 'death_on_table' })).toEqual({});
  expect(completionBody(moved)).toMatchObject({ postOpBedId: 'b', postOpDestination: 'hdu' });
  // `moved` still holds the bed that was chosen; the outcome decides that it is not sent.
  expect(completionBody({ ...moved, outcome: 'death_on_table' })).not.toHaveProperty('postOpBedId');
});

test('an operation is not moved into the past', () => {
  const form = { date: '2026-03-05', time: '09:00', duration: 60 } as const;
  // The form knows only whole minutes, so 59 seconds into the chosen minute is not yet the past;
  // two minutes later is.
  expect(checkNewTime(form, undefined, msOf('09:00') + 59_000)).toEqual({});
  expect(checkNewTime(form, undefined, msOf('09:02'))).toHaveProperty('time');
  // With a present moment of 0 no date here is past, so only the missing field can cause the
  // error. A missing date is reported under `time`.
  expect(checkNewTime({ ...form, date: '' }, undefined, 0)).toHaveProperty('time');
  expect(checkNewTime({ ...form, duration: '' }, undefined, 0)).toHaveProperty('duration');
});

test('a dose has a unit, and what is given after midnight stands after the start', () => {
  // A comma counts as part of a number and the spaces are trimmed in the question. A text with
  // words, or with no digit, is left alone.
  expect(['2.5', ' 2,5 ', '2.5 mg', 'a little', ''].map(doseProblem)).toEqual([
    ...['2.5 what? Add the unit', '2,5 what? Add the unit', undefined, undefined, undefined],
  ]);
  const line = { drug: 'Propofol', dose: '50 mg', route: 'IV', time: '00:20' };
  // A dose or route without an agent is asked about, and a name of spaces is no name. A time alone
  // does not count as something typed.
  expect([line, { ...line, drug: ' ' }, { ...NO_AGENT, time: '00:20' }].map(lineProblem)).toEqual([
    ...[undefined, 'Which agent?', undefined],
  ]);
  const form = { ...formOf(null), agents: [{ ...line, drug: 'propofol ', time: '23:10' }], line };
  const booking = theatreBookingOf({ actualStartTime: at('23:00') });
  const { rows } = stripOf(agentsOf(form), booking);
  // Name and route are compared trimmed and in lower case, so "propofol " and the "Propofol" still
  // being typed share one row.
  expect(rows).toHaveLength(1);
  // Times are placed in the 24 hours from four hours before the start, here from 19:00. 00:20 lies
  // before that on the clock, so it becomes 1460 minutes instead of 20.
  expect(rows[0]!.doses.map(dose => dose.at)).toEqual([23 * 60 + 10, 24 * 60 + 20]);
  expect(clockOfMinutes(24 * 60 + 20)).toBe('12:20 AM');
});

// The patient came at 22:40 and it is 23:08. Allowed are times from 22:25, 15 minutes before
// arrival, to 23:13, five minutes from now. 18:00 is less than six hours before arrival, so the
// arrival is named; 11:10 is further off and gets the present time instead. Once the operation has
// ended, its end is named.
test.each<[string, string, object, string | undefined]>([
  ['in the evening, typed as the morning', '11:10', {}, '11:10 AM? It is 11:08 PM'],
  ['a minute ago', '23:07', {}, undefined],
  ['by a clock a little ahead', '23:10', {}, undefined],
  ['before the patient came', '18:00', {}, '06:00 PM? The patient came at 10:40 PM'],
  ['no time', '', {}, 'When? It is 11:08 PM'],
  ['written down after the operation', '22:50', { actualEndTime: at('23:00') }, undefined],
  ['after the end', '13:00', { actualEndTime: at('23:00') }, '01:00 PM? The operation ended at 11:00 PM'],
])('the time of a dose is asked about: %s', (_, time, more, problem) => {
  const booking = theatreBookingOf({ anaesthesiaStartTime: at('22:40'), ...more });
  const agent = { drug: 'propofol', dose: '30 mg', route: 'IV', time };
  expect(timeProblem(agent, booking, new Date(at('23:08')))).toBe(problem);
});

test('a dose has the hour of the hospital, whatever this computer is set to', () => {
  const zone = 'Pacific/Port_Moresby';
  // At UTC+10 anaesthesia began at 23:40 and now is 00:30 of the next day, so the case crosses
  // midnight in the hospital but not in UTC.
  const booking = theatreBookingOf({ anaesthesiaStartTime: '2026-03-05T13:40:00Z' });
  const now = new Date('2026-03-05T14:30:00Z');
  const doses = ['00:20', '14:20'].map(time => ({ drug: 'propofol', dose: '30 mg', route: 'IV', time }));
  // 14:20 is still to come on the new day and is therefore taken as the day before, more than nine
  // hours before the patient came.
  expect(doses.map(dose => timeProblem(dose, booking, now, { zone }))).toEqual([
    undefined,
    '02:20 PM? It is 12:30 AM',
  ]);
  // Both events lie on one line with the dose, 24:20 between 23:40 and 24:30. The incision has no
  // time and is left out.
  expect(stripOf([doses[0]!], booking, now, zone)).toMatchObject({
    rows: [{ doses: [{ at: 24 * 60 + 20 }] }],
    events: [{ at: 23 * 60 + 40 }, { at: 24 * 60 + 30 }],
  });
});

test('in a record a premedication is no mistake, and an evening that became a morning is', () => {
  const booking = theatreBookingOf({ anaesthesiaStartTime: at('22:40') });
  const problemOf = (time: string) => {
    const agent = { drug: 'midazolam', dose: '7.5 mg', route: 'oral', time };
    // `isKept` moves the limit from 15 minutes to four hours before arrival, here to 18:40: 21:30
    // passes and 11:10 does not.
    return timeProblem(agent, booking, new Date(at('23:08')), { isKept: true });
  };
  expect([problemOf('21:30'), problemOf('11:10')]).toEqual([undefined, '11:10 AM? It is 11:08 PM']);
});

test('an observation holds what somebody looked at, and no impossible value', () => {
  // A pain score of 0 is an answer, not an empty field.
  const seen = { ...NO_OBSERVATION, painScore: 0, vitals: { spO2: '98', temperature: '36,8' } };
  expect(observationProblem(NO_OBSERVATION)).toBe('Please enter what was observed.');
  expect(observationProblem(seen)).toBeUndefined();
  expect(observationProblem({ ...seen, vitals: { spO2: '980' } })).toBe('Please check the marked values.');
  // A score that nobody gave is left out of the body, while a sign that nobody measured goes as an
  // empty text. The decimal comma becomes a point.
  const body = observationBody(seen, at('11:00'));
  expect(body).not.toHaveProperty('aldreteScore');
  expect(body).toMatchObject({
    painScore: 0,
    vitalSigns: { spO2: '98', temperature: '36.8', heartRate: '' },
  });
  expect(vitalsText(recoveryObservationOf(body))).toBe('SpO2 98%, 36.8C');
});

test.each([
  [true, ['HR 150', 'BP 165/100']],
  [false, ['HR 150']],
])(
  'who leaves recovery is judged by the last of each sign and the pregnancy (%s)',
  (isPregnant, critical) => {
    // Each sign is judged by its own latest value: the 80% is replaced by 97%, the pulse and
    // pressure come from different observations, and the empty last one erases nothing. 165/100 is
    // critical only in pregnancy.
    const seen = [{ spO2: 80 }, { heartRate: 150, spO2: 97 }, { systolicBP: 165, diastolicBP: 100 }, {}];
    const observations = seen.map(vitalSigns => recoveryObservationOf({ vitalSigns }));
    expect(criticalAtLast(observations, { isPregnant })).toEqual(critical);
  },
);

test('whoever leaves recovery asleep is not told by numbers alone', () => {
  // The score is 9 each time, so only the level of consciousness can make the difference, and only
  // the latest one counts.
  const seen = (consciousnessLevel: string, minute: string) =>
    recoveryObservationOf({ aldreteScore: 9, consciousnessLevel, recordedAt: at(`11:${minute}`) });
  expect(lastObserved([seen('alert', '00'), seen('pain', '10')])).toMatch('Consciousness: Pain at 11:10 AM.');
  expect(lastObserved([seen('pain', '00'), seen('alert', '10')])).not.toMatch('Consciousness');
});

test('a ticked point keeps what the record said against it', () => {
  const items = ['instrument_sponge_count', 'specimen_labelling'].map(key => ({
    key,
    label: key,
    checked: true,
  }));
  const known = { instrument_sponge_count: 'recorded: Swab: 1 missing at 10:31 AM', specimen_labelling: '' };
  // The remark becomes part of the label itself, so it travels with the ticked point; an empty
  // remark adds no brackets.
  expect(withKnown(items, known).map(({ label }) => label)).toEqual([
    'instrument_sponge_count (recorded: Swab: 1 missing at 10:31 AM)',
    'specimen_labelling',
  ]);
});

test('a charge adds up in cents', () => {
  const line = { quantity: 3, unitCost: 0.125 };
  // 3 times 0.125 is 0.375, which is rounded up to 0.38.
  expect(lineTotal(line)).toBe(0.38);
  expect(chargeTotal([{ total: 0.38 }, { total: 0.1 }], 0.2)).toBe(0.68);
  expect(chargeTotal([], 450)).toBe(450);
  // What was agreed on stays until somebody changes the numbers.
  const discounted = { ...NEW_ITEM, quantity: 2, unitCost: 50, total: 80 };
  // The agreed 80 stays although 2 times 50 is 100, because the quantity is sent again unchanged.
  // With 3 the total is worked out afresh.
  expect(changedLine(discounted, { description: 'Mesh', quantity: 2 }).total).toBe(80);
  expect(changedLine(discounted, { quantity: 3 }).total).toBe(150);
});

test('a note without a word is none, and sends only what it holds', () => {
  // A side and a blood loss of 0 do not make a note; a word in a text field does.
  expect(hasContent(operativeNoteOf({ laterality: 'left', estimatedBloodLoss: 0 }))).toBe(false);
  expect(hasContent(operativeNoteOf({ specimens: 'Appendix' }))).toBe(true);
  const note = { ...NO_NOTE, findings: 'Clean', complications: 'bleeding, , tear', estimatedBloodLoss: 0 };
  // The blood loss of 0 is sent, not dropped as empty, and the blank between two commas makes no
  // complication. `toEqual` would overlook keys that are undefined.
  expect(noteBody(note)).toEqual({
    procedurePerformed: '',
    findings: 'Clean',
    laterality: 'na',
    estimatedBloodLoss: 0,
    complications: ['bleeding', 'tear'],
  });
});

test('what is given in theatre is compared with related medicines too: nobody has ordered it before', () => {
  // The severity is left empty, so that the wording of the reaction has to decide.
  const beside = (drug: string, reaction: string) =>
    allergyBeside(
      { drug },
      {
        kind: 'named',
        allergies: [{ substance: 'penicillin', reaction, severity: '', isIntolerance: false }],
      },
    );
  // Cefazolin is only related to penicillin, so it is named after anaphylaxis but not after a mild
  // rash. Amoxicillin is itself a penicillin and is named even then. The first case also finds the
  // medicine inside a longer text.
  expect(beside('Cefazolin 2 g IV before incision', 'anaphylaxis')).toMatch(/^Penicillin allergy.* related/);
  expect(beside('Cefazolin', 'mild rash')).toBeUndefined();
  expect(beside('Amoxicillin', 'mild rash')).toBe('Penicillin allergy: mild rash');
  expect(beside('Propofol', 'anaphylaxis')).toBeUndefined();
});
