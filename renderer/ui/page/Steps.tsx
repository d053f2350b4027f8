import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle, IconCheck } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { holdsRefusedEntry } from '../inputs/typedEntry';
import './steps.css';

export interface Step {
  id: string;
  label: string;
  content: ReactNode;
  /** What is missing or wrong in it now: "Please enter the reason for referral." */
  problem?: string;
  /** Where the record tells; else each step before the present one is done. */
  done?: boolean;
}

interface StepsProps {
  steps: readonly Step[];
  /** The word on the button of the last step. */
  submit?: string;
  onSubmit?: () => void;
  busy?: boolean;
  /** Any step can be opened at any time, for work that takes days. Only the end needs them all. */
  free?: boolean;
  /** At the left of the buttons: whether all is saved, a way to save a draft. */
  foot?: ReactNode;
  /** Where it begins. */
  start?: string;
  /** For steps that are saved one by one, each with a button of its own: where it is, and who is asked to go on. */
  at?: string;
  onAt?: (id: string) => void;
}

/** Takes somebody through a long entry. What was entered belongs to the caller: steps come and go. */
export function Steps(props: StepsProps) {
  const { steps, submit, onSubmit, busy, onAt, free = Boolean(onAt), foot, start } = props;
  const [own, setOwn] = useState(start ?? steps[0]?.id);
  const at = props.at ?? own;
  /** The step that somebody wanted to leave behind though it was not finished. */
  const [held, setHeld] = useState<string>();
  const content = useRef<HTMLElement>(null);
  const list = useRef<HTMLOListElement>(null);
  const moved = useRef(false);
  const showTop = () => list.current?.scrollIntoView({ block: 'nearest' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another step is read from its top
  useEffect(() => {
    // The keyboard goes along; when the screen opens it stays where it was.
    if (moved.current && at) {
      content.current?.focus({ preventScroll: true });
      // A long step was left from its foot; the next one is read from its top.
      showTop();
    }
    moved.current = true;
  }, [at]);

  // The entry decides which steps there are: the present one may just have gone.
  const place = Math.max(
    0,
    steps.findIndex(step => step.id === at),
  );
  const step = steps[place];
  if (!step) return null;
  const last = place === steps.length - 1;

  const show = (index: number, held?: string) => {
    const next = steps[index]?.id;
    if (onAt && next) onAt(next);
    else setOwn(next);
    setHeld(held);
    // What is missing is said above the step, which may have been left from its foot.
    if (held) showTop();
  };
  /** Goes there, or to the first step before it that is not finished. */
  const go = (index: number) => {
    const open = free ? -1 : steps.findIndex((each, number) => number < index && each.problem);
    if (open >= 0) show(open, steps[open]?.id);
    else show(index);
  };
  const finish = () => {
    const open = steps.findIndex(each => each.problem);
    if (open >= 0) show(open, steps[open]?.id);
    else onSubmit?.();
  };
  const isDone = ({ done, problem }: Step, index: number) => done ?? (index < place && !problem);
  /** What the very press made a box refuse must be seen before its step goes. */
  const leaving = (move: () => void) => () => {
    if (!content.current || !holdsRefusedEntry(content.current)) move();
  };
  const problem = held === step.id && step.problem;

  return (
    <div className="ui-steps">
      <ol ref={list} aria-label="Steps">
        {steps.map((each, index) => (
          <li key={each.id}>
            <button
              type="button"
              aria-current={index === place ? 'step' : undefined}
              data-done={isDone(each, index) || undefined}
              onClick={leaving(() => go(index))}
            >
              <span aria-hidden="true">
                {isDone(each, index) ? <IconCheck size={13} stroke={3} /> : index + 1}
              </span>
              {each.label}
            </button>
          </li>
        ))}
      </ol>
      {problem && (
        <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} mb="md">
          {problem}
        </Alert>
      )}
      <section ref={content} className="ui-steps-content" aria-label={step.label} tabIndex={-1}>
        {step.content}
      </section>
      {!onAt && (
        <footer>
          <div>{foot}</div>
          {place > 0 && (
            <Button variant="default" disabled={busy} onClick={leaving(() => show(place - 1))}>
              Previous
            </Button>
          )}
          <Button loading={busy} onClick={leaving(last ? finish : () => go(place + 1))}>
            {last ? submit : 'Next'}
          </Button>
        </footer>
      )}
    </div>
  );
}
