/*
 * Shows a patient's immunisations, opens the dialog for a new one and makes the vaccination card.
 * The list on screen joins the loaded history with records saved here since, and the same joined
 * list feeds the count, the card and the dialog's check against earlier doses. Saving goes through
 * RecordVaccination, which hands the stored record back to `add`; a finished card opens its
 * preview.
 */
import { Button, Group } from '@mantine/core';
import { IconPlus, IconVaccine } from '@tabler/icons-react';
import { useState } from 'react';
import { type Immunization, registryService } from '#areas/registries/services/registryService';
import type { AllergyState } from '#core/clinical/allergyState';
import { asText, firstOf, idOf, listOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import type { PatientLike } from '#ui/people/patientFacts';
import { ImmunizationCard } from '../cards/ImmunizationCard';
import { withSaved } from './immunisationRules';
import { RecordVaccination } from './RecordVaccination';
import { VaccinationCardPreview } from './VaccinationCardPreview';
import { generateVaccinationCard, type VaccinationCardDocument } from './vaccinationCard';

export interface VaccinatedPatient {
  patientId: string;
  patient: PatientLike & {
    dateOfBirth?: string;
    bloodGroup?: string;
    motherName?: string;
    guardianName?: string;
    emergencyContactName?: string;
  };
  allergyState: AllergyState;
  retryAllergies: () => void;
}

interface ImmunisationsTabProps {
  record: VaccinatedPatient;
  readOnly?: boolean;
}

/** Vaccinations given, a new one, and the card that the patient takes home. */
export function ImmunisationsTab({ record, readOnly }: ImmunisationsTabProps) {
  const { patientId, patient, allergyState, retryAllergies } = record;
  // Records saved while this tab is mounted, the latest first. They are kept beside the history so
  // that a new one shows without waiting for the reload, and they stay here after it.
  const [saved, setSaved] = useState<Immunization[]>([]);
  const [isRecording, setIsRecording] = useState(false);
  // While this is set, the preview is open; closing it puts undefined back, and the next preview
  // needs a newly made card.
  const [card, setCard] = useState<VaccinationCardDocument>();
  const history = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal =>
      listOf<Immunization>(
        await registryService.getPatientImmunizationHistory(patientId, undefined, signal),
        'immunizations',
      ),
    changes: ['immunization'],
  });
  // The history may come to hold a record that is also in `saved`, so both lists have to pass
  // through withSaved rather than be put end to end. It is an array even before anything has
  // loaded.
  const immunizations = withSaved(history.data ?? [], saved);
  // The card is made from the list as it stands at the click. The guardian is looked for in order:
  // mother, guardian, then emergency contact. The preview opens only once generateVaccinationCard
  // has succeeded; a failure is shown by ActionError above the list.
  const generate = useAction(
    async () =>
      setCard(
        await generateVaccinationCard({
          patientId,
          immunizations,
          bloodGroup: patient.bloodGroup,
          guardian: asText(firstOf(patient.motherName, patient.guardianName, patient.emergencyContactName)),
        }),
      ),
    { failed: 'The vaccination card could not be made.' },
  );
  // The record joins `saved` first, so it is in the list as the dialog closes. The reload is not
  // awaited: the dialog need not stay open for it, and a failed reload does not undo the saving.
  const add = (record: Immunization) => {
    setSaved(others => [record, ...others]);
    setIsRecording(false);
    void history.reload();
  };
  // An empty `immunizations` can mean that nothing was given or that nothing is loaded. The count,
  // the card button and `before` therefore look at history.data as well: without it the count and
  // `before` are undefined, not 0 and an empty list.
  return (
    <PageCard
      title="Immunisations"
      count={history.data && immunizations.length}
      flush
      tools={
        <Group gap="xs">
          <Button
            size="xs"
            variant="default"
            leftSection={<IconVaccine size={14} />}
            loading={generate.busy}
            // Without the list the card would say that nothing was ever given.
            disabled={!history.data}
            onClick={() => generate.run()}
          >
            Vaccination card
          </Button>
          {!readOnly && (
            <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setIsRecording(true)}>
              Record vaccination
            </Button>
          )}
        </Group>
      }
    >
      <ActionError of={generate} m="md" />
      <Loaded
        from={history}
        failed="The immunisations could not be loaded."
        isEmpty={() => immunizations.length === 0}
        empty="No immunisations recorded"
      >
        {() => (
          <div className="pc-list">
            {immunizations.map(record => (
              <ImmunizationCard key={idOf(record)} record={record} />
            ))}
          </div>
        )}
      </Loaded>
      {isRecording && (
        <RecordVaccination
          patientId={patientId}
          who={<PatientBar patient={patient} allergies={allergyState} onRetry={retryAllergies} />}
          dateOfBirth={patient.dateOfBirth}
          before={history.data && immunizations}
          onClose={() => setIsRecording(false)}
          onSaved={add}
        />
      )}
      {card && <VaccinationCardPreview card={card} onClose={() => setCard(undefined)} />}
    </PageCard>
  );
}
