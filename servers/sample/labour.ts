/*
 * Builds the labour ward's sample rows in two separate sets, admissions first, then observations.
 * Admissions are worked out backwards from birth rows already in the sample; observations hang on
 * active encounters of the Maternity Ward and are timed back from the real clock. The variety in
 * the values comes from remainders of a row's position, so the same births in the same order give
 * the same clinical figures.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { BirthEntry } from './births';
import type { Encounter } from './encounters';
import { harbour } from './facilities';

const HOUR = 3_600_000;
/**
 * An unreadable moment does not pass silently: toISOString throws a RangeError on it.
 */
const before = (moment: string, hours: number) => new Date(Date.parse(moment) - hours * HOUR).toISOString();

/** Where an examination spoke against itself, and why it was done all the same. */
const EXAMINED: readonly [contraindications: string[], reason: string][] = [
  [['srm'], 'Cord prolapse suspected, sterile speculum first'],
  [['preterm_prom'], 'In strong labour, the head was visible'],
  [['aph'], 'In theatre, ready for a caesarean'],
];

/** What the labour ward writes down of each delivery: when she came, and what was observed after the birth. */
export function labourRecords(sample: Sample): object[] {
  // Later children of a set have a birthOrderInSet above 1 and drop out, so a delivery of twins
  // gives one admission. A birth without the field counts as the first.
  const births = sample
    .rows<BirthEntry>('ehr/births')
    .filter(each => each.placeOfBirth !== 'Home' && (each.birthOrderInSet ?? 1) === 1);
  const admissions = births.map((birth, at) => {
    const born = String(birth.dateOfBirth ?? birth.dateOfDelivery);
    // Three to eleven hours before the birth. The examination below is set two hours before it, so
    // it falls after the admission.
    const admitted = before(born, 3 + (at % 9));
    // Read for each birth but written out at positions 0, 41, 82 and so on, which take rows 0, 2
    // and 1 of EXAMINED.
    const [veContraindications, veOverrideReason] = EXAMINED[at % EXAMINED.length]!;
    const weeks = birth.gestationalAgeWeeks;
    // booked and ancVisits test the same remainder, so a mother who was not booked has no visits.
    // para stays one below gravida.
    return {
      _id: sampleId('labour admission', birth._id),
      formCode: 'LABOUR_WARD_ADMISSION',
      patientId: birth.motherId ?? '',
      entryDate: admitted,
      gravida: 1 + (at % 5),
      para: at % 5,
      ...(typeof weeks === 'number' && { gestationWeeks: weeks }),
      antenatal: {
        booked: at % 9 !== 0,
        ancVisits: at % 9 === 0 ? 0 : 1 + (at % 7),
        hivTested: at % 12 !== 5,
        vdrlTested: at % 8 !== 3,
        tetanusProtected: at % 6 !== 2,
        haemoglobin: 8.6 + ((at * 7) % 52) / 10,
        referredIn: at % 11 === 4,
      },
      examination: {
        fetalHeart: 124 + (at % 30),
        dilatation: 2 + (at % 7),
        ...(at % 41 === 0 && { veContraindications, veOverrideReason, veAt: before(born, 2) }),
      },
      authorName: birth.assignedNurseName,
      authorDesignation: 'Midwife',
      isSigned: at % 23 !== 0,
      facilityId: harbour._id,
    };
  });
  const mothers = sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.status === 'active' && each.ward === 'Maternity Ward');
  const observations = mothers.flatMap((stay, at) =>
    [9, 5, 1].map((hours, turn) => {
      const observedAt = before(new Date().toISOString(), hours);
      // The first mother's pack is still where it was put; the second one's was taken out.
      const pack = at === 0 || turn === 0 ? 'in_situ' : 'removed';
      return {
        _id: sampleId('after delivery', `${stay._id} ${turn}`),
        formCode: 'POST_DELIVERY_OBSERVATION',
        patientId: stay.patientId,
        admissionId: stay._id,
        entryDate: observedAt,
        observedAt,
        pulse: 84 + turn * 3,
        uterus: 'firm',
        bloodLoss: 60 + turn * 25,
        ...(at < 2 && { vaginalPack: pack }),
        authorName: 'Anna Wari',
        authorDesignation: 'Midwife',
        isSigned: true,
        facilityId: harbour._id,
      };
    }),
  );
  return [...admissions, ...observations];
}
