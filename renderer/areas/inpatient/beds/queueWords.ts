/*
 * Maps priorities and transfer states to the labels shown; `pending` and `requested` both read
 * PENDING, as `isPending` treats them alike.
 */
import { vocabulary } from '#ui/badges/vocabulary';

/** How soon somebody should see to it. */
export const priority = vocabulary({
  high: ['High', 'urgent'],
  medium: ['Medium', 'neutral'],
  low: ['Low', 'neutral'],
});

export const transferStatus = vocabulary({
  pending: ['PENDING'],
  requested: ['PENDING'],
  approved: ['APPROVED'],
  completed: ['COMPLETED'],
  rejected: ['REJECTED'],
  revoked: ['REVOKED', 'neutral'],
});
