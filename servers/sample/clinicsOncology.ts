/*
 * Makes up the tumours, chemotherapy courses and treatment cycles of the cancer clinic. Tumours
 * and courses are drawn from the clinic's enrolments, each with dice of its own, and take their
 * ids from the position in that list. Cycles are built from the stored course rows instead, so
 * those must be in the sample before treatmentCycles runs. Nothing ties the regimen of a course to
 * the site of the tumour.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { Patient } from './patients';
import { departmentNamed } from './places';

export interface Tumour {
  _id: string;
  enrolmentId: string;
  topography: string;
  laterality?: string;
  morphology?: string;
  diagnosisDate?: string;
  diagnosisBasis?: string;
  stage?: string;
  tnmT?: string;
  tnmN?: string;
  tnmM?: string;
  intent?: string;
  diseaseStatus?: string;
  registryNumber?: string;
  /** What the tumour board has said. */
  mdtDecision?: string;
  mdtDiscussion?: string;
  createdAt: string;
  [more: string]: unknown;
}

export interface TreatmentCourse {
  _id: string;
  enrolmentId: string;
  modality: string;
  regimen: string;
  status: string;
  plannedCycles?: number;
  createdAt: string;
  [more: string]: unknown;
}

export interface TreatmentCycle {
  _id: string;
  courseId: string;
  enrolmentId: string;
  cycleNumber: number;
  scheduledDate: string;
  givenDate?: string;
  status: string;
  doseModification?: string;
  weightKg?: number;
  notes?: string;
  toxicities: { term: string; grade: number; note?: string }[];
  [more: string]: unknown;
}

/** ICD-O sites and tumours that the clinic sees. */
export const SITES: Readonly<Record<string, string>> = {
  'C50.9': 'Breast',
  'C53.9': 'Cervix uteri',
  'C06.9': 'Mouth',
  'C22.0': 'Liver',
  'C61.9': 'Prostate',
  'C34.9': 'Lung',
  'C18.9': 'Colon',
  'C73.9': 'Thyroid',
};
export const MORPHOLOGIES: Readonly<Record<string, string>> = {
  '8500/3': 'infiltrating duct carcinoma',
  '8070/3': 'squamous cell carcinoma',
  '8140/3': 'adenocarcinoma',
  '8170/3': 'hepatocellular carcinoma',
  '8260/3': 'papillary carcinoma',
};

/**
 * Lung and colon are left out, so for them tumours picks one of two morphologies.
 */
const TYPICAL: Readonly<Record<string, string>> = {
  'C50.9': '8500/3',
  'C53.9': '8070/3',
  'C06.9': '8070/3',
  'C22.0': '8170/3',
  'C73.9': '8260/3',
  'C61.9': '8140/3',
};
const REGIMENS = ['Doxorubicin with cyclophosphamide', 'Cisplatin weekly', 'Paclitaxel', 'FOLFOX'];
/** How large a tumour of this stage usually is, and how many nodes have it. */
const STAGES = { I: '10', IIA: '20', IIB: '21', IIIA: '31', IIIB: '42', IV: '42' } as const;
/**
 * The men's sites are taken away for a woman and the women's for everybody else, an unknown gender
 * included.
 */
const [MENS, WOMENS] = [['C61.9'], ['C50.9', 'C53.9']];
const PAIRED = ['C50.9', 'C34.9'];

/**
 * The ids of tumours and courses rest on the position in this list, so another filter or order
 * would give the same ids to other enrolments.
 */
const enrolled = (sample: Sample) => {
  const { _id } = departmentNamed('Cancer Clinic');
  return sample.rows<StoredEnrolment>('ehr/department-enrolments').filter(each => each.departmentId === _id);
};

/** One of them was registered without a tumour so far. */
export function tumours(sample: Sample): Tumour[] {
  const dice = sample.dice('tumours');
  const genders = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each.gender]));
  return enrolled(sample).flatMap((enrolment, index) => {
    // Numbers 13, 27 and so on get no tumour; this comes before the draws, so they use none.
    if (index % 14 === 13) return [];
    const isWoman = genders.get(enrolment.patientId) === 'female';
    const sites = Object.keys(SITES).filter(site => !(isWoman ? MENS : WOMENS).includes(site));
    const topography = dice.pick(sites);
    // The stage decides the T, N and M digits, so they cannot contradict it: IIB has '21' and
    // gives T 2, N 1 and M 0. Only IV gets M 1 and a palliative intent.
    const stage = dice.pick(Object.keys(STAGES) as (keyof typeof STAGES)[]);
    return {
      _id: sampleId('tumour', index),
      enrolmentId: enrolment._id,
      topography,
      laterality: PAIRED.includes(topography) ? dice.pick(['left', 'right']) : 'not_applicable',
      morphology: TYPICAL[topography] ?? dice.pick(['8140/3', '8070/3']),
      diagnosisDate: sample.day(-dice.int(10, 600)),
      diagnosisBasis: dice.pick(['histology', 'histology', 'cytology', 'imaging']),
      stage,
      tnmT: STAGES[stage].charAt(0),
      tnmN: STAGES[stage].charAt(1),
      tnmM: stage === 'IV' ? '1' : '0',
      intent: stage === 'IV' ? 'palliative' : dice.pick(['curative', 'adjuvant', 'neoadjuvant']),
      diseaseStatus: dice.pick(['active', 'active', 'remission', 'stable', 'progression', 'unknown']),
      registryNumber: dice.chance(0.6) ? `PNG-${2400 + index}` : undefined,
      // The record was staged anew and the note was not, or the other way round.
      mdtDecision: dice.chance(0.4)
        ? `Stage ${index % 5 === 0 ? 'II' : stage}: chemotherapy, then review.`
        : undefined,
      createdAt: enrolment.enrolledAt,
    };
  });
}

export function treatmentCourses(sample: Sample): TreatmentCourse[] {
  const dice = sample.dice('treatment courses');
  // Three in ten have no course. Their number is passed over, so the ids have gaps.
  return enrolled(sample).flatMap((enrolment, index) =>
    dice.chance(0.3)
      ? []
      : {
          _id: sampleId('treatment course', index),
          enrolmentId: enrolment._id,
          modality: 'chemotherapy',
          regimen: dice.pick(REGIMENS),
          status: enrolment.status === 'active' ? 'in_progress' : 'stopped',
          plannedCycles: dice.pick([4, 6]),
          createdAt: sample.time(-dice.int(60, 150), 11),
        },
  );
}

const EFFECTS = ['nausea', 'vomiting', 'neutropenia', 'mucositis', 'neuropathy', 'fatigue'];

/** Given every three weeks; the next one is due around today. */
export function treatmentCycles(sample: Sample): TreatmentCycle[] {
  const dice = sample.dice('treatment cycles');
  return sample.rows<TreatmentCourse>('ehr/treatment-courses').flatMap((course, index) => {
    // One cycle more than were given is made, at most four, so it fits the smaller plan of 4
    // cycles as well.
    const given = dice.int(1, 3);
    const next = dice.int(-6, 16);
    const weight = dice.int(46, 84);
    return Array.from({ length: given + 1 }, (_, at) => {
      const isGiven = at < given;
      // Counts back from the next cycle in steps of 21 days: with 2 given and next at 5, the days
      // are -37, -16 and 5. As next is at most 16, the last given one lies at least 5 days back.
      const day = sample.day(next - (given - at) * 21);
      return {
        _id: sampleId('treatment cycle', `${index} ${at}`),
        courseId: course._id,
        enrolmentId: course.enrolmentId,
        cycleNumber: at + 1,
        scheduledDate: day,
        givenDate: isGiven ? day : undefined,
        status: isGiven ? 'given' : 'scheduled',
        doseModification: isGiven ? dice.pick(['none', 'none', 'reduced']) : undefined,
        weightKg: isGiven ? weight - at : undefined,
        toxicities: isGiven && dice.chance(0.7) ? [{ term: dice.pick(EFFECTS), grade: dice.int(1, 4) }] : [],
      };
    });
  });
}
