import { useForm } from '@mantine/form';
import { useEffect, useRef, useState } from 'react';
import type { Problem } from './facilityRules';

/** The fields of one step, and the one problem that it shows at a time, with the focus on it. */
export function useStepForm<Values extends object>(initialValues: Values) {
  const form = useForm<Values>({ initialValues });
  const [problem, setProblem] = useState<Problem>();
  const latest = useRef(form);
  useEffect(() => {
    latest.current = form;
  });

  // After the next paint, since the field may be on another page of the step; and once, or it would take the
  // focus back from whoever goes on typing elsewhere.
  useEffect(() => {
    if (!problem) return;
    latest.current.setFieldError(problem.field, problem.text);
    latest.current.getInputNode(problem.field)?.focus();
  }, [problem]);

  return {
    values: form.values,
    field: form.getInputProps,
    change: (changes: Partial<Values>) => form.setValues(changes),
    /** True when there is nothing wrong. */
    show(found: Problem | undefined): boolean {
      form.clearErrors();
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
