import {
  IconAlertOctagonFilled,
  IconAlertTriangleFilled,
  IconBookmarkFilled,
  IconCheck,
  IconLock,
  IconMedicalCrossFilled,
  IconSparkles,
  IconTool,
  IconUserFilled,
} from '@tabler/icons-react';
import type { WallTone } from '#ui/page/WallBoard';
import { type BedTone, bedTone } from '../vocabulary';

const SHAPES: Record<BedTone, Pick<WallTone, 'icon' | 'look'>> = {
  critical: { icon: IconAlertOctagonFilled, look: 'edge' },
  warning: { icon: IconAlertTriangleFilled, look: 'edge' },
  stable: { icon: IconUserFilled },
  available: { icon: IconCheck, look: 'fill' },
  cleaning: { icon: IconSparkles, look: 'quiet' },
  maintenance: { icon: IconTool, look: 'quiet' },
  reserved: { icon: IconBookmarkFilled, look: 'quiet' },
  in_theatre: { icon: IconMedicalCrossFilled },
  blocked: { icon: IconLock, look: 'quiet' },
};

/** In the order of the legend. */
export const WALL_TONES = Object.fromEntries(
  bedTone.codes.map(tone => [
    tone,
    { label: bedTone.label(tone), color: bedTone.color(tone), ...SHAPES[tone] },
  ]),
) as Record<BedTone, WallTone>;
