/** A clinical specialty that a department can declare. */
export interface Specialty {
  /** What departments are stored with. */
  code: string;
  /**
   * Apart from GENERAL, resolveSpecialtyCode has to lead from this name back to the code; a test
   * holds to that.
   */
  name: string;
  /**
   * For display only as far as the resolver goes: it does not read abbreviations, so a department
   * called "IM" resolves to null.
   */
  abbreviation: string;
  /**
   * The key in ROWS under which the specialty stands.
   */
  category: string;
  /** Forms that a department of this specialty starts with. */
  defaultIntakeForms: readonly string[];
}

/**
 * Whatever follows the third place is a form, so a row of three gives an empty list of forms, and
 * CARDIOLOGY with its fourth gives one.
 */
type Row = readonly [code: string, name: string, abbreviation: string, ...forms: string[]];

/**
 * The order here is the order of the categories and of the specialties in both lists built below.
 * A code may stand only once, because the lookup by code would keep just the last. A new row also
 * needs keywords that occur in its name, and the tested total of 48 changes with it.
 */
const ROWS: Readonly<Record<string, readonly Row[]>> = {
  'Primary Care': [['GENERAL', 'General Medicine / General Outpatient', 'GEN']],
  Medical: [
    ['INTERNAL_MED', 'Internal Medicine', 'IM'],
    ['CARDIOLOGY', 'Cardiology', 'CARD', 'CARDIAC_ASSESSMENT'],
    ['PULMONOLOGY', 'Pulmonology', 'PULM', 'RESPIRATORY_ASSESSMENT'],
    ['GASTROENTEROLOGY', 'Gastroenterology', 'GI'],
    ['NEPHROLOGY', 'Nephrology', 'NEPH'],
    ['ENDOCRINOLOGY', 'Endocrinology', 'ENDO'],
    ['RHEUMATOLOGY', 'Rheumatology', 'RHEUM'],
    ['NEUROLOGY', 'Neurology', 'NEURO', 'NEUROLOGICAL_ASSESSMENT'],
    ['HEMATOLOGY', 'Hematology', 'HEM'],
    ['ONCOLOGY', 'Oncology / Cancer Unit', 'ONC', 'CANCER_REGISTRY'],
    ['INFECTIOUS_DISEASE', 'Infectious Disease', 'ID'],
    ['STI', 'Sexual Health / STI Clinic', 'STI'],
    ['HIV_CARE', 'HIV Care / ART Clinic', 'ART'],
    ['DERMATOLOGY', 'Dermatology', 'DERM'],
    ['GERIATRICS', 'Geriatrics', 'GERI'],
    ['PALLIATIVE', 'Palliative Care', 'PALL'],
  ],
  Surgical: [
    ['GENERAL_SURGERY', 'General Surgery', 'GS', 'PRE_OPERATIVE_ASSESSMENT'],
    ['ORTHOPEDICS', 'Orthopedics', 'ORTHO'],
    ['NEUROSURGERY', 'Neurosurgery', 'NS'],
    ['CARDIOTHORACIC', 'Cardiothoracic Surgery', 'CTS'],
    ['UROLOGY', 'Urology', 'URO'],
    ['PLASTIC_SURGERY', 'Plastic & Reconstructive Surgery', 'PRS'],
    ['VASCULAR', 'Vascular Surgery', 'VASC'],
    ['TRAUMA', 'Trauma Surgery', 'TRAU'],
  ],
  'Maternal & Child': [
    ['OBSTETRICS', 'Obstetrics', 'OB'],
    ['GYNECOLOGY', 'Gynecology', 'GYN'],
    ['PEDIATRICS', 'Pediatrics', 'PEDS'],
    ['NEONATOLOGY', 'Neonatology / NICU', 'NEO'],
  ],
  'Sensory / Head & Neck': [
    ['ENT', 'Ear, Nose & Throat (ENT)', 'ENT', 'ENT_ASSESSMENT'],
    ['OPHTHALMOLOGY', 'Ophthalmology', 'OPH'],
    ['DENTAL', 'Dental / Oral Surgery', 'DENT'],
  ],
  'Mental Health': [
    ['PSYCHIATRY', 'Psychiatry', 'PSYCH', 'MENTAL_STATUS_EXAM'],
    ['PSYCHOLOGY', 'Clinical Psychology', 'CPSY'],
  ],
  Rehabilitation: [
    ['PHYSIOTHERAPY', 'Physiotherapy', 'PT'],
    ['OCCUPATIONAL_THERAPY', 'Occupational Therapy', 'OT'],
    ['SPEECH_THERAPY', 'Speech-Language Therapy', 'SLT'],
    ['ORTHOTICS', 'Orthotics & Prosthetics', 'NOPS'],
  ],
  'Diagnostic & Support': [
    ['RADIOLOGY', 'Radiology / Imaging', 'RAD'],
    ['PATHOLOGY', 'Pathology', 'PATH'],
    ['LABORATORY', 'Laboratory Medicine', 'LAB'],
    ['NUCLEAR_MEDICINE', 'Nuclear Medicine', 'NM'],
  ],
  'Critical Care': [
    ['ICU', 'Intensive Care Unit (ICU)', 'ICU'],
    ['EMERGENCY', 'Emergency Medicine', 'EM'],
    ['ANESTHESIOLOGY', 'Anesthesiology', 'ANES'],
  ],
  Other: [
    ['NUTRITION', 'Nutrition / Dietetics', 'NUT'],
    ['SOCIAL_WORK', 'Social Work', 'SW'],
    ['PHARMACY', 'Clinical Pharmacy', 'CPHR'],
  ],
};

/**
 * Unfolds the short rows into named fields and copies the category into each specialty, so that
 * one taken out of its group still knows where it belongs.
 */
export const SPECIALTIES_BY_CATEGORY: readonly { category: string; specialties: readonly Specialty[] }[] =
  Object.entries(ROWS).map(([category, rows]) => ({
    category,
    specialties: rows.map(([code, name, abbreviation, ...defaultIntakeForms]) => ({
      code,
      name,
      abbreviation,
      category,
      defaultIntakeForms,
    })),
  }));

/**
 * The same objects as in the groups, not copies, in the same order.
 */
export const DEPARTMENT_SPECIALTY_CATALOGUE: readonly Specialty[] = SPECIALTIES_BY_CATEGORY.flatMap(
  ({ specialties }) => specialties,
);

/**
 * Codes are matched exactly, capitals included; an unknown one gives undefined.
 */
export const SPECIALTY_BY_CODE: ReadonlyMap<string, Specialty> = new Map(
  DEPARTMENT_SPECIALTY_CATALOGUE.map(specialty => [specialty.code, specialty]),
);

/** Short words count only as the whole name: "art" also begins "Art therapy". */
const WHOLE_NAMES = new Map(
  Object.entries({
    general: 'GENERAL',
    gen: 'GENERAL',
    sti: 'STI',
    std: 'STI',
    gum: 'STI',
    art: 'HIV_CARE',
    hiv: 'HIV_CARE',
  }),
);

/** The first that occurs in a name decides: a cardiac ICU belongs to cardiology. */
export const SPECIALTY_KEYWORDS: readonly (readonly [code: string, ...keywords: string[]])[] = [
  ['ONCOLOGY', 'oncology', 'cancer'],
  ['CARDIOLOGY', 'cardiology', 'cardiac'],
  ['NEUROLOGY', 'neurology'],
  ['ORTHOPEDICS', 'orthop'],
  ['PEDIATRICS', 'pediatr', 'paediatr'],
  ['OBSTETRICS', 'obstetric'],
  ['GYNECOLOGY', 'gynecol', 'gynaecol'],
  ['ENT', 'ent', 'otolaryngol', 'ear nose', 'ear, nose'],
  ['OPHTHALMOLOGY', 'ophthalmol', 'eye'],
  ['DERMATOLOGY', 'dermatol', 'skin'],
  ['PSYCHIATRY', 'psychiatr', 'mental health'],
  ['RADIOLOGY', 'radiology', 'imaging', 'x-ray', 'xray'],
  ['PATHOLOGY', 'pathology'],
  ['LABORATORY', 'laboratory', 'lab med'],
  ['PHARMACY', 'pharmacy'],
  ['PHYSIOTHERAPY', 'physiotherapy', 'physical therapy'],
  ['OCCUPATIONAL_THERAPY', 'occupational therapy'],
  ['SPEECH_THERAPY', 'speech'],
  ['NEONATOLOGY', 'nicu'],
  ['ICU', 'icu', 'intensive care'],
  ['EMERGENCY', 'emergency', 'a&e', 'casualty'],
  ['ANESTHESIOLOGY', 'anesthes', 'anaesthes'],
  ['GENERAL_SURGERY', 'general surgery'],
  ['NEUROSURGERY', 'neurosurgery'],
  ['UROLOGY', 'urology'],
  ['VASCULAR', 'vascular'],
  ['PLASTIC_SURGERY', 'plastic', 'reconstructive'],
  ['TRAUMA', 'trauma'],
  ['CARDIOTHORACIC', 'cardiothoracic'],
  ['PULMONOLOGY', 'pulmonol', 'respiratory'],
  ['GASTROENTEROLOGY', 'gastro'],
  ['NEPHROLOGY', 'nephrol', 'renal', 'kidney'],
  ['ENDOCRINOLOGY', 'endocrin', 'diabetes'],
  ['RHEUMATOLOGY', 'rheumatol'],
  ['HEMATOLOGY', 'hematol', 'haematol', 'blood'],
  [
    'STI',
    'sexual health',
    'sti clinic',
    'std clinic',
    'friends clinic',
    'friends (sti)',
    '(sti)',
    'genitourinary',
  ],
  ['HIV_CARE', 'hiv clinic', 'hiv care', 'hiv unit', 'hiv/aids', 'antiretroviral', 'art clinic'],
  ['INFECTIOUS_DISEASE', 'infectious'],
  ['GERIATRICS', 'geriatr', 'elderly'],
  ['PALLIATIVE', 'palliative', 'hospice'],
  ['NEONATOLOGY', 'neonat', 'newborn'],
  ['DENTAL', 'dental', 'oral surgery'],
  ['PSYCHOLOGY', 'psychol'],
  ['NUTRITION', 'nutrition', 'dietetic'],
  ['SOCIAL_WORK', 'social work'],
  ['ORTHOTICS', 'orthotics', 'prosthetics', 'nops', 'orthotics and prosthetics'],
  ['NUCLEAR_MEDICINE', 'nuclear med'],
  ['INTERNAL_MED', 'internal med', 'general med'],
  ['GENERAL', 'general outpatient', 'general practice', 'family med'],
];

/** Only as words of their own: "dental" says nothing about ears, and a heart clinic treats no HIV. */
const OWN_WORDS: Readonly<Record<string, RegExp>> = {
  ent: /(?<!\p{L})ent(?!\p{L})/u,
  'art clinic': /(?<!\p{L})art clinic/u,
};

/**
 * Takes the name first and gives back a test for keywords, to be handed to some(). A keyword with
 * a pattern of its own is decided by that pattern alone: for "dental clinic" the pattern of "ent"
 * says false, and ?? keeps that false, where || would go on to includes() and find "ent" inside
 * "dental". The other keywords may occur anywhere, even within a word, which is how "orthop" finds
 * "orthopaedics".
 */
const occursIn = (name: string) => (keyword: string) =>
  OWN_WORDS[keyword]?.test(name) ?? name.includes(keyword);

/** Proposes the specialty of a department by its name; null where the name tells none. */
export function resolveSpecialtyCode(name: string | undefined): string | null {
  // Keywords and whole names are written in small letters, so the name has to be lowered before
  // either is compared.
  const lower = (name ?? '').toLowerCase();
  // Only this comparison needs trimming: " gen " becomes "gen" and gives GENERAL. The keywords are
  // searched for inside the name, where blanks at the ends do no harm.
  const whole = WHOLE_NAMES.get(lower.trim());
  // Has to come before the keywords, which do not know such short names: "gum" or "hiv" alone
  // would find nothing there.
  if (whole) return whole;
  // The order of the list decides, not the place in the name: "Trauma & Orthopaedics" gives
  // ORTHOPEDICS, since that entry stands before TRAUMA. For the same reason "nicu" has its own
  // entry ahead of ICU, as "icu" is contained in it, while "neonat" comes after ICU and so
  // "Neonatal ICU" gives ICU.
  const found = SPECIALTY_KEYWORDS.find(([, ...keywords]) => keywords.some(occursIn(lower)));
  return found?.[0] ?? null;
}

/** The specialty that a department was given, else the one that its name tells. */
export const specialtyOfDepartment = (department: {
  /**
   * A code that is set is final, even one that the catalogue does not know: the result is then
   * undefined and the name is not tried. Only a missing or empty code leads on to the name.
   */
  specialtyCode?: unknown;
  /**
   * Turned into text before it is resolved; null or undefined counts as no name and ends in
   * undefined.
   */
  name?: unknown;
}): Specialty | undefined =>
  SPECIALTY_BY_CODE.get(
    String(department.specialtyCode || resolveSpecialtyCode(String(department.name ?? '')) || ''),
  );
