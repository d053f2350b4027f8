import { Button, Text, TextInput } from '@mantine/core';
import { type ReactNode, useEffect, useState } from 'react';
import { Dialog } from './Dialog';
import { offerPrompt, type Prompt, PromptContext, type Question, type TextQuestion } from './usePrompt';

interface Asked {
  key: number;
  question: Question | TextQuestion;
  /** Undefined: cancelled. */
  answer: (text: string | undefined) => void;
}

let asked = 0;

/** Shows the questions of `usePrompt`, one at a time; part of the page's provider. */
export function PromptHost({ children }: { children: ReactNode }) {
  const [waiting, setWaiting] = useState<readonly Asked[]>([]);
  const [prompt] = useState<Prompt>(() => {
    const show = (question: Question | TextQuestion) =>
      new Promise<string | undefined>(resolve => {
        const key = ++asked;
        const answer = (text: string | undefined) => {
          setWaiting(before => before.filter(each => each.key !== key));
          resolve(text);
        };
        setWaiting(before => [...before, { key, question, answer }]);
      });
    return { ask: show, confirm: async question => (await show(question)) !== undefined };
  });
  useEffect(() => offerPrompt(prompt), [prompt]);
  const [current] = waiting;
  return (
    <PromptContext value={prompt}>
      {children}
      {current && <PromptDialog key={current.key} question={current.question} answer={current.answer} />}
    </PromptContext>
  );
}

function PromptDialog({ question, answer }: Omit<Asked, 'key'>) {
  const field = 'label' in question ? question : undefined;
  const [text, setText] = useState(field?.value ?? '');
  const [problem, setProblem] = useState<string>();
  const submit = () => {
    const given = text.trim();
    const wrong =
      field?.required !== false && field && !given ? 'Please fill this in.' : field?.check?.(given);
    if (wrong) setProblem(wrong);
    else answer(given);
  };
  const { danger } = question;
  return (
    <Dialog
      title={question.title}
      size={440}
      // Questions also come from dialogs, and stand above them.
      zIndex={2200}
      onClose={() => answer(undefined)}
      onSubmit={submit}
      foot={
        <>
          <Button
            variant="default"
            onClick={() => answer(undefined)}
            data-autofocus={(danger && !field) || null}
          >
            {question.cancelLabel ?? 'Cancel'}
          </Button>
          <Button
            type="submit"
            color={danger ? 'red' : undefined}
            data-autofocus={(!danger && !field) || null}
          >
            {question.confirmLabel ?? 'OK'}
          </Button>
        </>
      }
    >
      {question.message && (
        <Text component="div" size="sm" mb="md">
          {question.message}
        </Text>
      )}
      {field && (
        <TextInput
          label={field.label}
          placeholder={field.placeholder}
          mb="md"
          value={text}
          error={problem}
          onChange={event => {
            setText(event.currentTarget.value);
            setProblem(undefined);
          }}
        />
      )}
    </Dialog>
  );
}
