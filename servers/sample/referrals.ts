/*
 * Makes the sample's referrals and what follows from them: appointments and a history of events.
 * Short story tuples, recent stays and a list of outside cases become full rows, with patients and
 * doctors picked from the sample. referrals() joins them and keeps the result for one sample, so
 * patients, staff and stays have to be in place before its first call. referralEvents works back
 * from a row's status to the steps before it. referredAppointments builds its referrals anew and
 * meets the kept ones through ids made from the same keys.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Appointment } from './appointments';
import type { Encounter } from './encounters';
import { harbour, hilltop } from './facilities';
import { outsidePlaces } from './network';
import { type Patient, patientsFor, yearsOf } from './patients';
import { departmentNamed, departments } from './places';
import { INCOMING, MEDICINE, OBSTETRICS, type Story } from './referralStories';
import { doctorsOf, type StaffMember } from './staff';

const HOUR = 3_600_000;

export interface SampleReferral {
  _id: string;
  patientId: string;
  referralNumber: string;
  status: string;
  priority: string;
  pathway?: string;
  channel?: string;
  referredFromFacility: string;
  /**
   * Left unset for outside places, which are known by name alone, so code that needs a facility id
   * has to test for it.
   */
  referredToFacility?: string;
  referringClinician: { id?: string; name?: string };
  assigneeName?: string;
  /**
   * Missing while a referral waits for approval to share; referralEvents and sharingRequests both
   * go by that gap.
   */
  sentAt?: string;
  createdAt: string;
  reasonForReferral: string;
  [more: string]: unknown;
}

const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();

/**
 * The cast hides gaps: the compiler does not complain when a caller forgets a required field such
 * as createdAt. The _id is made from the key, so keys have to be unique among referrals; the
 * callers see to that with a prefix such as 'stay' or 'outside'.
 */
const row = (key: string, fields: Partial<SampleReferral>): SampleReferral => {
  const _id = sampleId('referral', key);
  return { _id, id: _id, ...fields } as SampleReferral;
};

/**
 * Keeps the order of the stored patients, on which outside relies when it takes its share by
 * position.
 */
const adultsOf = (sample: Sample, facilityId: string) =>
  sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === facilityId && !each.isDeceased && yearsOf(each) > 16);

/** As the letter names them; empty where nobody has asked. */
const allergiesOf = (patient: Patient | undefined) => patient?.allergies.join(', ') ?? '';

/** What was sent after a stay here: it stands in these patients' records. */
function afterStays(sample: Sample): SampleReferral[] {
  // The same dice serve the filter over all of harbour's stays first, and status and priority
  // afterwards. An extra draw in the filter therefore changes what is picked later.
  const dice = sample.dice('referrals');
  const stays = sample.rows<Encounter>('ehr/encounters').filter(each => each.startedAt > sample.time(-400));
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return stays
    .filter(stay => stay.facilityId === harbour._id && dice.chance(0.12))
    .slice(0, 18)
    .map((stay, index) => {
      const status = dice.pick(['received', 'accepted', 'completed', 'closed']);
      // Sets neither requestedScope nor an assignee, so sharingRequests passes these rows over and
      // referralEvents uses its default name for the receiver.
      return row(`stay ${stay._id}`, {
        referralNumber: `REF-${String(700 + index)}`,
        patientId: stay.patientId,
        encounterId: stay._id,
        referredFromFacility: harbour._id,
        referredFromFacilityName: harbour.name,
        fromDepartmentName: stay.department,
        referredToFacility: hilltop._id,
        referredToFacilityName: hilltop.name,
        referringClinician: { id: stay.doctorId, name: stay.doctorName },
        reasonShort: `Follow-up of ${stay.diagnosis.toLowerCase()}`,
        reasonForReferral: `Please see for follow-up of ${stay.diagnosis.toLowerCase()} near the patient's home.`,
        allergies: allergiesOf(patients.get(stay.patientId)),
        diagnosis: stay.diagnosis,
        priority: dice.pick(['routine', 'routine', 'urgent']),
        status,
        referralDate: stay.startedAt,
        sentAt: stay.startedAt,
        createdAt: stay.startedAt,
      });
    });
}

/** From the large hospital to the small one, near the patients' homes. */
const OUTGOING: Story[] = [
  ['sent', 'routine', 'Wound dressing twice a week', 20, undefined, 'Outpatients'],
  ['info_requested', 'urgent', 'Blood pressure control after a stroke', 50, undefined, MEDICINE],
  ['scheduled', 'routine', 'Insulin training', 90, undefined, MEDICINE],
  ['in_care', 'routine', 'Rehabilitation after hip fracture', 210, undefined, MEDICINE],
  ['completed', 'routine', 'Treatment of tuberculosis close to home', 900, undefined, MEDICINE],
  ['pending_share_approval', 'routine', 'Dialysis closer to the family', 3, undefined, MEDICINE],
  ['cancelled', 'routine', 'Follow-up of asthma', 400, undefined, 'Outpatients'],
];

/**
 * Both ends are harbour, so told marks these as internal, writes Outpatients as the sending
 * department and asks for no sharing of records.
 */
const INTERNAL: Story[] = [
  ['sent', 'emergency', 'Chest pain while waiting for the dentist', 0.3, undefined, 'Emergency'],
  ['sent', 'urgent', 'Breast lump, please see this week', 6, undefined, 'Surgery'],
  ['received', 'routine', 'Blurred vision in diabetes', 27, undefined, 'Eye Clinic'],
  ['accepted', 'routine', 'Tooth abscess before heart surgery', 33, undefined, 'Dental'],
  ['info_requested', 'routine', 'Weight loss, no cause found', 48, undefined, MEDICINE],
  ['scheduled', 'routine', 'Screening of the eyes', 70, undefined, 'Eye Clinic'],
  ['in_care', 'urgent', 'Diabetic foot', 75, undefined, 'Surgery'],
  ['advice_given', 'routine', 'May she take her tablets while pregnant?', 90, undefined, OBSTETRICS],
  ['completed', 'routine', 'Fitness for anaesthesia', 130, undefined, MEDICINE],
  ['declined', 'routine', 'Removal of a tattoo', 180, undefined, 'Surgery'],
];

/**
 * place is an index into outsidePlaces(), so reordering that list would send these patients
 * elsewhere. The order of the rows counts too, as overseasCases pairs the overseas ones with
 * ABROAD one by one.
 */
const OUTSIDE: [place: number, status: string, reason: string, hours: number][] = [
  [3, 'sent', 'Knee replacement', 140],
  [3, 'sent', 'Magnetic resonance imaging of the spine', 24 * 40],
  [4, 'completed', 'Laser treatment of the retina', 24 * 30],
  [0, 'sent', 'Replacement of the mitral valve', 24 * 9],
  [1, 'sent', 'Radiotherapy of the cervix', 24 * 48],
  [2, 'sent', 'Kidney transplant from a brother', 24 * 2],
];

/**
 * In these states told names an owner at the receiving end. For others, such as 'received' or
 * 'declined', there is none and the events fall back to a fixed name.
 */
const ANSWERED = [
  'accepted',
  'scheduled',
  'arrived',
  'in_care',
  'no_show',
  'completed',
  'closed',
  'delegated',
];

/** That day, or the Monday after it. */
const workingDay = (sample: Sample, day: number): number =>
  [day, day + 1, day + 2].find(each => new Date(`${sample.day(each)}T12:00:00`).getDay() % 6 > 0)!;

/**
 * Turns stories into referrals, matching patients to stories by index. Number, id and appointment
 * day hang on that index, so a story inserted in the middle changes those behind it. The hernia
 * repair in INCOMING has index 5: it becomes REF-405 and is scheduled for day 2 + 5 = 7 at 16:30,
 * or for the Monday after if that day falls on a weekend.
 */
function told(
  sample: Sample,
  stories: readonly Story[],
  {
    from,
    to,
    first,
    key,
    skip = 0,
  }: Record<'from' | 'to', typeof harbour> & { first: number; key: string; skip?: number },
): SampleReferral[] {
  const patients = patientsFor(stories, sample.rows<Patient>('ehr/patients'), {
    facilityId: from._id,
    skip,
  });
  // Compares the objects themselves, so a copy of harbour would not count as the same place.
  const isInternal = from === to;
  const [senders, receivers] = [doctorsOf(sample, from._id), doctorsOf(sample, to._id)];
  return stories.flatMap(([status, priority, reason, hours, tag, department = MEDICINE], index) => {
    const patient = patients[index];
    // The doctors take turns. Without any, the remainder is NaN, the lookup gives undefined and
    // the story is skipped below.
    const sender = senders[index % senders.length];
    // The empty array makes flatMap leave this story out, while the index of the ones behind it
    // stays as it was.
    if (!patient || !sender) return [];
    const sentAt = ago(hours);
    // A referral that waits for approval keeps sentAt empty and, between facilities, asks for the
    // full record instead of the episode.
    const isSent = status !== 'pending_share_approval';
    const target = departmentNamed(department, to._id);
    // A doctor of the target department if there is one, else the first of that facility;
    // undefined if the facility has no doctors.
    const owner: StaffMember | undefined = ANSWERED.includes(status)
      ? (receivers.find(each => each.department === target.name) ?? receivers[0])
      : undefined;
    return row(`${key} ${index}`, {
      referralNumber: `REF-${String(first + index)}`,
      patientId: patient._id,
      tag,
      priority,
      status,
      pathway: isInternal ? 'internal' : undefined,
      referredFromFacility: from._id,
      referredFromFacilityName: from.name,
      fromDepartmentName: isInternal ? 'Outpatients' : MEDICINE,
      referredToFacility: to._id,
      referredToFacilityName: to.name,
      referredToDepartmentId: target._id,
      toDepartmentName: target.name,
      referringClinician: { id: sender.userId, name: sender.name },
      referrerRole: 'doctor',
      assignedToUserId: owner?.userId,
      assigneeName: owner?.name,
      reasonShort: reason,
      reasonForReferral: `${reason}. Treated here so far with what we have; please take over.`,
      allergies: allergiesOf(patient),
      requestedScope: isInternal ? undefined : { preset: isSent ? 'episode' : 'full', liveUpdates: true },
      scheduledAt:
        status === 'scheduled' ? sample.time(workingDay(sample, 2 + (index % 10)), 16, 30) : undefined,
      adviceText:
        status === 'advice_given' ? 'Yes, the dose stays the same. Check the pressure weekly.' : undefined,
      adviceGivenAt: status === 'advice_given' ? ago(hours / 2) : undefined,
      referralDate: sentAt,
      sentAt: isSent ? sentAt : undefined,
      createdAt: sentAt,
    });
  });
}

function outside(sample: Sample): SampleReferral[] {
  // Begins at the 61st adult, so a sample with 60 or fewer at harbour gets no outside referrals.
  const patients = adultsOf(sample, harbour._id).slice(60);
  const doctors = doctorsOf(sample, harbour._id);
  return OUTSIDE.flatMap(([place, status, reason, hours], index) => {
    const [patient, doctor] = [patients[index], doctors[index % doctors.length]];
    // The ! holds as long as outsidePlaces() has an entry for the highest place used in OUTSIDE,
    // which is 4.
    const target = outsidePlaces()[place]!;
    if (!patient || !doctor) return [];
    // referredToFacility stays unset here, and the snapshot keeps the name instead. The external
    // channel is what counterReferrals and referralEvents go by.
    return row(`outside ${index}`, {
      referralNumber: `REF-${String(900 + index)}`,
      patientId: patient._id,
      priority: index % 2 ? 'urgent' : 'routine',
      status,
      channel: 'external',
      pathway: target.isOverseas ? 'overseas' : undefined,
      referredFromFacility: harbour._id,
      referredFromFacilityName: harbour.name,
      fromDepartmentName: MEDICINE,
      referredToFacilityName: target.name,
      externalFacilitySnapshot: { name: target.name },
      destinationCountry: target.countryCode,
      referringClinician: { id: doctor.userId, name: doctor.name },
      referrerRole: 'doctor',
      reasonShort: reason,
      reasonForReferral: `${reason}, which nobody here can do.`,
      allergies: allergiesOf(patient),
      requestedScope: { preset: 'recent' },
      referralDate: ago(hours),
      sentAt: ago(hours),
      createdAt: ago(hours),
    });
  });
}

/** A busy inbox, to see that the list stays quick. */
function many(sample: Sample): SampleReferral[] {
  if (sample.size !== 'large') return [];
  // Status and department both go by index % 5, so rows of one status share one department, while
  // priority turns by 3 and varies among them. The ages lie half an hour apart, from 6 hours to 6
  // + 1399 / 2 = 705.5 hours.
  const stories = Array.from(
    { length: 1_400 },
    (_, index): Story => [
      ['sent', 'received', 'accepted', 'scheduled', 'completed'][index % 5]!,
      ['routine', 'routine', 'urgent'][index % 3]!,
      `Review of case ${index + 1}`,
      6 + index / 2,
      undefined,
      departments[index % 5]!.name,
    ],
  );
  return told(sample, stories, { from: hilltop, to: harbour, first: 3000, key: 'many', skip: 20 });
}

/**
 * Numbers start at 400, 500 and 600, with 700 for stays and 900 for outside places, so each list
 * here can hold 100 stories before it runs into the next range. The two lists sent from harbour
 * give patientsFor different skip values.
 */
const betweenPlaces = (sample: Sample) => [
  ...told(sample, INCOMING, { from: hilltop, to: harbour, first: 400, key: 'incoming' }),
  ...told(sample, OUTGOING, { from: harbour, to: hilltop, first: 500, key: 'outgoing', skip: 30 }),
  ...told(sample, INTERNAL, { from: harbour, to: harbour, first: 600, key: 'internal', skip: 45 }),
];

/** Who was given an appointment stands in the list of the desk. */
export function referredAppointments(sample: Sample): Appointment[] {
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Goes to betweenPlaces and not to referrals(), so scheduled rows from many get no appointment.
  // At most three remain, one from each list.
  return betweenPlaces(sample).flatMap(referral => {
    const patient = patients.get(referral.patientId);
    const facilityId = referral.referredToFacility;
    if (!patient || !facilityId || referral.status !== 'scheduled') return [];
    // told fills scheduledAt just for the status tested above, so there is a moment to read here.
    // A start at 16:30 gives an end at 17:00.
    const startTime = String(referral.scheduledAt);
    const _id = sampleId('appointment', referral._id);
    return {
      _id,
      id: _id,
      referralId: referral._id,
      patientId: patient._id,
      patientName: patient.fullName,
      veltoId: patient.veltoId,
      providerId: String(referral.assignedToUserId),
      doctorId: referral.assignedToUserId,
      doctorName: referral.assigneeName ?? '',
      departmentId: String(referral.referredToDepartmentId),
      department: String(referral.toDepartmentName),
      clinic: referral.referredToFacilityName,
      scheduledDate: startTime,
      startTime,
      endTime: new Date(Date.parse(startTime) + HOUR / 2).toISOString(),
      durationMinutes: 30,
      type: 'consultation',
      bookingType: 'timed',
      mode: 'in_person',
      status: 'scheduled',
      isWalkIn: false,
      isProvisional: false,
      reasonForVisit: referral.reasonShort,
      facilityId,
      createdAt: referral.createdAt,
    };
  });
}

/**
 * Holds one sample at a time. ago reads the clock, so building the rows twice would give slightly
 * different times; with one kept set, events and sharing rows agree with their referral.
 */
let made: { sample: Sample; rows: SampleReferral[] } | undefined;

export function referrals(sample: Sample): SampleReferral[] {
  // Compares by identity and hands out the kept array itself, so callers must not change it.
  if (made?.sample === sample) return made.rows;
  // Leaves before anything is kept, so a call made too early does not fix an empty list for this
  // sample.
  if (sample.rows('ehr/patients').length === 0) return [];
  // The order counts: referralTransfers takes the first emergency between facilities as still on
  // its way, and it has to be the fresh one from INCOMING.
  const rows = [...afterStays(sample), ...betweenPlaces(sample), ...outside(sample), ...many(sample)];
  made = { sample, rows };
  return rows;
}

/** The steps that led to where a referral stands. */
const STEPS: Record<string, string[]> = {
  received: ['acknowledge'],
  delegated: ['acknowledge', 'assign'],
  info_requested: ['acknowledge', 'request_info'],
  accepted: ['acknowledge', 'accept'],
  scheduled: ['acknowledge', 'accept', 'schedule'],
  arrived: ['acknowledge', 'accept', 'arrive'],
  in_care: ['acknowledge', 'accept', 'arrive', 'start_care'],
  no_show: ['acknowledge', 'accept', 'schedule', 'no_show'],
  completed: ['acknowledge', 'accept', 'arrive', 'start_care', 'complete'],
  closed: ['acknowledge', 'accept', 'arrive', 'start_care', 'complete', 'close'],
  declined: ['acknowledge', 'decline'],
  advice_given: ['acknowledge', 'give_advice'],
  cancelled: ['cancel'],
};
/**
 * 'created' has no entry and therefore leads to 'sent', or to 'pending_share_approval' where
 * sentAt is missing.
 */
const LEADS_TO: Record<string, string> = {
  acknowledge: 'received',
  assign: 'delegated',
  request_info: 'info_requested',
  accept: 'accepted',
  schedule: 'scheduled',
  arrive: 'arrived',
  start_care: 'in_care',
  no_show: 'no_show',
  complete: 'completed',
  close: 'closed',
  decline: 'declined',
  give_advice: 'advice_given',
  cancel: 'cancelled',
};
/**
 * These actions carry the name and facility of the referring side. Others carry the receiving
 * side, unless the referral is external.
 */
const BY_THE_SENDER = ['created', 'close', 'cancel'];
const QUESTION = 'Which medicines have been tried, and for how long?';

export function referralEvents(sample: Sample): object[] {
  return referrals(sample)
    .filter(each => !String(each.referralNumber).startsWith('REF-3'))
    .flatMap(referral => {
      const began = Date.parse(referral.createdAt);
      const isOutside = referral.channel === 'external';
      // External referrals do not go through STEPS: a completed one gets a recorded outcome, the
      // rest their creation alone. A status that STEPS does not list, such as 'sent', also leaves
      // just the creation.
      const steps = isOutside
        ? referral.status === 'completed'
          ? ['record_outcome']
          : []
        : (STEPS[referral.status] ?? []);
      return ['created', ...steps].map((action, index, all) => {
        const bySender = isOutside || BY_THE_SENDER.includes(action);
        // Spreads the actions evenly from creation towards now; the extra 1 keeps the last one in
        // the past. A referral 90 hours old with advice given has three actions, so the third
        // falls 90 * 2 / 4 = 45 hours after the start, which agrees with the ago(hours / 2) that
        // told writes as adviceGivenAt.
        const at = began + ((Date.now() - began) * index) / (all.length + 1);
        const _id = sampleId('referral event', `${referral._id} ${index}`);
        return {
          _id,
          id: _id,
          referralId: referral._id,
          action,
          toStatus:
            action === 'created' && !referral.sentAt
              ? 'pending_share_approval'
              : (LEADS_TO[action] ?? 'sent'),
          actorName: bySender ? referral.referringClinician.name : (referral.assigneeName ?? 'Daniel Okuk'),
          facilityName: bySender ? referral.referredFromFacilityName : referral.referredToFacilityName,
          metadata: {
            ...(action === 'request_info' && { question: QUESTION }),
            ...(action === 'schedule' && { scheduledAt: referral.scheduledAt }),
            ...(action === 'record_outcome' && { outcomeCode: 'treated', outcomeSource: 'reply_slip' }),
          },
          createdAt: new Date(at).toISOString(),
        };
      });
    });
}
