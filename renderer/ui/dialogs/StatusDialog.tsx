/*
 * Asks the questions of one step, checks the answers and sends them with the record. `questionsOf`
 * gives the fields, `useDraft` holds what is entered and runs the check, the save and the
 * callbacks, and `Dialog` lays out the form with its two buttons. The step's own functions get the
 * answers by way of `answersOf`. What is checked and sent is the record as it was opened, while
 * the warning and the block go by `present` until sending starts.
 */
import { Alert, Button, Text } from '@mantine/core';
import { useNetwork } from '@mantine/hooks';
import { IconAlertTriangle, IconCloudOff } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { ActionError } from '../data/ActionError';
import type { ActionOptions } from '../data/useAction';
import { useUnclear } from '../data/useUnclear';
import { Dialog } from './Dialog';
import { QuestionFields } from './QuestionFields';
import { answersOf, checkAnswers, firstAnswers } from './questions';
import { type AskingAction, questionsOf } from './statusActions';
import { useDraft } from './useDraft';

interface StatusDialogProps<Rec> extends Pick<ActionOptions<unknown>, 'reload' | 'onDone'> {
  action: AskingAction<Rec>;
  record: Rec;
  /** The record as others have left it since this was opened. */
  present?: Rec;
  about: ReactNode;
  onClose: () => void;
}

const COLORS = { main: undefined, warning: 'warning', critical: 'critical' };

/** Asks what one step of a record needs, sends it and closes. */
export function StatusDialog<Rec>({
  action,
  record,
  present = record,
  about,
  onClose,
  reload,
  onDone,
}: StatusDialogProps<Rec>) {
  const questions = questionsOf(action, record);
  const { online } = useNetwork();
  const unclear = useUnclear();
  const draft = useDraft<Record<string, unknown>, unknown>({
    first: firstAnswers(questions),
    // The step's own check runs only once `checkAnswers` has found nothing. Without such a check,
    // spreading undefined gives an empty object: no problems.
    check: entered => {
      const problems = checkAnswers(questions, entered);
      if (Object.keys(problems).length > 0) return problems;
      return { ...action.check?.(answersOf(questions, entered), record) };
    },
    save: entered => action.send(record, answersOf(questions, entered)),
    done: result => doneText(action, record, result),
    failed: action.failed,
    reload,
    // On the left, `unclear.onFailed` hears of each failure, also for steps that need no
    // connection; only the answer depends on that.
    onFailed: error => unclear.onFailed(error) && action.needsConnection,
    onDone: (...outcome) => {
      onClose();
      onDone?.(...outcome);
    },
  });
  // What is being sent changes the record itself; until then a question tells what is loaded, or done by others, meanwhile.
  const warning = action.warn ? action.warn(draft.busy ? record : present) : undefined;
  // A step that is being sent may itself change the record so that it would be blocked, and the
  // fields would give way to that text just before the dialog closes.
  const blocked = draft.busy ? undefined : action.blocked?.(present);
  const cut = action.needsConnection && !online;
  // Red is for what ends or takes something away; the usual next step may be final, too.
  const isUsual = action.tone === 'main';
  // With no field to start in, the focus goes to the button that leaves, not to the one that
  // sends.
  const fieldless = Object.keys(questions).length === 0;

  const keep = (leave: () => void) => (
    <Button variant="default" onClick={leave} disabled={draft.busy} data-autofocus={fieldless || null}>
      {action.keep ?? 'Go back'}
    </Button>
  );
  // A warning turns the button critical unless the tone is `main`. It also puts it first, with the
  // free space between it and the other button.
  const send = (
    <Button
      type="submit"
      color={warning && !isUsual ? 'critical' : COLORS[action.tone ?? 'main']}
      loading={draft.busy}
      disabled={cut || blocked !== undefined}
      // Where people press to be rid of a dialog, nothing may happen that can't be undone.
      mr={warning ? 'auto' : undefined}
    >
      {action.submit ?? action.label}
    </Button>
  );

  return (
    <Dialog
      title={action.title ?? action.label}
      sub={
        <Text span fw={600} c="gray.9" size="sm">
          {about}
        </Text>
      }
      size={480}
      onClose={onClose}
      onLeave={draft.leave}
      onSubmit={draft.submit}
      busy={draft.busy}
      foot={leave => (
        <>
          {warning && send}
          {keep(leave)}
          {!warning && send}
        </>
      )}
    >
      <ActionError of={draft} />
      {action.needsConnection && unclear.hint}
      {cut && (
        <Alert color="gray" icon={<IconCloudOff size={18} />} role="status" mb="md">
          You're offline — this action needs a connection.
        </Alert>
      )}
      {warning && (
        <Alert color={isUsual ? 'warning' : 'red'} icon={<IconAlertTriangle size={18} />} mb="md">
          {warning}
        </Alert>
      )}
      {action.show?.(record, answersOf(questions, draft.values))}
      {blocked ? <Text size="sm">{blocked}</Text> : <QuestionFields questions={questions} draft={draft} />}
    </Dialog>
  );
}

/**
 * Without a text of its own, a step labelled "Approve" reports "Approve: done".
 */
export const doneText = <Rec,>({ done, label }: AskingAction<Rec>, record: Rec, result: unknown): string =>
  typeof done === 'function' ? done(record, result) : (done ?? `${label}: done`);
