/*
 * Makes a newborn's vaccination plan, then answers for each dose reported at birth whether it
 * could be recorded. A dose that is refused yields an error of its own and does not stop the
 * others.
 */
import { hasRole } from '../kit/accounts';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { giveDose, makePlan, outcomeOf, plansOf } from './vaccines';

/** Gives a newborn its plan, and records what it has been given already; whoever registers the birth gave it. */
export function recordBirthDoses(call: Call, child: Patient & Row, doses: readonly Fields[]): Fields[] {
  // Has to come first: the doses below are looked up in this plan. It is made whatever the user's
  // role, which only the recording of doses depends on.
  makePlan(call, child);
  return doses.map(dose => {
    const planned = plansOf(call)
      .by('patientId', child._id)
      .find(row => row.scheduleTemplateId === dose.scheduleTemplateId);
    const about = { scheduleTemplateId: dose.scheduleTemplateId };
    if (!hasRole(call.user, ['doctor', 'head nurse']))
      return { ...about, ok: false, error: 'Only a doctor or head nurse records doses at birth' };
    if (!planned) return { ...about, ok: false, error: 'This dose is not in the schedule' };
    const { vaccineName, doseNumber } = planned;
    const outcome = outcomeOf(() => giveDose(call, planned, dose), { ...about, vaccineName, doseNumber });
    return { ...outcome, ...(outcome.result as Fields | undefined) };
  });
}
