/*
 * Makes up the work of the operating theatres: bookings past, running and to come, weekly
 * sessions, and the papers that go with an operation. theatreBookings plans lists, judges each
 * plan against the clock and adds operations from former ward stays. Cards, checklists, counts,
 * anaesthesia and notes don't call it; they read the rows under 'ehr/theatre-bookings', which must
 * be filled before them. Bookings of the lists share one set of dice and running counters for
 * patients and numbers, so the order in which they are made shapes them.
 */
import { type CHECKLIST_ORDER, SAFETY_CHECKLIST_ITEMS } from '#areas/theatre/services/checklists';
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { isNewborn, type Patient, yearsOf } from './patients';
import { isDoctor, type StaffMember } from './staff';

const MINUTE = 60_000;

export interface Theatre {
  _id: string;
  name: string;
  /**
   * Has to be a key of OPERATIONS, since dayOf picks from that entry without checking that it
   * exists.
   */
  category: string;
  dailyAvailableMinutes: number;
  /**
   * Time for cleaning, which dayOf adds after each operation before the next can start.
   */
  bufferMinutes: number;
  hourlyRate?: number;
  currency?: string;
  status: string;
  facilityId: string;
  /**
   * Lets through fields that are not declared above, such as id and createdAt, but as unknown, so
   * a reader has to cast them.
   */
  [more: string]: unknown;
}

/**
 * The id follows from the name, so renaming a theatre also changes its id in bookings and
 * sessions.
 */
const theatre = (
  name: string,
  category: string,
  dailyAvailableMinutes: number,
  bufferMinutes: number,
): Theatre => {
  const _id = sampleId('theatre', name);
  return {
    _id,
    id: _id,
    name,
    category,
    dailyAvailableMinutes,
    bufferMinutes,
    hourlyRate: category === 'eye' ? 250 : 400,
    currency: 'PGK',
    status: 'active',
    facilityId: harbour._id,
    createdAt: '2023-02-01T00:00:00.000Z',
  };
};

/**
 * Picked by position: the first is the emergency theatre, the rest work by lists, and former stays
 * use 1 to 3, the general ones. A new theatre belongs at the end.
 */
export const sampleTheatres = [
  theatre('Theatre 1', 'emergency', 1440, 20),
  theatre('Theatre 2', 'general', 540, 20),
  theatre('Theatre 3', 'general', 540, 20),
  theatre('Theatre 4', 'general', 540, 25),
  theatre('Theatre 5', 'orthopaedic', 540, 30),
  theatre('Eye Theatre', 'eye', 480, 10),
];

/**
 * The side has to stand in the name as 'left' or 'right', because theatreNotes reads it from
 * there. An operation without 'only' suits everybody.
 */
type Operation = [name: string, minutes: number, diagnosis: string, only?: 'female' | 'male', isMajor?: true];

/** What is done in each theatre, with the side where there is one. */
const OPERATIONS: Readonly<Record<string, readonly Operation[]>> = {
  emergency: [
    ['Emergency laparotomy', 105, 'Perforated ulcer', undefined, true],
    ['Appendicectomy', 50, 'Acute appendicitis'],
    ['Wound debridement, right leg', 40, 'Infected wound of the right leg'],
    ['Abscess drainage, left arm', 25, 'Abscess of the left arm'],
    ['Tendon repair, left hand', 60, 'Cut tendon of the left hand'],
  ],
  general: [
    ['Hernia repair, left', 70, 'Left inguinal hernia'],
    ['Hernia repair, right', 70, 'Right inguinal hernia'],
    ['Thyroidectomy', 95, 'Goitre'],
    ['Cholecystectomy', 75, 'Gallstones'],
    ['Haemorrhoidectomy', 40, 'Haemorrhoids'],
    ['Skin graft, left arm', 55, 'Burn of the left arm'],
    ['Lipoma excision, back', 30, 'Lipoma'],
    ['Mastectomy, right', 100, 'Cancer of the right breast', 'female', true],
    ['Ovarian cystectomy, left', 70, 'Cyst of the left ovary', 'female'],
    ['Hydrocele repair', 45, 'Hydrocele', 'male'],
  ],
  orthopaedic: [
    ['Plate and screws, right femur', 110, 'Fracture of the right femur', undefined, true],
    ['Carpal tunnel release, left', 30, 'Carpal tunnel syndrome'],
    ['Wire removal, left wrist', 25, 'Healed fracture of the left wrist'],
    ['Arthroscopy, left knee', 60, 'Torn meniscus, left knee'],
    ['Plaster change, right ankle', 20, 'Fracture of the right ankle'],
  ],
  eye: [
    ['Cataract surgery, right eye', 25, 'Cataract, right eye'],
    ['Cataract surgery, left eye', 25, 'Cataract, left eye'],
    ['Pterygium, right eye', 20, 'Pterygium, right eye'],
    ['Lid repair, left eye', 30, 'Injury of the left lid'],
  ],
};

export interface SampleBooking {
  _id: string;
  patientId: string;
  /**
   * Missing on some requests, for which no theatre has been chosen yet.
   */
  theatreId?: string;
  procedureNameSnapshot: string;
  scheduledStart: string;
  durationMinutes: number;
  status: string;
  /**
   * Set once the operation has begun. The papers further down are written only for bookings that
   * have it.
   */
  actualStartTime?: string;
  incisionTime?: string;
  actualEndTime?: string;
  surgeonId: string;
  surgeonNameSnapshot: string;
  nursingStaff: { id: string; name: string }[];
  facilityId: string;
  [more: string]: unknown;
}

/**
 * Throws a RangeError for a time that is not a number, so an unreadable date stops the work
 * instead of slipping into a row.
 */
const at = (time: number) => new Date(time).toISOString();

interface Plan {
  theatre: Theatre;
  operation: Operation;
  /**
   * As planned, in milliseconds; the delay comes on top of it only when soFarIn asks how far
   * things have come.
   */
  start: number;
  /** How much later than planned it begins. */
  delay: number;
}

/** The list of a theatre from its first hour on, each operation after the cleaning that follows the one before it. */
function dayOf(theatre: Theatre, begins: number, count: number, dice: Dice, delay = 0): Plan[] {
  let start = begins;
  return Array.from({ length: count }, () => {
    const operation = dice.pick(OPERATIONS[theatre.category]!);
    const plan = { theatre, operation, start, delay };
    // A hernia repair of 70 minutes and 20 of cleaning put the next start 90 minutes on. A sum of
    // 92 would be rounded up to 95, so that starts stay on the five-minute grid.
    const step = (operation[1] + theatre.bufferMinutes) * MINUTE;
    start += Math.ceil(step / (5 * MINUTE)) * 5 * MINUTE;
    return plan;
  });
}

/** Where an operation that began stands by now, with the times that its team has recorded. */
function soFarIn({ operation: [, minutes], start, delay }: Plan, now: number): Partial<SampleBooking> {
  // Both times count from the delayed start and not from the planned one, so a late list is also
  // late to finish.
  const begun = start + delay * MINUTE;
  const ended = begun + minutes * MINUTE;
  // Nothing is known yet, and spreading the empty object leaves the planned status of the booking
  // as it is.
  if (begun > now) return {};
  const moments = {
    sentForTime: at(begun - 25 * MINUTE),
    inTheatreTime: at(begun - 5 * MINUTE),
    actualStartTime: at(begun),
    anaesthesiaStartTime: at(begun),
  };
  // After a quarter of the operation, but 20 minutes at most: a cataract of 25 minutes is cut
  // after 6.25, a laparotomy of 105 after 20 instead of 26.25.
  const incision = begun + Math.min(20, minutes / 4) * MINUTE;
  // An operation can have begun without a cut. Then the field is left out, and the checklist has
  // no time_out either.
  const cut = incision < now ? { incisionTime: at(incision) } : {};
  if (ended > now) return { ...moments, ...cut, status: 'in_progress' };
  return {
    ...moments,
    ...cut,
    status: 'completed',
    outcome: 'successful',
    closureTime: at(ended - 5 * MINUTE),
    outOfTheatreTime: at(ended),
    actualEndTime: at(ended),
    keepSameBed: true,
    postOpDestination: 'same_bed',
  };
}

/**
 * From the diagnosis of a ward stay to the operation it led to. The code must match exactly; a
 * stay with another one gets no booking.
 */
const DIAGNOSED: Record<string, string> = {
  'K35.8': 'Appendicectomy',
  'K40.9': 'Repair of inguinal hernia',
  'S82.2': 'Fixation of tibial fracture',
  'L03.9': 'Drainage of abscess',
};

type Titled = StaffMember & { title?: string };
/**
 * Finds both spellings, 'anaesth' and 'anesth', in upper or lower case. Without such a person it
 * gives undefined, and the bookings then have no name there.
 */
const anaesthetistOf = (staff: readonly Titled[]) => staff.find(each => /ana?esth/i.test(each.title ?? ''));

/** Some 400 operations: this month's lists, today's as far as it has come, what is planned, asked for and called off. */
export function theatreBookings(sample: Sample): SampleBooking[] {
  const everybody = sample.rows<Patient>('ehr/patients');
  // Without patients there is nobody to book. Leaving here also skips the operations of former
  // stays.
  if (everybody.length === 0) return [];
  const dice = sample.dice('theatre');
  // Read once, so that all bookings are judged by the same moment even if making them takes a
  // while.
  const now = Date.now();
  const staff = sample.rows<Titled>('ehr/staff');
  const own = staff.filter(each => each.facilityIds.includes(harbour._id));
  const doctors = own.filter(isDoctor);
  // May be empty, in which case surgeonFor falls back on all doctors of the facility.
  const surgeons = doctors.filter(each => /surgeon|obstetrician/i.test(each.title ?? ''));
  const anaesthetist = anaesthetistOf(own);
  // Theatre staff are preferred, but one person alone would stand in every operation, so below two
  // all nurses are taken.
  const scrub = own.filter(each => /theatre/i.test(each.title ?? ''));
  const nurses = scrub.length > 1 ? scrub : own.filter(each => /nurse/i.test(each.role));
  // Whoever tries the application as "doctor" or "nurse" has operations of their own.
  const [doctor] = doctors;
  const nurse = own.find(each => each.name === 'Anna Wari');
  // Adults only, as far as this goes: at least 17 in whole years, living, and of this facility.
  const grown = everybody.filter(
    each => each.facilityId === harbour._id && !each.isDeceased && !isNewborn(each) && yearsOf(each) > 16,
  );
  // Begins a third of the way into the list and is shared by all bookings, so patients take turns
  // instead of being drawn.
  let next = Math.floor(grown.length / 3);
  const patientFor = ([, , , only]: Operation): Patient => {
    // Goes round at most once, so it ends even if nobody fits; then the first patient is taken.
    // For an ovarian cyst it passes over men until it meets a woman.
    for (let tries = 0; tries < grown.length; tries += 1) {
      next = (next + 1) % grown.length;
      const patient = grown[next]!;
      if (!only || patient.gender === only) return patient;
    }
    return grown[0]!;
  };

  /** Of operations to come, until when somebody stands at which table. */
  const planned = new Map<string, { from: number; to: number }[]>();
  const surgeonFor = ({ start, operation: [, minutes] }: Plan): StaffMember => {
    const to = start + minutes * MINUTE;
    // Two operations clash only if they truly overlap: one that ends at 10:00 leaves the surgeon
    // free for another that starts at 10:00.
    const isFree = ({ userId }: StaffMember) =>
      !planned.get(userId)?.some(each => start < each.to && each.from < to);
    // One in five goes to the first doctor, so that this account finds work of its own. The others
    // are drawn.
    const asked = dice.chance(0.2) && doctor ? doctor : dice.pick(surgeons.length ? surgeons : doctors);
    // What is already over needs no check and isn't remembered.
    if (to < now) return asked;
    // Whoever was asked comes first, then the other surgeons, then any doctor. If nobody is free,
    // the one who was asked keeps the operation.
    const surgeon = [asked, ...surgeons, ...doctors].find(isFree) ?? asked;
    planned.set(surgeon.userId, [...(planned.get(surgeon.userId) ?? []), { from: start, to }]);
    return surgeon;
  };

  // The first booking becomes OT-1201. Former stays count from 300, so the two ranges stay apart
  // for up to 901 of them.
  let number = 1200;
  // The fields come last and win over the defaults, even with undefined: that is how a name such
  // as nursePreOpByName is taken out again.
  const booking = (plan: Plan, fields: Partial<SampleBooking> = {}): SampleBooking => {
    number += 1;
    const _id = sampleId('theatre booking', number);
    const [procedureNameSnapshot, durationMinutes, preOpDiagnosis, , isMajorCase = false] = plan.operation;
    const surgeon = surgeonFor(plan);
    // The second nurse joins three times in ten. If there is nobody to pick, the empty place is
    // filtered out before the names are read.
    const nursing = [dice.pick(nurses), ...(dice.chance(0.3) && nurse ? [nurse] : [])].filter(Boolean);
    const patient = patientFor(plan.operation);
    const isUrgent = plan.theatre.category === 'emergency';
    // Thrown only for the emergency theatre; elsewhere && stops before the dice.
    const isEmergency = isUrgent && dice.chance(0.5);
    // createdAt lies four days before the start but at least a day ago, so an operation planned
    // for ten days from now was entered yesterday.
    return {
      _id,
      id: _id,
      bookingNumber: `OT-${number}`,
      facilityId: harbour._id,
      patientId: patient._id,
      procedureNameSnapshot,
      durationMinutes,
      preOpDiagnosis,
      isMajorCase,
      theatreId: plan.theatre._id,
      scheduledStart: at(plan.start),
      urgency: isEmergency ? 'emergent' : isUrgent ? 'urgent' : 'routine',
      isEmergency,
      status: 'scheduled',
      consentObtained: true,
      nursePreOpReady: true,
      nursePreOpByName: nurse?.name,
      requirements: { preOpNote: `${preOpDiagnosis}, for operation.` },
      surgeonId: surgeon.userId,
      surgeonNameSnapshot: surgeon.name,
      anesthetistId: anaesthetist?.userId,
      anesthetistNameSnapshot: anaesthetist?.name,
      assistingSurgeons: [],
      nursingStaff: nursing.map(each => ({ id: each.userId, name: each.name })),
      createdAt: at(Math.min(plan.start - 4 * 86_400_000, now - 86_400_000)),
      ...fields,
    };
  };

  const rows: SampleBooking[] = [];
  const elective = sampleTheatres.slice(1);
  const morning = (day: number) => Date.parse(sample.time(day, 8));
  // getDay goes by the time zone in which the process runs; 0 is Sunday and 6 Saturday.
  const isWorkday = (day: number) => ![0, 6].includes(new Date(morning(day)).getDay());

  // Six weeks back. On Saturdays and Sundays only the emergency theatre has operations.
  for (let day = -42; day < 0; day += 1) {
    const theatres = isWorkday(day) ? sampleTheatres : sampleTheatres.slice(0, 1);
    for (const each of theatres)
      for (const plan of dayOf(each, morning(day), dice.int(1, 2), dice, dice.int(0, 25))) {
        const over = soFarIn(plan, now);
        // Eight in 100 were called off. Those get the reason but none of the times, for the
        // operation never began.
        const isOff = dice.chance(0.08);
        const off = {
          status: 'cancelled',
          cancellationCode: 'patient_unfit',
          cancellationSource: 'anaesthetist',
          cancelledReason: 'Fever on the morning of the operation',
        };
        // The report comes out at the end of the operation. As long as there is no end, the time
        // stays undefined.
        const published = { reportPublishedAt: over.actualEndTime, reportPublishedByName: surgeons[0]?.name };
        rows.push(booking(plan, isOff ? off : { ...over, ...published }));
      }
  }

  // Today: the emergency theatre works around the clock, the others have their lists.
  const [emergency] = sampleTheatres;
  // The first emergency operation takes 105 minutes and began 55 ago, so something is in progress
  // at whatever hour the sample is made, with the cut behind it and 50 minutes to go. A shorter
  // one in first place could already be over.
  const running: Plan = {
    theatre: emergency!,
    operation: OPERATIONS.emergency![0]!,
    delay: 0,
    start: now - 55 * MINUTE,
  };
  rows.push(booking(running, { ...soFarIn(running, now), isEmergency: true, urgency: 'emergent' }));
  // The running operation ends in 50 minutes and 20 go on cleaning, so 75 leaves the theatre just
  // free for the next.
  const nextOnes = dayOf(emergency!, now + 75 * MINUTE, 3, dice);
  rows.push(...nextOnes.map(plan => booking(plan, { status: 'confirmed' })));
  for (const [index, each] of elective.entries()) {
    // The eye theatre gets 14 short operations, the others seven. Position 2 among them is Theatre
    // 4, which runs half an hour late.
    const plans = dayOf(each, morning(0), each.category === 'eye' ? 14 : 7, dice, index === 2 ? 30 : 0);
    for (const [place, plan] of plans.entries()) {
      // The last two of a list are not confirmed yet: of seven, places 5 and 6.
      const isLast = place > plans.length - 3;
      // Each entry takes away one thing that has to be settled before an operation; about one
      // booking in seven gets one of them.
      const open = [
        { consentObtained: false },
        { nursePreOpReady: false, nursePreOpByName: undefined },
        { anesthetistId: undefined, anesthetistNameSnapshot: undefined },
        { isEquipmentMissing: true },
      ];
      const lacks = dice.chance(0.15) ? dice.pick(open) : {};
      // The order of the spreads matters: what is still lacking comes after the defaults, and
      // soFarIn comes last, so that 'in_progress' or 'completed' replaces 'confirmed' for whoever
      // has had their turn.
      rows.push(
        booking(plan, {
          status: isLast ? 'scheduled' : 'confirmed',
          // Patients are prepared shortly before their turn.
          ...(plan.start > now + 120 * MINUTE && { nursePreOpReady: false, nursePreOpByName: undefined }),
          ...lacks,
          ...soFarIn(plan, now),
        }),
      );
    }
  }

  // Two weeks ahead with one or two operations a list, and none for the emergency theatre, which
  // isn't planned in advance.
  for (let day = 1; day <= 14; day += 1)
    if (isWorkday(day))
      for (const each of elective)
        for (const plan of dayOf(each, morning(day), dice.int(1, 2), dice))
          rows.push(booking(plan, { nursePreOpReady: false, nursePreOpByName: undefined }));

  // A booking that somebody asked for, with what became of the request in the fields. It takes the
  // same path as the others, so it also uses up a number, a patient and draws.
  const asked = (day: number, fields: Partial<SampleBooking>) => {
    const theatreOf = dice.pick(elective);
    const plan = { theatre: theatreOf, operation: dice.pick(OPERATIONS[theatreOf.category]!), delay: 0 };
    // Replaces the surgeon and the nurses that booking has chosen: the first doctor asks for the
    // operation and would do it, and no team is assigned yet.
    const by = {
      requestedBy: doctor?.userId,
      requestedByName: doctor?.name,
      requestedByRole: 'Doctor',
      requestedAt: at(now - dice.int(2, 60) * 60 * MINUTE),
      surgeonId: doctor?.userId,
      surgeonNameSnapshot: doctor?.name,
      nursePreOpReady: false,
      nursePreOpByName: undefined,
      nursingStaff: [],
      requirements: {
        preOpNote: 'Pain for three months, worse when lifting.',
        postOpDestination: 'ward',
        bloodUnits: dice.int(0, 2),
        team: { scrub: 1, circulating: 2, note: 'One who knows the new stapler' },
      },
    };
    // Eight o'clock and seven hours make 15:00, after the morning's work. The aborted request
    // below has its actual start at that same hour.
    return booking({ ...plan, start: morning(day) + 7 * 60 * MINUTE }, { ...by, ...fields } as object);
  };
  // Six requests for days 3 to 8. Those for days 3, 5 and 7 leave the theatre open.
  for (let index = 0; index < 6; index += 1)
    rows.push(asked(index + 3, { status: 'requested', ...(index % 2 === 0 && { theatreId: undefined }) }));
  // One for each further state a request can reach. The aborted one has a start and a cut, but it
  // gets no checklists or notes, since those ask for 'in_progress' or 'completed'.
  rows.push(
    asked(8, { status: 'scheduled', approvedByName: 'Helen Sios' }),
    asked(4, { status: 'under_review', reviewNote: 'Asking the anaesthetist for that day' }),
    asked(5, {
      status: 'cancelled',
      cancellationSource: 'facility',
      cancelledReason: 'No anaesthetist on that day',
    }),
    asked(6, { status: 'postponed', postponedReason: 'Chest infection', cancellationCode: 'patient_unfit' }),
    asked(-3, {
      status: 'aborted',
      outcome: 'abandoned',
      cancelledReason: 'Blood pressure could not be held',
      actualStartTime: sample.time(-3, 15),
      incisionTime: sample.time(-3, 15, 20),
    }),
  );
  return [...rows, ...ofFormerStays(sample)];
}

/** Whoever was in a ward for something that is operated on has had that operation. */
function ofFormerStays(sample: Sample): SampleBooking[] {
  // Dice of its own, so the number of ward stays doesn't change the lists above.
  const dice = sample.dice('former operations');
  const anaesthetist = anaesthetistOf(sample.rows<Titled>('ehr/staff'));
  let waiting = 0;
  return sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.startedAt > sample.time(-500) && stay.type === 'IPD' && DIAGNOSED[stay.icdCode])
    .map((stay, index) => {
      // A stay that is still active but began more than two days ago counts as operated on as
      // well. Only fresh ones wait.
      const isOver = stay.status !== 'active' || stay.startedAt < sample.time(-2);
      // Drawn for waiting stays too, though they don't use it, so the draws of the stays behind
      // them don't depend on who is waiting.
      const theatre = dice.int(1, 3);
      // After the lists of the day three are operated on, each in a theatre of its own.
      const turn = isOver ? 0 : waiting++;
      // A past operation took place 20 hours after admission. Waiting ones go three to an evening:
      // turns 0 to 2 tomorrow at 17:30, turn 3 the evening after.
      const scheduledStart = isOver
        ? at(Date.parse(stay.startedAt) + 20 * 60 * MINUTE)
        : sample.time(1 + Math.floor(turn / 3), 17, 30);
      const ended = at(Date.parse(scheduledStart) + 60 * MINUTE);
      // Tied to the stay and not to its position, so the id remains when other stays come or go,
      // whereas the booking number shifts.
      const _id = sampleId('theatre booking', stay._id);
      return {
        _id,
        id: _id,
        bookingNumber: `OT-${String(300 + index)}`,
        patientId: stay.patientId,
        encounterId: stay._id,
        facilityId: stay.facilityId,
        procedureNameSnapshot: DIAGNOSED[stay.icdCode]!,
        theatreId: sampleTheatres[isOver ? theatre : 1 + (turn % 3)]!._id,
        scheduledStart,
        durationMinutes: dice.pick([45, 60, 90]),
        urgency: 'routine',
        consentObtained: true,
        status: isOver ? 'completed' : 'scheduled',
        surgeonId: stay.doctorId,
        surgeonNameSnapshot: stay.doctorName,
        anesthetistId: anaesthetist?.userId,
        anesthetistNameSnapshot: anaesthetist?.name,
        assistingSurgeons: [{ id: 'a1', name: 'Simon Vagi' }],
        nursingStaff: [{ id: 'n1', name: 'Rose Kila' }],
        ...(isOver && {
          outcome: 'successful',
          actualStartTime: scheduledStart,
          actualEndTime: ended,
          reportPublishedAt: at(Date.parse(ended) + 30 * MINUTE),
          reportPublishedByName: stay.doctorName,
        }),
        createdAt: stay.startedAt,
      };
    });
}

/** Weekly lists of the theatres that have any. */
export function theatreSessions(sample: Sample): object[] {
  const dice = sample.dice('theatre sessions');
  const surgeons = sample.rows<StaffMember & { title?: string }>('ehr/staff').filter(isDoctor);
  const days = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday'];
  // There is no label for 'emergency'; the theatre of that kind is cut off below, or its label
  // would read 'undefined'.
  const labels: Record<string, string> = {
    general: 'General surgery',
    orthopaedic: 'Orthopaedics',
    eye: 'Eye list',
  };
  return sampleTheatres.slice(1).flatMap(each =>
    days.flatMap((dayOfWeek, index) => {
      // One day in five has no list, and the empty array vanishes in flatMap.
      if (dice.chance(0.2)) return [];
      const surgeon = dice.pick(surgeons);
      const _id = sampleId('theatre session', `${each.name} ${dayOfWeek}`);
      // Monday, Wednesday and Friday are mornings that end at 13:00, the other two days go on
      // until 17:00. Friday's list exists but is not active.
      const label = `${labels[each.category]}${index % 2 === 0 ? ' AM' : ''}`;
      return [
        {
          _id,
          id: _id,
          theatreId: each._id,
          dayOfWeek,
          label,
          speciality: labels[each.category],
          startTime: '08:00',
          endTime: index % 2 === 0 ? '13:00' : '17:00',
          isActive: index !== 4,
          assignedSurgeons: [{ id: surgeon.userId, name: surgeon.name }],
          facilityId: harbour._id,
        },
      ];
    }),
  );
}

export function preferenceCards(sample: Sample): object[] {
  // Empty if the bookings are not in the sample yet, and then there are no cards.
  const bookings = sample.rows<SampleBooking>('ehr/theatre-bookings');
  // These are beginnings of names: 'Hernia repair' finds both the left and the right one,
  // 'Cataract' finds either eye.
  return ['Hernia repair', 'Cholecystectomy', 'Thyroidectomy', 'Arthroscopy', 'Cataract'].flatMap(
    (procedureName, index) => {
      // Whoever operates on somebody soon finds their card there.
      const next = bookings.findLast(
        each => each.status === 'confirmed' && each.procedureNameSnapshot.startsWith(procedureName),
      );
      // With nothing confirmed, the first booking of that kind will do, whatever its state, so
      // that the card has a surgeon.
      const known = next ?? bookings.find(each => each.procedureNameSnapshot.startsWith(procedureName));
      if (!known) return [];
      const _id = sampleId('preference card', procedureName);
      const { surgeonId, surgeonNameSnapshot: surgeonName } = known;
      return {
        _id,
        id: _id,
        surgeonId,
        surgeonName,
        procedureName,
        instruments: [{ name: 'Basic set' }, { name: 'Langenbeck retractors' }, { name: 'Bipolar forceps' }],
        equipment: [{ name: 'Diathermy' }, { name: 'Suction' }],
        patientPosition: 'Supine',
        antibiotics: 'Cefazolin 2 g IV before incision',
        sutures: 'Vicryl 2-0, Monocryl 3-0',
        drains: '',
        specialInstructions: index === 0 ? 'Mesh 10 × 15 cm on the table before the start.' : '',
        facilityId: harbour._id,
      };
    },
  );
}

/** What was written down of the operations of the last days and of those that run. */
const written = (sample: Sample) =>
  sample
    .rows<SampleBooking>('ehr/theatre-bookings')
    .filter(
      each =>
        ['in_progress', 'completed'].includes(each.status) &&
        Boolean(each.actualStartTime) &&
        String(each.actualStartTime) > sample.time(-3),
    );

/**
 * Negative minutes give a moment before. An undefined moment makes `at` throw, so callers check
 * those that may be missing.
 */
const minutesAfter = (moment: string | undefined, minutes: number) =>
  at(Date.parse(String(moment)) + minutes * MINUTE);

/**
 * The id is made of the kind and the booking, so the kind has to differ for each paper of one
 * operation; hence the phase and the type of count inside it.
 */
const partOf = (booking: SampleBooking, kind: string, fields: object) => {
  const _id = sampleId(kind, booking._id);
  const { _id: bookingId, patientId, facilityId } = booking;
  return { _id, id: _id, bookingId, patientId, facilityId, ...fields };
};

export function theatreChecklists(sample: Sample): object[] {
  return written(sample).flatMap(booking => {
    const { actualStartTime, incisionTime } = booking;
    const closureTime = booking.closureTime as string | undefined;
    // A phase without its moment is left out. A running operation has sign_in, then time_out once
    // the cut is made, and sign_out only after closure. Operations from former stays record
    // neither cut nor closure, so they have sign_in alone.
    const phases: [phase: (typeof CHECKLIST_ORDER)[number], at: string | undefined][] = [
      ['sign_in', minutesAfter(actualStartTime, -3)],
      ['time_out', incisionTime && minutesAfter(incisionTime, -2)],
      ['sign_out', closureTime],
    ];
    return phases.flatMap(([phase, completedAt]) =>
      completedAt
        ? partOf(booking, `checklist ${phase}`, {
            phase,
            completedAt,
            completedByName: booking.nursingStaff[0]?.name,
            items: SAFETY_CHECKLIST_ITEMS[phase].map(item => ({ ...item, checked: true })),
          })
        : [],
    );
  });
}

export function theatreCounts(sample: Sample): object[] {
  const types: [countType: string, count: number][] = [
    ['swab', 30],
    ['needle', 12],
    ['instrument', 46],
  ];
  // Up to six rows for an operation: three types before the cut and the same three before closure.
  // The final count equals the first, so each is correct.
  return written(sample).flatMap(booking =>
    (['time_out', 'sign_out'] as const).flatMap(phase => {
      const moment =
        phase === 'time_out' ? booking.incisionTime : (booking.closureTime as string | undefined);
      // Asked before minutesAfter, which would throw without a moment. An operation not yet closed
      // has no second count.
      if (!moment) return [];
      // Swabs are counted four minutes before the moment, needles three and instruments two.
      return types.map(([countType, count], index) =>
        partOf(booking, `count ${phase} ${countType}`, {
          phase,
          countType,
          initialCount: count,
          addedCount: 0,
          finalCount: count,
          isCorrect: true,
          recordedAt: minutesAfter(moment, -4 + index),
          recordedByName: booking.nursingStaff[0]?.name,
          createdAt: minutesAfter(moment, -4 + index),
        }),
      );
    }),
  );
}

/**
 * The last number is minutes after the start. Fentanyl stands here twice, so the name alone
 * doesn't identify an entry.
 */
const AGENTS: [drug: string, dose: string, route: string, after: number][] = [
  ['fentanyl', '100 micrograms', 'IV', 0],
  ['propofol', '120 mg', 'IV', 1],
  ['suxamethonium', '100 mg', 'IV', 2],
  ['isoflurane', '1.2 %', 'inhaled', 5],
  ['vecuronium', '6 mg', 'IV', 12],
  ['fentanyl', '50 micrograms', 'IV', 40],
];

export function theatreAnaesthesia(sample: Sample): object[] {
  return written(sample).map(booking => {
    const begun = Date.parse(String(booking.actualStartTime));
    // The end of the operation or the present, whichever is earlier. A cataract of 25 minutes
    // therefore doesn't get the fentanyl of minute 40, and a running operation lists only what has
    // been given so far.
    const now = Math.min(Date.now(), Date.parse(String(booking.actualEndTime ?? at(Date.now()))));
    // Hours and minutes in the time zone of the process, whereas the other times in these rows are
    // ISO strings in UTC.
    const clock = (time: number) =>
      new Date(time).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
    return partOf(booking, 'anaesthesia', {
      technique: 'general',
      asaGrade: 'II',
      notes: '',
      preOpAssessment: 'Mallampati 2, no loose teeth. Nothing eaten since midnight.',
      agents: AGENTS.filter(([, , , after]) => begun + after * MINUTE < now).map(
        ([drug, dose, route, after]) => ({ drug, dose, route, time: clock(begun + after * MINUTE) }),
      ),
    });
  });
}

/**
 * Only for completed operations, because the note is dated five minutes after the end and a
 * running one has none.
 */
export function theatreNotes(sample: Sample): object[] {
  return written(sample)
    .filter(({ status }) => status === 'completed')
    .map(booking => {
      const { procedureNameSnapshot, surgeonNameSnapshot, actualEndTime } = booking;
      // exec gives null where no side is named; the empty array then lets the default step in.
      // 'Hernia repair, left' gives 'left', 'Thyroidectomy' gives 'na'.
      const [, side = 'na'] = /\b(left|right)\b/.exec(procedureNameSnapshot) ?? [];
      return partOf(booking, 'operative note', {
        procedurePlanned: procedureNameSnapshot,
        procedurePerformed: procedureNameSnapshot,
        laterality: side,
        estimatedBloodLoss: 80,
        findings: 'As expected, no complication.',
        createdByName: surgeonNameSnapshot,
        createdAt: minutesAfter(actualEndTime, 5),
      });
    });
}
