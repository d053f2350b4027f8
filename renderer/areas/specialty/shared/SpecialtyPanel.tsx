import { Suspense } from 'react';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { SPECIALTY_PANELS } from './clinicTables';
import type { SpecialtyPanelProps } from './clinicTypes';
import { IntakeFormsPanel } from './IntakeFormsPanel';

/** What a department's clinic keeps of one patient. Nothing of one patient stays there under the next one's name. */
export function SpecialtyPanel(props: SpecialtyPanelProps) {
  const Panel = SPECIALTY_PANELS[props.specialtyModule] ?? IntakeFormsPanel;
  return (
    <Suspense fallback={<SkeletonRows />}>
      <Panel key={`${props.departmentId} ${props.enrolment._id}`} {...props} />
    </Suspense>
  );
}
