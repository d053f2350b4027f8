/*
 * Sends a nurse's worry about a patient to the chosen doctors and words the outcome. For each
 * doctor a direct room is opened, the message is posted there, and then an urgent notification is
 * created; each step needs the one before it. flagForDoctors turns failures into results instead
 * of rejecting, and summarizeFlag makes one level and one sentence of those results.
 */
import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { ApiError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { firstOf, idOf, isRecord, nameIn, recordOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { chatService } from '#ui/messaging/services/chatService';
import { notificationsService } from '#ui/messaging/services/notificationsService';
import { buildPatientFlagNotification } from '../services/patientFlags';
import type { FlagContact } from './doctorContacts';

export interface FlagSubject {
  patientId: string;
  patientName?: string;
  patientMrn?: string;
  encounterType?: string | null;
}

export interface FlagResult {
  name: string;
  ok: boolean;
  /** The message is there, but no urgent alert. */
  isUnalerted?: boolean;
}

export interface FlagSendSummary {
  level: 'success' | 'partial' | 'error';
  message: string;
}

export function summarizeFlag(results: readonly FlagResult[]): FlagSendSummary {
  const reached = results.filter(({ ok }) => ok);
  const missed = results
    .filter(({ ok }) => !ok)
    .map(({ name }) => name)
    .join(', ');
  const [first] = results;
  // An empty selection must not pass for success: with no results, nobody counts as missed either.
  if (!first) return { level: 'error', message: 'Nobody was selected, so nothing was sent.' };
  const unalerted = reached.filter(({ isUnalerted }) => isUnalerted).map(({ name }) => name);
  // Applies when everybody has the message but somebody lacks the alert. The level is partial
  // because the nurse still has to call.
  if (missed === '' && unalerted.length > 0)
    return { level: 'partial', message: `Only a message was sent to ${unalerted.join(', ')}: call them.` };
  if (missed === '') {
    const whom = results.length === 1 ? first.name : `${results.length} doctors`;
    return { level: 'success', message: `Flag sent to ${whom}.` };
  }
  // With 2 of 3 reached the text names the one who was missed, so the nurse knows whom to contact
  // in another way.
  if (reached.length > 0) {
    const sent = `Sent to ${reached.length} of ${results.length}.`;
    return { level: 'partial', message: `${sent} Could not reach ${missed} — contact them another way.` };
  }
  const whom = results.length === 1 ? first.name : `any of them (${missed})`;
  return { level: 'error', message: `Could not reach ${whom}. Nothing was sent.` };
}

const roleOf = (user: ReturnType<typeof getCurrentUser>) => {
  // The user's own role goes before the first of the roles list, and 'Nurse' stands in when
  // neither yields a name.
  const [first] = Array.isArray(user?.roles) ? user.roles : [];
  const role = [user?.role, first].map(each => nameIn(each).trim());
  return firstOf(...role) ?? 'Nurse';
};

/**
 * An answer with this mark was only queued on the device, so it must not count as delivered.
 */
const isQueued = (answer: unknown) => isRecord(answer) && Boolean(answer._offlineQueued);

/** Answers whether the alert was sent too. */
async function flagOne(doctor: FlagContact, subject: FlagSubject, message: string): Promise<boolean> {
  const name = subject.patientName || 'Patient';
  const answer = await chatService.createRoom({
    type: 'direct',
    name: `Re: ${name}`,
    participants: [
      {
        userId: doctor.id,
        userSource: 'velto',
        displayName: doctor.name,
        avatarUrl: doctor.avatar || undefined,
      },
    ],
  });
  const roomId = idOf(recordOf(answer));
  // Throwing here makes this doctor count as not reached, since without a room no message can be
  // posted.
  if (!roomId) throw new ApiError('The conversation could not be opened.');
  const sent = await chatService.sendMessage(roomId, { content: message, contentType: 'text' });
  // A worry that waits on this device has reached nobody.
  if (isQueued(sent)) throw new ApiError('There is no connection.', { isOffline: true });
  const user = getCurrentUser();
  // The message has already gone out at this point. A failed or queued alert therefore gives false
  // and does not throw, which would report the doctor as not reached.
  return notificationsService
    .create(
      buildPatientFlagNotification({
        doctorUserId: doctor.id,
        ...subject,
        reason: message,
        flaggedByName: getUserDisplayName(user as NamedPerson | null, 'Nurse'),
        flaggedByRole: roleOf(user),
        flaggedAt: serverNow().toISOString(),
      }),
    )
    .then(
      alert => !isQueued(alert),
      () => false,
    );
}

/** Sends each doctor a message of their own and an urgent alert. */
export async function flagForDoctors(
  doctors: readonly FlagContact[],
  subject: FlagSubject,
  message: string,
): Promise<FlagResult[]> {
  // Each doctor's failure is caught on its own, so one cannot hide the outcome of the others. The
  // results keep the order of `doctors`.
  return Promise.all(
    doctors.map(doctor =>
      flagOne(doctor, subject, message).then(
        isAlerted => ({ name: doctor.name, ok: true, isUnalerted: !isAlerted }),
        () => ({ name: doctor.name, ok: false }),
      ),
    ),
  );
}
