/*
 * Shows four bed figures from a state that its parent has loaded, so the card itself asks no
 * server. When the figures were counted from cached beds, a note says so above them. The last ICU
 * bed being taken is marked, but a facility without ICU beds is not: 4 beds with 0 left count as
 * short, 0 with 0 do not.
 */
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import type { BedStatistics } from '../figures/hospitalSummary';

/** How many beds there are, and how many are left where it matters most. */
export function BedsCard({ from }: { from: LoadedState<BedStatistics> }) {
  return (
    <PageCard title="Beds" flush>
      <Loaded from={from} failed="Failed to load bed statistics">
        {beds => (
          <>
            {beds.saved && <p className="ov-note">Counted from the beds that this device knows.</p>}
            <dl className="ov-beds">
              <Figure label="Total beds" value={beds.totalBeds} />
              <Figure label="Occupied" value={beds.bedsOccupied} />
              <Figure label="ICU beds" value={beds.icuBeds} />
              <Figure
                label="ICU beds left"
                value={beds.icuBedsLeft}
                isShort={beds.icuBeds > 0 && beds.icuBedsLeft === 0}
              />
            </dl>
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

/**
 * False becomes undefined so that React leaves the attribute out; data-short="false" would still
 * match a style that asks for its presence.
 */
const Figure = ({ label, value, isShort }: { label: string; value: number; isShort?: boolean }) => (
  <div data-short={isShort || undefined}>
    <dt>{label}</dt>
    <dd>{value.toLocaleString('en')}</dd>
  </div>
);
