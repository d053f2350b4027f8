import { Text } from '@mantine/core';
import { type ReactNode, useEffect, useState } from 'react';
import { isCateringRequestsOn, isMaintenanceRequestsOn } from '#core/access/facilityRequests';
import { InTurn } from '#ui/data/InTurn';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Awaited, screen } from '#ui/shell/screen';
import { CardBoundary } from './CardBoundary';

const MaintenanceRequestsCard = screen(() =>
  import('#areas/maintenance/shared/MaintenanceRequestsCard').then(module => module.MaintenanceRequestsCard),
);
const CateringRequestsCard = screen(() =>
  import('#areas/catering/shared/CateringRequestsCard').then(module => module.CateringRequestsCard),
);

interface FacilityRequestCardsProps {
  /** The names of the person's own departments. */
  departments: readonly string[];
  /** Others of the facility, for what may be suggested. */
  others?: readonly string[];
  /** One of them alone: those who do the work need only the other. */
  only?: 'maintenance' | 'catering';
  /** What stands below them: it is seen once they have come. */
  below?: ReactNode;
}

/** Drawn together with the cards above it, so that it finds them still loading. */
function BelowCards({ children }: { children: ReactNode }) {
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => setDrawn(true), []);
  return (
    <InTurn ready={isDrawn} placeholder={<SkeletonRows />}>
      {() => children}
    </InTurn>
  );
}

/** What somebody asks of the teams that serve the facility: each card loads, and fails, by itself. */
export function FacilityRequestCards({ departments, others = [], only, below }: FacilityRequestCardsProps) {
  const hasMaintenance = only !== 'catering' && isMaintenanceRequestsOn();
  const hasCatering = only !== 'maintenance' && isCateringRequestsOn();
  if (!hasMaintenance && !hasCatering)
    return <Text c="gray.7">This facility does not run maintenance or catering requests in Velto.</Text>;
  return (
    <div style={{ display: 'grid', gap: 16, gridTemplateColumns: 'minmax(0, 1fr)' }}>
      {/* Together: the first would push the second away. */}
      <Awaited fallback={<SkeletonRows />}>
        {hasMaintenance && (
          <CardBoundary failed="The maintenance requests could not be shown.">
            <MaintenanceRequestsCard departments={departments} />
          </CardBoundary>
        )}
        {hasCatering && (
          <CardBoundary failed="The catering requests could not be shown.">
            <CateringRequestsCard departments={departments} others={others} />
          </CardBoundary>
        )}
        {below && <BelowCards>{below}</BelowCards>}
      </Awaited>
    </div>
  );
}
