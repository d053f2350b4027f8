import { expectRecord, isRecord, listOf } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { readDepartment, writeDepartment } from '../departmentCalls';
import { attentionOf } from '../enrolment';

const tabs = ({ tabs: given }: Record<string, unknown>) =>
  (isRecord(given) ? given : {}) as Readonly<Partial<Record<string, string>>>;

/** What the signed-in person may do in a department, and why. */
const departmentAccessOf = recordReader('access', {
  name: text('name'),
  state: code('state'),
  source: code('source'),
  headOfDepartment: text('headOfDepartment.name'),
  /** By part of the record; one that is missing is `none`. */
  tabs,
  export: flag('export'),
  canManageMembers: flag('canManageMembers'),
  canAppointAdmins: flag('canAppointAdmins'),
  facilityName: text('facilityName'),
  specialtyModule: code('specialtyModule'),
});
export type DepartmentAccess = RecordBy<typeof departmentAccessOf>;

const myDepartment = recordReader('department', {
  name: text('name'),
  state: code('state'),
  stateReason: text('stateReason'),
  specialtyModule: code('specialtyModule'),
  access: record => departmentAccessOf(isRecord(record.access) ? record.access : {}),
  /** Set while a request of theirs for it waits. */
  pendingRequestId: text('pendingRequestId'),
});
export type MyDepartment = RecordBy<typeof myDepartment>;

/** How many there are; what the server leaves out is not zero. */
const summaryOf = recordReader('summary', {
  activePatients: number('activePatients'),
  newThisPeriod: number('newThisPeriod'),
  followUpsDueToday: number('followUpsDueToday'),
  followUpsOverdue: number('followUpsOverdue'),
  highRisk: number('highRisk'),
  criticalRisk: number('criticalRisk'),
  treatmentsPending: number('treatmentsPending'),
  /** Whose treatments those are. */
  patientsInTreatment: number('patientsInTreatment'),
});
export type DepartmentSummary = RecordBy<typeof summaryOf>;

const activity = recordReader('activity', {
  type: code('type'),
  label: text('label'),
  timestamp: text('timestamp'),
  patientName: text('patient.name'),
  patientId: text('patient.id'),
  mrn: text('patient.mrn'),
  actor: text('actor'),
  details: text('details'),
});
export type DepartmentActivityItem = RecordBy<typeof activity>;

export const accessCalls = {
  /** Where the person works, and the other departments that they may ask for. */
  myDepartments: async (signal?: AbortSignal) => {
    const answer = expectRecord(await readDepartment('mine', [], undefined, signal));
    return {
      departments: listOf(answer.departments).filter(isRecord).map(myDepartment),
      requestable: listOf(answer.requestable).filter(isRecord).map(myDepartment),
    };
  },
  myAccess: async (departmentId: string, signal?: AbortSignal): Promise<DepartmentAccess> =>
    departmentAccessOf.one(await readDepartment('access', [departmentId], undefined, signal)),
  requestAccess: (departmentId: string, reason: string) =>
    writeDepartment('requestAccess', [departmentId], { reason }),
  summary: async (departmentId: string, days?: number, signal?: AbortSignal): Promise<DepartmentSummary> =>
    summaryOf.one(await readDepartment('summary', [departmentId], { days }, signal)),
  /** Who needs attention now, and what happened last. */
  overview: async (departmentId: string, signal?: AbortSignal) => {
    const answer = expectRecord(await readDepartment('overview', [departmentId], undefined, signal));
    return {
      attention: listOf(answer.attention).filter(isRecord).map(attentionOf),
      activity: listOf(answer.activity).filter(isRecord).map(activity),
    };
  },
  /** Whose required forms are missing, in the period that the server looked at. */
  missingForms: async (departmentId: string, signal?: AbortSignal) => {
    const answer = expectRecord(await readDepartment('missingForms', [departmentId], undefined, signal));
    return { ...missingFormsOf(answer), patients: listOf(answer.patients).filter(isRecord) };
  },
};

const missingFormsOf = recordReader('report', {
  enrolments: number('enrolments'),
  withMissing: number('withMissing'),
  from: text('from'),
  to: text('to'),
  /** Closing an enrolment waits for them. */
  enforced: flag('enforced'),
  /** Only the first 500 were looked at. */
  capped: flag('capped'),
});
