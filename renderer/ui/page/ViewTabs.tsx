import { SegmentedControl } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { useId, useState } from 'react';
import './page.css';

interface ViewTab<Value extends string> {
  value: Value;
  label: string;
  /** Undefined while it loads, and its room stays free; null where none is to be shown. Of a text it is shown as written. */
  count?: number | string | null;
  /** Colours the count where it calls for action, such as "critical"; a zero never does. */
  color?: string;
  /** What the count counts, on pointing at it. */
  hint?: string;
  /** It can't be chosen now; pressing it tells why. */
  explains?: boolean;
}

interface ViewTabsProps<Value extends string> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly ViewTab<Value>[];
}

/** As wide with its number as before it has come: no tab stands elsewhere on the next visit. */
const isCounted = (option: ViewTab<string>) => 'count' in option && option.count !== null;

function labelOf(option: ViewTab<string>, keepsRoom: boolean) {
  const { label, count, color, hint, explains } = option;
  if (explains)
    return (
      <span title={hint}>
        {label} <IconInfoCircle size={14} aria-hidden className="ui-tab-info" />
      </span>
    );
  const number = count?.toLocaleString('en');
  const shown =
    number && color && count !== 0 ? (
      <span
        className="ui-tab-count"
        title={hint}
        style={{ background: `var(--mantine-color-${color}-filled)` }}
      >
        {number}
      </span>
    ) : (
      number && <span className="ui-tab-number">({number})</span>
    );
  if (keepsRoom)
    return (
      <span className="ui-tab-words" data-long={(number && number.length > 2) || undefined}>
        {label}
        <span className="ui-tab-room"> {shown}</span>
      </span>
    );
  return shown ? (
    <>
      {label} {shown}
    </>
  ) : (
    label
  );
}

const { root, control, input, label: labelClass, innerLabel } = SegmentedControl.classes;
const ROOT = `mantine-SegmentedControl-root ui-tabs ${root}`;
const LABEL = `mantine-SegmentedControl-label ${labelClass}`;

/**
 * Chooses one of a few views of the same list. It looks like a `SegmentedControl`, which measures where its white field
 * has to stand: nearly every view begins with these tabs, and the browser would lay out each of them twice.
 */
export function ViewTabs<Value extends string>({ label, value, onChange, options }: ViewTabsProps<Value>) {
  // Even if the numbers turn out to be none: the tabs stay where they are.
  const [counted] = useState(() => options.filter(isCounted).map(option => option.value));
  const name = useId();
  return (
    <div className={ROOT} role="radiogroup" aria-label={label} data-with-items-borders>
      {options.map(option => {
        const isChosen = option.value === value;
        const active = isChosen ? true : undefined;
        const id = `${name}-${option.value}`;
        return (
          <div key={option.value} className={control} data-active={active}>
            <input
              className={input}
              type="radio"
              name={name}
              id={id}
              value={option.value}
              checked={isChosen}
              onChange={() => onChange(option.value)}
              data-focus-ring="auto"
            />
            <label className={LABEL} htmlFor={id} data-active={active}>
              <span className={innerLabel}>
                {labelOf(option, isCounted(option) || counted.includes(option.value))}
              </span>
            </label>
          </div>
        );
      })}
    </div>
  );
}
