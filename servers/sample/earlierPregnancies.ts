/*
 * Gives women with an earlier birth a closed pregnancy record for the last one, derived from their
 * present one.
 */
import { type Sample, sampleId } from '../kit/sample';
import { ANC_WEEKS, type Pregnancy } from '../shared/maternity';
import { pregnancies } from './clinicsBoards';

/**
 * Visits count from this many days before the birth: week 12 falls at -280 + 84, so 196 days
 * before it.
 */
const TERM_DAYS = 280;

/** The last birth of women who had one before; one of the babies did not live. */
export function earlierPregnancies(sample: Sample): Pregnancy[] {
  const dice = sample.dice('earlier pregnancies');
  return pregnancies(sample)
    .filter(({ para = 0 }) => para > 0)
    .map((now, index) => {
      // Negative, as days count from today.
      const born = -dice.int(900, 1900);
      // Counted among the women left by the filter, so a change there moves it to another.
      const isStillborn = index === 6;
      // Agrees with what the present record says of her.
      const mode = now.hadCaesarean ? 'caesarean' : 'vaginal';
      return {
        _id: sampleId('earlier pregnancy', now._id),
        enrolmentId: now.enrolmentId,
        patientId: now.patientId,
        status: 'delivered',
        gravida: now.para,
        para: (now.para ?? 1) - 1,
        estimatedDeliveryDate: sample.day(born),
        ancVisits: ANC_WEEKS.slice(0, dice.int(1, 7)).map((week, at) => ({
          id: sampleId('earlier anc visit', `${now._id} ${at}`),
          visitDate: sample.day(born - TERM_DAYS + week * 7),
          bloodPressureSystolic: dice.int(100, 130),
          bloodPressureDiastolic: dice.int(60, 82),
        })),
        delivery: { deliveredAt: sample.time(born, 4, 10), mode, pph: 'none' },
        ...(isStillborn && { stillbirths: 1 }),
        closedAt: sample.time(born, 12),
      };
    });
}
