import { Button } from '@mantine/core';
import { PrescriptionUnitCost } from '#areas/billing/shared/PrescriptionCost';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { StockStatusPanel } from './assist/StockStatusPanel';
import { usePrescribingAvailability } from './assist/useAssist';
import { useCheckedAlternatives } from './assist/useCheckedAlternatives';
import { FormularyNotice } from './FormularyNotice';
import { MedicineFields } from './MedicineFields';
import { MedicineWarnings } from './MedicineWarnings';
import { draftFacts } from './prescriptionDraft';
import type { Prescriptions } from './usePrescriptions';

interface MedicineFormProps {
  of: Prescriptions;
  /** Nurses give it, at the hours of the ward. */
  isOnWard?: boolean;
}

/** One medicine: the line as it grows, what speaks against it, and its fields. */
export function MedicineForm({ of, isOnWard }: MedicineFormProps) {
  const { draft } = of;
  const stock = usePrescribingAvailability(draft);
  const similar = useCheckedAlternatives(stock.result, of);
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        of.add();
      }}
      noValidate
    >
      <section className="rx-now" aria-label="The line as the nurse will read it">
        <small>As the nurse will read it</small>
        {of.isStarted ? <MedicineLine of={draftFacts(draft)} /> : <p>Choose a medicine first.</p>}
      </section>
      <div className="rx-form">
        <MedicineWarnings of={of} />
        <FormularyNotice of={of} />
        <MedicineFields of={of} isOnWard={isOnWard} />
        <StockStatusPanel {...stock} {...similar} onSwap={of.swap} />
      </div>
      <footer className="rx-foot">
        <div>
          {draft.drug && (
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
