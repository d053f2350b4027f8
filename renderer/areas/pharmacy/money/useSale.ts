/*
 * Holds the state of one sale and the actions of its screen: add, commit, remove and checkout.
 * Each action reloads the cart, from which the lines and their warnings follow. A checkout goes
 * through fixed steps: send typed quantities, ask about dangers, settle the payers, sell, then
 * fetch the invoice. Failing at one of the steps up to the sale ends it there.
 */
import { useRef, useState } from 'react';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { SOLD_DESPITE } from '../services/medicineChecks';
import { inWords, pharmacyErrorMessage } from '../services/pharmacyErrors';
import type { Checkout } from '../services/pharmacyMoneyCalls';
import { pharmacyService } from '../services/pharmacyService';
import { settlePayers } from './payerChoice';
import { type AttachedScheme, cartOf, type SaleLine } from './saleRules';
import { type SentCheckout, sellCart } from './sellCart';
import { useSaleWarnings } from './useSaleWarnings';

type CheckoutWishes = Omit<Checkout, 'patientId'>;

interface SaleOptions {
  patient: FoundPatient | null;
  /** Gets the finished sale. */
  onSold: (sale: Fields) => void;
  /** Said when the order stands but its invoice does not. */
  noInvoice: string;
  failed: string;
}

/**
 * One patient's cart, from the first medicine to the invoice. The cart lives on the server; quantities that are typed
 * are sent on leaving their field, and whatever is left of them before the checkout.
 */
export function useSale({ patient, onSold, noInvoice, failed }: SaleOptions) {
  const patientId = idOf(patient);
  // By line id, and just for lines that were typed in; the others show what the server has.
  const [typed, setTyped] = useState<Readonly<Record<string, string | number>>>({});
  const [schemes, setSchemes] = useState<readonly AttachedScheme[]>([]);
  const cart = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => cartOf(await pharmacyService.getCart(patientId, signal)),
    changes: ['pharmacy-cart'],
  });
  const lines = cart.data?.lines ?? [];
  const safety = useSaleWarnings(patient, lines);
  // A ref, so that an unanswered checkout and its key survive renders until the next press, which
  // has to repeat the same sale.
  const sent = useRef<SentCheckout>(undefined);

  // Works on the latest state, not on the rendered one: the checkout forgets several lines in a
  // row, and each must build on the one before.
  const forget = (id: string) =>
    setTyped(before => Object.fromEntries(Object.entries(before).filter(([name]) => name !== id)));
  const send = async (line: SaleLine) => {
    const entered = typed[line.id];
    const quantity = Number(entered);
    // Untouched, or typed back to what it was: 3 for a line of 3 needs no call.
    if (entered === undefined || quantity === line.qty) return forget(line.id);
    // An empty field has to be named, since Number('') is 0 and would take the line out. A typed 0
    // is allowed and does just that.
    if (entered === '' || !Number.isInteger(quantity) || quantity < 0)
      throw new Error(`${line.description}: enter a whole number.`);
    await pharmacyService.changeCartItem(line.id, patientId, quantity);
    // Not before the server has agreed: after a failure the typed value stays in its field.
    forget(line.id);
  };
  const said = inWords(error => pharmacyErrorMessage(error, failed));

  const add = useAction(
    (medicine: Fields) =>
      pharmacyService.addToCart(asText(firstOf(medicine.id, medicine._id)), 1, patientId).catch(said),
    { reload: cart, done: false, failed: 'Failed to add item to cart.' },
  );
  const commit = useAction((line: SaleLine) => send(line).catch(said), { reload: cart, done: false });
  const remove = useAction(
    (line: SaleLine) => pharmacyService.changeCartItem(line.id, patientId, 0).catch(said),
    { reload: cart, done: false },
  );
  const checkout = useAction(
    async (wishes: CheckoutWishes) => {
      // One after another, and before anything is sold: the first quantity that is refused stops
      // the checkout.
      for (const line of lines) await send(line).catch(said);
      // Throws if the seller declines; an empty answer means nothing critical was found.
      const reason = await safety.mayBeSold();
      const notes = [wishes.notes, reason && SOLD_DESPITE + reason].filter(Boolean).join('. ');
      // sellCart calls this with the lines it has just read, so the quote matches what is sold and
      // not what was last rendered.
      const settle = (now: readonly SaleLine[]) => settlePayers(patientId, schemes, now);
      const answer = await sellCart({ patientId, ...wishes, ...(notes && { notes }) }, settle, sent).catch(
        said,
      );
      // Compared with false on purpose: an answer that doesn't mention the invoice counts as a
      // success.
      if (answer.invoiceGenerated === false) {
        // The order stands: a second try would make a second one.
        await cart.reload();
        throw new Error(noInvoice);
      }
      const id = asText(firstOf(answer.orderId, idOf(answer)));
      // The sale is made by now, so an invoice that can't be read must not look like a failure;
      // the checkout's own answer is used instead.
      const sale = id ? await pharmacyService.getInvoice(id).catch(() => answer) : answer;
      return { ...sale, orderId: id };
    },
    {
      reload: cart,
      done: wishesDone,
      failed,
      // Runs for a finished sale, so payers and typed quantities are not carried over into the
      // next one.
      onDone: sale => {
        setSchemes([]);
        setTyped({});
        onSold(sale);
      },
    },
  );
  // The first action with an error speaks for all four.
  const error = [add, commit, remove, checkout].map(action => action.error).find(Boolean) ?? '';
  return {
    cart,
    lines,
    safety,
    typed,
    type: (line: SaleLine, quantity: string | number) => setTyped({ ...typed, [line.id]: quantity }),
    commit: commit.run,
    remove: remove.run,
    add: add.run,
    adding: idOf(add.running?.[0]),
    schemes,
    setSchemes,
    checkout: checkout.run,
    busy: checkout.busy,
    isChanging: commit.busy || remove.busy,
    problem: {
      error,
      // All four are cleared, or the next action's older error would appear in place of the
      // dismissed one.
      clearError: () => {
        for (const action of [add, commit, remove, checkout]) action.clearError();
      },
    },
  };
}

const wishesDone = ({ billingStatus }: Fields): string =>
  billingStatus === 'draft' ? 'Saved as a draft.' : 'Invoice generated successfully.';

export type Sale = ReturnType<typeof useSale>;
