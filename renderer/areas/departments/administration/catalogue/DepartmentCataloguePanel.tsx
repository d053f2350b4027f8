import { Button, Group, Text, Title } from '@mantine/core';
import { useState } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { departmentsService } from '../../services/departmentsService';
import { CatalogueHistory } from './CatalogueHistory';
import {
  type CatalogueDepartment,
  type CatalogueEntry,
  catalogueOf,
  DEPARTMENT_STATE_BADGES,
  type DepartmentCatalogue,
  isRunning,
  LIVE_DEPARTMENT_STATES,
  sortCatalogue,
} from './catalogueRules';
import { DepartmentCatalogueCard, OpenAgain } from './DepartmentCatalogueCard';
import { DepartmentRequestDialog, type RequestTarget } from './DepartmentRequestDialog';
import { DepartmentSwitchOffDialog } from './DepartmentSwitchOffDialog';
import { withPolicyReason } from './policyReason';

interface DepartmentCataloguePanelProps {
  canManage: boolean;
  searchQuery?: string;
  /** Something was switched. */
  onChanged: () => void;
}

const NEEDS_SERVER = 'The catalogue needs a connection to the server.';
const loadCatalogue = async () =>
  catalogueOf(await withPolicyReason(departmentsService.getCatalogue(), NEEDS_SERVER));

/** Which departments the facility's level offers, and which of them run. */
export function DepartmentCataloguePanel(props: DepartmentCataloguePanelProps) {
  const catalogue = useLoaded({ load: loadCatalogue, changes: ['departments'] });
  return (
    <Loaded from={catalogue} failed="The department catalogue could not be loaded.">
      {found => <Catalogue of={found} reload={catalogue.reload} {...props} />}
    </Loaded>
  );
}

interface CatalogueProps extends DepartmentCataloguePanelProps {
  of: DepartmentCatalogue;
  reload: () => Promise<void>;
}

function Catalogue({ of, reload, canManage, searchQuery = '', onChanged }: CatalogueProps) {
  const [version, setVersion] = useState(0);
  const [leaving, setLeaving] = useState<{ departmentId: string; name: string }>();
  const [asking, setAsking] = useState<RequestTarget>();
  const [isAboveShown, showAbove] = useState(false);
  const refresh = async () => {
    setVersion(before => before + 1);
    onChanged();
    await reload();
  };
  /** One after the other: what one switch leaves decides on the next. */
  const step = useAction(
    async (_key: string, act: () => Promise<unknown>, _done: string) => {
      await act();
    },
    { done: false, reload: { reload: refresh }, onFailed: error => Toast.error(describePolicyError(error)) },
  );
  const run = async (key: string, act: () => Promise<unknown>, done: string) => {
    if (await step.run(key, act, done)) Toast.success(done);
  };
  const busyKey = step.running?.[0];

  const { groups, above, aboveGroups } = sortCatalogue(of.entries, searchQuery);
  const isSearching = searchQuery.trim() !== '';
  const cards = (entries: readonly CatalogueEntry[]) => (
    <ul className="da-offers">
      {entries.map(entry => {
        const { code, name, department, pendingRequestId } = entry;
        return (
          <DepartmentCatalogueCard
            key={code}
            entry={entry}
            canManage={canManage}
            busy={busyKey !== undefined && [code, department?.id, pendingRequestId].includes(busyKey)}
            waits={step.busy}
            onEnable={() => run(code, () => departmentsService.enable(code), `${name} switched on.`)}
            onDisable={({ id, name: own }) => setLeaving({ departmentId: id, name: own || name })}
            onRequest={() => setAsking({ templateCode: code, name })}
            onWithdraw={() =>
              run(
                pendingRequestId,
                () => departmentsService.withdrawRequest(pendingRequestId),
                'Request withdrawn.',
              )
            }
          />
        );
      })}
    </ul>
  );
  return (
    <>
      <Summary of={of} canManage={canManage} onMore={() => setAsking({})} />
      {groups.length + above.length === 0 && <Text c="dimmed">No departments match your search.</Text>}
      {groups.map(({ category, entries }) => (
        <section key={category} aria-label={category}>
          <Title order={3}>{category}</Title>
          {cards(entries)}
        </section>
      ))}
      {above.length > 0 && (
        <section aria-label="Above your level">
          <Group gap="xs">
            <Title order={3}>Above your level ({above.length})</Title>
            {!isSearching && (
              <Button variant="subtle" size="compact-sm" onClick={() => showAbove(!isAboveShown)}>
                {isAboveShown ? 'Hide' : 'Show'}
              </Button>
            )}
          </Group>
          <Text size="sm" c="dimmed">
            Not available at this facility’s service level.
            {canManage && ' You can ask the Platform Admin for one as an exception.'}
          </Text>
          {(isSearching || isAboveShown) &&
            aboveGroups.map(({ category, entries }) => (
              <div key={category}>
                <Text size="sm" fw={600} mt="xs">
                  {category}
                </Text>
                {cards(entries)}
              </div>
            ))}
        </section>
      )}
      {!isSearching && of.customDepartments.length > 0 && (
        <section aria-label="Custom departments">
          <Title order={3}>Custom departments</Title>
          <ul className="da-offers">
            {of.customDepartments.map(department => (
              <CustomDepartment
                key={department.id}
                department={department}
                canManage={canManage && department.canSwitch}
                busy={busyKey === department.id}
                waits={step.busy}
                onDisable={() => setLeaving({ departmentId: department.id, name: department.name })}
                onEnable={() =>
                  run(
                    department.id,
                    () => departmentsService.enableCustom(department.id),
                    `${department.name} switched on.`,
                  )
                }
                onReopen={() =>
                  run(
                    department.id,
                    () => departmentsService.reactivate(department.id),
                    `${department.name} switched on.`,
                  )
                }
              />
            ))}
          </ul>
        </section>
      )}
      <CatalogueHistory version={version} />
      {leaving && (
        <DepartmentSwitchOffDialog
          target={leaving}
          onClose={() => setLeaving(undefined)}
          onDone={(_catalogue, { staysReadOnly }) => {
            setLeaving(undefined);
            void refresh();
            Toast.success(
              staysReadOnly
                ? `${leaving.name} is now read-only: its patients stay visible until they are discharged or seen.`
                : `${leaving.name} switched off.`,
            );
          }}
        />
      )}
      {asking && (
        <DepartmentRequestDialog
          target={asking}
          currentLimit={of.maxDepartments}
          onClose={() => setAsking(undefined)}
          onDone={() => {
            setAsking(undefined);
            void refresh();
          }}
        />
      )}
    </>
  );
}

interface SummaryProps {
  of: DepartmentCatalogue;
  canManage: boolean;
  onMore: () => void;
}

function Summary({ of, canManage, onMore }: SummaryProps) {
  const { maxDepartments, usedDepartments, legacy, pendingLimitRequestId } = of;
  return (
    <Group justify="space-between" align="flex-start" mb="md" wrap="nowrap">
      <div>
        <Text fw={600}>
          {counted(of.entries.filter(isRunning).length, 'department')} running
          {maxDepartments !== undefined &&
            ` · Clinical departments: ${usedDepartments} of ${maxDepartments} used`}
        </Text>
        <Text size="sm" c="dimmed">
          {legacy
            ? 'This facility has no service level, so any department can be switched on.'
            : 'What you can switch on depends on this facility’s service level.'}
          {!canManage && ' Only the facility Super Admin can switch departments on or off.'}
        </Text>
      </div>
      {maxDepartments !== undefined &&
        canManage &&
        (pendingLimitRequestId ? (
          <Tag color="warning">Limit request pending</Tag>
        ) : (
          <Button variant="default" onClick={onMore}>
            Request more
          </Button>
        ))}
    </Group>
  );
}

interface CustomDepartmentProps {
  department: CatalogueDepartment;
  canManage: boolean;
  busy: boolean;
  waits: boolean;
  onEnable: () => void;
  onReopen: () => void;
  onDisable: () => void;
}

function CustomDepartment(props: CustomDepartmentProps) {
  const { department, canManage, busy, waits, onEnable, onReopen, onDisable } = props;
  const { name, state } = department;
  const runs = LIVE_DEPARTMENT_STATES.includes(state);
  return (
    <li className="da-offer" data-off={!runs || undefined}>
      <div>
        <Group gap={6}>
          <b>{name}</b>
          <DEPARTMENT_STATE_BADGES.Badge of={DEPARTMENT_STATE_BADGES.has(state) ? state : 'disabled'} />
        </Group>
        <Text size="xs" c="dimmed" mt={4}>
          Created by this facility
        </Text>
      </div>
      {canManage && !state.startsWith('locked') && (
        <Group gap={6} wrap="nowrap">
          {state === 'read_only' && <OpenAgain waits={waits} onClick={onReopen} />}
          <Button
            variant={runs ? 'default' : 'light'}
            size="xs"
            disabled={waits}
            onClick={runs ? onDisable : onEnable}
          >
            {runs ? 'Switch off' : busy ? 'Switching on…' : 'Switch on'}
          </Button>
        </Group>
      )}
    </li>
  );
}
