/*
 * Lists the workshop's assets in a register that can be searched, narrowed by tabs and ordered by
 * location or trade. A click on a row opens that asset beside the list, and whatever is opened
 * from there goes onto the dialog stack, whose work order takes the same place beside the list.
 * Supervisors can also add an asset or import many from a CSV file. Both dialogs receive the same
 * loaded object as the list, so that it can be read again after a change.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { fileText } from '#ui/files/fileText';
import { ImportDialog } from '#ui/files/ImportDialog';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { MaintenanceAsset } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { useWorkshop } from '../shared/workshop';
import { ASSET_CONDITIONS, isOutOfUse, MAINTENANCE_COLLECTIONS } from '../vocabulary';
import { AssetDrawer } from './AssetDrawer';
import { AssetFormDialog } from './AssetFormDialog';
import { importReport, inOrder, isServicingDue, placesText } from './assetRules';

const columns: Column<MaintenanceAsset>[] = [
  { id: 'code', title: 'Asset', width: 100, value: row => row.code },
  { id: 'name', title: 'Name', value: row => row.name },
  { id: 'location', title: 'Location', width: 150, value: row => row.location },
  { id: 'trade', title: 'Trade', width: 140, value: row => row.trade },
  {
    id: 'servicing',
    title: 'Servicing',
    width: 200,
    // An empty servicing text reads "No plan", so the cell is not blank.
    value: row => row.servicing || 'No plan',
    whole: true,
  },
  { id: 'jobs', title: 'Jobs this year', width: 110, value: row => row.jobsThisYear },
  badgeColumn('condition', 'Condition', row => row.condition, ASSET_CONDITIONS, { width: 130 }),
];

const ORDERS = [
  { value: 'location', label: 'By location' },
  { value: 'trade', label: 'By trade' },
] as const;

/**
 * These are ids from the columns above; renaming a column's id means renaming it here too.
 */
const SPARE = ['servicing', 'jobs', 'trade'];
/**
 * The search text covers code, name, location and serial. The trade is not in it, although it has
 * a column.
 */
const textOf = ({ code, name, location, serial }: MaintenanceAsset) =>
  [code, name, location, serial].join(' ');

/**
 * The header row of the template file, which holds nothing else. The names match those in the help
 * text of the import dialog, so both have to change together.
 */
const HEAD = 'Name,Location,Trade,Make,Model,Serial,Installed';

/** The equipment that the workshop keeps running. */
export function AssetsPage({ onNavigate }: ScreenProps) {
  const { tz, isSupervisor } = useWorkshop();
  // The day at the facility, which may differ from the day on the user's own device.
  const { day: today } = useFacilityClock(tz);
  // The chosen order is kept under this key, with location as the starting value. Another key
  // would lose the choice users have made.
  const [by, setBy] = useKept<'location' | 'trade'>('maintenance assets by', 'location');
  const [isAdding, setAdding] = useState(false);
  const [isImporting, setImporting] = useState(false);
  const stack = useMaintenanceDialogStack(onNavigate);
  const loaded = useLoaded({ load: maintenanceService.assets, changes: MAINTENANCE_COLLECTIONS });
  // Stays undefined until the assets are there, so that loading is not mistaken for an empty
  // register. The sorting works on a copy and leaves the loaded list as it is.
  const rows = useMemo(() => loaded.data && inOrder(loaded.data, by), [loaded.data, by]);
  const panel = useSidePanel<MaintenanceAsset>(undefined, row => row._id);
  // The tabs are built anew when the day changes, because "Servicing due" depends on it. On 2
  // March it takes in what is due up to and including 9 March, and what is late. "All" has no
  // condition.
  const tabs: RegisterTab<MaintenanceAsset>[] = useMemo(
    () => [
      { value: 'all', label: 'All' },
      { value: 'repair', label: 'In repair', holds: ({ condition }) => isOutOfUse(condition) },
      { value: 'due', label: 'Servicing due', holds: row => isServicingDue(row, today) },
    ],
    [today],
  );
  // A work order on the stack comes before the asset drawer. The open asset is remembered
  // meanwhile, so closing the work order brings its drawer back. The key gives each asset a drawer
  // of its own, so a half-written request does not pass to the next one. An import runs twice over
  // the same text: first with false, for the report alone, then with true, to add the assets.
  return (
    <WithSidePanel
      panel={
        stack.panel ??
        (panel.open && (
          <AssetDrawer
            key={panel.open._id}
            id={panel.open._id}
            onClose={panel.close}
            onOpen={stack.open}
            onNavigate={onNavigate}
          />
        ))
      }
    >
      <PageHeader
        title="Assets"
        detail="Equipment and fixed items the hospital keeps running, by location, each with its service history."
      >
        {isSupervisor && (
          <>
            <Button variant="default" onClick={() => setImporting(true)}>
              Import
            </Button>
            <Button onClick={() => setAdding(true)}>Add asset</Button>
          </>
        )}
      </PageHeader>
      <RegisterCard
        name="maintenance assets"
        title="Asset Register"
        loaded={loaded}
        rows={rows}
        columns={columns}
        textOf={textOf}
        tabs={tabs}
        search="Search asset or location"
        empty="No assets yet. Import your equipment list or add assets one by one."
        failed="The assets could not be loaded."
        filters={<ViewTabs label="Order" value={by} onChange={setBy} options={ORDERS} />}
        onOpen={panel.show}
        openKey={panel.open?._id}
        spare={SPARE}
        foot={() => placesText(rows ?? [])}
      />
      {isAdding && <AssetFormDialog reload={loaded} onClose={() => setAdding(false)} />}
      {isImporting && (
        <ImportDialog
          title="Import assets"
          submit={count => `Add ${count} assets`}
          template={{ name: 'assets.csv', content: `${HEAD}\n` }}
          read={fileText}
          check={async csv => importReport(await maintenanceService.importAssets(csv, false))}
          apply={async csv => `${(await maintenanceService.importAssets(csv, true)).count} assets added.`}
          reload={loaded}
          onClose={() => setImporting(false)}
        >
          A CSV file with a header row. Name and Location are needed; Trade, Make, Model, Serial and Installed
          are used when present. Save an Excel list as CSV first.
        </ImportDialog>
      )}
      {stack.dialog}
    </WithSidePanel>
  );
}
