/*
 * Lets the user pick a patient and turns that patient's existing cart into an invoice or a draft.
 * The outer component holds nothing but the chosen patient; CartDialog holds notes and payment
 * method and runs the sale through useSale. Changing the patient remounts CartDialog, which is how
 * its state is reset. Both buttons end in the same checkout, and a completed one is reported to
 * the caller before the dialog closes.
 */
import { Button, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { type Fields, idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { PatientTitle } from '#ui/people/PatientBar';
import { CartLines } from './CartLines';
import { findPatients } from './NewSaleScreen';
import { PayerCoveragePanel } from './PayerCoveragePanel';
import { SaleWarnings } from './SaleWarnings';
import { useSale } from './useSale';
import './money.css';

interface GenerateInvoiceModalProps {
  onDone: (order: Fields) => void;
  onClose: () => void;
}

/** Makes an invoice, or a draft of one, of what lies in a patient's cart. */
export function GenerateInvoiceModal({ onDone, onClose }: GenerateInvoiceModalProps) {
  // Kept outside CartDialog so that the choice survives the remount it causes.
  const [patient, setPatient] = useState<FoundPatient | null>(null);
  /** Another patient begins with nothing of this one's: neither notes nor payers. */
  const choose = async (next: FoundPatient | null) => {
    // Asks before switching, because the remount throws away typed notes and chosen payers. If the
    // user stays, the old patient remains selected.
    if (await mayLeave()) setPatient(next);
  };
  // The key is what clears the state: a different patient id makes React build a new CartDialog,
  // whereas without it the notes of one patient would stand under the next.
  return (
    <CartDialog key={idOf(patient)} patient={patient} onPatient={choose} onDone={onDone} onClose={onClose} />
  );
}

interface CartDialogProps extends GenerateInvoiceModalProps {
  /**
   * Null until somebody is chosen; the cart, warnings and payers are not drawn before that.
   */
  patient: FoundPatient | null;
  onPatient: (patient: FoundPatient | null) => void;
}

function CartDialog({ patient, onPatient, onDone, onClose }: CartDialogProps) {
  const patientId = idOf(patient);
  const [paymentMethod, setPaymentMethod] = useState('cash');
  const [notes, setNotes] = useState('');
  const sale = useSale({
    patient,
    // Hands over the order first and closes second, so the caller has it before this dialog is
    // gone.
    onSold: order => {
      onDone(order);
      onClose();
    },
    noInvoice: 'The order was created but the invoice could not be generated. Check Billing before retrying.',
    failed: 'Could not generate the invoice. Check stock availability and try again.',
  });
  // Notes of nothing but spaces are left out, and the draft flag is sent only when set. No tax or
  // discount is passed on, and CartLines accordingly shows the usual tax rate.
  const generate = (saveAsDraft: boolean) =>
    void sale.checkout({
      paymentMethod,
      ...(notes.trim() && { notes: notes.trim() }),
      ...(saveAsDraft && { saveAsDraft }),
    });
  // The reasons are checked in the order the user has to deal with them: without a patient there
  // is no cart to speak of. The text doubles as the tooltip of both buttons, and its presence
  // disables them.
  const missing = !patientId
    ? 'Choose a patient first.'
    : sale.lines.length === 0
      ? 'Add at least one line item.'
      : undefined;
  const isEmpty = missing !== undefined;
  // Typed notes or chosen payers make the dialog ask before closing; a changed payment method
  // alone does not. While the sale is busy, Cancel and the draft button are disabled and the main
  // button shows its loading state.
  return (
    <Dialog
      title={
        patient ? (
          <PatientTitle title="Generate invoice" patient={patient} allergies={sale.safety.allergies} />
        ) : (
          'Generate invoice'
        )
      }
      size={680}
      onClose={onClose}
      unsaved={notes !== '' || sale.schemes.length > 0}
      busy={sale.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={sale.busy}>
            Cancel
          </Button>
          <Button
            variant="default"
            disabled={isEmpty || sale.busy}
            title={missing}
            onClick={() => generate(true)}
          >
            Save as draft
          </Button>
          <Button loading={sale.busy} disabled={isEmpty} title={missing} onClick={() => generate(false)}>
            Generate invoice
          </Button>
        </>
      )}
    >
      <ActionError of={sale.problem} />
      <PatientSearch
        label="Patient"
        required
        autoFocus={!patient}
        mb="md"
        value={patient}
        onChange={onPatient}
        search={findPatients}
      />
      {patientId && (
        <>
          <CartLines sale={sale} empty="Nothing lies in this patient's cart. Begin a new sale." />
          <SaleWarnings sale={sale} />
          <PayerCoveragePanel
            patientId={patientId}
            lines={sale.lines}
            schemes={sale.schemes}
            onChange={sale.setSchemes}
          />
          <SimpleGrid cols={2} mb="md">
            <Select
              label="Payment method"
              allowDeselect={false}
              data={PAYMENT_METHODS.options}
              value={paymentMethod}
              onChange={method => setPaymentMethod(method ?? 'cash')}
            />
            <TextInput label="Notes" value={notes} onChange={event => setNotes(event.currentTarget.value)} />
          </SimpleGrid>
        </>
      )}
    </Dialog>
  );
}
