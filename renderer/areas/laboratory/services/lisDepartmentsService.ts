/*
 * Reads and writes departments through lisClient. Lists and single records pass through expectList
 * or expectRecord before a caller gets them, and a created one through writtenRecord, while update
 * and delete hand back the client's answer as it comes.
 */
import { expectList, expectRecord, type Fields, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import type { LabQuery } from './labScope';

/**
 * Each named field is optional, so callers must cope with a department that lacks a name or either
 * identifier.
 */
export interface LisDepartment extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  code?: string;
  description?: string;
  isActive?: boolean;
}

/** The departments of the signed-in person's laboratory. */
export const lisDepartmentsService = {
  /** Those at work, unless the query says otherwise. */
  getAll: async (query: LabQuery = {}, signal?: AbortSignal): Promise<LisDepartment[]> =>
    expectList<LisDepartment>(
      await lisClient.get('/departments', { isActive: true, ...query }, { signal }),
      'departments',
    ),
  create: async (department: Fields) =>
    writtenRecord<LisDepartment>(await lisClient.post('/departments', department), 'department'),
  getById: async (id: string) =>
    expectRecord<LisDepartment>(await lisClient.get(path`/departments/${id}`), 'department'),
  update: (id: string, changes: Fields): Promise<unknown> =>
    lisClient.patch(path`/departments/${id}`, changes),
  delete: (id: string): Promise<unknown> => lisClient.delete(path`/departments/${id}`),
};
