import { Button, Group } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { NicuAdmission } from '#areas/inpatient/services/nicuRules';
import { NicuStayFlags, NicuVitalsDialog } from '#areas/inpatient/shared/newborn';
import { patientService } from '#areas/patients/services/patientService';
import { VitalTrends } from '#areas/patients/shared/trends/VitalTrends';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { formatTemperature, withUnit } from '#core/display/measures';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';

interface VitalsViewProps {
  patient: IdentifiedPatient & { _id: string };
  /** Where the baby lies in the newborn unit. */
  stay?: NicuAdmission;
  mayMeasure: boolean;
}

const PARTS = [
  ['Blood pressure', 'bp'],
  ['Heart rate', 'heartRate'],
  ['Temperature', 'temp'],
  ['SpO₂', 'spo2'],
  ['Resp. rate', 'respiration'],
] as const;

/** What was measured of a child last, wherever that was, and how it went. */
export function VitalsView({ patient, stay, mayMeasure }: VitalsViewProps) {
  const [isLogging, setLogging] = useState(false);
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
            <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setLogging(true)}>
              Log Vitals
            </Button>
          )}
        </Group>
      }
    >
      <Loaded from={history} failed="The vital signs could not be loaded." isEmpty={() => false}>
        {lists => {
          const latest = latestVitals(undefined, lists);
          const values = {
            bp: latest?.systolicBP && `${latest.systolicBP}/${latest.diastolicBP ?? '–'}`,
            heartRate: latest?.heartRate && withUnit(latest.heartRate, 'bpm'),
            temp: latest?.temperature && formatTemperature(latest.temperature),
            spo2: latest?.oxygenSaturation && `${latest.oxygenSaturation}%`,
            respiration: latest?.respiratoryRate && withUnit(latest.respiratoryRate, '/min'),
          };
          if (!latest || !Object.values(values).some(Boolean)) return <p>Nothing was measured yet.</p>;
          return (
            <div className="bn-stack">
              <FactList
                facts={PARTS.map(([label, part]) => [
                  label,
                  values[part] && (
                    <>
                      {values[part]}{' '}
                      <small className="bn-quiet">
                        {formatDateTime(latest.measuredAt?.[part], 'short', '')}
                      </small>
                    </>
                  ),
                ])}
              />
              <VitalTrends history={lists} owner={patient} />
            </div>
          );
        }}
      </Loaded>
      {isLogging && stay && <NicuVitalsDialog admission={stay} onClose={close} />}
      {isLogging && !stay && <AddVitalsModal patient={patient} onClose={close} />}
    </PageCard>
  );
}
