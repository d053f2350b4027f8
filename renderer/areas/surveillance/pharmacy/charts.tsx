import { SplitBar } from '../shared/SplitBar';
import type { ExpiryWindows } from './stockRules';

const WINDOWS = [
  ['expired', 'Expired', '#EF4444'],
  ['in30Days', '30 days', '#F97316'],
  ['in60Days', '60 days', '#F59E0B'],
  ['in90Days', '90 days', '#EAB308'],
] as const;

/** How much has expired, and how much soon will. */
export const ExpiryWindowBar = ({ data, loading }: { data: ExpiryWindows; loading?: boolean }) => (
  <SplitBar
    loading={loading}
    segments={WINDOWS.map(([name, label, color]) => ({ label, color, value: data[name] }))}
  />
);
