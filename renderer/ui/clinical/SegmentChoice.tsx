import './scores.css';

type Value = string | number | boolean;

interface SegmentChoiceProps<V extends Value> {
  label: string;
  options: readonly { value: V; label: string }[];
  /** Null as long as nobody has answered, which is not the same as "No". */
  value: V | null | undefined;
  /** Pressing the chosen answer again takes it back. */
  onChange: (value: V | null) => void;
  required?: boolean;
  error?: string;
  disabled?: boolean;
}

/** A few short answers side by side; nothing is chosen before somebody chooses. */
export function SegmentChoice<V extends Value>(props: SegmentChoiceProps<V>) {
  const { label, options, value, onChange, required, error, disabled } = props;
  return (
    <fieldset className="sc-question" disabled={disabled} data-error={error ? true : undefined}>
      <legend>
        {label} {required && <i aria-hidden="true">*</i>}
      </legend>
      <div className="sc-segments">
        {options.map(option => (
          <button
            key={String(option.value)}
            type="button"
            aria-pressed={option.value === value}
            onClick={() => onChange(option.value === value ? null : option.value)}
          >
            {option.label}
          </button>
        ))}
      </div>
      {error && <p role="alert">{error}</p>}
    </fieldset>
  );
}

const YES_NO = [
  { value: true, label: 'Yes' },
  { value: false, label: 'No' },
];

export const YesNoChoice = (props: Omit<SegmentChoiceProps<boolean>, 'options'>) => (
  <SegmentChoice {...props} options={YES_NO} />
);
