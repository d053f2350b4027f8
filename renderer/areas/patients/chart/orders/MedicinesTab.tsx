import { useState } from 'react';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { ActionError } from '#ui/data/ActionError';
import { MedicinesCard } from '../../shared/medicines/MedicinesCard';
import { useMedicineSteps } from '../../shared/medicines/useMedicineSteps';
import type { PatientChartData } from '../usePatientChart';
import { SignatureDialog } from './SignatureDialog';

/** Every medicine that was prescribed, who signed for it, and what whoever prescribes can do about it. */
export function MedicinesTab({ chart }: { chart: PatientChartData }) {
  const [signed, setSigned] = useState<MedicationOrder>();
  const steps = useMedicineSteps(chart.name, chart.medicines);
  return (
    <>
      <MedicinesCard
        medicines={chart.medicines}
        safety={chart.safety}
        next={steps.table.next}
        actions={order => [
          { label: 'View signature', onClick: () => setSigned(order) },
          ...steps.table.actions(order),
        ]}
      >
        <ActionError of={steps} />
      </MedicinesCard>
      {steps.dialog}
      {signed && <SignatureDialog order={signed} onClose={() => setSigned(undefined)} />}
    </>
  );
}
