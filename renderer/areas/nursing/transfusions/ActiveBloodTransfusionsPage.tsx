/*
 * Shows the blood units that were issued and lets a nurse start, complete or return one or record
 * a reaction. The records are loaded first; the patients of the open ones follow, to give number,
 * age and blood group. A button in a row sets the open question, and the dialog is drawn from that
 * one piece of state. Confirming sends the step, tells how it went, loads the records again and
 * closes the dialog. A start that something speaks against needs two confirmations, and times of
 * steps that wait on the device are noted for the rows.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconAlertTriangleFilled } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { type BloodIssueRecord, bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { fromBloodComponentCode, fromBloodGroupCode } from '#areas/laboratory/vocabulary';
import type { Patient } from '#areas/patients/services/patient';
import { serverNow } from '#core/http/serverTime';
import { asText, idOf } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { tellDone } from '#ui/data/tellDone';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PersonCell } from '#ui/people/PersonCell';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { loadStopPatient } from '../medicines/round';
import { useMyPatients } from '../shared/useMyPatients';
import { notePressed, pressedAt } from './pressedTimes';
import {
  bloodText,
  byUrgency,
  dangersOf,
  isOpen,
  lateEntryOf,
  patientIdOf,
  placeIn,
  questionOf,
  reactionOf,
  runningOf,
  stateOf,
  stepsOf,
  type TransfusionStep,
  transfusionState,
} from './transfusionRules';
import './transfusions.css';

/**
 * What one step says in its button, dialog and messages, and how it is sent.
 */
interface StepWords {
  label: string;
  title: string;
  confirm: string;
  /**
   * Called with the reason even for steps that ask for none; it is then whatever the dialog hands
   * over. The service's functions are stored here detached from it, so they must work without it
   * as their "this".
   */
  send: (id: string, reason?: string) => Promise<unknown>;
  done: string;
  failed: string;
  /** Said besides while it waits on this device. */
  unsent?: string;
  danger?: boolean;
  /** Asks for words, and stays open with them when sending fails. */
  reason?: { label: string; placeholder: string };
}

/**
 * Keyed by the step type, so a new step does not compile until it has its words. A reaction
 * recorded without network carries the time at the front of its text, because it may reach the
 * server much later.
 */
const STEPS: Record<TransfusionStep, StepWords> = {
  start: {
    label: 'Start',
    title: 'Start Transfusion',
    confirm: 'Start',
    send: bloodBankService.startTransfusion,
    done: 'Transfusion started.',
    failed: 'Failed to start transfusion.',
  },
  complete: {
    label: 'Complete',
    title: 'Complete Transfusion',
    confirm: 'Complete',
    send: bloodBankService.completeTransfusion,
    done: 'Transfusion completed.',
    failed: 'Failed to complete transfusion.',
  },
  return: {
    label: 'Return',
    title: 'Return Unit',
    confirm: 'Return Unit',
    send: bloodBankService.returnUnit,
    done: 'Unit returned.',
    failed: 'Failed to return unit.',
    reason: { label: 'Reason', placeholder: 'Reason for returning this unit unused...' },
  },
  reaction: {
    label: 'Adverse Reaction',
    title: 'Record Adverse Reaction',
    confirm: 'Record reaction',
    // The server takes the time at which it hears of it.
    send: (id, text) =>
      bloodBankService.recordAdverseReaction(
        id,
        getIsNetworkAvailable() ? text : `${formatTime(serverNow())}: ${text}`,
      ),
    done: 'Adverse reaction recorded.',
    unsent: 'Nobody has been told yet: call the doctor and the blood bank.',
    failed: 'Failed to record adverse reaction.',
    danger: true,
    reason: {
      label: 'Reaction details',
      placeholder: 'Describe the reaction (onset, symptoms, vitals, action taken)...',
    },
  },
};

const NONE: readonly BloodIssueRecord[] = [];

/**
 * The question that is open in the dialog. With none, the dialog is not drawn.
 */
interface Asked {
  step: TransfusionStep;
  record: BloodIssueRecord;
  /** Something speaks against it, and they have read what. */
  isWarned?: boolean;
}

/** Two people of one name may both wait for blood: the record's number and age tell them apart. */
function usePatientsOf(records: readonly BloodIssueRecord[]) {
  // Closed records are left out, so their patients are not loaded for their sake. Sorting and
  // removing doubles keep the joined key the same while the set of patients is the same.
  const ids = [...new Set(records.filter(isOpen).map(patientIdOf).filter(Boolean))].sort();
  return useLoaded<ReadonlyMap<string, Patient>>({
    view: [ids.join()],
    when: ids.length > 0,
    load: async signal => {
      // One patient who cannot be read fails the whole load, so the map holds all the patients
      // asked for or is not made at all.
      const found = await Promise.all(ids.map(id => loadStopPatient(id, undefined, signal)));
      // Keyed by the patient's own id, which is what the rows and the dialog look up from a
      // record.
      return new Map(found.map(patient => [patient._id, patient]));
    },
    changes: ['patients'],
    // A blood group that was put right decides on the next bag.
    every: 12_000,
  });
}
/**
 * One shared empty map: a new one on each render would make the columns be built anew each time.
 */
const NOBODY: ReadonlyMap<string, Patient> = new Map();

/**
 * What the columns need from the page beyond the row itself.
 */
interface Shown {
  ask: (asked: Asked) => void;
  /**
   * The id of the record whose start is under way, or an empty string.
   */
  starting: string;
  patients: ReadonlyMap<string, Patient>;
  /**
   * The whole list and not the row alone, because a reaction to one unit is also shown at another.
   */
  all: readonly BloodIssueRecord[];
  now: number;
}

/**
 * Stacks what is known of one unit: its state, how long it has run, a late entry and any reaction.
 * The lines below the state appear only when there is something to say.
 */
function TransfusionStatus({ record, all, now }: { record: BloodIssueRecord } & Pick<Shown, 'all' | 'now'>) {
  // Times noted on this device stand in while a step waits to be sent.
  const late = lateEntryOf(record, pressedAt(idOf(record)));
  const running = runningOf(record, now, pressedAt(idOf(record)).start);
  // Looks for a reaction noted on another record, and only for an open unit without notes of its
  // own, so a row does not carry both reaction tags.
  const other = isOpen(record) && !record.adverseReactionNotes && reactionOf(record, all);
  return (
    <CellLines>
      <span>
        <transfusionState.Badge of={stateOf(record)} />
      </span>
      {running && (
        <Text
          size="xs"
          component="span"
          c={running.isLong ? 'critical.7' : 'dimmed'}
          fw={running.isLong ? 600 : 400}
        >
          {running.text}
        </Text>
      )}
      {late && (
        <Text size="xs" component="span">
          {late}
        </Text>
      )}
      {record.adverseReactionNotes && (
        <span>
          <Tag color="critical" title={record.adverseReactionNotes}>
            Reaction
          </Tag>
        </span>
      )}
      {other && (
        <span>
          <Tag color="critical" title={other.adverseReactionNotes}>
            Reaction to {asText(other.bloodUnit?.unitNumber) || 'another unit'}
          </Tag>
        </span>
      )}
    </CellLines>
  );
}

/**
 * Built by a function because the cells close over the page's state. The value of a column is its
 * plain content; a cell, where given, draws it more richly.
 */
const columnsFor = ({ ask, starting, patients, all, now }: Shown): Column<BloodIssueRecord>[] => [
  {
    id: 'patient',
    title: 'Patient',
    // The name was kept with the request, so it can be shown before the patient is loaded.
    value: record => asText(record.transfusionRequest?.patientNameSnapshot) || '—',
    cell: record => {
      // Missing until the patients have come. An open row then holds its line with a no-break
      // space, so the table does not jump; a closed row gets no such line, as its patient may not
      // be loaded at all.
      const patient = patients.get(patientIdOf(record));
      const facts = patient && [patientNumber(patient), patientAge(patient)].filter(Boolean).join(' · ');
      return (
        <PersonCell
          name={asText(record.transfusionRequest?.patientNameSnapshot) || '—'}
          isDetailWhole
          detail={
            <>
              {placeIn(record) && <div>{placeIn(record)}</div>}
              {/* Its line stays free until they are known. */}
              {facts || (isOpen(record) ? '\u00a0' : undefined)}
            </>
          }
        />
      );
    },
  },
  {
    id: 'group',
    title: 'Blood Group',
    value: record => fromBloodGroupCode(asText(record.bloodUnit?.bloodGroup)) || '—',
    cell: record => <b>{fromBloodGroupCode(asText(record.bloodUnit?.bloodGroup)) || '—'}</b>,
  },
  {
    id: 'component',
    title: 'Component',
    value: record => fromBloodComponentCode(asText(record.bloodUnit?.component)) || '—',
  },
  { id: 'unit', title: 'Unit Number', value: record => asText(record.bloodUnit?.unitNumber) || '—' },
  {
    id: 'status',
    title: 'Status',
    value: stateOf,
    cell: record => <TransfusionStatus record={record} all={all} now={now} />,
  },
  {
    id: 'issued',
    title: 'Issued',
    // The value is the moment itself, not its text; the cell writes the time above the day.
    value: record => parseMoment(record.issuedAt),
    cell: twoLines(
      record => formatTime(record.issuedAt),
      record => formatDay(record.issuedAt),
    ),
  },
  {
    id: 'action',
    title: 'Action',
    // The rules decide from the record which steps are offered, so a row may have several buttons
    // or none.
    cell: record => (
      <Group gap={6} wrap="nowrap">
        {stepsOf(record).map(step => {
          // Only the start button of this one record is locked and renamed; its other buttons can
          // still be pressed.
          const isStarting = step === 'start' && starting === idOf(record);
          return (
            <Button
              key={step}
              size="compact-sm"
              variant={step === 'reaction' ? 'subtle' : 'default'}
              color={step === 'reaction' ? 'gray' : undefined}
              disabled={isStarting}
              onClick={() => ask({ step, record })}
            >
              {isStarting ? 'Starting...' : STEPS[step].label}
            </Button>
          );
        })}
      </Group>
    ),
  },
];

/** Blood that the bank has given out: waiting at the bedside, or running. */
export function ActiveBloodTransfusionsPage({ user }: ScreenProps) {
  const [asked, setAsked] = useState<Asked>();
  // Holds the id from the press until the list has been read again.
  const [starting, setStarting] = useState('');
  const records = useLoaded({
    load: bloodBankService.getIssueRecords,
    changes: ['bloodIssueRecords', 'transfusionRequests'],
  });
  // Her patients' ids go into the order of the rows by urgency; until they are loaded the order is
  // made without them.
  const mine = useMyPatients(user);
  const found = usePatientsOf(records.data ?? NONE);
  const patients = found.data ?? NOBODY;
  // Running times and the dangers of a start are judged by this same moment throughout one render.
  const now = useMinute().getTime();
  // The minute is among the dependencies, since the status cells work out the running time from
  // it.
  const columns = useMemo(
    () => columnsFor({ ask: setAsked, starting, patients, all: records.data ?? NONE, now }),
    [starting, patients, records.data, now],
  );

  // Sends one step and tells the nurse how it went. Success and refusal both go on to the reload;
  // they differ in the message and in whether a dialog with typed words closes.
  const send = async ({ step, record }: Asked, reason?: string) => {
    const { send: write, done, unsent, failed, reason: asksReason } = STEPS[step];
    const id = idOf(record);
    // One start at a time on the whole page: a second one is ignored until the first is over. A
    // record without an id cannot be sent.
    if (!id || (step === 'start' && starting)) return;
    if (step === 'start') setStarting(id);
    // Steps without a reason close their dialog even after a failure. A return that fails leaves
    // this false, so the dialog stays with its text; success sets it to true.
    let isOver = !asksReason;
    try {
      // Taken before the write, so that the noted time is that of the press and not of the answer.
      const at = serverNow().toISOString();
      // Runs the write and tells whether it now waits on this device instead of having reached the
      // server.
      const { waits } = await watchQueuedWrites(() => write(id, reason));
      // The server will take the time at which it hears of it.
      if (waits && (step === 'start' || step === 'complete')) notePressed(id, step, at);
      // A waiting reaction gets a second sentence, since the first alone would sound as if others
      // knew of it.
      tellDone(waits && unsent ? `${done} ${unsent}` : done, waits);
      isOver = true;
    } catch (error) {
      Toast.error(apiErrorMessage(error, failed));
    }
    // Also after a refusal: a colleague may have been faster.
    await records.reload();
    // Released after the reload, so the button stays locked until the row shows its new state.
    setStarting('');
    // What was typed stays for the next try.
    if (isOver) setAsked(undefined);
  };
  const words = asked && STEPS[asked.step];
  // Undefined while the patients are loading; the identity line is then left out of the dialog.
  const askedPatient = asked && patients.get(patientIdOf(asked.record));
  // Worked out anew on each render and for a start alone, so records or a blood group that arrive
  // while the dialog is open are taken into account.
  const dangers =
    asked?.step === 'start' ? dangersOf(asked.record, askedPatient, records.data ?? NONE, now) : [];
  // With one danger, the first confirmation merely sets the mark and changes the title to "Start
  // it anyway?"; the second sends. If the dangers have gone in the meantime, this is false again
  // and a single press sends under the usual title.
  const isSecond = asked?.isWarned && dangers.length > 0;
  return (
    <>
      <PageHeader
        title="Active Blood Transfusions"
        detail="Issued blood units awaiting administration or in progress"
      />
      <div className="bt-units">
        <PageCard flush>
          <Loaded
            from={records}
            also={[found, mine]}
            failed="Failed to load active blood issue records."
            empty={
              <EmptyState
                type="tasks"
                title="No Active Transfusions"
                description="There are no issued blood units awaiting administration right now."
              />
            }
          >
            {/* Without pages: a bag that waits must not lie on one that nobody turns to. */}
            {rows => (
              <DataTable
                name="transfusions"
                label="Blood transfusions"
                rows={byUrgency(rows, mine.data?.ids)}
                columns={columns}
              />
            )}
          </Loaded>
        </PageCard>
      </div>
      {asked && words && (
        <ConfirmModal
          title={isSecond ? 'Start it anyway?' : words.title}
          message={
            <>
              {dangers.length > 0 && (
                <Alert role="alert" color="critical" icon={<IconAlertTriangleFilled />} mb="sm">
                  {dangers.map(danger => (
                    <div key={danger}>{danger}</div>
                  ))}
                </Alert>
              )}
              {questionOf(asked.step, asked.record)}
              {askedPatient && (
                <strong className="bt-whom">
                  <IdentityLine of={askedPatient} />
                </strong>
              )}
              {asked.step === 'start' && (
                <span className="bt-whom">{bloodText(asked.record, askedPatient?.bloodGroup)}</span>
              )}
            </>
          }
          confirmLabel={isSecond ? 'Start anyway' : words.confirm}
          danger={words.danger || dangers.length > 0}
          reasonLabel={words.reason?.label}
          reasonPlaceholder={words.reason?.placeholder}
          reasonRequired={Boolean(words.reason)}
          onConfirm={reason =>
            dangers.length > 0 && !isSecond ? setAsked({ ...asked, isWarned: true }) : send(asked, reason)
          }
          onCancel={() => setAsked(undefined)}
        />
      )}
    </>
  );
}
