import { vocabulary } from '#ui/badges/vocabulary';

/** How soon somebody should see to it. */
export const priority = vocabulary({
  high: ['High', 'urgent'],
  medium: ['Medium', 'warning'],
  low: ['Low', 'neutral'],
});

export const transferStatus = vocabulary({
  pending: ['PENDING', 'info'],
  requested: ['PENDING', 'info'],
  approved: ['APPROVED', 'good'],
  completed: ['COMPLETED', 'good'],
  rejected: ['REJECTED', 'critical'],
  revoked: ['REVOKED', 'neutral'],
});
