/*
 * Draws the page for beds and wards: a header with view tabs, the ward figures, one of five views,
 * and whichever dialog is open. One state object from useBedsPage is handed down, so the views and
 * dialogs work on the same loaded wards, beds, transfers and cleaning queue. A child that wants
 * one of the page's dialogs calls back with a named value; the page keeps it in `opened` and
 * BedDialogs draws it. Transfer actions take a path of their own, through useTransferActions and
 * the dialog it returns. The rights from useBedRights mostly decide whether a button or callback
 * is handed out at all.
 */
import { ActionIcon, Button } from '@mantine/core';
import { IconDeviceTv, IconPlus, IconSearch, IconSettings } from '@tabler/icons-react';
import { type ReactNode, useCallback, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { useAllThere } from '#ui/data/useAllThere';
import { useKept } from '#ui/data/useKept';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { SteadyList } from '#ui/table/SteadyList';
import type { Bed } from '../services/bedManagementService';
import { useBedRights } from '../shared/useBedRights';
import { AnalyticsView } from './AnalyticsView';
import { BedDialogs, type Opened } from './BedDialogs';
import type { OpenedOfBed } from './bedActions';
import { CleaningQueue } from './CleaningQueue';
import { InpatientSearch } from './InpatientSearch';
import { RefusedMoves } from './RefusedMoves';
import { TransferCard } from './TransferCard';
import { TransfersView } from './TransfersView';
import { fitsFilter, pendingFirst } from './transferRules';
import { Unplaced } from './Unplaced';
import { type BedsState, type DepartmentScope, useBedsPage } from './useBedsPage';
import { type TransferActions, useTransferActions } from './useTransferActions';
import { WardBeds } from './WardBeds';
import { WardFigures } from './WardFigures';
import { WardList } from './WardList';
import { WardOverview } from './WardOverview';
import './beds.css';

/**
 * One shared empty array stands in for lists that have not loaded. InpatientSearch rebuilds its
 * search function whenever a list changes identity, and a `[]` written in place would be a new
 * list on each render. `never[]` is assignable to an array of whatever element type is wanted.
 */
const NOBODY: never[] = [];

/**
 * These names are both the keys of `views` and the values of the tabs in Beds. A new name makes
 * the compiler ask for an entry in `views`, while the tab options are a separate list that has to
 * be extended as well.
 */
type View = 'wards' | 'overview' | 'transfers' | 'cleaning' | 'analytics';

export interface BedsOptions {
  /** The ward to open. */
  wardId?: string;
}

export interface BedsAndWardsPageProps extends ScreenProps {
  initialOptions?: BedsOptions | null;
  /** Inside a screen that has a frame of its own. */
  hideLayout?: boolean;
  /**
   * Goes to useBedsPage, and also hides the button for ward and bed setup, even from somebody who
   * may add wards.
   */
  departmentScope?: DepartmentScope;
}

/** Where everybody lies, which beds are free, and what waits for somebody to decide or to clean. */
export function BedsAndWardsPage(props: BedsAndWardsPageProps) {
  const { user, onNavigate, onLogout, hideLayout } = props;
  const content = <Beds {...props} />;
  if (hideLayout) return content;
  return (
    <AdminDashboardShell
      user={user}
      activePage="beds"
      breadcrumbItems={['Beds & Wards']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {content}
    </AdminDashboardShell>
  );
}

/** Not every department has beds. */
const hasNoWards = ({ scope, wards }: BedsState) => scope !== undefined && wards.data?.length === 0;

function Beds({ user, onNavigate, initialOptions, departmentScope }: BedsAndWardsPageProps) {
  const asked = initialOptions?.wardId;
  const state = useBedsPage(departmentScope, asked);
  const rights = useBedRights(user);
  // When a ward was asked for, the wards view is named as the third argument, because only that
  // view draws the beds of a single ward.
  const [view, setView] = useKept<View>('beds view', 'wards', asked ? 'wards' : undefined);
  // Holds one dialog at a time: opening another replaces it, and undefined means that none is
  // open. BedDialogs gets the same setter, so a dialog can lead on to the next one.
  const [opened, open] = useState<Opened>();
  // Called here and not inside a view, because both the transfers view and the pending list of the
  // wards view use it, and its dialog is drawn once at the end of the page.
  const transfers = useTransferActions(state, rights.mayPlace);
  // The dependency list can be empty because `open` is a state setter, which React keeps the same
  // for the life of the component.
  const openBed = useCallback((name: OpenedOfBed, bed: Bed) => open({ name, bed }), []);
  // Stays undefined until the transfers are loaded, so the tab gets no count instead of a
  // misleading 0.
  const pending = state.transfers.data?.filter(each => fitsFilter(each, 'pending'));
  // Used from the overview, which does not draw the beds of a ward: without the change of view the
  // ward would be chosen with nothing to see. WardsView calls state.showWard directly, as it is
  // already in the right place.
  const showWard = (wardId: string, bedId?: string) => {
    state.showWard(wardId, bedId);
    setView('wards');
  };

  // Functions, so that only the elements of the chosen view are created. Each view has a different
  // component at its root, so React unmounts the old one on a switch and its local state is lost;
  // what must survive belongs in this component or in `state`.
  const views: Record<View, () => ReactNode> = {
    wards: () => (
      <WardsView state={state} rights={rights} open={open} openBed={openBed} transfers={transfers} />
    ),
    overview: () => (
      <Loaded from={state.wards} failed="Could not load ward data">
        {wards => <WardOverview wards={wards} onOpen={showWard} />}
      </Loaded>
    ),
    transfers: () => (
      <TransfersView
        state={state}
        actions={transfers}
        onDirectTransfer={rights.mayPlace ? () => open({ name: 'directTransfer' }) : undefined}
      />
    ),
    // Whoever is not a doctor may mark beds clean. WardsView makes the same test for its own
    // cleaning queue, so the two have to change together.
    cleaning: () => <CleaningQueue state={state} mayClean={!rights.isDoctor} />,
    analytics: () => <AnalyticsView state={state} />,
  };
  return (
    <>
      <PageHeader
        title={
          <>
            Beds & Wards <LiveSign of={state.live} />
          </>
        }
      >
        <div className="bw-views">
          <ViewTabs
            label="View"
            value={view}
            onChange={setView}
            options={[
              { value: 'wards', label: 'Wards' },
              { value: 'overview', label: 'Overview' },
              { value: 'transfers', label: 'Transfers', count: pending?.length },
              { value: 'cleaning', label: 'Cleaning', count: state.cleaning.data?.length },
              { value: 'analytics', label: 'Analytics' },
            ]}
          />
        </div>
        {rights.mayAdd && !departmentScope && (
          <ActionIcon
            variant="default"
            size={36}
            title="Ward and bed setup"
            aria-label="Ward and bed setup"
            onClick={() => onNavigate('bedsManagement')}
          >
            <IconSettings size={18} />
          </ActionIcon>
        )}
        <Button
          variant="default"
          leftSection={<IconDeviceTv size={16} />}
          disabled={hasNoWards(state)}
          onClick={() => open({ name: 'board' })}
        >
          Bed board
        </Button>
        <Button leftSection={<IconSearch size={16} />} onClick={() => open({ name: 'finder' })}>
          Find a bed
        </Button>
      </PageHeader>
      <RefusedMoves />
      {/* The wards themselves say it in the other views. */}
      {state.wards.data && !['wards', 'overview'].includes(view) && <Oldness from={state.wards} />}
      {!hasNoWards(state) && <WardFigures wards={state.wards.data} failed={Boolean(state.wards.error)} />}
      {views[view]()}
      {transfers.dialog}
      {opened && <BedDialogs opened={opened} open={open} state={state} rights={rights} />}
    </>
  );
}

/**
 * Of the two ways to open a dialog, `open` takes the whole value, whatever the dialog needs, while
 * `openBed` builds it from a name and a bed.
 */
interface WardsViewProps {
  state: BedsState;
  rights: ReturnType<typeof useBedRights>;
  open: (next: Opened) => void;
  openBed: (name: OpenedOfBed, bed: Bed) => void;
  transfers: TransferActions;
}

/** The wards, the beds of the chosen one, and beside them what waits for somebody. */
function WardsView({ state, rights, open, openBed, transfers }: WardsViewProps) {
  // May be undefined. Then a placeholder card stands in its place while the wards load, and
  // nothing once they no longer do. WardBeds is keyed by the ward's id, so choosing another ward
  // mounts it afresh and nothing it kept for the last ward carries over.
  const { ward } = state;
  // Whoever has no bed stands above the transfers.
  const areQueuesThere = useAllThere(state.unplaced);
  // Further down, `!areBedsThere || undefined` turns false into undefined, so that React leaves
  // the attribute out. A plain false would be written as data-waits="false" and still match a
  // style rule that only asks whether the attribute exists.
  const areBedsThere = useAllThere(state.wards, state.beds);
  const addWard = () => open({ name: 'addWard' });
  const place = state.scope ? 'department' : 'facility';
  // Serves both the card for a department without wards and the ward list. Whoever may add wards
  // is invited to create the first one; others only read that there are none.
  const empty = (
    <EmptyState
      type="departments"
      title={rights.mayAdd ? 'No wards yet' : `This ${place} has no wards`}
      description={rights.mayAdd ? 'Beds stand in wards: begin with the first ward.' : undefined}
      action={rights.mayAdd ? { label: 'Add ward', onClick: addWard } : undefined}
    />
  );
  // True only with a department scope and a loaded list of length 0. While the wards load, `data`
  // is undefined, the comparison with 0 fails and the columns are drawn. A facility without wards
  // keeps the columns too, and its empty state goes to the ward list.
  if (hasNoWards(state)) {
    return (
      <PageCard flush>
        <Loaded from={state.wards} empty={empty}>
          {() => null}
        </Loaded>
      </PageCard>
    );
  }
  return (
    <div className="bw-columns">
      <PageCard
        title="Wards"
        count={state.wards.data?.length}
        flush
        tools={
          rights.mayAdd && (
            <Button variant="subtle" size="compact-sm" leftSection={<IconPlus size={14} />} onClick={addWard}>
              Add
            </Button>
          )
        }
      >
        <div className="bw-search">
          <InpatientSearch
            wards={state.wards.data ?? NOBODY}
            unplaced={state.unplaced.data ?? NOBODY}
            onChoose={({ wardId, bedId, unplaced }) => {
              // Somebody in a bed is shown there. Somebody without one has no place to show, so
              // the dialog for placing them opens instead, provided the user may place patients;
              // for others the choice has no effect.
              if (!unplaced) state.showWard(wardId, bedId);
              else if (rights.mayPlace) open({ name: 'place', stay: unplaced });
            }}
          />
        </div>
        <Loaded from={state.wards} failed="Could not load ward data" empty={empty}>
          {wards => (
            <WardList
              wards={wards}
              wardId={state.wardId}
              onChoose={state.showWard}
              onEdit={rights.mayEdit ? chosen => open({ name: 'editWard', ward: chosen }) : undefined}
            />
          )}
        </Loaded>
      </PageCard>
      {ward ? (
        <WardBeds
          key={ward.id}
          state={state}
          ward={ward}
          rights={rights}
          open={openBed}
          wardActions={[
            ...(rights.isDoctor
              ? []
              : [{ label: 'Pharmacy supply', onClick: () => open({ name: 'supply', ward }) }]),
            ...(rights.mayAdd ? [{ label: 'Add beds', onClick: () => open({ name: 'addBeds', ward }) }] : []),
            ...(rights.mayEdit
              ? [{ label: 'Edit ward', onClick: () => open({ name: 'editWard', ward }) }]
              : []),
            ...(rights.mayAdd
              ? [{ label: 'Delete ward', danger: true, onClick: () => open({ name: 'deleteWard', ward }) }]
              : []),
          ]}
        />
      ) : (
        // The list beside it says why there is no ward: what waits for somebody takes its place.
        state.wards.loading && (
          <PageCard title="Beds">
            <Loaded from={state.wards} failed="">
              {() => null}
            </Loaded>
          </PageCard>
        )
      )}
      {/* Where it stands below the beds it is shown once they are there, or a moment later: they would push it away under the pointer. */}
      <div
        className="bw-queues"
        data-first={!areQueuesThere || undefined}
        data-waits={!areBedsThere || undefined}
      >
        <Unplaced
          state={state}
          onPlace={rights.mayPlace ? stay => open({ name: 'place', stay }) : undefined}
        />
        <PendingTransfers state={state} transfers={transfers} />
        <CleaningQueue state={state} mayClean={!rights.isDoctor} />
      </div>
    </div>
  );
}

/**
 * The short list beside the beds. Its cards take their properties from the same `transfers` object
 * as the page's dialog, so an action started here is carried on there, and its error is shown
 * above the rows.
 */
function PendingTransfers({ state, transfers }: Pick<WardsViewProps, 'state' | 'transfers'>) {
  // Who waits longer becomes more urgent.
  const now = useMinute().getTime();
  // Undefined is kept while nothing is loaded. Loaded then gets a copy of the transfers with this
  // list as its data: loading and failure still come from the transfers themselves, while the
  // rows, the count and the empty text follow the derived list.
  const pending = state.transfers.data && pendingFirst(state.transfers.data, now);
  return (
    <PageCard title="Pending transfers" count={pending?.length} flush>
      <ActionError of={transfers.error} />
      <Loaded
        from={{ ...state.transfers, data: pending }}
        failed="The transfers could not be loaded."
        empty="No transfer waits for a decision"
      >
        {rows => (
          <SteadyList as="div">
            {rows.map(each => (
              <TransferCard key={each.id} brief {...transfers.cardProps(each)} />
            ))}
          </SteadyList>
        )}
      </Loaded>
    </PageCard>
  );
}
