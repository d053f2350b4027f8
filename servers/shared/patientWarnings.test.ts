import { beforeEach, expect, test } from 'vitest';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { patientService } from '#areas/patients/services/patientService';
import { resultConcerns, resultsIn } from '#core/clinical/resultDangers';
import { apiClient } from '#core/http/apiClient';
import { recordOf } from '#core/kit/answers';
import { addDays, formatDay, toIsoDay } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';

let world: TestWorld;
let facilityId: string;
const today = toIsoDay(new Date());
const ago = (days: number) => addDays(today, -days);
const _id = 'p1';
const own = { patientId: _id, enrolmentId: 'e1' };

beforeEach(async () => {
  ({ world, facilityId } = await startWork('doctor', { sample: false }));
  await world.put('ehr', 'patients', [{ _id, fullName: 'Anna Vagi', gender: 'female', isActive: true }]);
  await world.put('ehr', 'department-enrolments', [{ _id: 'e1', patientId: _id, status: 'active' }]);
});

const told = async () => (await patientService.getById(_id)).warnings?.map(({ text }) => text);

const discharge = (dischargeOutcome: string) =>
  apiClient.patch('/inpatient/admissions/visit/discharge', { dischargeOutcome });

const pregnancy = {
  ...own,
  _id: 'g1',
  status: 'active',
  ancVisits: [],
  estimatedDeliveryDate: addDays(today, 28),
};
const inLabour = {
  _id: 'visit',
  patientId: _id,
  type: 'ED',
  startedAt: `${today}T00:10:00Z`,
  reasonForVisit: 'Labour',
};
const slowHeart = {
  _id: 'count',
  formCode: 'RECORD_OF_LABOUR',
  patientId: _id,
  fetalHeart: 84,
  observedAt: new Date().toISOString(),
  // Known once the world is open.
  get facilityId() {
    return facilityId;
  },
};
const usualHeart = {
  ...slowHeart,
  _id: 'next',
  fetalHeart: 140,
  observedAt: new Date(Date.now() + 1).toISOString(),
  get facilityId() {
    return facilityId;
  },
};
const phq9 = {
  ...own,
  _id: 'm1',
  instrument: 'phq9',
  answers: [3, 3, 3, 3, 3, 3, 3, 3, 3],
  administeredOn: ago(1),
};
const risk = { ...own, _id: 'r1', assessedOn: today, createdAt: `${today}T08:00:00Z`, riskToSelf: 'high' };
const unfit = {
  _id: 'f1',
  patientId: _id,
  formCode: 'PRE_OPERATIVE_ASSESSMENT',
  data: {
    fit: 'no',
    anaesthetics: true,
    anaesthetics_detail: 'high fever, her brother died',
    blood_thinners: true,
    blood_thinners_detail: 'warfarin, yesterday',
  },
  get facilityId() {
    return facilityId;
  },
};
const swab = {
  _id: 'c1',
  bookingId: 'b1',
  countType: 'swab',
  initialCount: 10,
  recordedAt: `${ago(3)}T08:00:00Z`,
};

test.each<[told: string[], found: Record<string, object[]>]>([
  [[], {}],
  [['Pregnant, 36 weeks'], { pregnancies: [pregnancy] }],
  // Of a record that nobody has closed the weeks would go on for ever.
  [[], { pregnancies: [{ ...pregnancy, estimatedDeliveryDate: ago(60) }] }],
  // Nor does it hide the next one, also when somebody closes it today.
  ...['active', 'delivered'].map((status): [string[], Record<string, object[]>] => [
    ['Pregnant'],
    {
      pregnancies: [{ ...pregnancy, status, estimatedDeliveryDate: ago(600), closedAt: `${today}T08:00Z` }],
      'hiv-visits': [{ _id: 'v', enrolmentId: 'e1', visitDate: ago(9), pregnant: true }],
    },
  ]),
  [
    ['Pregnant, 36 weeks'],
    {
      'hiv-visits': [
        {
          _id: 'v',
          enrolmentId: 'e1',
          visitDate: ago(9),
          pregnant: true,
          edd: pregnancy.estimatedDeliveryDate,
        },
      ],
    },
  ],
  // A child that was born elsewhere, and whom the ART clinic follows, ends it as well.
  [
    [expect.stringMatching(/^Gave birth /)],
    {
      pregnancies: [pregnancy],
      'hiv-visits': [{ _id: 'v', enrolmentId: 'e1', visitDate: ago(9), pregnant: true }],
      'hiv-infants': [{ _id: 'i', enrolmentId: 'e1', name: 'Ada', dob: ago(3), tests: [] }],
    },
  ],
  // Whoever comes in labour may have seen no clinic before.
  [['Pregnant'], { encounters: [inLabour] }],
  [['Pregnant'], { encounters: [{ ...inLabour, type: 'IPD', reasonForVisit: 'In labour: waters broke' }] }],
  // The admission keeps the reason of the visit before it, in which the pregnancy has ended.
  [
    [],
    {
      encounters: [inLabour, { ...inLabour, _id: 'stay', type: 'IPD', startedAt: `${today}T00:30:00Z` }],
      pregnancies: [{ _id: 'p', patientId: _id, status: 'terminated', closedAt: `${today}T00:20:00Z` }],
    },
  ],
  [
    [expect.stringMatching(/^Gave birth /)],
    { encounters: [inLabour], births: [{ _id: 'b', motherId: _id, dateOfBirth: `${today}T00:30:00Z` }] },
  ],
  // Nobody shall congratulate her.
  [
    [expect.stringMatching(/^Gave birth .*, baby died$/)],
    {
      births: [{ _id: 'b', motherId: _id, recordType: 'stillbirth', dateOfBirth: `${today}T00:30:00Z` }],
    },
  ],
  // Nor take the other twin for dead.
  [
    [expect.stringMatching(/^Gave birth .*, 1 of 2 babies died$/)],
    {
      births: ['stillbirth', 'birth'].map(recordType => ({
        _id: recordType,
        motherId: _id,
        recordType,
        dateOfBirth: `${today}T00:30:00Z`,
      })),
    },
  ],
  [['Fetal heart 84 bpm', 'Pregnant'], { encounters: [inLabour], 'clinical-form-entries': [slowHeart] }],
  // The next count is that of the same child, or of its twin.
  ...[false, true].map((isTwins): [string[], Record<string, object[]>] => [
    [...(isTwins ? ['Fetal heart 84 bpm'] : []), 'Pregnant, 36 weeks'],
    { pregnancies: [{ ...pregnancy, isTwins }], 'clinical-form-entries': [slowHeart, usualHeart] },
  ]),
  // A hospital's own form asks for it, too.
  [
    ['Blood loss 700 mL in 2 observations'],
    {
      'custom-forms': [
        {
          _id: 'form',
          formCode: 'CF_BIRTH',
          versions: [
            {
              version: 3,
              sections: [{ key: 'after', title: 'After the birth', repeating: true }],
              fields: ['Uterus', 'Blood loss'].map(label => ({
                code: label,
                label,
                type: 'number',
                section: 'after',
              })),
            },
          ],
        },
      ],
      'custom-form-entries': [
        {
          ...slowHeart,
          get facilityId() {
            return facilityId;
          },
          formCode: 'CF_BIRTH',
          version: 3,
          data: { after: [{ 'Blood loss': 300 }, { 'Blood loss': 400 }] },
          submittedAt: new Date().toISOString(),
        },
      ],
    },
  ],
  // Two of three are born, and the last one is in danger.
  [
    ['Fetal heart 84 bpm', expect.stringMatching(/^Gave birth /)],
    {
      'clinical-form-entries': [slowHeart],
      births: [20, 10].map(minutes => ({
        _id: `${minutes} minutes ago`,
        motherId: _id,
        isMultipleBirth: true,
        multipleDeliveryGroupId: 'triplets',
        dateOfBirth: new Date(Date.now() - minutes * 60_000).toISOString(),
      })),
    },
  ],
  // What was heard before midnight is often written down after it.
  [
    [expect.stringMatching(/^Gave birth /)],
    {
      'clinical-form-entries': [slowHeart],
      births: [
        { _id: 'b1', motherId: _id, dateOfBirth: new Date(Date.now() - 20 * 3_600_000).toISOString() },
      ],
    },
  ],
  // Of twins nobody waits for a third one: their mother would be in danger all day because of a late line.
  [
    [expect.stringMatching(/^Gave birth /)],
    {
      'clinical-form-entries': [
        {
          ...slowHeart,
          observedAt: new Date(Date.now() - 70 * 60_000).toISOString(),
          get facilityId() {
            return facilityId;
          },
        },
      ],
      births: [90, 75].map(minutes => ({
        _id: `${minutes} minutes ago`,
        motherId: _id,
        isMultipleBirth: true,
        dateOfBirth: new Date(Date.now() - minutes * 60_000).toISOString(),
      })),
    },
  ],
  // Nobody waits for another twin a day later, however long their mother stays.
  [
    [expect.stringMatching(/^Gave birth /)],
    {
      encounters: [
        {
          ...inLabour,
          type: 'IPD',
          status: 'active',
          startedAt: `${ago(3)}T08:00:00Z`,
          get facilityId() {
            return facilityId;
          },
        },
      ],
      'clinical-form-entries': [
        {
          ...slowHeart,
          observedAt: `${ago(2)}T10:20:00Z`,
          get facilityId() {
            return facilityId;
          },
        },
      ],
      births: ['10:00', '10:10'].map(time => ({
        _id: time,
        motherId: _id,
        isMultipleBirth: true,
        dateOfBirth: `${ago(2)}T${time}:00Z`,
      })),
    },
  ],
  // Once the child is born its heart is counted as its own.
  [
    [expect.stringMatching(/^Gave birth /)],
    {
      'clinical-form-entries': [slowHeart],
      births: [{ _id: 'b', motherId: _id, dateOfBirth: new Date().toISOString() }],
    },
  ],
  // A cycle of weeks ago may have left somebody without defence; one of last summer has not.
  ...(
    [
      ['chemotherapy', 11, [`Chemotherapy ${formatDay(ago(11), 'short')} (Paclitaxel)`]],
      ['chemotherapy', 60, []],
      ['hormone_therapy', 11, []],
    ] as const
  ).map(([modality, days, told]): [string[], Record<string, object[]>] => [
    [...told],
    {
      'treatment-courses': [{ ...own, _id: 'course', modality, regimen: 'Paclitaxel' }],
      'treatment-cycles': [
        { ...own, _id: 'given', courseId: 'course', givenDate: ago(days) },
        { ...own, _id: 'next', courseId: 'course', scheduledDate: ago(-10) },
      ],
    },
  ]),
  // Who has withdrawn, or is only asked questions, gets nothing that could harm beside another medicine.
  [
    ['In trial HT-04'],
    {
      'research-studies': [
        { _id: 'pill', protocolNumber: 'HT-04', status: 'paused', studyType: 'interventional' },
        { _id: 'drops', protocolNumber: 'EY-01', status: 'recruiting', studyType: 'interventional' },
        { _id: 'sleep', protocolNumber: 'SL-01', status: 'recruiting', studyType: 'observational' },
      ],
      'research-candidates': ['pill', 'drops', 'sleep'].map(studyId => ({
        _id: studyId,
        studyId,
        patientId: _id,
        stage: 'enrolled',
        withdrawn: studyId === 'drops',
      })),
    },
  ],
  [['Thoughts of suicide, not assessed yet'], { 'psych-measures': [phq9] }],
  [
    [`Thoughts of suicide on ${formatDay(ago(90), 'short')}, never assessed`],
    { 'psych-measures': [{ ...phq9, administeredOn: ago(90) }] },
  ],
  [[], { 'psych-measures': [{ ...phq9, administeredOn: ago(400) }] }],
  [['High risk of suicide'], { 'psych-measures': [phq9], 'psych-risk-assessments': [risk] }],
  [
    [],
    {
      'psych-measures': [phq9],
      'psych-risk-assessments': [
        risk,
        { ...risk, _id: 'r2', riskToSelf: 'low', createdAt: `${today}T09:00:00Z` },
      ],
    },
  ],
  [
    [
      `Not fit for an operation, ${formatDay(today, 'short')}`,
      'Trouble with an anaesthetic: high fever, her brother died',
      `Takes blood thinners (asked ${formatDay(today, 'short')}): warfarin, yesterday`,
    ],
    {
      'theatre-bookings': [{ _id: 'b1', patientId: _id, status: 'scheduled' }],
      'clinical-form-entries': [unfit],
    },
  ],
  [
    ['Operated on: swab count does not fit'],
    {
      'theatre-bookings': [{ _id: 'b1', patientId: _id, status: 'completed' }],
      'theatre-counts': [{ ...swab, finalCount: 9 }],
    },
  ],
  [
    [],
    {
      'theatre-bookings': [{ _id: 'b1', patientId: _id, status: 'completed' }],
      'theatre-counts': [{ ...swab, finalCount: 10 }],
      'clinical-form-entries': [unfit],
    },
  ],
  // Of a baby a lower temperature is dangerous.
  [
    ['SpO₂ 82 %', 'Temperature 35.2 °C'],
    {
      patients: [{ _id, dateOfBirth: ago(3) }],
      'patient-vitals': [
        { kind: 'oxygen-saturation', value: 82, unit: '%' },
        { kind: 'temperature', value: 35.2, unit: 'C' },
      ].map(({ kind, value, unit }) => ({
        _id: kind,
        patientId: _id,
        kind,
        value,
        unit,
        recordedAt: new Date().toISOString(),
      })),
    },
  ],
  [
    ['May have an older record: MRN7'],
    {
      patients: [
        { _id, firstName: 'Anna', lastName: 'Vagi' },
        // However many have this name elsewhere.
        ...Array.from({ length: 20 }, (_, index) => ({
          _id: `elsewhere ${index}`,
          firstName: 'Anna',
          lastName: 'Vagi',
          facilityId: 'elsewhere',
        })),
        { _id: 'old', firstName: 'ANNA', lastName: 'Vagi', dateOfBirth: '1981-04-02', mrn: 'MRN7' },
      ],
    },
  ],
  // Of another name, as one desk heard it, and typed as it is printed: a number is nobody else's.
  [
    ['Same ID number as MRN7, allergic to Latex'],
    {
      patients: [
        { _id, firstName: 'Anna', lastName: 'Vagi', voterId: 'V71' },
        {
          _id: 'old',
          firstName: 'Ana',
          lastName: 'Wagi',
          voterId: 'v 7-1',
          mrn: 'MRN7',
          allergies: ['Latex'],
        },
      ],
    },
  ],
  // Children who were registered by their mother's card; "N/A" is nobody's number.
  [
    [],
    {
      patients: [
        {
          _id,
          firstName: 'Anna',
          lastName: 'Vagi',
          dateOfBirth: '2020-01-05',
          nationalId: 'N7',
          voterId: 'N/A',
        },
        { _id: 'mother', nationalId: 'N7', dateOfBirth: '1990-01-05', allergies: ['Latex'] },
        {
          _id: 'sister',
          nationalId: 'N7',
          firstName: 'Ruth',
          dateOfBirth: '2018-03-02',
          allergies: ['Latex'],
        },
        { _id: 'other', voterId: 'N/A', allergies: ['Latex'] },
      ],
    },
  ],
  // Twins without a name have nothing but their mother's.
  [
    [],
    { patients: [_id, 'twin'].map(each => ({ _id: each, lastName: 'Vagi Tau', dateOfBirth: '2020-01-05' })) },
  ],
  ...[
    {
      dateOfBirth: '1981-04-02T00:00:00.000Z',
      allergies: ['Latex'],
      texts: ['Same name and birth date as MRN7, allergic to Latex'],
    },
    { gender: 'unknown', texts: ['Same name and birth date as MRN7'] },
    // A death that was recorded for the wrong one of two records takes no allergy away from whoever lives.
    {
      isDeceased: true,
      allergies: ['Latex'],
      texts: ['Same name and birth date as MRN7 (recorded as deceased), allergic to Latex'],
    },
    { gender: 'male', texts: [] },
    { dateOfBirth: '1982-04-02', texts: [] },
    { dateOfBirth: '1982-01-01', isGuess: true, texts: ['May have an older record: MRN7'] },
    { dateOfBirth: '1992-01-01', isGuess: true, texts: [] },
    { facilityId: 'elsewhere', texts: [] },
  ].map(
    ({
      texts,
      isGuess,
      dateOfBirth = '1981-04-02',
      gender = 'female',
      facilityId,
      allergies,
      isDeceased,
    }): [string[], Record<string, object[]>] => [
      texts,
      {
        patients: [
          { _id, firstName: 'Anna', lastName: 'Vagi', dateOfBirth, dateOfBirthEstimated: isGuess },
          {
            _id: 'old',
            firstName: 'Anna',
            lastName: 'Vagi',
            gender,
            isDeceased,
            dateOfBirth: '1981-04-02',
            mrn: 'MRN7',
            facilityId,
            allergies,
          },
        ],
      },
    ],
  ),
])('the head of a patient says %j', async (texts, found) => {
  for (const [table, rows] of Object.entries(found)) await world.put('ehr', table, rows as { _id: string }[]);
  expect(await told()).toEqual(texts);
});

test.each([
  ['the case officer', 'officer'],
  ['whoever runs the clinic', ''],
])('new thoughts of suicide are told to %s, who has heard of those of last spring', async (_, officer) => {
  await world.put('ehr', 'psych-measures', [{ ...phq9, administeredOn: ago(200) }]);
  await world.put('ehr', 'departments', [{ _id: 'd', name: 'Outpatients', facilityId, isActive: true }]);
  const { user } = await workAs(world, 'doctor');
  const member = { departmentId: 'd', userId: user.id, memberRole: 'department_admin', status: 'active' };
  await world.put('ehr', 'department-members', [
    { _id: 'm', ...member },
    { _id: 'other', ...member, userId: 'lead' },
  ]);
  await world.put('ehr', 'department-enrolments', [
    { _id: 'e1', departmentId: 'd', facilityId, assignedOfficerId: officer },
  ]);
  await departmentWorkspaceService.setRiskFactors('d', 'e1', { suicidal: true });
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ title: 'Risk of suicide', recipientUserId: officer || 'lead' }),
  );
});

test.each([
  ['ED', () => apiClient.post('/emergency/visit/discharge', { outcome: 'Absconded' }), true],
  ['ED', () => apiClient.post('/emergency/visit/discharge', { outcome: 'Discharged home' }), false],
  ['IPD', () => discharge('absconded'), true],
  ['IPD', () => discharge('lhaor'), true],
  ['IPD', () => discharge('discharged'), false],
])(
  'who answers in Mental Health for somebody at risk hears when they leave (%s) against advice',
  async (type, leave, isTold) => {
    await world.put('ehr', 'departments', [{ _id: 'd', facilityId, specialtyModule: 'psychiatry' }]);
    await world.put('ehr', 'department-enrolments', [
      { _id: 'e1', departmentId: 'd', facilityId, assignedOfficerId: 'officer' },
    ]);
    await world.put('ehr', 'psych-risk-assessments', [risk]);
    const visit = {
      _id: 'visit',
      patientId: _id,
      type,
      status: 'active',
      startedAt: new Date().toISOString(),
    };
    await world.put('ehr', 'encounters', [{ ...visit, facilityId }]);
    await leave();
    const heard = (await world.records('ehr', 'notifications')).filter(
      each => each.recipientUserId === 'officer',
    );
    expect(heard.map(({ title }) => title)).toEqual(isTold ? ['Left with a risk of suicide'] : []);
  },
);

test('whoever is let go before an emergency operation is asked about, and the surgeon hears of it', async () => {
  const startedAt = new Date().toISOString();
  const visit = { _id: 'visit', patientId: _id, facilityId, type: 'ED', status: 'active', startedAt };
  await world.put('ehr', 'encounters', [visit]);
  const operation = { procedureNameSnapshot: 'Splenectomy', surgeonId: 'surgeon', nursingStaff: [] };
  const planned = { status: 'confirmed', isEmergency: true, scheduledStart: startedAt, durationMinutes: 60 };
  await world.put('ehr', 'theatre-bookings', [
    { _id: 'b1', patientId: _id, facilityId, ...operation, ...planned },
  ]);
  expect(await told()).toEqual([expect.stringMatching(/^Emergency operation \d\d:\d\d$/)]);
  await apiClient.post('/emergency/visit/discharge', { outcome: 'Discharged home' });
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ title: 'Discharged before an operation', recipientUserId: 'surgeon' }),
  );
});

test.each([
  ['assessed', { 'psych-risk-assessments': [risk] }],
  ['told', { 'psych-measures': [{ ...phq9, administeredOn: today, createdAt: risk.createdAt }] }],
])(
  'a risk of suicide comes with the moment at which it was %s: a "stable" of that morning did not know of it',
  async (_how, records) => {
    for (const [table, rows] of Object.entries(records)) await world.put('ehr', table, rows);
    const { warnings } = await patientService.getById(_id);
    expect(warnings).toMatchObject([{ kind: 'suicide', at: risk.createdAt }]);
  },
);

test('the emergency board names who must not be left alone, and what the laboratory found, whatever they came for', async () => {
  await world.put('ehr', 'psych-measures', [phq9]);
  const own = { patientId: _id, facilityId };
  const [now, weeksAgo] = [new Date().toISOString(), `${ago(20)}T08:00:00Z`];
  await world.put('ehr', 'critical-results', [
    { ...own, _id: 'k', testName: 'Potassium', value: '6.9 mmol/L' },
    {
      ...own,
      _id: 'h',
      testName: 'Haemoglobin',
      value: '6 g/dL',
      resultedAt: weeksAgo,
      acknowledgedAt: weeksAgo,
    },
  ]);
  await world.put('ehr', 'imaging-requests', [
    {
      ...own,
      _id: 'i',
      bodyPart: 'Chest',
      status: 'reported',
      resultStatus: 'critical',
      impression: 'Air. '.repeat(20),
    },
  ]);
  const prick = { kind: 'glucose', unit: 'mg/dL', value: 41, recordedAt: now };
  await world.put('ehr', 'patient-vitals', [{ ...own, _id: 's', ...prick }]);
  const visit = { ...own, _id: 'visit', type: 'ED', status: 'active', startedAt: now, reasonForVisit: 'Cut' };
  await world.put('ehr', 'encounters', [visit]);
  const triage = { emergencyVisitId: 'visit', recordedAt: now, vitals: { consciousnessLevel: 'pain' } };
  await world.put('ehr', 'emergency-triages', [{ ...own, _id: 't', ...triage }]);
  // Whoever opens the record from another list reads it, too.
  const [seen] = (await told()) ?? [];
  expect(seen).toMatch(/^Answers to pain only, \d\d:\d\d$/);
  // A "stable" from before did not know of it.
  const { warnings = [] } = await patientService.getById(_id);
  expect(warnings.filter(({ kind, at }) => at && ['triage', 'suicide'].includes(kind))).toHaveLength(2);
  const lookedAgain = { recordedAt: new Date(Date.now() + 120_000).toISOString(), triageAssessment: {} };
  await world.put('ehr', 'emergency-triages', [{ ...own, _id: 't2', ...triage, ...lookedAgain, vitals: {} }]);
  expect((await told())?.[0], 'the time at which it was seen').toBe(seen);
  expect(recordOf(await apiClient.get('/emergency/visit'))).toMatchObject({
    suicideWarnings: ['Thoughts of suicide, not assessed yet'],
    criticalResults: ['Potassium 6.9 mmol/L', 'Chest: critical', 'Blood sugar 41 mg/dL'],
  });
  // The ward relies on it until somebody there has seen how awake she is; a reading tells nothing of that.
  const later = new Date(Date.now() + 1).toISOString();
  await world.put('ehr', 'encounters', [
    { ...visit, status: 'completed', edStatus: 'admitted', endedAt: later },
    { ...own, _id: 'stay', type: 'IPD', status: 'active', startedAt: later },
  ]);
  expect((await told())?.[0]).toMatch(/^Answers to pain only/);
  const seenAt = new Date(Date.now() + 2_000).toISOString();
  await world.put('ehr', 'patient-vitals', [{ ...own, ...prick, _id: 'w', value: 90, recordedAt: seenAt }]);
  expect((await told())?.[0]).toMatch(/^Answers to pain only/);
  const seenAwake = async (total: number) => {
    const scores = [{ code: 'gcs', label: 'Glasgow coma score', total }];
    await world.put('ehr', 'custom-form-entries', [{ ...own, _id: 'f', scores, submittedAt: seenAt }]);
    return (await told())?.join();
  };
  expect(await seenAwake(14)).not.toMatch(/pain|GCS/);
  expect(await seenAwake(6)).toContain('GCS 6');
});

test('a birth ends the pregnancy and is told for six weeks; the cashier reads none of it', async () => {
  const delivered = {
    ...pregnancy,
    status: 'delivered',
    delivery: { deliveredAt: new Date(`${ago(20)}T12:00`).toISOString(), mode: 'vaginal' },
  };
  await world.put('ehr', 'pregnancies', [delivered]);
  expect((await patientService.getById(_id)).pregnancy?.bornAt).toBe(ago(20));
  expect(await told()).toEqual([expect.stringMatching(/^Gave birth /)]);
  await workAs(world, 'billing');
  expect(await told()).toEqual([]);
  await workAs(world, 'doctor');
  await world.put('ehr', 'pregnancies', [
    { ...delivered, delivery: { deliveredAt: `${ago(50)}T12:00:00Z` } },
  ]);
  expect(await told()).toEqual([]);
});

test('each critical value of a panel is told, not the first alone', async () => {
  const fields = [
    { testName: 'Sodium', value: 118, unit: 'mmol/L' },
    { testName: 'Potassium', value: 7.1, unit: 'mmol/L' },
  ];
  const result = { _id: 'u', patientId: _id, facilityId, panel: 'Electrolytes', fields };
  await world.put('ehr', 'critical-results', [{ ...result, testName: 'Sodium', value: '118 mmol/L' }]);
  expect(await told()).toEqual(['Sodium 118 mmol/L', 'Potassium 7.1 mmol/L']);
});

test('the desk reads that a result is critical, and not that it is one of HIV', async () => {
  const result = { _id: 'h', patientId: _id, facilityId, panel: 'HIV viral load' };
  await world.put('ehr', 'critical-results', [{ ...result, testName: 'Viral load', value: '90000' }]);
  expect(await told()).toEqual(['Viral load 90000']);
  await workAs(world, 'frontdesk');
  expect(await told()).toEqual(['Laboratory result critical']);
});

test.each([
  ['in which confidential clinic', { type: 'OPD', departmentId: 'art' }],
  ['that it is for HIV, also in an ordinary ward', { type: 'IPD', departmentId: 'med', icdCode: 'B20' }],
])('the desk reads that somebody is here, and not %s', async (_, stay) => {
  await world.put('ehr', 'departments', [{ _id: 'art', name: 'ART Clinic', confidential: true, facilityId }]);
  const visit = { _id: 'v', patientId: _id, facilityId, status: 'active', ...stay };
  const department = stay.departmentId === 'art' ? 'ART Clinic' : 'Medicine';
  const why = { department, diagnosis: 'HIV disease', startedAt: `${today}T08:00:00Z` };
  const care = {
    patientId: _id,
    facilityId,
    departmentId: stay.departmentId,
    role: 'primary',
    doctorId: 'd',
  };
  await world.put('ehr', 'care-assignments', [{ _id: 'c', ...care }]);
  await world.put('ehr', 'encounters', [{ ...visit, ...why }]);
  const lists = ['visits', 'timeline', 'summary'].map(part => `/patient-medical-history/${_id}/${part}`);
  const record = [`/patients/${_id}`, `/encounters/patient/${_id}`];
  const read = (path: string) => apiClient.get(path).then(answer => JSON.stringify(answer));
  const ofAll = ['/patients/directory', '/encounters/facility-patients'];
  ofAll.push(stay.type === 'IPD' ? '/inpatient/admissions/v2' : `/patients/${_id}/care-team`);
  for (const path of [...record, ...lists, ...ofAll]) {
    await workAs(world, 'doctor');
    expect(await read(path), path).toMatch(/ART Clinic|HIV/);
    await workAs(world, 'frontdesk');
    expect(await read(path), path).not.toMatch(/ART Clinic|HIV/);
  }
});

const hour = (ago: number) => new Date(Date.now() - ago * 3_600_000).toISOString();

test('what somebody has noted stays a danger until it was measured again, in the laboratory or at the bed', async () => {
  const found = { patientId: _id, facilityId, resultedAt: hour(5), acknowledgedAt: hour(4) };
  const by = { acknowledgedByName: 'Paul Ravu' };
  await world.put('ehr', 'critical-results', [
    { ...found, ...by, _id: 'k', testName: 'Potassium', value: '6.9 mmol/L' },
    { ...found, ...by, _id: 's', testName: 'Glucose', value: '2.1 mmol/L', note: 'Dextrose\ngiven' },
    // Treated for days, and never measured again.
    { ...found, ...by, _id: 'c', testName: 'Blood culture', value: 'Klebsiella', acknowledgedAt: hour(30) },
  ]);
  const noted = (value: string, note = '') =>
    expect.stringMatching(RegExp(`^${value}, noted .*\\d\\d:\\d\\d by Paul Ravu${note}$`));
  expect(await told()).toEqual([
    noted('Potassium 6.9 mmol/L'),
    noted('Glucose 2.1 mmol/L', ': Dextrose given'),
  ]);

  const reading = { patientId: _id, facilityId, kind: 'glucose', unit: 'mg/dL' };
  await world.put('ehr', 'patient-vitals', [{ ...reading, _id: 'v1', value: 41.26, recordedAt: hour(2) }]);
  expect(await told()).toEqual([noted('Potassium 6.9 mmol/L'), 'Blood sugar 41 mg/dL']);

  await world.put('ehr', 'patient-vitals', [{ ...reading, _id: 'v2', value: 110, recordedAt: hour(1) }]);
  const potassium = { patientId: _id, facilityId, testName: 'Potassium', unit: 'mmol/L', value: 4.4 };
  await world.put('ehr', 'lab-results', [{ ...potassium, collectedAt: hour(6), resultedAt: hour(1) }]);
  expect(await told()).toEqual([noted('Potassium 6.9 mmol/L')]);
  await world.put('ehr', 'lab-results', [{ ...potassium, collectedAt: hour(3), resultedAt: hour(1) }]);
  expect(await told()).toEqual([]);
});

test('a noted result stays a danger when its own report comes, and a picture for a day', async () => {
  const found = { patientId: _id, facilityId, resultedAt: hour(5), acknowledgedAt: hour(4) };
  const platelets = { patientId: _id, facilityId, testName: 'Platelets', unit: 'x10^9/L', value: 14 };
  const picture = {
    patientId: _id,
    facilityId,
    status: 'reported',
    resultStatus: 'critical',
    reportedAt: hour(30),
    impression: 'Subdural haematoma',
  };
  await world.put('ehr', 'critical-results', [
    { ...found, _id: 'p', testName: 'Platelets', value: '14 x10^9/L' },
  ]);
  await world.put('ehr', 'lab-results', [{ ...platelets, resultId: 'p', resultedAt: hour(3) }]);
  await world.put('ehr', 'imaging-requests', [
    { ...picture, _id: 'i1', studyDescription: 'CT head', criticalAcknowledgedAt: hour(4) },
    { ...picture, _id: 'i2', studyDescription: 'Chest X-ray', criticalAcknowledgedAt: hour(25) },
  ]);
  expect(await told()).toEqual([
    expect.stringMatching(/^Platelets 14 x10\^9\/L, noted /),
    expect.stringMatching(/^CT head Subdural haematoma, noted /),
  ]);
});

test.each([
  ['Isolation room', { bedType: 'isolation' }, ''],
  ['Contact and droplet precautions', {}, 'Influenza. Contact and droplet precautions, fall risk'],
  ['Isolation', {}, 'TB, isolation required'],
  ['Isolation', {}, 'Isolated pending TB result'],
  ['Isolation', {}, 'Isolated because of fever'],
  ['Isolation', {}, 'Isolation 48h after diarrhoea stopped'],
  [undefined, {}, 'Isolated fracture of the left wrist'],
  ['Contact precautions', {}, 'Fall and contact precautions until diarrhoea has stopped'],
  ['Isolation', {}, 'Do not stop isolation, feels better'],
  ['Isolation', {}, 'Do not take out of isolation'],
  ['Isolation', {}, 'No reason to end isolation'],
  [undefined, {}, 'No isolation needed; isolation lifted on Friday. Out of isolation, feels isolated'],
  [
    undefined,
    {},
    'Isolation: no longer needed. No need for isolation. Fall precautions, seizure precautions',
  ],
])('whoever goes to a bed reads %s, and not why', async (text, bed, patientNotes) => {
  const stay = { patientId: _id, facilityId, type: 'IPD', status: 'active', startedAt: hour(9) };
  await world.put('ehr', 'beds', [{ _id: 'b', bedType: 'standard', status: 'occupied', facilityId, ...bed }]);
  await world.put('ehr', 'encounters', [{ ...stay, _id: 'stay', bedId: 'b', patientNotes }]);
  // A hospital's pharmacy is a facility of its own.
  for (const role of ['doctor', 'frontdesk', 'pharmacist'] as const) {
    await workAs(world, role);
    expect(await told()).toEqual(text ? [text] : []);
  }
});

test.each([
  ['2.1 mmol/L', false, ['Glucose 2 hours after 75 g 2.1 mmol/L, and nobody has taken note']],
  ['2.1 mmol/L', true, ['Glucose 2 hours after 75 g 2.1 mmol/L, and nobody has measured again']],
  // Insulin is what they need, though a small number stands in the name of the test.
  ['31 mmol/L', false, []],
])(
  'a critical result speaks for or against insulin by its value: %s, noted: %s',
  async (value, isNoted, said) => {
    const resultedAt = new Date().toISOString();
    const testName = 'Glucose 2 hours after 75 g';
    const result = { _id: 'sugar', patientId: _id, facilityId, testName, value, resultedAt };
    const noting = isNoted ? { acknowledgedAt: resultedAt, acknowledgedBy: 'doctor' } : {};
    await world.put('ehr', 'critical-results', [{ ...result, ...noting }]);
    const { warnings = [] } = await patientService.getById(_id);
    const concerns = resultConcerns({ name: 'insulin glargine' }, resultsIn(warnings));
    expect(concerns.map(({ message }) => message.split(':')[0])).toEqual(said);
  },
);
