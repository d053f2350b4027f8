/*
 * Lists deaths that were recorded but are not registered yet, and offers to register one or to
 * take it back as a mistake. The caller loads the list and decides through the props which of the
 * two buttons appear. A withdrawal asks first and then announces the changed data by event, since
 * no callback is given here.
 */
import { Button } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { identityFacts } from '#ui/people/patientIdentity';
import type { PendingDeath } from '../../services/death';
import { diedText } from '../../services/deathRules';
import { useMistakenDeath } from '../record/useMistakenDeath';

interface PendingDeathsProps {
  from: LoadedState<PendingDeath[]>;
  /**
   * Without this handler the Register button is not drawn.
   */
  onRegister?: (death: PendingDeath) => void;
  /** Whether a death that never was can be taken back here. */
  mayTakeBack?: boolean;
}

/** Who has died on a ward, in the emergency department or in theatre, and stands in no register yet. */
export function PendingDeaths({ from, onRegister, mayTakeBack }: PendingDeathsProps) {
  // One action serves the whole list: while it runs, the button is disabled on each row, and the
  // arguments of the running call tell which row shows the spinner.
  const mistake = useMistakenDeath();
  // The card disappears only when an empty list has arrived without an error. While loading,
  // `data` is undefined and the skeleton shows; after a failure the card stays to say so.
  if (from.data?.length === 0 && !from.error) return null;
  // The withdrawal's error stands outside the card's loaded content, so it does not depend on the
  // rows being there.
  return (
    <div className="de-gap">
      <ActionError of={mistake} />
      <PageCard title="Died, not yet registered" count={from.data?.length} flush>
        <Loaded
          from={from}
          failed="The unregistered deaths could not be loaded."
          empty="Nobody"
          skeleton={<SkeletonRows rows={3} />}
        >
          {deaths => (
            <Rows label="Died, not yet registered" rows={deaths} pageSize={4}>
              {death => (
                <Row
                  key={death.patientId}
                  title={death.name || 'Unknown'}
                  detail={[
                    ...identityFacts(death.patient),
                    death.ward,
                    death.diedAt && `died ${diedText(death.diedAt)}`,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                >
                  {mayTakeBack && (
                    <Button
                      size="xs"
                      variant="subtle"
                      color="gray"
                      loading={mistake.running?.[0].patientId === death.patientId}
                      disabled={mistake.busy}
                      onClick={() => mistake.ask(death)}
                    >
                      Recorded by mistake
                    </Button>
                  )}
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
