/*
 * Switches between the three department views, mounting only the chosen one, so a view's own state
 * is lost when the user goes to another.
 */
import { useState } from 'react';
import { mayLeave } from '#ui/dialogs/unsaved';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { DepartmentPolicyMatrix } from './DepartmentPolicyMatrix';
import { DepartmentReconcilePanel } from './DepartmentReconcilePanel';
import { DepartmentTemplatesPanel } from './DepartmentTemplatesPanel';

/**
 * As const keeps the values literal, so the state below accepts just these three.
 */
const PARTS = [
  { value: 'templates', label: 'Templates' },
  { value: 'policy', label: 'Policy matrix' },
  { value: 'reconcile', label: 'Reconcile' },
] as const;

/** Which departments there are, and which of them a facility may run. */
export function DepartmentsTab(props: ConsoleViewProps) {
  const { setError, setNotice } = props;
  const [part, setPart] = useState<(typeof PARTS)[number]['value']>('templates');
  return (
    <>
      <div>
        <ViewTabs
          label="Departments"
          value={part}
          onChange={async chosen => {
            // Asked before anything changes: the switch unmounts the present view, and unsaved
            // input would go with it.
            if (!(await mayLeave())) return;
            setPart(chosen);
            // Both banners belong to the view just left, so they are cleared after the switch.
            setError('');
            setNotice('');
          }}
          options={PARTS}
        />
      </div>
      {part === 'templates' && <DepartmentTemplatesPanel {...props} />}
      {part === 'policy' && <DepartmentPolicyMatrix {...props} />}
      {part === 'reconcile' && <DepartmentReconcilePanel {...props} />}
    </>
  );
}
