/*
 * Records the outcome of one screening check for one enrolment. The code picked in the form is
 * looked up in the catalogue, and the entry found there decides the title, the repeat interval and
 * whether a value, a grade or a referral is asked for. The answers live in one draft, which also
 * carries the rules that object to them and the call that sends them to the department service.
 * Empty answers are left out of that call, and once it is done the caller is told of the change
 * before the dialog closes.
 */
import { Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import {
  ClinicDateInput,
  ClinicField,
  ClinicGrid,
  ClinicNumberInput,
  ClinicSegmented,
  ClinicTextInput,
  SearchableSelect,
} from '../shared/clinicFields';
import type { NcdViewProps } from './ConditionsView';
import { CHECK_RESULTS } from './ncdWords';

interface RecordCheckDialogProps extends NcdViewProps {
  /** The check that is due; empty where somebody still has to choose. */
  check: string;
  onClose: () => void;
}

/**
 * Scales whose grade follows from the measured number. Checks on them show no grade field, even
 * where the catalogue lists grades, and the form explains which number to enter.
 */
const KIDNEY = ['ckd_g', 'ckd_a'];

/** Kidneys that filter less, or lose more albumin, are ill whatever somebody ticks. */
const isIll = (scale: string | undefined, value: number | null) =>
  value !== null && ((scale === 'ckd_g' && value < 60) || (scale === 'ckd_a' && value >= 3));

/** One check for complications. Nobody has found anything before they say what. */
export function RecordCheckDialog({ check: first, onClose, ...props }: RecordCheckDialogProps) {
  const { departmentId, enrolmentId, catalogue, reload, onChanged } = props;
  // The value starts as null and not as 0, because null alone means that nothing was entered; a
  // typed 0 counts as a value and is sent. A check passed in by the caller is preselected but can
  // still be changed, and changing it clears grade and value, which belong to the check chosen
  // before.
  const draft = useDraft({
    first: {
      check: first,
      result: '',
      value: null as number | null,
      grade: '',
      assessedAt: today(),
      referredTo: '',
      notes: '',
    },
    // Gives one message per faulty field, and an empty object when there is nothing to object to.
    // The limit speaks against "normal" alone: on ckd_g a 59 marked normal gives "59 is not
    // normal" while 60 passes, and on ckd_a 3 is refused while 2 passes. Without a value, or on
    // another scale, the result is taken as ticked.
    check: ({ check, result, value }) => ({
      ...(!check && { check: 'Choose the check' }),
      ...(!result && { result: 'What was found?' }),
      ...(result === 'normal' &&
        isIll(catalogue.checks.find(({ code }) => code === check)?.scale, value) && {
          result: `${value} is not normal`,
        }),
    }),
    wrong: 'Choose the check and what was found. A value beyond its limit is not "Normal".',
    // Spreading an empty string or false adds no key, so unanswered fields are absent from the
    // request instead of being sent empty. The value is compared with null for this reason: a
    // plain truth test would drop a 0.
    save: ({ check, result, value, grade, assessedAt, referredTo, notes }) =>
      departmentWorkspaceService.addNcdComplication(departmentId, enrolmentId, {
        check,
        result,
        ...(grade && { grade }),
        ...(value !== null && { value }),
        ...(assessedAt && { assessedAt }),
        ...(notes.trim() && { notes: notes.trim() }),
        // Typed before somebody found that all was well: nobody is referred then.
        ...(result === 'abnormal' && referredTo.trim() && { referredTo: referredTo.trim() }),
      }),
    reload,
    done: 'Check recorded.',
    onDone: () => {
      onChanged();
      onClose();
    },
  });
  const { values, change } = draft;
  // Undefined until a check is chosen, and also for a code that the catalogue does not hold. The
  // fields and hints that depend on it then stay away and the title falls back to the general one.
  const known = catalogue.checks.find(({ code }) => code === values.check);
  const isKidney = KIDNEY.includes(known?.scale ?? '');
  const isReferred = values.result === 'abnormal' && known?.referTo;
  return (
    <FormDialog
      title={known ? `Record ${known.label.toLowerCase()}` : 'Record a screening check'}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <ClinicGrid>
        <ClinicField label="Check">
          {id => (
            <SearchableSelect
              id={id}
              placeholder="Choose…"
              options={catalogue.checks.map(({ code, label }) => ({ value: code, label }))}
              value={values.check}
              onChange={check => change({ check, grade: '', value: null })}
            />
          )}
        </ClinicField>
        <ClinicDateInput
          label="Assessed on"
          value={values.assessedAt}
          onChange={day => change({ assessedAt: day ?? '' })}
        />
        <ClinicSegmented
          label="Result"
          wide
          options={CHECK_RESULTS.options}
          value={values.result || null}
          onChange={result => change({ result: result ?? '' })}
        />
        {known?.analyte && (
          <ClinicNumberInput
            label={known.unit ? `Value (${known.unit})` : 'Value'}
            max={100_000}
            hint={isKidney ? 'The grade is worked out from this' : undefined}
            value={values.value}
            onChange={value => change({ value })}
          />
        )}
        {known && known.grades.length > 0 && !isKidney && (
          <ClinicField label="Grade">
            {id => (
              <SearchableSelect
                id={id}
                allowEmpty
                emptyLabel="Not graded"
                options={known.grades.map(({ code, label }) => ({ value: code, label }))}
                value={values.grade}
                onChange={grade => change({ grade })}
              />
            )}
          </ClinicField>
        )}
        {isReferred && (
          <ClinicTextInput
            label="Referred to"
            maxLength={64}
            value={values.referredTo}
            onChange={referredTo => change({ referredTo })}
          />
        )}
        <ClinicTextInput
          label="Check notes"
          area
          value={values.notes}
          onChange={notes => change({ notes })}
        />
      </ClinicGrid>
      {known && (
        <Text size="sm" c="dimmed" mt="md">
          Repeats every {known.intervalMonths} months once done.
          {isKidney &&
            ' Kidney grading uses the eGFR the laboratory reports — enter that, not the creatinine.'}
          {isReferred &&
            ` An abnormal result usually goes to ${known.referTo}. This notes it: the referral itself is sent from the patient's record.`}
        </Text>
      )}
    </FormDialog>
  );
}
