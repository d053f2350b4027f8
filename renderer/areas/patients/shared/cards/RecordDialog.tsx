import type { ReactNode } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { type Fact, FactList } from '#ui/page/FactList';

interface RecordDialogProps {
  title: string;
  sub?: string;
  facts: readonly Fact[];
  /** Under the facts: what else belongs to it. */
  children?: ReactNode;
  onClose: () => void;
}

/** One record of a patient, to read. */
export function RecordDialog({ title, sub, facts, children, onClose }: RecordDialogProps) {
  return (
    <Dialog title={title} sub={sub} onClose={onClose}>
      <FactList facts={facts} />
      {children}
    </Dialog>
  );
}
