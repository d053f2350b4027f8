/*
 * Defines the forms that are there from the start, as one constant list built when the module
 * loads. Small helpers make the questions, formParts splits them into sections and numbered
 * fields, and form adds the code, the name and the defaults. Answers are kept in one of two ways:
 * in forms stored as 'columns' every question is bound to a column of the record, while forms
 * stored as 'submission' have no bindings at all. The intake forms of the specialties are brought
 * in by mapping their tuples through the same helper.
 */
import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { INTAKE_FORMS } from './formsIntake';
import { choice, choices, formParts, question } from './formsKit';

/**
 * A definition plus the two things that only a form of this list needs. Both are mandatory in the
 * type, yet the entries below write no defaultEnabled, because the form helper supplies it.
 * Anything that builds such a form without the helper must set both itself.
 */
export interface BuiltInForm extends ClinicalFormDefinition {
  /**
   * A plain string, so a misspelling compiles and quietly starts a category of its own. The list
   * uses 'nursing', 'general', 'emergency', 'specialty' and 'maternity'; the intake forms all get
   * 'specialty'.
   */
  category: string;
  /**
   * The helper sets this to true and no entry below overrides it. A form that should start
   * switched off passes false in the last argument of form, which is spread after the defaults.
   */
  defaultEnabled: boolean;
}

/** The answer lives in a column of the record. */
const inColumn = (field: FormField, column: string, group?: string): FormField => ({
  ...field,
  binding: { kind: 'column', column, ...(group && { group }) },
});

/**
 * One shared object, handed over as it is or spread together with other extras. Sharing is
 * harmless because question and choice copy its content into a new field. Where a question is both
 * required and conditional, as 'help' in the nursing admission, the condition names the other
 * question by its code, here 'mobility', so renaming that code means changing the condition too.
 */
const required = { required: true };
/**
 * The limits sit one level down, under validation, so the result can be spread next to other
 * extras: required with between(1, 20) gives { required: true, validation: { min: 1, max: 20 } }.
 * A second validation in the same object would replace this one, not join it. Pulse, fetal heart
 * and cervix each occur in two of the maternity forms with the same limits written out twice, so
 * change them in both places.
 */
const between = (min: number, max: number) => ({ validation: { min, max } });

/**
 * Opens the three repeating observation sheets: labour, post-delivery and neonatal. One constant
 * can serve them all because formParts copies each field before giving it a section and an order.
 * The question's code 'observed_at' and the column 'observedAt' are separate names, and the
 * binding uses the second. As no group is given, the binding has no group key at all; 'mobility'
 * in the nursing admission, by contrast, is bound to column 'needsHelp' in group 'state'.
 */
const observedAt = inColumn(question('observed_at', 'Time', 'datetime', required), 'observedAt');
/**
 * Closes the same three sheets. Its order follows from its place in each list: 6 in the labour and
 * post-delivery sheets, 5 in the neonatal one. A question inserted before it moves it down by one
 * without any change here.
 */
const remarks = inColumn(question('remarks', 'Remarks', 'text'), 'remarks');

/**
 * Later spreads win: first the defaults, then sections and fields, then the extras. So the triage
 * record starts as 'columns' and ends as 'submission' through its last argument. A form whose
 * questions have no column must pass that, or it claims columns that its fields do not name. Empty
 * parts are allowed: the continuation sheet has no sections and no fields. Conditions on a choice
 * compare with the value made from its label, so 'With a plan' is matched as 'with_a_plan', and
 * rewording that option breaks the condition.
 */
const form = (
  formCode: string,
  formName: string,
  category: string,
  parts: Pick<ClinicalFormDefinition, 'sections' | 'fields'>,
  more: Partial<BuiltInForm> = {},
): BuiltInForm => ({
  formCode,
  formName,
  category,
  version: 1,
  storageStrategy: 'columns',
  defaultEnabled: true,
  ...parts,
  ...more,
});

/** The forms that come with the server, as ministries print them. */
export const BUILT_IN_FORMS: readonly BuiltInForm[] = [
  form(
    'NURSING_ADMISSION',
    'Nursing admission record',
    'nursing',
    formParts([
      [
        { key: 'arrival', title: 'Arrival' },
        [
          inColumn(question('arrived_at', 'Arrived on the ward', 'datetime', required), 'arrivedAt'),
          inColumn(choice('arrived_by', 'Came', 'Walking, Wheelchair, Trolley'), 'arrivedBy'),
          inColumn(question('complaint', 'Reason for admission', 'textarea', required), 'complaint'),
        ],
      ],
      [
        { key: 'state', title: 'Condition' },
        [
          inColumn(
            choice('consciousness', 'Consciousness', 'Alert, Drowsy, Unconscious', required),
            'consciousness',
            'state',
          ),
          inColumn(question('mobility', 'Needs help with moving', 'boolean'), 'needsHelp', 'state'),
          inColumn(
            question('help', 'What help', 'text', {
              required: true,
              conditional: { field: 'mobility', operator: 'is_truthy' },
            }),
            'help',
            'state',
          ),
        ],
      ],
      [
        { key: 'property', title: 'Belongings' },
        [inColumn(question('belongings', 'Kept by the ward', 'textarea'), 'belongings')],
      ],
    ]),
  ),
  form('CONTINUATION_SHEET', 'Continuation sheet', 'general', formParts([])),
  form(
    'INVESTIGATION_RESULT_SHEET',
    'Investigation result sheet',
    'general',
    formParts([
      [
        { key: 'results', title: 'Results received on paper' },
        [
          inColumn(question('result_date', 'Date', 'date'), 'resultDate'),
          inColumn(question('investigation_name', 'Investigation', 'text', required), 'investigationName'),
          inColumn(question('result_summary', 'Result', 'textarea'), 'resultSummary'),
        ],
      ],
    ]),
  ),
  form(
    'ED_TRIAGE_RECORD',
    'Emergency triage record',
    'emergency',
    formParts([
      [
        { key: 'triage', title: 'Triage' },
        [
          choice('category', 'Category', '1 Immediate, 2 Very urgent, 3 Urgent, 4 Standard', required),
          question('complaint', 'Presenting complaint', 'text', required),
          question('pain', 'Pain', 'number', { ...between(0, 10), helpText: '0 none, 10 the worst' }),
          question('arrived', 'Arrived', 'datetime'),
        ],
      ],
    ]),
    { storageStrategy: 'submission' },
  ),
  form(
    'MENTAL_STATUS_EXAM',
    'Mental status examination',
    'specialty',
    formParts([
      [
        { key: 'appearance', title: 'Appearance and behaviour' },
        [
          choice('grooming', 'Grooming', 'Tidy, Neglected'),
          question('behaviour', 'Behaviour', 'multiselect', {
            options: choices('Calm, Restless, Withdrawn, Hostile, Overfamiliar'),
          }),
        ],
      ],
      [
        { key: 'thought', title: 'Mood and thought' },
        [
          choice('mood', 'Mood', 'Even, Low, Elated, Anxious, Irritable', required),
          choice('self_harm', 'Thoughts of self-harm', 'None, Passing, With a plan', required),
          question('plan', 'Which plan, and what was done', 'textarea', {
            required: true,
            sensitive: true,
            conditional: { field: 'self_harm', operator: 'equals', value: 'with_a_plan' },
          }),
        ],
      ],
    ]),
    { storageStrategy: 'submission' },
  ),
  ...INTAKE_FORMS.map(([code, name, parts]) =>
    form(code, name, 'specialty', parts, { storageStrategy: 'submission' }),
  ),
  form(
    'LABOUR_WARD_ADMISSION',
    'Labour ward admission',
    'maternity',
    formParts([
      [
        { key: 'history', title: 'Obstetric history' },
        [
          inColumn(question('gravida', 'Gravida', 'number', { ...required, ...between(1, 20) }), 'gravida'),
          inColumn(question('para', 'Para', 'number', { ...required, ...between(0, 20) }), 'para'),
          inColumn(
            question('gestation', 'Gestation', 'number', { unit: 'weeks', ...between(20, 45) }),
            'gestationWeeks',
          ),
        ],
      ],
      [
        { key: 'examination', title: 'Examination on admission' },
        [
          inColumn(
            question('fetal_heart', 'Fetal heart', 'number', { unit: 'bpm', ...between(30, 300) }),
            'fetalHeart',
            'examination',
          ),
          inColumn(
            question('dilatation', 'Cervix', 'number', { unit: 'cm', ...between(0, 10) }),
            'dilatation',
            'examination',
          ),
          inColumn(choice('membranes', 'Membranes', 'Intact, Ruptured'), 'membranes', 'examination'),
          inColumn(
            question('ve_contraindications', 'Against a vaginal examination', 'multiselect', {
              options: choices('SRM, Preterm PROM, APH'),
            }),
            'veContraindications',
            'examination',
          ),
          inColumn(question('ve_at', 'Examined all the same at', 'datetime'), 'veAt', 'examination'),
          inColumn(question('ve_reason', 'Why', 'text'), 'veOverrideReason', 'examination'),
        ],
      ],
      [
        { key: 'antenatal', title: 'Antenatal care' },
        [
          inColumn(question('booked', 'Booked', 'boolean'), 'booked', 'antenatal'),
          inColumn(
            question('anc_visits', 'Antenatal visits', 'number', between(0, 30)),
            'ancVisits',
            'antenatal',
          ),
          inColumn(question('hiv_tested', 'Tested for HIV', 'boolean'), 'hivTested', 'antenatal'),
          inColumn(question('vdrl_tested', 'Tested for syphilis', 'boolean'), 'vdrlTested', 'antenatal'),
          inColumn(question('tetanus', 'Protected from tetanus', 'boolean'), 'tetanusProtected', 'antenatal'),
          inColumn(
            question('haemoglobin', 'Haemoglobin', 'number', { unit: 'g/dL', ...between(2, 22) }),
            'haemoglobin',
            'antenatal',
          ),
          inColumn(question('referred_in', 'Referred from elsewhere', 'boolean'), 'referredIn', 'antenatal'),
        ],
      ],
    ]),
  ),
  form(
    'RECORD_OF_LABOUR',
    'Record of labour',
    'maternity',
    formParts([
      [
        { key: 'rows', title: 'Observations', repeating: true, note: 'Every half hour in active labour.' },
        [
          observedAt,
          inColumn(question('pulse', 'Pulse', 'number', { unit: 'bpm', ...between(20, 220) }), 'pulse'),
          inColumn(
            question('fetal_heart', 'Fetal heart', 'number', { unit: 'bpm', ...between(30, 300) }),
            'fetalHeart',
          ),
          inColumn(
            question('contractions', 'Contractions in 10 minutes', 'number', between(0, 10)),
            'contractions',
          ),
          inColumn(
            question('dilatation', 'Cervix', 'number', { unit: 'cm', ...between(0, 10) }),
            'dilatation',
          ),
          remarks,
        ],
      ],
    ]),
  ),
  form(
    'POST_DELIVERY_OBSERVATION',
    'Post-delivery observation',
    'maternity',
    formParts([
      [
        {
          key: 'rows',
          title: 'Observations',
          repeating: true,
          note: 'Blood loss: what was lost since the line before, not the total.',
        },
        [
          observedAt,
          inColumn(question('pulse', 'Pulse', 'number', { unit: 'bpm', ...between(20, 220) }), 'pulse'),
          inColumn(question('uterus', 'Uterus', 'select', { options: choices('Firm, Soft') }), 'uterus'),
          inColumn(
            question('blood_loss', 'Blood loss', 'number', { unit: 'mL', ...between(0, 5000) }),
            'bloodLoss',
          ),
          inColumn(
            question('vaginal_pack', 'Vaginal pack', 'select', { options: choices('In situ, Removed') }),
            'vaginalPack',
          ),
          remarks,
        ],
      ],
    ]),
  ),
  form(
    'NEONATAL_OBSERVATION',
    'Neonatal observation',
    'maternity',
    formParts([
      [
        { key: 'rows', title: 'Observations', repeating: true },
        [
          observedAt,
          inColumn(
            question('temperature', 'Temperature', 'number', { unit: '°C', ...between(30, 43) }),
            'temperature',
          ),
          inColumn(
            question('breaths', 'Breathing', 'number', { unit: 'per minute', ...between(0, 120) }),
            'breaths',
          ),
          inColumn(
            question('feeding', 'Feeding', 'select', { options: choices('Well, Poorly, Not yet') }),
            'feeding',
          ),
          remarks,
        ],
      ],
    ]),
  ),
];
