/*
 * These tests run a sample hospital over HTTP and check who may read what hints at HIV or other
 * sexual health, in referrals, bills, appointments, visits, results, printed sheets, forms and
 * illness lists. Most follow one path: records are put straight into the world's tables, an
 * account asks through the API, and the raw text of the answer is searched for a telling word.
 * Where somebody saves what they read in part, the stored record is read back from the tables,
 * because the hidden part has to survive the save. Refusals are paired with an account that does
 * get the answer, or with a harmless word that must still appear, so that an empty answer cannot
 * pass for a hidden one.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { harbour, hilltop } from '#servers/sample/facilities';
import { tellsOfSexualHealth } from './referrals/scope';

/**
 * Each test gets a world of its own, so records put by one are not found by another. It has to be
 * called inside a running test, since the closing of the world is hooked to the end of that test.
 */
async function open() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  // Signs in anew for each request, so one test can switch between accounts by name. The answer
  // stays raw text: a word is then found wherever it stands, also in a nested field that the test
  // doesn't know of.
  const ask = async (as: string, path: string, method = 'GET', body?: object) => {
    const { token } = await world.signIn(as);
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const url = path.startsWith('http') ? path : world.settings.apiBaseUrl + path;
    const answer = await fetch(url, { method, headers, body: body && JSON.stringify(body) });
    return { status: answer.status, text: await answer.text() };
  };
  const patients = await world.records('ehr', 'patients');
  // The referrals, visits and results that the tests add hang on this patient, who has to be alive
  // and of the same facility as the staff who ask.
  const patient = patients.find(each => each.facilityId === harbour._id && !each.isDeceased)!;
  return { world, ask, patient };
}

// The second row holds near misses of the first: "Hives" begins with HIV, "hearing aids" and
// "state of the art" contain AIDS and ART as plain words, and "BP 24" comes close to p24. "Viral
// load" counts alone, but not beside Hepatitis B.
test.each([
  ['TLD, viral load in March, PLHIV, on ART since 2019, p24 antigen, TPPA, genital herpes', true],
  ['Hives, hearing aids, theatre prep, state of the art, BP 24, Hepatitis B viral load', false],
])('%s: each tells of sexual health, %s', (texts, isTold) => {
  // The diagnosis stands on both sides of the comparison, so a failure names which of the row's
  // texts was judged wrongly.
  for (const diagnosis of texts.split(', '))
    expect([diagnosis, tellsOfSexualHealth({ diagnosis })]).toEqual([diagnosis, isTold]);
});

test('a referral to the HIV clinic is for its members, its sender and its receiver, and in no list that devices keep', async () => {
  const { world, ask, patient } = await open();
  const departments = await world.records('ehr', 'departments');
  const clinic = departments.find(each => each.name === 'ART Clinic')!;
  const sender = await world.signIn('nurse');
  const within = { referredFromFacility: harbour._id, referredToFacility: harbour._id };
  const referral = {
    ...within,
    _id: 'to-art',
    referralNumber: 'REF-9',
    patientId: patient._id,
    referredToDepartmentId: clinic._id,
    referringClinician: { id: sender.user.id },
    reasonShort: 'start treatment',
    priority: 'routine',
    status: 'sent',
    sentAt: new Date().toISOString(),
    createdAt: new Date().toISOString(),
  };
  // Whoever sends a patient back may know the clinic by its name alone.
  const back = {
    ...referral,
    _id: 'back',
    referredToDepartmentId: undefined,
    toDepartmentName: 'Art clinic',
  };
  // It was called otherwise on that day.
  await world.put('ehr', 'departments', [{ _id: clinic._id, formerNames: ['Grace Clinic'] }]);
  // Neither this one nor "back" has a department id, so the clinic must be recognised by name.
  // "Grace clinic" against the stored "Grace Clinic" also shows that capitals don't matter.
  const former = { ...back, _id: 'former', toDepartmentName: 'Grace clinic' };
  await world.put('ehr', 'referrals', [referral, back, former]);
  const { user } = await world.signIn('headnurse');
  // Membership of the clinic is what lets the head nurse read: she is neither the sender nor, like
  // the admin, shut out. It has to be stored before the first request below.
  await world.put('ehr', 'department-members', [
    { _id: 'm', departmentId: clinic._id, userId: user.id, memberRole: 'department_admin', status: 'active' },
  ]);
  // The reason is the same in the three referrals and serves as the mark to search for.
  const sees = async (as: string, path: string) => (await ask(as, path)).text.includes('start treatment');
  for (const [as, isTold] of [
    ['frontdesk', false],
    ['admin', false],
    ['nurse', true],
    ['headnurse', true],
  ] as const) {
    expect(await sees(as, '/referrals/to-art'), as).toBe(isTold);
    expect(await sees(as, '/referrals/back'), as).toBe(isTold);
    expect(await sees(as, '/referrals/former'), as).toBe(isTold);
    // One of the three referrals is enough for a match here, so for those shut out this proves
    // that none of them is listed.
    expect(await sees(as, '/referrals/inbox?limit=500'), as).toBe(isTold);
    // False for the nurse and the head nurse as well: this list leaves the referral out even for
    // those who may open it by its id.
    expect(await sees(as, `/patient-medical-history/${patient._id}/referrals`), as).toBe(false);
  }
});

test('a bill names no confidential clinic to those who write it, and keeps it when they change it', async () => {
  const { world, ask } = await open();
  const departments = await world.records('ehr', 'departments');
  const clinic = departments.find(each => each.name === 'ART Clinic')!;
  const [invoice] = (await world.records('ehr', 'invoices')).filter(
    each => each.facilityId === harbour._id && each.status === 'pending' && each.sourceSystem === 'hospital',
  );
  // The clinic stands in the bill three times, twice as id and once as name, and each of them
  // would give it away.
  const from = { department: clinic._id, departmentId: clinic._id, departmentName: clinic.name };
  const line = {
    id: 'l1',
    category: 'laboratory',
    description: 'HIV viral load',
    quantity: 1,
    unitPrice: 40,
  };
  await world.put('ehr', 'invoices', [{ _id: invoice!._id, ...from, lineItems: [line] }]);
  const path = `/invoicing/invoices/${invoice!._id}`;
  const read = await ask('billing', path);
  for (const secret of ['ART Clinic', String(clinic._id), 'HIV']) expect(read.text).not.toContain(secret);
  // The line as the biller gets it, without the word HIV. It is sent back below with a new
  // quantity, as a screen would do it.
  const [known] = JSON.parse(read.text).data.lineItems;
  expect((await ask('nurse', path)).status).toBe(403);
  // The biller saves an empty department and a line whose description was hidden from them.
  // Neither may overwrite what is stored, while the notes and the quantity of 2 must be taken
  // over.
  const changed = await ask('billing', path, 'PATCH', {
    department: null,
    notes: 'Paid by the employer',
    lineItems: [{ ...known, quantity: 2 }],
  });
  expect([changed.status, changed.text.includes('ART Clinic')]).toEqual([200, false]);
  const kept = (await world.records('ehr', 'invoices')).find(each => each._id === invoice!._id);
  expect(kept).toMatchObject({
    ...from,
    notes: 'Paid by the employer',
    lineItems: [{ description: 'HIV viral load', quantity: 2 }],
  });
  // Nor does the front desk read what somebody gets from the pharmacy.
  expect((await ask('frontdesk', '/pharmacy/dispensing')).status).toBe(403);
  // The same path answers another role with 200, so the refusal above comes from the role and not
  // from a wrong address.
  expect((await ask('pharmacyassistant', '/pharmacy/dispensing')).status).toBe(200);
});

test('the front desk reads when somebody comes and to whom, and neither why nor that it is the HIV clinic', async () => {
  const { world, ask, patient } = await open();
  const clinic = (await world.records('ehr', 'departments')).find(each => each.name === 'ART Clinic')!;
  const visit = { departmentId: clinic._id, department: 'ART Clinic', reasonForVisit: 'HIV treatment' };
  const [booked] = await world.put('ehr', 'appointments', [
    {
      ...visit,
      _id: 'visit',
      patientId: patient._id,
      facilityId: harbour._id,
      doctorName: 'Daniel Okuk',
      scheduledDate: new Date().toISOString(),
      status: 'scheduled',
      notes: 'Collects ARVs',
    },
  ]);
  const { user: doctor } = await world.signIn('doctor');
  // The provider is added to the stored visit, whose other fields stay. The room is then looked up
  // through this doctor.
  await world.put('ehr', 'appointments', [{ _id: 'visit', providerId: doctor.id }]);
  const own = (await world.records('ehr', 'rooms')).find(each => each.doctorId === doctor.id)!;
  await world.put('ehr', 'rooms', [{ _id: own._id, closed: 'maintenance' }]);
  const closed = await ask('frontdesk', '/appointments/visit');
  expect(JSON.parse(closed.text).data.roomNumber, 'nobody is sent to a closed room').toBeUndefined();
  const staff = (await world.records('ehr', 'staff')).find(each => each.userId === doctor.id)!;
  // The doctor's own room is still closed, so the 14 can come only from the staff record.
  await world.put('ehr', 'staff', [{ _id: staff._id, room: '14' }]);
  const read = await ask('frontdesk', '/appointments/visit');
  expect(read.text).toContain('Daniel Okuk');
  expect(JSON.parse(read.text).data.roomNumber, 'they can tell the way').toBe('14');
  expect(read.text).not.toMatch(/HIV|ARV|ART Clinic/);
  expect(read.text).not.toContain(clinic._id);
  // Nor by asking who comes to that clinic.
  for (const [as, isTold] of [
    ['frontdesk', false],
    ['nurse', true],
  ] as const) {
    const list = await ask(as, `/appointments/all?departmentId=${clinic._id}`);
    expect([as, list.text.includes(booked!._id)]).toEqual([as, isTold]);
    // The total is checked beside the rows: a count above zero would tell that somebody comes to
    // the clinic even if no row were shown.
    expect([as, JSON.parse(list.text).total > 0]).toEqual([as, isTold]);
  }
  // The same text is put into the code and the room. Searching for it freely must find nothing, as
  // a hit would confirm the code, while the filter by room finds the visit and so proves that it
  // can be found.
  await world.put('ehr', 'appointments', [{ _id: 'visit', icdCode: 'B21', room: 'B21' }]);
  for (const [query, isFound] of [
    ['q=B21', false],
    ['room=B21', true],
  ] as const)
    expect((await ask('frontdesk', `/appointments/all?${query}`)).text.includes('"visit"')).toBe(isFound);
  // The form is what the front desk read before, with the clinic and the reason already hidden.
  // Saved whole with a new note, it must leave the stored clinic and reason as they were.
  const { patient: _, ...form } = JSON.parse(read.text).data;
  await ask('frontdesk', '/appointments/visit', 'PATCH', { ...form, notes: 'Comes by bus' });
  const kept = (await world.records('ehr', 'appointments')).find(({ _id }) => _id === 'visit');
  expect(kept).toMatchObject({ ...visit, notes: 'Comes by bus' });
});

test('what was found at a visit to a confidential clinic is read by those who treat the patient alone', async () => {
  const { world, ask, patient } = await open();
  const clinic = (await world.records('ehr', 'departments')).find(each => each.name === 'ART Clinic')!;
  // "Sore below" names no illness that a search for words would catch, so it is the department
  // alone that makes these findings confidential.
  const visit = {
    _id: 'visit',
    patientId: patient._id,
    facilityId: harbour._id,
    departmentId: clinic._id,
    type: 'OPD',
    status: 'completed',
    startedAt: new Date().toISOString(),
    symptoms: [{ symptomName: 'Sore below' }],
    diagnoses: [{ diagnosisText: 'Sore below' }],
    diagnosisNote: 'Sore below',
    chiefComplaints: [{ description: 'Sore below' }],
  };
  await world.put('ehr', 'encounters', [visit]);
  for (const [as, isTold] of [
    ['frontdesk', false],
    ['nurse', true],
  ] as const) {
    const { text } = await ask(as, `/encounters/patient/${patient._id}`);
    // The front desk still sees that there was a visit; what is held back is what was found at it.
    expect([as, text.includes('"visit"'), text.includes('Sore below')]).toEqual([as, true, isTold]);
  }
});

test('a clinic that is called like a person hides nobody’s name, and other words stay', async () => {
  const { world, ask, patient } = await open();
  const facilityId = harbour._id;
  // The confidential clinic shares its name with the patient's first name, and "Clinic", the word
  // shown in its place, is also the real name of another department. Replacing words blindly would
  // go wrong in both cases.
  await world.put('ehr', 'departments', [
    { _id: 'grace', name: 'Grace', confidential: true, facilityId },
    { _id: 'other', name: 'Clinic', facilityId },
  ]);
  const name = { firstName: 'Grace', lastName: 'Kila', fullName: 'Grace Kila' };
  await world.put('ehr', 'patients', [{ _id: patient._id, ...name }]);
  const booked = { _id: 'visit', patientId: patient._id, facilityId, status: 'scheduled' };
  const place = { departmentId: 'grace', department: 'Grace' };
  await world.put('ehr', 'appointments', [{ ...booked, ...place, notes: 'HIVES, HEARING AIDS' }]);
  const { data } = JSON.parse((await ask('frontdesk', '/appointments/visit')).text);
  expect(data).toMatchObject({
    department: 'Clinic',
    notes: 'HIVES, HEARING AIDS',
    patientName: 'Grace Kila',
    patient: { firstName: 'Grace', name: 'Grace Kila' },
  });
  // "Clinic" is exactly what the front desk was shown for the hidden department. With the id of
  // the other department beside it, it is a real move and must not be undone as a hidden value
  // sent back.
  const moved = { departmentId: 'other', department: 'Clinic' };
  await ask('frontdesk', '/appointments/visit', 'PATCH', moved);
  const kept = (await world.records('ehr', 'appointments')).find(({ _id }) => _id === 'visit');
  expect(kept).toMatchObject(moved);
});

test('an HIV result is for those who treat the patient, and leaves the hospital only with its category', async () => {
  const { world, ask, patient } = await open();
  const result = { _id: 'load', patientId: patient._id, facilityId: harbour._id, value: 48_000 };
  const told = { testCode: 'HIVVL', testName: 'HIV viral load', resultedAt: new Date().toISOString() };
  await world.put('ehr', 'lab-results', [{ ...result, ...told }]);
  const path = `/patient-medical-history/${patient._id}/lab-results`;
  const sheet = `/clinical-forms/INVESTIGATION_RESULT_SHEET/instances?patientId=${patient._id}`;
  for (const [as, isTold] of [
    ['doctor', true],
    ['nurse', true],
    ['frontdesk', false],
  ] as const)
    for (const list of [path, sheet])
      expect((await ask(as, list)).text.includes('HIV viral load'), `${as} ${list}`).toBe(isTold);

  const preview = async (includeSensitive: string[], as = 'doctor') =>
    (
      await ask(as, '/referrals/directory/history-preview', 'POST', {
        patientId: patient._id,
        historyScope: { preset: 'recent', includeSensitive },
      })
    ).text.includes('HIV viral load');
  // The doctor may read the result, and yet the preview leaves it out until its category is asked
  // for: 'recent' alone doesn't include it.
  expect([await preview([]), await preview(['hiv_sti'])]).toEqual([false, true]);
  // Nobody else gets to read it by asking for it in a summary.
  expect(await preview(['hiv_sti'], 'frontdesk')).toBe(false);
  const summary = { preset: 'recent', sensitiveCategories: ['hiv_sti'] };
  for (const as of ['doctor', 'frontdesk']) {
    const { text } = await ask(as, `/patients/${patient._id}/summary/preview`, 'POST', summary);
    expect(text.includes('HIV'), as).toBe(as === 'doctor');
  }
  const share = {
    _id: 's',
    patientId: patient._id,
    status: 'approved',
    requestedScope: { preset: 'recent' },
  };
  // The approved share names no sensitive category, which is why the other hospital gets the
  // history with status 200 but without this result.
  const between = { sourceFacilityId: harbour._id, requestingFacilityId: hilltop._id };
  await world.put('ehr', 'data-sharing', [{ ...share, ...between }]);
  const there = await ask('doctor2', path);
  expect([there.status, there.text.includes('HIV viral load')]).toEqual([200, false]);
  const printed = await ask('doctor2', `/patients/${patient._id}/summary/preview`, 'POST', summary);
  // The patient's name has to be there, so the missing result cannot be explained by an empty or
  // refused summary.
  expect(
    [patient.fullName, 'HIV viral load'].map(words => printed.text.includes(String(words))),
    'what was not shared stands in no summary that they print',
  ).toEqual([true, false]);
});

test('a sheet with HIV on it is printed by those who treat the patient', async () => {
  const { world, ask, patient } = await open();
  const { _id: patientId } = patient;
  const sheet = { patientId, facilityId: harbour._id, formCode: 'CONTINUATION_SHEET', authorName: 'Dr Okuk' };
  await world.put('ehr', 'clinical-form-entries', [{ ...sheet, _id: 'note', content: 'Coughs\nHIV known' }]);
  // Its code tells it, whatever the words beside it.
  const visit = { patientId, facilityId: harbour._id, type: 'OPD', startedAt: new Date().toISOString() };
  // The words say "Pregnancy" and nothing more; the visit must be held back because of its code.
  await world.put('ehr', 'encounters', [
    { ...visit, _id: 'visit', diagnosis: 'Pregnancy', icdCode: 'O98.7' },
  ]);
  const path = `/clinical-forms/${sheet.formCode}`;
  for (const [as, isTold, status] of [
    ['nurse', true, 200],
    ['frontdesk', false, 403],
  ] as const) {
    const { text } = await ask(as, `${path}/instances?patientId=${patientId}`);
    // In the list the sheet stays visible with its author, and just the content is cut. On paper
    // nothing is cut: the whole print is refused with 403.
    expect([as, text.includes('Dr Okuk'), text.includes('HIV known')]).toEqual([as, true, isTold]);
    for (const paper of [`${path}/print?patientId=${patientId}`, '/documents/pdf/visit-summary/visit'])
      expect([as, paper, (await ask(as, paper)).status]).toEqual([as, paper, status]);
  }
});

test('sensitive answers are for doctors and their author, and stay when somebody else corrects the rest', async () => {
  const { world, ask } = await open();
  // More than two answers are needed: one becomes sensitive, one depends on it, and at least one
  // is left for the head nurse to read and send back.
  const entry = (await world.records('ehr', 'custom-form-entries')).find(
    each => each.current && each.status === 'recorded' && Object.keys(each.data as object).length > 2,
  )!;
  const form = (await world.records('ehr', 'custom-forms')).find(each => each.formCode === entry.formCode)!;
  const [secret = '', asked = ''] = Object.keys(entry.data as object);
  const conditional = { field: secret, operator: 'not_equals', value: 'never' };
  // Each version of the form is marked, so it doesn't matter which of them the entry was filled in
  // with.
  const versions = (form.versions as { fields: { code: string }[] }[]).map(version => ({
    ...version,
    fields: version.fields.map(field => ({
      ...field,
      sensitive: field.code === secret,
      // Asked after a certain answer alone, it gives that answer away.
      ...(field.code === asked && { conditional }),
    })),
  }));
  await world.put('ehr', 'custom-forms', [{ _id: form._id, versions }]);
  const read = async (as: string, id: unknown) =>
    JSON.parse((await ask(as, `/custom-forms/entries/${id}`)).text).data;
  const whole = await read('doctor', entry._id);
  const cut = await read('headnurse', entry._id);
  expect([secret, asked].map(code => [code in whole.data, code in cut.data])).toEqual([
    [true, false],
    [true, false],
  ]);
  // The head nurse sends back only the answers she could see. The two missing ones must be carried
  // over from the old entry, not taken as deleted.
  const amended = await ask('headnurse', `/custom-forms/entries/${entry._id}/amend`, 'POST', {
    data: cut.data,
    reason: 'A slip',
  });
  expect(amended.status).toBe(201);
  const id = JSON.parse(amended.text).data._id;
  expect((await read('doctor', id)).data).toMatchObject(whole.data);
  // Having made the correction doesn't open the sensitive answer to her, though the new entry came
  // from her request.
  expect(secret in (await read('headnurse', id)).data).toBe(false);
});

test('who treats nobody reads of no HIV among a patient’s illnesses and medicines, and takes it off no list by saving the others', async () => {
  const { world, ask, patient } = await open();
  const { _id, facilityId } = patient;
  const kept = async () => (await world.records('ehr', 'patients')).find(each => each._id === _id)!;
  await world.put('ehr', 'patients', [{ _id, chronicConditions: 'Asthma, HIV infection' }]);
  const listed = { patientId: _id, status: 'active', facilityId };
  // The second illness is worded without HIV and is recognised by its code, while the text list on
  // the patient above is recognised by its words.
  await world.put('ehr', 'conditions', [
    { ...listed, _id: 'c1', condition: 'Asthma', icdCode: 'J45' },
    { ...listed, _id: 'c2', condition: 'Retroviral disease', icdCode: 'B24' },
  ]);
  // Also where the patient stands in something else.
  await world.put('ehr', 'beds', [{ _id: 'b1', facilityId, patientId: _id, status: 'occupied' }]);
  const order = { patientId: _id, facilityId, kind: 'medication', status: 'active', frequency: 'daily' };
  await world.put('ehr', 'orders', [
    { ...order, _id: 'o1', medicationName: 'Asthma spray' },
    { ...order, _id: 'o2', medicationName: 'tenofovir-lamivudine-dolutegravir' },
  ]);
  // Each path is paired with the word that would give the illness away there: the medicine, the
  // text list or the coded condition. "Asthma" must appear in each answer, so the rest of the list
  // is not lost with it.
  for (const [path, secret] of [
    [`/medications/orders/patient/${_id}/active`, 'tenofovir'],
    [`/patient-medical-history/${_id}/summary`, 'tenofovir'],
    [`/patients/${_id}`, 'HIV'],
    [`/patients?search=${patient.mrn}`, 'HIV'],
    ['/bed-management/beds/b1', 'HIV'],
    [`/patient-medical-history/${_id}/conditions`, 'Retroviral'],
  ] as const)
    for (const as of ['frontdesk', 'doctor']) {
      const { text } = await ask(as, path);
      expect([as, path, text.includes('Asthma'), text.includes(secret)]).toEqual([
        as,
        path,
        true,
        as === 'doctor',
      ]);
    }
  // The front desk never saw "HIV infection", so its absence from what they save is no deletion:
  // it is put back behind "Asthma, Gout". The doctor below saw the whole list, and what they leave
  // out is gone.
  await ask('frontdesk', `/patients/${_id}`, 'PATCH', { chronicConditions: 'Asthma, Gout' });
  expect(await kept()).toMatchObject({ chronicConditions: 'Asthma, Gout, HIV infection' });
  await ask('doctor', `/patients/${_id}`, 'PATCH', { chronicConditions: 'Gout' });
  expect(await kept()).toMatchObject({ chronicConditions: 'Gout' });
});
