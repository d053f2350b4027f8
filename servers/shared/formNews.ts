import type { Call } from '../kit/routes';
import { followAllergies } from './allergyNews';
import { tellingOfSelfHarm } from './riskNews';

/** Makes a change to a form, and tells those who have to act of what it is the first to say. */
export function tellingOfForm<T>(call: Call, patientId: string, change: () => T): T {
  const tellNews = followAllergies(call, patientId);
  const changed = tellingOfSelfHarm(call, patientId, change);
  tellNews();
  return changed;
}
