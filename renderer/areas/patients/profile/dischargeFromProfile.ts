import type { ComponentProps } from 'react';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type { EncounterContext } from './encounterId';

export const DischargeDialog = lazyDialog(() =>
  import('#areas/inpatient/shared/inpatientDialogs').then(module => module.DischargeDialog),
);
export const TriageAssessmentModal = lazyDialog(() =>
  import('#areas/emergency/shared/emergencyDialogs').then(module => module.TriageAssessmentModal),
);
/** Only children may have been in the newborn unit lately enough to matter. */
export const NicuHistoryCard = lazyDialog(() =>
  import('#areas/inpatient/shared/newborn').then(module => module.NicuHistoryCard),
);

type StayToEnd = ComponentProps<typeof DischargeDialog>['stay'];

/** What the profile knows of the stay that a discharge ends; the rest is looked up. */
export function stayToEnd({ patientId, view, row, encounter }: EncounterContext): StayToEnd {
  const named = (name: string) => asText(firstOf(view[name], row[name]));
  return {
    patient: view,
    patientId,
    type: encounter.type,
    admissionId: encounter.admissionId || named('admissionId'),
    emergencyVisitId:
      encounter.type === 'ED'
        ? encounter.emergencyVisitId || named('emergencyVisitId') || named('edVisitId')
        : undefined,
    doctorId: firstOf(
      asText(view.doctorId),
      idOf(typeof row.doctor === 'object' ? row.doctor : undefined),
      asText(row.assignedDoctorId),
      asText(row.doctorId),
    ),
  };
}
