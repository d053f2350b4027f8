import { Alert } from '@mantine/core';
import { IconAlertTriangle, IconLock } from '@tabler/icons-react';
import { memo } from 'react';
import { answerAlarm } from '#core/clinical/pregnancy';
import { answerText } from '../../services/answerText';
import type { FormAnswers, FormField } from '../../services/formDefinition';
import { answerOf } from '../../services/formRules';
import { ClinicalFormField } from '../ClinicalFormField';
import type { FormInputProps } from '../formTypes';
import { FormAnswerView, FormRowsView } from './FormAnswersView';
import { FormRowsGrid } from './FormRowsGrid';
import { followGroups, isDerived, type LaidSection, widthOf } from './formLayout';
import type { FormFilling } from './useFormFilling';

const LOCKED = 'Filled automatically; cannot be edited';
const HIDDEN = 'Hidden for these answers by its show/hide rule';

interface FieldPlaceProps extends FormInputProps {
  isHidden: boolean;
  isFromRecord: boolean;
  recordedOn: string;
}

/** A form of hundreds of questions draws only the one that changes. */
const FieldPlace = memo(function FieldPlace({
  isHidden,
  isFromRecord,
  recordedOn,
  ...props
}: FieldPlaceProps) {
  return (
    <div
      className="cf-field"
      data-width={widthOf(props.field)}
      data-hidden={isHidden || undefined}
      title={isHidden ? HIDDEN : undefined}
    >
      <ClinicalFormField {...props} />
      {isFromRecord && <p className="cf-help">From the record{recordedOn && `, ${recordedOn}`}. Check it.</p>}
    </div>
  );
});

interface FormSectionViewProps {
  laid: LaidSection;
  filling: FormFilling;
  mode: 'edit' | 'read' | 'blank';
  showHidden: boolean;
  hideSensitive: boolean;
}

/** One section of a form, to fill in or to read. */
export function FormSectionView(props: FormSectionViewProps) {
  const { laid, filling, mode, showHidden, hideSensitive } = props;
  const { section, isRecord } = laid;
  const { worked } = filling;
  const isShown = ({ code }: FormField) => worked.shown.has(code);
  const fields = laid.fields.filter(
    field => !(hideSensitive && field.sensitive) && (showHidden || isShown(field) || section.repeating),
  );
  if (isRecord) return <RecordFacts title={section.title} fields={fields} answers={worked.values} />;
  const isSafety = laid.fields.some(({ type }) => type === 'safety_note');
  return (
    <fieldset className="cf-section" data-section={section.key} disabled={mode === 'blank'}>
      <legend>
        {section.title}
        {section.locked && (
          <span className="cf-lock" title={LOCKED}>
            <IconLock size={14} aria-label={LOCKED} />
          </span>
        )}
      </legend>
      {section.note && (
        <p className={isSafety ? 'cf-safety' : 'cf-text'}>
          {isSafety && <IconAlertTriangle size={16} aria-hidden="true" />}
          {section.note}
        </p>
      )}
      {section.repeating ? (
        <Rows {...props} fields={fields} />
      ) : (
        followGroups(fields).map(group => (
          <div key={group.fields[0]!.code} className="cf-fields" data-follows={group.follows || undefined}>
            {group.fields.map(field => {
              const value = answerOf(worked.values, field.code);
              const band = answerOf(worked.bands, field.code) as string | null | undefined;
              if (mode === 'read')
                return (
                  <FormAnswerView key={field.code} field={field} value={value} band={band} beside={fields} />
                );
              const isHidden = !isShown(field);
              return (
                <FieldPlace
                  key={field.code}
                  field={field}
                  value={value}
                  band={band}
                  isHidden={isHidden}
                  isFromRecord={mode === 'edit' && filling.isFromRecord(field.code)}
                  recordedOn={filling.recordedOn(field.code)}
                  error={filling.errors[field.code]}
                  disabled={mode === 'blank' || isHidden || isDerived(field)}
                  onChange={filling.answer}
                />
              );
            })}
            {mode === 'edit' && (
              <TypedAlarms fields={group.fields.filter(isShown)} beside={fields} answers={worked.values} />
            )}
          </div>
        ))
      )}
    </fieldset>
  );
}

interface TypedAlarmsProps {
  fields: readonly FormField[];
  /** All questions of the section: a blood loss may only be asked for after another answer. */
  beside: readonly FormField[];
  answers: FormAnswers;
}

/** What nobody may read only after saving. */
const TypedAlarms = ({ fields, beside, answers }: TypedAlarmsProps) =>
  fields.map(field => {
    const alarm = answerAlarm(field, answerOf(answers, field.code), { beside, isTyped: true });
    return (
      alarm && (
        <Alert key={field.code} w="100%" color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
          {alarm.advice}
        </Alert>
      )
    );
  });

function Rows({ laid, filling, mode, fields }: FormSectionViewProps & { fields: readonly FormField[] }) {
  const { key } = laid.section;
  const rows = filling.rows[key] ?? [];
  if (mode === 'read') return <FormRowsView fields={fields} rows={rows} />;
  return (
    <FormRowsGrid
      id={key}
      fields={fields}
      rows={rows}
      errors={filling.rowErrors[key]}
      disabled={mode === 'blank'}
      onChange={(place, code, value) => filling.changeRow(key, place, { [code]: value })}
      onPatchRow={(place, answers) => filling.changeRow(key, place, answers)}
      onAddRow={() => filling.addRow(key)}
      onRemoveRow={place => filling.removeRow(key, place)}
    />
  );
}

interface RecordFactsProps {
  title: string;
  fields: readonly FormField[];
  answers: FormAnswers;
}

/** What the record fills in by itself: when, where and by whom. */
function RecordFacts({ title, fields, answers }: RecordFactsProps) {
  return (
    <section className="cf-record" aria-label={title} title={LOCKED}>
      <IconLock size={14} aria-label={LOCKED} />
      {fields.map(field => (
        <span key={field.code}>
          {field.label} <b>{answerText(field, answerOf(answers, field.code)) || '—'}</b>
        </span>
      ))}
    </section>
  );
}
