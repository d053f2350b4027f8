/*
 * Lets a biller pick among the encounters ready for invoicing and bills them in one run. The
 * loaded accounts and a set of unticked ids together give the chosen rows, which drive the total,
 * the button and the run. The run turns each chosen account into an outcome, and asks the server
 * for the ready list again if a result is in doubt. Once outcomes exist they replace the selection
 * list, so a second run needs the dialog to be opened anew.
 */
import { Button, Checkbox, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { isRefusal } from '#core/http/ApiError';
import { sumMoney } from '#core/kit/cents';
import { apiErrorMessage } from '#core/kit/errors';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Row, Rows } from '#ui/page/Rows';
import { FROM_SERVER } from '../services/billingCalls';
import { type ChargeAccount, chargesService } from '../services/chargesService';
import { invoicingService } from '../services/invoicingService';
import { beforeTax } from '../shared/billLines';
import { CHARGE_ENCOUNTER_TYPES } from '../vocabulary';
import { type Outcome, settledOutcome } from './bulkOutcomes';

/**
 * Falls back to the first eight characters of the encounter id, so a row without a patient name
 * can still be told apart.
 */
const nameOf = ({ patientName, encounterId }: ChargeAccount) => patientName || encounterId.slice(0, 8);

interface BulkGenerateInvoicesModalProps {
  onClose: () => void;
  onSuccess: () => void;
}

/** Writes the invoices of all visits whose charges are complete, one after the other. */
export function BulkGenerateInvoicesModal({ onClose, onSuccess }: BulkGenerateInvoicesModalProps) {
  // Holds the ids that were unticked, not the ticked ones. An empty set therefore means that
  // everything is selected, and rows that load later start out ticked without any extra step.
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set());
  // Stays undefined until a run has ended. That switches the body from the list to the results,
  // turns Cancel into Close and removes the generate button.
  const [outcomes, setOutcomes] = useState<Outcome[]>();
  const ready = useLoaded({ load: signal => chargesService.listReadyForInvoiceAccounts(signal) });
  const accounts = ready.data ?? [];
  // With five accounts and two ids in the set, three are chosen: the button counts 3 and the box
  // for all shows as indeterminate.
  const chosen = accounts.filter(({ encounterId }) => !left.has(encounterId));

  const generate = useAction(
    async () => {
      const done: Outcome[] = [];
      // Each call is awaited before the next begins, and the catch sits inside the loop, so one
      // failed account doesn't keep the later ones from being billed.
      for (const account of chosen) {
        try {
          // If no invoice number comes back, the filter drops the gap and the text reads "Invoice
          // created".
          const { invoiceNumber } = await invoicingService.consolidateEncounter(account.encounterId);
          done.push({
            account,
            text: ['Invoice', invoiceNumber, 'created'].filter(Boolean).join(' '),
            isMade: true,
          });
        } catch (error) {
          // A refusal is a definite no. Any other error leaves open whether the invoice was
          // written, so it is marked unclear and looked at again after the loop.
          done.push({ account, text: apiErrorMessage(error, 'Failed'), isUnclear: !isRefusal(error) });
        }
      }
      if (!done.some(({ isUnclear }) => isUnclear)) return done;
      // This local name hides the state above: here it is the list of accounts still ready, or
      // undefined if that request fails too. The catch keeps a failed check from losing the
      // outcomes already collected.
      const left = await chargesService
        .listReadyForInvoiceAccounts(undefined, FROM_SERVER)
        .catch(() => undefined);
      return done.map(outcome => settledOutcome(outcome, left));
    },
    {
      done: false,
      // Reached even if every account failed, because the loop turns errors into outcomes. The
      // parent is told while the dialog stays open to show them.
      onDone: done => {
        setOutcomes(done);
        onSuccess();
      },
    },
  );
  const tick = (encounterId: string) => {
    const next = new Set(left);
    // Set.delete returns true if the id was there, so one call both tests and ticks again. Only an
    // id that was absent is added. The copy gives React a new object to notice.
    if (!next.delete(encounterId)) next.add(encounterId);
    setLeft(next);
  };
  const isAll = chosen.length === accounts.length;
  const invoices = (count: number) => counted(count, 'Invoice');

  return (
    <Dialog
      title="Bulk Generate Invoices"
      size={600}
      busy={generate.busy}
      onClose={onClose}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={generate.busy}>
            {outcomes ? 'Close' : 'Cancel'}
          </Button>
          {!outcomes && (
            <Button disabled={chosen.length === 0} loading={generate.busy} onClick={() => generate.run()}>
              Generate {invoices(chosen.length)}
            </Button>
          )}
        </>
      )}
    >
      {outcomes ? (
        <Outcomes outcomes={outcomes} />
      ) : (
        <Loaded
          from={ready}
          failed="The encounters that are ready could not be loaded."
          empty={
            <EmptyState
              type="billing"
              title="No Encounters Ready for Invoice"
              description="Mark encounters as 'Ready for Invoice' from the Charge Accounts search before bulk-generating."
            />
          }
        >
          {rows => (
            <>
              <Group justify="space-between" mb="sm">
                <Checkbox
                  label={`Select All (${rows.length})`}
                  checked={isAll}
                  indeterminate={!isAll && chosen.length > 0}
                  onChange={() => setLeft(isAll ? new Set(rows.map(row => row.encounterId)) : new Set())}
                />
                <Text size="sm">
                  Selected Total: <b>{formatMoney(sumMoney(chosen.map(row => row.runningTotal)))}</b>{' '}
                  {beforeTax()}
                </Text>
              </Group>
              <Rows label="Encounters ready for invoice" rows={rows}>
                {row => (
                  <Row
                    key={row.encounterId}
                    icon={
                      <Checkbox
                        aria-label={`Bill ${nameOf(row)}`}
                        checked={!left.has(row.encounterId)}
                        onChange={() => tick(row.encounterId)}
                      />
                    }
                    title={nameOf(row)}
                    detail={[row.mrn, CHARGE_ENCOUNTER_TYPES.label(row.encounterType)]
                      .filter(Boolean)
                      .join(' · ')}
                  >
                    <b>{formatMoney(row.runningTotal)}</b>
                  </Row>
                )}
              </Rows>
            </>
          )}
        </Loaded>
      )}
    </Dialog>
  );
}

/**
 * Counts as generated only the outcomes with isMade set, so 3 made of 5 reads "Generated 3 of 5
 * invoices." The rest stay in the list in red with their text.
 */
function Outcomes({ outcomes }: { outcomes: readonly Outcome[] }) {
  const done = outcomes.filter(({ isMade }) => isMade);
  return (
    <>
      <Text fw={600} mb="sm" role="status">
        Generated {done.length} of {outcomes.length} invoices.
      </Text>
      <Rows label="Results" rows={outcomes}>
        {({ account, text, isMade }) => (
          <Row key={account.encounterId} title={nameOf(account)}>
            <Text size="sm" c={isMade ? 'green.7' : 'red.7'}>
              {text}
            </Text>
          </Row>
        )}
      </Rows>
    </>
  );
}
