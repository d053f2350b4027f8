import { EditableValue } from './EditableValue';
import { type GaugeRange, valueOfTick } from './gaugeRules';
import { TickScale } from './TickScale';

interface ValueGaugeProps {
  label: string;
  range: GaugeRange;
  value: number | null;
  onChange: (value: number | null) => void;
  /** The one where the typing starts. */
  first?: boolean;
}

/** One of the two pressures, on a ruler with a tick for every mmHg. */
export function ValueGauge({ label, range, value, onChange, first }: ValueGaugeProps) {
  const field = { label, unit: 'mmHg', range, value, onChange };
  return (
    <div className="ve-gauge">
      <header>
        <span>{label}</span>
        <EditableValue {...field} first={first} />
      </header>
      <TickScale {...field} pitch={15.5} isMajor={tick => valueOfTick(tick, range) % 5 === 0} />
    </div>
  );
}
