/*
 * Draws the colour swatch for a burn depth and a legend built from the shared depth list, so
 * swatches and legend take their colours from the same table.
 */
import { BURN_DEPTHS, type BurnDepth } from '../services/bodyRegions';
import { BURN_COLORS } from '../shared/body-maps/bodyColors';

export const DepthSwatch = ({ depth }: { depth: BurnDepth }) => (
  <i className="bm-swatch" style={{ background: BURN_COLORS[depth] }} />
);

/** Which colour means which depth. */
export const DepthKey = () => (
  <ul className="bm-key" aria-label="Burn depth key">
    {BURN_DEPTHS.map(({ value, short }) => (
      <li key={value}>
        <DepthSwatch depth={value} />
        {short}
      </li>
    ))}
  </ul>
);
