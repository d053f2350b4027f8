/*
 * Turns the loosely shaped answer about a mother into typed records for the maternity rules and
 * screens. `motherOf` is the way in: it hands each raw pregnancy and stillbirth to its reader, and
 * the pregnancy reader reads visits, babies and the delivery in turn. The exported types are
 * derived from these readers, so a field changed here changes them too. `gestationNow` works on a
 * pregnancy already read and takes the sent weeks only where the expected delivery gives none.
 */
import { type Gestation, gestationOn } from '#core/clinical/pregnancy';
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { code, many, number, type RecordBy, recordReader, text } from '#core/kit/records';

const ancVisit = recordReader('visit', {
  visitDate: text('visitDate', 'date'),
  gestationalAgeWeeks: number('gestationalAgeWeeks'),
  systolic: number('bloodPressureSystolic', 'systolic'),
  diastolic: number('bloodPressureDiastolic', 'diastolic'),
  weightKg: number('weightKg', 'weight'),
  fetalHeartRateBpm: number('fetalHeartRateBpm'),
  notes: text('notes'),
});
export type AncVisit = RecordBy<typeof ancVisit>;

const baby = recordReader('baby', {
  sex: text('sex', 'gender'),
  weightGrams: number('birthWeightGrams', 'weightGrams', 'birthWeight'),
  outcome: text('outcome', 'birthOutcome', 'status'),
});

/**
 * Without a delivery object this stays undefined, and `outcomeText` then leaves the delivery out.
 * `date` stands in only where `deliveredAt` is null or missing, not where it is an empty string.
 */
const deliveryOf = ({ delivery }: Fields) =>
  isRecord(delivery)
    ? {
        deliveredAt: asText(delivery.deliveredAt ?? delivery.date),
        mode: asText(delivery.mode),
        estimatedBloodLoss: asNumber(delivery.estimatedBloodLoss),
      }
    : undefined;

const pregnancy = recordReader('pregnancy', {
  gravidaPara: text('gravidaPara'),
  status: code('status'),
  estimatedDeliveryDate: text('estimatedDeliveryDate', 'edd'),
  ancVisits: many(ancVisit, 'ancVisits', 'visits'),
  /** How many there were, where the visits themselves are not sent. */
  ancContacts: record => asNumber(record.ancContacts) ?? listOf(record.ancVisits).length,
  nextContact: ({ nextContact }) =>
    isRecord(nextContact) ? { week: asNumber(nextContact.week), date: asText(nextContact.date) } : undefined,
  // Flags that come out of `asText` empty are dropped, so the list holds no blank entries.
  riskFlags: ({ riskFlags }) => listOf<unknown>(riskFlags).map(asText).filter(Boolean),
  delivery: deliveryOf,
  babies: many(baby, 'babies', 'births'),
  postnatalObservations: number('postnatalObservations', 'postnatal.observations'),
  closingNotes: text('closingNotes', 'outcomeNotes'),
  // Weeks decide whether there is a gestation; missing days count as 0. Weeks of 20 alone give 20
  // weeks and 0 days, while days without weeks give undefined.
  sentGestation: ({ gestation }): Gestation | undefined => {
    const { weeks, days } = inside(gestation);
    return asNumber(weeks) === undefined ? undefined : { weeks: asNumber(weeks)!, days: asNumber(days) ?? 0 };
  },
});
export type PregnancyRecord = RecordBy<typeof pregnancy>;

/** How far it is today. */
export const gestationNow = (found: PregnancyRecord, day = today()): Gestation | undefined =>
  gestationOn(found.estimatedDeliveryDate, day) ?? found.sentGestation;

const stillbirth = recordReader('stillbirth', {
  dateOfDelivery: text('dateOfDelivery', 'deliveredAt'),
  gestationalAgeWeeks: number('gestationalAgeWeeks'),
});

/** A mother's pregnancies: the one of now, and those before it. */
export const motherOf = (answer: Fields) => ({
  current: isRecord(answer.current) ? pregnancy(answer.current) : undefined,
  previous: listOf<Fields>(answer.previous).map(pregnancy),
  stillbirths: listOf<Fields>(answer.stillbirths).map(stillbirth),
});
export type MotherRecord = ReturnType<typeof motherOf>;
