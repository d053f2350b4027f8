import { type ReactNode, useState } from 'react';
import { mayLeave } from '#ui/dialogs/unsaved';
import { ViewTabs } from '#ui/page/ViewTabs';
import './clinic-panel.css';

interface WithMonthlyReturnProps {
  /** A clinician's own patients have no return. */
  officerId?: string;
  /** The register beside it: "Waiting list". */
  label: string;
  report: ReactNode;
  children: ReactNode;
}

/** A clinic's register, with the return of the month behind a second tab. */
export function WithMonthlyReturn({ officerId, label, report, children }: WithMonthlyReturnProps) {
  const [tab, setTab] = useState<'board' | 'report'>('board');
  if (officerId) return children;
  return (
    <div className="cl-stack">
      <div data-print="no">
        <ViewTabs
          label="Register"
          value={tab}
          onChange={async next => (await mayLeave()) && setTab(next)}
          options={[
            { value: 'board', label },
            { value: 'report', label: 'Monthly return' },
          ]}
        />
      </div>
      {tab === 'board' ? children : report}
    </div>
  );
}
