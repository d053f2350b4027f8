import { useState } from 'react';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import { medicineColumns } from '../../profile/sections/tables';
import { useMedicineSteps } from '../../shared/medicines/useMedicineSteps';
import type { PatientChartData } from '../usePatientChart';
import { SignatureDialog } from './SignatureDialog';

/** Every medicine that was prescribed, and who signed for it. */
export function MedicinesTab({ chart }: { chart: PatientChartData }) {
  const [signed, setSigned] = useState<MedicationOrder>();
  const steps = useMedicineSteps(chart.name, chart.medicines);
  return (
    <PageCard title="Medicines" count={chart.medicines.data?.length} flush>
      <ActionError of={steps} />
      <Loaded
        from={chart.medicines}
        failed="The medicines could not be loaded."
        empty="No medicines prescribed"
      >
        {rows => (
          <DataTable
            label="Medicines"
            rows={rows}
            columns={medicineColumns(chart.safety)}
            pageSize={25}
            next={steps.table.next}
            actions={order => [
              { label: 'View signature', onClick: () => setSigned(order) },
              ...steps.table.actions(order),
            ]}
          />
        )}
      </Loaded>
      {steps.dialog}
      {signed && <SignatureDialog order={signed} onClose={() => setSigned(undefined)} />}
    </PageCard>
  );
}
