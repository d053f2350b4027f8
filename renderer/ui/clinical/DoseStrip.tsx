import { UnstyledButton } from '@mantine/core';
import type { CSSProperties } from 'react';
import './dose-strip.css';

export interface StripDose {
  id: string;
  /** Minutes from midnight of the first day; a dose without one stands at the left edge. */
  at: number | undefined;
  /** "120 mg" */
  text: string;
}

export interface StripRow {
  name: string;
  /** "IV" */
  detail?: string;
  doses: readonly StripDose[];
}

interface DoseStripProps {
  /** "Agents" */
  label: string;
  rows: readonly StripRow[];
  /** What happened beside it, such as the first cut; `isNow` is the present. */
  events?: readonly { at: number; label: string; isNow?: boolean }[];
  /** How a time reads: minutes from midnight in, "09:05 AM" out. */
  clock: (minutes: number) => string;
  /** Opens a dose, where it can be changed. */
  onOpen?: (id: string) => void;
  openId?: string;
}

const STEPS = [15, 30, 60, 120, 240];
const MARGIN = 10;

/** From a little before the first time to a little after the last, with at most six marks. */
export function stripSpan(times: readonly number[]): { from: number; to: number; marks: number[] } {
  const [first, last] = [Math.min(...times), Math.max(...times)];
  const from = (Number.isFinite(first) ? first : 0) - MARGIN;
  const to = Math.max((Number.isFinite(last) ? last : 60) + 3 * MARGIN, from + 60);
  const step = STEPS.find(each => (to - from) / each <= 6) ?? 480;
  const marks = [];
  // A mark at the very edge would stand in the column beside it.
  for (let at = Math.ceil(from / step) * step; at < to - (to - from) / 20; at += step) marks.push(at);
  return { from, to, marks };
}

/** What was given when: a row for each medicine, over the time of an operation. */
export function DoseStrip({ label, rows, events = [], clock, onOpen, openId }: DoseStripProps) {
  const times = [
    ...rows.flatMap(row => row.doses.flatMap(({ at }) => at ?? [])),
    ...events.map(({ at }) => at),
  ];
  const { from, to, marks } = stripSpan(times);
  const place = (at: number | undefined) =>
    ({ left: at === undefined ? 0 : `${((at - from) / (to - from)) * 100}%` }) as CSSProperties;
  return (
    <section className="ui-strip" aria-label={label}>
      <div className="ui-strip-row ui-strip-axis">
        <b>{label}</b>
        <div>
          {marks.map(at => (
            <span key={at} style={place(at)}>
              {clock(at)}
            </span>
          ))}
        </div>
        <b>Last given</b>
      </div>
      {rows.map(({ name, detail, doses }) => {
        const last = Math.max(...doses.flatMap(({ at }) => at ?? []));
        return (
          <div key={`${name} ${detail}`} className="ui-strip-row">
            <span>
              <b>{name}</b> <small>{detail}</small>
            </span>
            <div>
              {doses.map(dose => {
                const time = dose.at === undefined ? 'no time' : clock(dose.at);
                const title = [name, dose.text, time].filter(Boolean).join(', ');
                return (
                  <UnstyledButton
                    key={dose.id}
                    className="ui-strip-dose"
                    style={place(dose.at)}
                    data-timeless={dose.at === undefined || undefined}
                    aria-pressed={onOpen && dose.id === openId}
                    aria-label={title}
                    title={title}
                    disabled={!onOpen}
                    onClick={() => onOpen?.(dose.id)}
                  >
                    {dose.text || '?'}
                  </UnstyledButton>
                );
              })}
            </div>
            <span>{Number.isFinite(last) ? clock(last) : '--'}</span>
          </div>
        );
      })}
      <div className="ui-strip-events" aria-hidden="true">
        {events.map(({ at, label: name, isNow }) => (
          <i key={name} style={place(at)} data-now={isNow || undefined}>
            <span>
              {name} {clock(at)}
            </span>
          </i>
        ))}
      </div>
    </section>
  );
}
