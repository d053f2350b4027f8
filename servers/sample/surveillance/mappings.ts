/*
 * Turns short hand-written tables into two lists: diagnosis codes with the programme and indicator
 * they count for, and free texts that found no code. The table a code stands in decides its
 * status, and its programme is looked up through its indicator. Free texts are assigned by
 * position to clinics of Papua New Guinea.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { greenwichDay } from './days';
import { facilities } from './facilities';
import { PROGRAMMES } from './programmes';

/**
 * An unmapped code carries just its description, status and time; the other optional fields stay
 * out.
 */
export interface MappingRow {
  icd10Code: string;
  description?: string;
  syndromeCategory?: string;
  syndrome?: string;
  programCode?: string;
  indicatorCode?: string;
  status: string;
  caseDefinition?: string;
  confidence?: number;
  mohNotifiable?: boolean;
  isEnabled?: boolean;
  updatedAt: string;
}

/**
 * The rows built below are all unreviewed, so they have no resolvedIcd10Code.
 */
export interface UnmatchedRow {
  diagnosisText: string;
  occurrenceCount: number;
  firstSeen: string;
  lastSeen: string;
  facilityId: string;
  facilityName?: string;
  isReviewed: boolean;
  resolvedIcd10Code?: string;
}

type Written = [code: string, description: string, category: string, indicator: string, confidence: number];

/**
 * The code alone makes the row's id, so it may stand in one of the four tables and there once.
 */
const ACTIVE: Written[] = [
  ['A90', 'Dengue fever', 'Dengue', 'DENGUE', 96],
  ['A97', 'Dengue', 'Dengue', 'DENGUE', 97],
  ['A97.1', 'Dengue with warning signs', 'Dengue', 'DENGUE', 95],
  ['A97.2', 'Severe dengue', 'Dengue', 'DENGUE', 98],
  ['J10', 'Influenza due to identified seasonal influenza virus', 'Respiratory', 'FLU', 93],
  ['J11', 'Influenza, virus not identified', 'Respiratory', 'FLU', 88],
  ['J06.9', 'Acute upper respiratory infection, unspecified', 'Respiratory', 'FLU', 62],
  ['J18.9', 'Pneumonia, unspecified organism', 'Respiratory', 'FLU', 58],
  ['J22', 'Unspecified acute lower respiratory infection', 'Respiratory', 'FLU', 66],
  ['A09', 'Infectious gastroenteritis and colitis, unspecified', 'Gastrointestinal', 'DIARRHOEA', 84],
  ['A00.9', 'Cholera, unspecified', 'Gastrointestinal', 'DIARRHOEA', 99],
  ['A03.9', 'Shigellosis, unspecified', 'Gastrointestinal', 'DIARRHOEA', 91],
  ['K52.9', 'Noninfective gastroenteritis, unspecified', 'Gastrointestinal', 'DIARRHOEA', 47],
  ['A15.0', 'Tuberculosis of lung', 'Tuberculosis', 'TB', 98],
  ['A15.9', 'Respiratory tuberculosis, unspecified', 'Tuberculosis', 'TB', 95],
  ['A16.2', 'Tuberculosis of lung, without confirmation', 'Tuberculosis', 'TB', 82],
  ['R50.9', 'Fever, unspecified', 'Acute Febrile', 'FEBRILE', 64],
  ['B54', 'Unspecified malaria', 'Acute Febrile', 'FEBRILE', 86],
  ['B50.9', 'Plasmodium falciparum malaria, unspecified', 'Acute Febrile', 'FEBRILE', 90],
  ['B05.9', 'Measles without complication', 'Acute Febrile', 'MEASLES', 97],
  ['E11.9', 'Type 2 diabetes mellitus without complications', 'NCD', 'NCD', 94],
  ['I10', 'Essential (primary) hypertension', 'NCD', 'NCD', 94],
  ['I25.9', 'Chronic ischaemic heart disease', 'NCD', 'NCD', 79],
  ['J45.9', 'Asthma, unspecified', 'NCD', 'NCD', 55],
];
/**
 * These name an indicator as the active ones do, but come out with isEnabled false, as does the
 * archived code.
 */
const REVIEWED: Written[] = [
  ['A01.0', 'Typhoid fever', 'Acute Febrile', 'FEBRILE', 71],
  ['A92.0', 'Chikungunya virus disease', 'Dengue', 'DENGUE', 52],
  ['J20.9', 'Acute bronchitis, unspecified', 'Respiratory', 'FLU', 60],
];
const UNMAPPED: [code: string, description: string][] = [
  ['A37.9', 'Whooping cough, unspecified'],
  ['A27.9', 'Leptospirosis, unspecified'],
  ['B06.9', 'Rubella without complication'],
  ['A82.9', 'Rabies, unspecified'],
];
const ARCHIVED: Written[] = [['A91', 'Dengue haemorrhagic fever', 'Dengue', 'DENGUE', 90]];
/**
 * Matches by the start of the code: A00.9, A01.0, A15.9 and A92.0 are notifiable, A03.9, A09 and
 * A16.2 are not. A new code under one of these beginnings becomes notifiable without further
 * change.
 */
const NOTIFIABLE = /^(A0[01]|A15|A9|B05)/;

/** Which code counts for which programme; some wait for a review, and of four nobody has decided. */
export function mappings(sample: Sample): (MappingRow & { _id: string })[] {
  // One draw for each mapped row, in the order active, under review, archived: a new active code
  // changes the update times of those after it. Unmapped rows take no draw.
  const dice = sample.dice('syndrome mappings');
  // An indicator that no programme lists gives undefined, and the row then has no programme code.
  const programmeOf = (indicator: string) =>
    PROGRAMMES.find(({ indicators }) => indicators.some(each => each.code === indicator))?.code;
  // Takes the status first and returns the function for one entry, so that each table can be
  // passed through map with its own status.
  const mapped =
    (status: string) =>
    ([icd10Code, description, syndromeCategory, indicatorCode, confidence]: Written) => ({
      _id: sampleId('syndrome mapping', icd10Code),
      icd10Code,
      description,
      syndromeCategory,
      syndrome: syndromeCategory,
      programCode: programmeOf(indicatorCode),
      indicatorCode,
      status,
      caseDefinition: `Whoever a clinician has diagnosed with ${description.toLowerCase()}`,
      confidence,
      mohNotifiable: NOTIFIABLE.test(icd10Code),
      isEnabled: status === 'active',
      updatedAt: sample.time(-dice.int(3, 300), 11, 20),
    });
  // Unmapped codes are dated by their place in the table, the first one day back and the fourth
  // four days back.
  return [
    ...ACTIVE.map(mapped('active')),
    ...REVIEWED.map(mapped('under_review')),
    ...ARCHIVED.map(mapped('archived')),
    ...UNMAPPED.map(([icd10Code, description], at) => ({
      _id: sampleId('syndrome mapping', icd10Code),
      icd10Code,
      description,
      status: 'unmapped',
      updatedAt: sample.time(-at - 1, 4, 12),
    })),
  ];
}

/**
 * The last number says how many days ago the text was last seen, not how long it has been seen.
 */
const TEXTS: [text: string, count: number, days: number][] = [
  ['Denge fever ?', 14, 0],
  ['sik TB', 11, 1],
  ['pekpek wara', 10, 0],
  ['Malaria clinical', 7, 2],
  ['Flu-like, RDT neg', 5, 1],
  ['high sugar', 4, 6],
  ['rash + fever child', 3, 0],
  ['cough 3/52', 2, 4],
  ['BP high', 1, 9],
];

/** Diagnoses as they were written, which no code fits. */
export function unmatched(sample: Sample): (UnmatchedRow & { _id: string })[] {
  // The list must hold at least as many clinics as there are texts, since each text takes the
  // clinic at its own index.
  const places = facilities(sample).filter(
    each => each.facilityType === 'clinic' && each.countryCode === 'PG',
  );
  // Two days are reckoned for each occurrence: 11 occurrences last seen 1 day ago were first seen
  // 23 days ago. Every third row has no facility name, so that readers of these rows meet that
  // case too.
  return TEXTS.map(([diagnosisText, occurrenceCount, ago], at) => ({
    _id: sampleId('unmatched diagnosis', at),
    diagnosisText,
    occurrenceCount,
    firstSeen: greenwichDay(sample, -ago - occurrenceCount * 2),
    lastSeen: greenwichDay(sample, -ago),
    facilityId: places[at]!._id,
    ...(at % 3 !== 2 && { facilityName: places[at]!.name }),
    isReviewed: false,
  }));
}
