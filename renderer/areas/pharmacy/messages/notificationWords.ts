/*
 * Gives the words for the channels a patient can be reached by and for what became of a message,
 * for use in selects and badges.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export const NOTIFICATION_CHANNELS = [
  { value: 'sms', label: 'SMS' },
  { value: 'email', label: 'Email' },
  { value: 'both', label: 'SMS & Email' },
  { value: 'none', label: 'None' },
];

/** What became of one message to a patient. */
export const NOTIFICATION_MESSAGE_STATUSES = vocabulary({
  queued: ['Queued', 'neutral'],
  sent: ['Sent'],
  delivered: ['Delivered', 'good'],
  failed: ['Failed'],
  suppressed: ['Suppressed', 'warning'],
});
