import { Button, Group, Text } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import {
  availabilityOf,
  type CatalogueDepartment,
  type CatalogueEntry,
  DEPARTMENT_AVAILABILITY_BADGES,
  DEPARTMENT_STATE_BADGES,
  detailOf,
  isRunning,
} from './catalogueRules';

interface DepartmentCatalogueCardProps {
  entry: CatalogueEntry;
  canManage: boolean;
  busy: boolean;
  /** Departments are switched one after the other. */
  waits: boolean;
  onEnable: () => void;
  onDisable: (department: CatalogueDepartment) => void;
  onRequest: () => void;
  onWithdraw: () => void;
}

/** One department of the catalogue, with the one thing that may be done with it. */
export function DepartmentCatalogueCard(props: DepartmentCatalogueCardProps) {
  const { entry } = props;
  const { department, careSetting, lock } = entry;
  const availability = availabilityOf(entry);
  const detail = detailOf(entry);
  return (
    <li className="da-offer" data-off={!isRunning(entry) || undefined}>
      <div>
        <Group gap={6}>
          {lock && <IconLock size={14} aria-label="Locked by a Platform Admin" />}
          <b>{department?.name || entry.name}</b>
          {department ? (
            <DEPARTMENT_STATE_BADGES.Badge
              of={DEPARTMENT_STATE_BADGES.has(department.state) ? department.state : 'disabled'}
            />
          ) : (
            <Tag color="neutral">Not added</Tag>
          )}
        </Group>
        <Group gap={6} mt={4}>
          {availability && <DEPARTMENT_AVAILABILITY_BADGES.Badge of={availability} dot />}
          {careSetting && (
            <Text size="xs" c="dimmed">
              {careSetting}
            </Text>
          )}
        </Group>
        {detail && (
          <Text size="xs" c="dimmed" mt={4}>
            {detail}
          </Text>
        )}
      </div>
      {props.canManage && !lock && <Step {...props} />}
    </li>
  );
}

/** Without it nobody could take back that a department takes no new patients. */
export const OpenAgain = ({ waits, onClick }: { waits: boolean; onClick: () => void }) => (
  <Button variant="light" size="xs" disabled={waits} onClick={onClick}>
    Open again
  </Button>
);

function Step({
  entry,
  busy,
  waits,
  onEnable,
  onDisable,
  onRequest,
  onWithdraw,
}: DepartmentCatalogueCardProps) {
  const { department, pendingRequestId, canDisable, canEnable, canRequest } = entry;
  if (department && isRunning(entry))
    return (
      <Group gap={6} wrap="nowrap">
        {department.state === 'read_only' && canEnable && <OpenAgain waits={waits} onClick={onEnable} />}
        <Button
          variant="default"
          size="xs"
          disabled={waits || !canDisable}
          onClick={() => onDisable(department)}
        >
          Switch off
        </Button>
      </Group>
    );
  if (canEnable)
    return (
      <Button variant="light" size="xs" disabled={waits} onClick={onEnable}>
        {busy ? 'Switching on…' : 'Switch on'}
      </Button>
    );
  if (pendingRequestId)
    return (
      <Group gap={6} wrap="nowrap">
        <Tag color="warning">Requested</Tag>
        <Button variant="subtle" size="compact-xs" disabled={waits} onClick={onWithdraw}>
          Withdraw
        </Button>
      </Group>
    );
  if (!canRequest) return null;
  return (
    <Button variant="default" size="xs" onClick={onRequest}>
      Request
    </Button>
  );
}
