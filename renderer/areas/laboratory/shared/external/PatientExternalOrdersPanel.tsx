import type { Fields } from '#core/kit/answers';

export interface PatientExternalOrdersPanelProps {
  /** The patient's record, or as much of it as the caller has. */
  patient: Fields;
}

/** What was ordered for a patient from outside providers, and what came back. */
export const PatientExternalOrdersPanel = (_: PatientExternalOrdersPanelProps) => (
  <p>External orders are not available yet.</p>
);
