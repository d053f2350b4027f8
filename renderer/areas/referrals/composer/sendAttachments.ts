import { fileToSend, sendOrKeep } from '#core/files/waitingFiles';
import { queryOf } from '#core/kit/paths';

/** What has to be said of the files of a referral that is on its way; nothing when all have arrived. */
function attachmentsWarning(refused: number, waiting: number): string {
  if (refused > 0) {
    const [plural, them] = refused === 1 ? ['', 'it'] : ['s', 'them'];
    return `Referral sent, but ${refused} attachment${plural} failed to upload. Please re-attach ${them} once you have a connection.`;
  }
  if (waiting === 0) return '';
  const what = waiting === 1 ? 'attachment waits' : 'attachments wait';
  return `${waiting} ${what} on this device and will be sent once there is a connection.`;
}

/** One file on its way to its referral; nothing is answered while it waits on this device. */
export function sendAttachment(referralId: string, patientId: string, file: File, now = true) {
  const endpoint = `/storage/upload/referral-attachment${queryOf({ referralId, documentType: 'attachment' })}`;
  return sendOrKeep(fileToSend({ endpoint, purpose: 'referral-attachments', patientId, file }), { now });
}

/** Uploads them side by side. Without a connection they stay on this device and follow their referral by themselves. */
export async function sendAttachments(
  referralId: string,
  patientId: string,
  files: readonly File[],
  isWaiting: boolean,
): Promise<string> {
  const sent = await Promise.allSettled(
    files.map(file => sendAttachment(referralId, patientId, file, !isWaiting)),
  );
  const refused = sent.filter(each => each.status === 'rejected').length;
  const waiting = sent.filter(each => each.status === 'fulfilled' && each.value === undefined).length;
  return attachmentsWarning(refused, waiting);
}
