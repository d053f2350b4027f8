/*
 * Builds the sample forms that the harbour facility made for itself, and entries already filled in
 * on some of them. The definitions are put together from shared question helpers, and the FORMS
 * table joins them with their placements and extra settings. ownForms turns that table into
 * records. ownFormEntries reads encounters and patients from the sample and fills the admission,
 * head injury and counselling forms for them, so those rows have to be there before it runs. The
 * answers in the entries are written by hand: question codes, option values and score bands in the
 * definitions must keep matching them.
 */
import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import type { FormDraft, FormPlacement } from '#areas/forms/services/formPlaces';
import type { Sample } from '../kit/sample';
import { sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { choice, choices, formParts, question, RECORD_CORE } from './formsKit';
import { type Patient, yearsOf } from './patients';
import { departmentNamed } from './places';

/** A form that a hospital built, with every version that was ever live. */
export interface OwnForm {
  /**
   * Made from the form code in ownForms, so a changed code gives the form a new identity.
   */
  _id: string;
  formCode: string;
  name: string;
  category: string;
  /**
   * ownForms sets "active" for the whole table, and no row there overrides it.
   */
  status: 'draft' | 'active' | 'retired';
  /** Missing until it is first published. */
  currentVersion?: number;
  /**
   * Oldest first: ownForms takes the last element as the live version, so a new version belongs at
   * the end.
   */
  versions: readonly ClinicalFormDefinition[];
  /**
   * The placements of one form need different touchpoints, because ownForms makes their
   * identifiers from the form code and the touchpoint alone.
   */
  placements: readonly FormPlacement[];
  /** Its entries are read by this department's team alone. */
  restrictedToDepartment?: string;
  /** Each entry goes on as a request to this department. */
  requestTo?: FormDraft['requestTo'];
  facilityId: string;
  updatedAt: string;

  // What its builders work on.
  description?: string;
  /**
   * The rows of FORMS set neither this nor the other builder fields, so readers of these records
   * have to cope with their absence.
   */
  draft?: FormDraft;
  /** One more with each save. */
  draftRevision?: number;
  draftSavedAt?: string;
  draftSavedByName?: string;
  draftSavedById?: string;
  /** Where versions appeared that are not live any more: entries of them may still be on their way. */
  formerPlacements?: Readonly<Record<number, readonly FormPlacement[]>>;
  /** The draft that became the live version. */
  liveDraft?: FormDraft;
  /** The department that builds it for itself. */
  departmentId?: string;
  ownerUserId?: string;
  ownerName?: string;
  reviewDueAt?: string;
  libraryTemplateId?: string;
  libraryVersion?: number;
  changeNotes?: readonly { version: number; changeNote?: string; by: string }[];
}

const required = { required: true };
/**
 * The values made from these labels are used elsewhere: the skin section of the admission form
 * waits for "yes", and the sample entries answer "no".
 */
const YES_NO = { options: choices('Yes, No') };

/**
 * The number before a label is the points for that answer. The highest ones add up to 25 + 15 + 30
 * + 20 + 20 + 15 = 125, the top of the last band in fallScore. The answer worth 0 stands first in
 * each list, and WELL depends on that order.
 */
const morse: FormField[] = [
  choice('fell_before', 'Fell in the last 3 months', '0 No, 25 Yes', required),
  choice('second_diagnosis', 'More than one diagnosis', '0 No, 15 Yes', required),
  choice('walking_aid', 'Walks with', '0 Nothing or nurse, 15 Stick or frame, 30 Furniture', required),
  choice('drip', 'Drip or cannula', '0 No, 20 Yes', required),
  choice('gait', 'Gait', '0 Normal, 10 Weak, 20 Impaired', required),
  choice('awareness', 'Knows own limits', '0 Yes, 15 No', required),
];

/**
 * The codes come from morse, so a question added there is counted here without a change, but the
 * bands must then be widened by hand. They meet without a gap: 24 is still low, 25 is moderate and
 * 45 is high. Somebody who fell before (25) and has a drip (20) reaches exactly 45.
 */
const fallScore = question('fall_score', 'Risk of falling', 'score', {
  scoreOf: morse.map(({ code }) => code),
  scoreBands: [
    { min: 0, max: 24, label: 'Low risk' },
    { min: 25, max: 44, label: 'Moderate risk' },
    { min: 45, max: 125, label: 'High risk' },
  ],
});

/**
 * A function, because two versions are live in the table's history and differ by the skin section
 * alone. The formula finds weight and height by their codes: 70 kg and 175 cm give 70 / (1.75 *
 * 1.75), shown as 22.9. The plan against falls appears from a score of 45, the lower end of "High
 * risk" in fallScore, so the two numbers have to move together. The list of wounds is required,
 * but just when has_wounds is "yes".
 */
const admission = (version: number): ClinicalFormDefinition => ({
  formCode: 'CF_ADMISSION_ASSESSMENT',
  formName: 'Admission assessment',
  source: 'custom',
  version,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'arrival', title: 'Arrival' },
      [
        choice('came_from', 'Came from', 'Home, Other hospital, Emergency', required),
        question('reason', 'Reason for admission', 'textarea', { ...required, prefill: 'encounter.reason' }),
      ],
    ],
    [
      { key: 'body', title: 'Weight and height' },
      [
        question('weight', 'Weight', 'number', {
          unit: 'kg',
          prefill: 'vitals.weight',
          validation: { min: 0.3, max: 400 },
        }),
        question('height', 'Height', 'number', {
          unit: 'cm',
          prefill: 'vitals.height',
          validation: { min: 20, max: 250 },
        }),
        question('bmi', 'Body mass index', 'calculated', {
          formula: 'round(weight / ((height / 100) * (height / 100)), 1)',
        }),
      ],
    ],
    [
      { key: 'falls', title: 'Falls' },
      [
        question('falls_note', 'Ask the family too: many do not mention a fall.', 'safety_note'),
        ...morse,
        fallScore,
        question('fall_plan', 'What is done against falls', 'multiselect', {
          ...required,
          options: choices('Bed low, Bell in reach, Walks with a nurse only, Rails up at night'),
          conditional: { field: 'fall_score', operator: 'gte', value: 45 },
        }),
      ],
    ],
    // The first version did not ask for it.
    ...(version > 1
      ? ([
          [
            { key: 'wounds', title: 'Skin' },
            [
              question('has_wounds', 'Wounds or sores', 'radio', { ...required, ...YES_NO }),
              question('wounds', 'Which', 'grid', {
                ...required,
                conditional: { field: 'has_wounds', operator: 'equals', value: 'yes' },
                columns: [
                  question('site', 'Where', 'text', required),
                  question('size', 'Size', 'number', { unit: 'cm' }),
                  question('stage', 'Stage', 'select', { options: choices('1, 2, 3, 4') }),
                ],
              }),
            ],
          ],
        ] satisfies Parameters<typeof formParts>[0])
      : []),
  ]),
});

/**
 * The score adds the leading numbers of three answers, so it runs from 1 + 1 + 1 = 3 to 4 + 5 + 6
 * = 15, and the bands cover exactly that range. scoreOf names the questions by code, and so do the
 * sample entries made from GCS. A changed code or option label has to be carried to both places.
 */
const headInjury: ClinicalFormDefinition = {
  formCode: 'CF_HEAD_INJURY',
  formName: 'Head injury observation',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'consciousness', title: 'Consciousness' },
      [
        question('tell', 'Tell the doctor at once when the score has fallen by 2 or more.', 'safety_note'),
        choice('eyes', 'Eyes open', '4 Spontaneous, 3 To sound, 2 To pressure, 1 None', required),
        choice('speech', 'Speech', '5 Orientated, 4 Confused, 3 Words only, 2 Sounds only, 1 None', required),
        choice(
          'movement',
          'Best movement',
          '6 Obeys commands, 5 Localises pain, 4 Normal flexion, 3 Abnormal flexion, 2 Extension, 1 None',
          required,
        ),
        question('gcs', 'Glasgow coma score', 'score', {
          scoreOf: ['eyes', 'speech', 'movement'],
          scoreBands: [
            { min: 3, max: 8, label: 'Severe' },
            { min: 9, max: 12, label: 'Moderate' },
            { min: 13, max: 15, label: 'Mild' },
          ],
        }),
      ],
    ],
    [
      { key: 'pupils', title: 'Pupils' },
      [
        question('right', 'Right pupil', 'number', {
          ...required,
          unit: 'mm',
          validation: { min: 1, max: 9 },
        }),
        choice('right_reacts', 'Right pupil reacts', 'Brisk, Slow, None', required),
        question('left', 'Left pupil', 'number', { ...required, unit: 'mm', validation: { min: 1, max: 9 } }),
        choice('left_reacts', 'Left pupil reacts', 'Brisk, Slow, None', required),
      ],
    ],
    [
      { key: 'since', title: 'Since the last time' },
      [
        question('signs', 'Signs', 'multiselect', {
          options: choices('Vomiting, Seizure, Worse headache, Fluid from ear, None of these'),
        }),
        question('seizures', 'Number of seizures', 'number', {
          ...required,
          conditional: { field: 'signs', operator: 'equals', value: 'seizure' },
        }),
      ],
    ],
  ]),
};

/**
 * Of the questions in this section, the medicines box alone is required; follow-up, escort and
 * diagnosis may stay blank.
 */
const discharge: ClinicalFormDefinition = {
  formCode: 'CF_DISCHARGE_CHECKLIST',
  formName: 'Discharge checklist',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'before', title: 'Before leaving' },
      [
        question('medicines', 'Medicines explained', 'checkbox', required),
        question('follow_up', 'Follow-up', 'date'),
        question('escort', 'Goes home with', 'text'),
        question('diagnosis', 'Final diagnosis', 'coded', { prefill: 'encounter.diagnosis' }),
      ],
    ],
  ]),
};

/**
 * The grid of dressings may stay empty, but a row that is added needs both its item and its count.
 */
const wound: ClinicalFormDefinition = {
  formCode: 'CF_WOUND_CARE',
  formName: 'Wound care',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'wound', title: 'Wound' },
      [
        question('site', 'Where', 'text', required),
        choice('look', 'Looks', 'Clean, Red, Infected', required),
        question('dressings', 'Dressings used', 'grid', {
          columns: [
            question('item', 'Item', 'coded', { ...required, codeSystem: 'supply_item' }),
            question('count', 'How many', 'number', required),
          ],
        }),
      ],
    ],
  ]),
};

/**
 * The notes are marked sensitive here, while FORMS ties the whole form to one department. These
 * are two separate settings, and removing one leaves the other in place.
 */
const counselling: ClinicalFormDefinition = {
  formCode: 'CF_COUNSELLING',
  formName: 'Counselling session',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'session', title: 'Session' },
      [question('notes', 'Notes', 'textarea', { ...required, sensitive: true })],
    ],
  ]),
};

/**
 * The section on people repeats, so its questions are answered once for each person, while the
 * rooms are asked once. The question about coughing is not required: a blank is different from
 * "No".
 */
const household: ClinicalFormDefinition = {
  formCode: 'CF_HOUSEHOLD',
  formName: 'Household contacts',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'home', title: 'Home' },
      [question('rooms', 'Rooms to sleep in', 'number', { validation: { min: 1, max: 50 } })],
    ],
    [
      { key: 'people', title: 'Who lives there', repeating: true },
      [
        question('name', 'Name', 'text', required),
        question('years', 'Age', 'number', { unit: 'years', validation: { min: 0, max: 120 } }),
        question('coughs', 'Coughs for 2 weeks or more', 'select', YES_NO),
      ],
    ],
  ]),
};

/**
 * FORMS names the code "question" as the reasonField of the request that is sent on, so that code
 * cannot be changed here alone.
 */
const eyes: ClinicalFormDefinition = {
  formCode: 'CF_EYE_REQUEST',
  formName: 'Eye examination request',
  source: 'custom',
  version: 1,
  ...formParts([
    RECORD_CORE,
    [
      { key: 'request', title: 'Request' },
      [
        question('question', 'What is to be found out', 'textarea', required),
        choice('which', 'Which eye', 'Left, Right, Both', required),
      ],
    ],
  ]),
};

/**
 * Spread into many placements, which then share this one roles array. Changing the array in place
 * would change it for them all.
 */
const ward = { roles: ['nurse', 'head nurse', 'doctor'] };
/**
 * 16 * 12 = 192 months. ownFormEntries applies the same limit as 16 years when it picks patients,
 * so both have to be changed together.
 */
const adults = { audience: { ageMinMonths: 16 * 12 } };

/**
 * A row holds the versions, the placements and, if needed, fields that ownForms lays over the
 * finished record. Departments are looked up by name while the module loads, so a renamed
 * department matters here at once. A placement without roles or audience sets no such limit of its
 * own.
 */
const FORMS: [ClinicalFormDefinition[], FormPlacement[], Partial<OwnForm>?][] = [
  [
    [admission(1), admission(2)],
    [
      {
        touchpoint: 'patient.chart',
        requirement: 'recommended',
        frequency: 'once_per_encounter',
        ...ward,
        ...adults,
      },
      {
        touchpoint: 'ipd.admission',
        requirement: 'required',
        frequency: 'once_per_encounter',
        ...ward,
        ...adults,
      },
      {
        touchpoint: 'ipd.nursing',
        requirement: 'required',
        frequency: 'once_per_encounter',
        ...ward,
        ...adults,
      },
    ],
  ],
  [
    [headInjury],
    [
      { touchpoint: 'patient.chart', requirement: 'recommended', frequency: 'unlimited', ...ward },
      { touchpoint: 'ed.triage', requirement: 'optional', frequency: 'unlimited', ...ward },
      { touchpoint: 'ed.assessment', requirement: 'optional', frequency: 'unlimited', ...ward },
      { touchpoint: 'icu.daily', requirement: 'recommended', frequency: 'once_per_day', ...ward },
    ],
  ],
  [
    [discharge],
    [
      { touchpoint: 'ipd.discharge', requirement: 'recommended', frequency: 'once_per_encounter', ...ward },
      {
        touchpoint: 'patient.chart',
        requirement: 'optional',
        frequency: 'once_per_encounter',
        audience: { encounterTypes: ['IPD'] },
        ...ward,
      },
    ],
  ],
  [
    [household],
    [
      { touchpoint: 'patient.registration', requirement: 'optional', frequency: 'unlimited' },
      { touchpoint: 'opd.consultation', requirement: 'optional', frequency: 'unlimited' },
    ],
  ],
  [
    [eyes],
    [
      { touchpoint: 'opd.consultation', requirement: 'optional', frequency: 'unlimited', roles: ['doctor'] },
      { touchpoint: 'ipd.ward_round', requirement: 'optional', frequency: 'unlimited', roles: ['doctor'] },
    ],
    { requestTo: { departmentId: departmentNamed('Eye Clinic')._id, reasonField: 'question' } },
  ],
  [
    [wound],
    [
      { touchpoint: 'patient.chart', requirement: 'optional', frequency: 'unlimited', ...ward },
      { touchpoint: 'ipd.nursing', requirement: 'optional', frequency: 'unlimited', ...ward },
      {
        touchpoint: 'department.workspace',
        workspaceTab: 'treatment',
        requirement: 'required',
        frequency: 'once_per_encounter',
        departmentIds: [departmentNamed('Surgery')._id],
      },
    ],
  ],
  [
    [counselling],
    [{ touchpoint: 'department.workspace', requirement: 'optional', frequency: 'unlimited' }],
    { restrictedToDepartment: departmentNamed('Obstetrics & Gynaecology')._id },
  ],
];

/**
 * Builds new records on each call. A restricted form has its department written into every
 * placement after the placement's own fields, so it replaces any departmentIds given there; this
 * is how the counselling form gets its department. The extra fields of the row are spread last and
 * therefore win over the defaults above them.
 */
export const ownForms = (sample: Sample): OwnForm[] =>
  FORMS.map(([versions, placements, more]) => {
    // Needs at least one version, since at(-1) on an empty list gives undefined and taking it
    // apart would throw. For the admission form the list is 1, 2, so currentVersion becomes 2
    // while both stay in versions.
    const { formCode, formName: name, version } = versions.at(-1)!;
    return {
      _id: sampleId('own form', formCode),
      formCode,
      name,
      category: 'assessment',
      status: 'active',
      currentVersion: version,
      versions,
      placements: placements.map(place => ({
        ...place,
        placementId: sampleId('placement', `${formCode} ${place.touchpoint}`),
        isActive: true,
        ...(more?.restrictedToDepartment && { departmentIds: [more.restrictedToDepartment] }),
      })),
      facilityId: harbour._id,
      updatedAt: sample.time(-30, 9),
      ...more,
    };
  });

/**
 * Eyes, speech, movement and their total, in the order in which they were observed: 4 + 4 + 6 =
 * 14, 4 + 5 + 6 = 15, 3 + 4 + 6 = 13. The totals are written out, not calculated, and must stay
 * between 13 and 15, because the entries name the band "Mild" for each row.
 */
const GCS = [
  ['spontaneous', 'confused', 'obeys_commands', 14],
  ['spontaneous', 'orientated', 'obeys_commands', 15],
  ['to_sound', 'confused', 'obeys_commands', 13],
] as const;

/**
 * Takes the first option of each question on falls, which is the one worth 0 points. That is why
 * the admission entries can state a score of 0 and "Low risk" without adding anything up.
 */
const WELL = Object.fromEntries(morse.map(({ code, options }) => [code, options![0]!.value]));

/** What was filled already: admissions but those of today, head injuries that are watched, and what a department keeps. */
export function ownFormEntries(sample: Sample): object[] {
  // Kept in the order of the rows. The slices below take from the front, so that order decides
  // which patients get head injury and counselling entries.
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.status === 'active' && stay.type === 'IPD' && stay.facilityId === harbour._id);
  // Fills in what the entries have in common. The given fields are spread last and may replace a
  // default, such as the touchpoint or the department. The identifier is made from stay, form and
  // n, so several entries of one form for one stay need different numbers.
  const entry = (stay: Encounter, definition: ClinicalFormDefinition, n: number, fields: object) => ({
    _id: sampleId('own form entry', `${stay._id} ${definition.formCode} ${n}`),
    patientId: stay.patientId,
    formCode: definition.formCode,
    formName: definition.formName,
    version: definition.version,
    touchpoint: 'patient.chart',
    encounterType: 'IPD',
    encounterId: stay._id,
    departmentId: stay.departmentId,
    current: true,
    status: 'recorded',
    submittedByName: stay.doctorName,
    submittedById: stay.doctorId,
    facilityId: harbour._id,
    ...fields,
  });
  const people = sample.rows<Patient>('ehr/patients');
  // A set of identifiers, because it is asked once for each stay further down.
  const adultIds = new Set(people.filter(each => yearsOf(each) >= 16).map(({ _id }) => _id));
  // Of those who went home lately, a few were admitted without it.
  const gone = sample
    .rows<Encounter>('ehr/encounters')
    .filter(
      ({ type, status, facilityId }) =>
        type === 'IPD' && status === 'discharged' && facilityId === harbour._id,
    )
    .filter((stay, index) => stay.startedAt > sample.time(-20) && index % 6 !== 0);
  // Stays that began today are left out, so their admission form is still to be filled. In the
  // list of discharged stays the index counts before the date is applied: positions 0, 6, 12 and
  // so on are dropped, whether recent or not. The times are compared as text, which works as long
  // as both are written in the same sortable form.
  const arrived = [...stays, ...gone]
    .filter(stay => stay.startedAt < sample.time(0) && adultIds.has(stay.patientId))
    .map(stay =>
      entry(stay, admission(2), 0, {
        touchpoint: 'ipd.admission',
        data: {
          came_from: 'home',
          reason: stay.reasonForVisit,
          has_wounds: 'no',
          ...WELL,
          fall_score: 0,
        },
        scores: [{ code: 'fall_score', label: 'Risk of falling', total: 0, band: 'Low risk' }],
        submittedAt: stay.startedAt,
        isSigned: true,
        signedAt: stay.startedAt,
        signedByName: stay.doctorName,
      }),
    );
  // Up to 12 stays with three observations each, so at most 36 entries. Age is not looked at here,
  // unlike for admissions.
  const watched = stays.slice(0, 12).flatMap(stay =>
    GCS.map(([eyes, speech, movement, total], n) => {
      // n is 0, 1 or 2, which gives the hours 8, 12 and 16 on the day before.
      const submittedAt = sample.time(-1, 8 + 4 * n, 10);
      // The first two observations are signed at the time they were submitted; the last one stays
      // unsigned, with no time or name of a signer.
      return entry(stay, headInjury, n, {
        data: {
          eyes,
          speech,
          movement,
          gcs: total,
          right: 3,
          right_reacts: 'brisk',
          left: 3,
          left_reacts: 'brisk',
          signs: [],
        },
        scores: [{ code: 'gcs', label: 'Glasgow coma score', total, band: 'Mild' }],
        submittedAt,
        isSigned: n < 2,
        signedAt: n < 2 ? submittedAt : undefined,
        signedByName: n < 2 ? stay.doctorName : undefined,
      });
    }),
  );
  // The department is replaced by the one that the form is restricted to in FORMS. With the
  // department of the stay, the entry would not match that restriction. These stays are also the
  // first six of those watched above.
  const kept = stays.slice(0, 6).map(stay =>
    entry(stay, counselling, 0, {
      touchpoint: 'department.workspace',
      departmentId: departmentNamed('Obstetrics & Gynaecology')._id,
      data: { notes: 'Wants to talk again next week.' },
      submittedAt: sample.time(-3, 15),
      isSigned: true,
    }),
  );
  return [...arrived, ...watched, ...kept];
}
