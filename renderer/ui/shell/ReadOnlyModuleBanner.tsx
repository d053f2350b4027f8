/*
 * Draws a notice above a module whose feature is read-only, and nothing when no feature is given
 * or it may be changed.
 */
import { Alert } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { getFacilityLevelInfo, isFeatureReadOnly, useFacilityFeatures } from '#core/access/features';

/** Tells that the open module can be read but not changed at this facility. */
export function ReadOnlyModuleBanner({ feature }: { feature?: string | null }) {
  // Its result is not used here. It stands before the early return because hooks must run at every
  // drawing.
  useFacilityFeatures();
  if (!feature || !isFeatureReadOnly(feature)) return null;
  const level = getFacilityLevelInfo()?.levelLabel;
  const where = level ? ` at your facility's level (${level})` : ' for your facility';
  return (
    <Alert role="status" color="yellow" icon={<IconLock size={18} />} mb="md">
      <strong>Read-only.</strong>
      {` This module is no longer available${where}. Existing records can be viewed, but new entries and changes are disabled.`}
    </Alert>
  );
}
