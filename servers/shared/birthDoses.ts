import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';

/** Records what a newborn has been given already; each dose by itself, and whoever registers the birth gave it. */
export function recordBirthDoses(call: Call, child: Patient, doses: readonly Fields[]): Fields[] {
  const administeredBy = { name: `${call.user.firstName} ${call.user.lastName}`, role: call.user.roles[0] };
  return doses.map(({ scheduleTemplateId, administeredDate, lotNumber }) => {
    const planned = call.table('vaccine-schedule').get(scheduleTemplateId);
    if (!planned) return { scheduleTemplateId, ok: false, error: 'This dose is not in the schedule' };
    const { vaccineName, doseNumber } = planned;
    call.table('immunization').add({
      ...{ patientId: child._id, facilityId: call.facilityId, vaccineName, doseNumber, scheduleTemplateId },
      ...{ administeredDate, administeredBy, lotNumber, status: 'completed', fhirStatus: 'completed' },
    });
    return { scheduleTemplateId, ok: true, vaccineName, doseNumber };
  });
}
