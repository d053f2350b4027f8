/*
 * Lists the departments it is given as switched off, narrowed by a search, with a button to bring
 * each one back. It keeps no state and makes no request itself: the parent supplies the list, runs
 * the reactivation and says through `reactivatingId` which one is under way.
 */
import { Button, Text } from '@mantine/core';
import { IconBuildingHospital } from '@tabler/icons-react';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { Department } from '../../services/department';
import { getDepartmentMeta } from '../../vocabulary';

interface DeactivatedDepartmentsPanelProps {
  /**
   * Expected to hold only departments that are off: nothing here checks that, the search is the
   * only filter.
   */
  departments: readonly Department[];
  onReactivate: (department: Department) => void;
  /** The one that is being reactivated. */
  reactivatingId?: string;
  /**
   * Without it the rows are still shown, but with no button.
   */
  canManage: boolean;
  searchQuery?: string;
}

/** Departments that are switched off, and the way back. */
export function DeactivatedDepartmentsPanel(props: DeactivatedDepartmentsPanelProps) {
  const { departments, onReactivate, reactivatingId, canManage, searchQuery = '' } = props;
  // Name and code are searched as one text, so a department can be found by either. If nothing is
  // left, the text below depends on whether something was typed, so that a search without a hit
  // isn't read as "every department is active".
  const rows = departments.filter(({ name, code }) => holdsTyped(`${name} ${code}`, searchQuery));
  return (
    <PageCard title="Deactivated departments" flush>
      <Text size="sm" c="dimmed" p="md">
        Deactivated departments are hidden from the main list and the catalogue but keep all of their records.
        Reactivate one to bring it back.
      </Text>
      {rows.length === 0 ? (
        <EmptyState
          type="departments"
          size="small"
          title="No deactivated departments"
          description={
            searchQuery.trim()
              ? 'No deactivated departments match your search.'
              : 'Every department is currently active.'
          }
        />
      ) : (
        <Rows label="Deactivated departments" rows={rows}>
          {department => {
            // `deletedAt` only changes the tag from "Deactivated" to "Deleted"; such a department
            // can be reactivated like the others.
            const { _id, name, stateReason, deletedAt } = department;
            // Only the row being reactivated changes its wording, but the buttons of all rows are
            // disabled until `reactivatingId` is undefined again, so a second one can't be started
            // from here meanwhile.
            const isBusy = reactivatingId === _id;
            // Empty parts are dropped before joining, so a department without a reason shows its
            // type with no dangling dot.
            return (
              <Row
                key={_id}
                icon={<IconBuildingHospital size={20} aria-hidden />}
                title={name}
                detail={[getDepartmentMeta(name, department).type, stateReason].filter(Boolean).join(' · ')}
              >
                <Tag color="neutral">{deletedAt ? 'Deleted' : 'Deactivated'}</Tag>
                {canManage && (
                  <Button
                    variant="default"
                    size="xs"
                    aria-label={`Reactivate ${name}`}
                    disabled={reactivatingId !== undefined}
                    onClick={() => onReactivate(department)}
                  >
                    {isBusy ? 'Reactivating…' : 'Reactivate'}
                  </Button>
                )}
              </Row>
            );
          }}
        </Rows>
      )}
    </PageCard>
  );
}
