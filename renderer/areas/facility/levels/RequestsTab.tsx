/*
 * Shows three lists of requests under one status filter. The chosen status sits in this tab's
 * state and goes, with the banner setters, to the three panels, so one switch filters them
 * together.
 */
import { useState } from 'react';
import { mayLeave } from '#ui/dialogs/unsaved';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DepartmentRequestsSection } from '../departments/DepartmentRequestsSection';
import { FeatureRequestsPanel } from './FeatureRequestsPanel';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { LevelRequestsPanel } from './LevelRequestsPanel';

const STATUSES = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'withdrawn', label: 'Withdrawn' },
  { value: '', label: 'All' },
] as const;

/** What facilities ask for: another level, a department, a module. */
export function RequestsTab({ setError, setNotice }: ConsoleViewProps) {
  // Changes only after mayLeave has answered truthy: a refusal leaves the tab and the three lists
  // on the status they had.
  const [status, setStatus] = useState<string>('pending');
  const shared = { status, setError, setNotice };
  return (
    <>
      <div>
        <ViewTabs
          label="Status"
          value={status}
          onChange={async chosen => (await mayLeave()) && setStatus(chosen)}
          options={STATUSES}
        />
      </div>
      <LevelRequestsPanel {...shared} />
      <DepartmentRequestsSection {...shared} />
      <FeatureRequestsPanel {...shared} />
    </>
  );
}
