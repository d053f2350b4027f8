import { Tag } from '#ui/badges/Tag';
import type { Live } from './useLive';

interface LiveSignProps {
  of: Pick<Live, 'isLive'>;
  /** What it means here, on pointing at it. */
  live?: string;
  deaf?: string;
}

/** Whether what others change shows by itself: a still screen must not pass for a quiet ward. */
export function LiveSign({
  of,
  live = 'Changes by others show at once',
  deaf = 'No live connection: changes by others show late',
}: LiveSignProps) {
  return (
    <span role="status">
      <Tag dot className="ui-live" color={of.isLive ? 'good' : 'warning'} title={of.isLive ? live : deaf}>
        {of.isLive ? 'Live' : 'Not live'}
      </Tag>
    </span>
  );
}
