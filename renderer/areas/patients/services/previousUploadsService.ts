import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { expectList, listOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { knownIdOf, readOfPatient } from './patientReads';

/** A document about a patient that did not come from a form of this system. */
export interface PreviousUpload {
  id: string;
  fileName: string;
  caption?: string | null;
  category?: string;
  /** One of `PREVIOUS_UPLOAD_SOURCES`; staff when absent. */
  source?: string;
  sourcePage?: number | null;
  uploadedBy?: string;
  uploadedByName?: string;
  uploadedByRole?: string;
  uploadedAt?: string;
  /** When the paper or picture was made: a calendar date at the start of the text. */
  takenAt?: string | null;
  fileSize?: number;
  kind?: string;
  mimeType?: string;
  /** Where the file is stored. */
  key?: string;
  /** Among the files of several patients: whose it is. */
  patientId?: string;
  /** The signed-in person may edit and remove it. */
  canChange?: boolean;
}

/** Somebody who may edit a shared file, or could be given that right. */
export interface UploadAssignment {
  userId: string;
  name?: string;
  roles?: string[];
}

export type UploadChanges = Partial<Pick<PreviousUpload, 'category' | 'caption'>>;

const collection = 'previousUploads';
const online = { noOffline: true };
const UPLOAD_MS = 120_000;

const filesOf = (patientId: string) => path`/patients/${patientId}/previous-uploads`;
const fileOf = (patientId: string, uploadId: string) => `${filesOf(patientId)}${path`/${uploadId}`}`;
const sharesOf = (patientId: string, uploadId: string) => `${fileOf(patientId, uploadId)}/assignments`;
const change = (itemId: string) => ({ collection, itemId, ...online });

/** Documents that people brought along. Only the server keeps them: nothing here waits in the queue. */
export const previousUploadsService = {
  async list(
    patientId: string,
    filters: Record<string, string | undefined> = {},
    signal?: AbortSignal,
  ): Promise<PreviousUpload[]> {
    const query = Object.fromEntries(Object.entries(filters).filter(([, value]) => value));
    return expectList<PreviousUpload>(await readOfPatient(patientId, filesOf, { query, signal }));
  },
  async upload(
    patientId: string,
    file: File,
    { category, caption = '' }: { category: string; caption?: string },
  ): Promise<PreviousUpload | undefined> {
    const body = new FormData();
    body.append('file', file);
    body.append('category', category);
    if (caption.trim()) body.append('caption', caption.trim());
    const address = filesOf(await knownIdOf(patientId));
    const answer = await apiClient.request(address, { method: 'POST', body, timeoutMs: UPLOAD_MS });
    emitDataChanged(collection, 'create');
    return recordOf<PreviousUpload>(answer);
  },
  async update(patientId: string, uploadId: string, changes: UploadChanges) {
    const answer = await apiClient.patch(fileOf(patientId, uploadId), changes, change(uploadId));
    return recordOf<PreviousUpload>(answer);
  },
  remove: (patientId: string, uploadId: string, reason: string): Promise<unknown> =>
    apiClient.delete(fileOf(patientId, uploadId), change(uploadId), { reason }),

  async assignableStaff(patientId: string, uploadId: string, signal?: AbortSignal) {
    const address = `${fileOf(patientId, uploadId)}/assignable-staff`;
    return expectList<UploadAssignment>(await apiClient.get(address, undefined, { ...online, signal }));
  },
  async assignments(patientId: string, uploadId: string, signal?: AbortSignal) {
    const address = sharesOf(patientId, uploadId);
    return expectList<UploadAssignment>(await apiClient.get(address, undefined, { ...online, signal }));
  },
  async assign(patientId: string, uploadId: string, userIds: readonly string[]) {
    const options = { ...change(uploadId), operation: 'update' as const };
    return listOf<UploadAssignment>(
      await apiClient.post(sharesOf(patientId, uploadId), { userIds }, options),
    );
  },
  revoke: (patientId: string, uploadId: string, userId: string): Promise<unknown> =>
    apiClient.delete(`${sharesOf(patientId, uploadId)}${path`/${userId}`}`, { collection, ...online }),
  /** The files of all patients that somebody shared with the signed-in person. */
  async myAssignments(signal?: AbortSignal): Promise<PreviousUpload[]> {
    const answer = await apiClient.get('/previous-uploads/my-assignments', undefined, { ...online, signal });
    return expectList<PreviousUpload>(answer);
  },
};
