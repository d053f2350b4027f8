import { Text } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { ApiError } from '#core/http/ApiError';
import { asText, inside } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';

interface RegisterCancerPatientDialogProps {
  departmentId: string;
  onClose: () => void;
  /** Gets the enrolment: the tumour form opens next, or the record of who is enrolled already. */
  onRegistered: (enrolmentId: string, isNew: boolean) => void;
}

const NOT_OPENED = 'The patient was enrolled but the record could not be opened.';

/** Enrols somebody whom the hospital knows. Namesakes are told apart before anything is written. */
export function RegisterCancerPatientDialog(props: RegisterCancerPatientDialogProps) {
  const { departmentId, onClose, onRegistered } = props;
  const [patient, setPatient] = useState<FoundPatient | null>(null);
  const prompt = usePrompt();
  const enrol = useAction(
    async (found: FoundPatient) => {
      const patientId = asText(found._id ?? found.id ?? found.patientId);
      try {
        const { _id } = await departmentWorkspaceService.enrol(departmentId, {
          patientId,
          sourceType: 'walk_in',
        });
        if (!_id) throw new Error(NOT_OPENED);
        return { _id, isNew: true };
      } catch (error) {
        // Who is a patient of the clinic already is simply opened.
        const known = error instanceof ApiError ? asText(inside(error.data).enrolmentId) : '';
        if (!known) throw error;
        return { _id: known, isNew: false };
      }
    },
    {
      done: ({ isNew }) => (isNew ? 'Registered' : 'This patient was registered already'),
      onDone: ({ _id, isNew }) => onRegistered(_id, isNew),
    },
  );
  const choose = async (found: FoundPatient | null) => {
    setPatient(found);
    if (!found) return;
    const name = patientName(found);
    const isSure = await prompt.confirm({
      title: `Register ${name} as a cancer patient?`,
      message: <IdentityLine of={found} />,
      confirmLabel: `Register ${name}`,
    });
    if (!isSure || !(await enrol.run(found))) setPatient(null);
  };
  return (
    <Dialog title="Register a cancer patient" busy={enrol.busy} onClose={onClose}>
      <ActionError of={enrol} />
      <Text size="sm" mb="md">
        Search any patient at this facility. Registering enrols them in Oncology and opens the tumour form.
      </Text>
      <PatientSearch
        label="Patient"
        placeholder="Search by name or patient ID…"
        value={patient}
        onChange={found => void choose(found)}
      />
    </Dialog>
  );
}
