/*
 * Lets a doctor write the prescriptions of a visit and sign them. The `rx` of the form is shared
 * by the queue, the estimated total, the search, the medicine form and the suggestions, so what
 * one of them changes shows in the others. While a medicine is being drafted its form is open and
 * the suggestions are hidden. The pad hands its state back through `form.pad` and
 * `form.setIsSigned`; nothing is saved here.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { PrescriptionEstimatedTotal } from '#areas/billing/shared/PrescriptionCost';
import { getUserDisplayName } from '#core/display/names';
import { getCurrentUser } from '#core/session/sessionStore';
import { SignaturePad } from '#ui/inputs/SignaturePad';
import { PageCard } from '#ui/page/PageCard';
import { MedicineSuggestionsList } from '../prescribing/assist/MedicineSuggestionsList';
import { useMedicineSuggestions } from '../prescribing/assist/useAssist';
import { MedicineForm } from '../prescribing/MedicineForm';
import { MedicineSearch } from '../prescribing/MedicineSearch';
import { takenInWords } from '../prescribing/otherOrders';
import { PrescriptionQueue } from '../prescribing/PrescriptionQueue';
import type { VisitForm } from './useVisitForm';

/** The medicines of a visit: searched, or taken from what is usual for its diagnoses. */
export function PrescriptionCard({ form, patientId }: { form: VisitForm; patientId: string }) {
  const { rx, known, notes, saving } = form;
  // Held here because two children need it: the search field edits it, and the suggestions take it
  // as their query.
  const [text, setText] = useState('');
  const suggested = useMedicineSuggestions(notes.diagnoses, patientId);
  // Also words the label of the pad: 1 gives "1 prescription", 3 gives "3 prescriptions", and 0
  // with a medicine already started gives "the prescriptions".
  const count = rx.queue.length;
  const signer = getUserDisplayName(getCurrentUser() ?? {});
  return (
    <PageCard title="Prescriptions" count={count}>
      <PrescriptionQueue of={rx} busy={saving.busy} />
      <PrescriptionEstimatedTotal items={rx.queue} />
      <div className="vs-medicine">
        <MedicineSearch
          of={{
            ...rx,
            // The list makes room for the medicine that was taken from it.
            pick: entry => {
              // Stands after the spread of `rx`, so this `pick` replaces the plain one; otherwise
              // the old words would go on filtering the suggestions.
              setText('');
              rx.pick(entry);
            },
            write: drug => {
              setText('');
              rx.write(drug);
            },
          }}
          allergies={known.allergies}
          text={text}
          onText={setText}
          label="Add a medicine"
          placeholder="Add a medicine, from two letters"
        />
        {rx.taken && <p className="rx-checked">{takenInWords(rx.taken)}</p>}
        {rx.draft.drug && <MedicineForm of={rx} />}
      </div>
      {notes.diagnoses.length > 0 && !rx.draft.drug && (
        <MedicineSuggestionsList
          {...suggested}
          allergies={known.allergies}
          weight={rx.weight}
          query={text}
          onPick={rx.suggest}
        />
      )}
      <div id="visit-signature">
        {count > 0 || rx.isStarted ? (
          <SignaturePad
            ref={form.pad}
            label={`${signer}, for ${count === 1 ? '1 prescription' : `${count || 'the'} prescriptions`}`}
            showESignature
            onSignedChange={form.setIsSigned}
            disabled={saving.busy}
          />
        ) : (
          <Text size="xs" c="dimmed" mt="sm">
            A visit without medicines needs no signature.
          </Text>
        )}
      </div>
    </PageCard>
  );
}
