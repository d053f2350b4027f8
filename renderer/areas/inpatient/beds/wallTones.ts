/*
 * Decides how a bed looks on the wall board. Colour and label come from the shared vocabulary,
 * icon and look from the table here, and both are joined once when the module loads. wallToneOf
 * then picks the finished tone for a bed, with one exception for patients nobody has assessed.
 */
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
  IconUserQuestion,
} from '@tabler/icons-react';
import type { WallTone } from '#ui/page/WallBoard';
import type { Bed } from '../services/bedManagementService';
import { bedToneOf } from '../shared/bedFacts';
import { type BedTone, bedTone } from '../vocabulary';

/**
 * Typed as a Record over BedTone, so a new tone does not compile until it has a shape here.
 */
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

/** Whoever lies there, and nobody has said how they are: from afar that must not read as "Stable". */
export const NOT_ASSESSED: WallTone = { label: 'Not assessed', color: 'neutral', icon: IconUserQuestion };

export function wallToneOf(bed: Bed): WallTone {
  const tone = bedToneOf(bed);
  // An occupied bed without a patientCondition whose tone comes out as 'stable' gets NOT_ASSESSED.
  // With a condition entered it stays "Stable", and tones such as 'critical' are never touched.
  const isUnknown = tone === 'stable' && bed.status === 'occupied' && !bed.patientCondition;
  return isUnknown ? NOT_ASSESSED : WALL_TONES[tone];
}
