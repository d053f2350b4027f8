import { Alert, Button } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { Tag } from '../badges/Tag';
import { ActionError } from '../data/ActionError';
import { useAction } from '../data/useAction';
import { type Question, usePrompt } from '../dialogs/usePrompt';
import { PageCard } from '../page/PageCard';
import { PageHeader } from '../page/PageHeader';
import './go-live.css';

export interface GoLiveStep {
  key: string;
  title: string;
  text?: string;
  done: boolean;
  /** It may stay open. */
  optional?: boolean;
  /** The word on its button, and where that leads. */
  action?: string;
  onOpen?: () => void;
  /** Accepts what is filled in already. */
  onAsIs?: () => Promise<unknown>;
}

interface GoLiveStepsProps {
  title: string;
  detail: string;
  /** What does not happen before: "Nothing is sent to the wards until you choose Go live." */
  until: string;
  /** Without the last one, which is going live itself. */
  steps: readonly GoLiveStep[];
  live: {
    title: string;
    text?: string;
    /** Asked before: who is told, and what begins. */
    question: Question;
    go: () => Promise<unknown>;
  };
  /** Said below, such as how staff are added. */
  children?: ReactNode;
}

/** What has to be set before a subsystem begins its work, and the button that begins it. */
export function GoLiveSteps({ title, detail, until, steps, live, children }: GoLiveStepsProps) {
  const prompt = usePrompt();
  const missing = steps.filter(({ done, optional }) => !done && !optional);
  const accept = useAction((step: GoLiveStep) => step.onAsIs!(), { done: false });
  const go = useAction(live.go, { done: false });
  const isBusy = accept.busy || go.busy;
  const start = async () => {
    if (await prompt.confirm(live.question)) await go.run();
  };
  return (
    <>
      <PageHeader title={title} detail={detail} />
      <Alert color="info" mb="md">
        <b>
          {steps.filter(({ done }) => done).length} of {steps.length + 1} done.
        </b>{' '}
        {until} <Tag color="warning">Not live yet</Tag>
      </Alert>
      {missing.length > 0 && (
        <p className="ui-live-missing">
          Go live opens once these are done: {missing.map(step => step.title).join(', ')}.
        </p>
      )}
      <ActionError of={accept} />
      <ActionError of={go} />
      <PageCard flush>
        <ol className="ui-live">
          {steps.map((step, at) => (
            <li key={step.key} data-done={step.done || undefined}>
              <i aria-hidden="true">{step.done ? <IconCheck size={16} /> : at + 1}</i>
              <div>
                <b>
                  {step.title}
                  {step.optional && <small> (optional)</small>}
                </b>
                {step.text}
              </div>
              {step.done && <small>Done</small>}
              {!step.done && step.onAsIs && (
                <Button
                  variant="default"
                  size="xs"
                  title="The values already filled in are right"
                  disabled={isBusy}
                  onClick={() => accept.run(step)}
                >
                  Use as is
                </Button>
              )}
              {!step.done && step.onOpen && (
                <Button variant="default" size="xs" onClick={step.onOpen}>
                  {step.action ?? 'Open'}
                </Button>
              )}
            </li>
          ))}
          <li>
            <i aria-hidden="true">{steps.length + 1}</i>
            <div>
              <b>{live.title}</b>
              {live.text}
            </div>
            <Button
              size="xs"
              disabled={isBusy || missing.length > 0}
              title={missing.length > 0 ? 'Finish the steps above first' : undefined}
              onClick={start}
            >
              {go.busy ? 'Working...' : 'Go live'}
            </Button>
          </li>
        </ol>
      </PageCard>
      {children}
    </>
  );
}
