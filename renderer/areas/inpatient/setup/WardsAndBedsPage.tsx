/*
 * Lists the wards of a facility, shows the beds of the one picked for review and opens the dialogs
 * that add, edit or delete either. The page keeps two separate choices: `reviewed`, the id of the
 * ward whose beds are shown, and `opened`, the one dialog on screen. `WardReview` loads its own
 * beds but opens dialogs through the page's `open`, so they are all drawn in one place and get
 * `wards.reload`. The rights from `useBedRights` decide which buttons and row actions appear.
 */
import { Button, Text } from '@mantine/core';
import { IconArrowLeft, IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { asText } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { getFacilityId, isDeathManagementEnabled } from '#core/session/sessionStore';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { isPostmortemAdmin } from '#ui/shell/adminNavRules';
import type { ScreenProps } from '#ui/shell/screen';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { DeleteWardOrBedDialog, type DeletionTarget } from '../beds/DeleteWardOrBedDialog';
import { type Bed, bedManagementService, type Ward } from '../services/bedManagementService';
import { bedToneOf, byBedNumber, equipmentOf, isHeld, placeOf } from '../shared/bedFacts';
import { useBedRights } from '../shared/useBedRights';
import { bedStatusLabel, bedTone } from '../vocabulary';
import { BedFormDialog } from './BedFormDialog';
import { WardFormDialog } from './WardFormDialog';
import { bedCountText, isActiveWard } from './wardRules';

/**
 * Raises the letter after each space, so "Step down unit" becomes "Step Down Unit". The first
 * letter stays as `inWords` returns it.
 */
const titled = (type: string) => inWords(type).replace(/ ./g, match => match.toUpperCase());

/**
 * In these columns `value` is the plain value of a row and `cell`, where given, is what is drawn
 * in its place.
 */
const wardColumns: Column<Ward>[] = [
  {
    id: 'name',
    title: 'Ward',
    value: ward => ward.name,
    cell: twoLines(
      ward => ward.name,
      ward => asText(ward.description),
    ),
  },
  { id: 'type', title: 'Type', value: ward => titled(ward.type) },
  { id: 'place', title: 'Place', value: placeOf },
  {
    id: 'beds',
    title: 'Beds',
    align: 'left',
    value: ward => ward.totalBeds,
    // A ward with 12 beds and a capacity of 20 reads "12 of 20 Beds", and the hint on hover spells
    // it out. Where both agree or no capacity is set there is no hint.
    cell: ward => {
      const { text, hint } = bedCountText(ward);
      return <span title={hint}>{text}</span>;
    },
  },
  {
    id: 'state',
    title: 'State',
    // `isActiveWard` looks for signs that a ward is closed, so one without any status counts as
    // active.
    value: ward => (isActiveWard(ward) ? 'Active' : 'Inactive'),
    cell: ward => <StateTag>{isActiveWard(ward) ? 'Active' : 'Inactive'}</StateTag>,
  },
];

const bedColumns: Column<Bed>[] = [
  { id: 'number', title: 'Bed', value: bed => bed.bedNumber },
  { id: 'type', title: 'Type', value: bed => inWords(bed.bedType) },
  { id: 'room', title: 'Room', value: bed => bed.roomNumber },
  {
    id: 'state',
    title: 'State',
    value: bed => bedStatusLabel(bed.status),
    // The text comes from the status alone, but the colour is worked out from the whole bed, so
    // two beds with the same label need not look the same.
    cell: bed => <Tag color={bedTone.color(bedToneOf(bed))}>{bedStatusLabel(bed.status)}</Tag>,
  },
  { id: 'equipment', title: 'Equipment', value: bed => equipmentOf(bed).join(', ') || '—' },
  {
    id: 'rate',
    title: 'Daily rate',
    align: 'right',
    value: bed => bed.dailyRate,
    // A rate of 0 is shown as a dash, like a missing one, since a rate left empty in the form is
    // stored as 0.
    cell: bed => (bed.dailyRate ? formatMoney(bed.dailyRate) : '—'),
  },
];

/**
 * What is open, told apart by `name`. One value for all three means that two dialogs can't be open
 * at once. A missing `ward` in the first or `bed` in the second means that a new one is made.
 */
type Opened =
  | { name: 'ward'; ward?: Ward; type?: string }
  | { name: 'bed'; ward: Ward; bed?: Bed }
  | { name: 'delete'; target: DeletionTarget };

export interface WardSetupOptions {
  /** The ward whose beds are shown. */
  wardId?: string;
  /** Opens the form for a new ward of this type. */
  newWardType?: string;
}

interface WardsAndBedsPageProps extends ScreenProps {
  onBack: () => void;
  /**
   * Read only when the page is first mounted, as the start of its state; a later change of these
   * options has no effect on a page that is already shown.
   */
  initialOptions?: WardSetupOptions | null;
}

/** The facility's wards and their beds, made and changed before anybody can lie in them. */
export function WardsAndBedsPage(props: WardsAndBedsPageProps) {
  const { user, onNavigate, onLogout, onBack, initialOptions } = props;
  const rights = useBedRights(user);
  const [search, setSearch] = useState('');
  // Holds the id and not the ward itself, so the review follows the reloaded list. An empty text
  // means that none is shown.
  const [reviewed, review] = useState(initialOptions?.wardId ?? '');
  // The form for a new ward opens at once only if the user may add wards; without that right the
  // requested type is ignored.
  const [opened, open] = useState<Opened | undefined>(
    initialOptions?.newWardType && rights.mayAdd
      ? { name: 'ward', type: initialOptions.newWardType }
      : undefined,
  );
  const wards = useLoaded({
    choice: [getFacilityId()],
    load: async signal => {
      // Both lists are fetched side by side. If the first fails the whole load fails, whereas a
      // failure of the second just leaves the inactive wards out.
      const [active, inactive] = await Promise.all([
        bedManagementService.getWards({}, signal),
        // Without them the list is still of use.
        bedManagementService.getInactiveWards({}, signal).catch(() => []),
      ]);
      // The map keeps one entry per id, and the later one wins. Inactive wards go in first, so a
      // ward found in both answers is listed once, with its record from the active list. The order
      // of the lists is lost in the sort by name.
      return [...new Map([...inactive, ...active].map(each => [each.id, each])).values()].sort((a, b) =>
        a.name.localeCompare(b.name),
      );
    },
    changes: ['wards', 'beds'],
  });
  // Looked up anew on each render and in the full list, so a search above does not close the
  // review. Once a ward is gone after a reload, this is undefined and its beds disappear as well.
  const ward = wards.data?.find(({ id }) => id === reviewed);
  const wanted = search.trim().toLowerCase();
  // Matches against the name and the stored type, not the type as the table words it. An empty
  // search matches every ward, and before the first answer the list is empty.
  const shown = useMemo(
    () => wards.data?.filter(({ name, type }) => `${name} ${type}`.toLowerCase().includes(wanted)) ?? [],
    [wards.data, wanted],
  );
  const close = () => open(undefined);
  // Beds that wait for a discharge still count as holding patients: 0 occupied and 1 pending gives
  // true. Missing counts are taken as 0.
  const remove = (each: Ward) =>
    open({
      name: 'delete',
      target: {
        kind: 'ward',
        id: each.id,
        name: each.name,
        holdsPatients: (each.occupiedBeds ?? 0) + (each.pendingDischargeBeds ?? 0) > 0,
      },
    });

  // The key on `WardReview` makes React build it anew for another ward, which empties its search
  // and scrolls it into view again. Without the key the old search text would be applied to the
  // next ward.
  return (
    <AdminDashboardShell
      user={user}
      activePage="beds"
      breadcrumbItems={['Beds & Wards', 'Wards & Beds setup']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Wards & Beds setup">
        <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
          Back to the beds
        </Button>
        {isPostmortemAdmin(user) && isDeathManagementEnabled() && (
          <Button variant="default" onClick={() => onNavigate('deceased', { managesBays: true })}>
            Morgue bays
          </Button>
        )}
        {rights.mayAdd && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => open({ name: 'ward' })}>
            Add ward
          </Button>
        )}
      </PageHeader>
      <PageCard title="Wards" count={wards.data?.length} flush>
        <Toolbar>
          <SearchBox value={search} onChange={setSearch} placeholder="Ward or type" />
        </Toolbar>
        <Loaded
          from={wards}
          failed="The wards could not be loaded."
          empty={
            <EmptyState
              type="departments"
              title={rights.mayAdd ? 'No wards yet' : 'This facility has no wards'}
              description={rights.mayAdd ? 'Beds stand in wards: begin with the first ward.' : undefined}
              action={
                rights.mayAdd ? { label: 'Add ward', onClick: () => open({ name: 'ward' }) } : undefined
              }
            />
          }
        >
          {() => (
            <DataTable
              label="Wards"
              rows={shown}
              columns={wardColumns}
              filtered={wanted !== ''}
              onClearFilters={() => setSearch('')}
              onOpen={each => review(each.id)}
              openLabel="Review"
              actions={each => [
                rights.mayEdit && { label: 'Edit', onClick: () => open({ name: 'ward', ward: each }) },
                rights.mayAdd && { label: 'Delete', danger: true, onClick: () => remove(each) },
              ]}
            />
          )}
        </Loaded>
      </PageCard>
      {ward && (
        <WardReview
          key={ward.id}
          ward={ward}
          mayAdd={rights.mayAdd}
          mayEdit={rights.mayEdit}
          open={open}
          onClose={() => review('')}
        />
      )}
      {opened?.name === 'ward' && (
        <WardFormDialog ward={opened.ward} type={opened.type} reload={wards.reload} onClose={close} />
      )}
      {opened?.name === 'bed' && (
        <BedFormDialog ward={opened.ward} bed={opened.bed} reload={wards.reload} onClose={close} />
      )}
      {opened?.name === 'delete' && (
        <DeleteWardOrBedDialog target={opened.target} reload={wards.reload} onClose={close} />
      )}
    </AdminDashboardShell>
  );
}

interface WardReviewProps {
  ward: Ward;
  mayAdd: boolean;
  mayEdit: boolean;
  /**
   * The setter of the page's own dialog state. Calling it replaces whatever was open there.
   */
  open: (next: Opened) => void;
  onClose: () => void;
}

/** The server answers so many beds of a ward at most. */
const MOST = 100;

/** The wards above may fill the screen. */
const intoView = (place: HTMLElement | null) => place?.scrollIntoView({ block: 'start' });

/** The beds of one ward as they were set up. */
function WardReview({ ward, mayAdd, mayEdit, open, onClose }: WardReviewProps) {
  // Separate from the page's search: that one filters loaded wards in the browser, this one is
  // sent to the server.
  const [search, setSearch] = useState('');
  const beds = useLoaded({
    view: [search.trim()],
    load: async signal => {
      // The search must run on the server because at most `MOST` beds come back; filtering those
      // here would miss the beds beyond them.
      const query = { wardId: ward.id, search: search.trim(), limit: MOST };
      const found = await bedManagementService.getAll(query, signal);
      // Keeps only beds of this ward, whatever else the answer holds. `filter` makes a new array,
      // so the sort in place does not touch the one that the service returned.
      return found.filter(({ wardId }) => wardId === ward.id).sort(byBedNumber);
    },
    changes: ['beds'],
  });
  // `intoView` is a single function outside the component, so React calls it when this element
  // appears and, with null, when it goes. An inline function would be called on each render and
  // scroll the page while somebody types.
  return (
    <div ref={intoView} style={{ marginTop: 16 }}>
      <PageCard
        title={`Beds of ${ward.name}`}
        count={beds.data?.length}
        flush
        tools={
          <span>
            {mayAdd && (
              <Button size="xs" variant="default" mr="xs" onClick={() => open({ name: 'bed', ward })}>
                Add beds
              </Button>
            )}
            <Button size="xs" variant="subtle" color="gray" onClick={onClose}>
              Close
            </Button>
          </span>
        }
      >
        <Toolbar>
          <SearchBox value={search} onChange={setSearch} placeholder="Bed or room" />
        </Toolbar>
        <Loaded from={beds} failed="Could not load beds. Please try again.">
          {rows => (
            <>
              <DataTable
                label={`Beds of ${ward.name}`}
                rows={rows}
                columns={bedColumns}
                empty="No beds in this ward"
                filtered={search.trim() !== ''}
                onClearFilters={() => setSearch('')}
                onOpen={mayEdit ? bed => open({ name: 'bed', ward, bed }) : undefined}
                openLabel="Edit"
                actions={bed => [
                  mayAdd && {
                    label: 'Delete',
                    danger: true,
                    // A single bed is judged by `isHeld`, where a ward is judged by its counts.
                    // The ward's own delete action is in the table above.
                    onClick: () =>
                      open({
                        name: 'delete',
                        target: { kind: 'bed', id: bed.id, name: bed.bedNumber, holdsPatients: isHeld(bed) },
                      }),
                  },
                ]}
              />
              {rows.length === MOST && (
                <Text size="sm" c="dimmed" p="md">
                  The first {MOST} beds. Search for the others.
                </Text>
              )}
            </>
          )}
        </Loaded>
      </PageCard>
    </div>
  );
}
