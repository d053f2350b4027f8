import { Text } from '@mantine/core';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Awaited } from '#ui/shell/screen';
import { SPECIALTY_PANELS } from './clinicTables';
import type { SpecialtyPanelProps } from './clinicTypes';
import { IntakeFormsPanel } from './IntakeFormsPanel';
import './clinic-fields.css';

/** What a department's clinic keeps of one patient. Nothing of one patient stays there under the next one's name. */
export function SpecialtyPanel({ canEdit, ...rest }: SpecialtyPanelProps) {
  const { status, isDeceased } = rest.enrolment;
  // No server takes anything more for the dead, or for whom the department has closed.
  const isClosed = !['', 'active'].includes(status);
  const props = { ...rest, canEdit: canEdit && !isDeceased && !isClosed };
  const Clinic = SPECIALTY_PANELS[props.specialtyModule];
  const key = `${props.departmentId} ${props.enrolment._id}`;
  if (!Clinic) return <IntakeFormsPanel key={key} {...props} />;
  return (
    <div className="cl-panel">
      {canEdit && isClosed && !isDeceased && (
        <Text size="sm" mb="sm" role="status">
          This enrolment is closed. Reopen it first to record anything here.
        </Text>
      )}
      <Awaited fallback={<SkeletonRows />}>
        <Clinic key={key} {...props} />
      </Awaited>
    </div>
  );
}
