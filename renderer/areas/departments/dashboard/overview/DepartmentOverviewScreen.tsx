import { Button } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { useAllAwaited } from '#ui/data/useAllThere';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { PageHeader } from '#ui/page/PageHeader';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { useDepartmentQueue } from '../../shared/DepartmentQueueBoard';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { EnrolPatientPanel } from '../../shared/EnrolPatientPanel';
import { useAccessRequests, useOpenConsultations, useOpenReferrals } from '../../shared/useWaitingWork';
import { mayDecideReferrals, mayEnrol } from '../../shared/workspaceRules';
import { ActivityCard, AttentionCard } from './AttentionCards';
import { DecisionsCard } from './DecisionsCard';
import { DefaultersCard } from './DefaultersCard';
import { QueueCard } from './QueueCard';
import './overview.css';

const DAYS = 30;

/** Who is in danger, who did not come, who waits, and what the head has to decide. Each card loads, and fails, by itself. */
export function DepartmentOverviewScreen({ department, screens, onOpenScreen, user }: DepartmentScreenProps) {
  const { _id, name, access, state } = department;
  const [isEnrolling, setEnrolling] = useState(false);
  const queue = useDepartmentQueue(_id);
  const day = useToday();
  const offers = (key: string) => screens.some(each => each.key === key);
  const openPatient = offers('patients')
    ? (enrolmentId: string) => onOpenScreen('patients', { enrolmentId })
    : undefined;
  const rights = { ...access, state };
  const decides = mayDecideReferrals(rights);
  const areDecisionsThere = useAllAwaited(
    useOpenReferrals(_id, decides),
    useOpenConsultations(_id, decides),
    useAccessRequests(_id, access.canManageMembers),
  );
  const { isOpenDay, isOpenNow } = queue.data ?? {};
  // Not every server says whether it is open.
  const now = isOpenNow === undefined ? '' : isOpenNow ? 'open now' : 'closed now';
  const open = queue.data && (isOpenDay ? now : 'closed today');
  return (
    <>
      <PageHeader title={name} detail={[formatDay(day), open].filter(Boolean).join(' · ')}>
        {mayEnrol(rights) && (
          <Button variant="default" onClick={() => setEnrolling(true)}>
            Enrol a patient
          </Button>
        )}
        {offers('queue') && <Button onClick={() => onOpenScreen('queue')}>Open the queue</Button>}
      </PageHeader>
      <Figures departmentId={_id} offers={offers} onOpenScreen={onOpenScreen} />
      <div className="dov">
        <div className="dov-side">
          <AttentionCard departmentId={_id} onOpen={openPatient} />
          {(access.tabs.followup ?? 'none') !== 'none' && (
            <DefaultersCard
              departmentId={_id}
              onOpen={openPatient}
              onAll={offers('patients') ? () => onOpenScreen('patients', { followUp: 'overdue' }) : undefined}
            />
          )}
        </div>
        <div className="dov-side">
          <QueueCard of={queue} onOpen={openPatient} />
          {/* Both open with what they remember, before the queue has come. */}
          <Below of={[queue]}>
            <div className="dov-side">
              {(decides || access.canManageMembers) && (
                <DecisionsCard department={department} user={user} onOpenScreen={onOpenScreen} />
              )}
              {/* Much may wait for an answer, or nothing, and would push it away. */}
              {areDecisionsThere && (
                <ActivityCard
                  departmentId={_id}
                  onOpen={offers('patients') ? () => onOpenScreen('patients') : undefined}
                />
              )}
            </div>
          </Below>
        </div>
      </div>
      {isEnrolling && (
        <EnrolPatientPanel
          departmentId={_id}
          departmentName={name}
          onEnrolled={({ _id: enrolmentId }) => openPatient?.(enrolmentId)}
          onClose={() => setEnrolling(false)}
        />
      )}
    </>
  );
}

interface FiguresProps extends Pick<DepartmentScreenProps, 'onOpenScreen'> {
  departmentId: string;
  offers: (key: string) => boolean;
}

/** Every figure opens the list that it counts. */
function Figures({ departmentId, offers, onOpenScreen }: FiguresProps) {
  const summary = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.summary(departmentId, DAYS, signal),
    changes: ['enrolments'],
    every: NOW_AND_THEN,
  });
  const forms = useLoaded({
    remember: 'missing forms of a department',
    choice: [departmentId],
    load: signal => departmentWorkspaceService.missingForms(departmentId, signal),
    changes: ['enrolments'],
    every: NOW_AND_THEN,
  });
  const found = summary.data;
  const figure = (value: number | undefined) => (found ? (value ?? null) : summary.error ? null : undefined);
  const patients = (asked: object) =>
    offers('patients') ? { onClick: () => onOpenScreen('patients', { ...asked }) } : {};
  const tiles: StatTile[] = [
    {
      label: 'Active patients',
      value: figure(found?.activePatients),
      detail: found?.newThisPeriod !== undefined && `${found.newThisPeriod} new in ${DAYS} days`,
      ...patients({}),
    },
    {
      label: 'High-risk',
      value: figure(found?.highRisk),
      color: found?.criticalRisk ? 'critical' : found?.highRisk ? 'urgent' : undefined,
      detail: found?.criticalRisk !== undefined && `${found.criticalRisk} at critical risk`,
      ...patients({ risk: 'high,critical' }),
    },
    {
      label: 'Follow-ups today',
      value: figure(found?.followUpsDueToday),
      ...patients({ followUp: 'due' }),
    },
    {
      label: 'Overdue follow-ups',
      value: figure(found?.followUpsOverdue),
      color: found?.followUpsOverdue ? 'critical' : undefined,
      ...patients({ followUp: 'overdue' }),
    },
    {
      label: 'Treatments pending',
      value: figure(found?.treatmentsPending),
      detail:
        found?.patientsInTreatment !== undefined && `for ${counted(found.patientsInTreatment, 'patient')}`,
      ...patients({ treatment: 'pending' }),
    },
    // Most departments ask for no form: 0 of 0 would tell nothing.
    ...(forms.data?.enrolments || forms.error
      ? [
          {
            label: 'Missing forms',
            value: forms.data?.withMissing ?? null,
            color: forms.data?.withMissing ? 'warning' : undefined,
            detail: forms.data?.enrolments !== undefined && `of ${counted(forms.data.enrolments, 'patient')}`,
            ...(offers('forms') && { onClick: () => onOpenScreen('forms') }),
          },
        ]
      : []),
  ];
  // Where forms are missing, one tile more moves the others aside.
  return (
    <Below of={[forms]}>
      <StatTiles tiles={tiles} />
    </Below>
  );
}
