/*
 * Shows the beds of one ward as tiles, compact tiles or a table, and lets several of them change
 * state together. Beds are sorted once and feed all three displays. A click on a tile opens its
 * bed, or ticks it while selecting. One menu serves both the ward and its beds, and the bulk
 * change works on the ticked beds, then reloads beds, wards and cleaning. Ticks, target and menu
 * are local state, which is why another ward needs a fresh mount.
 */
import { ActionIcon, Button, Group, SegmentedControl, Select, Text, VisuallyHidden } from '@mantine/core';
import { IconDots, IconLayoutGrid, IconList, IconSquares } from '@tabler/icons-react';
import { type ReactNode, useCallback, useDeferredValue, useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { asText } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useInSight } from '#ui/data/useInSight';
import { useKept } from '#ui/data/useKept';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import { type RowAction, RowMenu } from '#ui/table/RowMenu';
import type { Bed, Ward } from '../services/bedManagementService';
import { bedToneOf, byBedNumber, placeOf } from '../shared/bedFacts';
import type { BedRights } from '../shared/useBedRights';
import { BED_STATUSES, MANUAL_BED_STATUSES } from '../vocabulary';
import { BedTile, CompactTile } from './BedTile';
import { bedActions, type OpenedOfBed } from './bedActions';
import { bedColumnsWith } from './bedColumns';
import { applyBulkBedStatus, bedsToChange } from './bulkStatus';
import type { BedsState } from './useBedsPage';

/**
 * Just the states that may be set by hand are offered as a target, with the labels used for bed
 * states elsewhere.
 */
const TARGETS = MANUAL_BED_STATUSES.map(value => ({ value, label: BED_STATUSES[value].label }));

/**
 * The icon is hidden from screen readers, so the name is given as hidden text too; the title
 * serves the mouse.
 */
const ModeIcon = ({ icon: Icon, name }: { icon: typeof IconList; name: string }) => (
  <span title={name} className="bw-mode">
    <Icon size={16} aria-hidden />
    <VisuallyHidden>{name}</VisuallyHidden>
  </span>
);
const MODES = [
  { value: 'tiles', label: <ModeIcon icon={IconLayoutGrid} name="Tiles" /> },
  { value: 'compact', label: <ModeIcon icon={IconSquares} name="Compact tiles" /> },
  { value: 'list', label: <ModeIcon icon={IconList} name="List" /> },
];

/** More than a screen shows; the tiles below follow when these are painted. */
const AT_ONCE = 60;

interface TilesProps {
  beds: readonly Bed[];
  compact: boolean;
  /**
   * Called for each bed drawn. What it returns needs a key, since the results go straight into a
   * list.
   */
  children: (bed: Bed) => ReactNode;
}
function Tiles({ beds, compact, children }: TilesProps) {
  // The second argument is the value for the first drawing. With 150 beds that is false, so 60
  // tiles are painted, and React then draws again with true and adds the other 90. With 60 or
  // fewer all are there from the start. Later updates keep true and are not cut again.
  const isWhole = useDeferredValue(true, beds.length <= AT_ONCE);
  return (
    <div className={compact ? 'bw-tiles bw-tiles-compact' : 'bw-tiles'}>
      {(isWhole ? beds : beds.slice(0, AT_ONCE)).map(children)}
    </div>
  );
}

interface WardBedsProps {
  state: BedsState;
  ward: Ward;
  rights: BedRights;
  open: (name: OpenedOfBed, bed: Bed) => void;
  /** What can be done to the ward itself. */
  wardActions: readonly RowAction[];
}

/** The beds of one ward: tiles, small tiles or a list, and several at once. Mount it for each ward anew. */
export function WardBeds({ state, ward, rights, open, wardActions }: WardBedsProps) {
  // The list of wards is longer than the beds of a small one, which would open above the screen.
  const head = useInSight<HTMLSpanElement>(ward.id, state.highlighted === '');
  // The key does not contain the ward, so the chosen display is shared by all wards.
  const [mode, setMode] = useKept('beds mode', 'tiles');
  // Undefined means that nobody is selecting; an empty set means selecting with nothing ticked
  // yet. The two must not be merged, because the bulk bar and the meaning of a click hang on the
  // difference.
  const [ticked, setTicked] = useState<ReadonlySet<string>>();
  const [target, setTarget] = useState<string | null>(null);
  // Holds the button the menu hangs on. With a bed it is that bed's menu, without one the ward's.
  const [menu, setMenu] = useState<{ button: HTMLElement; bed?: Bed }>();
  // toSorted makes a copy, so the loaded list, which others share, keeps its order.
  const beds = useMemo(() => state.beds.data?.toSorted(byBedNumber) ?? [], [state.beds.data]);
  // Taken out of state so that the columns below depend on this function alone and not on the
  // whole state object.
  const { allocationOf } = state;
  const columns = useMemo(() => bedColumnsWith(bed => allocationOf(bed)?.admittedAt), [allocationOf]);
  // Filtering the loaded beds drops ticked ids that are no longer in the ward, so they are neither
  // counted nor sent.
  const chosen = ticked ? beds.filter(({ id }) => ticked.has(id)) : [];
  const change = useAction(
    async () => {
      const count = await applyBulkBedStatus(chosen, target ?? '');
      // Notes what was sent, so that onDone can tell it from what is ticked or chosen by the time
      // the answer arrives.
      return { count, sent: chosen.map(({ id }) => id), to: target };
    },
    {
      reload: [state.beds, state.wards, state.cleaning],
      done: ({ count }) => `${counted(count, 'bed')} changed`,
      onDone: ({ sent, to }) => {
        // What was ticked or chosen meanwhile is for the next change.
        const others = [...(ticked ?? [])].filter(id => !sent.includes(id));
        // If a and b were sent and c was ticked meanwhile, c remains. Even when nothing remains
        // this is an empty set, not undefined, so selecting goes on until Done is pressed.
        setTicked(new Set(others));
        // The target is cleared just when no bed is left over and it is still the one that was
        // sent; a newly chosen target survives.
        if (others.length === 0 && target === to) setTarget(null);
      },
      // What did change shows, and only the rest stays chosen.
      onFailed: () => void state.reload(),
    },
  );
  // The same functions from one drawing to the next: only the tiles of changed beds are drawn anew.
  const toggle = useCallback(
    (bed: Bed) =>
      setTicked(before => {
        // React notices a change by a new object, so the old set must not be altered in place.
        const next = new Set(before);
        // delete answers whether the bed was ticked: from a and b, toggling b leaves a, while
        // toggling c finds nothing to remove and adds it.
        if (!next.delete(bed.id)) next.add(bed.id);
        return next;
      }),
    [],
  );
  const openBed = useCallback((bed: Bed) => open('bed', bed), [open]);
  const admit = useCallback((bed: Bed) => open('admit', bed), [open]);
  const openMenu = useCallback((bed: Bed, button: HTMLElement) => setMenu({ button, bed }), []);
  // Worked out anew at each drawing, so an open menu follows the bed's allocation and the rights
  // instead of keeping the offers from when it was opened.
  const actionsOf = (bed: Bed) => bedActions(bed, state.allocationOf(bed), rights, open);
  // Shared by both kinds of tile. While selecting, onOpen ticks the bed instead of opening it.
  const tileProps = (bed: Bed) => ({
    bed,
    since: state.allocationOf(bed)?.admittedAt,
    highlighted: bed.id === state.highlighted,
    ticked: ticked?.has(bed.id),
    onOpen: ticked ? toggle : openBed,
  });

  return (
    <PageCard
      title={
        <>
          <span ref={head} className="ui-in-sight">
            {ward.name}
          </span>{' '}
          <span className="bw-place">
            {[placeOf(ward), `${ward.occupiedBeds ?? 0}/${ward.totalBeds} occupied`]
              .filter(Boolean)
              .join(' · ')}
          </span>
        </>
      }
      tools={
        <div className="bw-tools">
          {rights.mayEdit && (
            <Button
              variant="default"
              size="xs"
              fz="sm"
              title="Select several beds"
              disabled={change.busy}
              onClick={() => setTicked(ticked ? undefined : new Set())}
            >
              {ticked ? 'Done' : 'Select'}
            </Button>
          )}
          <SegmentedControl
            aria-label="Show beds as"
            size="xs"
            value={mode}
            onChange={setMode}
            data={MODES}
          />
          {wardActions.length > 0 && (
            <ActionIcon
              aria-haspopup="menu"
              aria-label={`Actions for ${ward.name}`}
              onClick={event => setMenu({ button: event.currentTarget })}
            >
              <IconDots size={18} />
            </ActionIcon>
          )}
        </div>
      }
    >
      {asText(ward.description) && (
        <Text size="sm" c="gray.7" mb="sm">
          {asText(ward.description)}
        </Text>
      )}
      {ticked && (
        <Group className="bw-bulk" gap="sm">
          <Text size="sm">
            {chosen.length} selected
            {target && chosen.length > 0 && `, ${bedsToChange(chosen, target).length} of them can be changed`}
          </Text>
          <Select
            aria-label="Change to"
            placeholder="Change to"
            size="xs"
            w={170}
            data={TARGETS}
            value={target}
            onChange={setTarget}
          />
          <Button
            size="xs"
            disabled={!target || bedsToChange(chosen, target).length === 0}
            loading={change.busy}
            onClick={() => change.run()}
          >
            Change state
          </Button>
        </Group>
      )}
      <ActionError of={change} />
      <Loaded from={state.beds} failed="The beds could not be loaded." empty="No beds in this ward">
        {() =>
          mode === 'list' ? (
            <div className="bw-list">
              <DataTable
                label={`Beds of ${ward.name}`}
                rows={beds}
                columns={columns}
                people
                onOpen={openBed}
                actions={actionsOf}
                selected={ticked}
                onSelect={ticked && setTicked}
                critical={bed => bedToneOf(bed) === 'critical'}
              />
            </div>
          ) : (
            <Tiles beds={beds} compact={mode === 'compact'}>
              {bed =>
                mode === 'compact' ? (
                  <CompactTile key={bed.id} {...tileProps(bed)} />
                ) : (
                  <BedTile
                    key={bed.id}
                    {...tileProps(bed)}
                    onMenu={actionsOf(bed).length > 0 ? openMenu : undefined}
                    onAdmit={rights.mayPlace ? admit : undefined}
                  />
                )
              }
            </Tiles>
          )
        }
      </Loaded>
      <RowMenu
        open={menu && { button: menu.button, actions: menu.bed ? actionsOf(menu.bed) : wardActions }}
        onClose={() => setMenu(undefined)}
      />
    </PageCard>
  );
}
