import type { ReactNode } from 'react';
import { asNumber, asText } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { FoundStaff } from '../inputs/StaffSearch';

/** What each kind of question answers. */
interface AnswerKinds {
  reason: string;
  note: string;
  text: string;
  /** "YYYY-MM-DD". */
  date: string;
  /** A moment as the servers take it. */
  dateTime: string;
  person: FoundStaff | null;
  choice: string;
  number: number | undefined;
  check: boolean;
}

interface QuestionWords {
  label?: string;
  hint?: ReactNode;
  placeholder?: string;
  /** Notes and ticks are free, everything else must be answered. */
  required?: boolean;
  /** Said when it is missing. */
  missing?: string;
}

export type Question = QuestionWords &
  (
    | { kind: 'reason' | 'note' | 'text'; first?: string /** Characters. */; min?: number }
    | {
        kind: 'date' | 'dateTime';
        first?: string;
        min?: string /** Today or now when left out. */;
        max?: string;
      }
    | { kind: 'person'; first?: FoundStaff | null; staffRole?: string }
    | { kind: 'choice'; first?: string; options: readonly { value: string; label: string }[] }
    | { kind: 'number'; first?: number; min?: number; max?: number; unit?: string }
    | { kind: 'check'; first?: boolean }
  );

export type Questions = Readonly<Record<string, Question>>;
export type Answers<Ask extends Questions> = { [Name in keyof Ask]: AnswerKinds[Ask[Name]['kind']] };

interface ActionLook<Rec> {
  label: string;
  /** `main` is the usual next step, `critical` ends or takes something away. */
  tone?: 'main' | 'good' | 'warning' | 'critical';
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
  /** What the person should see before going on. */
  show?(record: Rec): ReactNode;
  ask?: Ask | ((record: Rec) => Ask);
  /** What is wrong with the answers together; single ones are checked by their question. */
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
  dialog(record: Rec, onClose: () => void): ReactNode;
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

const isFree = ({ kind, required }: Question) => !(required ?? (kind !== 'note' && kind !== 'check'));

/** What the fields begin with. */
export const firstAnswers = (questions: Questions): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(questions).map(([name, question]) => [
      name,
      question.first ?? (question.kind === 'person' ? null : question.kind === 'check' ? false : ''),
    ]),
  );

function answerTo({ kind }: Question, entered: unknown): unknown {
  if (kind === 'number') return asNumber(entered);
  if (kind === 'dateTime') return parseMoment(asText(entered))?.toISOString() ?? '';
  return typeof entered === 'string' ? entered.trim() : entered;
}

/** The answers as they are sent. */
export const answersOf = (questions: Questions, entered: Record<string, unknown>): Answers<Questions> =>
  Object.fromEntries(
    Object.entries(questions).map(([name, question]) => [name, answerTo(question, entered[name])]),
  ) as Answers<Questions>;

const MISSING: Record<Question['kind'], string> = {
  reason: 'Please give a reason.',
  note: 'Please write a note.',
  text: 'Please fill this in.',
  date: 'Please choose a date.',
  dateTime: 'Please give the date and time.',
  person: 'Please choose a person.',
  choice: 'Please choose.',
  number: 'Please enter a number.',
  check: 'Please confirm this.',
};

function problemWith(question: Question, answer: unknown): string | undefined {
  if (answer === undefined || answer === null || answer === '' || answer === false)
    return isFree(question) ? undefined : (question.missing ?? MISSING[question.kind]);
  if (question.kind === 'number') {
    const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY, unit = '' } = question;
    if (Number(answer) < min) return `At least ${min} ${unit}`.trim();
    if (Number(answer) > max) return `At most ${max} ${unit}`.trim();
  }
  if ('min' in question && typeof question.min === 'number' && String(answer).length < question.min)
    return question.kind === 'number' ? undefined : `Please write at least ${question.min} characters.`;
  return undefined;
}

/** What is wrong, by question. */
export function checkAnswers(questions: Questions, answers: Answers<Questions>): Record<string, string> {
  const problems = Object.entries(questions).map(([name, question]) => [
    name,
    problemWith(question, answers[name]),
  ]);
  return Object.fromEntries(problems.filter(([, problem]) => problem));
}
