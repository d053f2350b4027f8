import { Button, Group } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ReferralDocumentsSection } from '../case/documents/ReferralDocumentsSection';
import type { Referral } from '../services/referral';
import { referralsService } from '../services/referralsService';

/** Nobody at an outside facility sees the referral here: the patient takes it along on paper. */
export function PrintAfterSending({ referral, onClose }: { referral: Referral; onClose: () => void }) {
  const id = idOf(referral);
  // Which papers there are depends on the history that the server has just put together.
  const sent = useLoaded({ choice: [id], load: signal => referralsService.getById(id, signal) });
  return (
    <>
      <p className="rf-note" data-kind="ok" role="status">
        Referral {referral.referralNumber} is recorded. Print the papers and give them to the patient.
      </p>
      <Loaded from={sent} failed="The papers could not be listed.">
        {known => <ReferralDocumentsSection referral={known} />}
      </Loaded>
      <Group justify="flex-end" mt="lg">
        <Button onClick={onClose}>Done</Button>
      </Group>
    </>
  );
}
