import { getUserDisplayName } from '#core/display/names';
import { expectList, type Fields, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { lisClient } from '#core/lab/lisClient';
import type { LabQuery } from './labScope';

/** What a server tells of a new account or password. */
interface Issued {
  temporaryPassword: string;
  staff: Fields;
  _id: string;
  id: string;
}

const username = text('username');

/** An account of somebody who works in the laboratory, and under which names servers send it. */
export const labStaffMemberOf = recordReader('staff', {
  /** What people are called by: "Linda Vele", else how they sign in. */
  name: person => {
    const { firstName, lastName, name } = person;
    return getUserDisplayName({ firstName, lastName, name }) || username(person);
  },
  firstName: text('firstName'),
  lastName: text('lastName'),
  username,
  email: text('email'),
  /** In the server's own words: "PATHOLOGIST". */
  role: text('role'),
  departmentId: reference('departmentId', 'department._id', 'department.id'),
  departmentName: text('departmentName', 'department.name'),
  phoneNumber: text('phoneNumber', 'phone'),
  avatarUrl: text('avatarUrl'),
  isActive: ({ isActive }) => isActive !== false,
  mustChangePassword: flag('mustChangePassword'),
});
export type LabStaffMember = RecordBy<typeof labStaffMemberOf>;

const STAFF = '/staff';
const ofMember = (itemId: string) => ({ collection: 'lab-staff', itemId });
const NOW = { noOffline: true };

/** The people of a laboratory. */
export const labStaffService = {
  list: async (query?: LabQuery, signal?: AbortSignal): Promise<LabStaffMember[]> =>
    expectList(await lisClient.get(STAFF, query, { signal }), 'staff').map(labStaffMemberOf),
  listByLaboratory: async (laboratoryId: string, query?: LabQuery): Promise<LabStaffMember[]> =>
    expectList(await lisClient.get(`${STAFF}/by-laboratory`, { laboratoryId, ...query }), 'staff').map(
      labStaffMemberOf,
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
