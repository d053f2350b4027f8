/*
 * Loads the Health ID card of the profile's patient and hands the modal the data, the loading
 * state and a message together. Loading covers the patient's identity as well, since the card can
 * be asked for only when the identifier is known.
 */
import { statusOf } from '#core/http/ApiError';
import { recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { HealthIdCardModal } from '../../identity/HealthIdCardModal';
import type { HealthIdCardData } from '../../identity/healthIdRules';
import { patientService } from '../../services/patientService';
import type { Profile } from '../useProfile';

const NOT_LINKED = 'This record is not linked to a patient, so a Health ID card cannot be issued.';
const NO_RECORD = 'No patient record found for this profile, so a Health ID card cannot be issued.';
const FAILED = 'Failed to load Health ID Card.';

/** The patient's Health ID card, opened at once and filled when it comes. */
export function HealthIdDialog({ profile, onClose }: { profile: Profile; onClose: () => void }) {
  const { identity, patientId } = profile;
  const card = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => recordOf(await patientService.getHealthIdCard(patientId, signal)),
  });
  const failure = identity.error ?? card.error;
  // Worked out even when nothing failed: a 404 means that there is no record, other failures speak
  // for themselves, and without a failure an empty patientId tells "not linked" from a card that
  // brought no data.
  const message = failure
    ? statusOf(failure) === 404
      ? NO_RECORD
      : apiErrorMessage(failure, FAILED)
    : patientId
      ? FAILED
      : NOT_LINKED;
  return (
    <HealthIdCardModal
      isOpen
      onClose={onClose}
      loading={identity.loading || card.loading}
      data={card.data as HealthIdCardData | undefined}
      error={message}
    />
  );
}
