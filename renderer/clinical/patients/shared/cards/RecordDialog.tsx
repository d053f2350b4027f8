import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';
import { Dialog } from '#ui/dialogs/Dialog';
import './cards.css';

/** A label and what stands there; an empty value leaves the line out. */
export type Fact = readonly [label: string, value: ReactNode];

interface RecordDialogProps {
  title: string;
  sub?: string;
  facts: readonly Fact[];
  onClose: () => void;
}

const isGiven = (value: ReactNode) =>
  value !== undefined && value !== null && value !== '' && value !== false;

/** One record of a patient, to read. */
export function RecordDialog({ title, sub, facts, onClose }: RecordDialogProps) {
  return (
    <Dialog title={title} sub={sub} onClose={onClose}>
      <dl className="pc-facts">
        {facts
          .filter(([, value]) => isGiven(value))
          .map(([label, value]) => (
            <div key={label} data-long={asText(value).length > 60 || undefined}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
    </Dialog>
  );
}
