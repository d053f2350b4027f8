/*
 * Draws options as radio buttons in a fieldset. The choice itself lives with the parent, which
 * passes value and must take over what onChange reports.
 */
import './duplicates.css';

interface DecisionsProps<Value extends string> {
  /**
   * Serves as the legend and as the name of the radio group, so two groups shown together need
   * different labels.
   */
  label: string;
  options: readonly { value: Value; label: string; hint?: string }[];
  /** Nothing is chosen beforehand. */
  value: Value | undefined;
  onChange: (value: Value) => void;
}

/** A decision of a few words, each with what it means. */
export function Decisions<Value extends string>({ label, options, value, onChange }: DecisionsProps<Value>) {
  return (
    <fieldset className="sd-choices">
      <legend>{label}</legend>
      {options.map(option => (
        <label key={option.value} className="sd-choice">
          <input
            type="radio"
            name={label}
            value={option.value}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          <b>{option.label}</b>
          {option.hint && <small>{option.hint}</small>}
        </label>
      ))}
    </fieldset>
  );
}
