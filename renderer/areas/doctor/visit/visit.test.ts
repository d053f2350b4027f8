/*
 * Checks what a visit sends, what it keeps for another try, and how it reads afterwards. The
 * saving tests run the real saveVisit against spied services and pass one progress object through
 * several saves, since that object carries what has been done. The others call plain functions
 * with small inputs: the request, its wording for the next reader, the checks before saving, the
 * picker lists and the choice of appointment.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { courseOfConsultation } from '#areas/doctor/services/consultationWords';
import * as events from '#areas/doctor/services/diagnosisEvents';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { openVisitService, outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { emergencyVisitOf } from '#areas/emergency/services/emergencyVisit';
import { appointmentOf } from '#areas/frontdesk/services/appointment';
import { encounterOf } from '#areas/frontdesk/services/encounter';
import { patientVisitOf } from '#areas/patients/services/patientVisit';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { apiClient } from '#core/http/apiClient';
import { PrescribingMemory } from '../prescribing/prescribeAndSign';
import { emptyDraft } from '../prescribing/prescriptionDraft';
import { colleagueOf } from './colleague';
import { saveVisit, type VisitPlan, type VisitProgress } from './saveVisit';
import { appointmentOfVisit } from './useVisitAppointment';
import { checkVisit, EMPTY_NOTES, toVisitRequest, type VisitNotes } from './visitRecord';
import { pickerOptions, toPickerOption, withoutCategories } from './visitWords';

vi.mock('#areas/doctor/services/diagnosisEvents', () => ({ ingestDiagnosisEvent: vi.fn(async () => ({})) }));

/**
 * A spy calls the real method until it is given an answer, so beforeEach gives one to each of
 * these four.
 */
const create = vi.spyOn(outpatientVisitsService, 'create');
const prescribe = vi.spyOn(doctorsService, 'prescribeMedication');
const sign = vi.spyOn(medicationOrdersService, 'signPrescription');
const measure = vi.spyOn(apiClient, 'post');

/**
 * Complete enough to pass checkVisit; the tests spread it and change what they are about.
 */
const notes: VisitNotes = { ...EMPTY_NOTES, complaint: 'Cough', diagnosisText: 'Pneumonia' };
const amoxicillin = {
  ...emptyDraft(),
  drug: 'Amoxicillin',
  route: 'oral',
  dose: '500',
  frequency: 'twice_daily',
};
/**
 * A visit that ends, with two measures and one signed medicine: each kind of thing that a save can
 * send or fail to send.
 */
const plan: VisitPlan = {
  patientId: 'p1',
  clinicianId: 'd1',
  notes,
  measured: { heartRate: 90, temperature: 38.6 },
  accepted: new Set(['fever']),
  keepOpen: false,
  lines: [{ id: '1', data: amoxicillin }],
  signature: { value: 'key' },
  row: {},
};
/**
 * saveVisit writes into it, so each test needs a new one; within a test it is passed on
 * deliberately.
 */
let progress: VisitProgress;

// Calls are cleared first, because the tests count them from zero.
beforeEach(() => {
  vi.clearAllMocks();
  progress = { medicines: new PrescribingMemory(), signed: 0 };
  create.mockResolvedValue({ data: { _id: 'v1' } });
  prescribe.mockResolvedValue({ data: { _id: 'o1' } });
  sign.mockResolvedValue({});
  measure.mockResolvedValue({});
});

test('what failed is sent again, and nothing else', async () => {
  // Refuses by path: the heart rate fails while the temperature gets through.
  measure.mockImplementation(async path => {
    if (path.includes('heart-rate')) throw new Error('Refused');
    return {};
  });
  // Refuses once; the second save falls back to the answer from beforeEach.
  prescribe.mockRejectedValueOnce(new Error('Refused'));
  const first = await saveVisit(plan, progress);
  expect(first.problems).toEqual(['vital signs (Heart rate)', '1 prescription(s): Amoxicillin — Refused']);
  // Forgets the calls of the first save and lifts the refusal, so the list of paths below holds
  // those of the second alone.
  measure.mockClear().mockResolvedValue({});
  expect((await saveVisit(plan, progress)).problems).toEqual([]);
  // Counted over both saves: neither the visit nor its diagnosis is sent twice.
  expect(create).toHaveBeenCalledTimes(1);
  expect(events.ingestDiagnosisEvent).toHaveBeenCalledTimes(1);
  expect(measure.mock.calls.map(([path]) => path)).toEqual(['/patient-vitals/p1/heart-rate']);
  // The late measure still belongs to v1 and bears the time of the first save, not that of the
  // repetition.
  expect(measure.mock.calls[0]![1]).toMatchObject({
    rate: 90,
    encounterId: 'v1',
    recordedAt: progress.savedAt,
  });
  expect(prescribe.mock.lastCall![0]).toMatchObject({ encounterId: 'v1', encounterType: 'outpatient' });
});

test('what was signed in a visit that stays open is not prescribed again when it is gone on with', async () => {
  const saveDraft = vi.spyOn(openVisitService, 'saveDraft').mockResolvedValue({});
  // The first medicine goes through and the second is refused, so the two lines end differently
  // within one save.
  prescribe.mockResolvedValueOnce({ data: { _id: 'o1' } }).mockRejectedValueOnce(new Error('Refused'));
  const lines = ['1', '2'].map(id => ({ id, data: amoxicillin }));
  // With an open visit and keepOpen, the save ends in saveDraft.
  progress.openId = 'v1';
  await saveVisit({ ...plan, keepOpen: true, lines }, progress);
  expect(saveDraft.mock.lastCall).toMatchObject(['v1', { notes, vitals: {}, medicines: [{ id: '2' }] }]);

  // What is left is sent by the button that otherwise ends the visit.
  saveDraft.mockRejectedValueOnce(new Error('No connection'));
  // keepOpen is false now, yet the draft is still what is owed: progress remembers that the visit
  // was kept open.
  const rest = { ...plan, keepOpen: false, lines: lines.slice(1) };
  expect((await saveVisit(rest, progress)).problems).toEqual(['the draft to go on with']);
  // Nothing is left to prescribe, so this try sends the draft that failed, now with no medicines.
  await saveVisit({ ...rest, lines: [] }, progress);
  expect(saveDraft.mock.lastCall).toMatchObject(['v1', { medicines: [] }]);
});

test('a visit that stays open keeps the vital signs that are in no chart yet', async () => {
  const saveDraft = vi.spyOn(openVisitService, 'saveDraft').mockResolvedValue({});
  // The temperature is refused and the heart rate accepted, so one of the two is in the chart and
  // the other is not.
  measure.mockImplementation(async path => {
    if (path.includes('temperature')) throw new Error('Refused');
    return {};
  });
  progress.openId = 'v1';
  await saveVisit({ ...plan, keepOpen: true, lines: [] }, progress);
  // The number 38.6 comes back as text, which is how a draft holds its measures.
  expect(saveDraft.mock.lastCall).toMatchObject(['v1', { vitals: { temperature: '38.6' } }]);
  // Asked separately, because toMatchObject would not object to an extra heart rate.
  expect(saveDraft.mock.lastCall![1]).not.toHaveProperty('vitals.heartRate');
});

// A refused visit rejects the whole save, unlike measures and medicines, which are returned as
// problems.
test('without the visit nothing else is saved', async () => {
  create.mockRejectedValueOnce(new Error('Refused'));
  await expect(saveVisit(plan, progress)).rejects.toThrow('Refused');
  expect(measure).not.toHaveBeenCalled();
  expect(prescribe).not.toHaveBeenCalled();
});

// Nobody has the patient in the first row, so d1 is assigned once; d2 has the patient in the
// second and is not replaced.
test.each([
  ['', 1],
  ['d2', 0],
])('in the emergency department, a patient of doctor "%s" gets %d new one', async (doctorId, times) => {
  const visit = emergencyVisitOf({ _id: 'e1', status: 'triaged', doctorId });
  vi.spyOn(emergencyService, 'getById').mockResolvedValue(visit);
  const begin = vi.spyOn(emergencyService, 'updateStatus').mockResolvedValue({});
  const assign = vi.spyOn(emergencyService, 'assignDoctor').mockResolvedValue({});
  assign.mockClear();
  await saveVisit({ ...plan, row: { type: 'ED', emergencyVisitId: 'e1' } }, progress);
  // Waits for the call to show up instead of expecting it by the time saveVisit returns.
  await vi.waitFor(() => expect(begin).toHaveBeenCalledWith('e1', { status: 'treatment_in_progress' }));
  await vi.waitFor(() => expect(assign).toHaveBeenCalledTimes(times));
  if (times) expect(assign).toHaveBeenCalledWith('e1', { doctorId: 'd1' });
});

const frame = { patientId: 'p1', clinicianId: 'd1', keepOpen: true, accepted: new Set(['fever']) };

test('a visit holds what was entered, and no vital sign that nobody measured', () => {
  // toEqual refuses any further field with a value: no vitals where none were measured, and no
  // keepOpen without a visitId, although the frame holds it.
  expect(toVisitRequest(notes, {}, frame)).toEqual({
    patientId: 'p1',
    clinicianId: 'd1',
    department: 'General',
    clinic: 'Main Clinic',
    visitType: 'new_consultation',
    chiefComplaints: [{ category: 'other', description: 'Cough' }],
    diagnosisNote: 'Pneumonia',
    diagnoses: [{ diagnosisText: 'Pneumonia', diagnosisType: 'primary' }],
  });
  // Fever has an accepted code and goes as its own category; "Rare thing" has none and becomes
  // "other" with its label as description.
  const [fever, rare] = pickerOptions(['Fever', 'Rare thing'], 'cat');
  const [asthma] = pickerOptions([{ id: 'd9', name: 'Asthma', icdCode: 'J45' }], 'diag');
  // Asthma is both picked and suspected, by its id d9, which makes it a working diagnosis instead
  // of a primary one.
  const whole = {
    ...notes,
    complaint: '',
    categories: [fever!, rare!],
    diagnoses: [asthma!],
    suspected: ['d9'],
    plan: 'Rest',
  };
  // 38.6 °C is 38.6 × 1.8 + 32 = 101.48, sent as 101.5 °F. Once Asthma is picked, the typed
  // "Pneumonia" makes no diagnosis of its own.
  expect(toVisitRequest(whole, { temperature: 38.6 }, { ...frame, visitId: 'v0' })).toMatchObject({
    visitId: 'v0',
    keepOpen: true,
    chiefComplaints: [{ category: 'fever' }, { category: 'other', description: 'Rare thing' }],
    diagnoses: [{ diagnosisText: 'Asthma', icdCode: 'J45', diagnosisType: 'working' }],
    vitals: { temperature: 101.5 },
    soapNotes: { soapPlan: 'Rest' },
  });
});

test('whoever sees the patient next reads all that was chosen, and what is only suspected', () => {
  const [fever, pain] = pickerOptions(['Fever', 'Pain'], 'cat');
  const [asthma, tuberculosis] = pickerOptions(['Asthma', 'Tuberculosis'], 'diag');
  const request = toVisitRequest(
    {
      ...notes,
      complaint: 'since Monday',
      categories: [fever!, pain!],
      symptoms: pickerOptions(['Cough', 'Night sweats'], 'sym'),
      diagnoses: [asthma!, tuberculosis!],
      suspected: [tuberculosis!.id],
      diagnosisText: 'Sputum sent',
    },
    {},
    { ...frame, accepted: new Set(['fever', 'pain']) },
  );
  // What was chosen goes before the single diagnosis and reason given beside it: "Asthma" and
  // "Review" do not show.
  expect(patientVisitOf({ ...request, diagnosis: 'Asthma', reasonForVisit: 'Review' })).toMatchObject({
    reason: 'Fever, pain: since Monday',
    diagnosis: 'Asthma; Tuberculosis (suspected)',
  });
  expect(courseOfConsultation(request)).toEqual([
    ['Symptoms', 'Cough, Night sweats'],
    ['On the diagnosis', 'Sputum sent'],
  ]);
  // Here the typed text is itself the diagnosis, so it is not repeated as a remark on one.
  expect(courseOfConsultation(toVisitRequest(notes, {}, frame)).every(([, text]) => text === '')).toBe(true);
});

// Each row spoils one thing in valid notes; a complaint of a single space counts as empty.
test.each([
  [{}, 0, ''],
  [{ complaint: ' ' }, 0, 'Please enter a Chief Complaint or select a category.'],
  [{}, 1, 'Please enter valid numeric values for all Vital Signs.'],
  [{ diagnosisText: '' }, 0, 'Please enter a Diagnosis or select a diagnosis category.'],
])('a visit with %j and %i refused vitals: "%s"', (change, refused, text) => {
  expect(checkVisit({ ...notes, ...change }, refused)).toBe(text);
});

test('lists in any shape become choices, each once', () => {
  // The second argument serves as id because the entry brings none.
  expect(toPickerOption({ display: 'Chest pain' }, 'sym-3')).toMatchObject({
    id: 'sym-3',
    label: 'Chest pain',
  });
  // Case does not make another choice and empty text makes none, so three entries give one.
  const categories = pickerOptions(['Fever', 'fever', ''], 'cat');
  expect(categories).toHaveLength(1);
  // Fever is offered as a category already and drops out of the symptoms.
  expect(withoutCategories(pickerOptions(['Fever', 'Cough'], 'sym'), categories)).toMatchObject([
    { label: 'Cough' },
  ]);
});

// Own visits and those that name nobody give no colleague; an id without a name gives "A
// colleague".
test.each([
  [{ clinician: { id: 'd1', name: 'Ann Lee' } }, undefined],
  [{ doctorId: 'd2', doctorName: 'Dr. Moi' }, 'Dr. Moi'],
  [{ clinicianId: 'd2' }, 'A colleague'],
  [{}, undefined],
])('the open visit %j was begun by %s', (visit, name) => {
  expect(colleagueOf(encounterOf(visit), { ids: new Set(['d1']), name: 'ann lee' })).toBe(name);
});

const days = (ago: number) => new Date(Date.now() - ago * 86_400_000).toISOString();
/**
 * Doctor d1 is the one who asks in the table below, and the day is today unless a row says
 * otherwise.
 */
const own = (_id: string, status: string, scheduledDate = days(0)) =>
  appointmentOf({ _id, status, scheduledDate, doctorId: 'd1' });
const ofColleague = appointmentOf({
  _id: 'other',
  status: 'in_progress',
  scheduledDate: days(0),
  doctorId: 'd2',
});
const ofNobody = appointmentOf({
  _id: 'open',
  status: 'checked_in',
  scheduledDate: days(0),
  reason: 'Cough',
});

interface Given {
  opened?: string;
  kept?: string;
}

// An opened appointment goes before a running one until it is completed. A kept one may be a
// colleague's, but one from three days ago gives way to that of today.
test.each([
  ['the one that runs, not the one that waits', [own('a', 'checked_in'), own('b', 'in_progress')], {}, 'b'],
  [
    'the one that was opened, though another runs',
    [own('a', 'in_progress'), own('b', 'checked_in')],
    { opened: 'b' },
    'b',
  ],
  [
    'the next one, once that is over',
    [own('a', 'checked_in'), own('b', 'completed')],
    { opened: 'b', kept: 'b' },
    'a',
  ],
  [
    'the one that a colleague began the visit for',
    [ofColleague, own('a', 'scheduled')],
    { kept: 'other' },
    'other',
  ],
  [
    'that of today, where the visit was kept open for days',
    [own('a', 'in_progress', days(3)), own('b', 'checked_in')],
    { kept: 'a' },
    'b',
  ],
  ['the one that was opened, where no list can be read', [], { opened: 'a' }, 'a'],
  ['none of a colleague', [ofColleague], {}, ''],
  ['the server knows, where it names nobody', [ofNobody], {}, ''],
])('for which appointment somebody is seen: %s', (_, rows, { opened = '', kept = '' }: Given, id) => {
  const me = { ids: new Set(['d1']), name: '' };
  const found = appointmentOfVisit(rows, me, { opened, kept });
  // The reason is expected only in the row of ofNobody, where the id stays empty.
  expect(found).toMatchObject({ id, ...(rows.includes(ofNobody) && { reason: 'Cough' }) });
});
