/*
 * Draws the given segments of test status as one split bar.
 */
import { type Segment, SplitBar } from '../shared/SplitBar';

export const LabStatusBar = ({ segments }: { segments: readonly Segment[] }) => (
  <SplitBar segments={segments} />
);
