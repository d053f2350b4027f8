import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useMemo, useRef } from 'react';
import type { Fields } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { printElement } from '#ui/files/print';
import { Letterhead } from '#ui/print/Letterhead';
import { soapNoteHtml } from './soapNotes';

interface PrintNotesDialogProps {
  notes: readonly Fields[];
  /** Who it is about, and the latest vitals. */
  facts: readonly (readonly [label: string, value: string])[];
  /** Some notes could not be loaded, which the paper says. */
  isPartial: boolean;
  /** Whose paper it is, at the foot of every sheet. */
  foot: string;
  onClose: () => void;
}

/** The clinical notes as they will be on paper. */
export function PrintNotesDialog({ notes, facts, isPartial, foot, onClose }: PrintNotesDialogProps) {
  const paper = useRef<HTMLDivElement>(null);
  const html = useMemo(() => notes.map(soapNoteHtml).join(''), [notes]);
  const print = useAction(
    async () => paper.current && printElement(paper.current, { title: 'Clinical notes', foot }),
    { failed: 'The notes could not be printed.' },
  );
  return (
    <Dialog
      title="Print clinical notes"
      size={860}
      onClose={onClose}
      busy={print.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={print.busy}>
            Close
          </Button>
          <Button leftSection={<IconPrinter size={16} />} loading={print.busy} onClick={() => print.run()}>
            Print
          </Button>
        </>
      }
    >
      <ActionError of={print} />
      <div className="vh-paper">
        <div ref={paper}>
          <Letterhead title="Clinical notes" />
          <dl>
            {facts
              .filter(([, value]) => value)
              .map(([label, value]) => (
                <div key={label}>
                  <dt>{label}</dt>
                  <dd>{value}</dd>
                </div>
              ))}
          </dl>
          {isPartial && <p>There may be more notes: not all could be loaded.</p>}
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: every value in it was made text */}
          <div dangerouslySetInnerHTML={{ __html: html }} />
        </div>
      </div>
    </Dialog>
  );
}
