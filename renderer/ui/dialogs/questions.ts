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
  person: FoundStaff;
  choice: string;
  number: number;
  check: boolean;
}

interface QuestionWords {
  label?: string;
  hint?: ReactNode;
  placeholder?: string;
  /** Notes and ticks are free, everything else must be answered. */
  required?: boolean;
  /** Said when it is missing, or too short. */
  missing?: string;
  /** Asked only after these answers: `{ reason: 'other' }` for the note that explains it. */
  when?: Readonly<Record<string, unknown>>;
}

export type Question = QuestionWords &
  (
    | { kind: 'reason' | 'note' | 'text'; first?: string /** Characters. */; min?: number; max?: number }
    | {
        kind: 'date' | 'dateTime';
        first?: string;
        min?: string /** Today or now when left out. */;
        max?: string;
      }
    | { kind: 'person'; first?: FoundStaff | null; staffRole?: string }
    | { kind: 'choice'; first?: string; options: readonly { value: string; label: string }[] }
    | {
        kind: 'number';
        first?: number;
        min?: number;
        max?: number;
        unit?: string /** An amount in the facility's currency. */;
        isMoney?: boolean;
      }
    | { kind: 'check'; first?: boolean }
  );

export type Questions = Readonly<Record<string, Question>>;

/** What stands for a question that need not be answered. */
interface NoAnswer {
  person: null;
  number: undefined;
}

type AnswerTo<Asked extends Question> =
  | AnswerKinds[Asked['kind']]
  | (Asked extends { required: false } | { when: object }
      ? Asked['kind'] extends keyof NoAnswer
        ? NoAnswer[Asked['kind']]
        : never
      : never);

export type Answers<Ask extends Questions> = { [Name in keyof Ask]: AnswerTo<Ask[Name]> };

/** The questions that are asked after what was entered so far. */
export const askedNow = (questions: Questions, entered: Readonly<Record<string, unknown>>): Questions =>
  Object.fromEntries(
    Object.entries(questions).filter(([, { when = {} }]) =>
      Object.entries(when).every(([name, answer]) => entered[name] === answer),
    ),
  );

const isFree = ({ kind, required }: Question) => !(required ?? (kind !== 'note' && kind !== 'check'));

const emptyAnswer = ({ kind }: Question) => (kind === 'person' ? null : kind === 'check' ? false : '');

/** What the fields begin with. */
export const firstAnswers = (questions: Questions): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(questions).map(([name, question]) => [name, question.first ?? emptyAnswer(question)]),
  );

function answerTo({ kind }: Question, entered: unknown): unknown {
  if (kind === 'number') return asNumber(entered);
  if (kind === 'dateTime') return parseMoment(asText(entered))?.toISOString() ?? '';
  return typeof entered === 'string' ? entered.trim() : entered;
}

/** The answers as they are sent; what is no longer asked counts as not answered. */
export function answersOf(questions: Questions, entered: Record<string, unknown>): Answers<Questions> {
  const asked = askedNow(questions, entered);
  return Object.fromEntries(
    Object.entries(questions).map(([name, question]) => [
      name,
      answerTo(question, name in asked ? entered[name] : emptyAnswer(question)),
    ]),
  ) as Answers<Questions>;
}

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
    return Number(answer) > max ? `At most ${max} ${unit}`.trim() : undefined;
  }
  if (question.kind !== 'reason' && question.kind !== 'note' && question.kind !== 'text') return undefined;
  const { min = 0, max = Number.POSITIVE_INFINITY, missing } = question;
  const { length } = String(answer);
  if (length < min) return missing ?? `Please write at least ${min} characters.`;
  return length > max ? `Please write at most ${max} characters.` : undefined;
}

/** What is wrong, by question. */
export function checkAnswers(questions: Questions, entered: Record<string, unknown>): Record<string, string> {
  const answers: Record<string, unknown> = answersOf(questions, entered);
  const problems = Object.entries(askedNow(questions, entered)).map(([name, question]) => [
    name,
    problemWith(question, answers[name]),
  ]);
  return Object.fromEntries(problems.filter(([, problem]) => problem));
}
