/*
 * Shows a dialog that gathers the parts of a NUIC, has the service compute a code from them, and
 * issues or corrects the client's code. The form is turned into parts by partsOf, which gives
 * nothing until they are complete; complete parts start a delayed preview search. Form, preview
 * and issued code then go to nuicDecision on each render, and its answer drives the save button,
 * the reason field and what is sent. After a successful save the caller's onSaved runs.
 */
import { Alert, Button, Select, SimpleGrid, Stack, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { useSearch } from '#ui/inputs/useSearch';
import { type NuicParts, type NuicPreview, type NuicState, nuicService } from '../services/nuicService';
import { formOf, missingText, nuicDecision, partsOf } from './nuicRules';

interface NuicModalProps {
  patientId: string;
  state: NuicState;
  onClose: () => void;
  onSaved: () => void;
}

const HANDS = [
  { value: 'R', label: 'Right (R)' },
  { value: 'L', label: 'Left (L)' },
];
const SEXES = [
  { value: 'M', label: 'Male' },
  { value: 'F', label: 'Female' },
  { value: 'TG', label: 'Transgender' },
];

/**
 * Warns without blocking: nothing here feeds into canSave, so a repeated code can still be saved.
 */
function Holders({ preview }: { preview: NuicPreview }) {
  const matches = (preview.possibleMatches ?? []).map(({ name, mrn }) => `${name} (${mrn})`).join(', ');
  // A count of zero or none becomes an empty string, which the filter below drops together with
  // its "and". Two matches and a count of 3 read "A (1), B (2) and 3 client(s) at other
  // facilities".
  const elsewhere = preview.elsewhereCount ? `${preview.elsewhereCount} client(s) at other facilities` : '';
  if (!matches && !elsewhere) return null;
  return (
    <Alert color="warning">
      <b>Possibly the same client.</b> This code is already held by{' '}
      {[matches, elsewhere].filter(Boolean).join(' and ')}. Codes can repeat, so check before saving; saving
      is still allowed.
    </Alert>
  );
}

/** Issues the code, or corrects it. */
export function NuicModal({ patientId, state, onClose, onSaved }: NuicModalProps) {
  // The function runs on the first render only, so a later change of the state prop does not
  // overwrite what has been typed.
  const [form, setForm] = useState(() => formOf(state));
  const current = state.issued?.nuic;
  // Undefined while a part is missing or out of range; the search text is then empty.
  const parts = partsOf(form);
  // The parts are the text of the search, so that only the answer to the newest ones counts.
  const previews = useSearch<NuicPreview>(
    parts ? JSON.stringify(parts) : '',
    async (text, signal) => [await nuicService.preview(patientId, JSON.parse(text) as NuicParts, signal)],
    { delay: 250 },
  );
  // The search works with lists, so the single preview is wrapped in an array above and unwrapped
  // here. It is undefined while there is no answer.
  const [preview] = previews.items;
  const { typed, code, needsReason, canSave } = nuicDecision(form, preview, current);
  const save = useAction(
    async () => {
      // canSave already demands complete parts; this check also narrows the type for the spread
      // below.
      if (!parts) return;
      // The typed code and the reason are sent only when they count. A reason written for a
      // differing code stays in the form after that code is cleared, but needsReason is then false
      // for a first issue and it is left out.
      await nuicService.issue(patientId, {
        ...parts,
        ...(typed && { nuic: typed }),
        ...(needsReason && { reason: form.reason.trim() }),
      });
    },
    { onDone: onSaved, failed: 'The code could not be saved. Please try again.' },
  );

  // A cleared Select hands back null, which is stored as an empty string so that each form field
  // stays a string.
  const set = (field: keyof typeof form) => (value: string | null) =>
    setForm(before => ({ ...before, [field]: value ?? '' }));
  // Supplies value and onChange together, to be spread into a TextInput.
  const text = (field: keyof typeof form) => ({
    value: form[field],
    onChange: (event: { currentTarget: { value: string } }) => set(field)(event.currentTarget.value),
  });
  // A typed code wins over the computed one here, as in nuicDecision: "Issue RORUD021ID", or
  // "Issue NUIC" while there is neither.
  const saveLabel = current ? 'Save correction' : `Issue ${code || 'NUIC'}`;

  // Submitting the form checks canSave again, beside the disabled button. Unsaved changes are
  // found by comparing JSON text with a fresh form; this works because formOf fixes the order of
  // the keys and the setter's spread keeps it.
  return (
    <Dialog
      title={current ? 'Correct NUIC' : 'Issue NUIC'}
      sub="National Unique Identifier Code, used on HIV testing and STI records instead of the client's name."
      onClose={onClose}
      onSubmit={() => canSave && save.run()}
      busy={save.busy}
      unsaved={JSON.stringify(form) !== JSON.stringify(formOf(state))}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" disabled={!canSave || save.busy}>
            {save.busy ? 'Saving…' : saveLabel}
          </Button>
        </>
      )}
    >
      <Stack gap="md">
        <ActionError of={save} />
        {current && (
          <Text size="sm">
            Current code <b>{current}</b>. Other sites may already hold it, so only correct it if it is wrong.
          </Text>
        )}
        <SimpleGrid cols={2}>
          <Select
            label="Hand the client writes with"
            clearable
            placeholder="Select"
            data={HANDS}
            value={form.hand || null}
            onChange={set('hand')}
            data-autofocus
          />
          <TextInput
            label="Birth order"
            placeholder="e.g. 2 = second child"
            inputMode="numeric"
            maxLength={2}
            {...text('birthOrder')}
          />
          <TextInput label="District" placeholder="From the patient record" {...text('district')} />
          <Select
            label="Sex"
            clearable
            placeholder="Select"
            data={SEXES}
            value={form.sexRecorded || null}
            onChange={set('sexRecorded')}
          />
        </SimpleGrid>
        <div className="nuic-computed">
          <Text size="sm" c="dimmed">
            Computed code
          </Text>
          <Text fw={600} fz="lg" ff="monospace" aria-live="polite">
            {preview?.nuic || '—'}
          </Text>
          {preview && missingText(preview) && (
            <Text size="sm" c="yellow.8">
              Missing: {missingText(preview)}
            </Text>
          )}
          {Boolean(previews.error) && (
            <Text size="sm" c="red.7">
              {apiErrorMessage(previews.error, 'The code could not be computed.')}
            </Text>
          )}
        </div>
        <TextInput
          label="Client already has a NUIC card? Enter it (optional)"
          placeholder="e.g. RORUD021ID"
          maxLength={20}
          {...text('typedCode')}
        />
        {needsReason && (
          <TextInput
            label="Reason"
            required
            maxLength={500}
            placeholder={
              current ? 'Why the code is being corrected' : 'Why this code differs from the computed one'
            }
            {...text('reason')}
          />
        )}
        {preview && <Holders preview={preview} />}
      </Stack>
    </Dialog>
  );
}
