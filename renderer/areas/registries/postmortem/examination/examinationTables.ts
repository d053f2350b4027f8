/** A part of the examination that is saved whole; "root" is the conclusion beside them. */
export type PartKey =
  'examinerInfo' | 'externalExamination' | 'internalExamination' | 'ancillaryStudies' | 'findings' | 'root';

/**
 * One column of a field whose control is 'rows'. The key is the name of the property in each entry
 * of the list, so the columns "cause" and "interval" fit an entry such as { cause: 'Embolism',
 * interval: '2 days' }. A changed key would no longer find what older entries hold.
 */
export interface RowColumn {
  key: string;
  label: string;
  type?: 'number';
  placeholder?: string;
}

/**
 * One question of the examination, told as data. Its path is relative to its part, and PLACES
 * below joins the two into the place by which drafts, comparisons and saves know the value.
 */
export interface ExamField {
  /** Where the value stands in its part: "cranialCavity.brain.weight". */
  path: string;
  /**
   * The choice reaches further than the input: LIST_PLACES picks out 'rows', 'list', 'assistants'
   * and 'photos' by name. A new control that holds a list has to be added there as well, or an
   * absent list would be compared as a plain value when a save has waited.
   */
  control:
    | ('text' | 'area' | 'number' | 'date' | 'time' | 'select' | 'yesNo' | 'rows' | 'list' | 'photos')
    | ('examiner' | 'licence' | 'assistants' | 'laboratory' | 'cause' | 'photoCount');
  label: string;
  /** In the box of its organ, which says the rest. */
  short?: string;
  /**
   * The bounds in "usual" are counted in this unit: 1100 to 1700 for the brain are grams, 130 to
   * 210 for the height are centimetres.
   */
  unit?: string;
  /** What is usual for an adult; anything else is asked back, and saved all the same. */
  usual?: readonly [least: number, most: number];
  options?: readonly (string | { value: string; label: string })[];
  columns?: readonly RowColumn[];
  addLabel?: string;
  emptyText?: string;
  placeholder?: string;
  regions?: readonly string[];
  /**
   * The four fields that carry this are the same four that listMissingForSubmit names by hand in
   * examinationForm.ts. Neither list is derived from the other, so they have to be changed
   * together.
   */
  required?: boolean;
  wide?: boolean;
  minRows?: number;
  /**
   * Goes before the part of the section. Here it is used with 'root' alone, for conclusion fields
   * that are shown among the findings but stand at the top of the record.
   */
  part?: PartKey;
  /** Asked only after "Yes" there; what was entered before stays. */
  when?: string;
}

export interface ExamGroup {
  /** An organ, in a box of its own. */
  organ?: string;
  fields: readonly ExamField[];
}

/**
 * A titled block within a step. Sections and parts are not one to one: "General", "Eyes and skin"
 * and "Body regions" all write into externalExamination, and since a part is saved whole, a change
 * in one of them sends the values of the others too.
 */
export interface ExamSectionTable {
  title: string;
  part: PartKey;
  hint?: string;
  groups: readonly ExamGroup[];
}

/**
 * In these tables only the body and wound photos are given this choice; the photos of organs,
 * slides and scans leave their regions undefined.
 */
export const PHOTO_REGIONS = [
  ...['Whole body', 'Head', 'Face', 'Neck', 'Chest', 'Abdomen', 'Back', 'Upper limbs', 'Lower limbs'],
  'Genitalia',
];

/**
 * What is in "more" is spread last and so wins over the defaults, as where the original cause of
 * death becomes wide and gets a condition.
 */
const text = (path: string, label: string, more: Partial<ExamField> = {}): ExamField => ({
  path,
  control: 'text',
  label,
  ...more,
});
const area = (path: string, label: string, more: Partial<ExamField> = {}): ExamField => ({
  path,
  control: 'area',
  label,
  wide: true,
  ...more,
});
/**
 * Takes no further settings, which is why the manner of death, with its own part and its required
 * mark, is written out in full instead. The same holds for yesNo and causeChangedByAutopsy.
 */
const select = (path: string, label: string, options: ExamField['options']): ExamField => ({
  path,
  control: 'select',
  label,
  options,
});
const yesNo = (path: string, label: string): ExamField => ({ path, control: 'yesNo', label });
/**
 * The path has to end in ".images". isPhotoList in examinationForm.ts knows photos by that ending
 * alone; under another name the list would be joined as one value, and a photo that a colleague
 * added meanwhile could be lost from the joined form.
 */
const photos = (path: string, label: string, regions?: readonly string[]): ExamField => ({
  path,
  control: 'photos',
  label,
  regions,
  wide: true,
});
/**
 * The full label is needed beside the short one, because FIELD_WORDS takes the label: a list of
 * changes then says "Brain weight" or "Liver weight", where the short form would give "Weight" for
 * both.
 */
const weight = (path: string, label: string, short: string, usual: ExamField['usual']): ExamField => ({
  path,
  control: 'number',
  label,
  short,
  unit: 'g',
  usual,
});
const plain = (...fields: ExamField[]): ExamGroup => ({ fields });
const organ = (name: string, ...fields: ExamField[]): ExamGroup => ({ organ: name, fields });

/**
 * The first step, which fills two parts: examinerInfo and externalExamination. Other texts count
 * on its position, such as "Examination date (step 1)" in listMissingForSubmit and the hint under
 * Photography, so moving a step means changing those words too.
 */
const EXTERNAL_EXAMINATION: readonly ExamSectionTable[] = [
  {
    title: 'Examination details',
    part: 'examinerInfo',
    groups: [
      plain(
        { path: 'examinationDate', control: 'date', label: 'Examination date', required: true },
        { path: 'examinationStartTime', control: 'time', label: 'Start time' },
        { path: 'examinationEndTime', control: 'time', label: 'End time' },
        { path: 'examinerName', control: 'examiner', label: 'Examiner' },
        { path: 'examinerLicense', control: 'licence', label: 'Licence number' },
        { path: 'assistants', control: 'assistants', label: 'Assistants', wide: true },
      ),
    ],
  },
  {
    title: 'General',
    part: 'externalExamination',
    groups: [
      plain(
        area('generalAppearance', 'General appearance'),
        select('identificationMethod', 'Identification method', [
          ...['visual', 'fingerprint', 'dental'],
          { value: 'dna', label: 'DNA' },
          'other',
        ]),
        { path: 'height', control: 'number', label: 'Height', unit: 'cm', usual: [130, 210] },
        { path: 'weight', control: 'number', label: 'Weight', unit: 'kg', usual: [35, 180] },
        text('bodyBuild', 'Body build'),
        select('nutrition', 'Nutrition', ['well-nourished', 'malnourished', 'obese']),
      ),
    ],
  },
  {
    title: 'Post-mortem changes',
    part: 'externalExamination',
    groups: [
      plain(
        select('rigidity', 'Rigor mortis', ['none', 'partial', 'full', 'passing']),
        select('decomposition', 'Decomposition', ['none', 'early', 'moderate', 'advanced', 'skeletonized']),
        yesNo('lividity.present', 'Livor mortis present'),
        text('lividity.location', 'Lividity location'),
        yesNo('lividity.fixed', 'Lividity fixed'),
        text('lividity.color', 'Lividity colour'),
      ),
    ],
  },
  {
    title: 'Eyes and skin',
    part: 'externalExamination',
    groups: [
      plain(
        text('eyes.cornea', 'Cornea'),
        text('eyes.pupils', 'Pupils'),
        text('eyes.conjunctiva', 'Conjunctiva'),
        text('eyes.sclerae', 'Sclerae'),
        text('skin.color', 'Skin colour'),
        text('skin.abnormalities', 'Skin abnormalities'),
        {
          path: 'skin.wounds',
          control: 'rows',
          label: 'Wounds and injuries',
          wide: true,
          columns: [
            { key: 'type', label: 'Type', placeholder: 'e.g. Laceration' },
            { key: 'location', label: 'Location' },
            { key: 'dimensions', label: 'Dimensions', placeholder: 'e.g. 3 × 1 cm' },
            { key: 'description', label: 'Description' },
          ],
          addLabel: 'Add wound',
          emptyText: 'No wounds recorded.',
        },
        photos('skin.images', 'Body and wound photos', PHOTO_REGIONS),
      ),
    ],
  },
  {
    title: 'Body regions',
    part: 'externalExamination',
    groups: [
      plain(
        text('head', 'Head'),
        text('neck', 'Neck'),
        text('chest', 'Chest'),
        text('abdomen', 'Abdomen'),
        text('extremities', 'Extremities'),
        text('genitalia', 'Genitalia'),
        text('back', 'Back'),
        text('clothing', 'Clothing'),
        text('personalEffects', 'Personal effects'),
      ),
    ],
  },
];

/**
 * Fixes the part for the whole second step, so every place in it begins with
 * "internalExamination." and a single changed organ weight sends the entire part.
 */
const internal = (title: string, ...groups: ExamGroup[]): ExamSectionTable => ({
  title,
  part: 'internalExamination',
  groups,
});
/**
 * Puts the cavity before the path of the organ: cranial('brain.weight') gives
 * "cranialCavity.brain.weight", which PLACES turns into
 * "internalExamination.cranialCavity.brain.weight".
 */
const cranial = (path: string) => `cranialCavity.${path}`;
const thoracic = (path: string) => `thoracicCavity.${path}`;
const abdominal = (path: string) => `abdominalCavity.${path}`;

/**
 * The boxes follow what is read together, not the shape of the record. Stomach and intestines
 * share one box but are two branches, and the photos of both lie under stomach.images; the neck
 * and the spinal cord stand directly in the part, without a cavity before them.
 */
const INTERNAL_EXAMINATION: readonly ExamSectionTable[] = [
  internal('Opening', plain(select('bodyOpenedBy', 'Incision', ['Y-incision', 'I-incision', 'modified']))),
  internal(
    'Cranial cavity',
    plain(
      text(cranial('scalp'), 'Scalp'),
      text(cranial('skull'), 'Skull'),
      text(cranial('meninges'), 'Meninges'),
    ),
    organ(
      'Brain',
      weight(cranial('brain.weight'), 'Brain weight', 'Weight', [1100, 1700]),
      text(cranial('brain.appearance'), 'Brain appearance', { short: 'Appearance' }),
      text(cranial('brain.abnormalities'), 'Brain abnormalities', { short: 'Abnormalities' }),
      photos(cranial('brain.images'), 'Brain photos'),
    ),
  ),
  internal(
    'Thoracic cavity',
    plain(
      text(thoracic('pleuralCavities'), 'Pleural cavities'),
      text(thoracic('pericardialSac'), 'Pericardial sac'),
    ),
    organ(
      'Heart',
      weight(thoracic('heart.weight'), 'Heart weight', 'Weight', [200, 600]),
      text(thoracic('heart.chambers'), 'Chambers'),
      text(thoracic('heart.valves'), 'Valves'),
      text(thoracic('heart.coronaryArteries'), 'Coronary arteries'),
      text(thoracic('heart.myocardium'), 'Myocardium'),
      text(thoracic('heart.abnormalities'), 'Heart abnormalities', { short: 'Abnormalities' }),
      photos(thoracic('heart.images'), 'Heart photos'),
    ),
    organ(
      'Lungs',
      weight(thoracic('lungs.leftWeight'), 'Left lung weight', 'Left', [250, 1000]),
      weight(thoracic('lungs.rightWeight'), 'Right lung weight', 'Right', [300, 1100]),
      text(thoracic('lungs.appearance'), 'Lung appearance', { short: 'Appearance' }),
      text(thoracic('lungs.abnormalities'), 'Lung abnormalities', { short: 'Abnormalities' }),
      photos(thoracic('lungs.images'), 'Lung photos'),
    ),
    plain(text(thoracic('aorta'), 'Aorta'), text(thoracic('otherVessels'), 'Other vessels')),
  ),
  internal(
    'Abdominal cavity',
    plain(text(abdominal('peritoneum'), 'Peritoneum')),
    organ(
      'Liver',
      weight(abdominal('liver.weight'), 'Liver weight', 'Weight', [900, 2500]),
      text(abdominal('liver.appearance'), 'Liver appearance', { short: 'Appearance' }),
      text(abdominal('liver.abnormalities'), 'Liver abnormalities', { short: 'Abnormalities' }),
      photos(abdominal('liver.images'), 'Liver photos'),
    ),
    organ(
      'Spleen',
      weight(abdominal('spleen.weight'), 'Spleen weight', 'Weight', [70, 400]),
      text(abdominal('spleen.appearance'), 'Spleen appearance', { short: 'Appearance' }),
      photos(abdominal('spleen.images'), 'Spleen photos'),
    ),
    organ(
      'Kidneys',
      weight(abdominal('kidneys.leftWeight'), 'Left kidney weight', 'Left', [80, 250]),
      weight(abdominal('kidneys.rightWeight'), 'Right kidney weight', 'Right', [80, 250]),
      text(abdominal('kidneys.appearance'), 'Kidney appearance', { short: 'Appearance' }),
      text(abdominal('kidneys.abnormalities'), 'Kidney abnormalities', { short: 'Abnormalities' }),
      photos(abdominal('kidneys.images'), 'Kidney photos'),
    ),
    plain(text(abdominal('adrenals'), 'Adrenals'), text(abdominal('pancreas'), 'Pancreas')),
    organ(
      'Stomach and intestines',
      text(abdominal('stomach.contents'), 'Stomach contents'),
      text(abdominal('stomach.mucosa'), 'Stomach mucosa'),
      text(abdominal('intestines.small'), 'Small intestine'),
      text(abdominal('intestines.large'), 'Large intestine'),
      text(abdominal('intestines.appendix'), 'Appendix'),
      photos(abdominal('stomach.images'), 'Stomach and intestine photos'),
    ),
    plain(
      text(abdominal('bladder'), 'Bladder'),
      text(abdominal('reproductiveOrgans'), 'Reproductive organs'),
    ),
  ),
  internal(
    'Neck and spine',
    organ(
      'Neck',
      text('neckDissection.softTissues', 'Neck soft tissues'),
      text('neckDissection.hyoidBone', 'Hyoid bone'),
      text('neckDissection.thyroidCartilage', 'Thyroid cartilage'),
      text('neckDissection.thyroidGland', 'Thyroid gland'),
      photos('neckDissection.images', 'Neck photos'),
    ),
    plain(area('spinalCord', 'Spinal cord (if examined)')),
  ),
];

/**
 * Builds a study whose first field is the question and whose other fields depend on its answer.
 * For toxicology, "when" becomes "toxicology.requested" on the laboratory, the specimens and the
 * results; it is spread last, so a condition that a field brought along would be replaced.
 */
const study = (title: string, ...fields: ExamField[]): ExamSectionTable => {
  // The question must come first, and at least one field is needed: without any, the group would
  // hold undefined, and PLACES would throw on reading its path while the module loads.
  const [asked, ...others] = fields;
  const when = asked?.path;
  return {
    title,
    part: 'ancillaryStudies',
    groups: [plain(asked!, ...others.map(field => ({ ...field, when })))],
  };
};
/**
 * Both studies that use this have the same label; the title of the section tells them apart later,
 * as "Toxicology: Specimens" and "Microbiology: Specimens". Histology has rows instead, since each
 * of its specimens carries a site and findings.
 */
const specimens = (path: string, placeholder?: string): ExamField => ({
  path,
  control: 'list',
  label: 'Specimens',
  placeholder,
  addLabel: 'Add specimen',
  wide: true,
});

/**
 * Photography and Other are written without study(), so nothing in them waits for an answer: the
 * photo count has no condition, even where "Photographs taken" is not answered. That count has an
 * empty path because it stands for no value of its own.
 */
const ANCILLARY_STUDIES: readonly ExamSectionTable[] = [
  study(
    'Toxicology',
    yesNo('toxicology.requested', 'Requested'),
    { path: 'toxicology.labName', control: 'laboratory', label: 'Laboratory' },
    specimens('toxicology.specimens', 'e.g. Femoral blood'),
    area('toxicology.results', 'Results'),
  ),
  study(
    'Histology',
    yesNo('histology.requested', 'Requested'),
    {
      path: 'histology.specimens',
      control: 'rows',
      label: 'Specimens',
      wide: true,
      columns: [
        { key: 'site', label: 'Site', placeholder: 'e.g. Lung' },
        { key: 'findings', label: 'Findings' },
      ],
      addLabel: 'Add specimen',
    },
    photos('histology.images', 'Slide images'),
  ),
  study(
    'Microbiology',
    yesNo('microbiology.requested', 'Requested'),
    specimens('microbiology.specimens'),
    area('microbiology.results', 'Results'),
  ),
  study(
    'Radiology',
    yesNo('radiology.requested', 'Requested'),
    text('radiology.type', 'Type', { placeholder: 'e.g. Skeletal survey' }),
    area('radiology.findings', 'Findings'),
    photos('radiology.images', 'Scan images'),
  ),
  {
    title: 'Photography',
    part: 'ancillaryStudies',
    hint: 'Photos are added beside their findings: body and wounds in step 1, each organ in step 2, scans and slides above.',
    groups: [
      plain(yesNo('photography.taken', 'Photographs taken'), {
        path: '',
        control: 'photoCount',
        label: 'Photos attached',
      }),
    ],
  },
  { title: 'Other', part: 'ancillaryStudies', groups: [plain(area('otherStudies', 'Other studies'))] },
];

const MANNERS = ['Natural', 'Accident', 'Suicide', 'Homicide', 'Undetermined'];

/**
 * The sections belong to findings, yet three fields go to 'root', so work in this step can change
 * two parts at once. One condition crosses that border: originalCauseOfDeath lies in findings and
 * depends on causeChangedByAutopsy, which lies at the root, whereas the conditions set by study()
 * stay within one part.
 */
const CAUSE_OF_DEATH: readonly ExamSectionTable[] = [
  {
    title: 'Cause of death',
    part: 'findings',
    groups: [
      plain(
        {
          path: 'primaryCauseOfDeath',
          control: 'cause',
          label: 'Primary cause of death',
          part: 'root',
          required: true,
          wide: true,
        },
        {
          path: 'causeChain',
          control: 'rows',
          label: 'Sequence of events (immediate cause first)',
          wide: true,
          columns: [
            { key: 'cause', label: 'Cause' },
            { key: 'interval', label: 'Interval to death', placeholder: 'e.g. 2 days' },
          ],
          addLabel: 'Add cause',
          emptyText: 'Add the chain of conditions that led to death.',
        },
        {
          path: 'contributingConditions',
          control: 'list',
          label: 'Contributing conditions',
          addLabel: 'Add condition',
          wide: true,
        },
      ),
    ],
  },
  {
    title: 'Manner of death',
    part: 'findings',
    groups: [
      plain(
        {
          path: 'mannerOfDeath',
          control: 'select',
          label: 'Manner',
          options: MANNERS,
          part: 'root',
          required: true,
        },
        area('mannerJustification', 'Justification'),
      ),
    ],
  },
  {
    title: 'Comparison with the death record',
    part: 'findings',
    groups: [
      plain(
        {
          path: 'causeChangedByAutopsy',
          control: 'yesNo',
          part: 'root',
          label: 'Did the autopsy change the cause of death?',
        },
        text('originalCauseOfDeath', 'Original cause (before autopsy)', {
          wide: true,
          when: 'causeChangedByAutopsy',
        }),
        area('clinicopathologicCorrelation', 'Clinicopathologic correlation', { minRows: 3 }),
      ),
    ],
  },
  {
    title: 'Summary',
    part: 'findings',
    groups: [
      plain(
        area('summary', 'Autopsy summary', {
          required: true,
          minRows: 4,
          placeholder: 'Final narrative of the autopsy findings',
        }),
      ),
    ],
  },
];

/** The four steps of findings, alike for the doctor who fills them in and for whoever reads them. */
export const EXAMINATION_STEPS = [
  { id: 'external', label: 'External examination', sections: EXTERNAL_EXAMINATION },
  { id: 'internal', label: 'Internal examination', sections: INTERNAL_EXAMINATION },
  { id: 'studies', label: 'Ancillary studies', sections: ANCILLARY_STUDIES },
  { id: 'cause', label: 'Cause of death', sections: CAUSE_OF_DEATH },
] as const;

export const fieldsOf = (section: ExamSectionTable): ExamField[] =>
  section.groups.flatMap(({ fields }) => fields);
/**
 * Read the part of a field through this and not from the section: for mannerOfDeath the section
 * says findings, while the value is at the root.
 */
export const partOf = (section: ExamSectionTable, field: ExamField): PartKey => field.part ?? section.part;

/**
 * Worked out once as the module loads, and the source of both lookups below. Fields with an empty
 * path are left out; otherwise the photo count would become the place "ancillaryStudies." and
 * factsOf would state a fact about a value that does not exist.
 */
const PLACES = EXAMINATION_STEPS.flatMap(step =>
  step.sections.flatMap(section =>
    fieldsOf(section)
      .filter(({ path }) => path)
      .map(field => {
        const part = partOf(section, field);
        // Has to match the keys that leavesOf makes. A root field stands without a dot, as
        // "mannerOfDeath" beside "findings.mannerJustification", because changedParts and the
        // saving code take a place without a dot for the root.
        const place = part === 'root' ? field.path : `${part}.${field.path}`;
        // "Requested" is asked in four studies, so there the title goes before the label. In the
        // other parts the label stands alone and should be unique; where two words are still
        // alike, factsOf adds the name of the enclosing branch in brackets.
        const word = part === 'ancillaryStudies' ? `${section.title}: ${field.label}` : field.label;
        return { place, word, control: field.control };
      }),
  ),
);

/** Every place of the record with the words that people have for it: two "Results" are told apart. */
export const FIELD_WORDS: ReadonlyMap<string, string> = new Map(
  PLACES.map(({ place, word }) => [place, word]),
);

/** The places that hold a list, also while there is nothing in it. */
export const LIST_PLACES: ReadonlySet<string> = new Set(
  PLACES.filter(({ control }) => ['rows', 'list', 'assistants', 'photos'].includes(control)).map(
    ({ place }) => place,
  ),
);
