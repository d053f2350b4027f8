import { Suspense } from 'react';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { screen } from '#ui/shell/screen';
import type { DoctorPatientChartProps } from '../chart/DoctorPatientChart';
import { watchRefusedVitals } from './refusedVitals';

export type { ChartPatient } from '../chart/chartTypes';
export type { DoctorPatientChartProps };

const Chart = screen(() => import('../chart/DoctorPatientChart').then(module => module.DoctorPatientChart));

/** The doctor's view of one patient: `<DoctorPatientChart patient={row} onBack={close} />`. */
export const DoctorPatientChart = (props: DoctorPatientChartProps) => (
  <Suspense fallback={<SkeletonRows />}>
    <Chart {...props} />
  </Suspense>
);

if (typeof window !== 'undefined') watchRefusedVitals();
