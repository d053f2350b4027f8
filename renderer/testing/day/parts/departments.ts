import { departmentWorkspaceService as workspace } from '#areas/departments/services/departmentWorkspaceService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

const CLINIC = '5b1f1a52-0000-4000-a000-000000000000';

interface Enrolment {
  _id: string;
  patientId: string;
  status: string;
}

async function enrol({ pick, press, think }: Person) {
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
  await press('call', notes =>
    workspace.createContactLog(CLINIC, enrolment._id, { channel: 'call', outcome: 'no_answer', notes }),
  );
}

export default {
  morning: ({ facilityId, people }) => ({
    departments: [
      {
        ...{ _id: CLINIC, id: CLINIC, name: 'Diabetes Clinic', code: 'DIA', facilityId },
        ...{ status: 'active', state: 'enabled', specialtyModule: 'general' },
        headOfDepartmentId: people.doctor!.user.id,
      },
    ],
    'department-members': [
      {
        ...{ _id: 'clinic nurse', departmentId: CLINIC, userId: people.headnurse!.user.id, facilityId },
        ...{ memberRole: 'member', preset: 'nurse', status: 'active' },
      },
    ],
  }),

  acts: {
    'enrols somebody in the clinic': { by: 'doctor', often: 2, act: enrol },
    'enrols somebody at the clinic’s desk': { by: 'headnurse', often: 2, act: enrol },
    'calls somebody who did not come': { by: 'headnurse', act: call },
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
        const ids = running.map(({ patientId }) => patientId);
        return ids.filter((id, at) => ids.indexOf(id) < at).map(id => `${id} is enrolled several times`);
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
