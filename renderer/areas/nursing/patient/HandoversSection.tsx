/*
 * Shows one patient's handovers as a list in a card, with the time, the two nurses, the status and
 * the facts of each. The rows are loaded for the patient and loaded again when a handover changes,
 * which is how a note just written, even one still waiting on the device, gets in without a reload
 * of the page.
 */
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { Rows } from '#ui/page/Rows';
import { HandoverFacts, HandoverStatus } from '../handover/HandoverHistory';
import { handoverTimeText, incomingNurseOf, newestFirst, outgoingNurseOf } from '../handover/historyRules';
import { handoverService } from '../services/handoverService';

/** What nurses have told each other of a patient, the newest first. */
export function HandoversSection({ patientId }: { patientId: string }) {
  // An empty patient id asks for nothing, and another id loads anew.
  const handovers = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    // Sorted before the rows are cut into pages of five, so the first page holds the newest of
    // all.
    load: async signal => newestFirst(await handoverService.getForPatient(patientId, undefined, signal)),
    changes: ['handover'],
  });
  return (
    <PageCard title="Handovers" flush>
      <Loaded from={handovers} failed="The handovers could not be loaded." empty="No handovers yet">
        {rows => (
          <Rows label="Handovers" rows={rows} pageSize={5}>
            {row => (
              <li key={idOf(row)} className="pn-handover">
                <p>
                  <strong>{handoverTimeText(row)}</strong>
                  {` · ${outgoingNurseOf(row)} to ${incomingNurseOf(row)} `}
                  <HandoverStatus of={row} />{' '}
                  <SyncPendingBadge item={row} label="On this device, not sent yet" />
                </p>
                <HandoverFacts of={row} />
              </li>
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}
