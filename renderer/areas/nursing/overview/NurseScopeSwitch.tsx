/*
 * Lets the nurse choose whose patients the overview shows and how they are counted. The controls
 * keep no choice themselves: they read the provider's state and call its setters, which leads to a
 * new query. Only the explanation of an unavailable view is held here. Outside a provider they
 * draw nothing.
 */
import { Alert, Select } from '@mantine/core';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { ViewTabs } from '#ui/page/ViewTabs';
import { useNurseOverview } from './NurseOverviewProvider';
import { COUNTING_BASES, scopeTabs } from './overviewRules';

/** Which patients: hers, her wards', her department's, the whole hospital's. */
export function NurseScopeSwitch({ count }: { count?: number }) {
  const overview = useNurseOverview();
  const [explained, setExplained] = useState('');
  if (!overview) return null;
  const tabs = scopeTabs(overview.scope);
  // A count passed in goes before the overview's own. It is shown on the current tab only, as the
  // other views have not been counted.
  const patients = count ?? overview.counts?.patients;
  const choose = (level: string) => {
    const tab = tabs.find(each => each.level === level);
    if (!tab) return;
    // An unavailable tab can still be pressed: it explains itself and leaves the view as it is. An
    // available one clears the former explanation.
    setExplained(tab.available ? '' : tab.reason || 'This view cannot be shown now.');
    if (tab.available) overview.setView(tab.level);
  };
  return (
    <>
      {tabs.length > 1 && (
        <ViewTabs
          label="Which patients"
          value={overview.view}
          onChange={choose}
          options={tabs.map(tab => ({
            value: tab.level,
            label: tab.label,
            explains: !tab.available,
            hint: tab.reason,
            count: tab.level !== overview.view ? null : overview.loading ? undefined : patients,
          }))}
        />
      )}
      <ScopeNarrowSelect />
      {explained && (
        <Alert role="status" color="info" p="xs" withCloseButton onClose={() => setExplained('')}>
          {explained}
        </Alert>
      )}
    </>
  );
}

/** One of several wards or departments. */
export function ScopeNarrowSelect() {
  const overview = useNurseOverview();
  // The defaults cover a missing provider and a scope not told yet; both then end at null.
  const { wards = [], departments = [], departmentId } = overview?.scope ?? {};
  // With a single ward there is nothing to choose. Picking all wards sets the ward to undefined,
  // which takes it out of the query.
  if (overview?.view === 'ward' && wards.length > 1)
    return (
      <Select
        aria-label="Which ward"
        w={200}
        allowDeselect={false}
        data={[
          { value: '', label: `All my wards (${wards.length})` },
          ...wards.map(({ id, name, source }) => ({
            value: id,
            label: `${name}${source === 'shift' ? ' (this shift)' : ''}`,
          })),
        ]}
        value={overview.wardId ?? ''}
        onChange={id => overview.setWardId(id || undefined)}
      />
    );
  // There is no entry for all departments here, so until one is picked the select shows the
  // scope's own department.
  if (overview?.view === 'department' && departments.length > 1)
    return (
      <Select
        aria-label="Which department"
        w={200}
        allowDeselect={false}
        data={departments.map(({ id, name }) => ({ value: id, label: name }))}
        value={overview.departmentId ?? asText(departmentId)}
        onChange={id => overview.setDepartmentId(id || undefined)}
      />
    );
  return null;
}

export function CountingBasisSelect() {
  const overview = useNurseOverview();
  if (!overview) return null;
  return (
    <Select
      aria-label="Which patients to count"
      w={180}
      allowDeselect={false}
      data={COUNTING_BASES.map(({ value, label }) => ({ value, label: `Showing: ${label}` }))}
      value={overview.basis}
      onChange={basis => overview.setBasis(basis ?? '')}
    />
  );
}
