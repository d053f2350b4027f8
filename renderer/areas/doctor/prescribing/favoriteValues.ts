import { asNumber } from '#core/kit/answers';
import type { MedicationFavorite } from '../services/medicationFavorites';

/** A favorite while it is written. */
export interface Favorite {
  name: string;
  medicationName: string;
  medicineId: string;
  genericName: string;
  dosage: string;
  dosageUnit: string;
  frequency: string;
  route: string;
  duration: string;
  instructions: string;
}

const OPTIONAL = ['medicineId', 'genericName', 'duration', 'instructions'] as const;

/** `before` is what the favorite held: what was taken out of it has to be said, or the server keeps it. */
export function toFavorite(written: Favorite, before: Favorite, { isNew = false } = {}): MedicationFavorite {
  // The pharmacy's identifier names the former medicine, whatever is written beside it.
  const isOther = written.medicationName.trim() !== before.medicationName.trim();
  const values = isOther ? { ...written, medicineId: '', genericName: '' } : written;
  const { duration, medicineId, genericName, instructions, ...needed } = values;
  const days = asNumber(duration);
  const cleared = OPTIONAL.filter(name => !isNew && before[name].trim() && !values[name].trim());
  return {
    ...needed,
    ...Object.fromEntries(cleared.map(name => [name, null])),
    ...(days !== undefined && { duration: days }),
    ...(medicineId && { medicineId }),
    ...(genericName && { genericName }),
    ...(instructions.trim() && { instructions: instructions.trim() }),
  };
}
