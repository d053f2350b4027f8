/*
 * Gives every dose status its tone; the Record type demands an entry for each.
 */
import type { DoseStatusKey } from '../services/doseStatus';

export const STATUS_COLORS: Record<DoseStatusKey, string> = {
  given: 'good',
  missed: 'neutral',
  deferred: 'neutral',
  defaulter: 'critical',
  overdue: 'critical',
  due: 'warning',
  scheduled: 'neutral',
};
