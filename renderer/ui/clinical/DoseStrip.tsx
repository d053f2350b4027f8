import { Tooltip, UnstyledButton } from '@mantine/core';
import { useElementSize } from '@mantine/hooks';
import { type CSSProperties, Fragment } from 'react';
import { doseLabels } from './doseStripRules';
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
}

const STEPS = [15, 30, 60, 120, 240];
const MARGIN = 10;
/** Until the strip has been measured. */
const USUAL_WIDTH = 600;
const LINE = 24;
/** So near the label of the present would cover a part of the next mark. */
const NOW_ROOM = 82;

/** From a little before the first time to a little after the last, with at most six marks. */
function stripSpan(times: readonly number[]): { from: number; to: number; marks: number[] } {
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
export function DoseStrip({ label, rows, events = [], clock, onOpen }: DoseStripProps) {
  const times = [
    ...rows.flatMap(row => row.doses.flatMap(({ at }) => at ?? [])),
    ...events.map(({ at }) => at),
  ];
  const { from, to, marks } = stripSpan(times);
  const share = (at: number | undefined) => (at === undefined ? 0 : (at - from) / (to - from));
  const place = (at: number | undefined) => ({ left: `${share(at) * 100}%` }) as CSSProperties;
  const { ref, width } = useElementSize();
  const room = width || USUAL_WIDTH;
  const now = events.find(({ isNow }) => isNow);
  const isUnderNow = (at: number) =>
    now !== undefined && Math.abs(share(at) - share(now.at)) * room < NOW_ROOM;
  return (
    <section className="ui-strip" aria-label={label}>
      <div className="ui-strip-row ui-strip-axis">
        <b>{label}</b>
        <div ref={ref}>
          {marks
            .filter(at => !isUnderNow(at))
            .map(at => (
              <span key={at} style={place(at)}>
                {clock(at)}
              </span>
            ))}
        </div>
        <b>Last given</b>
      </div>
      {rows.map(({ name, detail, doses }) => {
        const last = Math.max(...doses.flatMap(({ at }) => at ?? []));
        const labels = doseLabels(doses, at => share(at) * room, room);
        const lines = Math.max(1, ...labels.map(each => each.lines));
        return (
          <div key={`${name} ${detail}`} className="ui-strip-row" style={{ minHeight: 12 + lines * LINE }}>
            <span>
              <b>{name}</b> <small>{detail}</small>
            </span>
            <div>
              {labels.map(({ doses: own, texts, left }) => (
                <span
                  key={own[0]!.id}
                  className="ui-strip-dose"
                  // As a share, so that it stands there before the strip has been measured.
                  style={{ left: `${(left / room) * 100}%` }}
                  data-timeless={own[0]!.at === undefined || undefined}
                >
                  {own.map((dose, at) => {
                    const time = dose.at === undefined ? 'no time' : clock(dose.at);
                    const title = [name, dose.text, time].filter(Boolean).join(', ');
                    return (
                      <Fragment key={dose.id}>
                        {at > 0 && ' + '}
                        {/* By keyboard and touch as well: the label alone doesn't tell when. */}
                        <Tooltip label={title} events={{ hover: true, focus: true, touch: true }}>
                          <UnstyledButton aria-label={title} onClick={() => onOpen?.(dose.id)}>
                            {texts[at]}
                          </UnstyledButton>
                        </Tooltip>
                      </Fragment>
                    );
                  })}
                </span>
              ))}
            </div>
            <span>
              {Number.isFinite(last) ? clock(last) : '--'}
              {doses.length > 1 && <small>{doses.length} doses</small>}
            </span>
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
