/*
 * Shows where a patient has lain, from the bed allocations loaded here and the admissions handed
 * in. stayHistory turns the two into finished entries with a heading, and StayItem only lays them
 * out. The list waits for both loads, but only the admissions can make it fail: without
 * allocations the admissions stand in, and a line says so.
 */
import { useMemo } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import type { Stay } from '#areas/inpatient/services/stay';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ownOnly } from '../../shared/record/ownRecords';
import { type StayEntry, stayHistory } from './stayRules';

/**
 * The attribute is undefined for a past stay because React would write false as the text "false",
 * which a selector for data-current would still match. A final diagnosis takes the place of the
 * provisional one.
 */
const StayItem = ({ stay }: { stay: StayEntry }) => (
  <li className="pfp-stay" data-current={stay.isCurrent || undefined}>
    <div className="pfp-stay-head">
      <b>{stay.place}</b>
      <span>Bed {stay.bed}</span>
      {stay.duration && <Tag color={stay.isCurrent ? 'info' : 'neutral'}>{stay.duration}</Tag>}
      <Tag color={stay.isCurrent ? 'good' : 'neutral'}>{stay.state}</Tag>
    </div>
    <p>{stay.times}</p>
    {stay.finalDiagnosis ? (
      <p>
        Final diagnosis: <b>{stay.finalDiagnosis}</b>
      </p>
    ) : (
      stay.provisionalDiagnosis && (
        <p>
          Provisional diagnosis: <i>{stay.provisionalDiagnosis}</i>
        </p>
      )
    )}
    {stay.doctor && <p>Doctor in charge: {stay.doctor}</p>}
    {stay.notes && <p>“{stay.notes}”</p>}
  </li>
);

interface StayHistoryProps {
  patientId: string;
  admissions: LoadedState<Stay[]>;
}

/** Where the patient lay, the last stay first. */
export function StayHistory({ patientId, admissions }: StayHistoryProps) {
  const allocations = useLoaded({
    choice: [patientId],
    load: async signal =>
      ownOnly(patientId, await bedManagementService.getAllocations({ patientId, status: 'all' }, signal)),
    changes: ['allocations', 'admissions', 'beds'],
  });
  // Missing allocations count as an empty list, which makes stayHistory choose the admissions.
  // That is right after a failure but not during the load, hence the data is held back below;
  // otherwise the admissions would appear first and then be swapped for beds. The memo also means
  // that running durations are measured when the data changes, not at each render.
  const history = useMemo(
    () => admissions.data && stayHistory(allocations.data ?? [], admissions.data),
    [allocations.data, admissions.data],
  );
  // A facility without beds has no list of them, but it may have admissions.
  const shown = { ...admissions, data: allocations.loading ? undefined : history };
  return (
    <PageCard title={history?.heading ?? 'Admission History'}>
      <Loaded
        from={{ ...shown, loading: admissions.loading || allocations.loading }}
        failed="The stays could not be loaded."
        isEmpty={data => data.entries.length === 0}
        empty="No stays in a ward"
      >
        {data => (
          <>
            {allocations.error !== null && !allocations.data && (
              <p className="pfp-failed">The beds could not be loaded: these are the admissions.</p>
            )}
            <ul className="pfp-stays">
              {data.entries.map(stay => (
                <StayItem key={stay.key} stay={stay} />
              ))}
            </ul>
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
