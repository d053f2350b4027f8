import { Oldness } from '#ui/data/Loaded';
import type { AnalyticsSection } from '../shared/useAnalyticsSection';

/** One line above tiles of several sections, as soon as a figure among them is not of now. */
export function TilesOldness({ of }: { of: readonly AnalyticsSection<unknown>[] }) {
  const old = of.find(({ data, of: state }) => data !== undefined && (state.fromCache || state.error));
  return old ? <Oldness from={old.of} /> : null;
}
