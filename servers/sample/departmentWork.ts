/*
 * Fills the departments of harbour with patients and with the work done on them. Enrolments come
 * first, drawn from the patients and from those who have an active encounter in the department.
 * Follow-ups, risk factors, treatment plans and activity then read the stored enrolments back and
 * use the active ones, and contacts read the stored follow-ups in turn, so the tables have to be
 * filled in that order. Settings, members and the requests for access and staff are mostly fixed
 * lists that need no enrolment.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { RecordedFactor } from '../shared/riskFactors';
import { artTreatments, withArtAppointments } from './clinicsHiv';
import { stiReviews } from './clinicsSti';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { isNewborn, type Patient, withinLife, yearsOf } from './patients';
import { type Department, departmentNamed, departments } from './places';
import type { StaffMember } from './staff';

const everybody = () => true;
/**
 * Sixteen and over, while child ends below fifteen: someone of fifteen is neither, and reaches the
 * departments for adults or children only through an active encounter there.
 */
const adult = (each: Patient) => yearsOf(each) >= 16;
const child = (each: Patient) => yearsOf(each) < 15;
/** Few of those who come to other clinics live with HIV. */
const livingWithHiv = (each: Patient) => adult(each) && Number(each.mrn.slice(-1)) < 3;
/**
 * From sixteen up to and including fifty-nine.
 */
const woman = (each: Patient) => each.gender === 'female' && yearsOf(each) >= 16 && yearsOf(each) < 60;

/** How many patients each department has, and who they may be. */
const PATIENTS: Readonly<Record<string, [count: number, isMeant: (patient: Patient) => boolean]>> = {
  OPD: [150, everybody],
  ED: [90, everybody],
  MED: [190, adult],
  SUR: [90, adult],
  PAED: [60, child],
  OBG: [60, woman],
  ICU: [20, adult],
  DENT: [70, everybody],
  EYE: [50, everybody],
  ONC: [30, adult],
  ENT: [40, everybody],
  PSY: [40, adult],
  STI: [40, adult],
  ART: [50, livingWithHiv],
  NEO: [8, isNewborn],
  GYN: [30, woman],
  LEP: [4, adult],
};
/** A large hospital has so many times as many. */
const IN_LARGE = 6;

/**
 * The departments of other facilities get no work here.
 */
const hospitalDepartments = () => departments.filter(each => each.facilityId === harbour._id);
const personNamed = (username: string) => sampleId('ehr user', username);

/**
 * Says where a patient came from. An inpatient stay settles it without the dice; otherwise one of
 * eight entries is drawn, of which walk_in is there twice and so comes up about a quarter of the
 * time. Only a department or an outside facility brings further names with it.
 */
function sourceOf(dice: Dice, stay?: Encounter): Partial<StoredEnrolment> {
  if (stay?.type === 'IPD')
    return { sourceType: 'internal_department', sourceRecordType: 'inpatient_admission' };
  const sourceType = dice.pick([
    ...['walk_in', 'walk_in', 'self', 'internal_department', 'external_facility'],
    ...['outreach', 'screening_programme', 'emergency'],
  ]);
  if (sourceType === 'internal_department')
    return { sourceType, sourceDepartmentName: 'Emergency', referringOfficerName: 'Dr Ruth Abel' };
  if (sourceType === 'external_facility')
    return { sourceType, sourceFacilityName: 'Hilltop District Hospital', sourceRecordType: 'referral' };
  return { sourceType };
}

/**
 * Completed stands twice, so that it is drawn about twice as often as the others.
 */
const ENDED = ['discharged', 'completed', 'completed', 'transferred', 'lost_to_follow_up'];

/**
 * Chooses who is enrolled in a department, together with the active encounter there if one exists.
 * The result never holds more than the wanted number, and a patient stands in it only once.
 */
function patientsOf(department: Department, sample: Sample, dice: Dice): [Patient, Encounter?][] {
  // A code that is not in the table gets a count of 0, and with it no patients, not even those
  // present.
  const [count, isMeant] = PATIENTS[department.code] ?? [0, everybody];
  // With two active encounters of one patient in the same department, the later row wins.
  const here = new Map(
    sample
      .rows<Encounter>('ehr/encounters')
      .filter(each => each.status === 'active' && each.departmentId === department._id)
      .map(each => [each.patientId, each]),
  );
  const patients = sample.rows<Patient>('ehr/patients').filter(each => each.facilityId === harbour._id);
  // Whoever is there now belongs to the department, so isMeant is not asked of them. It decides
  // only about those who fill the rest.
  const present = patients.filter(each => here.has(each._id));
  const others = patients.filter(each => !here.has(each._id) && isMeant(each));
  // Where the others begin, so that departments with the same rule do not all start with the same
  // people. The inner maximum keeps the range valid when there are no others.
  const first = dice.int(0, Math.max(0, others.length - 1));
  const wanted = count * (sample.size === 'large' ? IN_LARGE : 1);
  // The others go round from first: of ten with first = 7 the order is 7, 8, 9, 0 to 6. Those
  // present stand in front, so the cut takes them last.
  return [...present, ...others.slice(first), ...others.slice(0, first)]
    .slice(0, wanted)
    .map(patient => [patient, here.get(patient._id)]);
}

/**
 * Writes the enrolments department by department, with dice of their own for each code. Ids and
 * registration numbers come from the place in the list, so a change in the choice of patients
 * moves them to other people.
 */
export function enrolments(sample: Sample): StoredEnrolment[] {
  const staff = sample.rows<StaffMember>('ehr/staff');
  return hospitalDepartments().flatMap(department => {
    const dice = sample.dice(`enrolments ${department.code}`);
    // Only doctors, nurses and physicians of the department can be the assigned officer. If there
    // are none, the enrolments stay without one.
    const officers = staff.filter(
      each => each.departmentId === department._id && /doctor|nurse|physician/i.test(each.role),
    );
    const patients = patientsOf(department, sample, dice);
    // Asked for as many treatments as there are patients, since patient and treatment are matched
    // by index. Other departments get an empty list, and so an undefined treatment below.
    const treatments = department.name === 'ART Clinic' ? artTreatments(sample, patients.length) : [];
    return patients.map(([patient, stay], index) => {
      const _id = sampleId('enrolment', `${department.code} ${index}`);
      // Whoever has been treated for years came to the clinic before that, and not with the visit of today.
      const treatment = treatments[index];
      // Days back from today, as a negative number. Under treatment it is at least ten days before
      // the first of its months: with 24 months, -30 * 24 - 10 = -730 or earlier.
      const enrolled = Math.min(-dice.int(1, 700), treatment ? -30 * treatment.months - 10 : -1);
      // For a patient who is here now the enrolment begins with the stay, unless there is a
      // treatment, which is older.
      const arrived = treatment ? undefined : stay?.startedAt;
      // Whoever has an active stay cannot have left. Of the rest about one in ten has.
      const isActive = Boolean(stay) || dice.chance(0.9);
      const officer = officers.length > 0 && dice.chance(0.75) ? dice.pick(officers) : undefined;
      const within = (time: string) => withinLife(patient, time);
      const enrolledAt = arrived ?? within(sample.time(enrolled, 9, dice.int(0, 59)));
      // Without a stay the last visit lies between the day of enrolment and yesterday. Should it
      // fall on the day of enrolment itself, ten o'clock still comes after an enrolment at nine.
      const lastSeenAt = stay?.startedAt ?? within(sample.time(-dice.int(1, -enrolled), 10, dice.int(0, 59)));
      // May fall before the last visit. That is why the later of the two is taken for closedAt
      // below.
      const closedAt = isActive ? '' : within(sample.time(-dice.int(1, 90), 15));
      return {
        _id,
        id: _id,
        departmentId: department._id,
        patientId: patient._id,
        deptRegNo: `${department.code}-${String(index + 1).padStart(4, '0')}`,
        status: isActive ? 'active' : dice.pick(ENDED),
        enrolledAt,
        lastSeenAt,
        // Nobody is seen in a department that they have left.
        closedAt: isActive ? undefined : [closedAt, lastSeenAt].sort()[1],
        assignedOfficerId: officer?.userId,
        tags: dice.chance(0.12) ? [dice.pick(['outreach', 'school programme', 'needs a translator'])] : [],
        facilityId: harbour._id,
        createdAt: within(sample.time(enrolled, 9)),
        ...sourceOf(dice, stay),
      } as StoredEnrolment;
    });
  });
}

/**
 * Reads the stored table, so the enrolments must be in it before the functions that build on this
 * one run.
 */
const active = (sample: Sample) =>
  sample.rows<StoredEnrolment>('ehr/department-enrolments').filter(each => each.status === 'active');

const NOTES = ['', '', 'Bring the glucose diary', 'Fasting, please', 'With her mother', 'Look at the wound'];

/** Some are late, some are due today, and nobody has planned anything for a third of the patients. */
export function followUps(sample: Sample): object[] {
  const planned = active(sample).flatMap((enrolment, index) => {
    // Of its own: more patients of one department change nobody's visits in another.
    const dice = sample.dice(`follow-ups ${enrolment._id}`);
    // One number decides when the next visit is due: below 0.09 it is late, up to 0.15 it is
    // today, up to 0.62 within 90 days, and from there on there is none.
    const chance = dice.next();
    // Null means nothing planned, and 0 means today. So the checks below compare with null and do
    // not ask whether due is falsy.
    const due = chance < 0.09 ? -dice.int(1, 45) : chance < 0.15 ? 0 : chance < 0.62 ? dice.int(1, 90) : null;
    // The index is that of the active enrolment. Name tells the two possible rows of one enrolment
    // apart, since both would otherwise get the same id.
    const add = (name: string, day: number, status: string) => ({
      _id: sampleId('follow-up', `${index} ${name}`),
      enrolmentId: enrolment._id,
      departmentId: enrolment.departmentId,
      dueAt: sample.time(day, 9),
      type: dice.pick(['visit', 'visit', 'call', 'result_review', 'home_visit']),
      notes: dice.pick(NOTES),
      status,
    });
    // Nobody was forgotten: who missed a visit is expected again.
    const past = () => (dice.chance(0.5) || due === null ? 'done' : 'missed');
    // An earlier visit exists for about 40 in 100, between 3 and 200 days back. It is missed only
    // if a next one is planned.
    const before = dice.chance(0.4) ? [add('before', -dice.int(3, 200), past())] : [];
    return due === null ? before : [...before, add('next', due, 'due')];
  });
  // The ART appointments are worked out from the planned rows, and the STI reviews are added
  // behind them.
  return [...withArtAppointments(sample, planned), ...stiReviews(sample)];
}

/** Of those who did not come, half were called. */
export function contacts(sample: Sample): object[] {
  const dice = sample.dice('contacts');
  // The beginning of today. A visit due today is not yet late, even if its hour has passed, and
  // gets no contact.
  const midnight = sample.time(0);
  // The dice are thrown only for rows that passed the tests before them, so the half is taken of
  // the late ones alone. The call itself is put on yesterday.
  return sample
    .rows<{ _id: string; enrolmentId: string; dueAt: string; status: string }>('ehr/enrolment-follow-ups')
    .filter(each => each.status === 'due' && each.dueAt < midnight && dice.chance(0.5))
    .map(each => ({
      _id: sampleId('contact', each._id),
      enrolmentId: each.enrolmentId,
      contactedAt: sample.time(-1, dice.int(8, 15), dice.int(0, 59)),
      channel: dice.pick(['call', 'call', 'sms', 'home_visit']),
      outcome: dice.pick(['no_answer', 'no_answer', 'wrong_number', 'message_left', 'not_home']),
      notes: dice.chance(0.3) ? 'A neighbour says she is back after New Year' : '',
      contactedByEmail: 'nurse@velto.example',
    }));
}

export function riskFactors(sample: Sample): (RecordedFactor & { _id: string })[] {
  const dice = sample.dice('risk factors');
  // The ids of the patients of sixteen and over, because an enrolment holds only the patientId and
  // no age.
  const grown = new Set(
    sample
      .rows<Patient>('ehr/patients')
      .filter(adult)
      .map(({ _id }) => _id),
  );
  return active(sample).flatMap(({ _id: enrolmentId, enrolledAt, patientId }) => {
    // Drawn before the test of age, so that an enrolment uses this draw whether its patient is
    // grown up or not.
    const chance = dice.next();
    // The factors are those of adults.
    if (chance > 0.7 || !grown.has(patientId)) return [];
    // One factor is chosen by the same number: 0.01 gives suicidal, 0.05 pressure, 0.2 smoking and
    // 0.5 alone. Only the last draws its value, so it may also be recorded as false.
    const worst: [string, unknown] =
      chance < 0.015
        ? ['suicidal', true]
        : chance < 0.1
          ? ['pressure', true]
          : chance < 0.3
            ? ['smoking', true]
            : ['alone', dice.chance(0.5)];
    // Those with one of the first three factors also get falls with the value 0, so the number
    // 0.05 leads to two rows and 0.5 to one.
    const more: [string, unknown][] = chance < 0.3 ? [['falls', 0]] : [];
    // The id is made of enrolment and factor, which holds because a factor occurs at most once for
    // an enrolment.
    return [worst, ...more].map(([factorCode, value]) => ({
      _id: sampleId('risk factor', `${enrolmentId} ${factorCode}`),
      enrolmentId,
      factorCode,
      value,
      recordedAt: enrolledAt,
    }));
  });
}

const TREATMENTS = [
  ['Start of a new blood pressure medicine', 'drug_regimen'],
  ['Scaling and polishing', 'procedure'],
  ['Ultrasound of the abdomen', 'investigation'],
  ['Physiotherapy twice a week', 'therapy'],
  ['Repair of a hernia', 'surgery'],
] as const;

export function treatmentPlans(sample: Sample): object[] {
  // About 15 in 100 of the active enrolments get a plan, and none gets two, since the id is made
  // from the enrolment alone. The filter throws its dice for the whole list before the first plan
  // is written.
  const dice = sample.dice('treatment plans');
  return active(sample)
    .filter(() => dice.chance(0.15))
    .map(({ _id: enrolmentId, departmentId }) => {
      const [item, itemType] = dice.pick(TREATMENTS);
      return {
        _id: sampleId('treatment plan', enrolmentId),
        enrolmentId,
        departmentId,
        item,
        itemType,
        status: dice.pick(['recommended', 'recommended', 'scheduled', 'in_progress', 'completed']),
        targetDate: dice.chance(0.6) ? sample.day(dice.int(-5, 60)) : undefined,
        notes: '',
        createdAt: sample.time(-dice.int(2, 40), 11),
      };
    });
}

const WORKDAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];

/** Clinics have hours; wards and the emergency department are always open. */
export const departmentSettings = (): object[] =>
  hospitalDepartments()
    .filter(each => each.careSetting === 'Outpatient')
    .map(({ _id }) => ({ _id, hours: { start: '08:00', end: '16:00', days: WORKDAYS } }));

/** Who runs a department beside its head, and who was let in from another one. */
export function members(sample: Sample): object[] {
  // Taken by role from the staff, since there is no fixed username for this one. If nobody has
  // that role, the row for Surgery at the end is left out.
  const surgeon = sample.rows<StaffMember>('ehr/staff').find(each => /department admin/i.test(each.role));
  // Builds one membership. What is given in more is spread last and replaces the defaults, such as
  // suspended for active. The id is made of department name and user, so the same pair must not be
  // listed twice.
  const member = (department: string, userId: string, more: object = {}) => ({
    _id: sampleId('department member', `${department} ${userId}`),
    departmentId: departmentNamed(department)._id,
    userId,
    memberRole: 'member',
    status: 'active',
    facilityId: harbour._id,
    ...more,
  });
  // Shared by the rows below that make somebody the primary administrator of a department.
  const admin = { memberRole: 'department_admin', isPrimaryAdmin: true };
  return [
    member('Outpatients', personNamed('doctor'), { preset: 'doctor' }),
    member('Outpatients', personNamed('nurse'), { preset: 'nurse', expiresAt: sample.time(40, 16) }),
    member('Sexual Health Clinic', personNamed('doctor'), { preset: 'doctor' }),
    member('Emergency', personNamed('doctor'), { preset: 'doctor' }),
    member('ART Clinic', personNamed('doctor'), { preset: 'doctor' }),
    member('Dental', personNamed('department'), admin),
    member('Eye Clinic', personNamed('department'), admin),
    // The clinics of specialties share one administrator.
    ...[
      ...['Cancer Clinic', 'Mental Health', 'Obstetrics & Gynaecology', 'Paediatrics', "Women's Clinic"],
      ...['Ear, Nose & Throat', 'ART Clinic', 'Sexual Health Clinic', 'Emergency'],
      ...['Intensive Care', 'Newborn Unit'],
    ].map(clinic => member(clinic, personNamed('department'), admin)),
    member('Internal Medicine', personNamed('headnurse'), admin),
    member('Internal Medicine', personNamed('radiographer'), { preset: 'viewer', status: 'suspended' }),
    ...(surgeon ? [member('Surgery', surgeon.userId, admin)] : []),
  ];
}

export function accessRequests(sample: Sample): object[] {
  // Department, username, reason, day counted from today, and a status. Where the status is left
  // out, the destructuring below sets it to pending.
  const wishes: [string, string, string, number, string?][] = [
    ['Internal Medicine', 'frontdesk', 'I book the diabetes clinic on Tuesdays', -2],
    ['Internal Medicine', 'pharmacist', 'Medicines of patients who go home', -12],
    ['Outpatients', 'radiographer', 'Pictures for the fracture clinic', -1],
    // Nobody has answered for three weeks.
    ['Surgery', 'frontdesk', 'I book the wound clinic', -21],
    ['Sexual Health Clinic', 'frontdesk', 'I would like to help there', -6, 'rejected'],
  ];
  return wishes.map(([department, username, reason, day, status = 'pending']) => ({
    _id: sampleId('access request', `${department} ${username}`),
    departmentId: departmentNamed(department)._id,
    userId: personNamed(username),
    reason,
    status,
    facilityId: harbour._id,
    createdAt: sample.time(day, 14, 20),
  }));
}

/**
 * Three fixed requests that differ in shape: the first names a person and a role, the second only
 * a role because no one is chosen yet, and the third a person to be removed, without a role.
 */
export function staffRequests(sample: Sample): object[] {
  return [
    {
      _id: sampleId('staff request', 1),
      departmentId: departmentNamed('Internal Medicine')._id,
      type: 'add',
      status: 'pending',
      targetUserId: personNamed('headnurse'),
      role: 'Department Admin',
      requestedBy: personNamed('doctor'),
      reason: 'I am on leave in February',
      facilityId: harbour._id,
      createdAt: sample.time(-1, 16, 5),
    },
    {
      _id: sampleId('staff request', 2),
      departmentId: departmentNamed('Surgery')._id,
      type: 'add',
      status: 'pending',
      role: 'Nurse',
      requestedBy: personNamed('department'),
      reason: 'Two nurses are on leave until the end of the month',
      facilityId: harbour._id,
      createdAt: sample.time(-2, 9, 40),
    },
    {
      _id: sampleId('staff request', 3),
      departmentId: departmentNamed('Outpatients')._id,
      type: 'removal',
      status: 'completed',
      targetUserId: personNamed('radiographer'),
      requestedBy: personNamed('department'),
      reason: 'Works in Radiology only',
      facilityId: harbour._id,
      createdAt: sample.time(-4, 11, 15),
    },
  ];
}

const DONE: [action: string, resource: string, tab: string][] = [
  ['view', 'Enrolment', 'registration'],
  ['view', 'Enrolment', 'followup'],
  ['update', 'Follow-up', 'followup'],
  ['create', 'Contact', 'followup'],
  ['view', 'Enrolment', 'treatment'],
  ['update', 'Risk factors', 'risk'],
];

/** Who did what with whose record in the last two weeks. */
export function departmentActivity(sample: Sample): object[] {
  const dice = sample.dice('department activity');
  const staff = sample.rows<StaffMember>('ehr/staff');
  // Read once and then divided by department, together with the staff.
  const all = active(sample);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return hospitalDepartments().flatMap(({ _id: departmentId, code }) => {
    const people = staff.filter(each => each.departmentId === departmentId);
    const own = all.filter(each => each.departmentId === departmentId);
    // A row needs somebody who acted and an enrolment acted upon, so a department lacking either
    // has no activity.
    if (people.length === 0 || own.length === 0) return [];
    // Sixty rows, five to a day: index 0 to 4 fall on yesterday, and index 59 is floor(59 / 5) + 1
    // = 12 days back. Today has none.
    return Array.from({ length: 60 }, (_, index) => {
      const [action, resource, tab] = dice.pick(DONE);
      // Patient and enrolment of a row come from this one draw, so they belong together. The
      // patient must be among the stored ones, because the time of the row is fitted to that
      // record.
      const enrolment = dice.pick(own);
      return {
        _id: sampleId('department activity', `${code} ${index}`),
        departmentId,
        action,
        resource,
        tab,
        module: 'department',
        userId: dice.pick(people).userId,
        patientId: enrolment.patientId,
        enrolmentId: enrolment._id,
        ipAddress: `10.20.4.${dice.int(10, 90)}`,
        createdAt: withinLife(
          patients.get(enrolment.patientId)!,
          sample.time(-Math.floor(index / 5) - 1, dice.int(7, 17), dice.int(0, 59)),
        ),
      };
    });
  });
}
