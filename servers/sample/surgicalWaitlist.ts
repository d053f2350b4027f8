/*
 * Makes up the waiting lists of two clinics from their active enrolments, together with the
 * theatre bookings that some entries have led to. listOf yields each entry, paired with a booking
 * if its course is requested or cancelled, and such an entry carries the booking's id. The two
 * exports each build both lists anew and keep one half of the pairs. Ids come from the clinic's
 * code and the position in the list, so an entry and its booking match only while both runs see
 * the same enrolments in the same order.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { ListedProcedure, WaitingOperation } from '../shared/surgicalWaitlist';
import { type Patient, yearsOf } from './patients';
import { departmentNamed } from './places';
import type { SampleBooking } from './theatre';

/**
 * hasSides decides whether an entry draws left or right, or gets 'na'.
 */
const procedure = (code: string, label: string, hasSides = false): ListedProcedure => ({
  code,
  label,
  hasSides,
});
/**
 * Both clinics offer it, but listOf leaves it out of the draw by its code.
 */
const OTHER = procedure('other', 'Other operation', true);

export const SURGERY_PROCEDURES: readonly ListedProcedure[] = [
  procedure('hernia', 'Inguinal hernia repair', true),
  procedure('cholecystectomy', 'Cholecystectomy'),
  procedure('thyroidectomy', 'Thyroidectomy'),
  procedure('mastectomy', 'Mastectomy', true),
  procedure('lipoma', 'Lipoma excision'),
  procedure('varicose', 'Varicose vein surgery', true),
  procedure('haemorrhoids', 'Haemorrhoidectomy'),
  OTHER,
];
/**
 * listOf draws urgent, soon and routine; no entry made here is an emergency.
 */
export const SURGERY_TARGETS: Readonly<Record<string, number>> = {
  emergency: 1,
  urgent: 14,
  soon: 42,
  routine: 120,
};

export const ENT_PROCEDURES: readonly ListedProcedure[] = [
  procedure('tonsillectomy', 'Tonsillectomy'),
  procedure('adenoidectomy', 'Adenoidectomy'),
  procedure('grommets', 'Grommet insertion', true),
  procedure('myringoplasty', 'Myringoplasty', true),
  procedure('mastoidectomy', 'Mastoidectomy', true),
  procedure('septoplasty', 'Septoplasty'),
  procedure('polypectomy', 'Nasal polypectomy'),
  OTHER,
];

/** No child waits for these. */
const ADULTS = ['cholecystectomy', 'thyroidectomy', 'mastectomy', 'varicose', 'haemorrhoids'];

/**
 * Looked up by procedure code. A code without a line, such as lipoma or septoplasty, leaves the
 * indication undefined.
 */
const WHY: Readonly<Record<string, string>> = {
  hernia: 'Painful hernia, reducible',
  cholecystectomy: 'Gallstones with colic',
  thyroidectomy: 'Goitre pressing on the windpipe',
  mastectomy: 'Cancer of the breast',
  tonsillectomy: 'Recurrent tonsillitis',
  grommets: 'Fluid behind the ear drum for six months',
  myringoplasty: 'Dry perforation',
  mastoidectomy: 'Cholesteatoma',
};

/**
 * The side becomes part of the name, as in 'Inguinal hernia repair · Left', while 'na' leaves the
 * label bare. For any status but cancelled the spread adds nothing, so the two cancellation fields
 * are absent rather than empty.
 */
const booking = (
  sample: Sample,
  name: string,
  entry: Pick<WaitingOperation, 'patientId' | 'procedureLabel' | 'side' | 'facilityId'>,
  status: string,
  day: number,
  number: number,
): SampleBooking => ({
  _id: sampleId('clinic booking', name),
  patientId: entry.patientId,
  status,
  procedureNameSnapshot:
    entry.side === 'na'
      ? entry.procedureLabel
      : `${entry.procedureLabel} · ${entry.side === 'left' ? 'Left' : 'Right'}`,
  scheduledStart: sample.time(day, 9),
  durationMinutes: 90,
  surgeonId: '',
  surgeonNameSnapshot: '',
  nursingStaff: [],
  assistingSurgeons: [],
  urgency: 'routine',
  bookingNumber: `OT-${number}`,
  requestedByName: 'Dr Alice Namaliu',
  requestedAt: sample.time(-6, 10),
  ...(status === 'cancelled' && {
    cancelledReason: 'No anaesthetist that day',
    cancellationSource: 'facility',
  }),
  facilityId: String(entry.facilityId),
});

/** Of two entries the theatre has been asked, one of them in vain; every fourth is over. */
const courseOf = (index: number) =>
  index === 2 ? 'requested' : index === 5 ? 'cancelled' : index % 4 === 3 ? 'done' : 'waiting';

/**
 * The booking number is firstNumber plus the position. With at most 34 entries, Surgery stays
 * within 9000 to 9033 and cannot run into the other clinic's numbers, which start at 9100.
 */
function listOf(sample: Sample, name: string, procedures: readonly ListedProcedure[], firstNumber: number) {
  const { _id: departmentId, code } = departmentNamed(name);
  const dice: Dice = sample.dice(`surgical waitlist ${code}`);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Each active enrolment of the department needs its patient among the rows, because the age is
  // read without a fallback.
  const enrolled = sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.departmentId === departmentId && each.status === 'active')
    .filter(each => patients.get(each.patientId)?.isDeceased !== true)
    // Nobody has waited since before they were born.
    .filter(each => yearsOf(patients.get(each.patientId)!) >= 1);
  // A shorter list loses courses as well: only one with at least six entries has a cancelled
  // booking.
  return enrolled.slice(0, 34).map((enrolment, index) => {
    const course = courseOf(index);
    const patient = patients.get(enrolment.patientId)!;
    // The draw must not run empty. A boy of ten at Surgery is still left with hernia and lipoma,
    // so keep something for children in each list.
    const offered = procedures.filter(
      each =>
        each.code !== 'other' &&
        (each.code !== 'mastectomy' || patient.gender === 'female') &&
        (yearsOf(patient) >= 16 || !ADULTS.includes(each.code)),
    );
    const { code: chosen, label, hasSides } = dice.pick(offered);
    // Repeats weight the draw: of six chances one is urgent, two are soon and three are routine.
    const urgency = dice.pick(['urgent', 'soon', 'soon', 'routine', 'routine', 'routine']);
    const days = dice.int(3, 170);
    const isDone = course === 'done';
    // The cap keeps the operation from falling before the day the entry was added: after 20 days
    // of waiting it draws from 1 to 20 and negates that. It is drawn for every entry but used only
    // where the course is done.
    const doneOn = -dice.int(1, Math.min(days, 60));
    // The fields take their draws in the order they are written, so moving one changes which draw
    // it gets. Positions 4, 12, 20 and 28 are the scheduled ones at ENT; their course is
    // 'waiting', so none of them is done or has a booking.
    const entry: WaitingOperation & { _id: string } = {
      _id: sampleId('waiting operation', `${code} ${index}`),
      enrolmentId: enrolment._id,
      departmentId,
      patientId: enrolment.patientId,
      procedure: chosen,
      procedureLabel: label,
      side: hasSides ? dice.pick(['left', 'right']) : 'na',
      urgency,
      indication: WHY[chosen],
      decidedBy: enrolment.assignedOfficerId ?? undefined,
      // The clinic for ear, nose and throat plans some of them itself.
      ...(code === 'ENT' && index % 8 === 4 && { scheduledFor: sample.day(dice.int(2, 25)) }),
      status: isDone ? 'done' : code === 'ENT' && index % 8 === 4 ? 'scheduled' : 'waiting',
      addedOn: sample.day(-days),
      consent: isDone || dice.chance(0.5),
      asaGrade:
        isDone || dice.chance(0.6)
          ? dice.pick(yearsOf(patient) < 50 ? ['I', 'II'] : ['II', 'III'])
          : undefined,
      facilityId: enrolment.facilityId,
      ...(isDone && {
        doneOn: sample.day(doneOn),
      }),
    };
    // Only positions 2 and 5 get past this. Their entries keep the status 'waiting', even where
    // the theatre has cancelled.
    if (isDone || course === 'waiting') return { entry };
    const asked = booking(sample, `${code} ${index}`, entry, course, dice.int(3, 12), firstNumber + index);
    return { entry: { ...entry, theatreBookingId: asked._id }, asked };
  });
}

const listsOf = (sample: Sample) => [
  ...listOf(sample, 'Surgery', SURGERY_PROCEDURES, 9_000),
  ...listOf(sample, 'Ear, Nose & Throat', ENT_PROCEDURES, 9_100),
];

export const surgicalWaitlist = (sample: Sample) => listsOf(sample).map(({ entry }) => entry);
/** What those clinics have asked of the theatre. */
export const clinicBookings = (sample: Sample): SampleBooking[] =>
  listsOf(sample).flatMap(each => ('asked' in each && each.asked ? [each.asked] : []));
