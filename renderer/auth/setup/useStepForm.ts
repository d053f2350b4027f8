import { useForm } from '@mantine/form';
import { useEffect, useState } from 'react';
import type { Problem } from './facilityRules';

/** The fields of one step, and the one problem that it shows at a time, with the focus on it. */
export function useStepForm<Values extends object>(initialValues: Values) {
  const { values, getInputProps, setValues, setFieldError, clearErrors, getInputNode } = useForm<Values>({
    initialValues,
  });
  const [problem, setProblem] = useState<Problem>();

  // After the next paint, since the field may be on another page of the step.
  useEffect(() => {
    if (!problem) return;
    setFieldError(problem.field, problem.text);
    getInputNode(problem.field)?.focus();
  }, [problem, setFieldError, getInputNode]);

  return {
    values,
    field: getInputProps,
    change: (changes: Partial<Values>) => setValues(changes),
    /** True when there is nothing wrong. */
    show(found: Problem | undefined): boolean {
      clearErrors();
      setProblem(found && { ...found });
      return !found;
    },
  };
}

/** What groups of fields, shared by several steps, need of the step's form. */
export interface StepFields<Values> {
  values: Values;
  field: ReturnType<typeof useStepForm<Record<string, unknown>>>['field'];
  change(changes: Partial<Values>): void;
}
