import { Checkbox } from '@mantine/core';
import { useMemo } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type DepartmentFormSwitch, departmentFormsService } from '../services/departmentForms';
import { requirementLabel, workspaceTabSuffix } from '../vocabulary';

const keyOf = ({ customFormId, touchpoint }: DepartmentFormSwitch) => `${customFormId} ${touchpoint}`;

/** The facility's forms that appear in a department; it may do without the optional ones. */
export function DepartmentFormSwitchesPanel({ departmentId }: { departmentId: string }) {
  const switches = useLoaded({
    choice: [departmentId],
    load: signal => departmentFormsService.switches(departmentId, signal),
  });
  const turn = useAction(
    ({ customFormId, touchpoint, enabled }: DepartmentFormSwitch) =>
      departmentFormsService.setSwitch(departmentId, { customFormId, touchpoint, enabled: !enabled }),
    { reload: switches, done: false },
  );
  const { data, error } = switches;
  const canSwitch = data?.canSwitch === true;
  const { run, busy } = turn;

  const columns = useMemo(
    (): Column<DepartmentFormSwitch>[] => [
      { id: 'form', title: 'Form', value: ({ formName }) => formName },
      {
        id: 'where',
        title: 'Where',
        value: row => `${row.touchpointLabel}${workspaceTabSuffix(row)}`,
      },
      { id: 'requirement', title: 'Requirement', value: ({ requirement }) => requirementLabel(requirement) },
      {
        id: 'here',
        title: 'In this department',
        value: ({ enabled }) => (enabled ? 'On' : 'Off'),
        cell: row => {
          const { enabled, switchable, why, changedByName, formName, touchpointLabel } = row;
          const word = enabled ? 'On' : 'Off';
          return (
            <CellLines>
              {switchable && canSwitch ? (
                <Checkbox
                  size="xs"
                  label={word}
                  aria-label={`${formName} at ${touchpointLabel} in this department`}
                  checked={enabled}
                  disabled={busy}
                  onChange={() => void run(row)}
                />
              ) : (
                <span title={why || undefined}>
                  {word}
                  {why && ' · set by the facility'}
                </span>
              )}
              {!enabled && changedByName && <small>Switched off by {changedByName}</small>}
            </CellLines>
          );
        },
      },
    ],
    [canSwitch, busy, run],
  );

  if (!data && error && !switches.loading)
    return statusOf(error) === 403 ? null : (
      <LoadFailed
        what="The forms used here could not be loaded."
        error={new Error(describePolicyError(error))}
        onRetry={switches.reload}
      />
    );
  if (data?.forms.length === 0) return null;
  return (
    <PageCard title="Forms used here" flush>
      <p className="fd-text">
        The facility's forms that appear in this department.
        {canSwitch &&
          ' You can switch optional ones off for this department; required forms and forms for every department stay as the facility set them.'}
      </p>
      <ActionError of={turn} />
      <Loaded from={switches}>
        {({ forms }) => (
          <DataTable
            label="Forms used here"
            rows={forms}
            rowKey={keyOf}
            columns={columns}
            pageSize={10}
            done={isOff}
          />
        )}
      </Loaded>
    </PageCard>
  );
}

const isOff = ({ enabled }: DepartmentFormSwitch) => !enabled;
