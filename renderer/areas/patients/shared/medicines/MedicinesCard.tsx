import type { ReactNode } from 'react';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { DataTable, type DataTableProps } from '#ui/table/DataTable';
import { medicineColumns } from '../record/recordColumns';
import type { MedicineSafety } from './useMedicineSafety';

interface MedicinesCardProps extends Pick<DataTableProps<MedicationOrder>, 'next' | 'actions'> {
  medicines: LoadedState<MedicationOrder[]>;
  safety: MedicineSafety;
  /** Above the list. */
  children?: ReactNode;
}

/** Every medicine that was ever prescribed for a patient. */
export const MedicinesCard = ({ medicines, safety, next, actions, children }: MedicinesCardProps) => (
  <PageCard title="Medicines" count={medicines.data?.length} flush>
    {children}
    <Loaded
      from={medicines}
      also={[safety]}
      failed="The medicines could not be loaded."
      empty="No medicines prescribed"
    >
      {rows => (
        <DataTable
          label="Medicines"
          rows={rows}
          columns={medicineColumns(safety)}
          pageSize={25}
          next={next}
          actions={actions}
        />
      )}
    </Loaded>
  </PageCard>
);
