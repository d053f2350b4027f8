/*
 * Draws a field's options as radio buttons or checkboxes in one fieldset and reports the new
 * answer on each press. The caller holds the answer: one option's value, an empty text once it is
 * taken back, or a list where several may be chosen. A separate rule picks the look from the
 * field's wish, the number of options and the length of their labels; it changes the appearance
 * only, not the answer.
 */
import type { FormField } from '../../services/formDefinition';
import { fieldLabel } from './formLayout';

interface ChoiceInputProps {
  field: FormField;
  id: string;
  value: unknown;
  error?: string;
  disabled?: boolean;
  hideLabel?: boolean;
  /** Several may be chosen; the answer is then a list. */
  several?: boolean;
  onChange: (answer: unknown) => void;
}

/** Room for words side by side, as one control. */
const IN_A_ROW = 30;

/**
 * A look named by the field wins, also where several may be chosen. Otherwise buttons need four
 * options at most, no points, and labels that fit.
 */
function lookOf({ options = [], look }: FormField, several: boolean): string {
  if (look === 'chips' || look === 'list' || look === 'buttons') return look;
  if (several) return 'ticks';
  // Short labels count as 4 letters: "Yes" and "No" make 8 and become buttons, while four labels
  // of 8 letters make 32, over the limit of 30, and become a list.
  const length = options.reduce((sum, { label }) => sum + Math.max(label.length, 4), 0);
  const hasPoints = options.some(({ weight }) => weight !== undefined);
  return options.length <= 4 && length <= IN_A_ROW && !hasPoints ? 'buttons' : 'list';
}

/** Choices that are all in sight: one press each, with their points where they have any. */
export function ChoiceInput(props: ChoiceInputProps) {
  const { field, id, value, error, disabled, hideLabel, several = false, onChange } = props;
  const { required, helpText, options = [] } = field;
  const label = fieldLabel(field);
  // An answer that is no list counts as nothing chosen, so the first tick starts a new list.
  const chosen: unknown[] = Array.isArray(value) ? value : [];
  const isChosen = (option: string) => (several ? chosen.includes(option) : value === option);
  const choose = (option: string, isOn: boolean) => {
    // A single choice replaces the answer outright; taking it back is left to the click handler
    // below, as a radio reports no change when it is pressed again.
    if (!several) return onChange(option);
    // Makes a new list each time and leaves the caller's own untouched. A new choice goes to the
    // end, so the order is that of ticking, not that of the options.
    onChange(isOn ? [...chosen, option] : chosen.filter(each => each !== option));
  };
  return (
    <fieldset
      className="cf-choice"
      id={id}
      disabled={disabled}
      aria-invalid={error ? true : undefined}
      aria-describedby={error ? `${id}-error` : undefined}
      aria-label={hideLabel ? label : undefined}
    >
      {!hideLabel && (
        <legend>
          {label}
          {required && <i aria-hidden="true"> *</i>}
        </legend>
      )}
      <div data-look={lookOf(field, several)}>
        {options.map(option => (
          <label key={option.value} className="cf-option">
            <input
              type={several ? 'checkbox' : 'radio'}
              name={several ? undefined : id}
              checked={isChosen(option.value)}
              onChange={event => choose(option.value, event.currentTarget.checked)}
              // A press by mistake must not stay for good: pressing it again takes it back.
              onClick={() => !several && isChosen(option.value) && onChange('')}
            />
            <span>{option.label}</span>
            {option.weight !== undefined && <small>{option.weight}</small>}
          </label>
        ))}
      </div>
      {!hideLabel && helpText && <p className="cf-help">{helpText}</p>}
      {error && (
        <p className="cf-error" id={`${id}-error`}>
          {error}
        </p>
      )}
    </fieldset>
  );
}
