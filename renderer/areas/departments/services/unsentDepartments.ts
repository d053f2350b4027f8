import { emitDataChanged } from '#core/events/dataChanged';
import { ApiError, statusOf } from '#core/http/ApiError';
import { waitingWrites } from '#core/http/waitingWrites';
import type { Fields } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';
import {
  correctRefusedWrite,
  dismissRefusedWrites,
  getRefusedWrites,
  retryRefusedWrites,
} from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import { departmentsService } from './departmentsService';

/** What waits for a department that was made on this device, its creation first. */
const writesOf = async (id: string) => (await waitingWrites()).byRecord.get(id) ?? [];

/**
 * Sends a department that its server refused once more, with what its author has put right. True once the server has it,
 * false while it waits for the connection.
 */
export async function sendDepartmentAgain(id: string, changes: Fields = {}): Promise<boolean> {
  const [creation] = await writesOf(id);
  if (creation?.refused) {
    // What was emptied is left out of a new department.
    const fields = Object.fromEntries(
      Object.entries(changes).map(([name, value]) => [name, value ?? undefined]),
    );
    const isCorrected = Object.keys(fields).length > 0;
    await retryRefusedWrites([
      isCorrected ? await correctRefusedWrite({ id: creation.key }, fields) : creation.key,
    ]);
  }
  await processSyncQueue({ force: true });
  const [still] = await writesOf(id);
  const refusal = still?.refused && getRefusedWrites().find(write => write.id === still.key);
  if (refusal) throw new ApiError(refusal.message, { status: refusal.status ?? undefined });
  return (await getServerIdForLocalId(id)) !== null;
}

/** Changes a department; false while that waits for the connection. */
export async function changeDepartment(id: string, changes: Fields): Promise<boolean> {
  const [creation] = await writesOf(id);
  if (creation?.kind === 'new' && creation.refused) return sendDepartmentAgain(id, changes);
  await departmentsService.update(id, changes);
  return true;
}

/** Takes back a department that was made on this device. True where the server had it by then, and was told. */
export async function takeBackDepartment(id: string): Promise<boolean> {
  const serverId = await getServerIdForLocalId(id);
  if (!serverId) {
    await dismissRefusedWrites((await writesOf(id)).map(({ key }) => key));
    emitDataChanged('departments', 'delete');
    return false;
  }
  await departmentsService.delete(serverId).catch(error => {
    // Somebody else was faster.
    if (statusOf(error) !== 404) throw error;
  });
  return true;
}
