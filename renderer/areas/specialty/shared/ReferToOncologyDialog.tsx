import { Text, Textarea } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type PatientLike, patientName } from '#ui/people/patientFacts';
import { departmentIdOf, type OncologyDepartment } from './oncologyReferral';

interface ReferToOncologyDialogProps {
  departmentId: string;
  enrolment: PatientLike & { patientId: string; mrn?: string };
  department: OncologyDepartment;
  /** With what the reason begins, and what lists say of it. */
  reason: string;
  reasonShort: string;
  /** Under the reason. */
  hint?: string;
  placeholder?: string;
  onClose: () => void;
  onDone: () => void;
}

/** An urgent referral of a suspected cancer, within the facility. */
export function ReferToOncologyDialog(props: ReferToOncologyDialogProps) {
  const { departmentId, enrolment, department, reason, reasonShort, onClose, onDone } = props;
  const draft = useDraft({
    first: { reason },
    check: form => ({ ...(!form.reason.trim() && { reason: 'Add a reason for the referral.' }) }),
    save: form =>
      departmentWorkspaceService.createReferral(departmentId, {
        patientId: enrolment.patientId,
        referredToDepartmentId: departmentIdOf(department),
        reasonForReferral: form.reason.trim(),
        reasonShort,
        priority: 'urgent',
      }),
    done: 'Referred to Oncology.',
    failed: 'Could not refer to Oncology.',
    onDone,
  });
  return (
    <FormDialog title="Refer to Oncology" draft={draft} submit="Send referral" onClose={onClose}>
      <Text mb="md">
        <b>{patientName(enrolment)}</b>
        {enrolment.mrn && ` · ${enrolment.mrn}`} → {asText(department.name ?? department.departmentName)}{' '}
        <Tag color="urgent">Urgent</Tag>
      </Text>
      <Textarea
        label="Reason for referral"
        autosize
        minRows={4}
        placeholder={props.placeholder}
        description={props.hint}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
