/*
 * Puts records into a new test world and asks, through the application's own services and
 * addresses, which alarms follow from them. Before each test there is one patient, p1, with an
 * open stay; write then stores a custom form with one entry that answers it, and a test that needs
 * another shape builds both itself. told reads the patient's urgent warnings, listed the findings
 * in the doctor's list, and hear the alerts, which it also acknowledges. Steps within a test build
 * on each other, because a record stays until another is put under its _id, so their order
 * matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { patientService } from '#areas/patients/services/patientService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import { readAllergies } from '#areas/pharmacy/services/readAllergies';
import { allergiesInWords, everyAllergy } from '#core/clinical/allergyState';
import { apiClient } from '#core/http/apiClient';
import { addDays, toIsoDay } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';

/**
 * A negative number lies ahead of now: the allergy test uses hoursAgo(-1) for a form that is later
 * than the list.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
const _id = 'p1';
let world: TestWorld;
let facilityId: string;
let doctorId: string;

beforeEach(async () => {
  // Without the sample data nobody else's findings get in, so the tests can compare whole lists
  // and not just look for one text.
  const work = await startWork('doctor', { sample: false });
  ({ world, facilityId } = work);
  doctorId = work.user.id;
  await world.put('ehr', 'patients', [
    { _id, fullName: 'Anna Vagi', gender: 'female', dateOfBirth: '1990-04-05' },
  ]);
  // Three days back, so that what the tests record within the last hours falls into the stay
  // unless they move its start.
  const stay = {
    patientId: _id,
    facilityId,
    doctorId,
    type: 'IPD',
    status: 'active',
    startedAt: hoursAgo(72),
  };
  await world.put('ehr', 'encounters', [{ ...stay, _id: 'stay' }]);
});

/** One line of a hospital's own sheet, each hour. */
async function write(lines: readonly Record<string, number>[], hours = 0, more: object = {}): Promise<void> {
  // The first line alone decides which fields the form has, each a number whose label is also its
  // code. A name that only turns up in a later line would have no field.
  const fields = Object.keys(lines[0]!).map(label => ({
    code: label,
    label,
    type: 'number',
    section: 'rows',
  }));
  const sections = [{ key: 'rows', title: 'Observations', repeating: true }];
  const formCode = 'CF_SHEET';
  // The form is put anew with each call under the same _id, so its fields fit the lines that are
  // written with it.
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  const entry = { patientId: _id, facilityId, formCode, version: 1, submittedAt: hoursAgo(hours) };
  // What stands in more goes over the rest: callers use it to give another _id, another patientId
  // or the name of the form. Without it, each call writes over the same entry.
  await world.put('ehr', 'custom-form-entries', [{ ...entry, _id: 'entry', data: { rows: lines }, ...more }]);
}

/**
 * Warnings that are not urgent are left out here. The tests of allergies read all warnings
 * instead, since theirs need not be urgent.
 */
const told = async () =>
  (await patientService.getById(_id)).warnings?.flatMap(({ text, isUrgent }) => (isUrgent ? text : []));

/** What a list shows beside the name. */
const listed = async () => {
  const path = `/encounters/doctor/${doctorId}/facility-patients`;
  const { data } = await apiClient.get<{ data: { criticalFindings: string[] }[] }>(path);
  // The findings of all patients in the list run together without names, so this equals told only
  // while p1 is the one patient there with findings.
  return data.flatMap(({ criticalFindings }) => criticalFindings);
};

test('a coma in a form alarms for a day, or until somebody has judged how the patient is', async () => {
  // The lines carry no time, so the last one speaks for the sheet: 15 and then 6 gives GCS 6.
  await write([{ 'Glasgow Coma Scale': 15 }, { 'Glasgow Coma Scale': 6 }], 1);
  expect(await told()).toEqual(['GCS 6']);
  // Judged half an hour ago, after the form of an hour ago, so the judgement ends the alarm.
  await world.put('ehr', 'patients', [{ _id, condition: 'stable', conditionAt: hoursAgo(0.5) }]);
  expect(await told()).toEqual([]);
  // Whoever chose the word for an admission has seen nobody there.
  const startedAt = hoursAgo(0.5);
  // The stay now begins at the very moment of the judgement, which makes the word one of the
  // admission, and the alarm is back.
  await world.put('ehr', 'encounters', [{ _id: 'stay', startedAt }]);
  await world.put('ehr', 'patients', [{ _id, condition: 'stable', conditionAt: startedAt }]);
  expect(await told()).toEqual(['GCS 6']);
  // 25 hours is just past the day for which a coma alarms, so nobody has to judge anything for it
  // to end.
  await write([{ 'Glasgow Coma Scale': 6 }], 25);
  expect(await told()).toEqual([]);
  // Of a bleeding 1 is nearly the best, and whoever lay in a coma before the ambulance came may be awake.
  await write([{ 'Glasgow-Blatchford score': 1, 'GCS at the scene': 6, 'GCS E': 4 }]);
  // None of the three labels is a present total: another score, an earlier place, and E as one
  // part of the sum. The 6 and the 4 would both alarm if they were read as one.
  expect(await told()).toEqual([]);
  // The parts are named in the label here too, but beside the word total, so the number counts.
  await write([{ 'GCS total (eye, verbal, motor)': 6 }]);
  expect(await told()).toEqual(['GCS 6']);
  // Empties the sheet, so that what is told next can only come from the intake.
  await world.put('ehr', 'custom-form-entries', [{ _id: 'entry', data: {} }]);
  // A clinic's first visit is a form of the application.
  const intake = { patientId: _id, facilityId, formCode: 'NEUROLOGICAL_ASSESSMENT', entryDate: hoursAgo(2) };
  await world.put('ehr', 'clinical-form-entries', [{ ...intake, _id: 'intake', data: { gcs: 7 } }]);
  // The intake is two hours old by its entryDate and has no submittedAt: the day of the entry is
  // enough to date what it found.
  expect(await told()).toEqual(['GCS 7']);
});

test('a line of a sheet is of the time that stands in it, though all were written in the morning', async () => {
  // Only makes the form and its entry; write knows number fields alone, so the column for the time
  // is added to the stored version below.
  await write([{ Pulse: 34 }]);
  const [form] = await world.records<{ versions: { fields: object[] }[] }>('ehr', 'custom-forms');
  const [version] = form!.versions;
  const time = { code: 'time', label: 'Time', type: 'datetime', section: 'rows' };
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', versions: [{ ...version, fields: [time, ...version!.fields] }] },
  ]);
  // The entry itself is from now. If its lines were dated by it, both sheets below would be newer
  // than the ward's count and alarm.
  const measured = (hours: number, value: number) => ({ time: hoursAgo(hours), Pulse: value });
  const after = async (rows: object[]) => {
    await world.put('ehr', 'custom-form-entries', [{ _id: 'entry', data: { rows } }]);
    return told();
  };
  const ofWard = { patientId: _id, facilityId, kind: 'heart-rate', value: 88, recordedAt: hoursAgo(3) };
  await world.put('ehr', 'patient-vitals', [{ ...ofWard, _id: 'v' }]);
  // The 34 is five hours old and the ward counted 88 three hours ago, so the ward's count is the
  // newest and nothing is told.
  expect(await after([measured(8, 90), measured(5, 34)])).toEqual([]);
  // Now the 34 was measured two hours ago, an hour after the ward's 88, and it alarms.
  expect(await after([measured(8, 90), measured(2, 34)])).toEqual(['Heart rate 34 bpm']);
});

test('a coma that a hospital asks for in words alarms, whatever stands beside it', async () => {
  const sections = [
    { key: 'now', title: 'Observation' },
    { key: 'past', title: 'Before the fall' },
  ];
  // What is stored is a bare number from 0 to 3; the words stand only in the label. An answer of 3
  // has to be looked up in the form before anybody can tell that it means Unresponsive.
  const options = ['Alert', 'Responds to voice', 'Responds to pain', 'Unresponsive'].map((label, at) => ({
    value: `${at}`,
    label,
  }));
  // Two fields have the same label and options and differ only by their section, so the section
  // has to decide which of them is about now.
  const fields = [
    { code: 'avpu', label: 'Consciousness', type: 'radio', options, section: 'now' },
    { code: 'gcs', label: 'GCS', type: 'number', section: 'now' },
    { code: 'was', label: 'Consciousness', type: 'radio', options, section: 'past' },
  ];
  const formCode = 'CF_FALL';
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  // The hours also make the _id, so each call adds an entry and leaves the former ones. They have
  // to fall from call to call, or the new entry would not be the newest.
  const after = async (hours: number, data: object) => {
    const entry = { patientId: _id, facilityId, formCode, version: 1, submittedAt: hoursAgo(hours), data };
    await world.put('ehr', 'custom-form-entries', [{ ...entry, _id: `${hours}` }]);
    return told();
  };
  // Unresponsive was the answer for the time before the fall; at present the patient is alert.
  expect(await after(5, { avpu: '0', was: '3' })).toEqual([]);
  expect(await after(4, { avpu: '2' })).toEqual(['Answers to pain only']);
  expect(await after(3, { avpu: '3' })).toEqual(['Unresponsive']);
  // Who responds to voice raises no alarm by that word, as the next step shows; the 8 beside it
  // does.
  expect(await after(2, { avpu: '1', gcs: 8 })).toEqual(['GCS 8']);
  // The entry with GCS 8 is still there, an hour older. The newer answer ends its alarm although
  // it gives no number.
  expect(await after(1, { avpu: '1' })).toEqual([]);
  const admission = { patientId: _id, facilityId, formCode: 'NURSING_ADMISSION', createdAt: hoursAgo(0.5) };
  const state = { consciousness: 'unconscious' };
  // This form of the application keeps its answer under state and not under data, and its word is
  // told as it is, not as one of the four options.
  await world.put('ehr', 'clinical-form-entries', [{ ...admission, _id: 'admission', state }]);
  expect(await told()).toEqual(['Unconscious']);
});

test('a coma alarms in each line of a table, typed, chosen or counted', async () => {
  const columns = [
    { code: 'level', label: 'Consciousness', type: 'text' },
    { code: 'gcs', label: 'GCS', type: 'text' },
  ];
  // The columns hang on the grid field and not on the form, so a reader that goes through the
  // fields alone would miss both of them. Both are typed as text.
  const fields = [{ code: 'rounds', label: 'Rounds', type: 'grid', section: 'now', columns }];
  const sections = [{ key: 'now', title: 'Observation' }];
  const formCode = 'CF_ROUNDS';
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  // Grows with each call, and the one entry is put again with all its lines, as a nurse adds to a
  // table. The last line decides each time.
  const rounds: object[] = [];
  const after = async (line: object) => {
    rounds.push(line);
    const entry = { patientId: _id, facilityId, formCode, version: 1, submittedAt: hoursAgo(1) };
    await world.put('ehr', 'custom-form-entries', [{ ...entry, _id: 'entry', data: { rounds } }]);
    return told();
  };
  expect(await after({ level: 'alert' })).toEqual([]);
  expect(await after({ level: 'responds to pain only' })).toEqual(['Answers to pain only']);
  // Typed with its maximum, 5/15 has to be read as 5 and not as 15, which would be the best there
  // is.
  expect(await after({ gcs: '5/15' })).toEqual(['GCS 5']);
  // The comas in the second and third line are still in the table and alarm no more.
  expect(await after({ level: 'awake', gcs: '15/15' })).toEqual([]);
});

test('short names beside a blood pressure are read, and names before the numbers', async () => {
  const sections = [{ key: 'now', title: 'Examination' }];
  // The short name serves as code and label alike, so nothing else in the form tells what is
  // asked.
  const asked = (label: string, type: string) => ({ code: label, label, type, section: 'now' });
  const fields = [asked('BP', 'text'), asked('T', 'text')];
  const formCode = 'CF_EXAMINATION';
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  const entry = { patientId: _id, facilityId, formCode, version: 1, submittedAt: hoursAgo(1) };
  // The pressure repeats its own name before the numbers and the temperature has no unit; both are
  // strings, from which the numbers have to be taken.
  await world.put('ehr', 'custom-form-entries', [
    { ...entry, _id: 'e', data: { BP: 'BP 70/40', T: '33.8' } },
  ]);
  expect(await told()).toEqual(['Blood pressure 70/40 mmHg', 'Temperature 33.8 °C']);
});

/** What the doctor hears, and takes note of. */
async function hear(): Promise<string[]> {
  const { data } = await apiClient.get<{ data: { id: string; title: string }[] }>(
    `/dashboard/alerts/user/${doctorId}`,
  );
  // Taking note is part of hearing, so the next call returns just what is new since. An id is
  // encoded because it goes into the path and may hold characters that would break it.
  for (const { id } of data)
    await apiClient.patch(`/dashboard/alerts/${encodeURIComponent(id)}/acknowledge`, {});
  return data.map(({ title }) => title);
}

test('a form that repeats what was just measured alarms nobody anew', async () => {
  const ofWard = { patientId: _id, facilityId, kind: 'heart-rate', value: 34, recordedAt: hoursAgo(1.5) };
  await world.put('ehr', 'patient-vitals', [{ ...ofWard, _id: 'v' }]);
  expect(await hear()).toEqual(['Heart rate 34 bpm']);
  // The form is from half an hour after the ward's count and says the same 34: it passes for the
  // same finding, of which the doctor has taken note.
  await write([{ Pulse: 34 }], 1);
  expect(await hear()).toEqual([]);
  // The same entry, now an hour and a half after the ward's count, passes for a new measurement
  // and is heard again.
  await write([{ Pulse: 34 }], 0);
  expect(await hear()).toEqual(['Heart rate 34 bpm']);
});

test('a sheet that is filled each hour alarms when somebody is worse, not with each line', async () => {
  const heard: string[][] = [];
  const scores: number[] = [];
  // Both falls and rises are in the row, with one repetition, so that being worse than the line
  // before can be told from being low at all.
  for (const score of [15, 8, 8, 5, 7, 6]) {
    // Each line is added by a correction, which is an entry of its own; the sheet was begun the day before yesterday.
    const added = scores.length > 0 && { replaces: `${scores.length}`, amendedAt: hoursAgo(0) };
    // The former entry is no longer current. With two lines written, entry 2 is put aside and the
    // new one gets _id 3 and replaces 2.
    if (added) await world.put('ehr', 'custom-form-entries', [{ _id: added.replaces, current: false }]);
    scores.push(score);
    // Each entry was submitted 40 hours ago, which is too old for an alarm of coma; it is
    // amendedAt that makes the added line one of now.
    await write(
      scores.map(each => ({ GCS: each })),
      40,
      { _id: `${scores.length}`, ...added },
    );
    heard.push(await hear());
  }
  // The second 8 is no news and 7 is better than 5, so both are silent. The last 6 is heard
  // although 5 was heard before it, because it is worse than the 7 just above.
  expect(heard).toEqual([[], ['GCS 8'], [], ['GCS 5'], [], ['GCS 6']]);
});

test('of twins that stand on one line both are judged by the newest one', async () => {
  // The pregnancy has to be active and the birth still ahead, here by 28 days, for a count of the
  // fetal heart to be about a child not born yet.
  const due = { status: 'active', ancVisits: [], estimatedDeliveryDate: addDays(toIsoDay(new Date()), 28) };
  await world.put('ehr', 'pregnancies', [{ ...due, _id: 'g', patientId: _id, isTwins: true }]);
  const slow = { 'Fetal heart 1': 84, 'Fetal heart 2': 140 };
  await write([slow]);
  expect(await told()).toEqual(['Fetal heart 84 bpm']);
  // The slow line stays in the sheet. In the one below it both hearts are usual, 130 and 140,
  // which ends the alarm of 84.
  await write([slow, { 'Fetal heart 1': 130, 'Fetal heart 2': 140 }]);
  expect(await told()).toEqual([]);
});

test('whoever left recovery asleep does not sleep all day for the early warning score', async () => {
  const round = { patientId: _id, facilityId, recordedAt: hoursAgo(1) };
  // Each of the four gives no points in the early warning score, so any points come from
  // consciousness.
  const usual = { 'heart-rate': 80, 'respiratory-rate': 16, temperature: 37, 'oxygen-saturation': 97 };
  await world.put(
    'ehr',
    'patient-vitals',
    Object.entries(usual).map(([kind, value]) => ({ ...round, _id: kind, kind, value })),
  );
  const score = async () =>
    (await apiClient.get<{ data: { news2: object } }>(`/handover/auto-summary/${_id}`)).data.news2;
  const seen = (consciousnessLevel: string) => ({ recordedAt: hoursAgo(5), consciousnessLevel });
  const recovery = { _id: 'r', patientId: _id, status: 'discharged' };
  await world.put('ehr', 'theatre-recoveries', [{ ...recovery, observations: [seen('drowsy')] }]);
  // The patient was drowsy five hours ago in a recovery that has ended, which gives no points.
  // What is not known now makes the 0 a least score, not a full one.
  expect(await score()).toMatchObject({ score: 0, isLeast: true });
  const triage = { patientId: _id, recordedAt: hoursAgo(2), vitals: { consciousnessLevel: 'voice' } };
  // Answering to voice at the triage, two hours ago, is a present finding and gives the 3 points.
  await world.put('ehr', 'emergency-triages', [{ ...triage, _id: 't' }]);
  expect(await score()).toMatchObject({ score: 3 });
});

test('a sheet that counts on what was lost since the birth is not added up', async () => {
  // Each line holds the total so far: 300, then 450, then 620, not what was lost since the line
  // before.
  const lines = [300, 450, 620].map(lost => ({ Uterus: 1, 'Total blood loss': lost }));
  await write(lines.slice(0, 2));
  // Added up, the two lines would make 750 and alarm; the total is 450, which does not.
  expect(await told()).toEqual([]);
  await write(lines);
  // The last total is told, 620 and not the sum of 1370, with the number of lines it was counted
  // over.
  expect(await told()).toEqual(['Blood loss 620 mL in 3 observations']);
});

test('what sheets and forms measure is a vital sign, and that of a newborn its own, on whoever’s record the sheet stands', async () => {
  const born = (hours: number) => ({ linkedMotherId: _id, dateOfBirth: hoursAgo(hours) });
  await world.put('ehr', 'patients', [{ _id: 'baby', fullName: 'Baby Vagi', ...born(5) }]);
  // Goes through the server's own address instead of putting a record, so that whatever the server
  // does on saving a form is tested too.
  const observe = (formCode: string, found: object) =>
    apiClient.post(`/clinical-forms/${formCode}/instances`, { patientId: _id, ...found });
  await observe('POST_DELIVERY_OBSERVATION', { pulse: 152 });
  await observe('NEONATAL_OBSERVATION', { temperature: 33.8 });
  // Both forms are on the mother's record. The pulse is hers, while the temperature goes to the
  // child because of the kind of form it was written in.
  expect(await told()).toEqual(['Heart rate 152 bpm', 'Her newborn: Temperature 33.8 °C']);
  expect(await listed()).toEqual(await told());
  await observe('POST_DELIVERY_OBSERVATION', { pulse: 88 });
  await observe('RESPIRATORY_ASSESSMENT', { data: { saturation: 71 } });
  expect(await told()).toEqual(['SpO₂ 71 %', 'Her newborn: Temperature 33.8 °C']);
  // What waited on a device is as old as it is, and whoever examines again days later corrects the same form.
  const examined = { patientId: _id, data: { saturation: 70 }, entryDate: hoursAgo(50) };
  const { data } = await apiClient.post<{ data: { id: string } }>(
    '/clinical-forms/RESPIRATORY_ASSESSMENT/instances',
    examined,
  );
  // The form of 70 arrived last but was filled in 50 hours ago, so the 71 is still the newest.
  expect(await told()).toContain('SpO₂ 71 %');
  const examine = (saturation: number) =>
    apiClient.patch(`/clinical-forms/RESPIRATORY_ASSESSMENT/instances/${data.id}`, { data: { saturation } });
  // Corrects that old form, and its value now counts as measured at the correction: 72 takes the
  // place of 71.
  await examine(72);
  expect(await told()).toContain('SpO₂ 72 %');
  await examine(71);
  await write([{ Pulse: 92 }, { Pulse: 34 }]);
  expect(await told()).toEqual(['SpO₂ 71 %', 'Heart rate 34 bpm', 'Her newborn: Temperature 33.8 °C']);
  await write([{ Pulse: 92 }, { Pulse: 84 }]);
  // What a form asks of the newborn is not its mother's.
  await write([{ "Newborn's pulse": 152, Pulse: 84 }], 0, { formName: 'Mother and child' });
  await write([{ Pulse: 152 }], 0, { formName: 'Newborn examination' });
  // A pulse of 152 alarmed as the mother's own at the start of this test. In a form for the
  // newborn it is the child's, for whom it raises nothing.
  expect(await told()).toEqual(['SpO₂ 71 %', 'Her newborn: Temperature 33.8 °C']);
  await write([{ Pulse: 34 }], 0, { formName: 'Newborn examination', patientId: 'baby' });
  expect(await told()).toEqual(['SpO₂ 71 %', 'Her newborn: Heart rate 34 bpm, Temperature 33.8 °C']);
  await write([{ Pulse: 140 }], 0, { formName: 'Newborn examination', patientId: 'baby' });
  // This form observes the mother, even when it is put on the child's record, so its 88 is not
  // taken for the heart rate of the newborn.
  await observe('POST_DELIVERY_OBSERVATION', { pulse: 88, patientId: 'baby' });
  expect(await told()).toEqual(['SpO₂ 71 %', 'Her newborn: Temperature 33.8 °C']);
  await write([{ Pulse: 84 }]);
  // Of twins nobody knows whose it was: a warm one after it doesn't end the alarm, two do.
  await world.put('ehr', 'patients', [{ _id: 'twin', fullName: 'Baby Vagi', ...born(4.5) }]);
  await observe('NEONATAL_OBSERVATION', { temperature: 36.8 });
  // The warm temperature may be that of the other twin, so the cold one stands, and the text no
  // longer claims to know which child it is.
  expect(await told()).toEqual(['SpO₂ 71 %', 'One of her newborns: Temperature 33.8 °C']);
  expect(await listed()).toEqual(await told());
  await observe('NEONATAL_OBSERVATION', { temperature: 36.9 });
  expect(await told()).toEqual(['SpO₂ 71 %']);
});

test('a newborn alarms on its mother’s record until it has one of its own', async () => {
  // Breaths have a usual number unless a test gives another, so that only the temperature alarms
  // at first.
  const observe = (temperature: number, breaths = 44) =>
    apiClient.post('/clinical-forms/NEONATAL_OBSERVATION/instances', {
      patientId: _id,
      temperature,
      breaths,
    });
  await observe(33.8);
  expect(await told()).toEqual(['Her newborn: Temperature 33.8 °C']);
  expect(await listed()).toEqual(await told());
  // The child gets its record after the observation was written on the mother's, and the alarm
  // does not get lost by that.
  await world.put('ehr', 'patients', [{ _id: 'baby', linkedMotherId: _id, dateOfBirth: hoursAgo(1) }]);
  expect(await told()).toEqual(['Her newborn: Temperature 33.8 °C']);
  // Linked to another mother, the record no longer counts as a child of hers.
  await world.put('ehr', 'patients', [{ _id: 'baby', linkedMotherId: 'another' }]);
  // Nobody writes down which of them it was.
  const due = { estimatedDeliveryDate: hoursAgo(0), closedAt: hoursAgo(1) };
  // No child is linked to her now. That there are two is known from the pregnancy alone, and it is
  // enough to ask for two warm temperatures before the alarm ends.
  await world.put('ehr', 'pregnancies', [
    { _id: 'p', patientId: _id, status: 'delivered', isTwins: true, ...due },
  ]);
  await observe(36.8);
  expect(await told()).toEqual(['One of her newborns: Temperature 33.8 °C']);
  await observe(36.9);
  expect(await told()).toEqual([]);
  await observe(36.9, 14);
  const { data } = await apiClient.get<{ data: object[] }>(`/dashboard/alerts/user/${doctorId}`);
  // The list has to hold exactly this one alert: the cold that two warm observations have ended
  // must not come back beside it.
  expect(data).toMatchObject([{ title: expect.stringContaining('One of her newborns'), isOfMinutes: true }]);
  // The first has a record before the other: still nobody knows whose line it is.
  await world.put('ehr', 'patients', [{ _id: 'baby', linkedMotherId: _id }]);
  expect(await told()).toEqual(['One of her newborns: Breathing 14 /min']);
  // Since the line may be about the other twin, nothing is told on the record of the first.
  expect((await patientService.getById('baby')).warnings).toEqual([]);
  const stillbirth = { motherId: _id, recordType: 'stillbirth', dateOfDelivery: hoursAgo(1) };
  await world.put('ehr', 'births', [{ _id: 'b', ...stillbirth }]);
  // One of the two was stillborn, so just one child is left whom the breathing can belong to, and
  // the text is certain again.
  expect(await told()).toEqual(['Her newborn: Breathing 14 /min']);
});

test('thoughts of suicide that were assessed are not told anew by the next line of their sheet', async () => {
  const options = ['No', 'Yes'].map(label => ({ value: label, label }));
  const fields = [{ code: 'q', label: 'Suicidal thoughts', type: 'radio', options, section: 'rows' }];
  const sections = [{ key: 'rows', title: 'Each shift', repeating: true }];
  const form = { formCode: 'CF_SHEET', version: 1 };
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode: form.formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  const after = async (hours: number, ...answers: string[]) => {
    // Hides the patient's _id within this function, which is why the patient is written out as p1
    // below. The number of answers names the entry: three answers make entry 3, which replaces 2.
    const _id = `${answers.length}`;
    // The hours only date a correction. A first entry has none and is dated by its submittedAt of
    // 30 hours ago.
    const before = answers.length > 1 && { replaces: `${answers.length - 1}`, amendedAt: hoursAgo(hours) };
    if (before) await world.put('ehr', 'custom-form-entries', [{ _id: before.replaces, current: false }]);
    const entry = { ...form, patientId: 'p1', facilityId, submittedAt: hoursAgo(30), ...before };
    await world.put('ehr', 'custom-form-entries', [
      { ...entry, _id, data: { rows: answers.map(q => ({ q })) } },
    ]);
    return told();
  };
  const alarm = ['Thoughts of suicide, not assessed yet'];
  expect(await after(30, 'Yes')).toEqual(alarm);
  // Assessed 26 hours ago, which is after the first Yes and before the corrections that follow.
  const assessed = { patientId: _id, createdAt: hoursAgo(26), assessedOn: toIsoDay(new Date(hoursAgo(26))) };
  await world.put('ehr', 'psych-risk-assessments', [{ ...assessed, _id: 'r', riskToSelf: 'low' }]);
  // The Yes is still in the first line of the corrected sheet, but it was there before the
  // assessment and must not pass for one of two hours ago.
  expect(await after(2, 'Yes', 'No')).toEqual([]);
  // The third line was added an hour ago, after the assessment, so its Yes is a new one that
  // nobody has assessed.
  expect(await after(1, 'Yes', 'No', 'Yes')).toEqual(alarm);
});

test('who has an allergy that nobody has named is asked for it', async () => {
  const any = { code: 'any', label: 'Any known allergies?', type: 'boolean', section: 'history' };
  const which = { code: 'which', label: 'Which', type: 'text', conditional: { field: 'any' } };
  const fields = [any, { ...which, section: 'history' }];
  const versions = [{ version: 1, sections: [{ key: 'history', title: 'History' }], fields }];
  await world.put('ehr', 'custom-forms', [{ _id: 'form', formCode: 'CF_ASKS', versions }]);
  const entry = { _id: 'entry', formCode: 'CF_ASKS', version: 1, patientId: _id, facilityId };
  // The same entry is put again with another answer each time; the hours decide whether it is
  // older or newer than the list of allergies.
  const after = async (data: object, hours = 5) => {
    await world.put('ehr', 'custom-form-entries', [{ ...entry, submittedAt: hoursAgo(hours), data }]);
    return (await patientService.getById(_id)).warnings?.map(({ text }) => text);
  };
  expect(await after({ any: true })).toEqual(['Allergy not named: ask']);
  expect(await after({ any: false })).toEqual([]);
  // With a name there is something to tell, so the text gives it instead of asking.
  expect(await after({ any: true, which: 'Latex' })).toEqual(['Allergy in a form only: Latex']);
  await world.put('ehr', 'allergies', [
    { _id: 'a', patientId: _id, allergen: 'No known allergies', status: 'active' },
  ]);
  // The list was written after the form of five hours ago, and its statement that there are none
  // answers the question.
  expect(await after({ any: true })).toEqual([]);
  // The form is now later than the list, so its Yes speaks against what the list says and has to
  // be asked about again.
  expect(await after({ any: true }, -1)).toEqual(['Allergy not named: ask']);
  await world.put('ehr', 'allergies', [{ _id: 'a', allergen: 'Latex' }]);
  // An allergy with a name on the list settles it, however late the form.
  expect(await after({ any: true }, -1)).toEqual([]);
});

test('an allergy that a form alone knows of is told until somebody has put it on the list', async () => {
  const asked = { code: 'allergies', label: 'Allergies', type: 'textarea', section: 'history' };
  // Both fields ask the same, but one is sensitive: what is answered there must not show up in a
  // warning.
  const fields = [asked, { ...asked, code: 'told', sensitive: true }];
  const sections = [{ key: 'history', title: 'History' }];
  const form = { formCode: 'CF_ADMISSION', version: 1 };
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', formCode: form.formCode, versions: [{ version: 1, sections, fields }] },
  ]);
  // Older than the stay and than any day's alarm: an allergy does not lapse with time as a
  // measurement does.
  const entry = { ...form, patientId: _id, facilityId, submittedAt: hoursAgo(90) };
  await world.put('ehr', 'custom-form-entries', [
    { ...entry, _id: 'entry', data: { allergies: 'Penicillin (rash), latex', told: 'Nevirapine' } },
  ]);
  const texts = async () => (await patientService.getById(_id)).warnings?.map(({ text }) => text);
  expect(await texts()).toEqual(['Allergy in a form only: Penicillin (rash), latex']);
  await world.put('ehr', 'allergies', [
    { _id: 'a1', patientId: _id, allergen: 'Penicillins', status: 'resolved' },
  ]);
  await world.put('ehr', 'patients', [{ _id, allergies: ['Latex'] }]);
  // Each of the two is found in another place, penicillin on the list and latex on the patient's
  // record. Even a resolved allergy counts, since somebody has dealt with it, and Penicillins is
  // taken for the same as Penicillin (rash).
  expect(await texts()).toEqual([]);
  await world.put('ehr', 'custom-form-entries', [{ _id: 'entry', data: { allergies: 'Septrin' } }]);
  expect(await texts()).toEqual(['Allergy in a form only: Septrin']);
  // Also where a clinic or the theatre gives something without an order.
  expect(knownAllergyTo({ drug: 'Co-trimoxazole' }, await readAllergies(_id))).toBe('Septrin allergy');
  await world.put('ehr', 'custom-forms', [{ _id: 'form', placements: [], restrictedToDepartment: 'clinic' }]);
  // Restricting the form to a department hides the name but not that there is something to ask
  // about.
  expect(await texts()).toEqual(['Allergy in a restricted form only']);
  // Nobody who reads the allergies takes the list for all of them.
  expect(allergiesInWords(everyAllergy(await readAllergies(_id)))).toBe(
    'Latex · Allergy in a restricted form: ask',
  );
  // A medicine is compared with it all the same, and nobody reads what else the clinic may have written.
  const order = { patientId: _id, medicationName: 'Co-trimoxazole' };
  // Septrin is a brand of co-trimoxazole, so the check finds the match. The message says that
  // there is a reason and does not name the allergy.
  expect(await medicationOrdersService.checkWarnings(order)).toEqual([
    expect.objectContaining({
      severity: 'critical',
      message: 'An allergy in a restricted form speaks against it.',
    }),
  ]);
  // The record names the substance and the form the brand; they are matched, so even the hint at
  // the restricted form goes away.
  await world.put('ehr', 'patients', [{ _id, allergies: ['Co-trimoxazole'] }]);
  expect(await texts()).toEqual([]);
});
