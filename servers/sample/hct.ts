/*
 * Derives test records from the STI clinic's visits that have a diagnosis, leaving out about a
 * quarter of them by chance. Outcomes follow from a visit's position in that filtered list, not
 * from the dice, so positive, doubtful and declined cases turn up at fixed intervals. Patients are
 * found through the enrolment that a visit names, since the record needs a patientId.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { HctRow } from '../shared/hct';
import { clientsOf, stiVisits } from './clinicsSti';
import { harbour } from './facilities';

/** Most clients of the STI clinic were tested at their first visit. */
export function hctRecords(sample: Sample): HctRow[] {
  const dice = sample.dice('hct');
  // Keyed by enrolment id. The lookup below asserts a hit, so every visit must belong to an
  // enrolment of this same clinic, or its record gets no patientId.
  const patients = new Map(
    clientsOf(sample, 'Sexual Health Clinic').map(({ enrolment }) => [enrolment._id, enrolment.patientId]),
  );
  return stiVisits(sample)
    .filter(({ diagnoses }) => diagnoses.length > 0)
    .flatMap((visit, index) => {
      // Drawn for each visit, before the outcome is chosen. A skipped visit still uses up its
      // index, so serial numbers have gaps.
      const chance = dice.next();
      if (chance > 0.75) return [];
      // Positions 4, 17, 30 and so on are positive, 7, 26, 45 doubtful, 9, 20, 31 declined. Where
      // they meet, positive beats doubtful (121) and declined beats both (64 and 108).
      const isPositive = index % 13 === 4;
      const isDoubtful = index % 19 === 7;
      const isDeclined = index % 11 === 9;
      // The length decides how many testNResult fields are written: three for a positive, two that
      // disagree for a doubtful one, a single test1Result otherwise.
      const results = isPositive
        ? ['reactive', 'reactive', 'reactive']
        : isDoubtful
          ? ['reactive', 'non_reactive']
          : ['non_reactive'];
      const finalResult = isPositive ? 'positive' : isDoubtful ? 'indeterminate' : 'negative';
      // A declined test keeps its counselling but gets neither consent nor any result. The serial
      // number takes its year from the visit and its count from the index, which does not start
      // again with a new year.
      return {
        _id: sampleId('hct', index),
        patientId: patients.get(visit.enrolmentId)!,
        facilityId: harbour._id,
        counsellorId: sampleId('ehr user', 'nurse'),
        serialNo: `HCT-${visit.visitDate.slice(0, 4)}-${String(index + 1).padStart(4, '0')}`,
        status: 'completed',
        stiVisitId: visit._id,
        testDate: visit.visitDate,
        entryPoint: 'sti',
        preTestCounselling: true,
        postTestCounselling: true,
        ...(isDeclined
          ? { testingDeclined: true }
          : {
              consentSigned: true,
              consentSignedBy: 'client',
              finalResult,
              ...Object.fromEntries(results.map((result, at) => [`test${at + 1}Result`, result])),
            }),
        createdAt: visit.createdAt,
      };
    });
}
