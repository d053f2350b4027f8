/*
 * Shows the facility's level as a badge, with a second badge while the level is provisional, and
 * nothing when there is no level information.
 */
import { Badge } from '@mantine/core';
import type { CSSProperties } from 'react';
import { getFacilityLevelInfo, useFacilityFeatures } from '#core/access/features';

/** The facility's level in the breadcrumb, such as "L4 · District hospital". */
export function FacilityLevelBadge({ style }: { style?: CSSProperties }) {
  // Called for its effect on rendering; the level itself comes from a plain call below.
  useFacilityFeatures();
  const info = getFacilityLevelInfo();
  if (!info) return null;
  // A missing code or label leaves no stray separator.
  const text = [info.levelCode, info.levelLabel].filter(Boolean).join(' · ');
  const title = `${info.schemeName ?? ''}${info.provisional ? ' — provisional, awaiting confirmation' : ''}`;
  return (
    <span className="sh-level" style={style} title={title}>
      <Badge color="blue" variant="light" tt="none">
        {text}
      </Badge>
      {info.provisional && (
        <Badge color="yellow" variant="light" tt="none">
          Provisional
        </Badge>
      )}
    </span>
  );
}
