import { Text } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { patientVitals } from '../../services/patientVitals';
import { latestVitals } from './latestVitals';
import { VitalChipLine } from './VitalsChips';
import { snapshotOf, type VitalsOwner, vitalTilesOf } from './vitalSeverity';

/** What a nurse has measured of them today: an empty field does not mean that nobody has. */
export function MeasuredBefore({ patientId, owner }: { patientId: string; owner: VitalsOwner }) {
  const vitals = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => ({
      found: latestVitals(await patientVitals.getLatestVitalsSnapshot(patientId, signal)),
    }),
    changes: ['patient-vitals'],
  });
  const tiles = vitalTilesOf(snapshotOf(vitals.data?.found ?? null), owner).filter(
    ({ shown, isOfToday }) => shown !== undefined && isOfToday,
  );
  const none = vitals.error ? 'Earlier readings could not be loaded.' : 'Not measured yet today.';
  return (
    <div className="vitals-before">
      {tiles.length > 0 && <Text size="xs">Measured before</Text>}
      <VitalChipLine of={tiles} />
      {tiles.length === 0 && Boolean(vitals.data || vitals.error) && <Text size="xs">{none}</Text>}
    </div>
  );
}
