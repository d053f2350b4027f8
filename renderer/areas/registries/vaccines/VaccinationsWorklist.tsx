import type { ReactNode } from 'react';
import type { Fields } from '#core/kit/answers';
import type { DueList } from './useDueList';

export interface VaccinationsWorklistProps {
  /** From `useDueList` of the page around it. */
  due: DueList;
  /** Opens the child's record; where it answers false the list opens the plan itself. */
  onViewChild?: (patient: Fields) => boolean | void;
  title?: string;
  /** Buttons of the page around it. */
  headerActions?: ReactNode;
}

/** The children who need a vaccine. */
export function VaccinationsWorklist(_: VaccinationsWorklistProps) {
  return null;
}
