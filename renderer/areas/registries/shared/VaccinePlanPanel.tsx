import { Alert, Button, Checkbox, Progress } from '@mantine/core';
import { IconAlertOctagon, IconCheck, IconClock } from '@tabler/icons-react';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { nameWithMark } from '#core/display/babies';
import { isOfflineError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { asNumber, writtenRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import { getDoseStatus, isDoseDueNow, isDoseOpen } from '../services/doseStatus';
import { reactionAgainst, severeReactionsOf } from '../services/immunizationReactions';
import type { PlannedDose } from '../services/plannedDose';
import { registryService } from '../services/registryService';
import { useVaccinationPermissions } from '../services/vaccinationRights';
import { NOT_ACCEPTED, withWaitingDoses } from '../services/waitingDoses';
import { AddPlanDoseDialog } from '../vaccines/AddPlanDoseDialog';
import { DeferDoseDialog } from '../vaccines/DeferDoseDialog';
import { FromCardDialog } from '../vaccines/FromCardDialog';
import { GiveDosesDialog } from '../vaccines/GiveDosesDialog';
import { doseName } from '../vaccines/giveRules';
import { PrescribeVaccineDialog } from '../vaccines/PrescribeVaccineDialog';
import {
  deferralText,
  doseDetail,
  dosesBeside,
  type PlanFilter,
  planFigures,
  planGroups,
  wasGiven,
} from '../vaccines/planRows';
import { ReactionDialog } from '../vaccines/ReactionDialog';
import { RemoveEntryDialog } from '../vaccines/RemoveEntryDialog';
import { REACTION_SEVERITIES } from '../vocabulary';
import '../vaccines/vaccines.css';

export interface VaccinePlanPanelProps {
  patientId: string;
  childName?: string;
  childMrn?: string;
  /** After every change of the plan or its doses. */
  onChanged?: () => void;
  /** Buttons of the screen around it; they come first. */
  extraActions?: ReactNode;
  /** Each new number, other than 0, asks for the dialog in which doses are given. */
  giveSignal?: number;
  onGiveHandled?: () => void;
  /** The screen around it shows severe reactions on top already. */
  hidesReactions?: boolean;
}

type Opened =
  | { what: 'give'; doses: readonly PlannedDose[] }
  | { what: 'defer' | 'reaction' | 'remove' | 'card'; dose: PlannedDose }
  | { what: 'add' | 'prescribe' };

const FILTERS = [
  ['overdue', 'critical'],
  ['due', 'warning'],
  ['missed', 'gray'],
] as const;

/** One child's vaccine plan: what is late or due stands out, what was given is quiet. */
export const VaccinePlanPanel = (props: VaccinePlanPanelProps) => (
  // An open dialog never stays for the next child.
  <PlanOfChild key={props.patientId} {...props} />
);

function PlanOfChild(props: VaccinePlanPanelProps) {
  const { patientId, childName = '', childMrn = '', onChanged, extraActions, hidesReactions } = props;
  const { giveSignal = 0, onGiveHandled } = props;
  const rights = useVaccinationPermissions();
  const known = useMemo(
    () => ({ _id: patientId, name: childName, mrn: childMrn }),
    [patientId, childName, childMrn],
  );
  const patient = useWholePatient(known);
  const isAlive = !isPatientDeceased(patient);
  const [mayGive, mayPrescribe] = [rights.canGive && isAlive, rights.canPrescribe && isAlive];
  const loaded = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => registryService.getPatientVaccineSchedule(patientId, signal),
    changes: ['immunization'],
  });
  const recorded = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => registryService.getRecordedDoses(patientId, signal),
    changes: ['immunization'],
  });
  const changes = useWaitingWrites(['immunization'], { withRefused: true });
  const { plan, waiting } = useMemo(() => {
    const known = withWaitingDoses(loaded.data ?? [], changes, patientId);
    // Nothing is due any more to a child who has died.
    return isAlive ? known : { ...known, plan: known.plan.filter(wasGiven) };
  }, [loaded.data, changes, patientId, isAlive]);
  const [filter, setFilter] = useState<PlanFilter>();
  const [hidesGiven, setHidesGiven] = useState(false);
  const [opened, open] = useState<Opened>();

  const figures = planFigures(plan);
  const beside = dosesBeside(plan, recorded.data ?? []);
  const reactions = severeReactionsOf(plan, recorded.data ?? []);
  const groups = planGroups(plan, { filter, hidesGiven });
  const showsBeside = beside.length > 0 && !filter && !hidesGiven;
  const givenCount = figures.given + beside.length;

  const reload = () => {
    void loaded.reload();
    void recorded.reload();
    onChanged?.();
  };
  const creating = useAction(() => registryService.generatePatientVaccineSchedule(patientId), {
    done: answer => {
      const created = asNumber(writtenRecord(answer).created);
      return created ? `Plan created: ${created} doses.` : 'The plan is up to date.';
    },
    failed: 'Could not create the plan.',
    onDone: reload,
  });

  const handled = useRef(0);
  const isLoading = loaded.data === undefined && !loaded.error;
  useEffect(() => {
    if (giveSignal === 0) handled.current = 0;
    if (giveSignal === 0 || giveSignal === handled.current || isLoading) return;
    handled.current = giveSignal;
    onGiveHandled?.();
    const due = plan.filter(isDoseDueNow);
    const doses = due.length > 0 ? due : plan.filter(isDoseOpen);
    if (doses.length > 0) open({ what: 'give', doses });
    else
      Toast.info(
        loaded.data
          ? 'Nothing on the plan is open to give. Add a dose first.'
          : isOfflineError(loaded.error)
            ? 'Offline — the vaccine plan has not been loaded on this computer.'
            : 'The vaccine plan could not be loaded.',
      );
  }, [giveSignal, isLoading, plan, loaded.data, loaded.error, onGiveHandled]);

  const row = (dose: PlannedDose, isBeside = false) => (
    <DoseRow
      key={dose._id}
      dose={dose}
      isBeside={isBeside}
      mayGive={mayGive}
      mayReport={rights.canGive}
      mayRemove={rights.canVoid}
      waits={waiting.has(dose._id)}
      isReactedTo={reactionAgainst(dose, reactions) !== undefined}
      onOpen={open}
    />
  );
  const close = () => open(undefined);
  const dialog = {
    childName: nameWithMark(patientName(patient), patient),
    onClose: close,
    onDone: reload,
  };

  return (
    <>
      <PatientFormsBar
        touchpoint="immunization.visit"
        title="Immunization forms"
        patientId={patientId}
        patient={patient}
      />
      {!hidesReactions && reactions.length > 0 && (
        <Alert color="critical" mb="sm" py={8} icon={<IconAlertOctagon size={20} />}>
          <b>
            Severe reaction recorded to {[...new Set(reactions.map(each => each.vaccineName))].join(', ')} —
            check with a doctor before the next dose.
          </b>{' '}
          {reactions.map(({ text }) => text).join(' · ')}
        </Alert>
      )}
      {Boolean(recorded.error) && !recorded.data && (
        <Alert color="warning" mb="sm" py={8} role="alert">
          Doses beside the plan could not be loaded: earlier reactions may be missing here.{' '}
          <Button size="compact-xs" variant="default" onClick={() => recorded.reload()}>
            Try again
          </Button>
        </Alert>
      )}
      <ActionError of={creating} />
      <PageCard
        flush
        title={
          <span className="vx-title">
            {isAlive ? 'Vaccine plan' : 'Vaccines given'}
            {isAlive && plan.length > 0 && (
              <>
                <Progress value={figures.percent} w={120} color="good" aria-label="Given" />
                <small>
                  {figures.given} of {figures.total} given
                </small>
                {figures.total > 0 && figures.overdue + figures.due === 0 && (
                  <Tag color="good">Up to date</Tag>
                )}
              </>
            )}
          </span>
        }
        tools={
          <Below of={[loaded, recorded]}>
            <div className="vx-tools">
              {FILTERS.filter(([name]) => figures[name] > 0).map(([name, color]) => (
                <Button
                  key={name}
                  variant={filter === name ? 'filled' : 'light'}
                  color={color}
                  size="compact-sm"
                  aria-pressed={filter === name}
                  title={filter === name ? 'Show all doses' : `Show only the ${name} doses`}
                  onClick={() => setFilter(filter === name ? undefined : name)}
                >
                  {figures[name]} {name}
                </Button>
              ))}
              {extraActions}
              {mayPrescribe && (
                <Button variant="default" size="compact-sm" onClick={() => open({ what: 'prescribe' })}>
                  + Prescribe a vaccine
                </Button>
              )}
              {mayGive && !mayPrescribe && plan.length > 0 && (
                <Button variant="default" size="compact-sm" onClick={() => open({ what: 'add' })}>
                  + Add a dose
                </Button>
              )}
              {isAlive && !filter && givenCount > 0 && (
                <Checkbox
                  label={`Hide given doses (${givenCount})`}
                  checked={hidesGiven}
                  onChange={event => setHidesGiven(event.currentTarget.checked)}
                />
              )}
              {mayGive && figures.dueNow.length > 0 && (
                <Button size="compact-md" onClick={() => open({ what: 'give', doses: figures.dueNow })}>
                  Give due doses ({figures.dueNow.length})
                </Button>
              )}
            </div>
          </Below>
        }
      >
        <Loaded
          from={loaded}
          failed="Could not load the vaccine plan."
          isEmpty={() => plan.length === 0 && beside.length === 0}
          empty={
            <EmptyState
              size="small"
              title={isAlive ? 'No vaccine plan yet.' : 'No vaccine was given.'}
              description={
                isAlive
                  ? 'Babies registered before plans existed don’t have one. Create it from the hospital schedule.'
                  : undefined
              }
              action={
                mayGive
                  ? {
                      label: creating.busy ? 'Creating…' : 'Create vaccine plan',
                      onClick: () => void creating.run(),
                    }
                  : undefined
              }
            />
          }
        >
          {() => (
            <>
              {isAlive && plan.length === 0 && (
                <p className="vx-note">
                  No vaccine plan yet. Below is what has been given.{' '}
                  {mayGive && (
                    <Button size="compact-sm" loading={creating.busy} onClick={() => creating.run()}>
                      Create vaccine plan
                    </Button>
                  )}
                </p>
              )}
              {filter && (
                <p className="vx-note" role="status">
                  Showing {filter} doses only{' '}
                  <Button size="compact-xs" variant="subtle" onClick={() => setFilter(undefined)}>
                    Show all doses
                  </Button>
                </p>
              )}
              {groups.map(({ label, doses }) => (
                <section key={label} className="vx-age" aria-label={label}>
                  <h3>{label}</h3>
                  <ul>{doses.map(dose => row(dose))}</ul>
                </section>
              ))}
              {hidesGiven && groups.length === 0 && (
                <p className="vx-note">
                  Every dose on record is given. Turn off “Hide given doses” to see them.
                </p>
              )}
              {showsBeside && (
                <section className="vx-age" aria-label="Other doses on record">
                  <h3>Other doses on record</h3>
                  <ul>{beside.map(dose => row(dose, true))}</ul>
                </section>
              )}
            </>
          )}
        </Loaded>
      </PageCard>
      {opened?.what === 'give' && (
        <GiveDosesDialog child={patient} doses={opened.doses} onClose={close} onDone={reload} />
      )}
      {opened?.what === 'defer' && <DeferDoseDialog dose={opened.dose} {...dialog} />}
      {opened?.what === 'reaction' && <ReactionDialog dose={opened.dose} {...dialog} />}
      {opened?.what === 'remove' && <RemoveEntryDialog dose={opened.dose} {...dialog} />}
      {opened?.what === 'card' && (
        <FromCardDialog dose={opened.dose} patientId={patientId} bornOn={patient.dateOfBirth} {...dialog} />
      )}
      {opened?.what === 'add' && <AddPlanDoseDialog patientId={patientId} {...dialog} />}
      {opened?.what === 'prescribe' && (
        <PrescribeVaccineDialog
          patientId={patientId}
          openTemplateIds={new Set(plan.filter(isDoseOpen).map(dose => dose.scheduleTemplateId))}
          {...dialog}
        />
      )}
    </>
  );
}

interface DoseRowProps {
  dose: PlannedDose;
  isBeside: boolean;
  mayGive: boolean;
  /** A reaction is written down also of a child who has died since. */
  mayReport: boolean;
  mayRemove: boolean;
  /** Something of it waits on this device. */
  waits: boolean;
  isReactedTo: boolean;
  onOpen: (opened: Opened) => void;
}

function DoseRow(props: DoseRowProps) {
  const { dose, isBeside, mayGive, mayReport, mayRemove, waits, isReactedTo, onOpen } = props;
  const now = serverNow();
  const status = getDoseStatus(dose, now);
  const isGiven = status.key === 'given';
  const severity = dose.reactionSeverity && dose.reactionSeverity !== 'none' ? dose.reactionSeverity : '';
  const deferrals = isGiven ? '' : deferralText(dose, now);
  const step = (label: string, opened: Opened, more: object = {}) => (
    <Button
      size="compact-sm"
      variant="subtle"
      color="gray"
      aria-label={`${label} ${doseName(dose)}`}
      onClick={() => onOpen(opened)}
      {...more}
    >
      {label}
    </Button>
  );
  return (
    <li data-state={status.key}>
      <span className="vx-what">
        <b>{dose.vaccineName}</b> {doseName(dose).slice(dose.vaccineName.length)}
        {dose.prescriptionReason && <Tag color="info">Prescribed</Tag>}
        {severity && (
          <Tag color={REACTION_SEVERITIES.color(severity)}>
            {REACTION_SEVERITIES.label(severity)} reaction
          </Tag>
        )}
        {!isGiven && isReactedTo && <Tag color="critical">Check before giving</Tag>}
        {dose.refusal !== undefined && <Tag color="critical">{NOT_ACCEPTED}</Tag>}
        {waits && <SyncPendingBadge item={{ _isLocal: true }} label="Waits to be sent" />}
      </span>
      <span className="vx-when">
        {isGiven ? <IconCheck size={15} aria-hidden /> : <IconClock size={15} aria-hidden />}
        {status.label}
      </span>
      <span className="vx-detail">
        {doseDetail(dose, isBeside, now)}
        {dose.prescriptionReason && (
          <span>
            Prescribed{dose.prescribedByName && ` by ${dose.prescribedByName}`}: {dose.prescriptionReason}
          </span>
        )}
        {isGiven
          ? dose.givenNotes && <span>{dose.givenNotes}</span>
          : dose.notes && <span>{dose.notes}</span>}
        {severity && dose.adverseReactions && <span>Reaction: {dose.adverseReactions}</span>}
        {deferrals && <span>{deferrals}</span>}
        {dose.refusal !== undefined && (
          <span>{[dose.refusal, 'decide about it under “Not saved”'].filter(Boolean).join(' · ')}</span>
        )}
      </span>
      <span className="vx-steps">
        {isGiven && dose.immunizationRecordId && (
          <>
            {mayRemove &&
              step(
                'Remove',
                { what: 'remove', dose },
                { title: 'The dose was not actually given', color: 'red' },
              )}
            {mayReport && step('Reaction', { what: 'reaction', dose })}
          </>
        )}
        {!waits &&
          mayGive &&
          !isGiven &&
          status.key !== 'scheduled' &&
          step('From card', { what: 'card', dose }, { title: 'Another clinic has given it' })}
        {!waits &&
          mayGive &&
          isDoseOpen(dose) &&
          (status.key === 'scheduled' ? (
            step('Give early', { what: 'give', doses: [dose] }, { title: 'Give this dose early' })
          ) : (
            <>
              {step('Defer', { what: 'defer', dose })}
              {step('Give', { what: 'give', doses: [dose] }, { variant: 'default', color: undefined })}
            </>
          ))}
      </span>
    </li>
  );
}
