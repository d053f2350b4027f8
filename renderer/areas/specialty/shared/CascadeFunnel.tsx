import { UnstyledButton } from '@mantine/core';
import type { CSSProperties } from 'react';
import './cascade-funnel.css';

export interface CascadeStep {
  key: string;
  label: string;
  value: number;
  /** The colour of its bar, as a stylesheet takes it. */
  tone: string;
  /** Those who took the step before and not this one: "38 lost to follow-up". */
  missing?: {
    count: number;
    label: string;
    /** Lists them. */
    onOpen?: () => void;
    isOpen?: boolean;
  };
}

interface CascadeFunnelProps {
  steps: readonly CascadeStep[];
  /** What it shows, in words. */
  label?: string;
}

/** How many of those before took a step: "92% of prev"; of all where the step before is no part of it. */
export function shareOfPrevious(steps: readonly Pick<CascadeStep, 'value'>[], at: number): string {
  if (at === 0) return '100%';
  const before = steps[at - 1]!.value;
  const all = steps[0]!.value;
  if (before > 0 && steps[at]!.value > before && all > 0)
    return `${Math.round((100 * steps[at]!.value) / all)}% of all`;
  return `${before === 0 ? '—' : `${Math.round((100 * steps[at]!.value) / before)}%`} of prev`;
}

/** Patients on their way from step to step, each bar as long as there are people. */
export function CascadeFunnel({ steps, label }: CascadeFunnelProps) {
  const most = Math.max(1, ...steps.map(({ value }) => value));
  const inWords = label ?? `Cascade: ${steps.map(each => `${each.label} ${each.value}`).join(', ')}.`;
  return (
    <section className="cf" aria-label={inWords}>
      {steps.map((step, at) => {
        const length = Math.min(100, Math.max(3, (100 * step.value) / most));
        return (
          <div key={step.key}>
            {step.missing && <Missing {...step.missing} />}
            <p className="cf-label">
              <b>{step.label}</b>
              <span>{shareOfPrevious(steps, at)}</span>
            </p>
            <div className="cf-bar" style={{ width: `${length}%`, '--tone': step.tone } as CSSProperties}>
              <b data-outside={length < 14 || undefined}>{step.value.toLocaleString('en')}</b>
            </div>
          </div>
        );
      })}
    </section>
  );
}

function Missing({ count, label, onOpen, isOpen }: NonNullable<CascadeStep['missing']>) {
  const words = (
    <>
      <b>{count.toLocaleString('en')}</b> {label}
    </>
  );
  if (!onOpen || count === 0) return <p className="cf-missing">{words}</p>;
  return (
    <UnstyledButton className="cf-missing" aria-pressed={isOpen ?? false} onClick={onOpen}>
      {words}
    </UnstyledButton>
  );
}
