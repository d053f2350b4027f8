import type { ReactNode } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { patientService } from '#areas/patients/services/patientService';
import { statusOf } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { type PatientLike, patientName } from '#ui/people/patientFacts';
import { PATIENT_RECORD } from '#ui/people/patientWarnings';
import { EmergencyAccessDialog } from './orderDialogs';

interface PatientAccessProps {
  patient: PatientLike & { _id?: unknown; id?: unknown };
  onBack: () => void;
  children: ReactNode;
}

/**
 * Shows a patient's record, unless its server keeps it from this person: then it asks for the reason of an emergency
 * and opens the record once the audit trail has it.
 */
export function PatientAccess({ patient, onBack, children }: PatientAccessProps) {
  const patientId = idOf(patient);
  const record = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getById(patientId, signal),
    tells: PATIENT_RECORD,
  });
  // A record that is kept from this person must not stand open until its server has said so.
  if (record.loading) return <SkeletonRows rows={6} />;
  if (statusOf(record.error) !== 403) return children;
  const open = async (reason: string) => {
    await activityLogService.create({
      action: 'breakglass_view',
      module: 'doctor',
      page: 'patient-record',
      resourceType: 'Patient',
      resourceId: patientId,
      isBreakglass: true,
      reason,
    });
    // It fails where the server refuses all the same, and says why.
    await patientService.getById(patientId);
    await record.reload();
  };
  return <EmergencyAccessDialog patientName={patientName(patient)} onConfirm={open} onCancel={onBack} />;
}
