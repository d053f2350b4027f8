import { levelOf } from '#areas/emergency/vocabulary';
import type { ListedPatient } from '../services/listedPatient';

/** Whether somebody has to be looked at now, whatever the word of their admission says. */
export const isInDanger = ({
  condition,
  criticalFindings,
  triage,
  isDeceased,
}: Pick<ListedPatient, 'condition' | 'criticalFindings' | 'triage' | 'isDeceased'>): boolean =>
  !isDeceased && (condition === 'critical' || criticalFindings.length > 0 || (levelOf(triage) ?? 9) <= 2);
