/*
 * Draws the fields of a counter-referral without keeping any state of its own: values come from
 * `form`, and each edit goes out through `onChange` as a whole new form. The two dates and the
 * checkbox are written out, while the fields between them follow `COUNTER_REFERRAL_FIELDS`.
 */
import { Checkbox, Textarea, TextInput } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { DateInput } from '#ui/inputs/DateInput';
import type { CounterReferral } from '../../services/referral';
import { COUNTER_REFERRAL_FIELDS } from '../../shared/counterReferralRules';

interface CounterReferralFieldsProps {
  form: CounterReferral;
  onChange: (form: CounterReferral) => void;
  disabled?: boolean;
  /** The patient may go back for the follow-up. */
  allowReturn?: boolean;
  /**
   * Used only in the wording of the checkbox, which appears when `allowReturn` is set.
   */
  returnTo?: string;
}

/** The reply that goes back to whoever referred the patient. */
export function CounterReferralFields(props: CounterReferralFieldsProps) {
  const {
    form,
    onChange,
    disabled = false,
    allowReturn = false,
    returnTo = 'the referring facility',
  } = props;
  // Copies the form of this render and replaces one value, so the caller has to pass the new form
  // back in before the next edit, which would otherwise start from the old one.
  const change = (name: string, value: unknown) => onChange({ ...form, [name]: value });
  return (
    <div className="rf-fields">
      <div className="rf-pair">
        <DateInput
          label="Date seen"
          disabled={disabled}
          value={form.seenAt ?? ''}
          onChange={event => change('seenAt', event.target.value)}
        />
        <DateInput
          label="Review date"
          disabled={disabled}
          max=""
          min={form.seenAt || undefined}
          value={form.reviewDate ?? ''}
          onChange={event => change('reviewDate', event.target.value)}
        />
      </div>
      {COUNTER_REFERRAL_FIELDS.map(({ key, label, rows }) => {
        // `asText` keeps the value a text even where the form has none yet, so the inputs stay
        // controlled. A `rows` of 0 marks a short one-line field; any other number is the least
        // height of a text area.
        const field = { label, disabled, value: asText(form[key]) };
        return rows === 0 ? (
          <TextInput
            key={key}
            {...field}
            maw={180}
            maxLength={20}
            onChange={event => change(key, event.currentTarget.value)}
          />
        ) : (
          <Textarea
            key={key}
            {...field}
            autosize
            minRows={rows}
            maxRows={10}
            onChange={event => change(key, event.currentTarget.value)}
          />
        );
      })}
      {allowReturn && (
        <Checkbox
          label={`Return the patient to ${returnTo} for this follow-up (sends a back-referral)`}
          disabled={disabled}
          checked={form.returnForFollowUp ?? false}
          onChange={event => change('returnForFollowUp', event.currentTarget.checked)}
        />
      )}
    </div>
  );
}
