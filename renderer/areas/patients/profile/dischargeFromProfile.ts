import type { ComponentProps } from 'react';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type { EncounterContext } from './encounterId';
import type { ProfilePatientView } from './profileView';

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
export const stayToEnd = (
  view: ProfilePatientView,
  { patientId, named, encounter }: EncounterContext,
  doctorId = named.doctorId,
): StayToEnd => ({
  patient: { ...view },
  patientId,
  type: encounter.type,
  admissionId: encounter.admissionId || named.admissionId,
  emergencyVisitId:
    encounter.type === 'ED' ? encounter.emergencyVisitId || named.emergencyVisitId : undefined,
  doctorId,
});
