import { Select, Textarea } from '@mantine/core';
import { checkMeasure, type MeasureField, type MeasureTexts } from '#core/clinical/measureRules';
import { NumberText } from '../inputs/NumberText';
import './measure-fields.css';

interface MeasureFieldsProps {
  fields: readonly MeasureField[];
  /** What was typed, by the fields' keys. Nothing stands there until somebody enters it. */
  texts: MeasureTexts;
  onChange: (key: string, text: string) => void;
  /** What is wrong between fields, by their keys. */
  problems?: Readonly<Record<string, string>>;
  /** Whose they are, where several people stand on one screen: part of each field's name. */
  person?: string;
  disabled?: boolean;
}

type OneFieldProps = Omit<MeasureFieldsProps, 'fields'> & { field: MeasureField };

const range = ({ typical, unit }: MeasureField) =>
  typical && typical[0] !== typical[1] ? `${typical[0]} to ${typical[1]} ${unit}` : undefined;

function OneField({ field, texts, onChange, problems = {}, person, disabled }: OneFieldProps) {
  const { key, label, unit, options, placeholder } = field;
  const text = texts[key] ?? '';
  const name = person ? `${label}, ${person}` : undefined;
  if (options)
    return (
      <Select
        label={label}
        aria-label={name}
        data={[...options]}
        value={text || null}
        onChange={value => onChange(key, value ?? '')}
        error={problems[key]}
        placeholder={placeholder}
        disabled={disabled}
        clearable
      />
    );
  if (field.isText)
    return (
      <Textarea
        className="ms-text"
        label={label}
        aria-label={name}
        value={text}
        onChange={event => onChange(key, event.currentTarget.value)}
        error={problems[key]}
        placeholder={placeholder}
        disabled={disabled}
        autosize
        minRows={2}
      />
    );
  const check = checkMeasure(field, text);
  const wrong = check.state === 'refused' ? check.message : problems[key];
  const asks = 'value' in check && !wrong ? field.asks?.(check.value) : '';
  const tone = check.state === 'unusual' && !wrong ? check.tone : undefined;
  return (
    <div className="ms-field" data-tone={tone}>
      <NumberText
        label={label}
        aria-label={name}
        value={text}
        onChange={typed => onChange(key, typed)}
        placeholder={placeholder}
        unit={unit}
        isTaken={field.wordValue?.(text) !== undefined}
        error={wrong}
        asks={asks}
        description={
          check.state === 'unusual' && !wrong && !asks ? check.message : (range(field) ?? '\u00A0')
        }
        inputWrapperOrder={wrong || asks ? ['label', 'input', 'error'] : ['label', 'input', 'description']}
        disabled={disabled}
      />
    </div>
  );
}

/**
 * Fields for what is measured. They start empty; what is rare is asked back under the field and can be saved,
 * what nobody alive can have is refused with what is allowed. `useMeasures` keeps and sends what they hold.
 */
export function MeasureFields({ fields, ...others }: MeasureFieldsProps) {
  const groups = [...new Set(fields.map(field => field.group))];
  return groups.map(group => (
    <fieldset key={group ?? ''} className="ms-group">
      {group && <legend>{group}</legend>}
      {fields
        .filter(field => field.group === group)
        .map(field => (
          <OneField key={field.key} field={field} {...others} />
        ))}
    </fieldset>
  ));
}
