/*
 * Gives the leave statuses their wording and, except for plain approval, a badge tone.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export const LEAVE_STATUSES = vocabulary({
  pending: ['Waiting for a decision', 'warning'],
  approved: ['Approved'],
  approved_pending_cover: ['Approved, cover still sought', 'good'],
  rejected: ['Not granted', 'urgent'],
});
