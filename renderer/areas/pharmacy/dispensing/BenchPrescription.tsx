/*
 * Shows one prescription as a form: the patient with allergies and warnings, the check of the
 * order, its medicines against the shelf, and the buttons that hold, cancel, skip or dispense. The
 * lines are matched with the stock first; the quantities follow from that, and from both come the
 * lines that are ready and those that stay owing. Submitting hands the ready lines, their
 * quantities and the batches on the screen to the shared dispensing object. Holding, cancelling
 * and acknowledging an override go through steps instead.
 */
import { Button } from '@mantine/core';
import { IconCornerDownLeft, IconMessage } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import type { Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { AllergyNote } from '#ui/people/AllergyNote';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import { PatientMessagesDialog } from '../messages/PatientMessagesDialog';
import { FridgeLogUnread } from '../outgoing/FridgeLogUnread';
import { CdsBadge } from '../prescriptions/CdsBadge';
import type { PrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { countText } from '../services/countedUnits';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { BenchLine } from './BenchLine';
import {
  closedWord,
  holdsRecalled,
  isHeld,
  isLeftOwing,
  needsAcknowledging,
  shortLines,
  urgentWord,
} from './queueRules';
import { batchesShown, quantitiesOnShelf } from './shelf';
import type { Dispensing } from './useDispense';
import type { QueueSteps } from './useQueueSteps';
import { useShelf } from './useShelf';

interface BenchPrescriptionProps {
  row: PharmacyPrescriptionRow;
  recalls: RecalledStockKeys;
  dispensing: Dispensing;
  steps: QueueSteps;
  decisions: PrescriptionActions;
  /** Another one stood here a moment ago: nothing can be pressed yet. */
  justCame: boolean;
  /**
   * Missing when nobody else is in the queue; the Skip button is then disabled.
   */
  onSkip?: () => void;
}

/** What was ordered, what lies on the shelf, and how much of it the patient gets. */
export function BenchPrescription({
  row,
  recalls,
  dispensing,
  steps,
  decisions,
  justCame,
  onSkip,
}: BenchPrescriptionProps) {
  // Memoised so that the patient hook gets the same object until the row changes. The id is set
  // after the spread, so the patientId of the row wins over an _id inside person.
  const opened = useMemo((): Fields => ({ ...row.person, _id: row.patientId }), [row]);
  const patient = useWholePatient(opened);
  const { allergies, onRetry } = usePatientAllergies(patient);
  // The bench gives this form the prescription's id as its key, so an open message dialog does not
  // carry over to the next patient.
  const [isWriting, setIsWriting] = useState(false);
  const { onShelf, stock } = useShelf(row.lines, recalls);
  // Has to come after the shelf: what the person typed is combined with what lies there, and every
  // quantity below is read from this result and not from dispensing.typed.
  const typed = quantitiesOnShelf(onShelf, dispensing.typed);
  // A line with an obstacle is neither dispensed nor counted as owing; it stays visible with its
  // reason.
  const usable = onShelf.filter(each => !each.obstacle).map(each => each.line);
  // Of three medicines, one with an obstacle and one left owing altogether, a single line is
  // ready: the foot shows "1 of 3 medicines", and only that one is submitted.
  const ready = usable.filter(line => !isLeftOwing(line, typed));
  // Worked out from the usable lines and not from the ready ones. A medicine that is left owing
  // altogether is missing from ready, and its debt would otherwise vanish from the foot.
  const owing = shortLines(usable, typed);
  // An empty word means the prescription is still open. Otherwise the word takes the place of Hold
  // and Cancel, and the quantities are locked.
  const isClosed = closedWord(row) !== '';
  // While this is true Dispense stays locked and explains why in its title. Afterwards the same
  // review can still be opened to read what was noted.
  const mustAcknowledge = needsAcknowledging(row);
  // Dispensing and the other steps lock each other, so a prescription cannot be cancelled while it
  // is being handed out. The pause after a change of patient counts as busy too.
  const isBusy = dispensing.busy || steps.busy || justCame;
  // Nobody hands out what they have not seen: the batches stand there first.
  const canDispense =
    ready.length > 0 && !stock.loading && !isBusy && !mustAcknowledge && !isClosed && !isHeld(row);
  return (
    <form
      className="dq-card"
      aria-label={`Prescription of ${row.patient}`}
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew. Mantine
        // buttons do not submit unless told to, so Dispense is the only one here that does.
        event.preventDefault();
        // Tested here as well as on the button, so that the rule holds however the form is
        // submitted. The batches go along because they are what the person saw when deciding.
        if (canDispense) dispensing.dispense(row, { lines: ready, typed, batches: batchesShown(onShelf) });
      }}
    >
      <header className="dq-patient">
        <div>
          <h2>{patientName(patient)}</h2>
          <p>
            <IdentityLine of={patient} />
            {patientDeath(patient) && <b className="dq-urgent"> · {patientDeath(patient)}</b>}
          </p>
        </div>
        <div className="dq-order">
          <p>
            <b>{row.rxId}</b> · {row.department}
            {row.isUrgent && (
              <b className="dq-urgent" data-stat={urgentWord(row) === 'STAT' || undefined}>
                {' '}
                · {urgentWord(row)}
              </b>
            )}
          </p>
          <p className="dq-quiet">
            from {row.doctor} · {formatDateTime(row.createdAtRaw)}
          </p>
        </div>
      </header>
      <div className="dq-allergies">
        <AllergyNote state={allergies} onRetry={onRetry} />
        <PatientWarningTags patient={patient} />
      </div>
      <div className="dq-check">
        <CdsBadge of={row} />
        <span>
          {row.overrideReason
            ? `“${row.overrideReason}”`
            : row.detectedIssues.map(issue => issue.detail).join(' ')}
        </span>
        {holdsRecalled(row, recalls) && <b className="dq-recalled">⚠ RECALLED</b>}
        {row.hasOverride &&
          (mustAcknowledge ? (
            <Button
              size="xs"
              color="warning"
              variant="light"
              ml="auto"
              disabled={isBusy}
              onClick={() => steps.review(row)}
            >
              ⚠ Acknowledge override
            </Button>
          ) : (
            <Button
              size="compact-sm"
              color="good"
              variant="subtle"
              ml="auto"
              title="Read what was noted"
              onClick={() => steps.review(row)}
            >
              ✓ Override acknowledged
            </Button>
          ))}
      </div>
      <div className="dq-lines">
        <div className="dq-head">
          <span>Ordered</span>
          <span>From the shelf</span>
          <span>Quantity</span>
        </div>
        <Below of={[stock]}>
          {onShelf.map(each => (
            <BenchLine
              key={each.line.orderId || each.line.name}
              {...each}
              row={row}
              isLooking={stock.loading}
              typed={typed}
              dispensing={dispensing}
              decisions={decisions}
              disabled={isBusy || isClosed}
            />
          ))}
        </Below>
      </div>
      <FridgeLogUnread mx="md" />
      <footer className="dq-foot">
        {isClosed ? (
          <span>{closedWord(row)}</span>
        ) : (
          <>
            <Button variant="default" disabled={isBusy} onClick={() => steps.hold(row)}>
              {isHeld(row) ? 'Continue' : 'Hold'}
            </Button>
            <Button variant="subtle" color="gray" disabled={isBusy} onClick={() => steps.cancel(row)}>
              Cancel prescription
            </Button>
          </>
        )}
        <Button
          variant="subtle"
          color="gray"
          leftSection={<IconMessage size={16} />}
          disabled={!row.patientId}
          onClick={() => setIsWriting(true)}
        >
          Messages
        </Button>
        <span className="dq-sum">
          {stock.loading ? (
            'Looking…'
          ) : (
            <>
              <b>
                {ready.length} of {row.lines.length}
              </b>{' '}
              {row.lines.length === 1 ? 'medicine' : 'medicines'}
              {owing.map(({ line, owing: left }) => (
                <span key={line.orderId}> · {countText(left, line.unit)} owing</span>
              ))}
            </>
          )}
        </span>
        <Button variant="default" disabled={!onSkip} onClick={onSkip}>
          Skip →
        </Button>
        <Button
          type="submit"
          rightSection={<IconCornerDownLeft size={16} />}
          loading={dispensing.busyRow === row.id}
          disabled={!canDispense}
          title={mustAcknowledge ? 'Acknowledge the CDS override before dispensing' : undefined}
        >
          Dispense
        </Button>
      </footer>
      {isWriting && <PatientMessagesDialog patient={patient} onClose={() => setIsWriting(false)} />}
    </form>
  );
}
