/*
 * Collects an order for an examination in three steps and sends it to the facility's imaging
 * service. All values sit in one draft outside the steps, so the steps share them, and each step
 * states what is still missing in it. Saving fetches the patient's earlier requests afresh, asks
 * about any doubts and only then creates the request.
 */
import { Checkbox, Chip, Group, Input, Select, Textarea, TextInput } from '@mantine/core';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { RADIOLOGY_MODALITIES } from '#areas/laboratory/shared/imaging/imagingWords';
import { ORDER_PRIORITIES } from '#areas/laboratory/vocabulary';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { DiagnosisCombobox } from '#areas/patients/shared/DiagnosisCombobox';
import { type DiagnosisOption, icd10CodeOf } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { idOf } from '#core/kit/answers';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { Steps } from '#ui/page/Steps';
import { patientName } from '#ui/people/patientFacts';
import type { OrderDialogProps } from '../../shared/orderTypes';
import { imagingDoubts, knownOf } from './imagingDoubts';
import { EMPTY_IMAGING, lacksSide, SIDES, toImagingRequest, VIEWS } from './imagingRequest';
import { MissingEarlier } from './MissingEarlier';
import { OrderTitle } from './OrderTitle';
import { useDoubts } from './useDoubts';
import './order-dialogs.css';

/** A picture by the facility's own imaging service: what, of which part, and why. */
export function ImagingOrderModal({ patient, visitLink, onSuccess, onClose }: OrderDialogProps) {
  const patientId = idOf(patient);
  const { allergies } = usePatientAllergies(patient);
  const record = usePatientRecord(patientId);
  // Serves twice: for the `MissingEarlier` notice, and as the fallback when the fresh fetch during
  // saving fails.
  const earlier = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => imagingRequestsService.getPatientRequests(patientId, signal),
  });
  const ask = useDoubts();
  const draft = useDraft({
    first: EMPTY_IMAGING,
    save: async values => {
      // Comes before any request, since both the lookup of earlier orders and the new order need
      // the id.
      if (!patientId) throw new Error('Patient ID is required to place an imaging order.');
      // A colleague may have ordered the same while this was filled in.
      const before = await imagingRequestsService
        .getPatientRequests(patientId)
        .catch(() => earlier.data ?? []);
      // If the fresh fetch failed, `before` is the list loaded on opening, or an empty one if that
      // is absent too, so the failure alone does not stop the order. The question must be settled
      // before the request below is created.
      await ask(imagingDoubts(values, allergies, before, knownOf(patient, record.data)), {
        title: `Order this examination for ${patientName(patient)} anyway?`,
        confirmLabel: 'Order it',
      });
      return imagingRequestsService.createRequest(toImagingRequest(values, patient, visitLink));
    },
    done: `Imaging ordered for ${patientName(patient)}`,
    failed: 'Failed to submit imaging order.',
    // The caller hears of the success first, then the dialog closes.
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  // The key contains the patient's id, so what was typed for one patient does not turn up in the
  // order for another. The wording before it keeps this draft apart from the laboratory order of
  // the same patient.
  useKeptDraft(`imaging order ${patientId}`, draft);
  const { values, field, tick, change } = draft;
  // A modality without an entry, or none chosen yet, gives an empty list, and the Views field is
  // then left out.
  const views = VIEWS[values.modality] ?? [];
  // Sets text and code in one change, so the code is worked out anew with every change of the
  // diagnosis and not left over from the one before.
  const pickDiagnosis = (text: string, item: DiagnosisOption | null) =>
    change({ suspectedDiagnosis: text, icd10Code: icd10CodeOf(item) });

  // The views on offer depend on the modality, so choosing one empties them; otherwise views of
  // the former modality could stay in the order unseen. The draft uses an empty text for "not
  // chosen" while the control uses null, hence the conversion in both directions.
  const modality = (
    <>
      <SegmentChoice
        label="Modality"
        required
        options={RADIOLOGY_MODALITIES.options}
        value={values.modality || null}
        onChange={chosen => change({ modality: chosen ?? '', views: [] })}
      />
      <Checkbox mt="md" label="With contrast medium" {...tick('requiresContrast')} />
    </>
  );
  // Side carries no asterisk because it is not needed in every case: `lacksSide` decides from the
  // values and blocks the step through its `problem` below.
  const region = (
    <>
      <TextInput
        label="Body region"
        withAsterisk
        mb="md"
        placeholder="Chest, left wrist, abdomen …"
        {...field('bodyPart')}
      />
      <SegmentChoice
        label="Side"
        options={SIDES}
        value={values.laterality || null}
        onChange={laterality => change({ laterality: laterality ?? '' })}
      />
      {views.length > 0 && (
        <Input.Wrapper label="Views" labelElement="div" mt="md">
          <Chip.Group multiple value={values.views} onChange={chosen => change({ views: chosen })}>
            <Group gap={6} role="group" aria-label="Views">
              {views.map(view => (
                <Chip key={view} value={view} size="xs" variant="light">
                  {view}
                </Chip>
              ))}
            </Group>
          </Chip.Group>
        </Input.Wrapper>
      )}
    </>
  );
  // Only the reason itself is checked in this step. The diagnosis has a handler of its own in
  // place of `field`, because picking one fills two values.
  const reason = (
    <>
      <Textarea label="Reason for the exam" withAsterisk autosize minRows={2} mb="md" {...field('reason')} />
      <DiagnosisCombobox
        label="Suspected diagnosis"
        mb="md"
        value={values.suspectedDiagnosis}
        onChange={pickDiagnosis}
      />
      <div className="od-fields">
        <Select
          label="Priority"
          allowDeselect={false}
          data={ORDER_PRIORITIES.map(({ value, label }) => ({ value, label }))}
          {...field('priority')}
        />
        <DateTimeInput label="Scheduled for" max="" {...field('scheduledAt')} />
        <TextInput label="Place" {...field('schedulingLocation')} />
        <TextInput label="Special instructions" {...field('specialInstructions')} />
      </div>
      <Checkbox label="The patient has to be brought" {...tick('patientTransportRequired')} />
    </>
  );

  // An undefined `problem` means the step is complete. In the region step the missing region is
  // named before the missing side, so only one message stands at a time, and text made only of
  // spaces counts as missing.
  return (
    <Dialog
      title={<OrderTitle title="Order Imaging" patient={patient} />}
      size={680}
      onClose={onClose}
      onLeave={draft.leave}
      busy={draft.busy}
    >
      <ActionError of={draft} />
      <MissingEarlier from={earlier} />
      <Steps
        submit="Order imaging"
        busy={draft.busy}
        onSubmit={() => draft.submit()}
        steps={[
          {
            id: 'modality',
            label: 'Modality',
            content: modality,
            problem: values.modality ? undefined : 'Please select a modality.',
          },
          {
            id: 'region',
            label: 'Body region',
            content: region,
            problem: !values.bodyPart.trim()
              ? 'Please enter a body region.'
              : lacksSide(values)
                ? 'Choose the side, or “No side”.'
                : undefined,
          },
          {
            id: 'reason',
            label: 'Reason',
            content: reason,
            problem: values.reason.trim() ? undefined : 'Please enter the reason for the exam.',
          },
        ]}
      />
    </Dialog>
  );
}
