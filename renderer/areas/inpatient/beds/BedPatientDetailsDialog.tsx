import { Button, Group, Input, Textarea } from '@mantine/core';
import { formatDateTime12h } from '#core/display/dates';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { dateOnly, today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import type { Bed } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { AboutPatient } from '../shared/AboutPatient';
import { stayLength } from '../shared/bedFacts';
import { patientCondition } from '../vocabulary';

interface BedPatientDetailsDialogProps {
  bed: Bed;
  /** From the hold on the bed, where the bed does not name it. */
  admissionId: string;
  admittedAt: string | undefined;
  reload: () => Promise<void>;
  onClose: () => void;
}

/** How somebody in a bed is, what the ward must know, and when they may go home. */
export function BedPatientDetailsDialog(props: BedPatientDetailsDialogProps) {
  const { bed, admissionId, admittedAt, reload, onClose } = props;
  const name = bed.patientName || 'Patient';
  const first = {
    patientCondition: bed.patientCondition || '',
    expectedDischarge: dateOnly(bed.expectedDischarge),
    patientNotes: bed.patientNotes ?? '',
  };
  const draft = useDraft({
    first,
    meanwhile: admissionId
      ? {
          read: async () => {
            const now = await inpatientAdmissionsService.getById(admissionId);
            return {
              patientCondition: asText(now.condition ?? first.patientCondition),
              expectedDischarge: dateOnly(now.expectedDischargeDate),
              patientNotes: asText(now.patientNotes),
            };
          },
          parts: [
            {
              label: 'Patient condition',
              fields: ['patientCondition'],
              text: form => patientCondition.label(form.patientCondition),
            },
            { label: 'Notes / special instructions', fields: ['patientNotes'] },
          ],
        }
      : undefined,
    check: ({ expectedDischarge, patientCondition: condition }) => ({
      ...(!condition && { patientCondition: 'Please say how the patient is.' }),
      ...(expectedDischarge &&
        expectedDischarge !== dateOnly(bed.expectedDischarge) &&
        expectedDischarge < today() && { expectedDischarge: 'This day has passed.' }),
    }),
    save: ({ patientCondition: condition, patientNotes, expectedDischarge }, before) => {
      if (!admissionId) throw new Error('This patient has no admission record, so nothing can be kept.');
      return inpatientAdmissionsService.update(admissionId, {
        // Whoever changes only the notes judges nothing; and a colleague may have judged since when this reaches the server.
        ...(condition !== before?.patientCondition && {
          condition,
          conditionAt: serverNow().toISOString(),
        }),
        patientNotes,
        // Emptied, the server must forget it.
        expectedDischargeDate: expectedDischarge || null,
      });
    },
    reload: { reload },
    done: `${name}’s details were saved`,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  return (
    <FormDialog
      title={
        <AboutPatient
          title={`Edit Patient Details — Bed ${bed.bedNumber}`}
          patient={{ name, ...bed.patient, _id: bed.patientId }}
        />
      }
      sub={admittedAt && `Admitted: ${formatDateTime12h(admittedAt)} (${stayLength(admittedAt)})`}
      draft={draft}
      submit="Save Changes"
      onClose={onClose}
    >
      <Input.Wrapper label="Patient Condition" error={field('patientCondition').error} mb="sm">
        <Group gap="xs" role="group" aria-label="Patient Condition">
          {patientCondition.options.map(({ value, label }) => (
            <Button
              key={value}
              size="sm"
              variant={values.patientCondition === value ? 'filled' : 'default'}
              color={patientCondition.color(value)}
              aria-pressed={values.patientCondition === value}
              onClick={() => change({ patientCondition: value })}
            >
              {label}
            </Button>
          ))}
        </Group>
      </Input.Wrapper>
      <DateInput
        label="Expected Discharge"
        min={today()}
        mb="sm"
        {...field('expectedDischarge')}
        onChange={event => change({ expectedDischarge: event.target.value })}
      />
      <Textarea
        label="Notes / Special Instructions"
        placeholder="e.g. NPO after midnight, fall risk, isolation required..."
        rows={3}
        mb="md"
        {...field('patientNotes')}
      />
    </FormDialog>
  );
}
