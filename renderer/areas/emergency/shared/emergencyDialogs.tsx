import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** Registers somebody who has just arrived, known or unknown, and opens their emergency visit. */
export const EmergencyRegistrationModal = lazyDialog(() =>
  import('../registration/EmergencyRegistration').then(module => module.EmergencyRegistration),
);
/** One triage of an emergency visit. */
export const TriageAssessmentModal = lazyDialog(() =>
  import('../triage/TriageAssessment').then(module => module.TriageAssessment),
);
/** Lets somebody go: out of the emergency department, or, for an inpatient, out of the hospital. */
export const PatientDischargeModal = lazyDialog(() =>
  import('../leaving/PatientDischarge').then(module => module.PatientDischarge),
);
/** All triages of a patient, by visit. */
export const TriageHistoryTimeline = lazyDialog(() =>
  import('../triage/TriageHistory').then(module => module.TriageHistoryTimeline),
);
/** The present triage of one visit. */
export const TriageVisitSummary = lazyDialog(() =>
  import('../triage/TriageHistory').then(module => module.TriageVisitSummary),
);
