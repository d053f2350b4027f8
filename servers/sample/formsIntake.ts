/*
 * Defines six intake forms for specialties as tuples of code, name and parts, built when the
 * module loads. The list of built-in forms turns each tuple into a full form in the category
 * 'specialty', stored as a submission, which is why no question here is bound to a column. The
 * helpers below shorten the question types that recur, and formParts numbers the questions within
 * each section by their position, so moving a line changes the order on the form.
 */
import { choice, choices, formParts, question } from './formsKit';

/**
 * Passed on its own for plain required questions and spread into detail for follow-up ones. The
 * helpers several and number take no extras, so a list or a measurement that must be answered has
 * to be written with question directly.
 */
const required = { required: true };
/**
 * For a follow-up that counts only once another question is answered with yes. detail('murmur')
 * gives required together with the condition that 'murmur' is truthy. The argument is a plain
 * string and must equal the code of a question in the same form; a typo compiles and leaves the
 * follow-up tied to nothing. It is used with the yes-or-no questions on murmur, anaesthetics and
 * blood thinners.
 */
const detail = (field: string) => ({ ...required, conditional: { field, operator: 'is_truthy' } });
/**
 * A question with more than one possible answer. The options come as one text that is split at
 * commas, so no option may contain a comma itself, while the label may. The stored value is made
 * from the words: 'Wakes up breathless' becomes 'wakes_up_breathless', so rewording an option also
 * changes its value.
 */
const several = (code: string, label: string, options: string) =>
  question(code, label, 'multiselect', { options: choices(options) });
/**
 * A measurement with its unit and limits, as for the coma scale: unit 'of 15', from 3 to 15. Mind
 * the order of the arguments, since swapped limits compile. The name does not collide with the
 * type number, because values and types have separate names in TypeScript; the index in the
 * satisfies clause below still means the type.
 */
const number = (code: string, label: string, unit: string, min: number, max: number) =>
  question(code, label, 'number', { unit, validation: { min, max } });

/**
 * The closing section of four forms: cardiac, respiratory, neurological and ENT. The cancer
 * registry and the pre-operative form go without it and have a 'plan' question of their own, so
 * adding it there would give two questions the same code. The satisfies clause makes TypeScript
 * infer a pair of section and questions; without it the literal would become an array of mixed
 * items that formParts does not accept.
 */
const impression = [
  { key: 'impression', title: 'Impression' },
  [
    question('impression', 'Impression', 'textarea', required),
    question('plan', 'Plan', 'textarea', required),
  ],
] satisfies Parameters<typeof formParts>[0][number];

/** What specialties want to know of whoever is sent to them. */
export const INTAKE_FORMS: readonly [code: string, name: string, parts: ReturnType<typeof formParts>][] = [
  [
    'CARDIAC_ASSESSMENT',
    'Cardiac assessment',
    formParts([
      [
        { key: 'complaints', title: 'Complaints' },
        [
          choice('chest_pain', 'Chest pain', 'None, On exertion, At rest', required),
          choice(
            'breathlessness',
            'Breathlessness',
            'None, On strong exertion, On light exertion, At rest',
            required,
          ),
          several('others', 'Others', 'Palpitations, Fainting, Swollen legs, Wakes up breathless'),
        ],
      ],
      [
        { key: 'examination', title: 'Examination' },
        [
          choice('rhythm', 'Rhythm', 'Regular, Irregular', required),
          question('murmur', 'Murmur', 'boolean'),
          question('murmur_detail', 'Where, and when in the beat', 'text', detail('murmur')),
          question('ecg', 'ECG', 'textarea'),
          number('ejection_fraction', 'Ejection fraction', '%', 5, 85),
        ],
      ],
      impression,
    ]),
  ],
  [
    'RESPIRATORY_ASSESSMENT',
    'Respiratory assessment',
    formParts([
      [
        { key: 'complaints', title: 'Complaints' },
        [
          choice('cough', 'Cough', 'None, Under two weeks, Two weeks or longer', required),
          several('others', 'Others', 'Sputum, Blood in the sputum, Wheeze, Night sweats, Weight loss'),
          choice('smoking', 'Smoking', 'Never, Formerly, Now'),
          question('exposure', 'Dust, smoke or TB at home or at work', 'text'),
        ],
      ],
      [
        { key: 'examination', title: 'Examination' },
        [
          number('saturation', 'Oxygen saturation', '%', 40, 100),
          question('on_oxygen', 'Measured on oxygen', 'boolean'),
          question('chest', 'Chest', 'textarea', required),
          number('peak_flow', 'Peak flow', 'L/min', 30, 900),
          question('imaging', 'Chest X-ray', 'textarea'),
        ],
      ],
      impression,
    ]),
  ],
  [
    'NEUROLOGICAL_ASSESSMENT',
    'Neurological assessment',
    formParts([
      [
        { key: 'complaints', title: 'Complaints' },
        [
          question('onset', 'Since when, and how it began', 'text', required),
          several(
            'complaints',
            'Complaints',
            'Headache, Seizures, Weakness, Numbness, Dizziness, Forgetfulness',
          ),
        ],
      ],
      [
        { key: 'examination', title: 'Examination' },
        [
          number('gcs', 'Glasgow Coma Scale', 'of 15', 3, 15),
          choice('pupils', 'Pupils', 'Equal and reacting, Unequal, Not reacting', required),
          question('cranial_nerves', 'Cranial nerves', 'text'),
          choice('weakness', 'Weakness', 'None, Left, Right, Both sides', required),
          question('reflexes', 'Reflexes and sensation', 'textarea'),
          question('neck_stiffness', 'Stiff neck', 'boolean'),
        ],
      ],
      impression,
    ]),
  ],
  [
    'CANCER_REGISTRY',
    'Cancer registry',
    formParts([
      [
        { key: 'tumour', title: 'Tumour' },
        [
          question('site', 'Primary site', 'text', required),
          choice('side', 'Side', 'Left, Right, Both, Not paired'),
          question('diagnosed_on', 'Date of diagnosis', 'date', required),
          choice('basis', 'Most certain basis', 'Clinical, Imaging, Cytology, Histology', required),
          question('morphology', 'Type under the microscope', 'text'),
          choice('stage', 'Stage', 'I, II, III, IV, Not known', required),
        ],
      ],
      [
        { key: 'treatment', title: 'Treatment' },
        [
          several('given', 'Given so far', 'Surgery, Chemotherapy, Radiotherapy, Hormones, Palliative care'),
          question('plan', 'Plan', 'textarea', required),
        ],
      ],
    ]),
  ],
  [
    'PRE_OPERATIVE_ASSESSMENT',
    'Pre-operative assessment',
    formParts([
      [
        { key: 'operation', title: 'Operation' },
        [
          question('operation', 'Planned operation', 'text', required),
          choice('side', 'Side', 'Left, Right, Both, Not paired', required),
          choice('urgency', 'Urgency', 'Planned, Urgent, Emergency', required),
        ],
      ],
      [
        { key: 'risks', title: 'Risks' },
        [
          choice('asa', 'ASA class', 'I, II, III, IV, V', required),
          question('anaesthetics', 'Trouble with an anaesthetic before, also in the family', 'boolean'),
          question('anaesthetics_detail', 'What happened', 'text', detail('anaesthetics')),
          question('blood_thinners', 'Takes blood thinners', 'boolean'),
          question('blood_thinners_detail', 'Which, and when last', 'text', detail('blood_thinners')),
          several('airway', 'Airway', 'Loose teeth, Small mouth opening, Stiff neck'),
          question('conditions', 'Other illnesses', 'textarea'),
        ],
      ],
      [
        { key: 'decision', title: 'Decision' },
        [
          choice('fit', 'Fit for the operation', 'Yes, After treatment, No', required),
          question('plan', 'What is needed before', 'textarea'),
        ],
      ],
    ]),
  ],
  [
    'ENT_ASSESSMENT',
    'ENT assessment',
    formParts([
      [
        { key: 'complaints', title: 'Complaints' },
        [
          several(
            'complaints',
            'Complaints',
            'Earache, Discharge, Hearing loss, Nosebleeds, Blocked nose, Sore throat, Hoarseness, Trouble swallowing',
          ),
          question('since', 'Since when', 'text', required),
          question('noisy_breathing', 'Noisy breathing', 'boolean'),
        ],
      ],
      [
        { key: 'examination', title: 'Examination' },
        [
          question('right_ear', 'Right ear', 'text'),
          question('left_ear', 'Left ear', 'text'),
          question('nose', 'Nose', 'text'),
          question('throat', 'Mouth and throat', 'text'),
          question('neck', 'Neck', 'text'),
        ],
      ],
      impression,
    ]),
  ],
];
