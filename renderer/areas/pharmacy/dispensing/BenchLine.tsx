/*
 * Draws one ordered medicine in three parts: what was ordered, what lies on the shelf for it, and
 * how much is handed out. The shelf item, an obstacle and the quantities arrive as props, while
 * typing, witnessing and refusals go through the shared dispensing object. An obstacle replaces
 * the quantity field and hides the witness step; an obstacle or a refusal adds a note with other
 * ways to deal with this one medicine.
 */
import { Button } from '@mantine/core';
import { IconBan, IconUserCheck } from '@tabler/icons-react';
import { Fragment } from 'react';
import { medicineParts } from '#core/clinical/medicineFacts';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { NumberField } from '#ui/inputs/NumberField';
import { excursionOf, useExcursions } from '../outgoing/excursions';
import type { PrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { countText } from '../services/countedUnits';
import {
  outstandingOf,
  type PharmacyPrescriptionRow,
  type PrescriptionLine,
} from '../services/prescriptionRows';
import { daysLeftText, daysToExpiry, expiryTone } from '../stock/expiry';
import { quantityOf, type TypedQuantities } from './queueRules';
import { isOfOtherForm, type LineOnShelf, type ShelfItem, severalBatches } from './shelf';
import type { Dispensing } from './useDispense';

/** What has an obstacle is left out of what is dispensed. */
interface BenchLineProps extends LineOnShelf {
  row: PharmacyPrescriptionRow;
  /**
   * Tells "not found yet" from "not in stock", since shelf is empty in both cases.
   */
  isLooking: boolean;
  /** What is handed out of each order, as typed or as the shelf allows. */
  typed: TypedQuantities;
  /**
   * Holds the typed quantities, the witness step and the refusals for the whole bench; this line
   * keeps no state of its own.
   */
  dispensing: Dispensing;
  decisions: PrescriptionActions;
  /**
   * Set while something is running, for a moment after another prescription has come up, and when
   * the prescription is closed. It locks the field, the witness button and the actions under a
   * refusal.
   */
  disabled: boolean;
}

interface OnShelfProps {
  of: ShelfItem;
  line: PrescriptionLine;
  /**
   * The quantity to be handed out now, not the prescribed one; a stock below it is marked as late.
   */
  wanted: number;
}

/** The product as it lies there; what is not as ordered is marked, and so is a stock that is too small. */
function OnShelf({ of: shelf, line, wanted }: OnShelfProps) {
  // Looked up by batch number, because an excursion concerns the batch that lies there and not the
  // medicine in general.
  const excursion = excursionOf(useExcursions(), shelf.batchNumber);
  const { strength } = line.facts;
  // The ordered parts are compared by their text. With "500 mg" ordered and "250 mg" on the shelf,
  // the strength is marked; when the order names no strength, none is marked, as there is nothing
  // to differ from. The form has its own comparison, and the name is set in bold without passing
  // through this check.
  const ordered = new Set(medicineParts(line.facts).made.map(part => part.text));
  const isOther = (text: string) =>
    (text === shelf.facts.strength && strength && !ordered.has(text)) ||
    (text === shelf.facts.form && isOfOtherForm(line, shelf.facts));
  // Used for the tone as well as for the words: the days left are written out only when expiryTone
  // gives a tone for them.
  const days = daysToExpiry(shelf.expiryDate);
  const several = severalBatches(shelf, wanted);
  return (
    <>
      <p>
        {medicineParts(shelf.facts).made.map(({ text, kind }, at, all) => (
          <Fragment key={text}>
            <span className="dq-part">
              {kind === 'name' ? <b>{text}</b> : isOther(text) ? <mark>{text}</mark> : text}
              {at < all.length - 1 && ' –'}
            </span>{' '}
          </Fragment>
        ))}
      </p>
      {shelf.left > 0 ? (
        <>
          <p>
            <span className="dq-part">
              Batch <b>{shelf.batchNumber || 'without a number'}</b> ·
            </span>{' '}
            <span className="dq-part">expires {formatDay(shelf.expiryDate.slice(0, 10))}</span>
          </p>
          {several && <p>{several}</p>}
          {excursion && <p className="dq-none">{excursion}: may it still be given?</p>}
          <p className="dq-quiet">
            <span data-late={shelf.left < wanted || undefined}>
              {countText(shelf.left, line.unit)} in stock
            </span>
            {expiryTone(days) && <span data-late> · {daysLeftText(days)}</span>}
          </p>
        </>
      ) : (
        <p className="dq-none">Nothing usable in stock</p>
      )}
    </>
  );
}

/** One medicine: ordered, on the shelf, and the quantity; what stands in its way stays under it. */
export function BenchLine({
  row,
  line,
  shelf,
  isLooking,
  obstacle,
  other,
  typed,
  dispensing,
  decisions,
  disabled,
}: BenchLineProps) {
  // Can be undefined when it is not known how much is still due. The field then starts empty and
  // shows the bare unit instead of "of" and an amount.
  const outstanding = outstandingOf(line);
  const quantity = quantityOf(line, typed);
  // With 30 outstanding and 20 handed out, 10 stay owing. An unknown outstanding amount counts as
  // 0, so the result is never above zero and no owing is claimed.
  const owed = (outstanding ?? 0) - (quantity ?? 0);
  // Either side is enough: an order that does not carry the mark still needs a witness when the
  // product on the shelf is a controlled one.
  const isControlled = line.isControlled || shelf?.isControlled;
  // Asked together with the quantity, because a witness vouches for a certain amount. If the
  // recorded witness has this same quantity and the answer is still no, the note says that the
  // person has witnessed it themselves and a colleague is needed; with another quantity it asks
  // for a witness.
  const isWitnessed = dispensing.isWitnessed(line, quantity);
  // Only a shelf item that was found can be too small. With no item, or a stock that could not be
  // read, this is false and the witness button depends on the quantity alone.
  const isShort = shelf ? shelf.left < (quantity ?? 0) : false;
  // Kept per order and shown in place of the obstacle when both exist. The actions beside it get a
  // copy of the row that holds this line alone, so they concern one medicine and not the whole
  // prescription.
  const refusal = dispensing.refusalOf(line.orderId);
  return (
    <div className="dq-medicine">
      <div>
        <MedicineLine of={line.facts} />
      </div>
      <div>
        {other && <p className="dq-none">Not called what was ordered:</p>}
        {shelf ? (
          <OnShelf of={shelf} line={line} wanted={quantity ?? 0} />
        ) : (
          <p className="dq-quiet">
            {isLooking
              ? 'Looking at the shelf…'
              : shelf === null
                ? 'The stock could not be read.'
                : line.drugCode
                  ? 'Not in stock'
                  : 'Ordered by name alone: it is looked up in stock while it is dispensed.'}
          </p>
        )}
      </div>
      <div>
        {obstacle ? (
          <p className="dq-refused">
            <b>Cannot be dispensed</b>
            <br />
            {line.prescribed !== undefined && `${countText(line.prescribed, line.unit)} prescribed`}
          </p>
        ) : (
          <div className="dq-amount">
            <NumberField
              aria-label={`Quantity of ${line.name}`}
              placeholder="—"
              w={64}
              min={0}
              decimals={0}
              disabled={disabled}
              error={dispensing.isWrong(line.orderId)}
              value={typed[line.orderId] ?? outstanding ?? ''}
              onChange={value => dispensing.setQuantities({ [line.orderId]: value })}
            />
            {outstanding === undefined ? line.unit : `of ${countText(outstanding, line.unit)}`}
          </div>
        )}
        {line.dispensed > 0 && (
          <p className="dq-quiet">
            ⚠ Partial — {line.dispensed} of {line.prescribed ?? '?'} already dispensed, {outstanding ?? '?'}{' '}
            owing
          </p>
        )}
        {!obstacle && quantity !== undefined && owed > 0 && (
          <p className="dq-owed">{countText(owed, line.unit)} owing</p>
        )}
      </div>
      {isControlled && !obstacle && (
        <div className="dq-note" data-state={isWitnessed ? 'done' : 'needed'}>
          <IconUserCheck size={18} />
          {isWitnessed && line.witness ? (
            <span>
              Controlled drug, witnessed by <b>{line.witness.name}</b>, {formatDateTime(line.witness.at)}
            </span>
          ) : (
            <>
              <span>
                {line.witness && line.witness.quantity === quantity
                  ? 'Controlled drug: you have witnessed it. A colleague dispenses it, or witnesses it for you.'
                  : 'Controlled drug: a witness must be recorded before it can be dispensed.'}
              </span>
              <Button
                size="xs"
                variant="default"
                disabled={disabled || !quantity || isShort}
                title={isShort ? 'There is less than that in stock' : undefined}
                loading={dispensing.recordWitness.busy}
                onClick={() => dispensing.recordWitness.run(row, line, quantity ?? 0)}
              >
                Record witness
              </Button>
            </>
          )}
        </div>
      )}
      {(obstacle || refusal) && (
        <div className="dq-note" data-state="refused">
          <IconBan size={18} />
          <span>{refusal ?? obstacle}</span>
          {decisions.elsewhere({ ...row, lines: [line], medications: line.name }).map(action => (
            <Button
              key={action.label}
              size="xs"
              variant="default"
              title={action.hint}
              disabled={disabled || action.disabled}
              onClick={action.onClick}
            >
              {action.label}
            </Button>
          ))}
        </div>
      )}
    </div>
  );
}
