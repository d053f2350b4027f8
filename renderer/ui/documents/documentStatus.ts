import { vocabulary } from '#ui/badges/vocabulary';

/** How far an uploaded paper is. */
export const documentStatus = vocabulary({
  processing: ['Being read', 'info'],
  completed: ['Ready'],
  failed: ['Not readable', 'critical'],
  in_review: ['In review', 'warning'],
  assigned: ['In the record', 'good'],
});
