/*
 * Plays research work through `researchService` against a test world that is started before each
 * test, and checks the answers, the refusals and the rows behind them. A test says with `as` who
 * is working, and the calls that follow run with that person's rights until the next `as`. Where a
 * state can't be reached through the service, or the service hides something, the test reads or
 * writes the tables through `world`. Most tests use the trial PNG-HT-04 and pick candidates off
 * its board by stage, so they rely on the records that the world starts with.
 */
import { beforeEach, expect, test } from 'vitest';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage, workAs } from '#ui/testing/startWork';
import { type CohortDefinition, newCriterion } from './cohortCriteria';
import type { Candidate } from './researchRecords';
import { againstTakingPart, CONSENT_CHECKLIST } from './researchRules';
import { type ConsentDraft, researchService as research } from './researchService';

/**
 * Set anew by `beforeEach`. The helpers below read it when they are called, so none of them may
 * keep a copy from an earlier test.
 */
let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
});

/**
 * Has to be awaited before the next call of the service, or that call may still go out as the
 * person before.
 */
const as = (person: string) => workAs(world, person);

/**
 * Asks the service, so it runs as whoever is signed in. The `!` only quiets the type checker: an
 * unknown number gives undefined, and the test then fails at the first `trial._id`.
 */
const trialNamed = async (protocolNumber: string) =>
  (await research.listStudies()).find(each => each.protocolNumber === protocolNumber)!;

/**
 * A draft that is complete enough to be accepted. The checks are built from CONSENT_CHECKLIST, so
 * a new item there is ticked here too. `futureContact: false` has an effect of its own: the first
 * test expects the contact answer to turn to "no" after it. No time of consent is set; tests that
 * depend on one add `consentedAt`.
 */
const signed = (consentFormId: string): ConsentDraft => ({
  consentFormId,
  language: 'English',
  checks: Object.fromEntries(CONSENT_CHECKLIST.map(({ key }) => [key, true as const])),
  items: { participate: true, recordAccess: true, futureContact: false },
  signatureMethod: 'paper',
  documentKey: 'research/scan.pdf',
});

/**
 * Says yes to each question, whichever side it is on. `againstTakingPart` reckons `fits` as
 * `answer !== excludes`: a yes to an inclusion question fits, a yes to an exclusion question
 * speaks against the person. The candidate is read again at the end, because the one passed in
 * doesn't hold the answers.
 */
async function answerAll(candidate: Candidate): Promise<Candidate> {
  const { questions } = await research.getCandidate(candidate._id);
  for (const each of questions) await research.confirm(candidate._id, each._id, true);
  return research.getCandidate(candidate._id);
}

test('a trial goes from its registration to the first participant, each step by who may take it', async () => {
  await as('coordinator');
  const [investigator] = await research.staff('naomi');
  const trial = await research.createStudy({
    title: 'Walking after a stroke',
    protocolNumber: 'PNG-ST-09',
    ethicsReference: 'MRAC 26/90',
    team: [{ userId: investigator!._id, studyRole: 'pi' }],
  });
  // A manual criterion is one that a person answers. It is what stops the move to "contacted"
  // further down until `answerAll` has run.
  const question = { ...newCriterion('manual'), question: 'Can walk ten steps' };
  const definition: CohortDefinition = {
    inclusionLogic: 'all',
    inclusion: [{ ...newCriterion('age'), min: 20, max: 70 }, question],
    exclusion: [],
  };
  await research.saveCriteria(trial._id, definition);
  await research.addConsentForm(trial._id, {
    version: '1',
    languages: ['English'],
    fileKey: 'research/form.pdf',
    fileName: 'form.pdf',
  });
  const { criteria } = await research.getStudy(trial._id);
  // Criteria and form are both saved by now, but nobody has approved the criteria. The same change
  // of status goes through below once that is done. The coordinator can't do it: `editCriteria`
  // includes that role, `approveCriteria` names the principal investigator alone, hence the 403.
  await expect(research.setStatus(trial._id, 'recruiting')).rejects.toThrow('Before recruiting');
  await expect(research.approveCriteria(trial._id, criteria!._id)).rejects.toMatchObject({ status: 403 });

  await as('research');
  await research.approveCriteria(trial._id, criteria!._id);
  await research.setStatus(trial._id, 'recruiting');
  const run = await research.preview(definition, trial._id);
  expect(run.identitiesReleasable).toBe(true);
  expect(await research.sendToScreening(trial._id)).toBeGreaterThan(10);
  // Sending again adds nobody who is a candidate already, so a second press of the button counts 0
  // and makes no doubles.
  expect(await research.sendToScreening(trial._id)).toBe(0);

  const { identified } = await research.board(trial._id);
  // Somebody who agreed to be contacted is needed here; a "no" would stop the move to "contacted"
  // whatever the answers are.
  const candidate = identified.find(({ contact }) => contact?.status === 'yes')!;
  await research.moveStage(candidate, 'screening');
  const screened = await research.getCandidate(candidate._id);
  await expect(research.moveStage(screened, 'contacted')).rejects.toThrow('Answer every question');
  await research.moveStage(await answerAll(screened), 'contacted');
  const [form] = (await research.getStudy(trial._id)).consentForms;
  // `candidate` is still the row read from the board, before it was moved twice. The first consent
  // is taken with it all the same; the repeat meets a candidate who has signed already and gets a
  // 409.
  await research.recordConsent(candidate, signed(form!._id));
  await expect(research.recordConsent(candidate, signed(form!._id))).rejects.toMatchObject({ status: 409 });
  const consented = await research.getCandidate(candidate._id);
  expect(consented.stage).toBe('consented');
  // The answer about other studies counts for the whole hospital.
  expect(consented.contact?.status).toBe('no');
  // What was approved since they were found holds for them, too.
  const asked = { ...newCriterion('manual'), question: 'Has a pacemaker' };
  // Turns the record itself against the candidate. Somebody of 45 met the inclusion of 20 to 70,
  // and lies within 1 to 100 as well, so this exclusion now gives `fits: false`. The pacemaker
  // question adds something that no one has answered yet.
  const exclusion = [{ ...newCriterion('age'), min: 1, max: 100 }, asked];
  await research.saveCriteria(trial._id, { ...definition, exclusion });
  // The study is read again for the id of the criteria just saved; `criteria` from above still
  // names the version approved earlier.
  await research.approveCriteria(trial._id, (await research.getStudy(trial._id)).criteria!._id);
  // The third argument is the reason for leaving, empty here, and the fourth the note that
  // explains the move. A note doesn't make up for an open question: the answers are asked for
  // first, and only then can a reason outweigh what they say.
  await expect(research.moveStage(consented, 'enrolled', '', 'Agreed')).rejects.toThrow(
    'Answer every question',
  );
  await answerAll(consented);
  const refusal = { status: 409, data: { code: 'NOT_ELIGIBLE' } };
  await expect(research.moveStage(consented, 'enrolled')).rejects.toMatchObject(refusal);
  await research.moveStage(consented, 'enrolled', '', 'The committee has agreed');
  // Exactly one: the refused attempts before it have left nobody enrolled.
  expect((await research.getStudy(trial._id)).stages.enrolled).toBe(1);
});

test('an infant among the candidates of a trial for adults takes part only with a reason, which the log keeps', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const patients = await world.records('ehr', 'patients');
  // A copy of an existing patient, so the row has all the fields that a patient has. The id and
  // both numbers are replaced to make it another person, and `isDeceased` is set in case the
  // copied patient has died.
  const infant = { ...patients[0]!, _id: 'infant', mrn: 'INF-1', veltoId: 'INF-1', isDeceased: false };
  // 150 days of 86,400,000 ms back from now, cut to the day. That is less than a year at whatever
  // date the test runs, so the age comes out as 0 in full years.
  const dateOfBirth = new Date(Date.now() - 150 * 86_400_000).toISOString().slice(0, 10);
  await world.put('ehr', 'patients', [{ ...infant, dateOfBirth }]);
  // Age doesn't keep anybody from being added by number. What the record says against them is
  // weighed when they are to be enrolled.
  const added = await research.addCandidate(trial._id, 'INF-1');
  await research.moveStage(added, 'screening');
  await research.moveStage(await answerAll(added), 'contacted');
  const [form] = (await research.getStudy(trial._id)).consentForms;
  await research.recordConsent(await research.getCandidate(added._id), signed(form!._id));
  const consented = await research.getCandidate(added._id);
  // The list that the page works out for itself, from the same candidate that the server refuses
  // below. The inclusion criteria of the record come before the answered questions, so the age
  // stands first: 0 is outside 18 to 80, which gives `fits: false` and the found value in
  // brackets.
  expect(againstTakingPart(consented)[0]).toBe('Age 18 to 80 (0 y)');
  const refusal = { status: 409, data: { code: 'NOT_ELIGIBLE' } };
  await expect(research.moveStage(consented, 'enrolled')).rejects.toMatchObject(refusal);
  await research.moveStage(consented, 'enrolled', '', 'The committee has agreed');
  const { items } = await research.screeningLog(trial._id);
  expect(items).toContainEqual(
    expect.objectContaining({ toStage: 'enrolled', note: 'The committee has agreed' }),
  );
});

test('while a trial stands still nobody new is called, signs or takes part; all else goes on', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { screening, contacted, consented } = await research.board(trial._id);
  // Answered in full and willing to be contacted, so that nothing but the halt can be the cause
  // when the move is refused.
  const ready = await answerAll(screening.find(({ contact }) => contact?.status === 'yes')!);
  const [form] = (await research.getStudy(trial._id)).consentForms;
  const [called, signedAlready] = [contacted[0]!, consented[0]!];
  // Tries the three steps that take somebody in. They are kept as functions so that each request
  // starts only when its turn comes and its refusal is awaited at once. It runs twice on the same
  // candidates, for the pause and for the expired approval, which works because a refused step
  // leaves them where they were.
  const refusals = async () => {
    for (const act of [
      () => research.moveStage(ready, 'contacted'),
      () => research.recordConsent(called, signed(form!._id)),
      () => research.moveStage(signedAlready, 'enrolled'),
    ])
      await expect(act()).rejects.toMatchObject({ status: 409, data: { code: 'RECRUITMENT_HALTED' } });
  };
  // Taken before the pause, since the time of signing decides and not the time of sending. The
  // consent that carries it is accepted while the trial is paused, whereas one without it was
  // refused just before. The stored time must be this one, too.
  const before = new Date().toISOString();
  await research.setStatus(trial._id, 'paused');
  await refusals();
  // Signed before the pause, and sent only now.
  await research.recordConsent(contacted[1]!, { ...signed(form!._id), consentedAt: before });
  const late = (await research.studyConsents(trial._id)).items;
  expect(late.find(each => each.candidateId === contacted[1]!._id)?.consentedAt).toBe(before);
  await research.addNote(called, 'Asked when it goes on');
  const { items } = await research.studyConsents(trial._id);
  const consent = items.find(each => each.candidateId === signedAlready._id)!;
  // Recruiting has to resume first, or the pause would explain the next refusals. The row is read
  // after that: an earlier copy, put back with the new date, would bring the pause back with it.
  await research.setStatus(trial._id, 'recruiting');
  const [stored] = (await world.records('ehr', 'research-studies')).filter(({ _id }) => _id === trial._id);
  await world.put('ehr', 'research-studies', [{ ...stored!, ethicsExpiresAt: '2020-01-01' }]);
  await refusals();
  // Leaving is open while the trial is halted: a participant can withdraw, and a candidate who
  // declines can be taken off the board.
  await research.withdrawConsent(consent, 'Moves away');
  await research.moveStage(called, 'screen_failed', 'declined');
  // Nor does anybody read in the record any more.
  expect(await research.getCandidate(signedAlready._id)).toMatchObject({
    withdrawn: true,
    eligibility: undefined,
  });
});

test('nothing that research reads holds a name, but for the identity that was asked for with a reason', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { screening, contacted } = await research.board(trial._id);
  const [candidate] = screening;
  const log = await research.requestExport({ kind: 'screening_log', studyId: trial._id });
  // Whole answers are turned into one text, so that an id or a name would be found in whatever
  // field it turned up, however deep. The export of the screening log is among them; it can be
  // downloaded without anybody's approval.
  const told = JSON.stringify([
    await research.home(),
    await research.board(),
    await research.getCandidate(candidate!._id),
    await research.screeningLog(trial._id),
    await research.studyConsents(trial._id),
    await research.audit({ limit: 500 }),
    await research.downloadExport(log._id),
  ]);
  const rows = await world.records<{ _id: string; patientId: string }>('ehr', 'research-candidates');
  const patients = await world.records<{ _id: string; fullName: string; mrn: string }>('ehr', 'patients');
  // Names of staff may rightly stand in these answers. A patient who shares one is left out of the
  // check, as the text couldn't tell the two apart.
  const staff = new Set((await world.records<{ name: string }>('ehr', 'staff')).map(({ name }) => name));
  for (const { _id, fullName, mrn } of patients) {
    if (!rows.some(({ patientId }) => patientId === _id) || staff.has(fullName)) continue;
    expect(told).not.toContain(_id);
    expect(told).not.toContain(mrn);
  }
  // The service gives no patient for a candidate, so the way from the study ID to the name leads
  // through the stored rows.
  const { patientId } = rows.find(({ _id }) => _id === contacted[0]!._id)!;
  const { fullName } = patients.find(({ _id }) => _id === patientId)!;
  expect(told).not.toContain(fullName);
  await expect(research.identity(contacted[0]!._id, '')).rejects.toThrow('Say why');
  expect(await research.identity(contacted[0]!._id, 'To call her')).toMatchObject({ name: fullName });

  // What somebody signed says who it is.
  const [{ documentKey, studyCode } = {}] = (await research.studyConsents(trial._id)).items;
  expect(await research.documentUrl(documentKey!)).toBeTruthy();
  // Opening the signed form counts as showing an identity and is logged as such. Its row is
  // expected first, ahead of the identity asked for above.
  const { rows: shown } = await research.audit({ event: 'identity_shown' });
  expect(shown[0]).toMatchObject({ studyCode, detail: 'Opened the signed form' });
  const stored = (await world.records('ehr', 'research-studies')).find(({ _id }) => _id === trial._id)!;
  // The coordinator keeps the role but is no longer on the team. The role alone doesn't open a
  // signed form; the list still shows the consent, but without the key to its document.
  await world.put('ehr', 'research-studies', [{ ...stored, team: [] }]);
  await expect(research.documentUrl(documentKey!)).rejects.toThrow('study team of PNG-HT-04 only');
  expect((await research.studyConsents(trial._id)).items[0]!.documentKey).toBe('');
});

test('three refused identities within a day are flagged, and who said no is left in peace', async () => {
  await as('coordinator');
  const { screening } = await research.board((await trialNamed('PNG-HT-04'))._id);
  const declined = screening.find(({ contact }) => contact?.status === 'no')!;
  // One after the other, each refused and each counted. The three together give a single flagged
  // row, as the match below also checks the length of the list.
  for (const _ of [1, 2, 3])
    await expect(research.identity(declined._id, 'To call')).rejects.toMatchObject({ status: 403 });
  const flagged = await research.audit({ flaggedOnly: true });
  expect(flagged.rows).toMatchObject([{ event: 'identity_refused', studyCode: declined.studyCode }]);
  // The questions are answered first, so that the wish not to be contacted is the one thing left
  // to refuse the move.
  await expect(research.moveStage(await answerAll(declined), 'contacted')).rejects.toThrow(
    'asked not to be contacted',
  );
});

test('what waits on this device, and what is refused later, is known by the study ID', async () => {
  await as('coordinator');
  const { identified } = await research.board((await trialNamed('PNG-HT-04'))._id);
  const candidate = identified[0]!;
  // The board has to be read before this. Without a connection a change is queued and answered
  // with `_offlineQueued`, but a read is rejected, as the last line shows.
  await world.fail({ mode: 'cut' });
  expect(await research.moveStage(candidate, 'screening')).toMatchObject({ _offlineQueued: true });
  await research.addNote(candidate, 'Works at night');
  const rows = await db.syncQueue.toArray();
  expect(rows.map(({ about }) => about?.person)).toEqual([candidate.studyCode, candidate.studyCode]);
  await expect(research.board()).rejects.toMatchObject({ isOffline: true });
});

test('a dataset leaves only when the investigator has approved it, without names and true dates', async () => {
  await as('dataofficer');
  const trial = await trialNamed('PNG-HT-04');
  const request = { kind: 'dataset', studyId: trial._id, fieldGroups: ['demographics', 'visits'] };
  const { _id } = await research.requestExport(request);
  // Two different refusals: the person may download, but the export isn't approved yet (409);
  // approving is not among the rights of a data officer at all (403).
  await expect(research.downloadExport(_id)).rejects.toMatchObject({ status: 409 });
  await expect(research.decideExport(_id, 'approve')).rejects.toMatchObject({ status: 403 });
  await as('research');
  await research.decideExport(_id, 'approve');
  // A decision stands once it is made: the investigator who approved can't turn it into a
  // rejection.
  await expect(research.decideExport(_id, 'reject', 'No')).rejects.toMatchObject({ status: 409 });
  await as('dataofficer');
  // The day of the file is known: a line of today would tell by how much the dates are shifted.
  const startedAt = new Date().toISOString();
  // Gives each candidate a visit of today, under a type that occurs nowhere else, so that one
  // search of the file shows whether such a line got in.
  const seen = (await world.records<{ patientId: string }>('ehr', 'research-candidates')).map(
    ({ patientId }) => ({ patientId, type: 'TODAY', status: 'completed', startedAt }),
  );
  await world.put('ehr', 'encounters', seen);
  const { body } = await research.downloadExport(_id);
  expect(body).not.toContain('TODAY');
  // Each match is an array, which `String` turns into the bare study ID; the set then counts a
  // participant once, however many lines they have. The number has to equal those enrolled in this
  // trial who haven't withdrawn.
  const participants = new Set([...body.matchAll(/HT04-\d+/g)].map(String));
  const enrolled = (await world.records('ehr', 'research-candidates')).filter(
    each => each.studyId === trial._id && each.stage === 'enrolled' && !each.withdrawn,
  );
  expect(participants.size).toBe(enrolled.length);
  const encounters = await world.records<{ patientId: string; startedAt: string }>('ehr', 'encounters');
  // Of somebody who is here now nothing since they came is handed out.
  const first = enrolled.find(each => body.includes(`${each.studyCode},visit`));
  // The true days of this person's visits, with today's among them. The last column of each of
  // their visit lines is held against these, and a date that equals one of them would mean it was
  // handed out unshifted.
  const days = encounters
    .filter(each => each.patientId === first!.patientId)
    .map(each => each.startedAt.slice(0, 10));
  const lines = body.split('\r\n').filter(line => line.startsWith(`${first!.studyCode},visit`));
  expect(lines.length).toBeGreaterThan(0);
  for (const line of lines) expect(days).not.toContain(line.split(',').at(-1));
});

test('the report for the sponsor holds the figures of the sites that were asked', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { total, sites } = await research.feasibility(trial._id, 'national');
  // Asked with the same scope as the count above, as the report has to repeat the total and the
  // figure of each site just as the screen shows them.
  const report = await research.requestExport({ kind: 'feasibility', studyId: trial._id, scope: 'national' });
  const { body } = await research.downloadExport(report._id);
  expect(body).toContain(`Patients who match,${total}`);
  for (const { name, match } of sites) expect(body).toContain(`${name},${match!.display}`);
  // Of criteria that can be changed for the next question, two exact figures would tell of one person elsewhere.
  const inclusion = [{ ...newCriterion('age'), min: 1, max: 100 }];
  await research.saveCriteria(trial._id, { inclusionLogic: 'all', inclusion, exclusion: [] });
  // These criteria are saved but not approved, and that changes the figures: each site now answers
  // with "About" or "Fewer" in place of an exact number.
  const draft = await research.feasibility(trial._id, 'national');
  expect(draft.isRounded).toBe(false); // the screen would say that a site is a small one
  for (const { match } of draft.sites) expect(match!.display).toMatch(/^(About|Fewer)/);
});

test('a result in another unit is neither above nor below the limit, and the count says that it was left out', async () => {
  await as('research');
  const lab = newCriterion('lab');
  const definition: CohortDefinition = { inclusionLogic: 'all', inclusion: [lab], exclusion: [] };
  // The count before any results are added. Its empty list of warnings shows later that the
  // warning comes from the new rows.
  const before = await research.preview(definition);
  // Twenty-four living patients in two halves: twelve get 8.1 %, twelve get 65 mmol/mol, which is
  // about the same HbA1c on the other scale. Compared as a bare number, 65 would pass for a very
  // high percentage, so a count above 12 would mean that the unit was ignored.
  const people = (await world.records('ehr', 'patients')).filter(each => !each.isDeceased).slice(0, 24);
  const result = { testName: 'HbA1c', resultedAt: new Date().toISOString(), status: 'completed' };
  await world.put(
    'ehr',
    'lab-results',
    people.map((each, index) => ({
      ...result,
      ...(index < 12 ? { value: 8.1, unit: '%' } : { value: 65, unit: 'mmol/mol' }),
      patientId: each._id,
      facilityId: each.facilityId,
    })),
  );
  const after = await research.preview(definition);
  expect(after.warnings.join()).toMatch(/another unit/);
  expect([before.warnings, after.final?.count]).toEqual([
    [],
    expect.toSatisfy((count: number) => count <= 12),
  ]);
});

test('whom the cancer clinic looks after has cancer: a trial that excludes it sees it', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const [candidate] = (await research.board(trial._id)).screening;
  const rows = await world.records<{ _id: string; patientId: string }>('ehr', 'research-candidates');
  const { patientId } = rows.find(({ _id }) => _id === candidate!._id)!;
  // The tumour names no patient, only the enrolment "ill", and the enrolment names the patient.
  // Both rows are needed for the diagnosis to be found.
  await world.put('ehr', 'department-enrolments', [{ _id: 'ill', patientId, status: 'active' }]);
  await world.put('ehr', 'tumours', [
    { enrolmentId: 'ill', topography: 'C50.9', diagnosisDate: '2026-02-03' },
  ]);
  // With `includeChildren` the letter stands for all codes below it, so the tumour's C50.9 falls
  // under it.
  const codes = [{ system: 'icd10', code: 'C', includeChildren: true }];
  const exclusion = [{ ...newCriterion('diagnosis'), codes }];
  const [stored] = (await world.records('ehr', 'research-studies')).filter(({ _id }) => _id === trial._id);
  // The definition is swapped inside the stored version, and the rest of that version stays as it
  // was. Saved through the service, it would need an approval first, which a coordinator can't
  // give.
  const [criteria] = stored!.criteriaVersions as object[];
  const definition = { inclusionLogic: 'all', inclusion: [], exclusion };
  await world.put('ehr', 'research-studies', [
    { ...stored!, criteriaVersions: [{ ...criteria, definition }] },
  ]);
  const { eligibility } = await research.getCandidate(candidate!._id);
  // On the exclusion side `fits: false` means that the criterion applies and speaks against the
  // person. Code and date are those of the tumour row.
  expect(eligibility?.exclusion).toMatchObject([{ fits: false, found: 'C50.9', at: '2026-02-03' }]);
});

test('who signed the former form has signed that one, and can sign the new one; who withdraws is left alone', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { consentForms } = await research.getStudy(trial._id);
  // Finds the form in use and one that it replaced, in this order.
  const [current, former] = [true, false].map(is => consentForms.find(({ isCurrent }) => isCurrent === is)!);
  const { contacted } = await research.board(trial._id);
  const [candidate] = contacted;
  await research.recordConsent(candidate!, signed(former!._id));
  expect(await research.getCandidate(candidate!._id)).toMatchObject({
    stage: 'consented',
    needsNewVersion: true,
  });
  // Read again because the first consent has changed the candidate. A second consent sent with the
  // row from the board would be refused as changed meanwhile.
  const renewing = await research.getCandidate(candidate!._id);
  await research.recordConsent(renewing, signed(current!._id));
  // One row is expected, not two: in this list the newer consent has taken the place of the
  // former.
  const found = (await research.studyConsents(trial._id)).items.filter(
    each => each.candidateId === candidate!._id,
  );
  expect(found).toMatchObject([{ formVersion: current!.version, needsNewVersion: false, status: 'valid' }]);

  await world.fail({ mode: 'cut' });
  await research.withdrawConsent(found[0]!, 'Moves away');
  expect((await db.syncQueue.toArray())[0]).toMatchObject({ about: { person: candidate!.studyCode } });
});

test('a withdrawal that was begun on the former form holds for whoever has signed a newer one meanwhile', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  // Kept from before the new signature on purpose, like a screen left open. A consent sent from an
  // outdated view is refused, but a withdrawal must not fail for that.
  const outdated = (await research.studyConsents(trial._id)).items.find(each => each.needsNewVersion)!;
  const [current] = (await research.getStudy(trial._id)).consentForms.filter(({ isCurrent }) => isCurrent);
  await research.recordConsent(await research.getCandidate(outdated.candidateId), signed(current!._id));
  await research.withdrawConsent(outdated, 'Coughs since the first pill');
  const left = await research.getCandidate(outdated.candidateId);
  expect(left.withdrawn).toBe(true);
  // Why somebody leaves may be an effect of the treatment.
  expect(left.notes).toMatchObject([{ text: 'Withdrew: Coughs since the first pill' }]);
});

test('a second consent never passes for the first, which led to the same stage', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const [candidate] = (await research.board(trial._id)).contacted;
  const [form] = (await research.getStudy(trial._id)).consentForms;
  // A minute earlier than the second, which is signed on the same form and sent with the same row.
  // The stage is "consented" after either, so it can't tell a repeated request from another
  // consent.
  const consentedAt = new Date(Date.now() - 60_000).toISOString();
  await research.recordConsent(candidate!, { ...signed(form!._id), consentedAt });
  await expect(research.recordConsent(candidate!, signed(form!._id))).rejects.toMatchObject({
    code: 'CHANGED_MEANWHILE',
  });
});

test('who says no while a screen still shows another answer is neither referred, nor signed, nor asked again', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { contacted } = await research.board(trial._id);
  const candidate = contacted.find(({ contact }) => contact?.status === 'yes')!;
  const rows = await world.records<{ _id: string; patientId: string; studyId: string }>(
    'ehr',
    'research-candidates',
  );
  const { patientId } = rows.find(({ _id }) => _id === candidate._id)!;
  const known = new Set(rows.filter(({ studyId }) => studyId === trial._id).map(each => each.patientId));
  const patients = await world.records('ehr', 'patients');
  // Somebody living who is no candidate of this trial, since an alert is about a patient who isn't
  // in it yet.
  const other = patients.find(each => !each.isDeceased && !known.has(each._id as string))!._id as string;

  await as('doctor');
  const preference = { source: 'chart' as const, status: 'no' };
  // The last argument is the answer that the screen showed. A "no" is taken even where that is out
  // of date: this candidate stood at "yes", not at "not_asked". A "yes" is not: the one below was
  // given over a shown "yes" while "no" is stored by then, and is refused.
  await research.setContactPreference(patientId, preference, 'not_asked');
  await research.setContactPreference(other, preference, 'yes');
  const late = research.setContactPreference(patientId, { ...preference, status: 'yes' }, 'yes');
  await expect(late).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' });
  await expect(research.respondToAlert(other, trial._id, 'notify')).rejects.toThrow('not to be contacted');
  // Finding somebody not suitable contacts nobody, so it stays possible where "notify" is refused.
  await research.respondToAlert(other, trial._id, 'not_suitable', 'Lives too far away');
  const [{ fileKey } = {}] = (await research.getStudy(trial._id)).consentForms;
  // Answering alerts isn't among the rights in OPENS_PAPERS, so a treating clinician doesn't get
  // to the form.
  await expect(research.documentUrl(fileKey!)).rejects.toMatchObject({ status: 403 });

  await as('coordinator');
  expect((await research.audit({ event: 'not_suitable' })).rows).toMatchObject([
    { detail: 'Lives too far away' },
  ]);
  const [form] = (await research.getStudy(trial._id)).consentForms;
  // A function, so that each check makes an attempt of its own. `candidate` still shows the "yes"
  // from before the doctor's entry.
  const sign = () => research.recordConsent(candidate, signed(form!._id));
  await expect(sign()).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' });
  await expect(sign()).rejects.toThrow('not to be contacted');
});

test('a participant who has died or left is asked for nothing more, and a number typed in gives no study ID away', async () => {
  await as('coordinator');
  const trial = await trialNamed('PNG-HT-04');
  const { enrolled, consented } = await research.board(trial._id);
  const rows = await world.records<{ _id: string; patientId: string }>('ehr', 'research-candidates');
  const patients = await world.records('ehr', 'patients');
  const leaving = consented.find(({ needsNewVersion }) => needsNewVersion)!;
  // Reads the register anew at each call, as the same question is asked after every change.
  const toSign = async () => (await research.consentRegister()).outdated.map(each => each.candidateId);
  expect(await toSign()).toContain(leaving._id);
  await research.moveStage(leaving, 'screen_failed', 'moved_away');
  expect(await research.getCandidate(leaving._id)).toMatchObject({ needsNewVersion: false });
  expect(await toSign()).not.toContain(leaving._id);
  const outdated = enrolled.find(({ needsNewVersion }) => needsNewVersion)!;
  const stored = (await world.records('ehr', 'research-studies')).find(({ _id }) => _id === trial._id)!;
  // Closed in the stored row alone and then put back as it was. That the participant is listed
  // again shows that the list follows the trial's present status and that closing leaves no mark
  // on the person.
  await world.put('ehr', 'research-studies', [{ ...stored, status: 'closed' }]);
  expect(await toSign()).not.toContain(outdated._id);
  await world.put('ehr', 'research-studies', [stored]);
  expect(await toSign()).toContain(outdated._id);
  const patient = patients.find(
    ({ _id }) => _id === rows.find(each => each._id === outdated._id)!.patientId,
  )!;
  // The patient is in the trial already, so adding them fails. If the message named the study ID,
  // anybody with a hospital number could learn which code belongs to it.
  const again = research.addCandidate(trial._id, String(patient.mrn));
  await expect(again).rejects.toMatchObject({ message: expect.not.stringContaining(outdated.studyCode) });
  await world.put('ehr', 'patients', [{ ...patient, isDeceased: true }]);
  expect(await research.getCandidate(outdated._id)).toMatchObject({ deceased: true, needsNewVersion: false });
});

test('an alert for one department reaches whoever lies in its wards, and nobody else', async () => {
  await as('doctor');
  const trial = (await world.records('ehr', 'research-studies')).find(
    ({ protocolNumber }) => protocolNumber === 'PNG-HT-04',
  )!;
  const candidates = await world.records('ehr', 'research-candidates');
  const known = new Set(candidates.map(({ patientId }) => patientId));
  type Stay = Record<'_id' | 'patientId' | 'type' | 'status' | 'ward' | 'department', string>;
  const stays = (await world.records<Stay>('ehr', 'encounters')).filter(
    each => each.type === 'IPD' && each.status === 'active' && !known.has(each.patientId),
  );
  // Everybody in these wards agrees to contact, so that no alert stays away for want of consent.
  const agreed = stays.map(({ patientId }) => ({ _id: patientId, patientId, status: 'yes' }));
  await world.put('ehr', 'research-contact-preferences', agreed);
  // Sets the departments of the trial, then asks for the alerts as a ward would, with the ward's
  // name in `department`. Called without departments it stores an empty list, which limits the
  // alert to none.
  const alerts = async ({ patientId, ward }: Stay, ...alertDepartments: string[]) => {
    await world.put('ehr', 'research-studies', [{ ...trial, alertDepartments }]);
    return (await research.trialAlerts(patientId, { department: ward, encounterType: 'inpatient' })).length;
  };
  let stay = stays[0]!;
  // Looks for a stay whose patient fits the trial when no department is set. Without this, a 0
  // further down could just as well come from the criteria. If nobody fits, the last stay remains
  // and the next check fails.
  for (const each of stays) {
    stay = each;
    if ((await alerts(each)) > 0) break;
  }
  // The ward is asked for and the department is what the trial names, so the one has to be traced
  // to the other. Capitals make no difference.
  expect(await alerts(stay, stay.department.toUpperCase())).toBe(1);
  expect(await alerts(stay, 'Another clinic')).toBe(0);
});
