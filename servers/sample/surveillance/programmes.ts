/** What the health authorities watch. A disease has a label of its own in charts, and an ICD-10 code. */
export interface Indicator {
  /**
   * Unique across all programmes, not just within its own. DENGUE, TB, NCD and IMMUNIZATION repeat
   * the code of their programme, but MCH holds ANC, so one can't be derived from the other.
   */
  code: string;
  name: string;
  /** Cases a day in a usual clinic; a hospital has four times as many. */
  rate: number;
  /**
   * Set together with icd10Code, and only in DENGUE, COMMUNICABLE and TB. Consultations, antenatal
   * visits and vaccinations are no disease and leave both out.
   */
  disease?: string;
  icd10Code?: string;
}

export interface SampleProgramme {
  /**
   * The report templates in reports.ts name these codes as plain strings, so a renamed code has to
   * change there too.
   */
  code: string;
  name: string;
  /**
   * Coarser than the programme and no key: MCH and IMMUNIZATION share one, as do DENGUE,
   * COMMUNICABLE and TB.
   */
  category: string;
  description: string;
  metricLabel: string;
  indicators: Indicator[];
}

/**
 * Only the array is readonly; its objects are shared by whoever imports them and should not be
 * altered. Rates are averages: 0.002 for measles means one case in about 500 clinic days, while
 * 0.28 for influenza comes to 1.12 a day in a hospital.
 */
export const PROGRAMMES: readonly SampleProgramme[] = [
  {
    code: 'DENGUE',
    name: 'Dengue surveillance',
    category: 'Communicable',
    description: 'Suspected and confirmed dengue of all facilities',
    metricLabel: 'Cases',
    indicators: [{ code: 'DENGUE', name: 'Dengue', rate: 0.09, disease: 'Dengue', icd10Code: 'A90' }],
  },
  {
    code: 'COMMUNICABLE',
    name: 'Communicable diseases',
    category: 'Communicable',
    description: 'Notifiable diseases other than dengue and tuberculosis',
    metricLabel: 'Active cases',
    indicators: [
      { code: 'FLU', name: 'Influenza-like illness', rate: 0.28, disease: 'Respiratory', icd10Code: 'J11' },
      {
        code: 'DIARRHOEA',
        name: 'Watery diarrhoea',
        rate: 0.16,
        disease: 'Gastrointestinal',
        icd10Code: 'A09',
      },
      {
        code: 'FEBRILE',
        name: 'Acute febrile illness',
        rate: 0.08,
        disease: 'Acute febrile',
        icd10Code: 'R50.9',
      },
      { code: 'MEASLES', name: 'Suspected measles', rate: 0.002, disease: 'Measles', icd10Code: 'B05' },
    ],
  },
  {
    code: 'TB',
    name: 'Tuberculosis',
    category: 'Communicable',
    description: 'New patients of the tuberculosis programme',
    metricLabel: 'New patients',
    indicators: [
      { code: 'TB', name: 'Tuberculosis', rate: 0.035, disease: 'Tuberculosis', icd10Code: 'A15' },
    ],
  },
  {
    code: 'NCD',
    name: 'Non-communicable diseases',
    category: 'NCD',
    description: 'Diabetes, hypertension and their complications',
    metricLabel: 'Consultations',
    indicators: [{ code: 'NCD', name: 'Consultations', rate: 0.5 }],
  },
  {
    code: 'MCH',
    name: 'Mother and child health',
    category: 'MCH',
    description: 'Antenatal visits and deliveries',
    metricLabel: 'Antenatal visits',
    indicators: [{ code: 'ANC', name: 'Antenatal visits', rate: 0.34 }],
  },
  {
    code: 'IMMUNIZATION',
    name: 'Immunization',
    category: 'MCH',
    description: 'Children vaccinated as their age asks for',
    metricLabel: 'Children vaccinated',
    indicators: [{ code: 'IMMUNIZATION', name: 'Children vaccinated', rate: 0.22 }],
  },
];
