import { emitDataChanged } from '#core/events/dataChanged';
import { isOfflineError } from '#core/http/ApiError';
import { asText, expectRecord, type Fields } from '#core/kit/answers';
import type { Prompt } from '#ui/dialogs/usePrompt';
import { buildPrintableDocumentHtml } from '#ui/print/printableDocuments';
import type { DeceasedListRow } from '../../services/death';
import { formatCertifierName, isUnregistered } from '../../services/deathRules';
import { registryService } from '../../services/registryService';

export interface PreparedCertificate {
  html: string;
  fileName: string;
}

/** The number that a first certificate gets is final, so it is asked for by name. */
async function isIssueMeant(prompt: Prompt, { name, isIssued }: DeceasedListRow): Promise<boolean> {
  if (isIssued) return true;
  return prompt.confirm({
    title: `Issue the death certificate of ${name}?`,
    message:
      'It gets a number of its own and counts as issued from then on. No autopsy can be ordered after that, and nothing here takes it back.',
    confirmLabel: 'Issue certificate',
    cancelLabel: 'Not yet',
    danger: true,
  });
}

const OFFLINE =
  'Generating a death certificate requires an internet connection. Please try again once you are back online.';

/** Issues the certificate, or opens the one that was issued; nothing where the person went back. */
export async function generateDeathCertificate(
  death: DeceasedListRow,
  prompt: Prompt,
  staff: readonly object[] = [],
): Promise<PreparedCertificate | undefined> {
  if (!death._id || isUnregistered(death) || !(await isIssueMeant(prompt, death))) return undefined;
  const answer = await registryService.generateDocument('death_certificate', death._id).catch(error => {
    throw isOfflineError(error) ? new Error(OFFLINE) : error;
  });
  const document = expectRecord<Fields>(answer);
  const number = asText(document.documentNumber) || death._id.slice(0, 8);
  emitDataChanged('deaths', 'update');
  return {
    html: buildPrintableDocumentHtml('death_certificate', document, {
      clinicianName: death.certifiedBy ? formatCertifierName(death.certifiedBy, staff) : undefined,
    }),
    fileName: `Death_Certificate-${number}-${new Date().toISOString().slice(0, 10)}.pdf`,
  };
}
