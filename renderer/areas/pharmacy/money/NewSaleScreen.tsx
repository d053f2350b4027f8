/*
 * Runs a counter sale from choosing a patient to taking the payment. NewSaleScreen holds the
 * patient and the finished sale, and shows Counter until a checkout hands over an order, then
 * SoldCard. Within Counter, MedicineSearch puts products into the cart of useSale, while tax,
 * discount, notes and payment method stay in a local form until checkout. Found batches are folded
 * into products by productsOf, which counts just the stock that is neither expired nor recalled.
 * SoldCard offers payment and reads the invoice again afterwards.
 */
import { Button, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { unparted } from '#core/display/measures';
import { formatMoney } from '#core/display/money';
import { asNumber, asText, type Fields, firstOf, idOf, listOf } from '#core/kit/answers';
import { getTaxRate } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { NumberField } from '#ui/inputs/NumberField';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { isHeldBack } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { AllergyNote } from '#ui/people/AllergyNote';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import type { ScreenProps } from '#ui/shell/screen';
import type { ColdChainReading } from '../outgoing/coldChainRules';
import { excursionOf, useExcursions } from '../outgoing/excursions';
import { FridgeLogUnread } from '../outgoing/FridgeLogUnread';
import { pharmacyService } from '../services/pharmacyService';
import { isRecalled, type RecalledStockKeys } from '../services/recalledStock';
import type { StockItem } from '../services/stockCalls';
import { hasExpired } from '../stock/expiry';
import { RECALLS_UNKNOWN, useOpenRecalls } from '../stock/useOpenRecalls';
import { pharmacyBillingRowOf } from './billingRows';
import { CartLines } from './CartLines';
import { PayerCoveragePanel } from './PayerCoveragePanel';
import { PaymentDialog } from './PaymentDialog';
import { SaleWarnings } from './SaleWarnings';
import { useSale } from './useSale';
import './money.css';

/**
 * Fetches at most 8 matches for the search field. Exported because the invoice dialog searches for
 * patients in the same way.
 */
export const findPatients = async (search: string): Promise<FoundPatient[]> =>
  listOf<FoundPatient>(await pharmacyService.searchPatients({ search, limit: 8 }), 'patients');

/** Sells medicines over the counter: patient, medicines, who pays, invoice. */
export function NewSaleScreen({ onNavigate }: ScreenProps) {
  const [patient, setPatient] = useState<FoundPatient | null>(null);
  // Its presence decides which half of the screen is shown: undefined means still selling, an
  // order means done.
  const [sold, setSold] = useState<Fields>();
  const choose = async (next: FoundPatient | null) => {
    // Switching patients remounts Counter through its key and so drops its form, which is why the
    // user is asked first. Declining keeps the present patient.
    if (await mayLeave()) setPatient(next);
  };
  return (
    <>
      <PageHeader title="New sale">
        <Button variant="default" onClick={() => onNavigate('billing')}>
          Billing
        </Button>
      </PageHeader>
      {sold ? (
        <SoldCard
          sale={sold}
          onNext={() => {
            // Both are cleared together, so the next sale starts without a patient. No question is
            // needed here, as Counter was already unmounted when the sale was completed.
            setSold(undefined);
            setPatient(null);
          }}
        />
      ) : (
        <>
          <PageCard>
            <PatientSearch
              label="Patient"
              required
              autoFocus
              value={patient}
              onChange={choose}
              search={findPatients}
            />
          </PageCard>
          <Counter key={idOf(patient)} patient={patient} onSold={setSold} />
        </>
      )}
    </>
  );
}

function SoldCard({ sale: sold, onNext }: { sale: Fields; onNext: () => void }) {
  const [isPaying, setIsPaying] = useState(false);
  // Starts as the answer to the checkout and is later overlaid with the invoice as read again.
  const [sale, setSale] = useState(sold);
  /** Something was paid, and what is left of the sum was not read yet. */
  const [isUnread, setIsUnread] = useState(false);
  // Taken from the checkout's answer and not from the merged sale, so a later reading with another
  // _id can't change which order is paid and read again.
  const id = asText(firstOf(sold.orderId, sold._id));
  // The id is written after the spread so that it wins over the one the merged sale carries.
  const row = pharmacyBillingRowOf({ ...sale, _id: id });
  // Payment is offered for an open status with something left to pay, and not while a recorded
  // payment is still missing from the figures; otherwise the old balance could be charged a second
  // time.
  const mayPay = !isUnread && ['pending', 'partial'].includes(row.status) && row.balanceAmount > 0;
  const invoice = {
    // The new reading is laid over the old sale, so fields that the invoice lacks are kept. The
    // unread flag is cleared last: if the reading fails it stays set, the payment button stays
    // hidden and the text says "payment recorded" instead of an outdated sum.
    reload: async () => {
      const now = await pharmacyService.getInvoice(id);
      setSale(before => ({ ...before, ...now }));
      setIsUnread(false);
    },
  };
  const due = row.balanceAmount > 0 ? `${formatMoney(row.balanceAmount)} to be paid by the patient` : 'paid';
  // When there is nothing to pay, "Next sale" takes the filled style and becomes the main button.
  return (
    <PageCard title="Invoice generated">
      <div className="sale-done">
        <strong>{asText(firstOf(sale.invoiceNumber, sale.orderNumber)) || 'Sale recorded'}</strong>
        <Text>
          {row.patientName} · {isUnread ? 'payment recorded' : due}
        </Text>
        <div className="sale-foot">
          {mayPay && <Button onClick={() => setIsPaying(true)}>Record Payment</Button>}
          <Button variant={mayPay ? 'default' : 'filled'} onClick={onNext}>
            Next sale
          </Button>
        </div>
      </div>
      {isPaying && (
        <PaymentDialog
          row={row}
          onPaid={() => setIsUnread(true)}
          reload={[invoice]}
          onClose={() => setIsPaying(false)}
        />
      )}
    </PageCard>
  );
}

interface CounterProps {
  patient: FoundPatient | null;
  onSold: (sale: Fields) => void;
}

/**
 * An empty tax or discount means that nothing was entered, which differs from an entered 0: an
 * empty tax leaves the usual rate in force.
 */
const FIRST = {
  paymentMethod: 'cash',
  notes: '',
  tax: '' as string | number,
  discount: '' as string | number,
};

function Counter({ patient, onSold }: CounterProps) {
  const patientId = idOf(patient);
  // Begins afresh for each patient, since the parent remounts this component by patient id.
  const [form, setForm] = useState(FIRST);
  const sale = useSale({
    patient,
    onSold,
    noInvoice:
      'The order was created but its invoice could not be generated. Look for it in Billing before you sell again.',
    failed: 'Checkout failed. Ensure the cart has items and stock is available.',
  });
  // Notes and chosen payers count as unsaved work; payment method, tax and discount do not. This
  // is what mayLeave asks about when the patient is changed.
  useUnsaved(form.notes !== '' || sale.schemes.length > 0);
  // Merges into the form of the current render, so one event should pass all its changes in a
  // single call; a second call would overwrite the first.
  const set = (changes: Partial<typeof FIRST>) => setForm({ ...form, ...changes });
  // Empty gives undefined, so checkout leaves the field out. An entered 0 is passed on as 0, and
  // text that is no number also counts as 0.
  const percentage = (value: string | number) => (value === '' ? undefined : (asNumber(value) ?? 0));
  const checkout = () => {
    const [taxPercentage, discountPercentage] = [percentage(form.tax), percentage(form.discount)];
    // Optional fields are spread in only when they hold something; testing for undefined, not
    // falsy, lets a tax of 0 through.
    void sale.checkout({
      paymentMethod: form.paymentMethod,
      ...(form.notes.trim() && { notes: form.notes.trim() }),
      ...(taxPercentage !== undefined && { taxPercentage }),
      ...(discountPercentage !== undefined && { discountPercentage }),
    });
  };
  // The field's name doubles as the key in the form, so one helper serves tax and discount. The
  // tax placeholder shows the usual rate that applies while the field is empty.
  const percentField = (name: 'tax' | 'discount', label: string, placeholder: string) => (
    <NumberField
      label={label}
      placeholder={placeholder}
      min={0}
      max={100}
      unit="%"
      value={form[name]}
      onChange={value => set({ [name]: value })}
    />
  );
  // Medicines can be searched before a patient is chosen, but adding them and the cart itself wait
  // for one. The discount as typed goes to both the cart and the payer panel, so the two work from
  // the same figure.
  return (
    <div className="sale" style={{ marginTop: 16 }}>
      {patient && (
        <div className="sale-whose">
          <span>
            <b>{patientName(patient)}</b> · <IdentityLine of={patient} before={patientDeath(patient)} />
          </span>
          <AllergyNote state={sale.safety.allergies} onRetry={sale.safety.onRetry} />
          <PatientWarningTags patient={patient} />
        </div>
      )}
      <PageCard title="Medicines" flush>
        <MedicineSearch hasPatient={patientId !== ''} adding={sale.adding} onAdd={sale.add} />
      </PageCard>
      <PageCard
        title={patient ? `Cart of ${patientName(patient)}` : 'Cart'}
        room={patient ? 'Cart of a patient' : 'Cart'}
      >
        <ActionError of={sale.problem} />
        {patient ? (
          <>
            <CartLines sale={sale} empty="Nothing in the cart yet" discount={form.discount} tax={form.tax} />
            <Below of={[sale.cart]}>
              <SaleWarnings sale={sale} />
              <PayerCoveragePanel
                patientId={patientId}
                lines={sale.lines}
                schemes={sale.schemes}
                discount={form.discount}
                onChange={sale.setSchemes}
              />
              <SimpleGrid cols={3} mb="md">
                <Select
                  label="Payment method"
                  allowDeselect={false}
                  data={PAYMENT_METHODS.options}
                  value={form.paymentMethod}
                  onChange={paymentMethod => set({ paymentMethod: paymentMethod ?? 'cash' })}
                />
                {percentField('tax', 'Tax', String(getTaxRate()))}
                {percentField('discount', 'Discount', 'None')}
              </SimpleGrid>
              <TextInput
                label="Notes"
                mb="md"
                value={form.notes}
                onChange={event => set({ notes: event.currentTarget.value })}
              />
              <div className="sale-foot">
                <Button
                  loading={sale.busy}
                  disabled={sale.lines.length === 0}
                  onClick={event => !isHeldBack(event) && checkout()}
                >
                  Checkout
                </Button>
              </div>
            </Below>
          </>
        ) : (
          <Text c="gray.7">Select a patient first.</Text>
        )}
      </PageCard>
    </div>
  );
}

interface MedicineSearchProps {
  hasPatient: boolean;
  /** The medicine that is being put into the cart. */
  adding: string;
  onAdd: (medicine: Fields) => void;
}

/**
 * Asks for one page of up to 60 batches. These are batches and not products, so several may belong
 * to one medicine, and the stock that productsOf adds up covers this page.
 */
async function findBatches(search: string, signal?: AbortSignal): Promise<readonly StockItem[]> {
  return (await pharmacyService.getStockInventory({ search, page: 1, limit: 60 }, signal)).rows;
}

/** One entry for each product, with what there is of it that may be sold. */
function productsOf(
  batches: readonly StockItem[],
  recalls: RecalledStockKeys,
  excursions: readonly ColdChainReading[],
): Fields[] {
  // A Map keeps the order of first insertion, so products appear in the order in which their first
  // batch came from the server.
  const products = new Map<string, Fields>();
  for (const row of batches) {
    // Batches are grouped by their medicine; one without a medicineId stands as a product of its
    // own under its own id.
    const id = asText(firstOf(row.medicineId, idOf(row)));
    const known = products.get(id);
    const isUsable = !hasExpired(row.expiryDate) && !isRecalled(recalls, row.drugCode, row.batchNumber);
    // The remaining quantity goes before the original one. An expired or recalled batch adds 0 but
    // still creates its entry, so the product is listed with "Stock: 0" instead of disappearing.
    const usable = isUsable ? (asNumber(firstOf(row.remainingQuantity, row.quantity)) ?? 0) : 0;
    // The fridge log is consulted only for batches with something to sell, as a warning about
    // unsellable stock would mislead.
    const warm = usable > 0 && excursionOf(excursions, asText(row.batchNumber));
    const excursion = warm ? `Batch ${asText(row.batchNumber)}: ${warm}` : '';
    // Batches of 10 usable, 5 expired and 7 usable add up as 10, 10 and 17.
    const stock = (asNumber(known?.stock) ?? 0) + usable;
    // The order of the spreads matters: known comes after row, so name, price and other details
    // stay those of the first batch, while the id, stock and excursion written last replace both.
    // The first excursion found is kept and later ones are not added.
    products.set(id, { ...row, ...known, id, _id: id, stock, excursion: known?.excursion || excursion });
  }
  return [...products.values()];
}

function MedicineSearch({ hasPatient, adding, onAdd }: MedicineSearchProps) {
  const [typed, setTyped] = useState('');
  // Waits for 300 ms without typing before a new search is sent, with outer spaces removed so that
  // a trailing space starts none.
  const [search] = useDebouncedValue(typed.trim(), 300);
  // The flag behind is true from the first keystroke until the delayed search text has caught up,
  // telling the loader that the results on show belong to an earlier text.
  const found = useLoaded({
    view: [search],
    behind: typed.trim() !== search,
    load: signal => findBatches(search, signal),
    changes: ['stock-inventory'],
  });
  // If the open recalls are unknown, a warning stands above the results, yet medicines are still
  // listed and can be added.
  const { keys, areUnknown } = useOpenRecalls();
  const excursions = useExcursions();
  // The cut to 12 comes after batches were folded into products, so a medicine with many batches
  // takes up one place and not several.
  return (
    <>
      <Toolbar>
        <SearchBox value={typed} onChange={setTyped} placeholder="Name, strength or barcode" />
      </Toolbar>
      {areUnknown && (
        <Text role="alert" size="sm" c="warning.8" px="md">
          {RECALLS_UNKNOWN}
        </Text>
      )}
      <FridgeLogUnread mx="md" />
      <Loaded from={found} failed="The medicines could not be searched." empty="No medicine matches">
        {batches => (
          <ul className="sale-found">
            {productsOf(batches, keys, excursions)
              .slice(0, 12)
              .map(medicine => {
                const name = [firstOf(medicine.medicineName, medicine.name) ?? 'Medicine', medicine.strength]
                  .map(asText)
                  .join(' ');
                // Falls back from the selling price to the plain price and then to 0, so a product
                // without either is shown at zero.
                const price = asNumber(firstOf(medicine.sellingPrice, medicine.price)) ?? 0;
                const generic = asText(medicine.genericName);
                // The generic name is left out when the name already begins with it in any case:
                // "Amoxicillin 500 mg" does not repeat "amoxicillin". Empty facts are filtered out
                // before joining, so no stray bullets remain.
                const facts = [
                  name.toLowerCase().startsWith(generic.toLowerCase()) ? '' : generic,
                  asText(medicine.brandName),
                  asText(medicine.dosageForm),
                  formatMoney(price),
                  `Stock: ${asNumber(medicine.stock)?.toLocaleString('en')}`,
                ];
                // While one medicine is being added, the other buttons are disabled and its own
                // shows loading, which keeps additions one at a time. Neither a stock of 0 nor an
                // excursion disables the button; the excursion is put as a question for the seller
                // to decide.
                return (
                  <li key={idOf(medicine)}>
                    <span>
                      {unparted(name)}
                      <small>{facts.filter(Boolean).join(' • ')}</small>
                      {asText(medicine.excursion) && (
                        <small className="sale-warm">
                          {asText(medicine.excursion)}: may it still be sold?
                        </small>
                      )}
                    </span>
                    <Button
                      size="xs"
                      variant="default"
                      leftSection={<IconPlus size={14} />}
                      aria-label={`Add ${[name, asText(medicine.brandName)].filter(Boolean).join(', ')}`}
                      title={hasPatient ? undefined : 'Select a patient first.'}
                      disabled={!hasPatient || (adding !== '' && adding !== idOf(medicine))}
                      loading={adding === idOf(medicine)}
                      onClick={() => onAdd(medicine)}
                    >
                      Add
                    </Button>
                  </li>
                );
              })}
          </ul>
        )}
      </Loaded>
    </>
  );
}
