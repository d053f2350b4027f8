/*
 * Runs the making of a death certificate as an action and holds the resulting document in state,
 * from which it builds the preview dialog. The caller runs the action with a death and must place
 * `preview` in its own output, or the finished document is not seen.
 */
import { type ReactNode, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PrintableDocumentDialog } from '#ui/print/PrintableDocumentDialog';
import type { DeceasedListRow } from '../../services/death';
import type { RecordDocument } from '../../shared/recordDocument';
import { generateDeathCertificate } from './certificate';

/** Issues a certificate or opens one, and shows it. */
export function useCertificate(staff: readonly object[]) {
  const prompt = usePrompt();
  const [shown, show] = useState<RecordDocument>();
  const action = useAction(
    async (death: DeceasedListRow) => show(await generateDeathCertificate(death, prompt, staff)),
    { done: false, failed: 'Could not generate the death certificate.' },
  );
  // Stays undefined until a document is there; closing clears the state, which takes the dialog
  // away.
  const preview: ReactNode = shown && (
    <PrintableDocumentDialog
      title="Death Certificate Preview"
      closeLabel="Close death certificate preview"
      {...shown}
      onClose={() => show(undefined)}
    />
  );
  return { ...action, preview };
}
export type CertificateAction = ReturnType<typeof useCertificate>;
