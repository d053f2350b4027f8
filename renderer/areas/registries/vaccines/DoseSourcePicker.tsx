import type { FacilityScheduleDose, VaccineStockItem } from '../services/immunizationService';
import type { PlannedDose } from '../services/plannedDose';

/** "auto", "manual", or the identifier of a batch. */
export interface DoseSource {
  source: string;
  lotNumber: string;
  /** A day of the calendar, or empty. */
  expirationDate?: string;
}

export interface DoseSourcePickerProps {
  dose: Pick<PlannedDose | FacilityScheduleDose, 'vaccineName' | 'seriesName'>;
  choice: DoseSource;
  onChange: (choice: DoseSource) => void;
  stock: readonly VaccineStockItem[];
  /** The pharmacy's item that the facility linked to the dose. */
  linkedCode?: string;
  showExpiry?: boolean;
}

/** From which vial a dose came. */
export function DoseSourcePicker(_: DoseSourcePickerProps) {
  return null;
}
