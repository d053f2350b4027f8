import type { Call } from '../kit/routes';
import type { Patient } from '../sample/patients';
import { notify, peopleWith } from './notifications';
import { babiesBeside, carersNow } from './patientNow';

/**
 * A healthy newborn lies beside its mother and is looked after with her: where she goes without it, no list names it. Asked
 * before she goes, it answers how to tell those who looked after both.
 */
export function leavingBabies(call: Call, motherId: string): (whyAlone: string, title?: string) => void {
  const babies = babiesBeside(call, motherId);
  if (babies.length === 0) return () => {};
  const hearers = new Set([...carersNow(call, motherId), ...peopleWith(call, 'head nurse')]);
  return (whyAlone, title = 'A newborn needs a bed') => {
    for (const patientId of babies)
      for (const hearer of hearers)
        notify(call, hearer, {
          title,
          message: `${call.table<Patient>('ehr:patients').get(patientId)?.fullName} lay beside its mother, ${whyAlone}, and has no bed of its own.`,
          type: 'critical',
          priority: 'urgent',
          patientId,
        });
  };
}
