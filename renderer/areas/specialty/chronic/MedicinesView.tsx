import { Button, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { Enrolment } from '#areas/departments/services/enrolment';
import { PrescriptionComposer } from '#areas/doctor/shared/orderDialogs';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { MedicineNotes } from '#areas/patients/shared/medicines/MedicineNotes';
import { type MedicineSafety, useMedicineSafety } from '#areas/patients/shared/medicines/useMedicineSafety';
import { stopMedicine, useMedicineSteps } from '#areas/patients/shared/medicines/useMedicineSteps';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { usePermissions } from '#core/access/accessHooks';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { NcdViewProps } from './ConditionsView';
import type { NcdMedicine } from './ncdRecords';
import { TREATMENT_TARGETS } from './ncdWords';

interface MedicineRow extends NcdMedicine {
  classLabel: string;
  target: string;
}

const isStopped = ({ stoppedAt }: NcdMedicine) => stoppedAt !== '';

const columnsOf = (safety: MedicineSafety): Column<MedicineRow>[] => [
  {
    id: 'name',
    title: 'Medicine',
    value: row => row.medicationName,
    cell: row => (
      <CellLines>
        <MedicineLine of={medicineFactsOf(medicationOrderOf(row.row))} quiet={isStopped(row)} />
        <MedicineNotes orders={[medicationOrderOf(row.row)]} safety={safety} />
        {row.stoppedAt && (
          <small>
            Stopped {formatDay(row.stoppedAt)}
            {row.stopReason && ` – ${row.stopReason}`}
          </small>
        )}
      </CellLines>
    ),
  },
  {
    id: 'class',
    title: 'Class',
    value: row => row.classLabel,
    cell: twoLines(
      row => row.classLabel,
      row => row.target,
    ),
  },
  dayColumn('start', 'Started', row => row.startedAt, { width: 120 }),
  dayColumn('last', 'Last prescribed', row => row.lastPrescribedAt, { missing: 'Never', width: 140 }),
];

/** The medicines for chronic conditions are the patient's prescriptions: what is stopped here is stopped for everybody. */
export function MedicinesView(props: NcdViewProps & { enrolment: Enrolment }) {
  const { enrolment, catalogue, patient, canEdit, reload, onChanged } = props;
  /** Prescribing takes the place of the list; a medicine that is changed is remembered meanwhile. */
  const [prescribing, setPrescribing] = useState<{ instead?: NcdMedicine }>();
  const mayPrescribe = usePermissions().has('order', 'create') && canEdit;
  const prompt = usePrompt();
  const { patientId } = enrolment;
  const orders = useMemo(
    () => patient.medications.map(({ row }) => medicationOrderOf(row)),
    [patient.medications],
  );
  const { allergies } = usePatientAllergies({ _id: patientId });
  const safety = useMedicineSafety(patientId, allergies, orders);
  const reloadAll = {
    reload: async () => {
      await Promise.all(reload.map(each => each.reload()));
      onChanged();
    },
  };
  const steps = useMedicineSteps(
    patientName(enrolment),
    reloadAll,
    ({ _id }) => patient.medications.find(each => each._id === _id)?.alsoRunning ?? [],
  );
  const stopFormer = useAction((former: NcdMedicine) => stopMedicine(former._id, former.alsoRunning), {
    reload: reloadAll,
    done: 'The former order is stopped',
  });
  const rows = patient.medications.map(each => {
    const found = catalogue.drugClasses.find(({ code }) => code === each.drugClass);
    return {
      ...each,
      classLabel: found?.label || each.drugClass || '—',
      target: found ? TREATMENT_TARGETS.label(found.target) : '',
    };
  });
  if (prescribing) {
    const { instead } = prescribing;
    const isSigned = async () => {
      await reloadAll.reload();
      if (!instead) return;
      const former = medicineText(medicineFactsOf(medicationOrderOf(instead.row)));
      const isReplaced = await prompt.confirm({
        title: 'Stop the former order?',
        message: `${former}. Until it is stopped, pharmacy and ward go on with it beside the new one.`,
        confirmLabel: 'Stop the former order',
        cancelLabel: 'Keep both',
        danger: true,
      });
      if (isReplaced) await stopFormer.run(instead);
    };
    return (
      <PrescriptionComposer
        patient={{ ...enrolment, _id: enrolment.patientId, id: enrolment.patientId }}
        instead={instead && medicationOrderOf(instead.row)}
        onPrescribed={() => void isSigned()}
        onClose={() => setPrescribing(undefined)}
      />
    );
  }
  const { table } = steps;
  return (
    <PageCard
      title="Medicines"
      count={rows.filter(row => !isStopped(row)).length}
      flush
      tools={
        mayPrescribe && (
          <Button size="xs" variant="light" onClick={() => setPrescribing({})}>
            + Prescribe
          </Button>
        )
      }
    >
      <ActionError of={steps} />
      <ActionError of={stopFormer} />
      <Text size="sm" c="dimmed" px="md" py="sm">
        These are the patient’s prescriptions. What is stopped or changed here is stopped or changed for
        pharmacy and ward, too.
      </Text>
      <DataTable<MedicineRow>
        label="Medicines"
        people
        rows={rows}
        columns={columnsOf(safety)}
        done={isStopped}
        empty="No medicine for a chronic condition is prescribed."
        actions={medicine => {
          if (!canEdit || isStopped(medicine)) return [];
          const offered = table.actions(medicationOrderOf(medicine.row));
          return [
            mayPrescribe && { label: 'Change', onClick: () => setPrescribing({ instead: medicine }) },
            ...offered.map(each => each && (each.danger ? { ...each, label: 'Stop' } : each)),
          ];
        }}
      />
      {steps.dialog}
    </PageCard>
  );
}
