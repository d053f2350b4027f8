import type { Fields } from '#core/kit/answers';

export interface NursePatientTableProps {
  rows: readonly Fields[];
  /** ALL, IPD, OPD, ED or NO_VISIT. */
  type: string;
  onView: (patient: Fields) => void;
  onTriage?: (patient: Fields) => void;
  onQuickVitals?: (patient: Fields) => void;
}

export const NursePatientTable = (_: NursePatientTableProps) => <p>The table is being prepared.</p>;
