import { addDaysIso } from '#core/display/facilityTime';
import type { MaintenanceAsset } from '../services/maintenanceRecords';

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
  return `${assets.length} assets across ${places} location${places === 1 ? '' : 's'}.`;
}
