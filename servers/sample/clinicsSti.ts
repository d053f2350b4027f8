/*
 * Makes up the episodes, first visits and planned reviews of the sexual health clinic, and offers
 * clientsOf, which the HIV clinic uses as well. One pass of story builds the episode and the visit
 * of a client together, since they share the day, the episode id and whether it is open.
 * stiEpisodes and stiVisits each run story again and keep one half, so the halves fit only while
 * the named dice repeat their sequence. Reviews are read off the visits.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { Patient } from './patients';
import { departmentNamed } from './places';
import { soFar } from './soFar';

export interface StiEpisodeRow {
  _id: string;
  enrolmentId: string;
  episodeNo: number;
  /** "open" or "closed". */
  status: string;
  openedOn: string;
  closedOn?: string;
  outcome?: string;
  sexRecorded: string;
  reasonForVisit: string;
  partnerCardCode?: string;
  partnerCardIssued?: string;
  [more: string]: unknown;
}

export interface StoredDiagnosis {
  syndrome: string;
  regimenCode?: string | null;
  otherText?: string | null;
  prescriptionIds?: string[];
  prescribedAt?: string;
}

export interface StoredStiLab {
  test: string;
  result?: string | null;
  resultSource?: string;
  serviceRequestId?: string;
  lisTestCode?: string;
  observationId?: string;
  needsReview?: boolean;
  lisValue?: string;
  [more: string]: unknown;
}

export interface StiVisitRow {
  _id: string;
  enrolmentId: string;
  episodeId: string;
  visitKind: 'first' | 'review';
  visitDate: string;
  diagnoses: StoredDiagnosis[];
  labs: StoredStiLab[];
  reviewAssessment?: string | null;
  /**
   * A date without a time, missing for closed episodes and for clients who have just come.
   * stiReviews adds T09:00:00 without a zone, which JavaScript reads as local time.
   */
  reviewDate?: string | null;
  signedAt?: string;
  voided?: boolean;
  createdAt: string;
  updatedAt: string;
  [more: string]: unknown;
}

/**
 * The index counts within the department, and callers base many choices on it. The patient is
 * asserted, not checked: every enrolment needs its patient among the patient rows.
 */
export const clientsOf = (sample: Sample, department: string) => {
  const { _id } = departmentNamed(department);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.departmentId === _id)
    .map((enrolment, index) => ({ enrolment, index, patient: patients.get(enrolment.patientId)! }));
};

const MEN = ['URETHRAL_DISCHARGE', 'GENITAL_ULCER', 'SYPHILIS', 'ASYMPTOMATIC'];
/**
 * Named twice to be picked twice as often, 2 in 5; the reasons and outcomes below are weighted in
 * the same way.
 */
const WOMEN = ['VAGINAL_DISCHARGE', 'VAGINAL_DISCHARGE', 'LOWER_ABDOMINAL_PAIN', 'GENITAL_ULCER', 'SYPHILIS'];
/**
 * ASYMPTOMATIC has no regimen, and story stores null for it.
 */
const REGIMENS: Readonly<Record<string, string>> = {
  URETHRAL_DISCHARGE: 'UD1',
  VAGINAL_DISCHARGE: 'VD1',
  LOWER_ABDOMINAL_PAIN: 'LAP1',
  GENITAL_ULCER: 'GU1',
  SYPHILIS: 'SY3',
};

/** Everybody came once; a third are being treated, some of them are here today. */
function story(sample: Sample) {
  const dice = sample.dice('sti clinic');
  const episodes: StiEpisodeRow[] = [];
  const visits: StiVisitRow[] = [];
  for (const { enrolment, index, patient } of clientsOf(sample, 'Sexual Health Clinic')) {
    // With active enrolments, number 6 is open and here today, number 3 has been open for some
    // days, and number 4 is closed.
    const isOpen = enrolment.status === 'active' && index % 3 === 0;
    const isToday = isOpen && index % 6 === 0;
    // Open ones began 3 to 20 days ago, closed ones 20 to 75, so that a closing date two weeks
    // later is past: -20 gives -6.
    const day = isToday ? 0 : -dice.int(isOpen ? 3 : 20, isOpen ? 20 : 75);
    const sexRecorded = index % 17 === 5 ? 'TG' : patient.gender === 'female' ? 'F' : 'M';
    // TG takes from the men's list, like everything but F.
    const syndrome = dice.pick(sexRecorded === 'F' ? WOMEN : MEN);
    const episodeId = sampleId('sti episode', enrolment._id);
    const openedOn = sample.day(day);
    const at = soFar(sample.time(day, isToday ? 0 : 9, dice.int(0, 59)));
    const reasonForVisit = dice.pick([
      'symptoms',
      'symptoms',
      'symptoms',
      'contact',
      'screening',
      'referred',
    ]);
    episodes.push({
      _id: episodeId,
      enrolmentId: enrolment._id,
      episodeNo: 1,
      openedOn,
      sexRecorded,
      reasonForVisit,
      ...(reasonForVisit === 'referred' && { referredFrom: 'anc' }),
      targetPopulation: dice.pick(['general', 'general', 'sex_worker', 'msm']),
      status: isOpen ? 'open' : 'closed',
      ...(!isOpen && {
        outcome: dice.pick([
          'resolved_discharged',
          'resolved_discharged',
          'lost_to_follow_up',
          'referred_out',
        ]),
        closedOn: sample.day(Math.min(-1, day + 14)),
      }),
      ...(index % 4 === 0 && { partnerCardIssued: `P-${String(1200 + index)}` }),
    });
    // Whoever came just now has told nothing yet.
    const isNew = isToday && index % 12 === 0;
    // A visit of today is still unsigned, and of the older ones numbers such as 3 and 10 stay so
    // too.
    const isSigned = !isToday && index % 7 !== 3;
    // A new client has no diagnosis, lab or review yet. Of the others, those whose number divides
    // by 9 have a lab value that waits for review, with lisValue but no result. The review is due
    // 14 days after the visit, so for one of 20 days ago it is already 6 days late.
    visits.push({
      _id: sampleId('sti visit', enrolment._id),
      enrolmentId: enrolment._id,
      episodeId,
      visitDate: openedOn,
      visitKind: 'first',
      diagnoses: isNew ? [] : [{ syndrome, regimenCode: REGIMENS[syndrome] ?? null }],
      labs: isNew
        ? []
        : index % 9 === 0
          ? [
              {
                test: 'vdrl',
                needsReview: true,
                lisValue: 'weakly reactive',
                resultSource: 'lis',
                serviceRequestId: sampleId('sti order', index),
                observationId: sampleId('sti result', index),
                orderedAt: at,
              },
            ]
          : [
              {
                test: 'duo_rapid',
                result: 'non_reactive',
                pointOfCare: true,
                resultSource: 'poc',
                receivedAt: openedOn,
              },
            ],
      ...(!isNew && { symptomatic: true, symptoms: ['discharge'], eduResults: true }),
      ...(isOpen && !isNew && { reviewDate: sample.day(day + 14) }),
      ...(isSigned && { signedAt: at }),
      createdAt: at,
      updatedAt: at,
    });
  }
  return { episodes, visits };
}

export const stiEpisodes = (sample: Sample): StiEpisodeRow[] => story(sample).episodes;
export const stiVisits = (sample: Sample): StiVisitRow[] => story(sample).visits;

/** Who is being treated is expected for the review that their visit has planned. */
export const stiReviews = (sample: Sample): object[] =>
  stiVisits(sample).flatMap(({ _id: visitId, enrolmentId, reviewDate }) =>
    reviewDate
      ? {
          _id: sampleId('sti review', enrolmentId),
          enrolmentId,
          departmentId: departmentNamed('Sexual Health Clinic')._id,
          dueAt: new Date(`${reviewDate}T09:00:00`).toISOString(),
          type: 'visit',
          notes: 'STI review visit',
          visitId,
          status: 'due',
        }
      : [],
  );
