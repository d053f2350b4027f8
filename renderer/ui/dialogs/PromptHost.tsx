import { Button, Text, TextInput } from '@mantine/core';
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import { noteAnswer } from '../data/answering';
import { Dialog } from './Dialog';
import {
  type DrawQuestion,
  offerPrompt,
  type Prompt,
  PromptContext,
  type Question,
  type TextQuestion,
} from './usePrompt';
import { useUnread } from './useUnread';

interface Asked {
  key: number;
  dialog: ReactNode;
}

let asked = 0;

function promptOf(show: Prompt['show']): Prompt {
  const ask = (question: Question | TextQuestion) =>
    show<string>(answer => <PromptDialog question={question} answer={answer} />);
  return { show, ask, confirm: async question => (await ask(question)) !== undefined };
}

/** Shows the questions of `usePrompt`, one at a time; part of the page's provider. */
export function PromptHost({ children }: { children: ReactNode }) {
  const [waiting, setWaiting] = useState<readonly Asked[]>([]);
  const [place] = useState(() => {
    const show = <Answer,>(draw: DrawQuestion<Answer>) =>
      new Promise<Answer | undefined>(resolve => {
        const key = ++asked;
        const answer = (given?: Answer) => {
          setWaiting(before => before.filter(each => each.key !== key));
          if (given !== undefined) noteAnswer();
          resolve(given);
        };
        const dialog = draw(answer);
        setWaiting(before => [...before, { key, dialog }]);
      });
    return { show, promptOf };
  });
  useEffect(() => offerPrompt(place), [place]);
  const [current] = waiting;
  return (
    <PromptContext value={place}>
      {children}
      {current && <Fragment key={current.key}>{current.dialog}</Fragment>}
    </PromptContext>
  );
}

interface PromptDialogProps {
  question: Question | TextQuestion;
  /** Undefined: cancelled. */
  answer: (text: string | undefined) => void;
}

function PromptDialog({ question, answer }: PromptDialogProps) {
  const field = 'label' in question ? question : undefined;
  const first = field?.value ?? '';
  const [text, setText] = useState(first);
  const [problem, setProblem] = useState<string>();
  const isUnread = useUnread();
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
            // The second press of a double click, or one Enter too many, was meant for what stood here before.
            onClick={event => {
              if (event.detail > 1 || (text === first && isUnread(event))) event.preventDefault();
            }}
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
