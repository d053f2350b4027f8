import { Box } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { inSentence } from '#core/kit/words';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { FactList } from '#ui/page/FactList';
import type { Adjustment, AdjustmentsService } from '../services/adjustments';

/** How the steps are called for one kind of adjustment. */
export interface AdjustmentWords {
  /** "Credit Note". */
  one: string;
  /** What applying does, and the button that does it. */
  applies: (adjustment: Adjustment) => string;
  applyLabel: string;
  reasons: { label: (code: unknown) => string };
}

const step = statusActionOf<Adjustment>();

/** Raised, then approved or rejected, then applied; nothing else leads on. */
export function adjustmentSteps(
  { one, applies, applyLabel, reasons }: AdjustmentWords,
  service: AdjustmentsService,
): (adjustment: Adjustment) => readonly StatusAction<Adjustment>[] {
  const name = one.toLowerCase();
  /** Nobody decides on a number alone. */
  const show = ({ invoiceNumber, reason, reasonDetail, lines }: Adjustment) => (
    <Box mb="md">
      <FactList
        facts={[
          ['Invoice', invoiceNumber],
          ['Reason', reasons.label(reason)],
          ['Details', reasonDetail],
          [
            'Takes back',
            lines
              .map(({ mark, description, amount }) => {
                const name = mark ? `${description} (${inSentence(mark)})` : description;
                return `${name}: ${formatMoney(amount)}`;
              })
              .join(' · '),
            true,
          ],
        ]}
      />
    </Box>
  );
  const blocked = ({ needsOther }: Adjustment) =>
    needsOther ? 'You raised it: somebody else has to decide.' : undefined;
  const approve = step({
    label: 'Approve',
    tone: 'main',
    title: `Approve ${one}`,
    show,
    warn: false,
    blocked,
    needsConnection: true,
    ask: { notes: { kind: 'note', placeholder: 'Approval notes (optional)…' } },
    send: (adjustment, { notes }) => service.approve(adjustment.id, notes),
    done: `${one} approved`,
    failed: `Failed to approve ${name}.`,
  });
  const reject = step({
    label: 'Reject',
    tone: 'critical',
    title: `Reject ${one}`,
    show,
    keep: 'Go back',
    warn: ({ needsOther }) => (needsOther ? undefined : `A rejected ${name} can't be taken up again.`),
    blocked,
    needsConnection: true,
    ask: { notes: { kind: 'note', label: 'Reason', placeholder: 'Rejection reason…' } },
    send: (adjustment, { notes }) => service.reject(adjustment.id, notes),
    done: `${one} rejected`,
    failed: `Failed to reject ${name}.`,
  });
  const apply = step({
    label: 'Apply',
    tone: 'main',
    title: `Apply ${one}`,
    show,
    warn: applies,
    needsConnection: true,
    submit: applyLabel,
    send: adjustment => service.apply(adjustment.id),
    done: `${one} applied`,
    failed: `Failed to apply ${name}.`,
  });
  const table: Readonly<Record<string, readonly StatusAction<Adjustment>[]>> = {
    pending_approval: [approve, reject],
    approved: [apply],
  };
  return ({ status }) => table[status] ?? [];
}
