import { counted } from '#core/display/counts';
import { addDaysIso } from '#core/display/facilityTime';
import type { ImportReport } from '#ui/files/ImportDialog';
import type { AssetImport, MaintenanceAsset } from '../services/maintenanceRecords';

const SOON_DAYS = 7;

/** Its next servicing is due within a week, or late. */
export const isServicingDue = (
  { nextService }: Pick<MaintenanceAsset, 'nextService'>,
  today: string,
): boolean => nextService !== '' && nextService <= addDaysIso(today, SOON_DAYS);

/** By place or by trade; what has no trade comes last. */
export const inOrder = (
  assets: readonly MaintenanceAsset[],
  by: 'location' | 'trade',
): MaintenanceAsset[] => {
  const place = (asset: MaintenanceAsset) => (by === 'trade' ? asset.trade || 'zz' : asset.location);
  return [...assets].sort(
    (a, b) => place(a).localeCompare(place(b)) || a.code.localeCompare(b.code, 'en', { numeric: true }),
  );
};

/** "13 assets across 1 location." */
export function placesText(assets: readonly MaintenanceAsset[]): string {
  const places = new Set(assets.map(({ location }) => location)).size;
  return `${assets.length} assets across ${counted(places, 'location')}.`;
}

const FIRST = 20;

/** What a trial import says: what is skipped, then what would be added, each with its line in the file. */
export function importReport({ count, problems, preview }: AssetImport): ImportReport {
  const lineOf = (text: string) => Number(/\d+/.exec(text)?.[0] ?? 0);
  const skipped = new Set(problems.map(lineOf));
  // The first line names the columns.
  const lines = Array.from({ length: preview.length + skipped.size }, (_, at) => at + 2).filter(
    line => !skipped.has(line),
  );
  return {
    ready: count,
    summary: [
      `${count} assets will be added${count > FIRST ? ' (the first 20 shown)' : ''}`,
      problems.length > 0 && `${counted(problems.length, 'row')} skipped`,
    ]
      .filter(Boolean)
      .join(' · '),
    rows: [
      ...problems.map(text => ({ line: lineOf(text), text, wrong: true })),
      ...preview.map(({ name, location, trade, serial }, at) => ({
        line: lines[at] ?? 0,
        name,
        text: [location, trade, serial].filter(Boolean).join(', '),
      })),
    ],
  };
}
