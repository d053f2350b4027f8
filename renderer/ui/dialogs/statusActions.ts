import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';
import type { ActionOptions } from '../data/useAction';
import type { Answers, Question, Questions } from './questions';

interface ActionLook<Rec> {
  label: string;
  /** `main` is the usual next step, `critical` ends or takes something away. */
  tone?: 'main' | 'warning' | 'critical';
  when?(record: Rec): boolean;
}

/** A step that asks for what it needs and is then sent. */
export interface AskingAction<Rec, Ask extends Questions = Questions> extends ActionLook<Rec> {
  /**
   * For a step that no other step takes back: what will happen, and to whom. It is then asked before anything
   * is sent. `false` says that it can be undone.
   */
  warn: false | ((record: Rec) => ReactNode);
  title?: string;
  /** What the person should see before going on, also of what is entered so far. */
  show?(record: Rec, answers: Partial<Answers<Ask>>): ReactNode;
  /** Why it can't be done as things stand; said instead of the button that does it. */
  blocked?(record: Rec): string | undefined;
  ask?: Ask | ((record: Rec) => Ask);
  /** What is wrong with the answers together, once each of them is right by its question. */
  check?(answers: Answers<Ask>, record: Rec): { [Name in keyof Ask]?: string };
  /** The word on the dialog's main button; default the label. */
  submit?: string;
  /** The word on the button that leaves all as it is: "Keep order". */
  keep?: string;
  /** Somebody relies on it at once, so it can't wait on this device. */
  needsConnection?: boolean;
  send(record: Rec, answers: Answers<Ask>): Promise<unknown>;
  done?: string | ((record: Rec, result: unknown) => string);
  failed?: string;
}

/** A step with a dialog of its own. */
interface OwnDialogAction<Rec> extends ActionLook<Rec> {
  /** `reload` is for its form, so that it closes on the new state; `present` is the record as others have left it since. */
  dialog(
    record: Rec,
    onClose: () => void,
    reload: ActionOptions<unknown>['reload'],
    present?: Rec,
  ): ReactNode;
}

export type StatusAction<Rec> = AskingAction<Rec> | OwnDialogAction<Rec>;

/**
 * Describes the steps of one kind of record, so that `send` knows the answers by name:
 * `const taskAction = statusActionOf<Task>()`, then `const hold = taskAction({ label: 'Hold', … })`.
 */
export function statusActionOf<Rec>() {
  return <const Ask extends Questions = Record<never, Question>>(
    action: AskingAction<Rec, Ask>,
  ): StatusAction<Rec> => action as unknown as StatusAction<Rec>;
}

/** What a record offers in its state; nothing in a state that the table does not know. */
export function actionsIn<Rec>(
  table: Readonly<Record<string, readonly StatusAction<Rec>[]>>,
  state: unknown,
): readonly StatusAction<Rec>[] {
  const name = asText(state).toLowerCase();
  return (Object.hasOwn(table, name) && table[name]) || [];
}

export const questionsOf = <Rec>({ ask = {} }: AskingAction<Rec>, record: Rec): Questions =>
  typeof ask === 'function' ? ask(record) : ask;
