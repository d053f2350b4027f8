/*
 * Provides what the form builder offers: the places where a form can appear, ready-made blocks of
 * questions, hints on which block suits which place, people for the preview, and templates to
 * start from. Short tuples and helpers hold only the differences, and the defaults are filled in
 * around them. The parts refer to each other by plain strings: hints and placements use the codes
 * of the places, hints also those of the blocks, and conditions and scores those of the questions.
 * The compiler does not check these links, so rename a code everywhere at once.
 */
import type { BuilderTouchpoint } from '#areas/forms/services/draftPlaces';
import type { BlockHints, StandardBlockTemplate } from '#areas/forms/services/formBlocks';
import type { FormDraft, FormPlacement } from '#areas/forms/services/formPlaces';
import { sampleId } from '../kit/sample';
import { choice, formParts, question, RECORD_CORE } from './formsKit';

/**
 * Places without roles of their own all share this very array, so changing it in place would
 * change them all. Registration copies it behind 'Receptionist'.
 */
const CLINICIANS = ['Doctor', 'Medical Officer', 'Nurse', 'Head Nurse'];

/**
 * The optional last item overrides the defaults that touchpoints fills in.
 */
type Point = [code: string, label: string, module: string, more?: Partial<BuilderTouchpoint>];
const ofDepartment = { departmentScoped: true };
const unseen = { onScreen: false };

/**
 * A place that is not allowed stays in the list with its reason, as research does, instead of
 * being left out.
 */
const POINTS: Point[] = [
  ['patient.chart', 'Patient chart', 'Patient'],
  ['patient.registration', 'Registration', 'Patient', { defaultRoles: ['Receptionist', ...CLINICIANS] }],
  ['opd.triage', 'OPD triage', 'Outpatients', ofDepartment],
  ['opd.consultation', 'OPD consultation', 'Outpatients', ofDepartment],
  ['ed.triage', 'ED triage', 'Emergency'],
  ['ed.assessment', 'ED assessment', 'Emergency'],
  ['ipd.admission', 'Admission', 'Wards', ofDepartment],
  ['ipd.ward_round', 'Ward round', 'Wards', ofDepartment],
  ['ipd.nursing', 'Nursing', 'Wards', ofDepartment],
  ['ipd.discharge', 'Discharge', 'Wards', ofDepartment],
  ['icu.daily', 'ICU round', 'Wards'],
  ['department.workspace', 'Department workspace', 'Departments', ofDepartment],
  ['referral.triage', 'Incoming referral triage', 'Departments', ofDepartment],
  ['anc.visit', 'Antenatal visit', 'Programmes'],
  ['immunization.visit', 'Immunization visit', 'Programmes'],
  ['lab.request', 'Laboratory request', 'Others', unseen],
  ['imaging.request', 'Imaging request', 'Others', unseen],
  ['blood.transfusion', 'Blood transfusion', 'Others', unseen],
  ['outreach.visit', 'Outreach visit', 'Others', unseen],
  ['tele.consultation', 'Telehealth consultation', 'Others', unseen],
  [
    'research.crf',
    'Research case report',
    'Others',
    { ...unseen, allowed: false, reason: 'Research forms need a tertiary hospital.' },
  ],
];

/**
 * The extras come last and win; where a tuple has none, spreading undefined adds nothing. So
 * 'lab.request' differs from the defaults only in onScreen being false.
 */
export const touchpoints: BuilderTouchpoint[] = POINTS.map(([code, label, module, more]) => ({
  code,
  label,
  module,
  departmentScoped: false,
  allowed: true,
  onScreen: true,
  defaultRoles: CLINICIANS,
  ...more,
}));

/**
 * Without sections of its own, a block gets one, keyed by its code in small letters: 'STD_MALARIA'
 * gives 'std_malaria'. The fields do not pass through formParts here, so they get no section or
 * order from it.
 */
const block = (code: string, name: string, more: Partial<StandardBlockTemplate>): StandardBlockTemplate => ({
  code,
  name,
  version: 1,
  feeds: [],
  available: true,
  sections: [{ key: code.toLowerCase(), title: name }],
  fields: [],
  requiredMembers: [],
  optionalMembers: [],
  ...more,
});

/**
 * Has a name because both the current malaria block and its version 1 contain it. An edit here
 * changes both versions; to change only the current one, give the old version its own question.
 */
const malariaTest = choice('std_malaria_test', 'Malaria test', 'Positive, Negative, Not done', {
  required: true,
});
/**
 * Compares with the value that choices makes from the label, hence 'positive' in small letters.
 */
const malariaType = choice('std_malaria_type', 'Which malaria', 'Falciparum, Vivax, Mixed', {
  conditional: { field: 'std_malaria_test', operator: 'equals', value: 'positive' },
});

/** Questions that are the same at every facility. */
export const standardBlocks: StandardBlockTemplate[] = [
  block('STD_FORM_CORE', 'Record details', {
    mandatory: true,
    sections: [RECORD_CORE[0]],
    fields: RECORD_CORE[1],
  }),
  block('STD_MALARIA', 'Malaria', {
    version: 2,
    category: 'surveillance',
    description: 'Fever with a malaria test, as the weekly report counts it.',
    feeds: ['surveillance', 'context'],
    feedsLabel: 'weekly malaria report',
    whyLocked: 'The national malaria programme defines these questions.',
    fields: [
      malariaTest,
      malariaType,
      question('std_malaria_net', 'Sleeps under a net', 'boolean', { look: 'yes_no' }),
    ],
    requiredMembers: ['std_malaria_test'],
    optionalMembers: ['std_malaria_net'],
    previousVersions: [{ version: 1, fields: [malariaTest] }],
  }),
  block('STD_TB_SCREEN', 'TB screening', {
    category: 'surveillance',
    description: 'The four questions that find people who may have tuberculosis.',
    feeds: ['surveillance'],
    feedsLabel: 'quarterly TB report',
    fields: [
      choice('std_tb_cough', 'Cough for 2 weeks or more', 'Yes, No', { required: true }),
      choice('std_tb_fever', 'Fever', 'Yes, No', { required: true }),
      choice('std_tb_sweats', 'Night sweats', 'Yes, No', { required: true }),
      choice('std_tb_weight', 'Lost weight', 'Yes, No', { required: true }),
    ],
    requiredMembers: ['std_tb_cough'],
  }),
  block('STD_SUPPLIES', 'Supplies used', {
    category: 'supply',
    description: 'What was used, so that it is ordered again in time.',
    feeds: ['supply'],
    feedsLabel: 'supply planning',
    fields: [
      question('std_supplies', 'Supplies used', 'grid', {
        columns: [
          question('item', 'Item', 'coded', { codeSystem: 'supply_item', required: true, order: 1 }),
          question('count', 'How many', 'number', { required: true, order: 2 }),
        ],
      }),
    ],
  }),
  block('STD_VACCINE_VIALS', 'Vaccine vials', {
    category: 'supply',
    feeds: ['supply'],
    available: false,
    reason: 'Needs a cold room, which your facility has not registered.',
    fields: [question('std_vials', 'Vials opened', 'number')],
  }),
];

/**
 * Keyed by the code of a place, with block codes inside. Most places have no entry, and looking
 * one up gives undefined although the type promises a value. Each entry names only the lists it
 * needs, so suggested, offered or required may be missing.
 */
export const blockHints: Readonly<Record<string, BlockHints>> = {
  'opd.triage': { suggested: ['STD_TB_SCREEN'], offered: ['STD_MALARIA'] },
  'opd.consultation': { suggested: ['STD_MALARIA'], offered: ['STD_TB_SCREEN'] },
  'ed.triage': { offered: ['STD_MALARIA'] },
  'outreach.visit': { required: ['STD_MALARIA'] },
};

/** Made-up people for the preview. */
export const previewSamples = [
  { key: 'adult_male', label: 'Man, 46 y', gender: 'male', years: 46 },
  { key: 'adult_female', label: 'Woman, 34 y', gender: 'female', years: 34 },
  { key: 'child', label: 'Girl, 6 y', gender: 'female', years: 6 },
  { key: 'baby', label: 'Boy, 4 months', gender: 'male', years: 0.34 },
];

export interface FormTemplate {
  _id: string;
  formCode: string;
  name: string;
  description: string;
  version: number;
  /**
   * The template helper assumes 'suggested'; eye screening and burns set 'available'.
   */
  fit: 'suggested' | 'available';
  tiersLabel: string;
  /** Departments whose standard pack it belongs to, by the codes of the catalogue. */
  departmentCodes: string[];
  /**
   * Sections and fields from formParts, with the placements beside them.
   */
  draft: FormDraft;
  /** What it was before. */
  former?: FormDraft;
}

/**
 * One placement for each code, all optional and unlimited: at('ipd.nursing', 'ed.assessment')
 * gives two.
 */
const at = (...codes: string[]): FormPlacement[] =>
  codes.map(touchpoint => ({ touchpoint, requirement: 'optional', frequency: 'unlimited' }));

/**
 * The type of the extras leaves out what the helper fills in and then lets it back as optional, so
 * description and draft stay mandatory while version or fit may be overridden. The id hangs on the
 * form code alone, so it survives a new name.
 */
const template = (
  formCode: string,
  name: string,
  departmentCodes: string[],
  more: Omit<
    FormTemplate,
    '_id' | 'formCode' | 'name' | 'departmentCodes' | 'version' | 'fit' | 'tiersLabel'
  > &
    Partial<FormTemplate>,
): FormTemplate => ({
  _id: sampleId('form template', formCode),
  formCode,
  name,
  version: 1,
  fit: 'suggested',
  tiersLabel: 'district hospitals and above',
  departmentCodes,
  ...more,
});

/**
 * The digit before each answer becomes its weight and is cut from the label: '1 Not at all' gives
 * weight 1 and value 'not_at_all'. Three questions weighing 1 to 4 add up to between 3 and 12.
 */
const pressure = [
  choice('sensation', 'Feels pain and pressure', '1 Not at all, 2 Hardly, 3 Mostly, 4 Fully', {
    required: true,
  }),
  choice('moisture', 'Skin is moist', '1 Always, 2 Often, 3 Sometimes, 4 Rarely', { required: true }),
  choice('activity', 'Moves about', '1 In bed, 2 In a chair, 3 Walks a little, 4 Walks often', {
    required: true,
  }),
];
/**
 * The bands cover 3 to 12 without a gap, so weights of 2, 2 and 3 make 7, 'Some risk'. The codes
 * follow the list above by themselves but the bands do not: a fourth question of this kind would
 * stretch the range to 4 to 16.
 */
const pressureScore = question('pressure_score', 'Risk of pressure sores', 'score', {
  scoreOf: pressure.map(({ code }) => code),
  scoreBands: [
    { min: 3, max: 6, label: 'High risk' },
    { min: 7, max: 9, label: 'Some risk' },
    { min: 10, max: 12, label: 'Low risk' },
  ],
});

/**
 * The pressure sore template is at version 2 and keeps its earlier draft, which lacks
 * 'turned_every'. Both drafts share the same question constants, so an edit to one of those
 * reaches the former draft as well.
 */
export const formTemplates: FormTemplate[] = [
  template('LIB_PRESSURE_SORES', 'Pressure sore risk', ['MED', 'SUR'], {
    description: 'Three observations that tell who must be turned.',
    version: 2,
    draft: {
      ...formParts([
        [
          { key: 'risk', title: 'Risk' },
          [...pressure, pressureScore, question('turned_every', 'Turned every', 'number', { unit: 'hours' })],
        ],
      ]),
      placements: at('ipd.nursing'),
    },
    former: {
      ...formParts([[{ key: 'risk', title: 'Risk' }, [...pressure, pressureScore]]]),
      placements: at('ipd.nursing'),
    },
  }),
  template('LIB_PAIN', 'Pain chart', ['MED', 'SUR', 'OBG'], {
    description: 'How strong the pain is, and what was done about it.',
    draft: {
      ...formParts([
        [
          { key: 'pain', title: 'Pain' },
          [
            choice('pain', 'Pain now', '0 None, 1 Mild, 2 Moderate, 3 Severe', { required: true }),
            question('done', 'What was done', 'textarea'),
          ],
        ],
      ]),
      placements: at('ipd.nursing', 'ed.assessment'),
    },
  }),
  template('LIB_EYE_SCREEN', 'Eye screening', ['EYE'], {
    description: 'Vision of both eyes, and who should see the eye clinic.',
    fit: 'available',
    draft: {
      ...formParts([
        [
          { key: 'vision', title: 'Vision' },
          [
            question('right_eye', 'Right eye', 'text', { required: true }),
            question('left_eye', 'Left eye', 'text', { required: true }),
          ],
        ],
      ]),
      placements: at('department.workspace'),
    },
  }),
  template('LIB_BURNS', 'Burns admission', ['BURN'], {
    description: 'For hospitals with a burns unit.',
    fit: 'available',
    draft: {
      ...formParts([
        [{ key: 'burn', title: 'Burn' }, [question('burnt_with', 'Burnt with', 'text', { required: true })]],
      ]),
      placements: at('ipd.admission'),
    },
  }),
];
