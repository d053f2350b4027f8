/*
 * Describes the questions of the first visit as data, step by step. Small builders make one kind
 * of field each, and `form` joins them into the definition of a step. Where the questions depend
 * on the catalogue or the sex, the form is a function; otherwise it is built once. A field's code
 * is the key of its answer and also what conditions refer to, so renaming one means changing both.
 * The examination is kept in parts but asked under flat codes such as `male.sores`; `examAnswers`
 * and `examWith` translate between the two.
 */
import { defineForm, type FormAnswers, type FormField } from '#areas/forms/services/formDefinition';
import { day, yesNo } from '#areas/forms/services/questions';
import { type Fields, inside } from '#core/kit/answers';
import { choicesOf } from '#core/kit/words';
import type { ClinicChoice, StiCatalogue } from '../services/stiRecords';
import { sexesForCode, toOptionList } from '../shared/clinicHelpers';

/**
 * The keys give the type of a step and the end of its form's code, the labels its name. Without
 * `as const` the type would widen to any string.
 */
export const STI_VISIT_STEPS = [
  { key: 'registration', label: 'Registration' },
  { key: 'education', label: 'Education & PICT' },
  { key: 'vitals', label: 'Vitals' },
  { key: 'history', label: 'Interview' },
  { key: 'exam', label: 'Examination' },
  { key: 'labs', label: 'Labs' },
  { key: 'treatment', label: 'Diagnosis & treatment' },
  { key: 'sign', label: 'Sign-off' },
] as const;
export type StiVisitStep = (typeof STI_VISIT_STEPS)[number]['key'];

/** A day that lies behind whoever tells of it. */
const pastDay = (code: string, label: string, more: Partial<FormField> = {}) =>
  day(code, label, { past: true, ...more });
/**
 * Here as in the other builders `more` is spread last, so it can replace whatever the builder has
 * set.
 */
const text = (code: string, label: string, more: Partial<FormField> = {}): FormField => ({
  code,
  label,
  type: 'text',
  ...more,
});
/**
 * A `validation` in `more` replaces this one as a whole: whoever gives only a new maximum loses
 * the minimum of 0.
 */
const count = (code: string, label: string, more: Partial<FormField> = {}): FormField => ({
  code,
  label,
  type: 'number',
  validation: { min: 0, max: 999 },
  ...more,
});
/**
 * A select by default. Questions that want buttons spread the result and set `type` and `look`
 * after it, since the later key wins.
 */
const choice = (
  code: string,
  label: string,
  options: readonly ClinicChoice[],
  more: Partial<FormField> = {},
) => ({
  code,
  label,
  type: 'select',
  options,
  ...more,
});
/**
 * Takes more than one answer, shown as chips over the full width.
 */
const several = (
  code: string,
  label: string,
  options: readonly ClinicChoice[],
  more: Partial<FormField> = {},
) => ({
  code,
  label,
  type: 'multiselect',
  look: 'chips' as const,
  wide: true,
  options,
  ...more,
});
/**
 * Makes the condition under which a field is asked, to be passed as `more` or spread into it. Left
 * out, the value is true, which suits a yes/no question; `when('gbvScreened', false)` asks for the
 * reason after a "no".
 */
const when = (field: string, value: unknown = true) => ({
  conditional: { field, operator: 'equals', value },
});
/**
 * One option per word, so an option of several words is joined by underscores, as in
 * `lower_abdominal_pain`. Only single spaces may stand between them: a double one would pass on an
 * empty word.
 */
const words = (list: string, labels?: Readonly<Record<string, string>>) =>
  toOptionList(list.split(' '), labels);

/**
 * The title of a section is its key as well, so two sections of one form need different titles.
 * The label is found for certain, because `step` can only be a key of the list above. The step
 * `history` becomes `STI_history`.
 */
const form = (
  step: StiVisitStep,
  sections: readonly (readonly [title: string, fields: readonly FormField[]])[],
) =>
  defineForm({
    formCode: `STI_${step}`,
    formName: STI_VISIT_STEPS.find(({ key }) => key === step)!.label,
    sections: sections.map(([title, fields]) => ({ key: title, title, fields })),
  });

/** The facts with which an episode begins. */
export const registrationForm = (catalogue: StiCatalogue) =>
  form('registration', [
    [
      'Registration',
      [
        choice('sexRecorded', 'Sex', sexOptions(catalogue), { required: true }),
        choice('reasonForVisit', 'Reason for visit', catalogue.reasonsForVisit, { required: true }),
        choice('referredFrom', 'Referred from', catalogue.referredFrom, when('reasonForVisit', 'referred')),
        text('referredFromOther', 'Referred from (name)', {
          conditional: {
            all: [
              { field: 'reasonForVisit', operator: 'equals', value: 'referred' },
              { field: 'referredFrom', operator: 'in', value: ['other', 'facility', 'department'] },
            ],
          },
        }),
        text('partnerCardCode', 'Partner referral card number', {
          ...when('reasonForVisit', 'contact'),
          validation: { maxLength: 20 },
        }),
        choice('targetPopulation', 'Target population', catalogue.targetPopulations),
        choice('spousesCount', 'Number of spouses', catalogue.spouseCounts),
      ],
    ],
  ]);

/**
 * The codes and their order are fixed here; only the wording comes from the catalogue.
 */
export const sexOptions = ({ sexLabels }: StiCatalogue): ClinicChoice[] =>
  (['M', 'F', 'TG'] as const).map(value => ({ value, label: sexLabels[value] }));

/**
 * Built while the module loads, so the builders that it calls have to stand above it. The forms
 * that are functions don't depend on that order.
 */
export const EDUCATION_FORM = form('education', [
  [
    'Education given',
    [
      yesNo('eduResults', 'What the results mean'),
      yesNo('eduPrevention', 'How to prevent infections'),
      yesNo('eduPartner', 'Why partners are treated'),
      yesNo('eduConfidentiality', 'Confidentiality'),
      yesNo('eduWrittenInfo', 'Written information given'),
      yesNo('eduCondoms', 'Condoms given and shown'),
    ],
  ],
]);

/**
 * Shared by the questions on the client's own HIV status, the partner's and hepatitis B, so a
 * change here reaches all three.
 */
const STATUS = words('negative positive unknown', { unknown: 'Not known' });
const OFTEN = words('always sometimes never');

/** The interview; who can't be pregnant is not asked about it. */
export const historyForm = (sex: string) =>
  form('history', [
    [
      'Symptoms',
      [
        yesNo('symptomatic', 'Symptoms?'),
        text('symptomDuration', 'For how long', when('symptomatic')),
        several(
          'symptoms',
          'Which',
          words('discharge dysuria ulcer itching lower_abdominal_pain swelling rash warts other', {
            dysuria: 'Pain on passing urine',
          }),
          when('symptomatic'),
        ),
        text('symptomsOther', 'Other symptoms', when('symptomatic')),
        yesNo('partnerSymptomatic', 'Partner has symptoms?'),
        text('partnerSymptomsDescription', 'Symptoms of the partner', when('partnerSymptomatic')),
      ],
    ],
    [
      'HIV',
      [
        choice('hivStatusReported', 'Own HIV status, as told', STATUS),
        yesNo('lastHivTest', 'Tested before?'),
        pastDay('lastHivTestDate', 'Last test', when('lastHivTest')),
        choice('partnerHivStatus', 'HIV status of the partner', STATUS),
        pastDay('partnerLastHivTestDate', 'Last test of the partner'),
      ],
    ],
    [
      'Sexual history',
      [
        count('ageFirstIntercourse', 'Age at first intercourse'),
        count('lastSexValue', 'Last intercourse: how long ago'),
        choice('lastSexUnit', 'Days, weeks, months', words('days weeks months years')),
        choice('sexualPartnerType', 'With whom', words('spouse regular casual commercial')),
        yesNo('condomLastSex', 'With a condom?'),
        count('maritalPartners3m', 'Marital partners, last 3 months'),
        count('nonMaritalPartners3m', 'Other partners, last 3 months'),
        choice('condomFrequency', 'Condoms are used', OFTEN),
        yesNo('transactionalSex', 'Sex for money or goods?'),
        yesNo('analSex', 'Anal sex?'),
        yesNo('anoReceptive', 'Receptive', when('analSex')),
        yesNo('anoInsertive', 'Insertive', when('analSex')),
      ],
    ],
    [
      'Violence',
      [
        yesNo('gbvScreened', 'Asked about violence?'),
        text('gbvNotScreenedReason', 'Why not', when('gbvScreened', false)),
        choice(
          'gbvOutcome',
          'What was told',
          words('none emotional physical sexual', { none: 'No violence' }),
          when('gbvScreened'),
        ),
        yesNo('gbvReferred', 'Referred for it?', when('gbvScreened')),
      ],
    ],
    [
      'Medical history',
      [
        yesNo('previousSti', 'Infections before?'),
        text('previousStiDescription', 'Which', when('previousSti')),
        ...(sex === 'M'
          ? []
          : [
              // Some medicines harm the child, and only penicillin cures its syphilis.
              yesNo('pregnantNow', 'Pregnant now?'),
              count('gravida', 'Pregnancies'),
              count('para', 'Births'),
            ]),
        text('otherMedicalHistory', 'Other illnesses', { wide: true }),
        text('currentMedications', 'Medicines now', { wide: true }),
        yesNo('drugAllergies', 'Allergic to medicines?'),
        text('drugAllergiesSpecify', 'To which', {
          ...when('drugAllergies'),
          placeholder: 'penicillin, sulfa',
        }),
        {
          code: 'allergyNote',
          type: 'safety_note',
          wide: true,
          ...when('drugAllergies'),
          label:
            'Write it among the patient’s allergies at the top, too: other clinics and wards are warned by those alone.',
        },
        choice('hepBStatus', 'Hepatitis B', STATUS),
        yesNo('hepBVaccinated', 'Vaccinated against hepatitis B?'),
      ],
    ],
  ]);

/** Where sores and warts can be; the places in the drawing stand in `stiCharts`. */
export const ANOGENITAL_PLACES = {
  male: {
    shaft_penis: 'Shaft',
    glans_penis: 'Glans',
    prepuce: 'Prepuce',
    scrotum: 'Scrotum',
    perianal: 'Perianal',
  },
  female: { labia: 'Labia', vagina: 'Vagina', cervix: 'Cervix', perineum: 'Perineum', perianal: 'Perianal' },
} as const;
/**
 * Follows the keys of the places above, which are also the first half of each examination code.
 */
export type ExamPart = keyof typeof ANOGENITAL_PLACES;

const CERVIX = words('normal discharge inflamed not_seen', { not_seen: 'Not seen' });

/**
 * Both parts ask about sores, warts and other findings. The prefix keeps their answers apart where
 * a client is examined for both.
 */
function examFields(part: ExamPart): FormField[] {
  // Conditions need the prefixed code too: `male.sores_location` is asked when `male.sores` is
  // true, and a bare `sores` would match no field.
  const at = (name: string) => `${part}.${name}`;
  const places = choicesOf(ANOGENITAL_PLACES[part]);
  return [
    yesNo(at('sores'), 'Sores or ulcers?'),
    several(at('sores_location'), 'Where are the sores', places, when(at('sores'))),
    yesNo(at('warts'), 'Warts?'),
    several(at('warts_location'), 'Where are the warts', places, when(at('warts'))),
    ...(part === 'male'
      ? [yesNo(at('urethral_discharge'), 'Urethral discharge?')]
      : [
          yesNo(at('vaginal_discharge'), 'Vaginal discharge?'),
          {
            ...choice(at('cervix'), 'Cervix', CERVIX, { wide: true }),
            type: 'radio',
            look: 'buttons' as const,
          },
        ]),
    text(at('other'), 'Other findings', { wide: true }),
  ];
}

/**
 * One section for each part that `sexesForCode` returns for this sex. The cast takes for granted
 * that these are keys of `ANOGENITAL_PLACES`; with another name there would be no places to offer.
 */
export const examForm = (sex: string) =>
  form(
    'exam',
    (sexesForCode(sex) as ExamPart[]).map(
      part => [part === 'male' ? 'Male' : 'Female', examFields(part)] as const,
    ),
  );

/** The form asks in one row what the record holds in two parts. */
export const examAnswers = (exam: Fields): FormAnswers =>
  Object.fromEntries(
    Object.entries(exam).flatMap(([part, findings]) =>
      Object.entries(inside(findings)).map(([name, value]) => [`${part}.${name}`, value]),
    ),
  );

/**
 * The way back from the flat codes: puts changed answers into their parts and leaves the given
 * `exam` untouched. With `{ male: { sores: true, warts: false } }` and the change `male.sores` to
 * false, the result is `{ male: { sores: false, warts: false } }`.
 */
export function examWith(exam: Fields, changes: FormAnswers): Fields {
  // Collects only the parts that something has changed in.
  const changed: Record<string, Fields> = {};
  for (const [code, value] of Object.entries(changes)) {
    // Expects exactly one dot. Anything after a second one would be lost, so the names within a
    // part must not contain any.
    const [part = '', name = ''] = code.split('.');
    // The stored findings come first, then what this loop has already changed, then the new value.
    // Without the middle one, a second change in the same part would undo the first.
    changed[part] = { ...inside(exam[part]), ...changed[part], [name]: value };
  }
  // Parts without a change keep their stored object.
  return { ...exam, ...changed };
}

/**
 * The form below uses the key as the stored value and the label as its text; `sub` is not shown
 * there. It is read while the module loads, so this list has to stand above that form.
 */
export const SYPHILIS_STAGES = [
  { key: 'primary', label: 'Primary', sub: 'chancre' },
  { key: 'secondary', label: 'Secondary', sub: 'rash' },
  { key: 'early_latent', label: 'Early latent', sub: '< 1 yr' },
  { key: 'late_latent', label: 'Late latent', sub: '> 1 yr' },
  { key: 'tertiary', label: 'Tertiary', sub: 'gumma / CNS' },
];

/**
 * The syndromes are a field type of their own, whose answer is a set of entries and not a single
 * value. The titre is typed as the number after "1:", so 8 stands for 1:8, and its limits of 1 to
 * 4096 replace the usual 0 to 999. The date of the RPR has to lie in the past, while the next
 * review date is a plain day without that limit.
 */
export const TREATMENT_FORM = form('treatment', [
  ['Syndromes found', [{ code: 'syndromes', label: 'Syndromes found', type: 'syndromes', wide: true }]],
  [
    'Partners and next steps',
    [
      yesNo('partnerReferralCardGiven', 'Partner referral card given'),
      yesNo('partnerTreatmentGiven', 'Treatment for the partner given'),
      several(
        'referrals',
        'Referred to',
        words('art_clinic gynaecology emergency family_support other', {
          art_clinic: 'ART clinic',
          family_support: 'Family Support Centre',
        }),
      ),
      text('referralsOther', 'Referred elsewhere'),
      day('reviewDate', 'Next review date'),
    ],
  ],
  [
    'Syphilis',
    [
      choice(
        'syphilisStage',
        'Stage',
        SYPHILIS_STAGES.map(({ key: value, label }) => ({ value, label })),
      ),
      count('rprTitreNum', 'RPR titre, 1:', { validation: { min: 1, max: 4096 } }),
      pastDay('rprDate', 'RPR of'),
      {
        ...choice('tphaResult', 'TPHA', words('reactive non_reactive')),
        type: 'radio',
        look: 'buttons' as const,
      },
    ],
  ],
]);
