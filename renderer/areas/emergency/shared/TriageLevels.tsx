import { UnstyledButton } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { type KeyboardEvent, useRef } from 'react';
import { Findings } from '#ui/clinical/Findings';
import './emergency.css';

interface Level {
  value: string;
  /** 1 to 5, always in sight: a word alone can be taken for another level. */
  level: number;
  label: string;
  detail?: string;
}

/** A pressure of 78 must not hide behind an old risk and a fast heart. */
const MOST_VALUES = 5;

/** What is dangerous, whatever level somebody chose: critical at triage, or known elsewhere. */
export const CriticalValues = ({ of: values }: { of: readonly string[] }) =>
  values.length > 0 && (
    <span className="em-critical" title={values.join(', ')}>
      <Findings of={values.slice(0, MOST_VALUES)} between="," />
      {values.length > MOST_VALUES && ` +${values.length - MOST_VALUES} critical`}
    </span>
  );

interface TriageLevelsProps {
  label: string;
  levels: readonly Level[];
  value: string;
  onChange: (value: string) => void;
  error?: unknown;
  disabled?: boolean;
}

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** How urgent it is, chosen by one press; nothing is chosen beforehand. */
export function TriageLevels({ label, levels, value, onChange, error, disabled }: TriageLevelsProps) {
  const row = useRef<HTMLDivElement>(null);
  const chosen = levels.findIndex(each => each.value === value);
  const move = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const next = (Math.max(chosen, 0) + step + levels.length) % levels.length;
    onChange(levels[next]!.value);
    row.current?.querySelectorAll('button')[next]?.focus();
  };
  return (
    <div data-problem={error ? true : undefined}>
      <div ref={row} className="em-levels" role="radiogroup" aria-label={label} onKeyDown={move}>
        {levels.map((each, index) => (
          <UnstyledButton
            key={each.value}
            role="radio"
            aria-checked={each.value === value}
            tabIndex={index === Math.max(chosen, 0) ? 0 : -1}
            className="em-level"
            data-level={each.level}
            disabled={disabled}
            onClick={() => onChange(each.value)}
          >
            <b className="em-number">{each.level}</b>
            <span>
              <b>{each.label}</b>
              {each.detail && <small>{each.detail}</small>}
            </span>
            {each.value === value && <IconCheck size={18} stroke={3} aria-hidden="true" />}
          </UnstyledButton>
        ))}
      </div>
      {Boolean(error) && (
        <p className="em-problem" role="alert">
          {String(error)}
        </p>
      )}
    </div>
  );
}

/** The level in a list: number first, then the word. */
export const LevelMark = ({ level, word }: { level: number; word: string }) => (
  <span className="em-mark" data-level={level}>
    <b>{level}</b>
    {word}
  </span>
);
