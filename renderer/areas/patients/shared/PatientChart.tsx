/*
 * Lets a screen show the doctor's chart without loading its code up front: the import runs through
 * `screen`, with skeleton rows as the fallback. Loading this module also starts the watch for
 * refused vitals.
 */
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Awaited, screen } from '#ui/shell/screen';
import type { DoctorPatientChartProps } from '../chart/DoctorPatientChart';
import { watchRefusedVitals } from './refusedVitals';

export type { ChartPatient } from '../chart/chartTypes';
export type { DoctorPatientChartProps };

const Chart = screen(() => import('../chart/DoctorPatientChart').then(module => module.DoctorPatientChart));

/** The doctor's view of one patient: `<DoctorPatientChart patient={row} onBack={close} />`. */
export const DoctorPatientChart = (props: DoctorPatientChartProps) => (
  <Awaited fallback={<SkeletonRows />}>
    <Chart {...props} />
  </Awaited>
);

// Runs on import, not on render; without a window nothing is started.
if (typeof window !== 'undefined') watchRefusedVitals();
