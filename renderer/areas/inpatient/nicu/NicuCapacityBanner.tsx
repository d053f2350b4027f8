/*
 * Shows how full the newborn cots are, or a warning with ways to get a ward where there is none.
 * The banner decides in order: without data it draws a placeholder or nothing, without a ward the
 * warning, and otherwise counts, tags and a bar from the capacity. Both callbacks pass through it
 * to the warning, which alone uses them. The only state kept here is whether the dialog for
 * marking an existing ward is open.
 */
import { Alert, Button, Group, Progress, Text } from '@mantine/core';
import { useState } from 'react';
import type { NicuCapacity } from '#areas/registries/services/nicuCalls';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { MarkWardAsNicuDialog } from './MarkWardAsNicuDialog';

export interface NicuWardSetup {
  /** Leads to making a ward; left out for whoever may not. */
  onSetupWard?: () => void;
  /** A ward has become the newborn unit: load the capacity anew. */
  onWardsChanged?: () => void;
}

interface NicuCapacityBannerProps extends NicuWardSetup {
  capacity: NicuCapacity | undefined;
  loading: boolean;
  /** Babies in the unit without a cot. */
  unbedded?: number;
}

/** How full the newborn unit is, or what is missing where there is none. */
export function NicuCapacityBanner(props: NicuCapacityBannerProps) {
  const { capacity, loading, onSetupWard, onWardsChanged, unbedded = 0 } = props;
  if (!capacity) return loading ? <CapacityToCome /> : null;
  if (!capacity.hasNicuWard) return <NoNicuWard onSetupWard={onSetupWard} onWardsChanged={onWardsChanged} />;
  const { occupiedBeds = 0, totalBeds = 0, availableBeds = 0 } = capacity;
  const wards = capacity.wards ?? [];
  // Fullness follows the free count and not the share: 9 of 10 occupied with 0 available reads
  // "Full", with a critical bar at 90.
  const isFull = availableBeds === 0;
  // Without cots the share is 0, as dividing by zero would give the bar NaN. With 7 of 9 occupied,
  // 77.7… is rounded to 78.
  const share = totalBeds > 0 ? Math.round((occupiedBeds / totalBeds) * 100) : 0;
  return (
    <section aria-label="NICU beds" className="nicu-capacity">
      <Group gap="sm">
        <b>NICU beds</b>
        <span>
          {occupiedBeds} of {totalBeds} occupied
        </span>
        <Tag color={isFull ? 'critical' : 'good'}>{isFull ? 'Full' : `${availableBeds} free`}</Tag>
        {unbedded > 0 && (
          <Tag color="warning">{counted(unbedded, 'baby has no NICU bed', 'babies have no NICU bed')}</Tag>
        )}
        {wards.length > 1 &&
          wards.map(ward => (
            <Text key={ward.id} span size="sm" c="dimmed">
              {ward.name}: {ward.occupiedBeds ?? 0}/{ward.totalBeds ?? 0}
            </Text>
          ))}
      </Group>
      <Progress value={share} color={isFull ? 'critical' : 'info'} mt={8} aria-label="NICU occupancy" />
    </section>
  );
}

/** As high as what comes, or the babies below would move down. */
const CapacityToCome = () => (
  <section className="nicu-capacity">
    <Group gap="sm">
      <span>Loading NICU beds…</span>
    </Group>
    <Progress value={0} mt={8} aria-hidden />
  </section>
);

/**
 * Without `onSetupWard` no button is drawn, and since the dialog opens only from a button, marking
 * a ward is out of reach as well.
 */
function NoNicuWard({ onSetupWard, onWardsChanged }: NicuWardSetup) {
  // Marking a ward changes nothing in this component but the report through `onWardsChanged`. The
  // warning goes away only when the caller passes a capacity whose `hasNicuWard` is true.
  const [isMarking, setMarking] = useState(false);
  return (
    <Alert color="warning" title="No NICU ward set up.">
      {onSetupWard ? (
        <>
          Babies can’t be admitted to the NICU until there is a NICU ward with cots. Create one, or use the
          newborn ward you already have.
          <Group gap="xs" mt="sm">
            <Button variant="default" size="xs" onClick={() => setMarking(true)}>
              Use an existing ward
            </Button>
            <Button size="xs" onClick={onSetupWard}>
              Set up NICU ward
            </Button>
          </Group>
        </>
      ) : (
        'Babies can’t be admitted to the NICU until there is a NICU ward. Ask an administrator to set one up in Beds & Wards.'
      )}
      {isMarking && (
        <MarkWardAsNicuDialog onClose={() => setMarking(false)} onMarked={() => onWardsChanged?.()} />
      )}
    </Alert>
  );
}
