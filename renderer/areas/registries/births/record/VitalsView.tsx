import { Button, Group } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { NicuStayFlags, NicuVitalsDialog, UnitNotes } from '#areas/inpatient/shared/newborn';
import { patientService } from '#areas/patients/services/patientService';
import { VitalTrends } from '#areas/patients/shared/trends/VitalTrends';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { TakeBackDialog } from '#areas/patients/shared/vitals/TakeBackDialog';
import { snapshotOf, vitalTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { isUnsentStay } from '../../services/unsentStays';

interface VitalsViewProps {
  patient: IdentifiedPatient & { _id: string };
  /** Where the baby lies in the newborn unit. */
  stay?: NicuAdmission;
  mayMeasure: boolean;
}

/** What was measured of a child last, wherever that was, and how it went. */
export function VitalsView({ patient, stay, mayMeasure }: VitalsViewProps) {
  const [isLogging, setLogging] = useState(false);
  const [isTakingBack, setIsTakingBack] = useState(false);
  const history = useLoaded({
    choice: [patient._id],
    load: signal => patientService.getVitalsHistory(patient._id, signal),
    changes: ['patient-vitals', 'nicu-vitals'],
  });
  const close = () => setLogging(false);
  return (
    <PageCard
      title="Vital signs"
      tools={
        <Group gap="md">
          {stay && <NicuStayFlags admission={stay} />}
          {mayMeasure && (
            <>
              <Button size="xs" variant="default" onClick={() => setIsTakingBack(true)}>
                Take back a reading
              </Button>
              <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setLogging(true)}>
                Log Vitals
              </Button>
            </>
          )}
        </Group>
      }
    >
      <Loaded from={history} failed="The vital signs could not be loaded." isEmpty={() => false}>
        {lists => {
          const tiles = vitalTilesOf(snapshotOf(latestVitals(undefined, lists)), patient);
          if (tiles.every(({ shown }) => shown === undefined)) return <p>Nothing was measured yet.</p>;
          return (
            <div className="bn-stack">
              <FactList
                facts={tiles.map(({ label, shown, day, severity, judgement }) => [
                  label,
                  shown !== undefined && (
                    <>
                      <span className="bn-measured" data-critical={severity > 1 || undefined}>
                        {shown} {judgement?.arrow}
                      </span>{' '}
                      <small className="bn-quiet">{day}</small>
                    </>
                  ),
                ])}
              />
              <VitalTrends history={lists} owner={patient} />
            </div>
          );
        }}
      </Loaded>
      {stay && !isUnsentStay(stay) && <UnitNotes key={stay._id} stayId={stay._id} />}
      {isTakingBack && <TakeBackDialog patient={patient} onClose={() => setIsTakingBack(false)} />}
      {isLogging && stay && <NicuVitalsDialog admission={stay} onClose={close} />}
      {isLogging && !stay && <AddVitalsModal patient={patient} onClose={close} />}
    </PageCard>
  );
}
