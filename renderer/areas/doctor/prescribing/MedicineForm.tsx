/*
 * Puts together the form for the medicine that is being written: a preview of the line, the
 * warnings, the formulary notice, the fields, the stock and the price. The parts share the one
 * state in `of` and do not talk to each other. Submitting goes to `of.add`, for a new line as well
 * as for one being edited; only the wording of the button differs.
 */
import { Button } from '@mantine/core';
import { PrescriptionUnitCost } from '#areas/billing/shared/PrescriptionCost';
import { NOT_CHECKED } from '#areas/pharmacy/services/medicineChecks';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { useJustChanged } from '#ui/data/useJustChanged';
import { StockStatusPanel } from './assist/StockStatusPanel';
import { usePrescribingAvailability } from './assist/useAssist';
import { useCheckedAlternatives } from './assist/useCheckedAlternatives';
import { FormularyNotice } from './FormularyNotice';
import { MedicineFields } from './MedicineFields';
import { MedicineWarnings } from './MedicineWarnings';
import { draftFacts } from './prescriptionDraft';
import type { Prescriptions } from './usePrescriptions';

interface MedicineFormProps {
  /**
   * Holds the draft as well as the actions on it, so the caller keeps the prescription when this
   * form goes away.
   */
  of: Prescriptions;
  /** Nurses give it, at the hours of the ward. */
  isOnWard?: boolean;
}

/** One medicine: the line as it grows, what speaks against it, and its fields. */
export function MedicineForm({ of, isOnWard }: MedicineFormProps) {
  // The stock is looked up for this draft first, and its result is what the alternatives are
  // sought and checked from. Both are spread into the stock panel, `similar` last, so it wins
  // where the names are equal. What moves the fields is watched as a JSON string: new arrays with
  // the same warnings and frequencies give the same string and count as no change.
  const { draft } = of;
  const stock = usePrescribingAvailability(draft);
  const similar = useCheckedAlternatives(stock.result, of);
  // What comes while somebody reaches for "Twice daily" brings another frequency under the pointer.
  const haveMoved = useJustChanged(
    JSON.stringify([draft.warnings.map(({ message }) => message), Boolean(of.gate), of.frequencies]),
  );
  return (
    <form
      onSubmit={event => {
        // Without this the browser would send the form itself and load the page anew, and the
        // draft would be lost. Its own checks are switched off by `noValidate`, so `of.add` is
        // reached even with empty fields.
        event.preventDefault();
        of.add();
      }}
      noValidate
    >
      <section className="rx-now" aria-label="The line as the nurse will read it">
        <div className="rx-above">
          <small>As the nurse will read it</small>
          {draft.drug && !draft.isChecked && (
            <small role="status" data-unchecked={!of.checking || undefined}>
              {of.checking ? 'Checking allergies and interactions…' : NOT_CHECKED}
            </small>
          )}
        </div>
        {of.isStarted ? <MedicineLine of={draftFacts(draft)} /> : <p>Choose a medicine first.</p>}
      </section>
      <div className="rx-form">
        <MedicineWarnings of={of} />
        <FormularyNotice of={of} />
        <div className="rx-steady" data-moved={haveMoved || undefined}>
          <MedicineFields of={of} isOnWard={isOnWard} />
        </div>
        <StockStatusPanel {...stock} {...similar} onSwap={of.swap} />
      </div>
      <footer className="rx-foot">
        <div>
          {draft.drug && draft.unitPrice !== undefined && (
            <PrescriptionUnitCost
              priceInfo={draft}
              quantity={draft.quantityToDispense}
              quantityUnit={draft.quantityUnit}
            />
          )}
        </div>
        <Button variant="default" onClick={of.clear}>
          Clear
        </Button>
        <Button type="submit" loading={of.adding || of.checking}>
          {of.editing ? 'Update Rx' : 'Add In Rx'}
        </Button>
      </footer>
    </form>
  );
}
