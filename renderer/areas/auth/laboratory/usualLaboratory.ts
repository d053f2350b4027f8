/** What a laboratory usually has, for the set-up of one whose server knows none yet. */
interface UsualDepartment {
  /**
   * Differs for each entry below, so it can tell the departments apart; there is no separate id.
   */
  name: string;
  /**
   * Display names only, with no maker, model or number of devices.
   */
  equipment: readonly string[];
  /**
   * Names alone: units, specimens and reference ranges have to come from elsewhere.
   */
  tests: readonly string[];
}

/**
 * No test or piece of equipment is listed under two departments, so a choice by name leads back to
 * one of them; keep that when adding entries. `readonly` holds only at compile time and every
 * importer shares these arrays, so copy them before changing a selection.
 */
export const USUAL_DEPARTMENTS: readonly UsualDepartment[] = [
  {
    name: 'Haematology',
    equipment: ['Haematology analyser', 'Coagulation analyser', 'Centrifuge', 'Microscope'],
    tests: [
      'Full blood count',
      'Erythrocyte sedimentation rate',
      'Blood film',
      'Prothrombin time',
      'Malaria film',
    ],
  },
  {
    name: 'Clinical Chemistry',
    equipment: ['Chemistry analyser', 'Blood gas analyser', 'Electrolyte analyser'],
    tests: [
      'Glucose',
      'Urea and electrolytes',
      'Creatinine',
      'Liver function tests',
      'Lipid profile',
      'Glycated haemoglobin',
    ],
  },
  {
    name: 'Microbiology',
    equipment: ['Incubator', 'Biosafety cabinet', 'Blood culture system', 'Autoclave'],
    tests: [
      'Urine microscopy and culture',
      'Blood culture',
      'Stool microscopy',
      'Sputum smear',
      'Wound swab',
    ],
  },
  {
    name: 'Serology and Immunology',
    equipment: ['Immunoassay analyser', 'Microplate reader'],
    tests: ['HIV antibody', 'Hepatitis B surface antigen', 'Hepatitis C antibody', 'Syphilis antibody'],
  },
  {
    name: 'Molecular Biology',
    equipment: ['Real-time PCR analyser', 'Cartridge-based molecular analyser'],
    tests: ['Tuberculosis, molecular', 'HIV viral load', 'Respiratory virus panel'],
  },
  {
    name: 'Blood Bank',
    equipment: ['Blood bank refrigerator', 'Plasma freezer', 'Platelet agitator'],
    tests: ['Blood group', 'Crossmatch', 'Antibody screen', 'Direct antiglobulin test'],
  },
  {
    name: 'Histopathology',
    equipment: ['Microtome', 'Tissue processor', 'Embedding station'],
    tests: ['Tissue biopsy', 'Fine needle aspirate', 'Cervical cytology'],
  },
];
