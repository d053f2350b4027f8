import { Button } from '@mantine/core';
import { useState } from 'react';
import { referralsService } from '#areas/referrals/services/referralsService';
import { AcceptReferralModal } from '#areas/referrals/shared/AcceptReferralModal';
import { DelegateReferralModal } from '#areas/referrals/shared/DelegateReferralModal';
import { type ClinicalTask, taskStatusOf, taskTitle } from '#areas/tasks/services/clinicalTask';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { TASK_REASON_MIN_LENGTH } from '#areas/tasks/services/taskActions';
import { TASK_PRIORITIES, taskPriority } from '#areas/tasks/vocabulary';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { formatDay, formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { kept, Row, Rows } from '#ui/page/Rows';
import type { ConsultationRequest } from '../services/consultationRequestsService';
import {
  CONSULTATION_STATUSES,
  CONSULTATION_URGENCIES,
  consultationStatusOf,
  consultationUrgencyOf,
} from '../vocabulary';
import type { ReferralInboxRow, ScheduleItem } from './homeRules';
import { MOST_REFERRALS, wordsOf } from './homeRules';
import type { DoctorHome } from './useDoctorHome';

const PAGE = 5;

/** A sentence is enough in a card beside others. */
export const None = ({ children }: { children: string }) => <p className="dr-none">{children}</p>;

const ViewAll = ({ onClick }: { onClick: () => void }) => (
  <Button variant="subtle" size="compact-sm" onClick={onClick}>
    View all
  </Button>
);

const taskPlace = (task: ClinicalTask) => {
  const place = [firstOf(task.wardName, task.patientWard, task.ward), firstOf(task.bedName, task.patientBed)];
  return [asText(task.patientName), place.map(asText).filter(Boolean).join(' · ')]
    .filter(Boolean)
    .join(' — ');
};

const TASK_STATES: Record<string, string> = {
  acknowledged: '✓ Accepted',
  declined: 'Declined',
  missed: 'Missed',
};

interface TasksCardProps extends Pick<DoctorHome, 'tasks'> {
  onOpenPatient: (task: ClinicalTask) => void;
  onViewAll: () => void;
}

/** What the doctor has to do besides. */
export function TasksCard({ tasks, onOpenPatient, onViewAll }: TasksCardProps) {
  const [declining, decline] = useState<ClinicalTask>();
  const accept = useAction((task: ClinicalTask) => clinicalTasksService.acknowledge(idOf(task)), {
    reload: tasks,
    done: 'Task accepted',
    failed: 'The task could not be accepted.',
  });
  return (
    <PageCard title="Tasks" count={tasks.data?.length} flush tools={<ViewAll onClick={onViewAll} />}>
      <ActionError of={accept} m="sm" />
      <Loaded
        from={tasks}
        failed="Your tasks could not be loaded."
        empty={<None>No tasks are waiting for you</None>}
      >
        {rows => (
          <Rows label="Tasks" rows={rows} pageSize={PAGE}>
            {task => {
              const status = taskStatusOf(task);
              const state = TASK_STATES[status];
              return (
                <Row
                  key={idOf(task)}
                  title={taskTitle(task)}
                  onOpen={task.patientId ? () => onOpenPatient(task) : undefined}
                  detail={
                    <>
                      {kept(taskPlace(task))}
                      {task.description && <div>{task.description}</div>}
                      {status === 'pending' && (
                        <span className="dr-actions">
                          <Button
                            variant="light"
                            size="compact-xs"
                            loading={accept.running?.[0] === task}
                            disabled={accept.busy}
                            onClick={() => accept.run(task)}
                          >
                            Accept
                          </Button>
                          <Button variant="default" size="compact-xs" onClick={() => decline(task)}>
                            Decline
                          </Button>
                        </span>
                      )}
                    </>
                  }
                >
                  {state ? <Tag>{state}</Tag> : <TASK_PRIORITIES.Badge of={taskPriority(task.priority)} />}
                </Row>
              );
            }}
          </Rows>
        )}
      </Loaded>
      {declining && (
        <ReasonDialog
          title="Decline this task?"
          sub={[taskTitle(declining), taskPlace(declining)].filter(Boolean).join(' · ')}
          minLength={TASK_REASON_MIN_LENGTH.decline}
          confirmLabel="Decline"
          done="Task declined"
          reload={tasks}
          onConfirm={declineReason => clinicalTasksService.decline(idOf(declining), { declineReason })}
          onClose={() => decline(undefined)}
        />
      )}
    </PageCard>
  );
}

interface ScheduleCardProps extends Pick<DoctorHome, 'schedule'> {
  onOpen: (item: ScheduleItem) => void;
  onViewAll: () => void;
}

/** Who is still to come today. */
export const ScheduleCard = ({ schedule, onOpen, onViewAll }: ScheduleCardProps) => (
  <PageCard
    title="Today's schedule"
    count={schedule.data?.length}
    flush
    tools={<ViewAll onClick={onViewAll} />}
  >
    <Loaded
      from={schedule}
      failed="Today's schedule could not be loaded."
      empty={<None>Nobody else is expected today</None>}
    >
      {rows => (
        <Rows label="Today's schedule" rows={rows} pageSize={PAGE}>
          {item => (
            <Row
              key={item.id}
              icon={<time className="dr-time">{formatTime(item.time)}</time>}
              title={item.title}
              detail={item.detail}
              onOpen={item.patient._id ? () => onOpen(item) : undefined}
            >
              <Tag color={usualColor(item.status)}>{wordsOf(item.status) || '—'}</Tag>
            </Row>
          )}
        </Rows>
      )}
    </Loaded>
  </PageCard>
);

const PRIORITY: Record<string, string> = { emergency: 'critical', urgent: 'urgent' };
const UNDECIDED = ['pending', 'sent'];

/** Patients whom others ask this doctor's side to take. */
export function ReferralsCard({
  referrals,
  onOpen,
  onViewAll,
}: Pick<DoctorHome, 'referrals'> & { onOpen: (referralId: string) => void; onViewAll: () => void }) {
  const [step, take] = useState<{ kind: 'accept' | 'delegate'; row: ReferralInboxRow }>();
  const close = () => take(undefined);
  return (
    <PageCard
      title="Referral inbox"
      // A full answer is only the first part of the inbox.
      count={referrals.data && referrals.data.length < MOST_REFERRALS ? referrals.data.length : undefined}
      flush
      tools={<ViewAll onClick={onViewAll} />}
    >
      <Loaded
        from={referrals}
        failed="The referrals could not be loaded."
        empty={<None>No referrals are waiting</None>}
      >
        {rows => (
          <Rows label="Referrals" rows={rows} pageSize={PAGE}>
            {row => (
              <Row
                key={row.id}
                title={row.patientName}
                onOpen={() => onOpen(row.id)}
                detail={
                  <>
                    {row.reason && <div>{row.reason}</div>}
                    {kept(
                      [row.mrn, row.from && `From ${row.from}`, row.specialty, formatDay(row.createdAt)]
                        .filter(Boolean)
                        .join(' · '),
                    )}
                    {UNDECIDED.includes(row.status) ? (
                      <span className="dr-actions">
                        {row.mayAccept && (
                          <Button
                            variant="light"
                            size="compact-xs"
                            onClick={() => take({ kind: 'accept', row })}
                          >
                            Accept
                          </Button>
                        )}
                        {row.mayDelegate && (
                          <Button
                            variant="default"
                            size="compact-xs"
                            onClick={() => take({ kind: 'delegate', row })}
                          >
                            Delegate
                          </Button>
                        )}
                      </span>
                    ) : (
                      <div>{wordsOf(row.status)}</div>
                    )}
                  </>
                }
              >
                <Tag color={PRIORITY[row.priority]}>{wordsOf(row.priority)}</Tag>
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
      <AcceptReferralModal
        isOpen={step?.kind === 'accept'}
        patientName={step && [step.row.patientName, step.row.mrn].filter(Boolean).join(' · ')}
        onClose={close}
        onAccept={async notes => {
          if (step) await referralsService.act(step.row.id, { action: 'accept', ...(notes && { notes }) });
          await referrals.reload();
        }}
      />
      <DelegateReferralModal
        isOpen={step?.kind === 'delegate'}
        patientName={step && [step.row.patientName, step.row.mrn].filter(Boolean).join(' · ')}
        onClose={close}
        referringClinicianId={step?.row.sentBy}
        onDelegate={async (doctorId, notes) => {
          if (step) await referralsService.delegate(step.row.id, { doctorId, notes }, step.row);
          await referrals.reload();
        }}
      />
    </PageCard>
  );
}

interface ConsultationsCardProps extends Pick<DoctorHome, 'consultations' | 'patients'> {
  onOpen: (request: ConsultationRequest) => void;
}

/** Opinions of other departments that the doctor waits for. */
export const ConsultationsCard = ({ consultations, patients, onOpen }: ConsultationsCardProps) => (
  <PageCard title="My consultation requests" count={consultations.data?.length} flush>
    <Loaded
      from={consultations}
      failed="Your consultation requests could not be loaded."
      empty={<None>No request is waiting for an answer</None>}
    >
      {rows => (
        <Rows label="Consultation requests" rows={rows} pageSize={PAGE}>
          {row => {
            const { label } = CONSULTATION_STATUSES[consultationStatusOf(row.status)];
            const urgency = consultationUrgencyOf(row.urgency);
            const patient = patients.find(({ _id }) => _id === row.patientId);
            const name = row.patientName || patient?.name || 'Patient not named';
            return (
              <Row
                key={idOf(row)}
                title={name}
                detail={[
                  row.departmentName || 'Department',
                  row.provisionalDiagnosis,
                  urgency !== 'routine' && CONSULTATION_URGENCIES[urgency].label,
                  formatDay(row.createdAt),
                ]
                  .filter(Boolean)
                  .join(' · ')}
                onOpen={() => onOpen({ ...row, patientName: name })}
              >
                <Tag color={usualColor(label) ?? 'info'}>{label}</Tag>
              </Row>
            );
          }}
        </Rows>
      )}
    </Loaded>
  </PageCard>
);
