/*
 * Loads a patient's intensive care stays and lists those that have a discharge summary, one block
 * of facts for each. While loading, and when there is nothing to tell, it renders nothing, so it
 * can sit on a page for any patient.
 */
import { isRefusal } from '#core/http/ApiError';
import { formatDay } from '#core/kit/dates';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { icuAdmissionsService } from '../services/icuAdmissionsService';

/** What intensive care has written for whoever goes on with the patient; nothing for whoever never was there. */
export function IcuHistoryCard({ patientId }: { patientId: string }) {
  const history = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    // Stays without a summary are dropped here, so a patient who is still in the unit for the
    // first time counts as having no history.
    load: async signal =>
      (await icuAdmissionsService.getByPatient(patientId, signal)).filter(stay => stay.dischargeSummary),
    changes: ['icuAdmissions'],
  });
  const { data: stays = [], error } = history;
  // A failure is shown only if nothing was loaded before. A refusal stays silent and ends in the
  // empty return below.
  if (error && !history.data && !isRefusal(error))
    return (
      <PageCard flush>
        <LoadFailed
          error={error}
          what="Whether there was a stay in intensive care could not be loaded."
          onRetry={() => void history.reload()}
          busy={history.refreshing}
        />
      </PageCard>
    );
  if (stays.length === 0) return null;
  return (
    <PageCard title="Intensive care">
      {stays.map(stay => (
        <FactList
          key={stay._id}
          facts={[
            ['Stay', `${stay.wardName}, ${formatDay(stay.admittedAt)} to ${formatDay(stay.endedAt)}`],
            ['Diagnosis', stay.diagnosis],
            ['Discharge summary', stay.dischargeSummary, true],
            ['Follow-up', stay.followUpInstructions, true],
          ]}
        />
      ))}
    </PageCard>
  );
}
