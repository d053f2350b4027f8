import { emitDataChanged } from '#core/events/dataChanged';
import { isOfflineError } from '#core/http/ApiError';
import type { Prompt } from '#ui/dialogs/usePrompt';
import type { DeceasedListRow } from '../../services/death';
import { formatCertifierName, isUnregistered } from '../../services/deathRules';
import { type RecordDocument, recordDocument } from '../../shared/recordDocument';

/** The number that a first certificate gets is final, so it is asked for by name. */
async function isIssueMeant(prompt: Prompt, death: DeceasedListRow): Promise<boolean> {
  const { name, isIssued, manner, causeText } = death;
  if (isIssued) return true;
  const missing = [!causeText && 'cause', !manner && 'manner'].filter(Boolean).join(' and ');
  return prompt.confirm({
    title: `Issue the death certificate of ${name}?`,
    message: [
      missing && `The ${missing} of death is not recorded: the certificate leaves it out for good.`,
      'It gets a number of its own and counts as issued from then on. No autopsy can be ordered after that, and nothing here takes it back.',
    ]
      .filter(Boolean)
      .join(' '),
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
): Promise<RecordDocument | undefined> {
  if (!death._id || isUnregistered(death) || !(await isIssueMeant(prompt, death))) return undefined;
  try {
    return await recordDocument('death_certificate', death._id, 'Death Certificate', clinician =>
      formatCertifierName(clinician, staff),
    );
  } catch (error) {
    throw isOfflineError(error) && !error.mayHaveArrived ? new Error(OFFLINE) : error;
  } finally {
    // Without an answer it may have been issued all the same.
    emitDataChanged('deaths', 'update');
  }
}
