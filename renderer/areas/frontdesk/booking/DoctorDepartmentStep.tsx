import {
  AssignDepartmentModal,
  type ServedDepartment,
} from '#areas/patients/shared/care-team/AssignDepartmentModal';
import { loadServedDepartments } from '#areas/patients/shared/care-team/servedDepartments';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import type { DepartmentChoice } from './bookingRules';

interface DoctorDepartmentStepProps {
  providerId: string;
  doctorName?: string;
  /** What the directory says of the doctor, for when the server cannot be asked. */
  own: readonly ServedDepartment[];
  patientName?: string;
  onChoose: (choice: DepartmentChoice) => void;
  onCancel: () => void;
}

/** Under which of the doctor's departments the patient comes, where the form doesn't say. */
export function DoctorDepartmentStep({
  providerId,
  doctorName,
  own,
  patientName,
  onChoose,
  onCancel,
}: DoctorDepartmentStepProps) {
  const served = useLoaded({
    choice: [providerId],
    load: signal => loadServedDepartments(providerId, own, signal),
  });
  const failed = Boolean(served.error) && !served.data;
  return (
    <AssignDepartmentModal
      isOpen
      context="appointment"
      title="Department for this appointment"
      confirmLabel="Book Appointment"
      clinicianName={doctorName}
      patientName={patientName}
      // Whatever happens to this question, the desk can book.
      departments={failed ? own : served.data}
      notice={
        failed ? (
          <LoadFailed
            what="The doctor’s departments could not be loaded."
            error={served.error}
            onRetry={served.reload}
            busy={served.loading}
          />
        ) : (
          served.data && <Oldness from={served} />
        )
      }
      loading={served.loading}
      onConfirm={({ departmentId, departmentName }) => onChoose({ departmentId, departmentName })}
      onCancel={onCancel}
    />
  );
}
