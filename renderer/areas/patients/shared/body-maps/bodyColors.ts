import { type BurnDepth, type MarkGroup, markGroup } from '../../services/bodyRegions';

/** The colours of burns and marks, on screen and on paper alike. */
export const BURN_COLORS: Record<BurnDepth, string> = {
  superficial: '#fcd34d',
  superficial_partial: '#fb923c',
  deep_partial: '#dc2626',
  full: '#7a271a',
};

export const BURN_OUTLINE = '#7a271a';

const MARK_COLORS: Record<MarkGroup, string> = {
  surgical: '#1570ef',
  injury: '#d92d20',
  any: '#d92d20',
};

export const markColor = (type: string): string => MARK_COLORS[markGroup(type)];

/** The more of a region is burned, the denser its colour. */
export const burnOpacity = (fraction: number): number => 0.35 + 0.65 * fraction;
