import { storageService } from '#core/files/storageService';
import { apiClient } from '#core/http/apiClient';
import type { DecidedOn, Facts } from '#core/http/decisions';
import { expectList, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import {
  type AssignableDoctor,
  type AutopsyReport,
  assignableDoctorOf,
  autopsyReportOf,
  type PostmortemCase,
  type PostmortemStats,
  postmortemOf,
  statsOf,
} from './postmortem';

export type { AutopsyReport, PostmortemCase, PostmortemStats } from './postmortem';

const ROOT = '/registry/postmortems';
const collection = 'postmortems';
const at = (id: string) => path`/registry/postmortems/${id}`;

/** A case as the screen showed it to whoever takes the next step. */
export type ShownCase = Pick<PostmortemCase, '_id' | 'status'> &
  Partial<Pick<PostmortemCase, 'completedAt' | 'assignedDoctorId' | 'assignedDoctorName' | 'priority'>>;

/** Findings that were submitted anew since are other findings. */
const asShown = ({ _id, status, completedAt }: ShownCase, facts: Facts = {}): DecidedOn => ({
  read: at(_id),
  facts: {
    state: [status, 'status'],
    ...(completedAt && { 'findings submitted': [completedAt, 'completedAt'] as const }),
    ...facts,
  },
});

/** Others act on each of these steps at once, so none of them waits on a device. */
async function step(
  method: 'post' | 'patch',
  shown: ShownCase,
  name: string,
  body: Fields = {},
  facts?: Facts,
): Promise<PostmortemCase> {
  const answer = await apiClient[method](`${at(shown._id)}/${name}`, body, {
    collection,
    itemId: shown._id,
    operation: 'update',
    noOffline: true,
    decidedOn: asShown(shown, facts),
  });
  return postmortemOf.written(answer);
}

export interface NewPostmortem {
  deathRecordId: string;
  priority: string;
  assignedDoctorId?: string;
  reason?: string;
}

/** Autopsies, from the order to the numbered report. Answers of steps are the case as it is then. */
export const postmortemService = {
  getAll: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<Page<PostmortemCase>> =>
    postmortemOf.page(await readAsSent(ROOT, query, signal)),
  /** With what this device has saved of the examination and not sent yet. */
  getById: async (id: string, signal?: AbortSignal): Promise<PostmortemCase> =>
    postmortemOf.one(await apiClient.get(at(id), undefined, { collection, signal })),
  getStats: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<PostmortemStats> =>
    statsOf(
      expectRecord(
        await apiClient.get(
          `${ROOT}/stats`,
          { ...getFacilityScope(), ...query },
          { noOffline: true, _noMerge: true, signal },
        ),
      ),
    ),
  getAssignableDoctors: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<AssignableDoctor[]> =>
    expectList(
      await apiClient.get(
        `${ROOT}/assignable-doctors${queryOf({ ...getFacilityScope(), ...query })}`,
        undefined,
        { noOffline: true, _noMerge: true, signal },
      ),
      'doctors',
    ).map(assignableDoctorOf),

  create: async (order: NewPostmortem): Promise<PostmortemCase> =>
    postmortemOf.written(await apiClient.post(ROOT, order, { collection, noOffline: true })),
  assign: (shown: ShownCase, assignedDoctorId: string) =>
    step(
      'patch',
      shown,
      'assign',
      { assignedDoctorId },
      {
        doctor: [shown.assignedDoctorId, 'assignedDoctorId', 'assignedDoctor'],
      },
    ),
  updatePriority: (shown: ShownCase, body: { priority: string; note?: string }) =>
    step('patch', shown, 'priority', body, { priority: [shown.priority, 'priority'] }),
  review: (shown: ShownCase, body: { adminNotes?: string; attachToPatientProfile: boolean }) =>
    step('patch', shown, 'review', body),
  applyToDeathRecord: (shown: ShownCase) => step('post', shown, 'apply-to-death-record'),
  finalize: (shown: ShownCase) => step('post', shown, 'finalize'),
  cancel: (shown: ShownCase, reason: string) => step('post', shown, 'cancel', { reason }),
  returnToDoctor: (shown: ShownCase, reason: string) => step('post', shown, 'return', { reason }),
  submit: (shown: ShownCase, doctorSignature: string) => step('post', shown, 'submit', { doctorSignature }),

  /** Gives the report a new number; a former one is void from then on. */
  generateReport: async (id: string): Promise<AutopsyReport> =>
    autopsyReportOf.one(
      await apiClient.post(
        `${at(id)}/report`,
        {},
        {
          collection,
          itemId: id,
          operation: 'update',
          noOffline: true,
        },
      ),
    ),
  getReport: async (id: string, signal?: AbortSignal): Promise<AutopsyReport> =>
    autopsyReportOf.one(await apiClient.get(`${at(id)}/report`, undefined, { _noMerge: true, signal })),

  /** The parts that the doctor has changed, each whole. May wait for the connection. */
  saveExamination: (id: string, parts: Fields, decidedOn?: DecidedOn): Promise<unknown> =>
    apiClient.patch(`${at(id)}/examination`, parts, { collection, itemId: id, decidedOn }),
  uploadImage: (id: string, file: Blob): Promise<Fields> => storageService.uploadPostmortemImage(file, id),
};
