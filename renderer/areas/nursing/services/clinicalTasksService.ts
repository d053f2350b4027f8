import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

/** One piece of clinical work with somebody to do it. No field is certain. */
export interface ClinicalTask extends Fields {
  _id?: string;
  id?: string;
  title?: string;
  type?: string;
  priority?: string;
  status?: string;
  patientId?: string;
  department?: string;
  appointmentId?: string;
  assigneeName?: string;
  dueAt?: string;
  dueDate?: string;
}

/** The tasks that all clinical dashboards share. */
export const clinicalTasksService = {
  getAll: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/clinical-tasks', query, signal),
  create: (task: Fields): Promise<unknown> =>
    apiClient.post('/clinical-tasks', task, { collection: 'clinical-tasks' }),
};
