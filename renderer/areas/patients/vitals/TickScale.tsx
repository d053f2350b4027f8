import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react';
import { type GaugeRange, tickCount, tickOf, valueOfTick } from './gaugeRules';

interface TickScaleProps {
  label: string;
  unit: string;
  range: GaugeRange;
  value: number | null;
  onChange: (value: number) => void;
  /** Pixels from one tick to the next. */
  pitch: number;
  /** A taller tick, with its number below it. */
  isMajor: (tick: number) => boolean;
}

/** A ruler of values that scrolls sideways: click a tick, or use the arrow keys. */
export function TickScale({ label, unit, range, value, onChange, pitch, isMajor }: TickScaleProps) {
  const strip = useRef<HTMLDivElement>(null);
  const ticks = tickCount(range);
  const current = value === null ? undefined : tickOf(value, range);
  const centre = current ?? tickOf(range.usual, range);
  const wasShown = useRef(false);

  useEffect(() => {
    const box = strip.current;
    if (!box) return;
    const left = Math.max(0, (centre + 0.5) * pitch - box.clientWidth / 2);
    box.scrollTo({ left, behavior: wasShown.current ? 'smooth' : 'instant' });
    wasShown.current = true;
  }, [centre, pitch]);

  useEffect(() => {
    const box = strip.current;
    const scrollSideways = (event: WheelEvent) => {
      if (!event.deltaY) return;
      event.preventDefault();
      strip.current?.scrollBy({ left: event.deltaY });
    };
    // React listens passively, and the page would scroll along.
    box?.addEventListener('wheel', scrollSideways, { passive: false });
    return () => box?.removeEventListener('wheel', scrollSideways);
  }, []);

  const pick = (event: MouseEvent<HTMLDivElement>) => {
    const x = event.clientX - event.currentTarget.firstElementChild!.getBoundingClientRect().left;
    onChange(valueOfTick(Math.min(ticks - 1, Math.max(0, Math.floor(x / pitch))), range));
  };
  const move = (event: KeyboardEvent) => {
    const steps = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1, PageUp: 10, PageDown: -10 }[
      event.key
    ];
    const end = { Home: 0, End: ticks - 1 }[event.key];
    if (steps === undefined && end === undefined) return;
    event.preventDefault();
    const from = current ?? centre - (steps ?? 0);
    const next = Math.min(ticks - 1, Math.max(0, end ?? from + steps!));
    // A typed value beyond the scale stands at its end and stays what it is.
    if (next !== current) onChange(valueOfTick(next, range));
  };

  return (
    <div
      ref={strip}
      className="ve-scale"
      data-long={ticks > 50 || undefined}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={range.min}
      aria-valuemax={range.max}
      aria-valuenow={valueOfTick(centre, range)}
      aria-valuetext={value === null ? 'Not entered' : `${value} ${unit}`}
      onClick={pick}
      onKeyDown={move}
    >
      <div className="ve-ticks" style={{ width: ticks * pitch }}>
        {Array.from({ length: ticks }, (_, tick) => (
          <span
            key={valueOfTick(tick, range)}
            className="ve-tick"
            data-major={isMajor(tick) || undefined}
            data-current={tick === current || undefined}
            style={{ width: pitch }}
          >
            {isMajor(tick) && <small>{valueOfTick(tick, range)}</small>}
          </span>
        ))}
      </div>
    </div>
  );
}
