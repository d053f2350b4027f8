/*
 * Collects a patient, where they came from and an optional referrer in a dialog, then enrols that
 * patient in the department. The draft checks and saves the input, and its result feeds both the
 * success message and the callbacks.
 */
import { Select, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { Enrolment } from '../services/enrolment';
import { DEFAULT_ENROLMENT_SOURCE, ENROLMENT_SOURCES } from '../vocabulary';

interface EnrolPatientPanelProps {
  departmentId: string;
  departmentName?: string;
  onEnrolled: (enrolment: Enrolment) => void;
  onClose: () => void;
}

/** Finds one of the facility's patients and enrols them in the department. */
export function EnrolPatientPanel(props: EnrolPatientPanelProps) {
  const { departmentId, departmentName = 'this department', onEnrolled, onClose } = props;
  const draft = useDraft({
    first: {
      patient: null as FoundPatient | null,
      sourceType: DEFAULT_ENROLMENT_SOURCE as string,
      referredBy: '',
    },
    // Refuses an empty choice, which is what lets the save below treat the patient as present.
    check: ({ patient }) => (patient ? {} : { patient: 'Choose the patient.' }),
    // The name is kept beside the enrolment because the success message needs it. A referrer of
    // nothing but spaces is sent as undefined rather than as blank text.
    save: async ({ patient, sourceType, referredBy }) => ({
      name: patientName(patient!),
      enrolment: await departmentWorkspaceService.enrol(departmentId, {
        patientId: idOf(patient),
        sourceType,
        referringOfficerName: referredBy.trim() || undefined,
      }),
    }),
    done: ({ name }) => `${name} is enrolled in ${departmentName}`,
    // The dialog is closed first, then the caller gets the new enrolment and can open it.
    onDone: ({ enrolment }) => {
      onClose();
      onEnrolled(enrolment);
    },
  });
  return (
    <FormDialog
      title="Enrol a patient"
      sub="Search the facility's patients by name, MRN or ID."
      draft={draft}
      submit="Enrol"
      onClose={onClose}
    >
      <PatientSearch label="Patient" required mb="md" autoFocus {...draft.field('patient')} />
      <Select
        label="Came from"
        mb="md"
        data={ENROLMENT_SOURCES.options}
        allowDeselect={false}
        {...draft.field('sourceType')}
      />
      <TextInput label="Referred by (optional)" {...draft.field('referredBy')} />
    </FormDialog>
  );
}
