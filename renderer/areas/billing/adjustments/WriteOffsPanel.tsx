import { formatMoney } from '#core/display/money';
import { writeOffsService } from '../services/writeOffsService';
import { INVOICE_WRITE_OFF_REASONS, INVOICE_WRITE_OFF_STATUSES } from '../vocabulary';
import { type AdjustmentKind, AdjustmentsSection } from './AdjustmentsSection';
import { RaiseWriteOffModal } from './RaiseWriteOffModal';

const WRITE_OFFS: AdjustmentKind = {
  title: 'Write-Offs',
  one: 'Write-Off',
  many: 'write-offs',
  raise: 'Raise Write-Off',
  columns: ['Write-Off #', 'Invoice', 'Amount'],
  tiles: ['Revenue written off', 'Rejected — kept as debt'],
  changes: ['write-offs', 'invoices'],
  reasons: INVOICE_WRITE_OFF_REASONS,
  statuses: INVOICE_WRITE_OFF_STATUSES,
  service: writeOffsService,
  applies: ({ amount }) =>
    `This will atomically reduce the invoice balance by ${formatMoney(amount)} and post a ledger entry. Only APPROVED write-offs can be applied.`,
  applyLabel: 'Apply & Reduce Invoice Balance',
  Raise: RaiseWriteOffModal,
};

export const WriteOffsPanel = () => <AdjustmentsSection kind={WRITE_OFFS} />;
