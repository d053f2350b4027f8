/*
 * Asks once more before medicines leave the pharmacy, showing for each the batch, the amount due,
 * the amount now and what stays owing. The offer brings the row, its lines and the typed
 * quantities; the shelf is looked up here for those lines, and lines with an obstacle fall out.
 * Changes and concerns stand above the table as alerts. Either dispense button builds a new offer
 * from what is on the screen and passes it to onDispense, together with the choice whether to skip
 * the owing.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { areStillLoading } from '#core/clinical/allergyState';
import type { Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientTitle } from '#ui/people/PatientBar';
import { excursionOf, useExcursions } from '../outgoing/excursions';
import { FridgeLogUnread } from '../outgoing/FridgeLogUnread';
import { countText } from '../services/countedUnits';
import { outstandingOf } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import type { Offer } from './lookAgain';
import { openConcerns, quantityOf, shortLines } from './queueRules';
import { batchesShown, type LineOnShelf, quantitiesOnShelf, severalBatches } from './shelf';
import { useShelf } from './useShelf';

interface DispenseQuestionProps {
  /**
   * Stays untouched here; the answer is a new offer with the remaining lines, fresh quantities and
   * batches, and the concerns added.
   */
  offer: Offer;
  /** What has become of it since the person pressed "Dispense". */
  changes: readonly string[];
  recalls: RecalledStockKeys;
  /** What stands in the way of a medicine leaves it out. */
  onDispense: (offer: Offer, skipOwing: boolean) => void;
  onClose: () => void;
}

/** The batch that is taken, and how little there is. */
function Shelf({ of: { line, shelf }, wanted }: { of: LineOnShelf; wanted: number }) {
  // Stands before the early returns because React needs the hook to run on each drawing, also when
  // there is no shelf item.
  const excursion = excursionOf(useExcursions(), shelf?.batchNumber ?? '');
  // Null means that the stock could not be read, while undefined means that no item was found.
  // They are kept apart so that a failed reading does not look like an empty shelf.
  if (shelf === null) return 'The stock could not be read';
  if (!shelf) return line.drugCode ? 'Not in stock' : 'Looked up by name';
  if (shelf.left === 0) return <b className="dq-none">None in stock</b>;
  // Gives a text when more than one batch matters for the wanted amount, and otherwise nothing
  // that would be shown.
  const several = severalBatches(shelf, wanted);
  return (
    <>
      <b>{shelf.batchNumber || 'Batch without a number'}</b>
      <small>expires {formatDay(shelf.expiryDate.slice(0, 10))}</small>
      {several && <p>{several}</p>}
      {excursion && <b className="dq-none">{excursion}</b>}
      {shelf.left < wanted && <p className="dq-none">Only {countText(shelf.left, line.unit)} in stock</p>}
    </>
  );
}

/** What is about to leave the pharmacy, from which batch, and what of it stays owing. */
export function DispenseQuestion({ offer, changes, recalls, onDispense, onClose }: DispenseQuestionProps) {
  const { row, lines } = offer;
  const opened = useMemo((): Fields => ({ ...row.person, _id: row.patientId }), [row]);
  const patient = useWholePatient(opened);
  const { allergies } = usePatientAllergies(patient);
  // Looks the shelf up for the lines of the offer alone, not for the whole prescription.
  const {
    onShelf,
    stock: { loading },
  } = useShelf(lines, recalls);
  // Worked out against the shelf as it is now, while offer.typed stays what the person asked for.
  // The "Now" column reads the first; the shelf column compares its stock with the second, so a
  // shortage is still named there.
  const typed = quantitiesOnShelf(onShelf, offer.typed, true);
  const ready = onShelf.filter(each => !each.obstacle).map(each => each.line);
  // Only the lines that will be dispensed are passed on, so a medicine that is left out is not
  // among those weighed against the allergies.
  const concerns = openConcerns(row, allergies, ready);
  const short = shortLines(ready, typed);
  const title = short.length > 0 ? 'Dispense less than prescribed?' : `Dispense ${row.rxId}?`;
  // Three lines with one left out read "Dispense 2 of 3"; when nothing is left out, no count is
  // added.
  const some = ready.length < lines.length ? ` ${ready.length} of ${lines.length}` : '';
  // A single short line is given with its amount, such as ", 10 owing". Several may have different
  // units, so they are not added up and read ", the rest owing".
  const owing = short.length > 1 ? ', the rest owing' : short[0] ? `, ${short[0].owing} owing` : '';
  // Until the allergies have loaded, the concerns may be incomplete, and nobody should confirm a
  // list that can still grow.
  const isOff = loading || areStillLoading(allergies) || ready.length === 0;
  // Pressing either button answers the concerns shown at that moment. They are added to the
  // earlier answers and do not replace them, so the new offer carries both.
  const dispense = (skipOwing: boolean) =>
    onDispense(
      {
        row,
        lines: ready,
        typed,
        batches: batchesShown(onShelf),
        answered: [...offer.answered, ...concerns],
      },
      skipOwing,
    );
  return (
    <Dialog
      title={<PatientTitle title={title} patient={patient} allergies={allergies} />}
      size={760}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" mr="auto" onClick={onClose} data-autofocus>
            Go back
          </Button>
          {short.length > 0 && (
            <Button variant="default" disabled={isOff} onClick={() => dispense(true)}>
              Dispense without an owing
            </Button>
          )}
          <Button disabled={isOff} onClick={() => dispense(false)}>
            Dispense{some}
            {owing}
          </Button>
        </>
      }
    >
      {changes.map(text => (
        <Alert key={text} role="alert" color="warning" p="sm" mb="sm">
          <strong>{text}</strong>
        </Alert>
      ))}
      {concerns.map(text => (
        <Alert key={text} role="alert" color="critical" icon={<IconAlertTriangle size={18} />} p="sm" mb="sm">
          <strong>{text}</strong>
        </Alert>
      ))}
      <table className="dq-short">
        <thead>
          <tr>
            <th>Medicine</th>
            <th>From the shelf</th>
            <th>Prescribed</th>
            <th>Now</th>
            {short.length > 0 && <th>Owing</th>}
          </tr>
        </thead>
        <tbody>
          {onShelf.map(each => {
            const { line, obstacle } = each;
            const wanted = quantityOf(line, typed) ?? 0;
            // Found by identity, which works because ready and short are built from the same line
            // objects as onShelf. A line that is left out or fully covered is not found and shows
            // a dash.
            const left = short.find(other => other.line === line)?.owing;
            return (
              <tr key={line.orderId || line.name}>
                <td>
                  <MedicineLine of={line.facts} />
                  {obstacle && <p className="dq-none">Left out. {obstacle}</p>}
                </td>
                <td>
                  {each.other && <p className="dq-none">Not called what was ordered: {each.other}</p>}
                  {loading ? 'Looking…' : <Shelf of={each} wanted={quantityOf(line, offer.typed) ?? 0} />}
                </td>
                <td>
                  {outstandingOf(line)?.toLocaleString('en') ?? '—'}
                  {line.prescribed !== undefined && line.dispensed > 0 && (
                    <small>of {line.prescribed.toLocaleString('en')}</small>
                  )}
                </td>
                <td>{obstacle ? '—' : <b>{countText(wanted, line.unit)}</b>}</td>
                {short.length > 0 && <td>{left ? <b>{left}</b> : '—'}</td>}
              </tr>
            );
          })}
        </tbody>
      </table>
      <FridgeLogUnread />
    </Dialog>
  );
}
