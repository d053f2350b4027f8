/*
 * Offers to fill the empty fields of a reply from the patient's overseas summary. It loads the
 * patient's uploads, keeps those recognised as FHIR summaries and renders nothing if there are
 * none; one summary gives a button, several give a select. Choosing one fetches a draft and merges
 * it into the form as it stands when the answer arrives, and the parent gets the result through
 * `onFill`.
 */
import { Button, Select, Text } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { previousUploadsService } from '#areas/patients/services/previousUploadsService';
import { asText, type Fields } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import {
  canReviewOverseasSummary,
  isFhirSummaryDocument,
  overseasSummariesService,
} from '../../services/overseasSummariesService';
import type { CounterReferral } from '../../services/referral';
import { isBlank } from '../../shared/joinedText';

interface OverseasSummaryFillProps {
  patientId: string;
  form: CounterReferral;
  /**
   * Receives the whole merged form, not just the filled fields.
   */
  onFill: (form: CounterReferral) => void;
  disabled?: boolean;
}

/** Only what nobody has written yet is filled in. */
const filledFrom = (form: CounterReferral, draft: Fields): CounterReferral => ({
  ...form,
  ...Object.fromEntries(
    Object.entries(draft).filter(([name, value]) => !isBlank(value) && isBlank(form[name])),
  ),
});

/** Begins the reply with what the patient's summary from abroad says. */
export function OverseasSummaryFill({ patientId, form, onFill, disabled }: OverseasSummaryFillProps) {
  const [isFilled, setIsFilled] = useState(false);
  // Nothing is requested without a patient id or for a user who may not review such summaries; the
  // list then stays empty and the component invisible.
  const uploads = useLoaded({
    choice: [patientId],
    when: patientId !== '' && canReviewOverseasSummary(getCurrentUser()),
    load: signal => previousUploadsService.list(patientId, {}, signal),
  });
  // Somebody may write on, or cancel, before the summary has come.
  const latest = useRef<Pick<OverseasSummaryFillProps, 'form' | 'onFill'>>(undefined);
  // Without a dependency list this runs after every render, so the ref holds the newest form and
  // callback. On unmount it is emptied.
  useEffect(() => {
    latest.current = { form, onFill };
    return () => {
      latest.current = undefined;
    };
  });
  const fill = useAction(
    async (summaryId: string) => {
      const draft = await overseasSummariesService.counterReferralDraft(patientId, summaryId);
      // Using the `form` of the click instead would overwrite what was typed during the request.
      // After an unmount the ref is undefined and the answer is dropped.
      latest.current?.onFill(filledFrom(latest.current.form, draft));
    },
    {
      done: false,
      failed: 'Could not read the overseas summary.',
      onDone: () => setIsFilled(true),
    },
  );
  const summaries = (uploads.data ?? []).filter(isFhirSummaryDocument);
  const [first] = summaries;
  if (!first) return null;
  return (
    <div>
      <ActionError of={fill} />
      {summaries.length === 1 ? (
        <Button
          size="xs"
          variant="default"
          disabled={disabled}
          loading={fill.busy}
          onClick={() => fill.run(first.id)}
        >
          Fill from the overseas summary
        </Button>
      ) : (
        <Select
          placeholder="Fill from an overseas summary…"
          aria-label="Fill from an overseas summary"
          disabled={disabled || fill.busy}
          data={summaries.map(each => ({ value: each.id, label: each.caption || asText(each.fileName) }))}
          value={null}
          onChange={id => id && fill.run(id)}
        />
      )}
      {(fill.busy || isFilled) && (
        <Text size="xs" c="gray.7" mt={4} role="status">
          {fill.busy ? 'Filling…' : 'Filled from the overseas summary. Check every field before saving.'}
        </Text>
      )}
    </div>
  );
}
