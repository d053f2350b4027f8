/*
 * Lists files that belong to recent stays: photographs of wounds, and papers that patients brought
 * along. Both lists start from staysWith and give each entry a key and a drawing, which says what
 * the file is to show; the picture or PDF itself is not made here. The encounters must be in the
 * sample's rows first, and for the papers the patients and staff too.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import type { SampleFile } from './files';
import { type Patient, yearsOf } from './patients';
import { hoursAfter } from './soFar';
import type { StaffMember } from './staff';

const HOUR = 3_600_000;
/**
 * Start times are compared as ISO text, so the order of the characters is the order in time.
 */
const staysWith = (sample: Sample, days: number) =>
  sample.rows<Encounter>('ehr/encounters').filter(each => each.startedAt > sample.time(-days));

/** Wounds that are photographed, with the region of the body figure. */
const WOUNDS: Record<string, [region: string, what: string]> = {
  'T14.1': ['left_forearm_front', 'Laceration'],
  'L03.9': ['right_leg_front', 'Cellulitis'],
  'K35.8': ['anterior_trunk', 'Operation site'],
  'K40.9': ['anterior_trunk', 'Operation site'],
};

export function clinicalPhotos(sample: Sample): object[] {
  return staysWith(sample, 60)
    .filter(stay => WOUNDS[stay.icdCode])
    .flatMap(stay => {
      const [bodyRegion, what] = WOUNDS[stay.icdCode]!;
      // Days from arrival to seven this morning, as a fraction. It is negative for somebody who
      // came later today.
      const days = (Date.parse(sample.time(0, 7)) - Date.parse(stay.startedAt)) / (24 * HOUR);
      // The photograph on arrival is there in any case, the later ones only once their day has
      // passed. Arrival at 6:00 yesterday gives 25 / 24 = 1.04 days, so days 0 and 1. The wound in
      // the drawing goes from 0 to 0.25 and 0.75.
      return [0, 1, 3]
        .filter(day => day === 0 || day < days)
        .map(day => {
          const _id = sampleId('clinical photo', `${stay._id} ${day}`);
          return {
            _id,
            patientId: stay.patientId,
            facilityId: stay.facilityId,
            key: `clinical-photo/${_id}.png`,
            drawing: { wound: day / 4 } satisfies SampleFile['drawing'],
            caption: day === 0 ? `${what} on arrival` : `${what}, day ${day}`,
            bodyRegion,
            encounterId: stay._id,
            uploadedAt: hoursAfter(stay.startedAt, day * 24 + 1),
            uploadedById: stay.doctorId,
            uploadedByName: stay.doctorName,
            uploadedByRole: 'doctor',
          };
        });
    });
}

type Paper = [category: string, name: string, caption: string, lines: string[]];

const PAPERS: Paper[] = [
  [
    'discharge_summary',
    'Discharge summary, Hilltop Health Centre.pdf',
    'Brought by the family',
    [
      'Admitted with pneumonia, treated with amoxicillin for seven days.',
      'Went home well. No follow-up needed.',
    ],
  ],
  [
    'lab_report',
    'Blood count.pdf',
    'Private laboratory, before admission',
    ['Haemoglobin 12.4 g/dL', 'White blood cells 7.8 x10^9/L', 'Platelets 264 x10^9/L'],
  ],
  [
    'referral_letter',
    'Referral letter.pdf',
    '',
    ['Thank you for seeing this patient, who has been unwell for two weeks.', 'Malaria test negative.'],
  ],
  [
    'prescription',
    'Prescription from the aid post.pdf',
    '',
    ['Paracetamol 500 mg, one tablet four times a day'],
  ],
  [
    'insurance_document',
    'Insurance card.pdf',
    'Valid until the end of the year',
    ['Pacific Health Cover, family plan'],
  ],
];

/** Who brought a paper in: most are scanned at the desk, some come from the patient's own telephone. */
const SOURCES = [
  { source: 'staff' },
  { source: 'ocr', sourcePage: 2 },
  { source: 'patient_app' },
  { source: 'staff' },
];

export function previousUploads(sample: Sample): object[] {
  const dice = sample.dice('papers');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Without a receptionist the papers are still made, with nobody named as uploader.
  const desk = sample.rows<StaffMember>('ehr/staff').find(each => each.role === 'Receptionist');
  // Papers are brought once: only a patient's first stay in the list gets them.
  const seen = new Set<string>();
  return staysWith(sample, 30).flatMap(stay => {
    const patient = patients.get(stay.patientId);
    if (!patient || seen.has(stay.patientId)) return [];
    seen.add(stay.patientId);
    // Papers and sources both go round from here, so up to four papers never repeat one of the
    // five. From 3 they are papers 3, 4, 0, 1 with sources 3, 0, 1, 2.
    const first = dice.int(0, PAPERS.length - 1);
    return Array.from({ length: dice.int(1, 4) }, (_, n) => {
      const [category, fileName, caption, lines] = PAPERS[(first + n) % PAPERS.length]!;
      const _id = sampleId('previous upload', `${stay._id} ${n}`);
      const source = SOURCES[(first + n) % SOURCES.length]!;
      // How many days back a paper may date: 300 for each year of life, 400 at most. For a baby
      // under one this is 0, and the range becomes 31 to 32 days. As that can be before the birth,
      // sorting the two dates and taking the second gives the later one. Only the first and third
      // paper have a date.
      const taken = Math.min(400, yearsOf(patient) * 300);
      return {
        _id,
        patientId: stay.patientId,
        facilityId: stay.facilityId,
        fileName,
        caption: caption || null,
        category,
        ...source,
        ...(source.source !== 'patient_app' && {
          uploadedBy: desk?.userId,
          uploadedByName: desk?.name,
          uploadedByRole: 'Receptionist',
        }),
        takenAt:
          n % 2 === 0
            ? [sample.day(-dice.int(31, Math.max(32, taken))), patient.dateOfBirth.slice(0, 10)].sort()[1]
            : null,
        uploadedAt: hoursAfter(stay.startedAt, (n + 1) / 6),
        fileSize: dice.int(40, 900) * 1024,
        kind: 'document',
        mimeType: 'application/pdf',
        key: `previous-upload/${_id}.pdf`,
        drawing: {
          letter: fileName.replace('.pdf', ''),
          lines: [`${patient.fullName}, ${patient.mrn}`, ...lines],
        } satisfies SampleFile['drawing'],
        assignments: [],
      };
    });
  });
}
