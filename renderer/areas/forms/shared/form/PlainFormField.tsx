import { Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useContext } from 'react';
import { asText, isEmptyValue } from '#core/kit/answers';
import { DateInput } from '#ui/inputs/DateInput';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { FormInputProps } from '../formTypes';
import { BloodUnitInput } from './BloodUnitInput';
import { ChoiceInput } from './ChoiceInput';
import { CodedValueInput } from './CodedValueInput';
import { ComputedValue } from './ComputedValue';
import { FormWeight } from './FormWeight';
import { fieldLabel } from './formLayout';
import { FormInputsContext, FormPatientContext } from './formPatientContext';
import { LightNumber, LightSelect, LightText, LightTextarea, LightTick } from './LightInputs';
import './forms.css';

export interface PlainFormFieldProps extends FormInputProps {
  id?: string;
  /** In a table, whose heading says what is asked. */
  inRow?: boolean;
}

const YES_NO = [
  { value: 'yes', label: 'Yes' },
  { value: 'no', label: 'No' },
];

/** The input of one question, for every type but tables. */
export function PlainFormField(props: PlainFormFieldProps) {
  const { field, value, error, disabled = false, band, inRow = false, onChange, onPatch } = props;
  const { code, type, options = [], placeholder, validation = {} } = field;
  const id = props.id ?? `cf-${code}`;
  const Own = useContext(FormInputsContext)[type];
  const { patientId } = useContext(FormPatientContext);
  const answer = (next: unknown) => onChange(code, next);

  if (Own) return <Own {...props} />;
  if (type === 'safety_note') {
    return (
      <div className="cf-safety" role="note">
        <IconAlertTriangle size={16} aria-hidden="true" />
        {field.label}
      </div>
    );
  }
  if (type === 'heading') return <h4 className="cf-heading">{field.label}</h4>;
  if (type === 'static_text') {
    return (
      <p className="cf-text">
        {field.label}
        {field.helpText && ` ${field.helpText}`}
      </p>
    );
  }

  const named = {
    id,
    label: inRow ? undefined : fieldLabel(field),
    'aria-label': inRow ? fieldLabel(field) : undefined,
    description: inRow ? undefined : field.helpText,
    required: field.required,
    error,
    disabled,
  };
  const text = isEmptyValue(value) ? '' : asText(value);
  const choice = { field, id, value, error, disabled, hideLabel: inRow, onChange: answer };

  if (field.lookup === 'blood_unit') {
    const { 'aria-label': _, ...shown } = named;
    return <BloodUnitInput {...shown} value={text} onChange={answer} onPatch={onPatch} />;
  }
  const light = { ...named, value: text, placeholder, onChange: answer };
  switch (type) {
    case 'textarea':
      return <LightTextarea {...light} rows={inRow ? 1 : 3} />;
    case 'number':
      if (field.prefill === 'vitals.weight' && patientId)
        return (
          <FormWeight
            {...named}
            patientId={patientId}
            min={validation.min}
            max={validation.max}
            value={text}
            onChange={answer}
          />
        );
      return <LightNumber {...light} value={value} min={validation.min} max={validation.max} />;
    case 'date':
      return (
        <DateInput
          {...named}
          name={id}
          max={field.past ? undefined : ''}
          value={text}
          onChange={event => answer(event.target.value)}
        />
      );
    case 'time':
      return (
        <TimeInput
          {...named}
          clock="hospital"
          name={id}
          value={text}
          onChange={event => answer(event.target.value)}
        />
      );
    case 'datetime':
      return (
        <DateTimeInput
          {...named}
          clock="hospital"
          name={id}
          max={field.past ? undefined : ''}
          value={text}
          onChange={event => answer(event.target.value)}
        />
      );
    case 'select':
      return <LightSelect {...light} options={options} />;
    case 'radio':
      return <ChoiceInput {...choice} />;
    case 'multiselect':
      return <ChoiceInput {...choice} several />;
    case 'checkbox':
      if (options.length > 0) return <ChoiceInput {...choice} several />;
      return <LightTick {...named} value={value} onChange={answer} />;
    case 'boolean':
      if (field.look !== 'yes_no') return <LightTick {...named} value={value} onChange={answer} />;
      return (
        <ChoiceInput
          {...choice}
          field={{ ...field, look: 'buttons', options: YES_NO }}
          value={value === true ? 'yes' : value === false ? 'no' : ''}
          onChange={next => answer(next === '' ? null : next === 'yes')}
        />
      );
    case 'calculated':
    case 'score':
      return <ComputedValue field={field} id={id} value={value} band={band} />;
    case 'coded':
      return (
        <CodedValueInput
          {...named}
          ariaLabel={named['aria-label']}
          value={value}
          codeSystem={field.codeSystem}
          placeholder={placeholder}
          onChange={answer}
        />
      );
    case 'attachment':
    case 'signature':
      return (
        <div id={id}>
          {!inRow && <div className="cf-label">{fieldLabel(field)}</div>}
          <Text size="sm" c="dimmed">
            Captured on sign-off
          </Text>
        </div>
      );
    default:
      return <LightText {...light} />;
  }
}
