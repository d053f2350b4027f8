import { creditNotesService } from '../services/creditNotesService';
import { CREDIT_NOTE_REASONS, CREDIT_NOTE_STATUSES } from '../vocabulary';
import { type AdjustmentKind, AdjustmentsSection } from './AdjustmentsSection';
import { RaiseCreditNoteModal } from './RaiseCreditNoteModal';

const CREDIT_NOTES: AdjustmentKind = {
  title: 'Credit Notes',
  one: 'Credit Note',
  many: 'credit notes',
  raise: 'Raise Credit Note',
  columns: ['Credit Note #', 'Original Invoice', 'Credit Amount'],
  tiles: ['Credited to patients', 'Rejected'],
  changes: ['credit-notes', 'invoices'],
  reasons: CREDIT_NOTE_REASONS,
  statuses: CREDIT_NOTE_STATUSES,
  service: creditNotesService,
  applies: () =>
    'This will generate a corrected invoice and mark the original as superseded. This action cannot be undone.',
  applyLabel: 'Apply & Generate Corrected Invoice',
  Raise: RaiseCreditNoteModal,
};

export const CreditNotesPanel = () => <AdjustmentsSection kind={CREDIT_NOTES} />;
