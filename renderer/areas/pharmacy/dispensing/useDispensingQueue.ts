import { useDebouncedValue } from '@mantine/hooks';
import { useMemo, useRef } from 'react';
import { asNumber, type Fields, firstOf } from '#core/kit/answers';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { dispenseFigures } from '../home/homeFigures';
import { isContraindicated } from '../prescriptions/cdsAlertTier';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { type RecalledStockKeys, readOpenRecalls } from '../services/recalledStock';
import type { PharmacyPeriod } from '../vocabulary';
import { fitsSearch, isQueued } from './queueRules';

const NONE: RecalledStockKeys = new Set();
const DEPARTMENTS = ['IPD', 'OPD', 'ED'];

/** What waits to be dispensed, and what has to be known of it. */
export function useDispensingQueue() {
  const [search, setSearch] = useKept('pharmacy queue search', '');
  const [department, setDepartment] = useKept('pharmacy queue department', '');
  const [priority, setPriority] = useKept('pharmacy queue priority', '');
  const [period] = useKept<PharmacyPeriod>('pharmacy period', 'daily');
  const [typed] = useDebouncedValue(search.trim(), 400);
  const queue = useLoaded({
    remember: 'pharmacy queue',
    view: [typed, department, priority],
    load: signal => {
      const filters = {
        ...(typed && { search: typed }),
        ...(department && { department }),
        ...(priority && { priority }),
      };
      return pharmacyService.getPendingDispensing(filters, signal);
    },
    changes: ['orders', 'dispensing', 'prescriptions'],
  });
  const figures = useLoaded({
    choice: [period],
    load: async signal => {
      // Each of them is worth showing without the other.
      const [stats, counter] = await Promise.all([
        pharmacyService.getStats({ period }, signal).catch((): Fields => ({})),
        pharmacyService.getDispenseDashboard(undefined, signal).catch((): Fields => ({})),
      ]);
      const { newDispensing, newOrders, todayOrders, todayDispensing } = stats;
      return {
        ...dispenseFigures(counter),
        newCount: asNumber(firstOf(newDispensing, newOrders, todayOrders, todayDispensing)),
      };
    },
    changes: ['orders', 'dispensing'],
  });
  const recalls = useLoaded({
    remember: 'pharmacy open recalls',
    load: readOpenRecalls,
    changes: ['stock-inventory'],
  });
  const referred = useLoaded({
    load: async signal => {
      const found = await pharmacyService.getReferredOrders(1, 1, 'pending', 'outbound', signal);
      return found.total ?? found.rows.length;
    },
    changes: ['medications', 'referred-orders'],
  });

  const all = queue.data?.rows;
  const rows = useMemo(
    () =>
      (all ?? [])
        .filter(row => isQueued(row) && fitsSearch(row, search))
        // What may harm its patient is settled first; all else stays in the server's order of work.
        .sort((a, b) => Number(isContraindicated(b)) - Number(isContraindicated(a))),
    [all, search],
  );
  // Departments that have nothing now stay on offer, once they were seen.
  const seen = useRef(new Set(DEPARTMENTS));
  for (const row of all ?? []) seen.current.add(row.department);
  return {
    queue,
    rows,
    period,
    figures: figures.data,
    recalls: recalls.data ?? NONE,
    /** Marks that make rows higher: these wait a moment for them. */
    marks: [recalls],
    /** How many the server has beyond what it sent. */
    missing: Math.max(0, (queue.data?.total ?? 0) - (all?.length ?? 0)),
    /** Recalled stock would look like any other. */
    areRecallsUnknown: Boolean(recalls.error) && !recalls.data,
    referred: referred.data ?? 0,
    departments: [...seen.current],
    isSearching: search !== '' || department !== '' || priority !== '',
    /** Changes with what is looked for. */
    asked: [search, department, priority].join(),
    /** Whether a prescription would stand in the list as it is asked for now. */
    isAskedFor: (row: PharmacyPrescriptionRow) =>
      fitsSearch(row, search) &&
      (!department || row.department === department) &&
      (!priority || row.isUrgent === (priority === 'urgent')),
    search: { value: search, onChange: setSearch },
    department: { value: department || null, onChange: (value: string | null) => setDepartment(value ?? '') },
    priority: { value: priority || null, onChange: (value: string | null) => setPriority(value ?? '') },
  };
}

export type QueueState = ReturnType<typeof useDispensingQueue>;
