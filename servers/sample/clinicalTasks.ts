/*
 * Fills the task list of one facility from rows that are already there: active inpatient stays,
 * patients, staff and the nurses' bed assignments. For each task it draws a kind of work, then a
 * due time, then a stay that was running by then, and only after that the status, since the status
 * follows from how late the task is. The assignee and the timestamps and reasons are derived from
 * that status, so a row agrees with itself. One dice serves all tasks in turn, so a draw added or
 * moved changes what later fields and tasks receive. Due times hang on the clock at the moment of
 * the call.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import type { Patient } from './patients';
import type { StaffMember } from './staff';

const COUNT = 2000;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** What there is to do, by kind; who does it; and how often it is urgent, high, medium and low. */
const WORK: readonly [type: string, role: 'Nurse' | 'Doctor', weight: number, titles: readonly string[]][] = [
  ['vitals', 'Nurse', 22, ['Take vital signs', 'Repeat blood pressure', 'Blood glucose before the meal']],
  // A round is built from the doses of a shift, and done by them.
  [
    'medication',
    'Nurse',
    16,
    ['Fetch missing medicines from the pharmacy', 'Check the insulin dose with a colleague'],
  ],
  ['wound_care', 'Nurse', 10, ['Wound dressing', 'Change chest drain bottle', 'Remove stitches']],
  ['hygiene', 'Nurse', 8, ['Turn the patient', 'Mouth care', 'Help with washing']],
  ['iv_update', 'Nurse', 8, ['Change the drip', 'Check the cannula site']],
  ['lab_sample', 'Nurse', 8, ['Repeat potassium', 'Take blood for a full count', 'Send a urine sample']],
  ['rounding', 'Doctor', 10, ['Ward Visit', 'Review on the evening round']],
  ['imaging', 'Doctor', 4, ['Look at the chest X-ray', 'Order an ultrasound of the abdomen']],
  ['discharge', 'Doctor', 7, ['Discharge letter', 'Explain the medicines for home']],
  [
    'custom',
    'Nurse',
    7,
    ['Call the family about the discharge', 'Book an interpreter', 'Consent for theatre'],
  ],
];
/**
 * Titles for work that belongs to a ward and not to a person. Such a task is given the type
 * custom, whatever kind was drawn for it.
 */
const WITHOUT_PATIENT = [
  'Check oxygen cylinders',
  'Check the resuscitation trolley',
  'Count the ward’s stock',
];
/**
 * The keys are statuses. A status without a key here, such as completed, gets no reason and uses
 * up no draw for one.
 */
const REASONS = {
  on_hold: ['Patient is in theatre', 'Waits for the result', 'No dressing set on the ward'],
  declined: ['This patient is in the care of the other team', 'I have six patients in the intensive unit'],
  skipped: ['Patient refused', 'Patient was asleep'],
  noted: ['Was done by the night shift', 'Ward was being moved'],
  cancelled: ['No longer needed', 'Entered twice'],
};

/**
 * Hours are local, and each shift owns its first hour: 6:00 to 13:59 is morning, 14:00 to 21:59
 * afternoon, and the rest night, on both sides of midnight.
 */
const shiftOf = (due: Date) => {
  const hour = due.getHours();
  return hour >= 6 && hour < 14 ? 'morning' : hour >= 14 && hour < 22 ? 'afternoon' : 'night';
};

/** What is long past is mostly done; what lies ahead is mostly not begun. */
function statusFor(dice: Dice, hoursLate: number): string {
  // Four of the six entries are pending, so two thirds of the work ahead has not been touched.
  if (hoursLate < 0)
    return dice.pick(['pending', 'pending', 'pending', 'pending', 'acknowledged', 'in_progress']);
  // A fifth of what fell due within the last five hours is still open. The other four fifths go on
  // to the endings below.
  if (hoursLate < 5 && dice.chance(0.2))
    return dice.pick(['pending', 'pending', 'acknowledged', 'in_progress']);
  // Missed and on_hold are offered only for the first 30 hours. At 10 hours late there are six
  // endings to pick from, at 40 hours only four.
  const ended = [
    'skipped',
    'noted',
    'cancelled',
    'declined',
    ...(hoursLate < 30 ? ['missed', 'on_hold'] : []),
  ];
  // The ending is drawn only when the 88 in a hundred fail, so at 10 hours late each of the six
  // comes to about 2 in a hundred.
  return dice.chance(0.88) ? 'completed' : dice.pick(ended);
}

/** So seldom that at some hours chance would leave them out. */
const CERTAIN = ['on_hold', 'missed'];

/** Each kind as often as it comes in a hundred. */
const DECK = WORK.flatMap(work => Array.from({ length: work[2] }, () => work));

/** The hospital's work of nine days: 2,000 tasks of every kind and in every state, most for people in the wards. */
export function clinicalTasks(sample: Sample): object[] {
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.status === 'active' && each.type === 'IPD');
  // Each task leans on a stay, even one without a patient, for its ward and department. With no
  // stays the rotation below would have nothing to turn through.
  if (stays.length === 0) return [];
  const dice = sample.dice('clinical tasks');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const staff = sample.rows<StaffMember>('ehr/staff').filter(each => each.facilityIds.includes(harbour._id));
  // The keys are the roles named in WORK, so a kind of work finds its people directly. Any role
  // with "nurse" in it counts as a nurse, but a doctor's role must match exactly.
  const people = {
    Nurse: staff.filter(each => /nurse/i.test(each.role)),
    Doctor: staff.filter(each => each.role === 'Doctor'),
  };
  // Whoever signs in as the first nurse finds the work of her own patients, and no others'.
  const [first, ...otherNurses] = people.Nurse;
  // The beds of all the first nurse's assignments together. If there is no nurse the set does not
  // matter, because whoCovers asks for the nurse first.
  const firstBeds = new Set(
    sample
      .rows<{ nurseId: string; bedIds: string[] }>('ehr/nurse-ward-assignments')
      .filter(each => each.nurseId === first?._id)
      .flatMap(each => each.bedIds),
  );
  // Gives a bed of the first nurse to her, whoever was drawn. For any other bed a draw that fell
  // on her passes to the second nurse, and stays with her only if there is no second.
  const whoCovers = (bedId: string, anybody: StaffMember): StaffMember => {
    if (first && firstBeds.has(bedId)) return first;
    return anybody === first ? (otherNurses[0] ?? anybody) : anybody;
  };
  const now = Date.now();

  return Array.from({ length: COUNT }, (_, index) => {
    // The weights of WORK add up to 100, so a pick from the deck makes 22 in a hundred tasks
    // vitals and 4 imaging.
    const [type, role, , titles] = dice.pick(DECK);
    const isForPatient = !dice.chance(0.04);
    // A third is of today and tomorrow; the days before are what was done.
    const due = new Date(
      now +
        (dice.chance(0.3) ? dice.int(-6 * 60, 30 * 60) * MINUTE : -dice.int(6 * 60, 9 * 24 * 60) * MINUTE),
    );
    // Only the first two tasks find a status here. For every later index this is undefined and the
    // status is drawn.
    const certain = CERTAIN[index];
    // Three hours late is enough for the stamps of both statuses to lie in the past: a missed task
    // sends its alert two hours after it was due, which is then at least an hour ago.
    if (certain) due.setTime(now - 3 * HOUR);
    // Rounds down to the half hour, so 10:47 becomes 10:30 and 10:12 becomes 10:00. It has to come
    // before the status and the shift are worked out, as both read the rounded time.
    due.setMinutes(due.getMinutes() < 30 ? 0 : 30, 0, 0);
    // Work for a patient begins when they have come.
    const inTurn = [...stays.slice(index % stays.length), ...stays.slice(0, index % stays.length)];
    // Twelve hours is also the earliest a task is created before it is due, so the creation of a
    // patient's task does not fall before the stay began. The comparison below is between strings
    // and needs both in the same ISO form.
    const planned = new Date(due.getTime() - 12 * HOUR).toISOString();
    // The search starts one stay further on with each task, which spreads the work: with 50 stays,
    // task 53 begins at stay 3. A stay that began too late is passed over for the next that fits.
    const present = inTurn.find(({ startedAt }) => startedAt <= planned);
    const hasPatient = isForPatient && present !== undefined;
    // When no stay is old enough, the first in turn still lends its ward and department, but the
    // task names no patient.
    const stay = present ?? inTurn[0]!;
    const patient = patients.get(stay.patientId);
    // Negative hours mean that the task lies ahead: due in two hours gives -2.
    const status = certain ?? statusFor(dice, (now - due.getTime()) / HOUR);
    const colleagues = people[role];
    const inDepartment = colleagues.filter(each => each.department === stay.department);
    // The department is preferred seven times in ten, and only if it has more than two such
    // people, so that a small team is not given everything.
    const anybody = dice.pick(inDepartment.length > 2 && dice.chance(0.7) ? inDepartment : colleagues);
    // Only nurses are tied to beds. A stay without a bed turns into the text "undefined", which is
    // not expected among the assigned beds, so the drawn nurse keeps the task.
    const assignee = role === 'Nurse' ? whoCovers(String(stay.bedId), anybody) : anybody;
    const isOpen = ['pending', 'acknowledged', 'missed'].includes(status);
    // Only a task that nobody has begun or finished may be without an assignee. The other statuses
    // write the name of the person who acted.
    const hasNobody = isOpen && dice.chance(0.06);
    // Minutes count from the due time, and the result is held at now. A task due ten minutes ago
    // and completed 40 minutes after that would end in the future, so it is stamped now instead.
    const at = (minutes: number) => new Date(Math.min(now, due.getTime() + minutes * MINUTE)).toISOString();
    const reasons = REASONS[status as keyof typeof REASONS];
    const reason = reasons && dice.pick(reasons);
    const isBegun = ['in_progress', 'on_hold', 'completed'].includes(status);
    // The hours after midnight belong to the night shift that began the evening before. Work due
    // at 02:30 is moved back to 20:30, so its shiftDate is the previous day.
    const day = new Date(due.getTime() - (due.getHours() < 6 ? 6 * HOUR : 0));
    const _id = sampleId('clinical task', index);
    return {
      _id,
      id: _id,
      title: hasPatient ? dice.pick(titles) : dice.pick(WITHOUT_PATIENT),
      description: dice.chance(0.3) ? 'Tell the doctor of the ward if anything is unusual.' : undefined,
      type: hasPatient ? type : 'custom',
      priority: dice.pick(['low', 'medium', 'medium', 'medium', 'medium', 'high', 'high', 'urgent']),
      status,
      department: stay.department,
      ...(hasPatient && {
        patientId: stay.patientId,
        patientName: patient?.fullName,
        patientMrn: patient?.mrn,
        patientBed: stay.bedNumber,
        bedId: stay.bedId,
      }),
      patientWard: stay.ward,
      wardId: stay.wardId,
      ...(!hasNobody && { assigneeId: assignee.userId, assigneeName: assignee.name }),
      shiftDate: sample.day(Math.round((startOf(day) - sample.today.getTime()) / (24 * HOUR))),
      shiftType: shiftOf(due),
      dueAt: due.toISOString(),
      createdAt: at(-dice.int(2, 12) * 60),
      ...(isBegun && { startedAt: at(-10), startedBy: assignee.name }),
      ...(status === 'completed' && { completedAt: at(dice.int(-5, 40)), completedBy: assignee.name }),
      ...(status === 'on_hold' && { holdHistory: [{ heldAt: at(5), reason, by: assignee.name }] }),
      ...(status === 'missed' && { missedAlertSentAt: at(120), missedReason: 'Not done within two hours' }),
      ...(status === 'cancelled' && { closedAt: at(-30), cancelReason: reason }),
      ...(['declined', 'skipped', 'noted'].includes(status) && {
        actionHistory: [{ action: status, at: at(0), reason, by: assignee.name }],
      }),
      facilityId: harbour._id,
    };
  });
}

/**
 * Local midnight in milliseconds. Where clocks change, two midnights can be 23 or 25 hours apart;
 * the caller rounds the quotient, so 23 / 24 still counts as one day.
 */
const startOf = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
