/*
 * Plays a day in one clinic, where a doctor and a nurse enrol patients, log calls, decide on
 * visits and close or reopen enrolments. The morning supplies four enrolments with overdue visits,
 * so there are people to look for from the start. Acts read the clinic's lists afresh, pick from
 * them, wait and then write, which lets two people work on the same enrolment. The promises
 * compare the stored records, and in one case the workspace's own list of defaulters, with what
 * should hold after such collisions.
 */
import { departmentWorkspaceService as workspace } from '#areas/departments/services/departmentWorkspaceService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

/**
 * Links the seeded department, its member, enrolments and visits to the acts, which pass this id
 * to the workspace in each call.
 */
const CLINIC = '5b1f1a52-0000-4000-a000-000000000000';

interface Enrolment {
  _id: string;
  departmentId: string;
  patientId: string;
  status: string;
}

interface FollowUp {
  enrolmentId: string;
  dueAt: string;
  status: string;
}

/** Enrolled long ago, expected three weeks ago, and nobody has heard of them since. */
const MISSING = [0, 1, 2, 3].map(at => ({
  enrolment: `5b1f1a52-0000-4000-a001-00000000000${at}`,
  patientId: `5b1f1a52-0000-4000-a000-00000000000${at}`,
}));
/**
 * Negative days lie in the past: -21 is three weeks ago. Counts days of 24 hours from the present
 * moment and returns UTC text, so two results can be compared as strings.
 */
const daysFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

async function enrol({ pick, press, think }: Person) {
  // Does not leave out those already enrolled, so a second enrolment of the same patient is tried
  // as well.
  const patient = pick((await patientService.getAll({ limit: 100 })).rows);
  if (!patient) return;
  await think();
  await press(
    'enrol',
    referringOfficerName =>
      workspace.enrol(CLINIC, { patientId: idOf(patient), sourceType: 'walk_in', referringOfficerName }),
    { patient: idOf(patient) },
  );
}

async function call({ pick, press, think }: Person) {
  const enrolment = pick((await workspace.listEnrolments(CLINIC)).rows);
  if (!enrolment) return;
  await think();
  // The mark is stored as the notes of the contact, which is the text the last promise looks for.
  await press('call', notes =>
    workspace.createContactLog(CLINIC, enrolment._id, { channel: 'call', outcome: 'no_answer', notes }),
  );
}

/** One of those enrolled here, with a visit that waits for a decision. */
async function decide({ pick, press, think }: Person, status: 'done' | 'missed') {
  const enrolment = pick((await workspace.listEnrolments(CLINIC)).rows);
  // Without an enrolment the service is not asked, and the empty list leads to the return below.
  const visits = enrolment ? await workspace.listFollowUps(CLINIC, enrolment._id) : [];
  // Looks at the status and not at the date, so a visit that is expected only next week can be
  // decided on too.
  const visit = pick(visits.filter(each => each.status === 'due'));
  if (!enrolment || !visit) return;
  await think();
  // The status serves as the name of the deed as well as the new value. The mark is not used, so
  // these deeds cannot be traced by a text in the records.
  await press(status, () => workspace.updateFollowUp(CLINIC, enrolment._id, visit._id, status));
}

export default {
  // Needs a doctor and a headnurse among the people. Enrolment comes 90 days and the visit 21 days
  // before now, so each visit starts overdue. Register numbers count from one: index 0 becomes
  // DIA-0001.
  morning: ({ facilityId, people }) => ({
    departments: [
      {
        _id: CLINIC,
        id: CLINIC,
        name: 'Diabetes Clinic',
        code: 'DIA',
        facilityId,
        status: 'active',
        state: 'enabled',
        specialtyModule: 'general',
        headOfDepartmentId: people.doctor!.user.id,
      },
    ],
    'department-members': [
      {
        _id: 'clinic nurse',
        departmentId: CLINIC,
        userId: people.headnurse!.user.id,
        facilityId,
        memberRole: 'member',
        preset: 'nurse',
        status: 'active',
      },
    ],
    'department-enrolments': MISSING.map(({ enrolment: _id, patientId }, at) => ({
      _id,
      patientId,
      departmentId: CLINIC,
      facilityId,
      deptRegNo: `DIA-000${at + 1}`,
      status: 'active',
      sourceType: 'walk_in',
      tags: [],
      enrolledAt: daysFromNow(-90),
    })),
    'enrolment-follow-ups': MISSING.map(({ enrolment }) => ({
      _id: `visit ${enrolment}`,
      enrolmentId: enrolment,
      departmentId: CLINIC,
      dueAt: daysFromNow(-21),
      type: 'visit',
      status: 'due',
    })),
  }),

  acts: {
    'enrols somebody in the clinic': { by: 'doctor', often: 2, act: enrol },
    'enrols somebody at the clinic’s desk': { by: 'headnurse', often: 2, act: enrol },
    'calls somebody who did not come': { by: 'headnurse', act: call },
    'writes down who came': { by: 'headnurse', act: person => decide(person, 'done') },
    'writes down who did not come': { by: 'headnurse', often: 2, act: person => decide(person, 'missed') },
    'expects somebody again': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const enrolment = pick((await workspace.listEnrolments(CLINIC)).rows);
        if (!enrolment) return;
        await think();
        await press('expect', notes =>
          workspace.createFollowUp(CLINIC, enrolment._id, { dueAt: daysFromNow(7), type: 'visit', notes }),
        );
      },
    },
    'takes back the end of an enrolment': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const enrolment = pick((await workspace.listEnrolments(CLINIC, { status: 'completed' })).rows);
        if (!enrolment) return;
        await think();
        // The patient may have been enrolled anew since the end. Reopening would then make a
        // second active enrolment, which the first promise reports.
        await press('reopen', () => workspace.updateEnrolment(CLINIC, enrolment._id, { status: 'active' }));
      },
    },
    'ends an enrolment': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const enrolment = pick((await workspace.listEnrolments(CLINIC)).rows);
        if (!enrolment) return;
        await think();
        await press('end', closeReason =>
          workspace.updateEnrolment(CLINIC, enrolment._id, { status: 'completed', closeReason }),
        );
      },
    },
  },

  promises: {
    'nobody is enrolled twice in one clinic': {
      async broken({ records }) {
        const running = (await records<Enrolment>('department-enrolments')).filter(
          ({ status }) => status === 'active',
        );
        // Patient and clinic together form the key, so being active in two clinics is fine. Three
        // active enrolments in one clinic give two sentences, one for each after the first.
        const ids = running.map(({ patientId, departmentId }) => `${patientId} in ${departmentId}`);
        return ids.filter((id, at) => ids.indexOf(id) < at).map(id => `${id} is enrolled several times`);
      },
    },
    'whoever did not come is looked for until they are seen, expected again or given up': {
      on: 'doctor',
      async broken({ records }) {
        const [visits, { patients }, { rows }] = await Promise.all([
          records<FollowUp>('enrolment-follow-ups'),
          workspace.defaulters(CLINIC),
          workspace.listEnrolments(CLINIC, { limit: 500 }),
        ]);
        const now = new Date().toISOString();
        // Judges the seeded enrolments alone, and of those only the ones still in the workspace's
        // list; one that has dropped out of it needs no search.
        return MISSING.filter(({ enrolment }) => rows.some(({ _id }) => _id === enrolment)).flatMap(
          ({ enrolment }) => {
            const own = visits.filter(({ enrolmentId }) => enrolmentId === enrolment);
            // One visit that is done or still to come is enough, or else a place among the
            // defaulters. A seeded visit that stays due is 21 days late, so it must be on that
            // list. If it was marked missed, has no successor and is not listed, the sentence ends
            // in "is forgotten: missed".
            const isSafe =
              own.some(({ status, dueAt }) => status === 'done' || (status === 'due' && dueAt > now)) ||
              patients.some(({ enrolmentId }) => enrolmentId === enrolment);
            return isSafe ? [] : [`${enrolment} is forgotten: ${own.map(({ status }) => status)}`];
          },
        );
      },
    },
    'each call stands in the log once': {
      async broken({ records, deeds, once }) {
        const logged = await records<{ notes?: string }>('enrolment-contacts');
        return once(
          deeds('call'),
          logged.map(({ notes }) => notes),
        );
      },
    },
  },
} satisfies DayPart;
