import type { FormField } from './formDefinition';

/** Answered by "Yes" or "No"; nothing chosen is no answer. */
export const yesNo = (code: string, label: string, more: Partial<FormField> = {}): FormField => ({
  code,
  label,
  type: 'boolean',
  look: 'yes_no',
  ...more,
});

export const day = (code: string, label: string, more: Partial<FormField> = {}): FormField => ({
  code,
  label,
  type: 'date',
  ...more,
});
