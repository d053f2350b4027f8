/*
 * Walks a cashier through one shift: enter a float, watch the takings, count the drawer, read the
 * result. What shows depends on three values in order: a closing result replaces everything else,
 * then a status held after an unclear close, then whatever the server last reported. The child
 * forms own their input and report back through callbacks, so these states change in the panel
 * alone. Those with the right to decide also get colleagues' open shifts and the closed ones
 * beneath, whichever form is showing.
 */
import { Alert, Button, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { toCents } from '#core/kit/cents';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { Row, Rows } from '#ui/page/Rows';
import { InlineForm } from '#ui/record/InlineForm';
import {
  type CashierShift,
  type CashierShiftClosing,
  type CashierShiftStatus,
  cashierShiftsService,
} from '../services/cashierShiftsService';
import { Figures } from '../shared/Figures';
import { useBillingRights } from '../shared/useBillingRights';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { INVOICE_PAYMENT_METHODS } from '../vocabulary';
import { ForceCloseShiftDialog } from './ForceCloseShiftDialog';
import { checkDrawer, shiftTime, varianceOf } from './shiftRules';
import './shifts.css';

/** Opens, watches and closes the drawer of whoever is signed in. */
export function CashierShiftPanel({ userId, onClose }: { userId?: string; onClose: () => void }) {
  // Once set, this takes the place of both the forms and the lists, so the reload that follows a
  // close cannot swap the summary for the form that opens a new shift.
  const [closing, setClosing] = useState<CashierShiftClosing>();
  // The status as it stood when a close got no clear answer. It covers the loaded data, so a
  // reload that finds no open shift does not take the typed count off the screen.
  const [unclear, setUnclear] = useState<CashierShiftStatus>();
  const rights = useBillingRights();
  // Payments, deposits and plans are listed beside shifts because money taken elsewhere in billing
  // alters the figures of an open drawer.
  const current = useLoaded({
    load: signal => cashierShiftsService.getCurrentCashierShift(signal),
    changes: ['cashier-shifts', 'payments', 'advance-deposits', 'payment-plans'],
  });
  return (
    <Dialog title="Cashier Shift" size={520} onClose={onClose}>
      {closing ? (
        <ClosedShift closing={closing} onClose={onClose} />
      ) : (
        <>
          <Loaded
            from={unclear ? { ...current, data: unclear } : current}
            failed="Your shift could not be loaded."
          >
            {status =>
              status ? (
                <OpenShift
                  key={status.shift.id}
                  status={status}
                  reload={current}
                  onClosed={found => {
                    // A server that only says yes tells nothing of what was found: the drawer is closed all the same.
                    setUnclear(undefined);
                    // `found` may be undefined. Then no summary appears and the reload decides
                    // what comes next, which is why the held status has to be cleared first: it
                    // would otherwise hide the reloaded one.
                    setClosing(found);
                    void current.reload();
                  }}
                  // It may be closed by now. Only the same count once more tells, so it has to stay.
                  onUnclear={isUnclear => setUnclear(isUnclear ? status : undefined)}
                  onKeepOpen={onClose}
                />
              ) : (
                <NoShift reload={current} />
              )
            }
          </Loaded>
          {rights.mayDecide && (
            <Below of={[current]}>
              <OthersShifts userId={userId} />
            </Below>
          )}
        </>
      )}
    </Dialog>
  );
}

/**
 * The one part of a loaded value that the forms need: they ask for new data but read none from it.
 */
interface Reloadable {
  reload: () => Promise<void>;
}

/**
 * Once the shift is open, the reload brings a status, and the panel puts the open shift in place
 * of this form.
 */
function NoShift({ reload }: { reload: Reloadable }) {
  const draft = useDraft({
    first: { float: '' as number | '' },
    // Zero is a valid float, an empty field is not. Empty needs its own test because '' < 0
    // compares as 0 < 0 and would pass.
    check: ({ float }) =>
      float === '' || float < 0 ? { float: 'Enter a valid opening float (0 or more).' } : {},
    // `Number('')` is 0, so without the check above an untouched field would open the shift with a
    // float of nothing.
    save: ({ float }) => cashierShiftsService.openCashierShift(Number(float)),
    done: 'Shift opened.',
    failed: 'Failed to open shift.',
    reload,
  });
  return (
    <InlineForm draft={draft} submit="Open Shift">
      <Text size="sm" mb="md">
        No open shift. Open your till with the starting cash float to begin taking payments.
      </Text>
      <MoneyInput label="Opening cash float" mb="md" data-autofocus {...draft.field('float')} />
    </InlineForm>
  );
}

/**
 * A code outside the vocabulary still gets a readable name: 'store_credit' turns into 'store
 * credit' and then 'Store Credit'. Known codes keep their own label.
 */
const methodName = (code: string) =>
  INVOICE_PAYMENT_METHODS.has(code)
    ? INVOICE_PAYMENT_METHODS.label(code)
    : code.replaceAll('_', ' ').replace(/\b[a-z]/g, letter => letter.toUpperCase());

/**
 * The form never decides what follows a close. It reports each outcome, and the parent chooses
 * between summary, held status and fresh data.
 */
interface OpenShiftProps {
  status: CashierShiftStatus;
  reload: Reloadable;
  onClosed: (closing?: CashierShiftClosing) => void;
  /**
   * Called after each failed close, with false as well as true: false lets go of a status held
   * since an earlier try.
   */
  onUnclear: (isUnclear: boolean) => void;
  onKeepOpen: () => void;
}

/**
 * The parent keys this by shift id, so new figures for the same shift leave the typed count and
 * notes alone, while another shift starts with empty fields.
 */
function OpenShift({ status, reload, onClosed, onUnclear, onKeepOpen }: OpenShiftProps) {
  const { shift, byMethod, expectedCash } = status;
  // Judges the error of a failed close and supplies the hint that stands above the count.
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: { counted: '' as number | '', notes: '' },
    // Measured against the expected cash of the status now shown. With 150 expected, a count of
    // 150 passes without notes, while 150.01 asks for a reason.
    check: form => checkDrawer(form, expectedCash),
    // Notes of nothing but spaces are sent as undefined rather than as an empty text.
    save: ({ counted, notes }) =>
      cashierShiftsService.closeCashierShift(shift.id, Number(counted), notes.trim() || undefined),
    done: 'Shift closed.',
    failed: 'Failed to close shift.',
    // Tells the parent before any reload: an unclear close must have its status held, while a
    // clear failure must release it so that the new figures can show.
    onFailed: error => {
      const isUnclear = unclear.onFailed(error);
      onUnclear(isUnclear);
      // Somebody may have paid since the drawer was counted.
      if (!isUnclear) void reload.reload();
      return isUnclear;
    },
    onDone: onClosed,
  });
  // Undefined while the field is empty, so no verdict shows before a count. It uses the same
  // function as the check on submit, so the message and the rule agree: 145 counted against 150
  // gives -5, shown as Short.
  const variance = varianceOf(draft.values.counted, expectedCash);
  // An empty count is not off, so the notes are marked as required only once a real difference is
  // known.
  const isOff = variance !== undefined && variance !== 0;
  // Pairs of method code and amount. An empty list leads to the line that says there are no
  // payments yet.
  const taken = Object.entries(byMethod);
  return (
    <>
      <Text size="sm" c="dimmed" mb="sm">
        {shift.shiftNumber} · open since {shiftTime(shift.openedAt)}
      </Text>
      <Figures rows={[['Opening float', shift.openingFloat]]} />
      <Text size="xs" fw={600} mt="sm" mb={4}>
        Collected this shift
      </Text>
      {taken.length === 0 ? (
        <Text size="sm" c="dimmed">
          No payments yet.
        </Text>
      ) : (
        <Figures rows={taken.map(([method, amount]) => [methodName(method), amount])} />
      )}
      <hr className="sf-rule" />
      <Figures
        rows={[
          ['Cash collected', status.cashCollected],
          ['Expected cash in drawer', expectedCash, 'strong'],
          ['Total collected (all methods)', status.totalCollected],
        ]}
      />
      <form onSubmit={draft.submit} noValidate>
        <ActionError of={draft} />
        {unclear.hint}
        <MoneyInput
          label="Counted cash (day-end)"
          placeholder="Count the drawer…"
          mt="md"
          mb="xs"
          {...draft.field('counted')}
        />
        {variance !== undefined && (
          <Text role="status" size="sm" fw={600} mb="md" c={isOff ? 'red.7' : 'green.7'}>
            {isOff ? `${variance > 0 ? 'Over' : 'Short'} · Variance ${formatMoney(variance)}` : 'Balanced ✓'}
          </Text>
        )}
        <Textarea
          label={isOff ? 'Reason for variance' : 'Notes (optional)'}
          withAsterisk={isOff}
          placeholder={isOff ? 'e.g. K5 short — incorrect change given' : 'Notes (optional)'}
          rows={2}
          mb="md"
          {...draft.field('notes')}
        />
        <div className="dialog-foot">
          <Button variant="default" disabled={draft.busy} onClick={() => draft.leave(onKeepOpen)}>
            Keep open
          </Button>
          <Button type="submit" loading={draft.busy}>
            Close Shift
          </Button>
        </div>
      </form>
    </>
  );
}

/**
 * Shows the figures that came back with the close, not those of the form, which may have been
 * older.
 */
function ClosedShift({ closing, onClose }: { closing: CashierShiftClosing; onClose: () => void }) {
  const { cashVariance, shift } = closing;
  // Compared in cents, the unit in which the variance is also worked out while counting.
  const isBalanced = toCents(cashVariance) === 0;
  return (
    <>
      <Alert color={isBalanced ? 'green' : 'red'} mb="md" role="status">
        <b>{isBalanced ? '✅ Shift balanced' : `⚠️ Variance ${formatMoney(cashVariance)}`}</b>
        <br />
        {shift.shiftNumber}
      </Alert>
      <Figures
        rows={[
          ['Opening float', shift.openingFloat],
          ['Cash collected', closing.cashCollected],
          ['Expected cash', closing.expectedCash, 'strong'],
          ['Counted cash', closing.countedCash, 'strong'],
          ['Variance', cashVariance, 'strong'],
        ]}
      />
      <hr className="sf-rule" />
      <Figures rows={[['Total collected (all methods)', closing.totalCollected, 'strong']]} />
      <div className="dialog-foot">
        <Button onClick={onClose}>Done</Button>
      </div>
    </>
  );
}

/** How the drawers were found, and what was said about it. */
function ClosedShifts() {
  const shifts = useLoaded({ load: cashierShiftsService.listClosedShifts, changes: ['cashier-shifts'] });
  // Only a list that has loaded and is empty hides the section. While `data` is undefined the
  // heading stays, so loading and failure can still be shown.
  if (shifts.data?.length === 0) return null;
  return (
    <section className="sf-others">
      <Text fw={600} size="sm">
        Closed shifts
      </Text>
      <Loaded from={shifts} failed="The closed shifts could not be loaded.">
        {rows => (
          <Rows label="Closed shifts" rows={rows} pageSize={5}>
            {({ id, cashierName, shiftNumber, closedAt, cashVariance, notes }) => (
              <Row
                key={id}
                title={cashierName || shiftNumber}
                detail={
                  <>
                    {shiftNumber} · closed {shiftTime(closedAt)}
                    {notes && <div>{notes}</div>}
                  </>
                }
              >
                {cashVariance !== undefined && (
                  <Tag color={toCents(cashVariance) === 0 ? 'good' : 'critical'}>
                    {toCents(cashVariance) === 0 ? 'Balanced' : `Variance ${formatMoney(cashVariance)}`}
                  </Tag>
                )}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </section>
  );
}

/** Drawers that colleagues have left open, and below them the closed ones. */
function OthersShifts({ userId }: { userId?: string }) {
  // The colleague's shift whose force-close dialog is open; undefined means no dialog.
  const [open, setOpen] = useState<CashierShift>();
  // Leaves out the user's own shift, which is closed in the form above. Without a `userId`, each
  // shift that names a cashier stays in the list.
  const shifts = useLoaded({
    load: async signal =>
      (await cashierShiftsService.listOpenShifts(signal)).filter(shift => shift.cashierId !== userId),
    changes: ['cashier-shifts'],
  });
  // The first section goes only when the loaded list is empty, since undefined also differs from
  // 0. The closed shifts stand outside that condition and appear even when no colleague has a
  // drawer open.
  return (
    <>
      {shifts.data?.length !== 0 && (
        <section className="sf-others">
          <Text fw={600} size="sm">
            Open shifts of colleagues
          </Text>
          <Loaded from={shifts} failed="The other shifts could not be loaded.">
            {rows => (
              <Rows label="Open shifts of colleagues" rows={rows}>
                {shift => (
                  <Row
                    key={shift.id}
                    title={shift.cashierName || shift.shiftNumber}
                    detail={`${shift.shiftNumber} · open since ${shiftTime(shift.openedAt)}`}
                  >
                    <Button variant="default" size="xs" onClick={() => setOpen(shift)}>
                      Force-close
                    </Button>
                  </Row>
                )}
              </Rows>
            )}
          </Loaded>
          {open && (
            <ForceCloseShiftDialog
              shift={open}
              onClose={() => setOpen(undefined)}
              onDone={() => void shifts.reload()}
            />
          )}
        </section>
      )}
      <Below of={[shifts]}>
        <ClosedShifts />
      </Below>
    </>
  );
}
