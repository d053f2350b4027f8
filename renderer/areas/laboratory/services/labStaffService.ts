import { expectList, type Fields, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import type { LabQuery } from './labScope';

/** What a server tells of a new account or password. */
interface Issued {
  temporaryPassword: string;
  staff: Fields;
  _id: string;
  id: string;
}

/** An account of somebody who works in the laboratory. */
export interface LabStaffMember extends Fields {
  id?: string;
  _id?: string;
  name?: string;
  firstName?: string;
  lastName?: string;
  username?: string;
  email?: string;
  role?: string;
  departmentId?: string;
  departmentName?: string;
  phoneNumber?: string;
  avatarUrl?: string;
  isActive?: boolean;
  mustChangePassword?: boolean;
}

const STAFF = '/staff';
const ofMember = (itemId: string) => ({ collection: 'lab-staff', itemId });
const NOW = { noOffline: true };

/** The people of a laboratory. */
export const labStaffService = {
  list: async (query?: LabQuery, signal?: AbortSignal): Promise<LabStaffMember[]> =>
    expectList<LabStaffMember>(await lisClient.get(STAFF, query, { signal }), 'staff'),
  listByLaboratory: async (laboratoryId: string, query?: LabQuery): Promise<LabStaffMember[]> =>
    expectList<LabStaffMember>(
      await lisClient.get(`${STAFF}/by-laboratory`, { laboratoryId, ...query }),
      'staff',
    ),
  getAssignableRoles: async (signal?: AbortSignal): Promise<unknown[]> =>
    expectList<unknown>(await lisClient.get(`${STAFF}/assignable-roles`, undefined, { signal }), 'roles'),
  // The password that comes back is shown once, so these never wait on the device.
  invite: async (member: Fields) =>
    writtenRecord<Issued>(
      await lisClient.post(`${STAFF}/invite`, member, { collection: 'lab-staff', ...NOW }),
    ),
  resetPassword: async (id: string) =>
    writtenRecord<Issued>(
      await lisClient.post(
        path`/staff/${id}/reset-password`,
        {},
        { ...ofMember(id), operation: 'update', ...NOW },
      ),
    ),
  update: (id: string, changes: Fields): Promise<unknown> => lisClient.patch(path`/staff/${id}`, changes),
  deactivate: (id: string): Promise<unknown> =>
    lisClient.patch(
      path`/staff/${id}/deactivate`,
      {},
      { ...ofMember(id), localOnlyFields: { isActive: false } },
    ),
  reactivate: (id: string): Promise<unknown> =>
    lisClient.patch(
      path`/staff/${id}/reactivate`,
      {},
      { ...ofMember(id), localOnlyFields: { isActive: true } },
    ),
  uploadAvatar: (id: string, file: File): Promise<unknown> => {
    const body = new FormData();
    body.set('file', file);
    return lisClient.request(path`/staff/${id}/avatar`, { method: 'POST', body });
  },
};
