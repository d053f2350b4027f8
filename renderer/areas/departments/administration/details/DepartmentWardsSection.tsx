/*
 * Shows which wards are linked to a department and lets those with the ward permission link or
 * unlink them. Wards and departments are loaded together, then split into linked wards for the
 * list and the others for the picker. Linking and unlinking share one action, which reads the ward
 * afresh, works out its new department ids and saves them. Afterwards the lists are loaded again
 * and the picker closes.
 */
import { Button, Group, Select } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { bedManagementService, type Ward } from '#areas/inpatient/services/bedManagementService';
import { usePermissions } from '#core/access/accessControl';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { Navigate } from '#ui/shell/views';
import { type Department, departmentOf } from '../../services/department';
import { departmentsService } from '../../services/departmentsService';
import { changedLinks, departmentsOfWard, isActiveWard, isLinked, wardTypeLabel } from './wardLinks';

interface DepartmentWardsSectionProps {
  department: Department;
  onNavigate?: Navigate;
}

/**
 * Both requests run side by side, and if either fails the whole load fails, because links can't be
 * judged from wards alone. Inactive wards are dropped here, so they appear neither in the list nor
 * in the picker.
 */
const loadWards = async (signal: AbortSignal) => {
  const [wards, departments] = await Promise.all([
    bedManagementService.getWards(undefined, signal),
    departmentsService.getForNewWork(undefined, signal),
  ]);
  return { wards: wards.filter(isActiveWard), departments: departments.map(each => departmentOf(each)) };
};

/** The wards that serve a department. */
export function DepartmentWardsSection({ department, onNavigate }: DepartmentWardsSectionProps) {
  const { name } = department;
  // Hides the link and unlink buttons without the right to update wards; the list itself stays
  // readable.
  const mayLink = usePermissions().has('ward', 'update');
  const prompt = usePrompt();
  const [isOpen, setOpen] = useState(false);
  // The id of the ward picked, not the ward itself, so it can be looked up in the current list
  // when Link is pressed.
  const [chosen, setChosen] = useState('');
  const loaded = useLoaded({ load: loadWards, changes: ['wards', 'departments'] });
  const known = loaded.data?.departments ?? [];
  // The list for new work may lack the department on show. It is added then, because the link
  // rules get this list to match wards with departments and must find this one in it. If it is
  // there already it isn't added twice.
  const all = known.some(({ _id }) => _id === department._id) ? known : [...known, department];
  // With link true the department is added to the ward, with false it is taken off.
  const change = useAction(
    async ({ id }: Ward, link: boolean) => {
      // Somebody else may have changed the ward since the list was read.
      const ward = await bedManagementService.getWardById(id);
      // Gives either the ward's new department ids or a string that says why the change can't be
      // made.
      const departmentIds = changedLinks(ward, { department, all, link });
      // Thrown before anything is saved, so a refused change leaves the ward as it was and
      // surfaces as the action's error.
      if (typeof departmentIds === 'string') throw new Error(departmentIds);
      // Sends the new ids along with those the ward had when it was read a moment ago. Both come
      // from the same fresh ward, not from the list on the screen; a ward with no known
      // departments counts as having none.
      await bedManagementService.updateWard(
        id,
        { departmentIds },
        { departmentIds: departmentsOfWard(ward, all) ?? [] },
      );
    },
    {
      reload: loaded,
      failed: 'Could not change the ward.',
      // Runs after unlinking too, so an open picker closes and its choice is forgotten in both
      // cases.
      onDone: () => {
        setOpen(false);
        setChosen('');
      },
    },
  );
  // Only unlinking asks first; linking starts straight from the picker's button.
  const unlink = async (ward: Ward) => {
    const agreed = await prompt.confirm({
      title: `Unlink ${ward.name} from ${name}?`,
      message: 'Its beds stay as they are, but no longer count as beds of this department.',
      confirmLabel: 'Unlink',
      danger: true,
    });
    if (agreed) await change.run(ward, false);
  };

  const wards = loaded.data?.wards ?? [];
  // Judged against the full department list as well as this department, which is why the load
  // brings both.
  const linked = wards.filter(ward => isLinked(ward, department, all));
  // Compares by object identity, which works because linked was filtered from this very array.
  // Each loaded ward thus lands in exactly one of the two lists.
  const others = wards.filter(ward => !linked.includes(ward));
  return (
    <PageCard
      title="Wards"
      count={loaded.data && linked.length}
      flush
      tools={
        mayLink &&
        others.length > 0 && (
          <Button
            variant="default"
            size="xs"
            onClick={() => {
              // Opening or closing the picker also clears the last error, so an old failure
              // doesn't stand beside a new attempt.
              setOpen(!isOpen);
              change.clearError();
            }}
          >
            {isOpen ? 'Close' : '+ Link ward'}
          </Button>
        )
      }
    >
      <ActionError of={change} m="md" />
      {isOpen && (
        <Group p="md" wrap="nowrap">
          <Select
            aria-label="Ward to link"
            placeholder="Choose a ward…"
            data={others.map(({ id, name: ward, type }) => ({
              value: id,
              label: `${ward} · ${wardTypeLabel(type)}`,
            }))}
            value={chosen || null}
            onChange={id => setChosen(id ?? '')}
            searchable
            flex={1}
          />
          <Button
            disabled={!chosen || change.busy}
            onClick={() => change.run(others.find(({ id }) => id === chosen)!, true)}
          >
            {change.busy ? 'Linking…' : 'Link'}
          </Button>
        </Group>
      )}
      <Loaded from={loaded} failed="Could not load the wards.">
        {() =>
          linked.length === 0 ? (
            <p className="da-nothing">No wards linked to this department yet.</p>
          ) : (
            <Rows label="Wards" rows={linked}>
              {ward => (
                <Row
                  key={ward.id}
                  title={
                    onNavigate ? <span title="Open this ward in Beds & Wards">{ward.name}</span> : ward.name
                  }
                  detail={`${wardTypeLabel(ward.type)} · ${ward.occupiedBeds ?? '—'}/${ward.totalBeds} beds`}
                  onOpen={onNavigate && (() => onNavigate('beds', { wardId: ward.id }))}
                >
                  {mayLink && (
                    <Button
                      variant="subtle"
                      color="gray"
                      size="compact-sm"
                      aria-label={`Unlink ${ward.name} from this department`}
                      title="Unlink from this department"
                      disabled={change.busy}
                      onClick={() => unlink(ward)}
                    >
                      <IconX size={16} />
                    </Button>
                  )}
                </Row>
              )}
            </Rows>
          )
        }
      </Loaded>
    </PageCard>
  );
}
