/*
 * Renders the flag alert with sample data and handlers that do nothing. The flag's time is set
 * four minutes before the module loads, so it looks recent whenever the example is opened.
 */
import { PatientFlagAlert } from './PatientFlagAlert';

const flag = {
  id: 'f1',
  patientId: 'p1',
  patientName: 'Mary Kila',
  patientMrn: 'MRN004512',
  reason: 'Blood pressure 84/50 twice within ten minutes, cold hands. Please come now.',
  flaggedByName: 'Anna Wari',
  flaggedByRole: 'Nurse',
  flaggedAt: new Date(Date.now() - 4 * 60_000).toISOString(),
  encounterType: 'IPD',
  message: '',
  isRead: false,
  isActioned: false,
};

const nothing = () => {};

/** Two patients are flagged; the newest is shown. */
export const PatientFlagAlertExample = () => (
  <PatientFlagAlert
    flag={flag}
    index={0}
    total={2}
    onOpenPatient={nothing}
    onReviewed={nothing}
    onLater={nothing}
  />
);
