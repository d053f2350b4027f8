/*
 * Sums up the form before it is handed in, names what is still missing, and takes the signature.
 * Notes are written back through `bind`, while the drawing stays in the pad, where the parent
 * fetches it through `signatureRef`. Once the case is read only, the stored signature of `found`
 * takes the place of the pad.
 */
import { Alert, Text, Textarea } from '@mantine/core';
import type { Ref } from 'react';
import { asText } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { type SignatureHandle, SignaturePad } from '#ui/inputs/SignaturePad';
import { FactList } from '#ui/page/FactList';
import type { PostmortemCase } from '../../services/postmortem';
import type { Bind } from './ExamStep';
import { type AutopsyExamination, listMissingForSubmit, summarizeAutopsyPhotos } from './examinationForm';

interface AutopsyReviewStepProps {
  found: PostmortemCase;
  form: AutopsyExamination;
  bind: Bind;
  readOnly: boolean;
  signatureRef: Ref<SignatureHandle>;
  /**
   * Tells the parent whether there is a signature, so that it can mark the step.
   */
  onSignedChange: (isSigned: boolean) => void;
}

/**
 * The answer has three states. true gives the cause from before, as in 'Yes — was “Sepsis”', false
 * gives 'No', and anything else means not answered and gives an empty text, which the list shows
 * as a dash.
 */
function changedText(form: AutopsyExamination): string {
  const { causeChangedByAutopsy: changed, findings } = form;
  if (changed === true) return `Yes — was “${asText(findings.originalCauseOfDeath) || '—'}”`;
  return changed === false ? 'No' : '';
}

/** The last look at an examination, and the signature below it. */
export function AutopsyReviewStep(props: AutopsyReviewStepProps) {
  const { found, form, bind, readOnly, signatureRef, onSignedChange } = props;
  // The same list from which the editor marks its steps, here with the full texts that also name
  // the step.
  const missing = listMissingForSubmit(form);
  // Shown only behind a cause: 'Sepsis' with 'A41.9' becomes 'Sepsis (ICD-10 A41.9)'. A code
  // without a cause leaves the dash.
  const code = asText(form.primaryCauseIcdCode);
  const cause = asText(form.primaryCauseOfDeath);
  // Both come from the stored case and not from the form. A signature that begins with
  // 'data:image' is drawn as a picture, any other text only counts as signed, and an empty one as
  // not signed. While the case can be edited the pad stands there instead, but the time of an
  // earlier signing is shown in either case.
  const { doctorSignature: signature, doctorSignedAt } = found;
  return (
    <div className="pm-stack">
      <section aria-label="Doctor notes">
        <h3>Doctor notes</h3>
        <Textarea
          label="Notes"
          autosize
          minRows={2}
          readOnly={readOnly}
          placeholder={
            readOnly
              ? undefined
              : 'Anything the reviewing admin should know (samples retained, pending results …)'
          }
          value={asText(form.doctorNotes)}
          onChange={event => bind('root')('doctorNotes', event.currentTarget.value)}
        />
      </section>
      <section aria-label="Review before submitting">
        <h3>Review before submitting</h3>
        <FactList
          facts={[
            ['Examination date', formatDay(asText(form.examinerInfo.examinationDate), 'short')],
            ['Examiner', asText(form.examinerInfo.examinerName) || '—'],
            ['Primary cause', cause ? cause + (code && ` (ICD-10 ${code})`) : '—'],
            ['Manner', asText(form.mannerOfDeath) || '—'],
            ['Cause changed by autopsy', changedText(form) || '—'],
            ['Photos attached', summarizeAutopsyPhotos(form) || 'None'],
            ['Summary', asText(form.findings.summary) || '—', true],
          ]}
        />
        {!readOnly && missing.length > 0 && (
          <Alert color="orange" mt="md" title="Still needed before you can submit:">
            {missing.join(' · ')}
          </Alert>
        )}
      </section>
      <section aria-label="Signature">
        <h3>Signature</h3>
        {!readOnly ? (
          <SignaturePad
            ref={signatureRef}
            placeholder="Sign here to submit the autopsy"
            onSignedChange={onSignedChange}
          />
        ) : signature.startsWith('data:image') ? (
          <img className="pm-signature" src={signature} alt="Doctor signature" />
        ) : (
          <Text size="sm">{signature ? 'Signed electronically.' : 'Not signed.'}</Text>
        )}
        {doctorSignedAt && (
          <Text size="sm" c="gray.7">
            Signed {formatDateTime(doctorSignedAt, 'short')}
          </Text>
        )}
      </section>
    </div>
  );
}
