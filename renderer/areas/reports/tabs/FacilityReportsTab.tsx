import { useState } from 'react';
import { useKept } from '#ui/data/useKept';
import { ViewTabs } from '#ui/page/ViewTabs';
import { ReportCenter, type ReportFilters } from '../centre/ReportCenter';
import { GovernmentFormsFrame } from '../returns/GovernmentFormsFrame';
import type { ReportTabProps } from './reportTabProps';

/** How somebody left the list, for when they come back from a report. */
let leftAs: ReportFilters = {};

/** Every report of the facility, and its returns to the health department. */
export function FacilityReportsTab({ onOpenReport }: ReportTabProps) {
  const [view, setView] = useKept<'reports' | 'forms'>('reports facility view', 'reports');
  const [filters] = useState(leftAs);
  return (
    <>
      <div style={{ marginBottom: 12 }}>
        <ViewTabs
          label="Facility Reports"
          value={view}
          onChange={setView}
          options={[
            { value: 'reports', label: 'Reports' },
            { value: 'forms', label: 'Government forms' },
          ]}
        />
      </div>
      {view === 'forms' ? (
        <GovernmentFormsFrame />
      ) : (
        <ReportCenter
          onOpenUniversalReport={({ id }) => onOpenReport?.(id)}
          initialFilters={filters}
          onFiltersChange={next => {
            leftAs = next;
          }}
        />
      )}
    </>
  );
}
