/*
 * Reads and saves how a patient wants to be contacted, and lists the messages recorded for that
 * patient. What the server answers is unwrapped first and then rebuilt field by field, so pages
 * don't depend on which fields it left out. Saving passes on the given preferences whole and adds
 * no defaults.
 */
import { asNumber, asText, expectList, expectRecord, type Fields } from '#core/kit/answers';
import { pharmacy } from './pharmacyCalls';

/** How a patient wants to hear from the pharmacy. */
export interface PatientNotificationPreferences {
  preferredChannel: string;
  readyForCollectionEnabled: boolean;
  refillRemindersEnabled: boolean;
  /** Days before a refill is due. */
  refillReminderLeadDays: number;
  contactPhone: string;
  contactEmail: string;
  /** Nothing is sent at all. */
  optedOut: boolean;
}

const DEFAULT_PREFERENCES: PatientNotificationPreferences = {
  preferredChannel: 'sms',
  readyForCollectionEnabled: true,
  refillRemindersEnabled: true,
  refillReminderLeadDays: 3,
  contactPhone: '',
  contactEmail: '',
  optedOut: false,
};

/** A message that the pharmacy sent, or did not send, to a patient. */
export interface PatientMessage {
  id: string;
  text: string;
  channel: string;
  status: string;
  /**
   * Filled from the server's `createdAt`, so a time here doesn't prove that the message went out.
   */
  sentAt: string;
}

/**
 * The stored record may be partial. Both message switches stay on unless stored as exactly false,
 * and `optedOut` stays off unless stored as exactly true. A lead of 0 days is kept, because `??`
 * replaces only a missing number with 3; a blank channel becomes "sms".
 */
function preferencesOf(stored: Fields): PatientNotificationPreferences {
  const { preferredChannel, refillReminderLeadDays, contactPhone, contactEmail } = stored;
  return {
    preferredChannel: asText(preferredChannel) || DEFAULT_PREFERENCES.preferredChannel,
    readyForCollectionEnabled: stored.readyForCollectionEnabled !== false,
    refillRemindersEnabled: stored.refillRemindersEnabled !== false,
    refillReminderLeadDays: asNumber(refillReminderLeadDays) ?? DEFAULT_PREFERENCES.refillReminderLeadDays,
    contactPhone: asText(contactPhone),
    contactEmail: asText(contactEmail),
    optedOut: stored.optedOut === true,
  };
}

const COLLECTION = 'notification-preferences';

export const patientMessageCalls = {
  getNotificationPreferences: async (patientId: string, signal?: AbortSignal) => {
    const answer = await pharmacy.read('notificationPreferences', [patientId], undefined, signal);
    return preferencesOf(expectRecord(answer, 'preferences'));
  },
  // Uses `write` rather than `online`, so a change may wait on this device until there is a
  // connection.
  saveNotificationPreferences: (patientId: string, preferences: PatientNotificationPreferences) =>
    pharmacy.write('saveNotificationPreferences', [patientId], preferences, { collection: COLLECTION }),
  getPatientMessages: async (patientId: string, signal?: AbortSignal): Promise<PatientMessage[]> => {
    const answer = await pharmacy.read('patientMessages', [patientId], undefined, signal);
    return expectList(answer, 'messages').map(({ _id, text, channel, status, createdAt }) => ({
      id: asText(_id),
      text: asText(text),
      channel: asText(channel),
      status: asText(status),
      sentAt: asText(createdAt),
    }));
  },
};
