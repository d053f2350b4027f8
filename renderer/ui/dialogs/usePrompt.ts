import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { endedSessions } from '#core/session/endedSessions';

export interface Question {
  title: string;
  message?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
}

export interface TextQuestion extends Question {
  label: string;
  value?: string;
  placeholder?: string;
  /** False where an empty answer is one. */
  required?: boolean;
  /** What is wrong with a text, or nothing. */
  check?: (text: string) => string | undefined;
}

/** Draws a question that needs a dialog of its own; called without an answer, the person went back. */
export type DrawQuestion<Answer> = (answer: (given?: Answer) => void) => ReactNode;

export interface Prompt {
  show: <Answer>(draw: DrawQuestion<Answer>) => Promise<Answer | undefined>;
  /** Yes or no. */
  confirm: (question: Question) => Promise<boolean>;
  /** The trimmed text, or undefined when the person cancelled. */
  ask: (question: TextQuestion) => Promise<string | undefined>;
}

interface PromptPlace {
  show: Prompt['show'];
  /** The usual questions, shown in this way. */
  promptOf: (show: Prompt['show']) => Prompt;
}

export const PromptContext = createContext<PromptPlace | undefined>(undefined);

/** Questions that can be taken back together, and that are no more asked once nobody is there for them. */
function questionsOf({ show, promptOf }: PromptPlace, mayAsk: () => boolean = () => true) {
  const open = new Set<() => void>();
  const showOwn = async <Answer>(draw: DrawQuestion<Answer>): Promise<Answer | undefined> => {
    if (!mayAsk()) return undefined;
    let leave = () => {};
    const answered = show<Answer>(answer => {
      leave = () => answer();
      return draw(answer);
    });
    open.add(leave);
    return answered.finally(() => open.delete(leave));
  };
  const takeBack = () => {
    for (const leave of open) leave();
  };
  return { prompt: promptOf(showOwn), takeBack };
}

/**
 * The questions of one component. They go with it once its session is over: else they would stand above the form of the
 * next person, who would answer them.
 */
function ownQuestions(place: PromptPlace) {
  const begun = endedSessions();
  let isShown = true;
  const { prompt, takeBack } = questionsOf(place, () => isShown || endedSessions() === begun);
  const begin = () => {
    isShown = true;
    return () => {
      isShown = false;
      if (endedSessions() !== begun) takeBack();
    };
  };
  return { prompt, begin };
}

/** A question in the middle of a function: `if (await prompt.confirm({ title: 'Leave the ward?' })) …` */
export function usePrompt(): Prompt {
  const place = useContext(PromptContext);
  if (!place) throw new Error('usePrompt works inside VeltoProvider only.');
  const [own] = useState(() => ownQuestions(place));
  useEffect(() => own.begin(), [own]);
  return own.prompt;
}

let shown: Prompt | undefined;

/** Lets code outside of components ask, as long as the page's provider stands. What it asks ends with the session. */
export function offerPrompt(place: PromptPlace): () => void {
  const before = shown;
  const { prompt, takeBack } = questionsOf(place);
  shown = prompt;
  const ends = ['velto:session-expired', 'velto:logout'] as const;
  const stops = ends.map(end => listen(end, takeBack));
  return () => {
    for (const stop of stops) stop();
    if (shown === prompt) shown = before;
  };
}

/** `usePrompt().confirm` for code that is no component. Without a page there is nobody to ask: true. */
export const askPerson = async (question: Question): Promise<boolean> => shown?.confirm(question) ?? true;

/** `usePrompt().show` for code that is no component; without a page nobody has answered. */
export const showQuestion = async <Answer>(draw: DrawQuestion<Answer>): Promise<Answer | undefined> =>
  shown?.show(draw);
