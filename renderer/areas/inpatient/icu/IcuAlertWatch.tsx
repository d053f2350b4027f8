import { Alert } from '@mantine/core';
import { IconBellOff } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import type { AboveViewsProps } from '#ui/shell/areaViews';
import { icuAdmissionsService } from '../services/icuAdmissionsService';
import { offerStay } from './alertToasts';
import { useCriticalVitalsAlerts } from './useCriticalVitalsAlerts';

/** Whoever looks after intensive care hears of a critical value on every view, not only beside the list. */
export function IcuAlertWatch({ user, onNavigate }: AboveViewsProps) {
  useEffect(
    () => offerStay(admissionId => onNavigate('icuRounds', admissionId ? { admissionId } : undefined)),
    [onNavigate],
  );
  const coverage = useLoaded({
    load: icuAdmissionsService.getMyCoverage,
    changes: ['nurse-ward-assignments', 'care-assignments'],
    every: 300_000,
  });
  // Nobody knows whether this person covers a unit: five minutes are too long to leave it at that.
  const isUnknown = Boolean(coverage.error) && !coverage.data;
  const [wasUnknown, setWasUnknown] = useState(false);
  if (isUnknown && !wasUnknown) setWasUnknown(true);
  const { reload } = coverage;
  useEffect(() => {
    if (!isUnknown) return;
    const timer = setInterval(() => void reload(), 15_000);
    return () => clearInterval(timer);
  }, [isUnknown, reload]);
  const { scope } = coverage.data ?? {};
  const unitIds = coverage.data?.unitIds ?? [];
  const covers = coverage.data !== undefined && scope !== 'none';
  // A server that names no units tells of the whole facility.
  const facilityId = getFacilityId() ?? (user.facilityId as string);
  const { isDeaf } = useCriticalVitalsAlerts({
    ...(unitIds.length > 0 ? { unitIds } : { facilityId }),
    when: covers,
    isLate: wasUnknown,
  });
  return (
    <NoticeRoom name="deaf to intensive care" awaited={false}>
      {isDeaf && (
        <Alert
          role="alert"
          color="critical"
          mb="md"
          p="xs"
          className="icu-deaf"
          icon={<IconBellOff size={18} />}
        >
          Critical values from intensive care do not arrive here: the server can't be reached. Watch the
          monitors.
        </Alert>
      )}
    </NoticeRoom>
  );
}
