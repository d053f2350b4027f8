import { Button } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { identityFacts } from '#ui/people/patientIdentity';
import type { PendingDeath } from '../../services/death';

interface PendingDeathsProps {
  from: LoadedState<PendingDeath[]>;
  onRegister?: (death: PendingDeath) => void;
}

/** Who has died on a ward, in the emergency department or in theatre, and stands in no register yet. */
export function PendingDeaths({ from, onRegister }: PendingDeathsProps) {
  if (from.data?.length === 0 && !from.error) return null;
  return (
    <div className="de-gap">
      <PageCard title="Died, not yet registered" count={from.data?.length} flush>
        <Loaded from={from} failed="The unregistered deaths could not be loaded." empty="Nobody">
          {deaths => (
            <Rows label="Died, not yet registered" rows={deaths} pageSize={4}>
              {death => (
                <Row
                  key={death.patientId}
                  title={death.name || 'Unknown'}
                  detail={[
                    ...identityFacts(death.patient),
                    death.ward,
                    death.diedAt && `died ${formatDateTime(death.diedAt, 'short')}`,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                >
                  {onRegister && (
                    <Button size="xs" onClick={() => onRegister(death)}>
                      Register
                    </Button>
                  )}
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
      </PageCard>
    </div>
  );
}
