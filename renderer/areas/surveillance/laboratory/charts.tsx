import { HBarChart, type HBarChartProps } from '../shared/HBarChart';
import { type Segment, SplitBar } from '../shared/SplitBar';

const PALETTE = ['#3B82F6', '#8B5CF6', '#10B981', '#F59E0B', '#EC4899', '#0EA5E9', '#6366F1', '#14B8A6'];

export const LabHBarChart = (props: Omit<HBarChartProps, 'palette'>) => (
  <HBarChart {...props} palette={PALETTE} />
);
export const LabStatusBar = ({ segments }: { segments: readonly Segment[] }) => (
  <SplitBar segments={segments} />
);
