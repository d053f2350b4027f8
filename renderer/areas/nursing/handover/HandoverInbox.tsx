/*
 * Shows a nurse which patients were handed over to her and lets her take them all over in one go.
 * The list comes from the server, less those whose acknowledgement still waits on this device.
 * Each handover is acknowledged by itself, and those that succeed go through followTakeOver. What
 * that leaves open is kept on the device under her id and takes the place of the notice until she
 * has answered it, even after a restart.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconArrowsExchange } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { keptItem } from '#core/cache/keptItem';
import { counted } from '#core/display/counts';
import { waitingWrites } from '#core/http/waitingWrites';
import { idOf, isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { SteadyList } from '#ui/table/SteadyList';
import type { ShiftBed } from '../services/activeShift';
import { type Handover, handoverService } from '../services/handoverService';
import { identifiersOf } from '../tasks/nurseTasks';
import { HandoverFacts } from './HandoverHistory';
import {
  handoverPatient,
  handoverTimeText,
  isAcknowledged,
  isGivenTo,
  isOfNow,
  isPending,
  outgoingNurseOf,
} from './historyRules';
import { handoverPatientId } from './patientsOutside';
import { TakenOverDialogs } from './TakenOverDialogs';
import { followTakeOver, type TakenOver } from './takeOver';
import './handover.css';

const plural = (count: number) => counted(count, 'patient');

/** What taking over has left open comes back until she has answered it: no other list shows these patients. */
const openQuestions = (nurseId: string) =>
  keptItem(`velto_taken_over_${nurseId}`, stored =>
    isRecord(stored) && Array.isArray(stored.outside) && Array.isArray(stored.tasksLeft)
      ? (stored as unknown as TakenOver)
      : undefined,
  );

/** Who it was, without what was written about them: this stays on the device. */
const namesOnly = ({ outside, tasksLeft }: TakenOver): TakenOver => ({
  outside: outside.map(row => ({
    _id: idOf(row),
    patientId: handoverPatientId(row),
    patientName: handoverPatient(row),
  })),
  tasksLeft,
});

interface HandoverInboxProps {
  user: StoredSessionUser;
  /** What she covers now, with what nobody has answered there. */
  beds?: readonly ShiftBed[];
}

/** Patients whom somebody has handed over to this nurse, until she has taken them over. */
export function HandoverInbox({ user, beds = [] }: HandoverInboxProps) {
  const nurseId = idOf(user);
  const [isOpen, setOpen] = useState(false);
  // Built once for each nurse, so that reading, writing and removing concern the same stored
  // entry.
  const open = useMemo(() => openQuestions(nurseId), [nurseId]);
  // Read on mount, which brings back questions that were still open when the app was last left.
  const [after, setAfterHere] = useState(() => open.read());
  // State and stored copy have to change together. If only the state were cleared, questions she
  // has answered would return on the next mount.
  const setAfter = (next: TakenOver | undefined) => {
    setAfterHere(next);
    if (next) open.write(next);
    else open.remove();
  };
  // Remembered under a name of its own, since this list holds only what is to be taken and the
  // history holds everything.
  const handovers = useLoaded({
    remember: 'nursing.handoversToTake',
    choice: [nurseId],
    changes: ['handover'],
    load: async signal => {
      const own = identifiersOf(user);
      const rows = await handoverService.getMyHandovers(nurseId, { status: 'pending' }, signal);
      // Gives the writes still waiting, by record id. A refused one does not count as taken over,
      // so that handover comes back into the list.
      const { byRecord } = await waitingWrites();
      // Taken over here, though the server does not know it yet: nobody should do it twice.
      const isTaken = (row: Handover) =>
        byRecord.get(idOf(row))?.some(({ fields, refused }) => !refused && isAcknowledged(fields)) ?? false;
      // The server was already asked for pending ones, yet the state is checked again here,
      // together with whether the handover is current, not taken here, and really meant for her.
      return rows.filter(row => isPending(row) && isOfNow(row) && !isTaken(row) && isGivenTo(row, own));
    },
  });
  const waiting = handovers.data ?? [];
  const [first] = waiting;
  // Each outgoing nurse is named once, in the order of first appearance: handovers from A, A and B
  // give "A and B".
  const from = [...new Set(waiting.map(outgoingNurseOf))].join(' and ');
  // The order of the branches matters. The warning appears only if there is nothing to show at
  // all: after a failed reload, rows loaded earlier stay. Open questions go before new handovers,
  // which appear again once those are answered.
  return (
    <NoticeRoom name="handovers" awaited={handovers.loading}>
      {handovers.error && !handovers.data ? (
        <Alert color="warning" mb="md" p="xs">
          Could not look up whether patients were handed over to you. Ask the nurse who leaves.
        </Alert>
      ) : after && after.outside.length + after.tasksLeft.length > 0 ? (
        // It stands after the list has emptied.
        <TakenOverDialogs of={after} onClose={() => setAfter(undefined)} />
      ) : (
        first && (
          <Alert color="info" mb="md" p="xs" icon={<IconArrowsExchange size={18} />}>
            <Group justify="space-between" wrap="nowrap">
              <Text size="sm">
                <strong>{`${plural(waiting.length)} handed over to you`}</strong>
                {` by ${from} · ${handoverTimeText(first)}`}
              </Text>
              <Button size="compact-sm" variant="default" onClick={() => setOpen(true)}>
                Take over
              </Button>
            </Group>
            {isOpen && (
              <TakeOverDialog
                handovers={waiting}
                beds={beds}
                from={from}
                onClose={() => setOpen(false)}
                onTaken={async taken => {
                  const left = await followTakeOver(user, taken);
                  // Setting it replaces the whole notice, including the dialog open inside it,
                  // with the questions. If nothing is left open, it stays untouched and the dialog
                  // closes through onDone.
                  if (left.outside.length + left.tasksLeft.length > 0) setAfter(namesOnly(left));
                }}
                reload={handovers}
              />
            )}
          </Alert>
        )
      )}
    </NoticeRoom>
  );
}

interface TakeOverProps {
  handovers: readonly Handover[];
  beds: readonly ShiftBed[];
  from: string;
  reload: { reload: () => Promise<void> };
  /** Waited for, with the handovers that were taken over. */
  onTaken: (handovers: readonly Handover[]) => Promise<void>;
  onClose: () => void;
}

/**
 * findingsOf asks for a patient id on the bed before it compares, so an empty bed is not matched
 * to a handover without one. A patient who lies in none of her beds has no findings and gets no
 * tag.
 */
function TakeOverDialog({ handovers, beds, from, reload, onTaken, onClose }: TakeOverProps) {
  /** "Stable" was written before: what has come since stands beside the name, with the time of what was written. */
  const findingsOf = (row: Handover) =>
    beds.find(bed => bed.patientId && bed.patientId === handoverPatientId(row))?.criticalFindings ?? [];

  const takeOver = useAction(
    async () => {
      // Those that went well leave the list, so that a second try repeats only the others.
      const results = await Promise.allSettled(handovers.map(row => handoverService.acknowledge(idOf(row))));
      // allSettled does not reject, so a failure has to be looked for. Only the first one is
      // reported.
      const failure = results.find(each => each.status === 'rejected');
      // Results stand in the order of the handovers, so the index pairs them. This runs before the
      // throw, because patients already taken over need their follow-up even if another failed: if
      // the second of three fails, the first and third are passed on, then the second's error is
      // thrown.
      await onTaken(handovers.filter((_, at) => results[at]!.status === 'fulfilled'));
      if (failure) throw failure.reason;
    },
    {
      reload,
      done: `You have taken over ${plural(handovers.length)}`,
      onDone: onClose,
      // A failed attempt may still have taken some patients over, so the list is read again here
      // too; otherwise they would be offered a second time.
      onFailed: () => void reload.reload(),
    },
  );
  return (
    <Dialog
      title={`Take over ${plural(handovers.length)}`}
      sub={`From ${from}`}
      size={720}
      busy={takeOver.busy}
      onClose={onClose}
      onSubmit={takeOver.run}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={takeOver.busy}>
            Not yet
          </Button>
          <Button type="submit" loading={takeOver.busy}>
            {`Take over ${plural(handovers.length)}`}
          </Button>
        </>
      )}
    >
      <ActionError of={takeOver} />
      <SteadyList className="ho-patients">
        {handovers.map(row => (
          <li key={idOf(row)}>
            <strong>{handoverPatient(row)}</strong>{' '}
            {findingsOf(row).length > 0 && <ConditionTag of={{ criticalFindings: findingsOf(row) }} />}
            <Text size="xs" c="dimmed">{`Written ${handoverTimeText(row)}`}</Text>
            <HandoverFacts of={row} />
          </li>
        ))}
      </SteadyList>
    </Dialog>
  );
}
