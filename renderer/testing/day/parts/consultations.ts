/*
 * Sends emergencies and patients to a single department while a superadmin switches it off,
 * removes it or opens it again. Requests are answered and enrolments ended in between, so that an
 * answer or a new patient can meet a department that has just closed. The promises need little
 * from the deeds: they join requests, notifications, enrolments and patients from the server's
 * tables. Marks matter where each request has to be found once.
 */
import { departmentsService } from '#areas/departments/services/departmentsService';
import { departmentWorkspaceService as workspace } from '#areas/departments/services/departmentWorkspaceService';
import { consultationRequestsService } from '#areas/doctor/services/consultationRequestsService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

/**
 * The department is laid down under this fixed id in the morning, and the acts and promises all
 * mean this one.
 */
const SURGERY = '5b1f1a52-0000-4000-a100-000000000000';

/**
 * `clinicalNotes` holds the mark of whoever asked, and `consultantId` is whoever took the request
 * over.
 */
interface Request {
  _id: string;
  departmentId: string;
  status: string;
  consultantId?: string;
  clinicalNotes?: string;
}

interface Belonging {
  departmentId: string;
  patientId: string;
  status: string;
}

/**
 * A declined or accepted request no longer waits for the department, so closing it cannot leave
 * that one behind.
 */
const isWaiting = ({ departmentId, status }: Request) => departmentId === SURGERY && status === 'pending';

/**
 * Serves both answers. The request is chosen while pending, but after the pause somebody may have
 * answered it or closed the department. Accepting names the doctor as consultant, and the first
 * promise later looks for a notification to exactly that person. Declining uses the mark as the
 * reason too.
 */
async function answer({ pick, press, think, colleague }: Person, isAccepted: boolean) {
  const request = pick(
    (await consultationRequestsService.getByDepartment(SURGERY)).filter(each => each.status === 'pending'),
  );
  if (!request) return;
  await think();
  await press(isAccepted ? 'take over' : 'decline an opinion', consultantReport =>
    consultationRequestsService.respond(idOf(request), {
      acceptanceDecision: isAccepted,
      consultantReport,
      ...(isAccepted ? { consultantId: colleague('doctor').id } : { declineReason: consultantReport }),
    }),
  );
}

export default {
  morning: ({ facilityId }) => ({
    departments: [
      {
        _id: SURGERY,
        id: SURGERY,
        name: 'Surgery',
        code: 'SUR',
        facilityId,
        status: 'active',
        state: 'enabled',
        acceptsConsultations: true,
      },
    ],
  }),

  acts: {
    'asks for an emergency opinion': {
      by: 'doctor',
      often: 2,
      // Asks without looking whether the department is still open, so the request can arrive just
      // after it was switched off.
      async act({ pick, press, think }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        await think();
        await press('ask for an opinion', clinicalNotes =>
          consultationRequestsService.create({
            patientId: idOf(patient),
            departmentId: SURGERY,
            clinicalNotes,
            urgency: 'emergency',
            provisionalDiagnosis: 'Acute abdomen',
            objectOfConsultation: ['opinion'],
          }),
        );
      },
    },
    'gives an emergency to a surgeon': { by: 'superadmin', often: 2, act: person => answer(person, true) },
    'declines an opinion': { by: 'superadmin', act: person => answer(person, false) },
    'enrols somebody in surgery': {
      by: 'superadmin',
      // Like a request, an enrolment may reach a closed department. Its mark goes into the
      // officer's name, though no promise here looks for it.
      async act({ pick, press, think }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        await think();
        await press('enrol in surgery', referringOfficerName =>
          workspace.enrol(SURGERY, { patientId: idOf(patient), sourceType: 'walk_in', referringOfficerName }),
        );
      },
    },
    'discharges somebody from surgery': {
      by: 'superadmin',
      often: 2,
      // Chooses from whatever enrolments are listed, without a look at their status, so one that
      // has ended may be picked again if the list still shows it.
      async act({ pick, press }) {
        const enrolment = pick((await workspace.listEnrolments(SURGERY)).rows);
        if (!enrolment) return;
        await press('discharge from surgery', closeReason =>
          workspace.updateEnrolment(SURGERY, enrolment._id, { status: 'discharged', closeReason }),
        );
      },
    },
    'switches surgery off': {
      by: 'superadmin',
      often: 2,
      // There are two ways to the same end, the call made for it and a plain change of the status,
      // and patients must not be forgotten by either. The dice are thrown inside the write, so a
      // second call of it may take the other way.
      async act({ dice, press }) {
        await press('switch surgery off', reason =>
          dice.chance(0.5)
            ? departmentsService.deactivate(SURGERY, { reason })
            : departmentsService.update(SURGERY, { status: 'inactive' }),
        );
      },
    },
    'removes surgery': {
      by: 'superadmin',
      // `confirmName` repeats the name that the department got in the morning; if one is changed,
      // the other has to follow.
      act: ({ press }) =>
        press('remove surgery', () => departmentsService.hardDelete(SURGERY, { confirmName: 'Surgery' })),
    },
    'opens surgery again': {
      by: 'superadmin',
      act: ({ press }) => press('open again', reason => departmentsService.reactivate(SURGERY, { reason })),
    },
  },

  promises: {
    'somebody knows of each emergency, and whoever takes it over': {
      // Once accepted, a request needs a notification to its own consultant; one to somebody else
      // is not enough. In any other status, declined included, one notification to anybody will
      // do.
      async broken({ records }) {
        const told = await records<{ consultationId?: string; recipientUserId: string }>('notifications');
        return (await records<Request>('consultation-requests')).flatMap(({ _id, status, consultantId }) => {
          const knowing = told.filter(each => each.consultationId === _id);
          const isKnown =
            status === 'accepted'
              ? knowing.some(each => each.recipientUserId === consultantId)
              : knowing.length > 0;
          return isKnown ? [] : [`nobody knows of ${_id} (${status})`];
        });
      },
    },
    'nobody is left in a department that is switched off or gone': {
      async broken({ records }) {
        const [departments, enrolments, requests, patients] = await Promise.all([
          records<{ _id: string; status: string }>('departments'),
          records<Belonging>('department-enrolments'),
          records<Request>('consultation-requests'),
          records<{ _id: string; isDeceased?: boolean }>('patients'),
        ]);
        // A department that is gone gives undefined here, which is not "active", so removal is
        // checked like switching off. If it is open again by evening, there is nothing to check.
        if (departments.find(({ _id }) => _id === SURGERY)?.status === 'active') return [];
        // Enrolments of the dead are excused. A patient who is not found counts as alive, so that
        // the enrolment is still reported.
        const isAlive = (id: string) => !patients.find(({ _id }) => _id === id)?.isDeceased;
        return [
          ...enrolments
            .filter(
              each => each.departmentId === SURGERY && each.status === 'active' && isAlive(each.patientId),
            )
            .map(({ patientId }) => `${patientId} is forgotten`),
          ...requests.filter(isWaiting).map(({ _id }) => `request ${_id} is forgotten`),
        ];
      },
    },
    'each emergency is asked for once': {
      // Goes over requests in any status, because an answered one was still asked for.
      async broken({ records, deeds, once }) {
        const asked = await records<Request>('consultation-requests');
        return once(
          deeds('ask for an opinion'),
          asked.map(({ clinicalNotes }) => clinicalNotes),
        );
      },
    },
  },
} satisfies DayPart;
