import { Skeleton } from '@mantine/core';
import { ShortPager } from '#ui/table/ShortPager';

/** As high as a full board: a late one does not push away what stands below it. */
export const BoardSkeleton = ({ size }: { size: number }) => (
  <div role="status" aria-label="Loading">
    {Array.from({ length: size }, (_, row) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
      <div key={row} className="ap-board-row">
        <Skeleton height={12} width="60%" />
      </div>
    ))}
    <div style={{ visibility: 'hidden' }}>
      <ShortPager page={1} size={size} total={size + 1} onPage={() => {}} />
    </div>
  </div>
);
