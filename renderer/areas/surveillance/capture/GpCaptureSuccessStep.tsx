/*
 * Shows the values of a sent form, taken from the form itself and not from an answer of the
 * server. The flag for waiting chooses between the text for a capture kept on this device and the
 * one for a capture that was added. Both cases then list the same fields, with the facility's id
 * where its name is not found.
 */
import { IconCircleCheck, IconCloudUpload } from '@tabler/icons-react';
import { CaptureFields } from './CaptureFields';
import {
  type CaptureForm,
  captureCount,
  captureDay,
  type FacilityOption,
  talliesIn,
  totalIn,
} from './captureRules';

interface GpCaptureSuccessStepProps {
  form: CaptureForm;
  facilities: readonly FacilityOption[];
  /** It was saved on this device only. */
  waits: boolean;
}

/** What was sent, once the server or the queue of this device has it. */
export function GpCaptureSuccessStep({ form, facilities, waits }: GpCaptureSuccessStepProps) {
  const tallies = talliesIn(form.counts);
  const total = captureCount(totalIn(tallies));
  // Typed counts of 3 and 0 give one row, with 03. Where no count is above zero, a single fixed
  // row with 00 stands in.
  const counted: [string, string, true][] =
    tallies.length > 0
      ? tallies.map(([name, count]) => [name, captureCount(count), true])
      : [['Acute Respiratory Infection', '00', true]];
  return (
    <div className="sgc-done">
      {waits ? (
        <>
          <IconCloudUpload size={40} aria-hidden />
          <h3>Saved on this device</h3>
          <p>There is no connection. It is sent by itself once there is one, and counts from then on.</p>
        </>
      ) : (
        <>
          <IconCircleCheck size={40} aria-hidden />
          <h3>GP CAPTURE Added</h3>
        </>
      )}
      <CaptureFields
        fields={[
          ['Date', captureDay(form.eventDate), true],
          ['Time', form.time || '—', true],
          ['Facility', (facilities.find(({ id }) => id === form.facility)?.name ?? form.facility) || '—'],
          ['Clinician', form.clinician || '—'],
          ...counted,
          ['Total Classified Cases', total],
        ]}
      />
    </div>
  );
}
