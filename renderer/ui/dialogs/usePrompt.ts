import { createContext, type ReactNode, useContext } from 'react';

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

export const PromptContext = createContext<Prompt | undefined>(undefined);

/** A question in the middle of a function: `if (await prompt.confirm({ title: 'Leave the ward?' })) …` */
export function usePrompt(): Prompt {
  const prompt = useContext(PromptContext);
  if (!prompt) throw new Error('usePrompt works inside VeltoProvider only.');
  return prompt;
}

let shown: Prompt | undefined;

/** Lets code outside of components ask, as long as the page's provider stands. */
export function offerPrompt(prompt: Prompt): () => void {
  const before = shown;
  shown = prompt;
  return () => {
    if (shown === prompt) shown = before;
  };
}

/** `usePrompt().confirm` for code that is no component. Without a page there is nobody to ask: true. */
export const askPerson = async (question: Question): Promise<boolean> => shown?.confirm(question) ?? true;

/** `usePrompt().show` for code that is no component; without a page nobody has answered. */
export const showQuestion = async <Answer>(draw: DrawQuestion<Answer>): Promise<Answer | undefined> =>
  shown?.show(draw);
