import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';

/** The departments of the signed-in person's laboratory. */
export const lisDepartmentsService = {
  getAll: (query: Fields = {}) => lisClient.get('/departments', { isActive: true, ...query }),
  create: (department: Fields) => lisClient.post('/departments', department),
  getById: (id: string) => lisClient.get(path`/departments/${id}`),
  update: (id: string, changes: Fields) => lisClient.patch(path`/departments/${id}`, changes),
  delete: (id: string) => lisClient.delete(path`/departments/${id}`),
};
