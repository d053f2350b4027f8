/*
 * Builds the post-mortem cases of a sample hospital from its recorded deaths, and then the reports
 * and image files that belong to them. A death's place in the register picks its status, doctor,
 * priority and reason, and the status fixes how far the case has come; history, findings,
 * signature and dates follow from that. The two later exports read the rows under
 * 'ehr/postmortems' instead of working the cases out again, so reports rest on the history entries
 * and files on the photo keys held there.
 */
import { type Sample, sampleId } from '../kit/sample';
import { AUTOPSY_STATES, caseNumberOf } from './autopsyStates';
import { deathsWithRecord } from './deaths';
import type { Drawing } from './files';
import { doctorsOf, type StaffMember } from './staff';

export interface PostmortemEntry {
  _id: string;
  facilityId: string;
  caseNumber: string;
  deathRecordId: string;
  patientId: string;
  status: string;
  priority: string;
  reason?: string;
  requestedAt: string;
  assignedDoctorId?: string;
  history: HistoryEntry[];
  holdPlaced?: boolean;
  /**
   * Takes in the findings, such as externalExamination, without declaring them. They come back as
   * unknown, which is why photosIn tests what it walks through.
   */
  [more: string]: unknown;
}

export interface HistoryEntry {
  id: string;
  action: string;
  toStatus: string;
  details: object;
  changedAt: string;
  changedByName: string;
  changedByRole: string;
  note?: string;
}

const REASONS = [
  'Sudden death 4 days after a hip operation',
  'No known illness, found at home',
  'Asked for by the coroner',
  'Death within a day of the admission',
];
/**
 * Picked with index % 4, as REASONS is, and that 4 is written out: a fifth entry would never be
 * chosen, and a shorter list would leave some cases without a value.
 */
const PRIORITIES = ['urgent', 'routine', 'routine', 'stat'];
const HOUR = 3_600_000;
/**
 * The position of a status is the number of its step. The thresholds 1 to 5 in postmortems() count
 * on it, so a step put in between would shift them. 'cancelled' has no place here and is handled
 * apart.
 */
const STEPS = ['pending', 'assigned', 'in_progress', 'completed', 'reviewed', 'finalized'];

/**
 * The id and the key take in the case, the place and the index. The file name does not:
 * 'heart-1.png' turns up in each case that has photos, so files have to be told apart by key.
 */
const photo = (caseId: string, place: string, index: number, by: string, at: string) => ({
  id: sampleId('autopsy photo', `${caseId} ${place} ${index}`),
  key: `postmortem-image/${sampleId('autopsy file', `${caseId} ${place} ${index}`)}.png`,
  caption: place === 'skin' ? 'Old scar, left forearm' : '',
  ...(place === 'skin' && { region: 'Upper limbs' }),
  fileName: `${place}-${index + 1}.png`,
  uploadedAt: at,
  uploadedBy: by,
});

/**
 * While isWhole is false the abdominal cavity and the cause of death are left out, but the seven
 * photos (two of skin, two of the heart, three of the lungs) are there either way. Spreading false
 * adds nothing, so those fields are absent, not undefined.
 */
function findingsOf(_id: string, doctor: StaffMember, at: string, isWhole: boolean) {
  const photos = (place: string, count: number) =>
    Array.from({ length: count }, (_, index) => photo(_id, place, index, doctor.userId, at));
  return {
    examinerInfo: {
      examinationDate: at.slice(0, 10),
      examinationStartTime: '09:10',
      examinationEndTime: '',
      examinerName: `Dr. ${doctor.name}`,
      examinerLicense: (doctor as { licenseNumber?: string }).licenseNumber,
      assistants: [],
    },
    externalExamination: {
      generalAppearance: 'Adult body in good condition',
      identificationMethod: 'visual',
      height: 172,
      weight: 70,
      nutrition: 'well-nourished',
      rigidity: 'full',
      decomposition: 'none',
      lividity: { present: true, location: 'Back', fixed: true, color: 'Purple' },
      skin: { color: 'Pale', images: photos('skin', 2) },
    },
    internalExamination: {
      bodyOpenedBy: 'Y-incision',
      cranialCavity: { scalp: 'No injury', skull: 'Intact', brain: { weight: 1380, appearance: 'Swollen' } },
      thoracicCavity: {
        pleuralCavities: 'Left 350 mL, blood-stained',
        pericardialSac: 'Clear, no fluid',
        heart: {
          weight: 410,
          chambers: 'Right ventricle dilated',
          valves: 'Normal',
          coronaryArteries: 'Left anterior descending 40 % narrowed',
          myocardium: 'No scar',
          images: photos('heart', 2),
        },
        lungs: {
          leftWeight: 540,
          rightWeight: 620,
          abnormalities: 'Saddle embolus in the pulmonary trunk',
          images: photos('lungs', 3),
        },
      },
      ...(isWhole && {
        abdominalCavity: { liver: { weight: 1510, appearance: 'Congested' }, spleen: { weight: 160 } },
      }),
    },
    ancillaryStudies: { toxicology: { requested: false }, photography: { taken: true } },
    ...(isWhole && {
      findings: {
        causeChain: [
          { cause: 'Pulmonary embolism', interval: 'Minutes' },
          { cause: 'Deep vein thrombosis', interval: '4 days' },
        ],
        contributingConditions: ['Hip operation'],
        summary: 'Death by a saddle embolus that came from the veins of the left leg.',
      },
      primaryCauseOfDeath: 'Pulmonary embolism',
      primaryCauseIcdCode: 'I26.9',
      mannerOfDeath: 'Natural',
      causeChangedByAutopsy: true,
      doctorNotes: 'Samples are kept for three months.',
    }),
  };
}

export function postmortems(sample: Sample): PostmortemEntry[] {
  const register = deathsWithRecord(sample);
  // The doctors are looked up by the facility of the first death, so an empty register has to
  // leave here.
  if (register.length === 0) return [];
  // One list serves the whole register. Odd indexes take doctors[0], even ones doctors[1] or
  // doctors[3] in turn, and a list too short for that falls back to doctors[0].
  const doctors = doctorsOf(sample, register[0]!.facilityId);
  return register.flatMap((death, index): PostmortemEntry[] => {
    // States and deaths are matched by index, so deaths beyond the end of AUTOPSY_STATES get no
    // case.
    const status = AUTOPSY_STATES[index];
    if (!status) return [];
    const _id = sampleId('postmortem', index);
    const caseNumber = caseNumberOf(index, death.dateOfDeath);
    // Every other case is that of the doctor who signs in first.
    const doctor = doctors[index % 2 === 1 ? 0 : 1 + (index % 4)] ?? doctors[0]!;
    const begun = Date.parse(death.createdAt);
    const now = Date.now();
    // A cancelled case counts as assigned and no further, which keeps findings, signature and
    // review out of it.
    const reached = status === 'cancelled' ? 1 : STEPS.indexOf(status);
    // Steps lie 20 hours apart, or closer when the death was recorded too recently for that. With
    // 'completed' (step 3) and a record 10 hours old the span is 10 / 5 = 2 hours, so the steps
    // fall 2, 4, 6 and 8 hours after the record and none lies in the future.
    const span = Math.min(20 * HOUR, (now - begun) / (reached + 2));
    const when = (step: number) => new Date(begun + (step + 1) * span).toISOString();
    // The given fields are spread last, so they can replace the empty details or the id. The
    // default id holds only case and action; an action that may occur twice in a case must bring
    // its own, as report_generated does.
    const entry = (step: number, action: string, toStatus: string, fields: object = {}): HistoryEntry => {
      const isDoctor = ['started', 'submitted'].includes(action);
      return {
        id: sampleId('postmortem step', `${_id} ${action}`),
        action,
        toStatus,
        details: {},
        changedAt: when(step),
        changedByName: isDoctor ? doctor.name : 'Grace Kila',
        changedByRole: isDoctor ? 'doctor' : 'admin',
        ...fields,
      };
    };
    // Each index owns two numbers, 99 - 2 * index and the one above it, so cases cannot clash.
    // Index 5 owns 089 and 090: the first finalized case uses both, a later one only the higher.
    const reportNumbers =
      status === 'finalized'
        ? // The report of the newest one was issued anew.
          (index === AUTOPSY_STATES.indexOf(status) ? [0, 1] : [1]).map(
            issue => `AR-${when(4).slice(0, 4)}-${String(99 - 2 * index + issue).padStart(3, '0')}`,
          )
        : [];
    // Entries stand in order of time, and autopsyReports relies on that. Reports fall at steps 4.3
    // and 4.55, between review (4) and finalizing (5); the second names the first as replaced.
    const history = [
      entry(0, 'created', 'pending', { details: { certificateHoldPlaced: true } }),
      ...(reached >= 1 ? [entry(1, 'assigned', 'assigned')] : []),
      ...(reached >= 2 ? [entry(2, 'started', 'in_progress')] : []),
      ...(reached >= 3 ? [entry(3, 'submitted', 'completed')] : []),
      ...(reached >= 4 ? [entry(4, 'reviewed', 'reviewed')] : []),
      ...reportNumbers.map((documentNumber, issue) =>
        entry(4.3 + issue / 4, 'report_generated', 'reviewed', {
          id: sampleId('postmortem step', `${_id} ${documentNumber}`),
          details: { documentNumber, replaced: reportNumbers[issue - 1] },
        }),
      ),
      ...(reached >= 5
        ? [entry(5, 'finalized', 'finalized', { details: { certificateHoldReleased: true } })]
        : []),
      ...(status === 'cancelled'
        ? [
            entry(2, 'cancelled', 'cancelled', {
              details: { certificateHoldReleased: true },
              note: 'Family objection upheld',
            }),
          ]
        : []),
    ];
    const isBegun = status !== 'cancelled' && reached >= 2;
    return [
      {
        _id,
        id: _id,
        facilityId: death.facilityId,
        caseNumber,
        deathRecordId: death._id,
        patientId: String(death.deceasedId),
        status,
        priority: PRIORITIES[index % 4]!,
        reason: REASONS[index % 4],
        requestedAt: when(0),
        requestedByName: 'Grace Kila',
        history,
        holdPlaced: !['finalized', 'cancelled'].includes(status),
        ...(reached >= 1 && { assignedDoctorId: doctor.userId, assignedAt: when(1) }),
        ...(isBegun && findingsOf(_id, doctor, when(2), reached >= 3)),
        ...(reached >= 3 &&
          status !== 'cancelled' && {
            completedAt: when(3),
            doctorSignedAt: when(3),
            doctorSignature: SIGNATURE,
          }),
        ...(reached >= 4 && {
          reviewedAt: when(4),
          adminNotes: 'Findings agree with the course of the illness.',
        }),
        ...(status === 'finalized' && {
          finalizedAt: when(5),
          reportDocumentId: reportId(reportNumbers.at(-1)!),
        }),
        ...(status === 'cancelled' && { cancelledAt: when(2), cancelledReason: 'Family objection upheld' }),
        createdAt: when(0),
        updatedAt: when(reached),
      },
    ];
  });
}

/**
 * Gives a case's reportDocumentId and the report's own _id, so both must be built from the same
 * document number.
 */
const reportId = (documentNumber: string) => sampleId('autopsy report', documentNumber);

/** The reports of the cases; each shows its case as that is now. */
export function autopsyReports(sample: Sample): object[] {
  return sample.rows<PostmortemEntry>('ehr/postmortems').flatMap(({ _id, facilityId, history }) => {
    const issued = history.filter(({ action }) => action === 'report_generated');
    return issued.map(({ changedAt, details }, at) => {
      const { documentNumber } = details as { documentNumber: string };
      return {
        _id: reportId(documentNumber),
        postmortemId: _id,
        facilityId,
        documentNumber,
        generatedAt: changedAt,
        voidedAt: issued[at + 1]?.changedAt,
      };
    });
  });
}

/** A short line, as somebody draws it in a hurry. */
const SIGNATURE =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="240" height="70"%3E%3Cpath d="M10 45c20-50 30 30 45 0s25-30 35 0 20-35 40-10 30 10 60-5" fill="none" stroke="%231a2b4c" stroke-width="2.5"/%3E%3C/svg%3E';

interface WithPhotos {
  images?: { key: string; fileName: string; uploadedBy: string }[];
}

function photosIn(value: unknown): NonNullable<WithPhotos['images']> {
  // null has the type 'object' too and would make Object.entries throw. A case not yet begun has
  // undefined for both examinations and so ends here with no photos.
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([name, inner]) =>
    name === 'images' ? (inner as NonNullable<WithPhotos['images']>) : photosIn(inner),
  );
}

/** The files behind the photos of the cases. */
export function postmortemFiles(sample: Sample): object[] {
  return sample.rows<PostmortemEntry>('ehr/postmortems').flatMap(each =>
    photosIn([each.externalExamination, each.internalExamination]).map(
      ({ key, fileName, uploadedBy }, index) => ({
        _id: key,
        key,
        fileName,
        mimeType: 'image/png',
        uploadedBy,
        facilityId: each.facilityId,
        drawing: { wound: (index % 4) / 4 } satisfies Drawing,
      }),
    ),
  );
}
