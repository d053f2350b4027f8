/*
 * Loads a patient's immunizations, lists them as cards and makes a vaccination card from the same
 * rows. One load feeds the count, the list and the card, so the button stays disabled until its
 * data is there. Pressing it runs the action, which puts the finished document into state, and the
 * preview is rendered for as long as that state is set.
 */
import { Button } from '@mantine/core';
import { IconVaccine } from '@tabler/icons-react';
import { useState } from 'react';
import { type Immunization, registryService } from '#areas/registries/services/registryService';
import { idOf, listOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ImmunizationCard } from '../../shared/cards/ImmunizationCard';
import { VaccinationCardPreview } from '../../shared/vaccination/VaccinationCardPreview';
import {
  generateVaccinationCard,
  type VaccinationCardDocument,
} from '../../shared/vaccination/vaccinationCard';
import type { ProfilePatientView } from '../profileView';

interface ImmunizationsSectionProps {
  patientId: string;
  view: ProfilePatientView;
}

/** Vaccinations, and the card that the family takes home. */
export function ImmunizationsSection({ patientId, view }: ImmunizationsSectionProps) {
  // Undefined means that no preview is open. Closing the preview drops the document, so the next
  // press generates it anew.
  const [card, setCard] = useState<VaccinationCardDocument>();
  const history = useLoaded({
    choice: [patientId],
    load: async signal =>
      listOf<Immunization>(
        await registryService.getPatientImmunizationHistory(patientId, undefined, signal),
        'immunizations',
      ),
    changes: ['immunization'],
  });
  // The card gets the rows already loaded, so it agrees with the list at the moment of the press.
  // The button is disabled while there is no data, so the empty array only satisfies the type. A
  // loaded list with no rows still enables the button, because an empty array is truthy. The state
  // is set after the await, so a failure leaves it as it was.
  const generate = useAction(
    async () =>
      setCard(
        await generateVaccinationCard({
          patientId,
          immunizations: history.data ?? [],
          bloodGroup: view.bloodGroup,
          guardian: view.emergencyContactName,
        }),
      ),
    { failed: 'The vaccination card could not be made.' },
  );
  return (
    <PageCard
      title="Immunizations"
      count={history.data?.length}
      flush
      tools={
        // Without the list the card would say that nothing was ever given.
        <Button
          size="xs"
          variant="default"
          leftSection={<IconVaccine size={14} />}
          loading={generate.busy}
          disabled={!history.data}
          onClick={() => generate.run()}
        >
          Vaccination card
        </Button>
      }
    >
      <ActionError of={generate} m="md" />
      <Loaded
        from={history}
        failed="The immunizations could not be loaded."
        empty="No immunizations recorded"
      >
        {rows => (
          <div className="pc-list">
            {rows.map(record => (
              <ImmunizationCard key={idOf(record)} record={record} />
            ))}
          </div>
        )}
      </Loaded>
      {card && <VaccinationCardPreview card={card} onClose={() => setCard(undefined)} />}
    </PageCard>
  );
}
