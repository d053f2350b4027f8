import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

export const referralStatus = vocabulary({
  pending: ['Pending', 'yellow'],
  sent: ['Sent', 'blue'],
  received: ['Received', 'violet'],
  seen: ['Seen', 'cyan'],
  delegated: ['Delegated', 'violet'],
  info_requested: ['Info requested', 'yellow'],
  accepted: ['Accepted', 'green'],
  scheduled: ['Scheduled', 'green'],
  arrived: ['Arrived', 'teal'],
  in_care: ['In care', 'teal'],
  no_show: ['No show', 'red'],
  advice_given: ['Advice given', 'teal'],
  completed: ['Completed', 'teal'],
  discharged: ['Discharged', 'gray'],
  declined: ['Declined', 'red'],
  rejected: ['Rejected', 'red'],
  cancelled: ['Cancelled', 'pink'],
  expired: ['Expired', 'gray'],
  redirected: ['Redirected', 'gray'],
  closed: ['Closed', 'gray'],
  pending_share_approval: ['Waiting for approval', 'yellow'],
});

export const immunizationStatus = vocabulary({
  completed: ['Completed', 'good'],
  not_done: ['Not Done', 'neutral'],
  refused: ['Refused', 'warning'],
  contraindicated: ['Contraindicated', 'critical'],
});

const IMAGING_COLORS: Record<string, string> = {
  reported: 'good',
  dispatched: 'good',
  cancelled: 'critical',
  completed: 'info',
  in_progress: 'info',
};
const LAB_COLORS: Record<string, string> = { completed: 'good', pending: 'warning' };

export const keyOf = (status: unknown): string => asText(status).trim().toLowerCase().replaceAll('-', '_');

/** "in_progress" becomes "In Progress". */
export const inWords = (code: unknown): string =>
  asText(code)
    .replaceAll('_', ' ')
    .replace(/(^|\s)\S/g, letter => letter.toUpperCase());

export const firstRaised = (text: unknown): string =>
  asText(text).replace(/^./, letter => letter.toUpperCase());

export const imagingColor = (status: unknown): string => IMAGING_COLORS[keyOf(status)] ?? 'warning';
export const labColor = (status: unknown): string => LAB_COLORS[keyOf(status)] ?? 'info';
