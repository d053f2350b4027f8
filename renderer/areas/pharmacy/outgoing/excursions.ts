import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from '../services/pharmacyService';
import { COLD_CHAIN_RANGE, type ColdChainReading, coldChainReadingOf } from './coldChainRules';

const NONE: readonly ColdChainReading[] = [];

/** "Fridge was at −6 °C, 31 Dec 2026", for a batch that lay in it then; else empty. */
export function excursionOf(readings: readonly ColdChainReading[], batchNumber: string): string {
  const batch = batchNumber.trim().toLowerCase();
  // The log names them as "Insulin biphasic (INBE701)".
  const found = batch && readings.find(each => each.medicines.toLowerCase().includes(`(${batch})`));
  if (!found) return '';
  const { min = 0, max } = found;
  const worst = min < COLD_CHAIN_RANGE.min ? min : (max ?? min);
  return `Fridge was at ${String(worst).replace('-', '−')} °C, ${formatDay(found.at)}`;
}

/** What was too cold or too warm, the newest first; `FridgeLogUnread` tells where it could not be had. */
export const useExcursionLog = () =>
  useLoaded({
    remember: 'pharmacy excursions',
    load: async signal => {
      // A batch may have lain in the fridge for two years.
      const { rows } = await readAllPages<Fields>((page, limit) =>
        pharmacyService.getColdChainLogs({ page, limit }, signal),
      );
      return rows.map(coldChainReadingOf).filter(each => each.isExcursion && each.medicines);
    },
    changes: ['cold-chain-logs'],
  });

/** Whoever hands out a batch has to know. */
export const useExcursions = (): readonly ColdChainReading[] => useExcursionLog().data ?? NONE;
